#include "forms/document/xfa_form/loading/choices_elsewhere.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/sent_answers.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/engine/base/at_end.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>

namespace {

using Names = std::set<std::string, std::less<>>;

// A blank or a dot in a name parts it: then each part counts.
Names wordsOf(std::string_view text)
{
    const auto isInWord = [](char c) {
        return isASCIILetterOrDigit(c) || c == '_' || static_cast<unsigned char>(c) >= 0x80;
    };
    Names words;
    for (auto at = text.begin(); at != text.end();) {
        const auto start = std::find_if(at, text.end(), isInWord);
        at = std::find_if_not(start, text.end(), isInWord);
        if (start != at)
            words.emplace(start, at);
    }
    return words;
}

bool namesAny(std::string_view script, const Names& names)
{
    return std::ranges::any_of(
        wordsOf(script), [&](const std::string& word) { return names.contains(word); });
}

// Nobody has entered anything just now who could answer, or wants something to be sent.
bool reachesOut(std::string_view script)
{
    constexpr std::array<std::string_view, 9> calls{"response", "alert", "submit", "URL",
        "importData", "exportData", "print", "remerge", "execute"};
    return std::ranges::any_of(
        calls, [&](std::string_view call) { return script.find(call) != script.npos; });
}

// Those that name such a field, and the objects with functions that do.
void addScriptObjects(XFANodeImpl& parent, Names& names)
{
    for (XFANodeImpl* const child : parent.children()) {
        if (child->getTag() == XFATag::variables) {
            for (XFANodeImpl* const object : child->children())
                if (const auto script = GetScriptInfo(object);
                    script && !object->getName().isEmpty() && namesAny(script->text.view(), names))
                    names.emplace(object->getName().view());
        } else if (child->getTag() == XFATag::subform) {
            addScriptObjects(*child, names);
        }
    }
}

constexpr std::array<std::pair<XFAActivity, XFAActivityCode>, 2> clicks{
    {{XFAActivity::mouseUp, XFAActivityCode::mouseUp},
        {XFAActivity::click, XFAActivityCode::click}}};

// What somebody has clicked or typed into: of radio buttons the chosen one. Null for what takes no
// entries, and for radio buttons of which none is chosen.
XFANode findEntered(XFANodeImpl& field)
{
    if (auto* const group = castObject<XFAExclGroupImpl>(&field))
        return group->getSelectedMember();
    const XFATag kind = GetXFATag(PeekXFAWidget(field));
    const bool takesEntries = kind != XFATag::button && kind != XFATag::signature
        && !castObject<XFAExclGroupImpl>(field.getParent());
    return takesEntries ? &field : nullptr;
}

// What runs once somebody has entered something there.
std::string entryScripts(XFANodeImpl& part)
{
    using enum XFAActivity;
    std::string scripts;
    for (XFANodeImpl* const child : part.children()) {
        if (child->getTag() != XFATag::event)
            continue;
        const auto activity = child->getEnum<XFAActivity>(XFATag::activity);
        if (activity != change && activity != exit && activity != mouseUp && activity != click)
            continue;
        if (const auto script = GetScriptInfo(child->peekOneOfChild()))
            scripts.append(script->text.view()).append(1, '\n');
    }
    return scripts;
}

bool setsAny(XFANodeImpl& field, const Names& names)
{
    const XFANode entered = findEntered(field);
    if (!entered)
        return false;
    std::string scripts = entryScripts(*entered);
    if (entered.get() != &field)
        scripts += entryScripts(field);
    return !reachesOut(scripts) && namesAny(scripts, names);
}

bool isForScripts(XFANodeImpl& field)
{
    return !IsXFACalculated(field)
        && (GetXFAEffectiveAccess(field) != XFAAccess::open
            || GetXFAEffectivePresence(field) != XFAPresence::visible);
}

// Where people may write, too. What they have written there stays.
bool isOpenAmount(XFANodeImpl& node)
{
    XFAFieldImpl* const field = IsXFACalculated(node) ? nullptr : AsXFAField(&node);
    const XFATag content = field ? GetXFATag(PeekXFAValueContent(*field)) : XFATag::none;
    return content == XFATag::decimal || content == XFATag::float_ || content == XFATag::integer;
}

void runScripts(piDocumentContext& context, const XFANode& entered)
{
    const auto isThere = [&] { return context.getDocument() && entered->getModel(); };
    XFAEventInfo event;
    event.name = XFAActivityCode::change;
    event.target = entered;
    event.newText = ShowXFAValue(*AsXFAField(entered), GetXFARawValueText(*entered));
    event.change = event.fullText = event.newText;
    event.prevContentType = event.newContentType = "plainTextOnly"_xq;
    context.events().fireEvent(XFAActivity::change, entered, event);
    if (GetXFATag(PeekXFAWidget(*entered)) == XFATag::checkButton)
        for (const auto& [activity, name] : clicks) {
            XFAEventInfo click;
            click.name = name;
            click.target = entered;
            if (isThere())
                context.events().fireEvent(activity, entered, click);
        }
    if (isThere())
        context.events().fireExitEvent(entered);
}

}

XFASetByChoices FollowXFAChoices(piDocumentContext& context, XFAFormModelImpl& form,
    const std::function<bool(XFANodeImpl& field)>& isGiven)
{
    XFASetByChoices result;
    const bool isImporting = context.loading().isImporting;
    const XFAFormNodes nodes{form};
    struct Value {
        XFANode field;
        xqString before, now;
        bool mayBeSet, isOpen;
    };
    std::vector<Value> values;
    Names names;
    for (const XFANode& field : nodes.getFields()) {
        const bool isOpen = !isForScripts(*field) && isOpenAmount(*field);
        values.push_back({field, GetXFARawValueText(*field), {},
            (isOpen || isForScripts(*field)) && !context.loading().isLockedMeanwhile(field),
            isOpen});
        if (!values.back().mayBeSet)
            continue;
        names.merge(wordsOf(field->getName().view()));
        // A tick may show the part in which it stands.
        for (XFANodeImpl* part = field->getParent(); part && part->isContainer();
             part = part->getParent())
            if (part->isValidAttribute(XFATag::presence)
                && part->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
                names.merge(wordsOf(part->getName().view()));
    }
    if (XFANodeImpl* const root = form.getFormRoot(); root && !names.empty())
        addScriptObjects(*root, names);
    std::vector<XFANode> entries;
    for (const XFANode& field : nodes.getFields())
        if (!IsXFACalculated(*field) && setsAny(*field, names) && isGiven(*field))
            entries.push_back(findEntered(*field));
    if (entries.empty())
        return result;

    const XFAEventDispatch::Hold hold(context.events());
    const AtEnd end{[&context, was = std::exchange(context.loading().isFollowingEntries, true)] {
        context.loading().isFollowingEntries = was;
    }};
    XFASentAnswers answers;
    answers.remember(form);
    // A script that counts how often it runs says something else each time.
    for (const bool isFirst : {true, false}) {
        for (const XFANode& entry : entries)
            if (context.getDocument() && entry->getModel())
                runScripts(context, entry);
        if (!context.getDocument())
            return result;
        for (auto& [field, before, now, mayBeSet, isOpen] : values) {
            const xqString last
                = std::exchange(now, field->getModel() ? GetXFARawValueText(*field) : xqString());
            mayBeSet &= isFirst || now == last;
            if (isOpen && std::ranges::find(entries, field) != entries.end())
                mayBeSet = false;
        }
    }
    // Data that name an amount and have none there are those of somebody who has cleared it.
    const auto isLeftEmpty = [&](XFANodeImpl& field, const xqString& before) {
        const XFADataNodeImpl* const data = GetXFABoundData(&field);
        return before.isEmpty() && isImporting && data && !form.merge().hasFilled(*data);
    };
    answers.putRowsBack();
    answers.restore(false);
    for (const auto& [field, before, now, mayBeSet, isOpen] : values) {
        if (!field->getModel())
            continue;
        const bool isSet = mayBeSet && now.view() != "undefined" && now.view() != "NaN"
            && !(isOpen && isLeftEmpty(*field, before)) && !IsSameXFAValue(*field, before, now);
        if (isSet && (before.isEmpty() || (!isOpen && !isGiven(*field)))) {
            SetXFARawValue(*field, now);
            result.set.push_back(field);
            continue;
        }
        if (GetXFARawValueText(*field) != before) // it has no data
            SetXFARawValue(*field, before);
        if (isSet && readNumericText(before.view()) && readNumericText(now.view()))
            result.kept.push_back({NewASTextFromXQString(GetXFAKnownName(field)),
                NewASTextFromXQString(TellXFAValue(*field, before))});
    }
    return result;
}

std::set<const XFANodeImpl*> ListXFAFieldsForEntries(XFAFormModelImpl& form)
{
    const XFAFormNodes nodes{form};
    std::string scripts;
    for (const XFANode& field : nodes.getFields())
        if (const XFANode entered = findEntered(*field)) {
            scripts += entryScripts(*entered);
            if (entered != field)
                scripts += entryScripts(*field);
        }
    const Names named = wordsOf(scripts);
    std::map<std::string, bool> areNamed; // rows have the same names again
    std::set<const XFANodeImpl*> fields;
    for (const XFANode& field : nodes.getFields()) {
        if (named.empty() || !isForScripts(*field))
            continue;
        const auto [isNamed, isNew] = areNamed.try_emplace(std::string{field->getName().view()});
        if (isNew) {
            Names names = wordsOf(isNamed->first);
            if (XFANodeImpl* const root = form.getFormRoot())
                addScriptObjects(*root, names);
            isNamed->second = std::ranges::any_of(
                names, [&](const std::string& name) { return named.contains(name); });
        }
        if (isNamed->second)
            fields.insert(field.get());
    }
    return fields;
}
