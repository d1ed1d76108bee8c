/*
 * Lists the hand-written scripts of a form for the engine and writes an edited one back into its
 * action. Listing gathers names and actions once into a shared list, hands out one entry per call
 * and drops the list at the end, so that the next round starts afresh. Storing does not use that
 * list: it takes the name apart, finds the field, and then either collects one widget's scripts
 * again to find the action or sets the script of a trigger of the field itself. Both directions
 * rely on the same labels and the same way of building names.
 */
#include "forms/document/scripts/events/form_script_source.h"

#include "forms/document/pageview/widget_triggers.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

#include <charconv>
#include <optional>

// Names are "PeluForm:FIELD:Annot1:MouseUp:Action1" and "PeluForm:FIELD:Format". That of the field
// may hold anything, so they are taken apart from their end.

namespace {

constexpr std::string_view sourcePrefix = "PeluForm:";
constexpr std::string_view widgetPrefix = "Annot";
// Indexed by trigger number, so the order has to follow the trigger constants. Names are built
// from these labels, and StoreFormScript compares with them.
constexpr const char* triggerLabels[triggerCount] = {"MouseUp", "MouseDown", "MouseEnter",
    "MouseExit", "OnFocus", "OnBlur", "Keystroke", "Validate", "Calculate", "Format"};

struct NamedScript {
    PDAction action;
    FormString name;
};

// Without a value between two rounds of listing, and with one, even if it is an empty list, during
// a round. It owns the names whose data was handed out, so it must not change before the round
// ends.
std::optional<std::vector<NamedScript>> scriptList;
std::size_t nextScript = 0;

FormString fromUTF8(std::string_view bytes)
{
    CAS::Text text = CAS::Text::fromUTF8(bytes);
    return FormString::fromText(text.handle()).as(FormString::pdfText);
}

FormString nameOf(const CPDField& field, const std::string& rest)
{
    return fromUTF8(std::string{sourcePrefix} + field.getFullName().toText().utf8() + ":" + rest);
}

// Numbers in names start at 1, indexes at 0: the third action for MouseUp of the widget at index 0
// ends in "Annot1:MouseUp:Action3". Actions without JavaScript are left out but still counted, so
// the number is the place among all actions of that trigger.
void collectWidgetScripts(CPDField& field, std::uint32_t index, std::vector<NamedScript>& scripts)
{
    const CosObj dictionary = PDModel.getAnnotCosObj(field.getWidget(index)->getAnnot());
    for (int trigger = triggerMouseUp; trigger <= lastWidgetTrigger; ++trigger) {
        const ActionList actions = ActionList::collect(dictionary, TriggerAtom(trigger), true);
        for (std::size_t i = 0; i < actions.count(); ++i)
            if (HasJavaScript(actions.at(i)))
                scripts.push_back({actions.at(i),
                    nameOf(field,
                        std::string{widgetPrefix} + std::to_string(index + 1) + ":"
                            + triggerLabels[trigger] + ":Action" + std::to_string(i + 1))});
    }
}

// Only the beginning counts: a script that calls the built-in function further on is still a
// custom one.
bool isCustom(const CAS::Text& script, std::string_view builtIn)
{
    return !script.isEmpty() && !script.utf8().starts_with(builtIn);
}

void CollectFieldScripts(CPDField& field, std::vector<NamedScript>& scripts)
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
        if (!field.getWidget(i))
            return;
        collectWidgetScripts(field, i, scripts);
    }
    const FieldScripts own = LoadFieldScripts(&field);
    // Format and Keystroke go together: the category decides for both, whereas Validate and
    // Calculate are judged by their own text.
    const bool hasCustomFormat = own.category == "Custom"_atom;
    for (const auto& [trigger, isListed] :
        {std::pair{triggerFormat, hasCustomFormat}, {triggerKeystroke, hasCustomFormat},
            {triggerValidate, isCustom(own.validate, "AFRange_Validate")},
            {triggerCalculate, isCustom(own.calculate, "AFSimple_Calculate")}})
        if (const PDAction action = GetTriggerAction(field.getDict(), TriggerAtom(trigger), true);
            isListed && PDModel.isActionValid(action))
            scripts.push_back({action, nameOf(field, triggerLabels[trigger])});
}

// The list is made outside the guarded block, so after a host error the scripts found up to then
// are still answered, once the error has been shown.
std::vector<NamedScript> collectScripts(PDDoc document)
{
    std::vector<NamedScript> scripts;
    const std::int32_t error = tryHost([&] {
        CPDFieldTree* tree = document ? GetAllFields(document, true) : nullptr;
        for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i)
            if (CPDField* field = tree->getTerminalField(i))
                CollectFieldScripts(*field, scripts);
    });
    if (error)
        ShowHostErrorMessage(nullptr, error);
    return scripts;
}

// Cuts off what follows the last colon, and answers it.
std::string_view takeLastPart(std::string_view& name)
{
    // Without a colon, npos + 1 wraps to 0, so the whole name is the part and nothing is left.
    // With one, "A.B:Format" answers "Format" and leaves "A.B".
    const std::size_t colon = name.rfind(':');
    const std::string_view part = name.substr(colon + 1);
    name = name.substr(0, colon == name.npos ? 0 : colon);
    return part;
}

}

bool EnumerateFormScripts(const char**, const char** name, PDAction* action, PDDoc document, void*)
{
    // The document counts only on the first call of a round; later calls go on with the list that
    // is there.
    if (!scriptList)
        scriptList = collectScripts(document);
    if (nextScript >= scriptList->size()) {
        scriptList.reset();
        nextScript = 0;
        return false;
    }
    const NamedScript& script = (*scriptList)[nextScript++];
    *name = script.name.data();
    *action = script.action;
    return true;
}

bool StoreFormScript(const char** script, const char** name, PDDoc document)
{
    const FormString wanted(*name, FormString::detect);
    const std::string whole = wanted.toText().utf8();
    if (!whole.starts_with(sourcePrefix))
        return false;
    std::string_view rest = std::string_view{whole}.substr(sourcePrefix.size());
    const std::string_view last = takeLastPart(rest);
    std::string_view widget;
    // The last part tells the two kinds of name apart. From "A.B:Annot2:MouseUp:Action1" the
    // trigger is dropped next, "Annot2" becomes the widget and "A.B" is left as the field.
    if (last.starts_with("Action")) {
        takeLastPart(rest);
        widget = takeLastPart(rest);
        if (!widget.starts_with(widgetPrefix))
            return false;
    }
    CPDField* field = FindFieldByName(GetAllFields(document, true), fromUTF8(rest));
    if (!field)
        return false;
    const CAS::Text text = FormString(*script, FormString::detect).toText();

    if (!widget.empty()) {
        // It stays 0 when no number can be read, and number - 1 then wraps to the largest index.
        // getWidget has to answer null for that as for other indexes past the end.
        std::uint32_t number = 0;
        std::from_chars(widget.data() + widgetPrefix.size(), widget.data() + widget.size(), number);
        if (!field->getWidget(number - 1))
            return false;
        std::vector<NamedScript> scripts;
        // Whole names are compared, so the numbering of collectWidgetScripts decides which action
        // is meant. If none matches, nothing is stored, yet the answer is still true.
        collectWidgetScripts(*field, number - 1, scripts);
        for (const NamedScript& candidate : scripts)
            if (candidate.name == wanted)
                SetJavaScriptActionText(candidate.action, text);
    }
    // For a widget's script the last part begins with "Action", which no label does, so this loop
    // then changes nothing.
    for (int trigger = firstFieldTrigger; trigger <= lastFieldTrigger; ++trigger)
        if (last == triggerLabels[trigger])
            SetFieldScriptText(field, TriggerAtom(trigger), text);
    return true;
}
