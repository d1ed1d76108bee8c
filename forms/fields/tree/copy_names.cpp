/*
 * Gives copied fields names of their own and makes their actions and scripts refer to the copies.
 * give() renames a field and notes it under the number of its copy; recognize() notes fields that
 * already have such names. follow() has to come after them: for one copy at a time it maps former
 * full names to present ones, then rewrites actions and scripts and extends the calculation order.
 * Actions are told apart by their dictionaries, so that a shared one is not renamed twice.
 */
#include "forms/fields/tree/copy_names.h"

#include "forms/fields/actions/action_field_names.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/renamed_fields.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace {

FormString textOf(const std::u16string& units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return FormString::fromText(text.handle()).as(FormString::pdfText);
}

std::u16string joinNames(const std::u16string& group, std::u16string_view name)
{
    return group.empty() ? std::u16string{name} : group + u"." + std::u16string{name};
}

std::optional<int> numberIn(std::u16string_view digits)
{
    // Six digits always fit an int, so the conversion below can't overflow.
    constexpr std::size_t longest = 6;
    if (digits.empty() || digits.size() > longest
        || digits.find_first_not_of(u"0123456789") != digits.npos)
        return std::nullopt;
    return std::stoi(std::string(digits.begin(), digits.end()));
}

using NodeRoutine = std::function<void(CosObj node, const std::u16string& fullName)>;

// The field, and all below it; a widget has the name of its field.
void visitNodes(CosObj top, const std::u16string& topName, const NodeRoutine& routine)
{
    // Keeps a loop among the kids from running for ever; a node that hangs in two places is
    // visited once.
    std::unordered_set<CosObj> seen;
    for (std::vector todo{std::pair{top, topName}}; !todo.empty();) {
        const auto [node, name] = todo.back();
        todo.pop_back();
        if (!IsDict(node) || !seen.insert(node).second)
            continue;
        routine(node, name);
        // A kid with a name of its own extends the path, "a" and "b" to "a.b"; one without is
        // visited under the name of its parent.
        for (const CosObj kid : GetArrayItems(Cos.getDictEntry(node, "Kids"_atom)))
            if (const auto part
                = IsDict(kid) ? GetDictValueOfType(kid, "T"_atom, CosKind::string) : std::nullopt)
                todo.emplace_back(kid, joinNames(name, FormString::fromCosObj(*part).units()));
            else
                todo.emplace_back(kid, name);
    }
}

void visitActions(CosObj node, const std::function<void(PDAction)>& routine)
{
    for (int trigger = 0; trigger < triggerCount; ++trigger)
        if (const PDAction action = GetTriggerAction(node, TriggerAtom(trigger), true);
            PDModel.isActionValid(action))
            WalkActionChain(action, [&](PDAction each) {
                routine(each);
                return true;
            });
}

// Some programs give the copies one action for all. It stays with the first, but for calculations.
std::unordered_set<CosObj> actionsOfOthers(CosObj form, const std::unordered_set<CosObj>& copies)
{
    std::unordered_set<CosObj> actions;
    for (const CosObj field : GetArrayItems(Cos.getDictEntry(form, "Fields"_atom)))
        if (!copies.contains(field))
            visitNodes(field, {}, [&](CosObj node, const std::u16string&) {
                visitActions(node,
                    [&](PDAction action) { actions.insert(PDModel.getActionCosObj(action)); });
            });
    return actions;
}

// Acts only when the node's calculation is a script that is also in the given set. The node then
// gets its own action with the same text, so that renaming in it leaves the shared one alone.
void giveOwnCalculation(CosObj node, const std::unordered_set<CosObj>& actionsOfOthers)
{
    const CosObj actions = Cos.getDictEntry(node, "AA"_atom);
    const PDAction shared = GetTriggerAction(node, "C"_atom, true);
    if (!IsDict(actions) || !PDModel.isActionValid(shared) || !HasJavaScript(shared)
        || !actionsOfOthers.contains(PDModel.getActionCosObj(shared)))
        return;
    const CosDoc document = Cos.getObjectDoc(node);
    const CosObj own = Cos.newDictionary(document, false, triggerCount);
    // A new dictionary, as the old one may be shared too. The other triggers still lead to the
    // same actions; only the calculation is replaced below.
    for (int trigger = 0; trigger < triggerCount; ++trigger)
        if (const Atom key = TriggerAtom(trigger); Cos.dictHasKey(actions, key))
            Cos.putDictEntry(own, key, Cos.getDictEntry(actions, key));
    Cos.putDictEntry(own, "C"_atom,
        PDModel.getActionCosObj(NewJavaScriptAction(document, GetJavaScriptText(shared))));
    Cos.putDictEntry(node, "AA"_atom, own);
}

// Whether the script asks for any of them.
bool renameInScript(PDAction action,
    const std::unordered_map<std::u16string, std::u16string>& names, const NameAffixes& affixes)
{
    // Full names are tried first. Only when they change nothing are the calls searched with the
    // affixes, for scripts that put names together.
    const std::u16string script{GetJavaScriptText(action).units()};
    std::u16string renamed = RenameFieldsInScript(script, names);
    if (renamed == script)
        renamed = RenameFieldsInCalls(script, names, affixes);
    // An unchanged script is not written back.
    if (renamed == script)
        return false;
    SetJavaScriptActionText(action, textOf(renamed).toText());
    return true;
}

std::u16string fullNameOf(CosObj field)
{
    std::u16string name;
    // Goes from the field up to its top parent and puts each name in front: "b", then "a.b". The
    // limit ends the walk if parents form a loop.
    for (int level = 0; IsDict(field) && level < maxFieldLevels;
         ++level, field = GetParentFieldDict(field))
        if (const auto part = GetDictValueOfType(field, "T"_atom, CosKind::string))
            name = FormString::fromCosObj(*part).units() + (name.empty() ? u"" : u"." + name);
    return name;
}

// None where they aren't the same for all.
NameAffixes findAffixes(const std::vector<std::pair<CosObj, FormString>>& fields)
{
    std::optional<NameAffixes> all;
    for (const auto& [field, former] : fields) {
        const std::u16string before{former.units()}, after = fullNameOf(field);
        // A field with no former name that is now "2" gives the prefix "2."; "price" that became
        // "price_2" gives the suffix "_2". Any other change leaves both empty.
        NameAffixes own;
        if (before.empty())
            own.prefix = after + u".";
        else if (after.starts_with(before))
            own.suffix = after.substr(before.size());
        // One field that differs is enough to give up the affixes for the whole copy.
        if (all && *all != own)
            return {};
        all = own;
    }
    return all.value_or(NameAffixes{});
}

}

// Takes the marks of a copy out of a name: "2.price" and "price+2" both become "price", and
// "form[0]_2.a" becomes "form[0].a".
std::u16string GetNameInOneForm(std::u16string name)
{
    constexpr std::u16string_view digits = u"0123456789";
    const std::size_t start = name.find_first_not_of(digits);
    // The digits must be followed by a dot, so "12" and "2nd.a" stay as they are.
    if (start != name.npos && start > 0 && name[start] == u'.')
        name.erase(0, start + 1);
    // "[0]_2" is a copy of an XFA form, and "price_2" may be a field like any other.
    for (std::size_t at = 0; (at = name.find(u"]_", at)) != name.npos; ++at)
        if (at + 2 < name.size() && digits.find(name[at + 2]) != digits.npos)
            name[at + 1] = u'+';
    // A plus sign counts only with digits behind it. After a removal the search goes on at the
    // same place, so "a+2+3" is reduced to "a"; in "a+b" the sign is stepped over.
    for (std::size_t plus = 0; (plus = name.find(u'+', plus)) != name.npos;) {
        const std::size_t end = std::min(name.find_first_not_of(digits, plus + 1), name.size());
        if (end > plus + 1)
            name.erase(plus, end - plus);
        else
            ++plus;
    }
    return name;
}

// Both must be of one type. Check boxes also need the same drawn on state, and radio buttons and
// buttons never qualify.
bool CanStandAlone(CosObj one, CosObj other)
{
    const Atom type = WithoutServiceTypes(GetFieldTypeOfDict(other));
    if (type != WithoutServiceTypes(GetFieldTypeOfDict(one)))
        return false;
    return type == "CheckBox"_atom ? GetDrawnOnState(one) == GetDrawnOnState(other)
                                   : type != "RadioButton"_atom && type != "Button"_atom;
}

void CopyNames::give(CosObj field, CosObj page, const IsTaken& isTaken, bool isAlone)
{
    const FormString name = FormString::fromCosObj(Cos.getDictEntry(field, "T"_atom));
    // Has to be read before the new name is put into the dictionary at the end.
    const FormString former = textOf(fullNameOf(field));
    // Kept for each name and page, so fields that share both get the same new name and copy
    // number. One that is alone clears the entry and gets a fresh name.
    auto& [own, copy] = byPage_[{name.units(), page}];
    if (isAlone)
        own = {};
    while (!own) {
        // The count starts at 2: "price" becomes "price_2", or "price_3" if that is taken. Numbers
        // that were tried are not used again for this name.
        copy = ++copies_[name.units()] + 1;
        FormString next = name;
        next.append(FormString::plain(FormatString("_%d", copy)));
        next = next.as(FormString::pdfText);
        if (!isTaken(next))
            own = next;
    }
    named_[copy].emplace_back(field, former);
    Cos.putDictEntry(field, "T"_atom, NewStringObject(Cos.getObjectDoc(field), own.bytes()));
}

void CopyNames::recognize(CosObj form)
{
    const std::vector<CosObj> fields = GetArrayItems(Cos.getDictEntry(form, "Fields"_atom));
    const auto nameOf = [](CosObj field) {
        const auto name
            = IsDict(field) ? GetDictValueOfType(field, "T"_atom, CosKind::string) : std::nullopt;
        return name ? std::u16string{FormString::fromCosObj(*name).units()} : std::u16string{};
    };
    // Collected first, as a copy may stand before the field it was made from.
    std::unordered_set<std::u16string> names;
    for (const CosObj field : fields)
        names.insert(nameOf(field));
    for (const CosObj field : fields) {
        const std::u16string name = nameOf(field);
        const std::vector<CosObj> kids = GetArrayItems(Cos.getDictEntry(field, "Kids"_atom));
        // One kind of copy is a group with a number for a name. It counts only if one of its kids
        // shares its name with a field at the top, so "2" with the kid "price" needs a "price"
        // there. It is noted without a former name.
        if (const auto copy = numberIn(name); copy && std::ranges::any_of(kids, [&](CosObj kid) {
                const std::u16string own = nameOf(kid);
                return !own.empty() && names.contains(own);
            }))
            named_[*copy].emplace_back(field, FormString{});
        // The other kind has the number behind the last plus sign: "price+2" is copy 2 of "price",
        // provided that "price" exists.
        const std::size_t end = name.rfind(u'+');
        if (end == name.npos || !names.contains(name.substr(0, end)))
            continue;
        if (const auto copy = numberIn(std::u16string_view{name}.substr(end + 1)))
            named_[*copy].emplace_back(field, textOf(name.substr(0, end)));
    }
}

void CopyNames::follow(CosObj form) const
{
    std::unordered_set<CosObj> tops;
    for (const auto& [copy, fields] : named_)
        for (const auto& [field, former] : fields)
            tops.insert(field);
    if (tops.empty())
        return;
    // Starts with the actions that fields outside the copies use, so that these are never renamed
    // for a copy.
    std::unordered_set<CosObj> done = actionsOfOthers(form, tops);
    const CosObj order = Cos.getDictEntry(form, "CO"_atom);
    // Taken before anything is appended, so the loop at the end goes through the former order
    // only.
    const std::vector<CosObj> ordered = GetArrayItems(order);
    for (const auto& [copy, fields] : named_) {
        // Made anew for each copy, as the same former name leads to another field in the next one.
        NewFieldNames inLists;
        std::unordered_map<std::u16string, std::u16string> inScripts;
        std::unordered_map<std::u16string, CosObj> calculated; // by the former name
        for (const auto& [field, former] : fields) {
            const std::u16string before{former.units()}, after = fullNameOf(field);
            visitNodes(field, before, [&](CosObj, const std::u16string& name) {
                if (name.empty())
                    return;
                // With "price" now "price_2", "price.net" becomes "price_2.net". In a group "2"
                // without a former name, "price" becomes "2.price".
                const std::u16string present
                    = before.empty() ? joinNames(after, name) : after + name.substr(before.size());
                // The first field with a name decides, and both tables get the same pairs.
                if (inScripts.emplace(name, present).second)
                    inLists.add(textOf(name), textOf(present));
            });
        }
        const NameAffixes affixes = findAffixes(fields);
        // A second pass, because a script may name any field of the copy and the tables must be
        // complete by now.
        for (const auto& [field, former] : fields)
            visitNodes(field, former.units(), [&](CosObj node, const std::u16string& name) {
                // Comes before the actions are visited, so that the new action is the one that
                // gets renamed; the shared one would be skipped as done.
                giveOwnCalculation(node, done);
                visitActions(node, [&](PDAction action) {
                    const CosObj dictionary = PDModel.getActionCosObj(action);
                    // Reached by another node or trigger before, or used outside the copies.
                    if (!done.insert(dictionary).second)
                        return;
                    // Actions without a script name their fields in lists. Of the scripts, only a
                    // calculation that was really changed is noted for the order.
                    if (!HasJavaScript(action))
                        RenameFieldInActions(dictionary, inLists);
                    else if (renameInScript(action, inScripts, affixes)
                        && dictionary
                            == PDModel.getActionCosObj(GetTriggerAction(node, "C"_atom, true)))
                        calculated.emplace(name, node);
                });
            });
        // Adds the copies' calculations in the sequence of their originals: if "net" comes before
        // "sum", their copies do too. Those that the array already holds are not added again.
        for (const CosObj field : ordered)
            if (const auto own = calculated.find(fullNameOf(field));
                own != calculated.end() && FindArrayItemIndex(order, own->second) < 0)
                AppendArrayItem(order, own->second);
    }
}
