/*
 * Works out where the rows of a form have gone since some entries were taken from it, so that a
 * former field name can be turned into the present one. The entries and the form are each read
 * into a tree of parts, which are then compared from the top down: rows are paired by what is in
 * them, other parts by their numbers. The constructor records the names that differ, and findName
 * only reads this record, so that it knows nothing of later changes to the form.
 */
#include "forms/document/xfa_form/mirror/kept_rows.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/typed_values.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace {

// Of a form: a field, or what has fields in it.
struct Part {
    using Alike = std::map<std::size_t, Part>; // by their numbers

    std::string entry;
    // Set by readParts alone. The tree of the former entries leaves it false, so the present form
    // decides.
    bool isRow = false;
    std::map<std::string, Alike, std::less<>> parts; // by their names
};

std::vector<std::string_view> stepsOf(std::string_view name)
{
    std::vector<std::string_view> steps;
    std::size_t start = 0;
    for (auto end = FindNextSOMStep(name, 0); end; end = FindNextSOMStep(name, start)) {
        steps.push_back(name.substr(start, *end - start));
        start = *end + 1;
    }
    steps.push_back(name.substr(start));
    return steps;
}

// Creates the part if it isn't there yet. The digits behind the last bracket are its number, so
// that row[12] gives row and 12; a step without a bracket has number 0.
Part& partAt(Part& parent, std::string_view step)
{
    const std::size_t bracket = std::min(step.rfind('['), step.size());
    std::size_t number = 0;
    for (const char digit : step.substr(bracket))
        if (digit >= '0' && digit <= '9')
            number = number * 10 + static_cast<std::size_t>(digit - '0');
    return parent.parts[std::string{step.substr(0, bracket)}][number];
}

// Those of subforms without a name are known by the numbers of their fields.
bool isNamedRow(const XFANode& node)
{
    const XFAInstance* const instance = XFAInstance::of(node.get());
    return instance && instance->getManager() && instance->getManager()->getMax() != 1
        && !node->getName().isEmpty();
}

Part readParts(XFAFormModelImpl& form)
{
    const XFAFormNodes nodes{form};
    Part root;
    for (const XFANode& field : nodes.getFields()) {
        // Runs from the field upwards, so that its back is the outermost node, which belongs to
        // the first step of the name. Taking one off for each step keeps the two together.
        std::vector<XFANode> path;
        for (XFANode node = field; node && node != &form; node = node->getParent())
            path.push_back(node);
        const std::string name{field->getSOMExpression(&form).view()};
        Part* part = &root;
        for (const std::string_view step : stepsOf(name)) {
            part = &partAt(*part, step);
            if (!path.empty()) {
                part->isRow = isNamedRow(path.back());
                path.pop_back();
            }
        }
        part->entry = TellXFAValue(*field, GetXFARawValueText(*field)).view();
    }
    return root;
}

const Part* findAlike(const Part& parent, const std::string& name, std::size_t number)
{
    const auto alike = parent.parts.find(name);
    if (alike == parent.parts.end())
        return nullptr;
    const auto part = alike->second.find(number);
    return part == alike->second.end() ? nullptr : &part->second;
}

// Whatever was filled in beside its entries.
bool hasAllOf(const Part& now, const Part& former)
{
    // An empty former entry asks for nothing, so a row that was filled in further still matches,
    // but not one with a changed entry.
    return (former.entry.empty() || former.entry == now.entry)
        && std::ranges::all_of(former.parts, [&](const auto& named) {
               return std::ranges::all_of(named.second, [&](const auto& numbered) {
                   const Part* const part = findAlike(now, named.first, numbered.first);
                   return part && hasAllOf(*part, numbered.second);
               });
           });
}

bool hasAnyOf(const Part& now, const Part& former)
{
    return (!former.entry.empty() && former.entry == now.entry)
        || std::ranges::any_of(former.parts, [&](const auto& named) {
               return std::ranges::any_of(named.second, [&](const auto& numbered) {
                   const Part* const part = findAlike(now, named.first, numbered.first);
                   return part && hasAnyOf(*part, numbered.second);
               });
           });
}

using Places = std::map<std::size_t, std::size_t>; // the present number of each row
constexpr std::ptrdiff_t farthest = 100; // that a row is looked for

// Before the first and behind the last row that was added, removed or changed.
Places findUntouched(const Part::Alike& former, const Part::Alike& now)
{
    Places places;
    auto row = former.begin();
    for (; row != former.end(); ++row) {
        const auto same = now.find(row->first);
        if (same == now.end() || !hasAllOf(same->second, row->second))
            break;
        places.emplace(row->first, row->first);
    }
    // From the back, last is paired with last, but not beyond what the front has taken, or a row
    // would get two places. With a new row at 1, the former rows 0 to 3 go to 0, 2, 3 and 4.
    const auto end = places.empty() ? now.begin() : now.upper_bound(places.rbegin()->second);
    auto from = former.end(), to = now.end();
    while (from != row && to != end && hasAllOf(std::prev(to)->second, std::prev(from)->second))
        places.emplace((--from)->first, (--to)->first);
    return places;
}

// They stay in their order.
void findBetween(Places& places, const Part::Alike& former, const Part::Alike& now,
    bool (*isKept)(const Part& now, const Part& former))
{
    for (const auto& [number, row] : former) {
        // The places grow in this loop, so a search starts behind the place just given to a row
        // above and ends before that of the next placed row. This keeps them ascending, as
        // haveOtherOrder needs them.
        const auto next = places.lower_bound(number);
        if (next != places.end() && next->first == number)
            continue;
        auto place
            = next == places.begin() ? now.begin() : now.upper_bound(std::prev(next)->second);
        const auto end = next == places.end() ? now.end() : now.lower_bound(next->second);
        for (std::ptrdiff_t steps = 0; place != end && steps < farthest; ++place, ++steps)
            if (isKept(place->second, row)) {
                places.emplace(number, place->first);
                break;
            }
    }
}

// The order may be what somebody has signed, as that of his wishes.
bool haveOtherOrder(const Places& places, const Part::Alike& former, const Part::Alike& now)
{
    std::vector<const Part*> others;
    auto kept = places.begin();
    for (const auto& [number, row] : now) {
        while (kept != places.end() && kept->second < number)
            ++kept;
        if ((kept == places.end() || kept->second != number) && std::ssize(others) < farthest)
            others.push_back(&row);
    }
    // A former row without a place that still stands whole among the rows left over counts as a
    // changed order. When A, B has become B, A, then A goes to 1 and B finds nothing behind it,
    // though it is at 0.
    return std::ranges::any_of(former, [&](const auto& numbered) {
        return !places.contains(numbered.first)
            && std::ranges::any_of(
                others, [&](const Part* row) { return hasAllOf(*row, numbered.second); });
    });
}

// Without any places, a row keeps its number. With 0 at 0 and 2 at 1, row 1 would come to 1, which
// is taken, so it has no place. Behind the last placed row there is no such limit.
std::optional<std::size_t> placeOf(std::size_t number, const Places& places)
{
    const auto next = places.lower_bound(number);
    if (next != places.end() && next->first == number)
        return next->second;
    // One that says something else is where it was, as seen from the row above.
    const std::size_t place = next == places.begin()
        ? number
        : std::prev(next)->second + number - std::prev(next)->first;
    return next == places.end() || place < next->second ? std::optional(place) : std::nullopt;
}

void comparePlaces(const Part& former, const Part& now, const std::string& formerPath,
    const std::string& path, std::map<std::string, std::string>& moved)
{
    for (const auto& [name, alike] : former.parts) {
        const auto present = now.parts.find(name);
        if (present == now.parts.end())
            continue;
        Places places;
        // The first present part tells for all of its name whether they are rows. Others get no
        // places and so keep their numbers.
        if (present->second.begin()->second.isRow) {
            places = findUntouched(alike, present->second);
            // Whole matches go first, or a row with a single entry in common could take the place
            // of an unchanged one. In another order, the numbers alone count.
            findBetween(places, alike, present->second, hasAllOf);
            if (haveOtherOrder(places, alike, present->second))
                places.clear();
            else
                findBetween(places, alike, present->second, hasAnyOf);
        }
        for (const auto& [number, part] : alike) {
            const std::string from = formerPath + name + '[' + std::to_string(number) + ']';
            const std::optional<std::size_t> place = placeOf(number, places);
            if (!place) {
                // The empty name marks a row that is gone. Its parts need no record, since
                // findName comes upon the row itself.
                moved.emplace(from, "");
                continue;
            }
            const std::string to = path + name + '[' + std::to_string(*place) + ']';
            if (from != to)
                moved.emplace(from, to);
            if (const auto found = present->second.find(*place); found != present->second.end())
                comparePlaces(part, found->second, from + '.', to + '.', moved);
        }
    }
}

}

XFAKeptRows::XFAKeptRows(const Entries& former, XFAFormModelImpl& form)
{
    Part root;
    for (const auto& [name, entry] : former) {
        // A row without entries would match any other, so it is left out.
        if (entry.empty())
            continue;
        Part* part = &root;
        for (const std::string_view step : stepsOf(name))
            part = &partAt(*part, step);
        part->entry = entry;
    }
    comparePlaces(root, readParts(form), "", "", places_);
}

// The longest recorded beginning decides, and the rest is added as it was: with row[1] now at
// row[2], row[1].x[0] becomes row[2].x[0]. The record has a number at each step, so the former
// name needs them too. A name without a record comes back unchanged, one in a removed row empty.
std::string XFAKeptRows::findName(const std::string& former) const
{
    for (std::size_t end = former.size(); end != former.npos && end > 0;
         end = former.rfind('.', end - 1))
        if (const auto place = places_.find(former.substr(0, end)); place != places_.end())
            return place->second.empty() ? "" : place->second + former.substr(end);
    return former;
}
