/*
 * Resolves the full name of a field to a node in the form's data, and keeps track of texts that
 * landed in the data of another field. The places come from one walk over the data tree that
 * numbers its nodes, so that "inside this group" is a range of numbers. For misplaced texts, the
 * callers first note what belongs where, then have the lost groups found, and after that ask about
 * single fields. Questions about a field start at its bound data and may climb to the groups
 * around it. Matches also fill a shared set of found fields, so asking changes what isFound
 * answers.
 */
#include "forms/document/xfa_form/mirror/misplaced_texts.h"

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/tree/tree.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"

#include <algorithm>
#include <charconv>
#include <map>

XFADataPlaces::XFADataPlaces(XFAFormModelImpl& form)
{
    XFADataModelImpl* const data = form.getDataModel();
    if (XFANodeImpl* const root = data ? data->getDataRoot() : nullptr)
        add(*root);
}

// Numbers the nodes parent first. A group that gets number 4 and holds two leaves has the span 4
// to 7, the end excluded. The lists by name grow in the same order, which the binary search in
// findIn relies on.
void XFADataPlaces::add(XFANodeImpl& data)
{
    const std::size_t first = count_++;
    byName_[std::string(EscapeSOMDots(data.getName()).view())].push_back(&data);
    for (XFANodeImpl* const child : data.children())
        add(*child);
    // The end is known only once the children have been counted, so the span is stored last.
    spans_.emplace(&data, Span{first, count_});
}

// "name[1]" is the second of them beside the first that is found.
XFANodeImpl* XFADataPlaces::findIn(const Span& around, std::string_view step) const
{
    // Without a bracket this is npos, and the whole step is taken as the name.
    const std::size_t bracket = step.rfind('[');
    const auto all = byName_.find(std::string(step.substr(0, bracket)));
    if (all == byName_.end())
        return nullptr;
    // Goes straight to the first node of that name whose number isn't before the range; it still
    // has to lie before the range's end.
    const auto first = std::ranges::lower_bound(all->second, around.first, {},
        [&](const XFANodeImpl* data) { return spans_.at(data).first; });
    if (first == all->second.end() || spans_.at(*first).first >= around.end)
        return nullptr;
    // Stays 0 when the step has no readable number. Steps from the middle of a name arrive without
    // their closing bracket, as "row[1", which makes no difference to the parsing.
    std::size_t index = 0;
    if (bracket != step.npos)
        std::from_chars(step.data() + bracket + 1, step.data() + step.size(), index);
    const xqAtom name = (*first)->getName();
    // Siblings of other names don't use up the index. For "row[1]" the first "row" lowers it from
    // 1 to 0, and the next one is returned.
    for (XFANodeImpl* each = *first; each; each = each->getNextSibling())
        if (each->getName() == name && index-- == 0)
            return each;
    // With fewer siblings than the index asks for, the first one stands in.
    return *first;
}

XFANodeImpl* XFADataPlaces::find(std::string_view field) const
{
    // Narrows the range step by step. "form[0].#subform[0].row[1].name[0]" looks for "form",
    // passes over "#subform", looks for "row" within the form and for "name" within that row.
    const Span everywhere{0, count_};
    Span around = everywhere;
    for (std::string_view rest = field;;) {
        const std::size_t end = rest.find("].");
        const std::string_view step = rest.substr(0, end);
        if (end == rest.npos) {
            XFANodeImpl* const found = findIn(around, step);
            return found ? found : findIn(everywhere, step);
        }
        rest.remove_prefix(end + 2);
        if (step.starts_with('#'))
            continue;
        XFANodeImpl* const group = findIn(around, step);
        // Once a group is missing, the steps between no longer count: the last part of the name is
        // looked up in the whole data.
        if (!group)
            return findIn(everywhere, field.substr(field.rfind("].") + 2));
        around = spans_.at(group);
    }
}

void XFAMisplacedTexts::note(
    XFANodeImpl& place, const std::string& field, const xqString& text, bool isTyped)
{
    byPlace_[&place].push_back({field, text, isTyped});
}

// That one, or any.
bool XFAMisplacedTexts::findTyped(const std::vector<Text>& texts, const xqString* text)
{
    // The loop goes on after a match, because every typed text that fits has to be marked as
    // found, not just the first.
    bool isFound = false;
    for (const Text& each : texts)
        if (each.isTyped && (!text || each.text == *text)) {
            found_.insert(each.field);
            isFound = true;
        }
    return isFound;
}

void XFAMisplacedTexts::findLostGroups(XFAFormModelImpl& form)
{
    XFADataModelImpl* const data = byPlace_.empty() ? nullptr : form.getDataModel();
    if (XFANodeImpl* const root = data ? data->getDataRoot() : nullptr)
        findLostGroups(form, *root);
}

// The merge has put a new group beside the text, or into it what fields are bound to.
void XFAMisplacedTexts::findLostGroups(XFAFormModelImpl& form, XFANodeImpl& parent)
{
    // Takes two passes, since a value may stand behind the group of the same name that replaced
    // it. The pointers stay valid, as no text is noted meanwhile.
    std::map<std::string, const std::vector<Text>*, std::less<>> replaced;
    for (XFANodeImpl* const child : parent.children())
        if (auto* const value = castObject<XFADataValueImpl>(child)) {
            const auto texts = byPlace_.find(value);
            if (texts == byPlace_.end() || value->getValue().isEmpty())
                continue;
            for (XFANodeImpl* const entry : value->children())
                if (findTyped(texts->second, nullptr))
                    noteLost(form, *entry);
            replaced.emplace(value->getName().view(), &texts->second);
        }
    for (XFANodeImpl* const child : parent.children())
        if (auto* const group = castObject<XFADataGroupImpl>(child)) {
            const auto texts = replaced.find(group->getName().view());
            // A lost group is noted with everything below it, so the search doesn't descend into
            // it again.
            if (texts != replaced.end() && findTyped(*texts->second, nullptr))
                noteLost(form, *group);
            else
                findLostGroups(form, *group);
        }
}

// Fields may be bound to its entries, while no part of the form stands for the group itself.
void XFAMisplacedTexts::noteLost(XFAFormModelImpl& form, XFANodeImpl& data)
{
    if (auto* const bound = XFADataNodeImpl::of(&data))
        for (XFANodeImpl* const part : bound->formNodes)
            lost_.insert(
                WithoutNamelessSubforms(std::string(part->getSOMExpression(&form).view())));
    for (XFANodeImpl* const child : data.children())
        noteLost(form, *child);
}

bool XFAMisplacedTexts::isInLostGroup(const std::string& field) const
{
    if (lost_.empty())
        return false;
    // Tries the name from the outside in: for "form[0].address[0].city[0]" that is "form[0]", then
    // "form[0].address[0]", and at the end the whole. Nameless subforms are dropped here as they
    // were when the expressions were noted, or the two wouldn't match.
    const std::string name = WithoutNamelessSubforms(field);
    for (std::size_t end = name.find("]."); end != name.npos; end = name.find("].", end + 1))
        if (lost_.contains(std::string_view(name).substr(0, end + 1)))
            return true;
    return lost_.contains(name);
}

bool XFAMisplacedTexts::hasAnyText(XFANodeImpl& data)
{
    // Answers are kept for the life of this object, so data that change after the first question
    // aren't looked at again.
    if (const auto known = hasText_.find(&data); known != hasText_.end())
        return known->second;
    auto* const value = castObject<XFADataValueImpl>(&data);
    return hasText_[&data] = (value && !value->getValue().isEmpty())
        || std::ranges::any_of(
            data.children(), [this](XFANodeImpl* child) { return hasAnyText(*child); });
}

// Who empties a field that is called like a group has emptied all that was in it.
const std::vector<XFAMisplacedTexts::Text>* XFAMisplacedTexts::findTexts(XFANodeImpl& node)
{
    XFANodeImpl* place = byPlace_.empty() ? nullptr : GetXFABoundData(&node);
    // The field's own place counts whatever it holds. A group above it counts only while nothing
    // in that group has text, so a field with text of its own never gets past its own data.
    for (bool isOwn = true; place && (isOwn || !hasAnyText(*place)); place = place->getParent()) {
        if (const auto texts = byPlace_.find(place); texts != byPlace_.end())
            return &texts->second;
        isOwn = false;
    }
    return nullptr;
}

XFAMisplacedTexts::Finding XFAMisplacedTexts::findTextOfOther(XFANodeImpl& node)
{
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&node));
    const std::vector<Text>* const texts = data ? findTexts(node) : nullptr;
    if (!texts || (isAsStored && isAsStored(node)))
        return Finding::none;
    const xqString value = data->getValue();
    // An equal text settles it before anyone asks who wrote the data.
    if (findTyped(*texts, &value))
        return Finding::certain;
    const bool isAnyTyped = std::ranges::any_of(*texts, &Text::isTyped);
    // Without findWriter a server is assumed, which never leads to `likely`.
    const Writer writer = findWriter ? findWriter() : Writer::server;
    if (writer == Writer::server)
        return isAnyTyped || value.isEmpty() ? Finding::unlikely : Finding::none;
    if (writer == Writer::unknown && !isAnyTyped
        && !value.isEmpty()) // he may have meant these data
        return Finding::unlikely;
    // Called for its marks alone: what was typed for this place counts as found from here on. If
    // "Anna" was typed and the data say "Bob", a browser as writer gives `likely`, while a server
    // has given `unlikely` above and marked nothing.
    findTyped(*texts, nullptr);
    return value.isEmpty() ? Finding::certain : Finding::likely;
}
