/*
 * Judges from the text of scripts, without running them, what an entry in a field may set off. The
 * scripts of an entry are joined, split into words, and compared with the names of fields, lists
 * and rows and with the calls that change them. Script objects stand between the two:
 * findObjects() notes those that reach a target, so that a script that names just such an object
 * counts as well. XFAEntryEffects gathers the names as it is built; ListXFAFieldsForEntries() goes
 * the other way, from the scripts of entries to the fields that they name.
 */
#include "forms/document/xfa_form/loading/entry_scripts.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <map>

namespace {

// Compares whole words and their case: Total is found in Total.rawValue, but not in SubTotal or
// total.
bool namesAny(std::string_view script, const XFAScriptWords& names)
{
    return std::ranges::any_of(
        XFAWordsOf(script), [&](const std::string& word) { return names.contains(word); });
}

bool callsAny(std::string_view script, std::span<const std::string_view> calls)
{
    return std::ranges::any_of(
        calls, [&](std::string_view call) { return script.find(call) != script.npos; });
}

// Nobody has entered anything just now who could answer, or wants something to be sent.
bool reachesOut(std::string_view script)
{
    // These are found inside longer words, too, such as URL in getURL. The bracket after print
    // keeps words like printed from counting.
    constexpr std::array<std::string_view, 9> calls{"response", "alert", "submit", "URL",
        "importData", "exportData", "print(", "remerge", "execute"};
    return callsAny(script, calls);
}

// What runs once somebody has entered something there, or before he can.
std::string entryScripts(XFANodeImpl& part, bool isOpening = false)
{
    using enum XFAActivity;
    const auto runs = [&](XFAActivity activity) {
        if (isOpening)
            return activity == enter || activity == preOpen;
        const bool isAround = part.getTag() == XFATag::subform; // and hears when that is left
        return activity == exit
            || (!isAround && (activity == change || activity == mouseUp || activity == click));
    };
    std::string scripts;
    for (XFANodeImpl* const child : part.children()) {
        if (child->getTag() != XFATag::event
            || !runs(child->getEnum<XFAActivity>(XFATag::activity)))
            continue;
        // The line break keeps the last word of one script apart from the first of the next, which
        // XFAWordsOf() would else read as one.
        if (const auto script = GetScriptInfo(child->peekOneOfChild()))
            scripts.append(script->text.view()).append(1, '\n');
    }
    return scripts;
}

// The two differ for radio buttons, where the chosen one's scripts go before those of its group.
// Where they are the same node, its scripts are taken once.
std::string entryScripts(XFANodeImpl& field, XFANodeImpl& entered)
{
    return &field == &entered ? entryScripts(field) : entryScripts(entered) + entryScripts(field);
}

}

// Table1.Row[2].Total gives 2, Row, Table1 and Total. Bytes from 0x80 on belong to words, so
// letters that take several bytes in UTF-8 stay whole; the cast is needed where char is signed.
XFAScriptWords XFAWordsOf(std::string_view text)
{
    const auto isInWord = [](char c) {
        return isASCIILetterOrDigit(c) || c == '_' || static_cast<unsigned char>(c) >= 0x80;
    };
    XFAScriptWords words;
    for (auto at = text.begin(); at != text.end();) {
        const auto start = std::find_if(at, text.end(), isInWord);
        at = std::find_if_not(start, text.end(), isInWord);
        if (start != at)
            words.emplace(start, at);
    }
    return words;
}

XFANode FindXFAEntered(XFANodeImpl& field)
{
    // A group answers for its buttons, and a button inside one yields null below, so that a choice
    // counts once.
    if (auto* const group = castObject<XFAExclGroupImpl>(&field))
        return group->getSelectedMember();
    const XFATag kind = GetXFATag(PeekXFAWidget(field));
    const bool takesEntries = kind != XFATag::button && kind != XFATag::signature
        && !castObject<XFAExclGroupImpl>(field.getParent());
    return takesEntries ? &field : nullptr;
}

bool IsXFAFieldForScripts(XFANodeImpl& field)
{
    return !IsXFACalculated(field)
        && (GetXFAEffectiveAccess(field) != XFAAccess::open
            || GetXFAEffectivePresence(field) != XFAPresence::visible);
}

bool XFAEntryEffects::Targets::areCalledBy(std::string_view script) const
{
    // No calls means that any script may do it, as a value can be set by plain assignment. Else
    // the script must make such a call itself or name an object that does.
    return calls.empty() || callsAny(script, calls) || namesAny(script, callers);
}

bool XFAEntryEffects::Targets::areMeantBy(std::string_view script) const
{
    // An object is enough by itself, for its own script was tested as it was added. For rows, a
    // bare name needs a call as well: Row.addInstance(1) is meant, Row.presence is not.
    return namesAny(script, objects) || (namesAny(script, names) && areCalledBy(script));
}

// Needs names to be filled in first. The walk uses what it has found so far, so an object whose
// script names an earlier object is added too.
void XFAEntryEffects::Targets::findObjects(XFANodeImpl& parent)
{
    for (XFANodeImpl* const child : parent.children()) {
        if (child->getTag() == XFATag::variables) {
            for (XFANodeImpl* const object : child->children()) {
                const auto script = GetScriptInfo(object);
                if (!script || object->getName().isEmpty())
                    continue;
                if (areMeantBy(script->text.view()))
                    objects.emplace(object->getName().view());
                // Without calls areCalledBy() is true for any script, and each named object would
                // end up here. With them, this keeps objects that may change a part handed to
                // them, whose name their text can't tell.
                if (!calls.empty() && areCalledBy(script->text.view()))
                    callers.emplace(object->getName().view());
            }
        } else if (child->getTag() == XFATag::subform) {
            findObjects(*child);
        }
    }
}

XFAEntryEffects::XFAEntryEffects(
    XFAFormModelImpl& form, const XFAFormNodes& nodes, XFAScriptWords ofValues)
{
    values_.names = std::move(ofValues);
    for (const XFANode& field : nodes.getFields()) {
        if (GetXFATag(PeekXFAWidget(*field)) != XFATag::choiceList)
            continue;
        lists_.names.merge(XFAWordsOf(field->getName().view()));
        XFANodeImpl* const items = field->getChildByTag(XFATag::items, 0);
        if (!items || !items->hasChildren())
            emptyLists_.names.merge(XFAWordsOf(field->getName().view()));
    }
    // Where the least and the greatest number of rows are equal, scripts can't add or remove any,
    // so those names are left out.
    for (const XFANode& node : nodes.getRows())
        if (auto* const rows = castObject<XFAFormInstanceManagerImpl>(node.get());
            rows && rows->getMin() != rows->getMax()) {
            rows_.names.merge(XFAWordsOf(rows->getName().view()));
            rows_.names.merge(XFAWordsOf(rows->getTemplate()->getName().view()));
        }
    if (XFANodeImpl* const root = form.getFormRoot())
        for (Targets* const each : {&values_, &lists_, &emptyLists_, &rows_})
            if (!each->names.empty())
                each->findObjects(*root);
}

bool XFAEntryEffects::areMeantBy(const std::string& script) const
{
    // The scripts of an entry are judged as one: a single alert among them rules out the rest.
    // emptyLists_ needs no test here, as its names are also in lists_.
    return !script.empty() && !reachesOut(script)
        && (values_.areMeantBy(script) || lists_.areMeantBy(script) || rows_.areMeantBy(script));
}

bool XFAEntryEffects::hasAny(XFANodeImpl& field, XFANodeImpl& entered) const
{
    return areMeantBy(entryScripts(field, entered));
}

bool XFAEntryEffects::hasAnyWhenLeft(XFANodeImpl& subform) const
{
    return areMeantBy(entryScripts(subform));
}

bool XFAEntryEffects::fillsEmptyLists(XFANodeImpl& field, XFANodeImpl& entered) const
{
    const std::string scripts
        = emptyLists_.names.empty() ? std::string() : entryScripts(field, entered);
    return !scripts.empty() && !reachesOut(scripts) && emptyLists_.areMeantBy(scripts);
}

bool XFAEntryEffects::fillsItself(XFANodeImpl& list) const
{
    // The list's name isn't asked for, since a script may call this.addItem() on the list that it
    // belongs to.
    const std::string scripts = entryScripts(list, true);
    return !scripts.empty() && !reachesOut(scripts) && lists_.areCalledBy(scripts);
}

std::set<const XFANodeImpl*> ListXFAFieldsForEntries(XFAFormModelImpl& form)
{
    const XFAFormNodes nodes{form};
    std::string scripts;
    for (const XFANode& field : nodes.getFields())
        if (const XFANode entered = FindXFAEntered(*field)) {
            scripts += entryScripts(*entered);
            if (entered != field)
                scripts += entryScripts(*field);
        }
    const XFAScriptWords named = XFAWordsOf(scripts);
    std::map<std::string, bool> areNamed; // rows have the same names again
    std::set<const XFANodeImpl*> fields;
    for (const XFANode& field : nodes.getFields()) {
        if (named.empty() || !IsXFAFieldForScripts(*field))
            continue;
        const auto [isNamed, isNew] = areNamed.try_emplace(std::string{field->getName().view()});
        if (isNew) {
            // Without calls, each script object that mentions the field counts. If Tools mentions
            // Total and an entry runs Tools.update(), then Total is in the result.
            XFAEntryEffects::Targets field{{}, XFAWordsOf(isNamed->first)};
            if (XFANodeImpl* const root = form.getFormRoot())
                field.findObjects(*root);
            const auto isMeant = [&](const std::string& name) { return named.contains(name); };
            isNamed->second = std::ranges::any_of(field.names, isMeant)
                || std::ranges::any_of(field.objects, isMeant);
        }
        if (isNamed->second)
            fields.insert(field.get());
    }
    return fields;
}
