#include "forms/document/workflow/distribution/submit_script.h"

#include "forms/document/workflow/distribution/script_templates.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/fields/above/submit_request.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/web/url_escape.h"
#include "forms/xfa/template/properties/event.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

// As one part of a mail address: what would begin another part is escaped.
CAS::Text asMailPart(const CAS::Text& text)
{
    CAS::Text part = text;
    for (const auto& [character, escape] : std::initializer_list<std::pair<char, const char*>>{
             {'%', "%25"}, {'?', "%3F"}, {'&', "%26"}, {'#', "%23"}})
        part.replace(CAS::Text::fromChar(character), CAS::Text::fromBytes(escape));
    return part;
}

CAS::Text makeReturnURL(const DocFormState& state, const CAS::Text& returnAddress)
{
    CAS::Text body;
    if (state.getWorkflowType() != WorkflowType::email) {
        body = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/txtFromOldOvelin");
        body.append(CAS::Text::fromBytes("\n\n"));
    }
    body.append(MakeUIStringText(IDS_TOOLBAR_SUBMIT_BODY_WF));

    CAS::Text url = CAS::Text::fromBytes("mailto:");
    url.append(asMailPart(returnAddress));
    url.append(CAS::Text::fromBytes("?subject="));
    url.append(asMailPart(MakeUIStringTextByKey("$$$/Dialogs/AskUserIdent/txtSubjText")));
    url.append(CAS::Text::fromBytes("&body="));
    url.append(asMailPart(body));
    url.append(CAS::Text::fromBytes("&ui=false"));
    return url;
}

// Empty when the template can't be had.
CAS::Text makeSubmitScript(const DocFormState& state, const CAS::Text& returnAddress)
{
    CAS::Text script = LoadScriptTemplate(ScriptTemplate::submit);
    const CAS::Text url = makeReturnURL(state, returnAddress);
    script.replaceCString("%ALLOW_ANONYMOUS%",
        CAS::Text::fromBytes(state.getWorkflowBool("allowAnonymous") ? "true" : "false"));
    script.replaceCString("%SUBMIT_URL%", CAS::Text::fromBytes(EscapeURL(url.utf8()).c_str()));
    script.replaceCString("%SUBMIT_URL_LESS_A9%", EscapeForScript(url));
    return script;
}

// The actions of the button that submit the form. Only where there are none do scripts count: they
// then come from an earlier distribution.
struct SubmitActions {
    ActionList list;
    std::vector<std::size_t> places; // in the list
    bool asPDF = true;
};

std::optional<SubmitActions> findActions(CosObj widget, Atom type)
{
    for (int trigger = triggerMouseUp; trigger <= lastWidgetTrigger; ++trigger) {
        SubmitActions found{ActionList::collect(widget, TriggerAtom(trigger), true)};
        for (std::size_t i = 0; i < found.list.count(); ++i) {
            const PDAction action = found.list.at(i);
            if (PDModel.getActionType(action) != type)
                continue;
            found.places.push_back(i);
            if (type == "SubmitForm"_atom && !(ReadSubmitFormAction(action).flags & submitAsPDF))
                found.asPDF = false;
        }
        if (!found.places.empty())
            return found;
    }
    return std::nullopt;
}

std::optional<SubmitActions> findSubmitActions(CosObj widget)
{
    std::optional<SubmitActions> found = findActions(widget, "SubmitForm"_atom);
    return found ? std::move(found) : findActions(widget, "JavaScript"_atom);
}

CosObj widgetOf(const DocFormState& state, const SubmitButton& button)
{
    CPDField* field = GetSubmitButtonField(state, button);
    const CWidget* widget = field ? field->getWidget(0) : nullptr;
    return widget ? PDModel.getAnnotCosObj(widget->getAnnot()) : nullptr;
}

// What happens when the node is clicked.
std::vector<XFANode> clickEventsOf(XFANodeImpl* node)
{
    std::vector<XFANode> events;
    if (node)
        for (XFANodeImpl* event : node->children())
            if (event->getTag() == XFATag::event
                && event->getEnum<XFAActivity>(XFATag::activity) == XFAActivity::click)
                events.emplace_back(event);
    return events;
}

// The elements in the form's design that submit it when the button is clicked.
std::vector<XFANode> findSubmitElements(const DocFormState& state, const SubmitButton& button)
{
    std::vector<XFANode> elements;
    for (const XFANode& event : clickEventsOf(ResolveXFASubmitButton(state, button).get()))
        if (XFANodeImpl* action = event->peekOneOfChild();
            action && action->getTag() == XFATag::submit)
            elements.emplace_back(action);
    return elements;
}

// An earlier distribution has left a script.
bool submitsForm(const XFANode& event)
{
    const XFANode action{event->peekOneOfChild()};
    CAS::Text script, address;
    if (GetXFATag(action) == XFATag::script)
        script.setFromUTF8(PeekXFAText(action));
    return GetXFATag(action) == XFATag::submit || FindSubmitMarker(script, address);
}

// In the design, which is what is saved. The form is sent once, however many events have done that.
void replaceInDesign(const XFANode& button, const CAS::Text& script)
{
    auto* const field = castObject<XFAProtoableNodeImpl>(button.get());
    bool isDone = false;
    for (const XFANode& event : clickEventsOf(field ? field->getProto() : nullptr)) {
        if (!submitsForm(event))
            continue;
        if (std::exchange(isDone, true)) {
            event->remove();
            continue;
        }
        event->setOneOfChild(nullptr);
        const XFAEvent sending{*event};
        sending.setScriptText(XQStringFromFormString(FormString::fromText(script.handle())));
        sending.setScriptLanguage("JavaScript"_xq);
    }
}

}

bool FormSubmitsAsPDF(DocFormState& state)
{
    if (state.survey.getSubmitKind() == SubmitKind::none || state.survey.getSubmitButtons().empty())
        return false;
    const SubmitButton& button = state.survey.getSubmitButtons().front();
    if (state.refreshState() == FormKind::xfaForm)
        return std::ranges::all_of(findSubmitElements(state, button), [](const XFANode& submit) {
            return submit->getEnum<XFASubmitFormat>(XFATag::format) == XFASubmitFormat::pdf;
        });
    const CosObj widget = widgetOf(state, button);
    const std::optional<SubmitActions> actions = widget ? findSubmitActions(widget) : std::nullopt;
    return !actions || actions->asPDF;
}

bool ReplaceSubmitActions(DocFormState& state, const CAS::Text& returnAddress)
{
    const CAS::Text script = makeSubmitScript(state, returnAddress);
    if (script.isEmpty() || state.survey.getSubmitKind() == SubmitKind::none)
        return false;
    for (const SubmitButton& button : state.survey.getSubmitButtons()) {
        if (const XFANode node = ResolveXFASubmitButton(state, button)) {
            replaceInDesign(node, script);
            continue;
        }
        const CosObj widget = widgetOf(state, button);
        std::optional<SubmitActions> actions = widget ? findSubmitActions(widget) : std::nullopt;
        if (!actions)
            continue;
        // The form is sent once, however many actions have done that.
        for (const std::size_t place : actions->places | std::views::reverse)
            actions->list.remove(place);
        actions->list.insert(actions->places.front(),
            NewJavaScriptAction(PDModel.getCosDoc(state.getPDDoc()), script));
        actions->list.write(widget, true);
    }
    return true;
}
