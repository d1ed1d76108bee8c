/*
 * Decides which data node a design may take by name when other designs have a claim to nodes of
 * that name. For the design at which a data group is at home, listClaims numbers the containers
 * that look into this group and files their claims by name; findClaims picks those that matter to
 * the design that asks. passOverClaimed then steps over unbound nodes that others are still to
 * get. The lists are made once for each home design, and the last node lent is remembered for each
 * pair of data parent and design.
 */
#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/template/properties/bindings.h"

namespace {

struct NamedStep {
    xqAtom name; // empty unless the reference names what stands right in the group
    bool isMultiple = false;
};

// Only a single plain step counts: "$record.item" with the prefix "$record." gives "item", while
// "a.b" gives nothing because a second step follows. The search for that step starts inside a
// condition, if there is one.
NamedStep readNamedStep(std::string_view reference, std::string_view prefix)
{
    if (!reference.starts_with(prefix))
        return {};
    reference.remove_prefix(prefix.size());
    const std::size_t condition = FindCondition(reference);
    if (FindNextSOMStep(reference, condition == reference.npos ? 0 : condition + 1))
        return {};
    const std::string_view name = reference.substr(0, std::min(condition, reference.find('[')));
    return name.empty() || name.find_first_of("$.!*#(\\") != name.npos
        ? NamedStep()
        : NamedStep{InternAtom(name), HasMultiNodeStep(reference)};
}

}

void XFAFormMerge::listClaims(XFANodeImpl& design, bool repeats, Household& household) const
{
    for (XFANodeImpl* child : design.children()) {
        if (!child->isContainer())
            continue;
        // Places count up in the order of the walk, a container before its contents: the first
        // gets 0, the next 1.
        const std::size_t place = household.places.size();
        household.places.emplace(child, place);
        const XFAMatch match = getBindMatch(*child);
        // Whatever repeats, or stands in something that does, may take any number of nodes.
        const bool takesAll = repeats || getOccurValue(*child, XFATag::max) != 1;
        if (IsByName(match))
            household.byName[child->getName()].push_back({child, place, takesAll, false});
        else if (match == XFAMatch::none && HasMergedChildren(*child))
            listClaims(*child, takesAll, household);
        else if (match == XFAMatch::dataRef) {
            const xqString reference = GetBindRef(*child, {}).text;
            if (const NamedStep step = readNamedStep(StripCurrentPrefix(reference), ""); step.name)
                household.byName[step.name].push_back(
                    {child, place, step.isMultiple, !step.isMultiple});
        }
    }
}

// References to the record may stand anywhere.
void XFAFormMerge::listRecordReferences(XFANodeImpl& design, Household& household) const
{
    for (XFANodeImpl* child : design.children()) {
        if (!child->isContainer())
            continue;
        if (getBindMatch(*child) == XFAMatch::dataRef)
            if (const NamedStep step = readNamedStep(GetBindRef(*child, {}).text, "$record.");
                step.name)
                household.byName[step.name].push_back(
                    {child, SIZE_MAX, step.isMultiple, !step.isMultiple});
        if (HasMergedChildren(*child))
            listRecordReferences(*child, household);
    }
}

XFAFormMerge::Claims XFAFormMerge::findClaims(XFANodeImpl& design, const XFANodeImpl& parent)
{
    // Searched from the back, so the innermost home of this data is found.
    const auto home = std::find_if(
        homes_.rbegin(), homes_.rend(), [&](const Home& each) { return each.data == &parent; });
    if (home == homes_.rend())
        return {};
    const auto [known, isNew] = households_.try_emplace(home->design);
    Household& household = known->second;
    if (isNew) {
        listClaims(*home->design, false, household);
        if (home->design == rootDesign_.get())
            listRecordReferences(*home->design, household);
    }
    Claims claims{household.places.contains(&design), {}};
    const auto named = household.byName.find(design.getName());
    if (named == household.byName.end())
        return claims;
    bool isInRow = false;
    XFANodeImpl* around = &design;
    // Climbs to the nearest container that has a place here. A design can be asked for that isn't
    // of this household but stands somewhere below one that is.
    for (; around && !household.places.contains(around); around = around->getParent())
        isInRow |= getOccurValue(*around, XFATag::max) != 1;
    isInRow |= around && around != &design && getOccurValue(*around, XFATag::max) != 1;
    const std::size_t place = around ? household.places[around] : 0;
    // For a design at place 1, single claims at 2 and 3 are still to come and one at 0 is past; a
    // claim that takes all counts at any place. References to one single node count only for
    // designs within a repeated container.
    for (const Claim& each : named->second)
        if ((each.takesAll || !around || each.place > place) && (isInRow || !each.isRepeating)
            && each.design != &design)
            claims.toCome.push_back(each);
    return claims;
}

XFANodeImpl* XFAFormMerge::passOverClaimed(
    XFANodeImpl& design, XFANodeImpl& parent, std::size_t index, XFANodeImpl* repeated)
{
    const auto nextFree = [&] {
        XFANodeImpl* child;
        // Moves the index past the node returned, so a further call goes on behind it.
        do
            child = parent.getChildByName(design.getName(), index++);
        while (child && (child->isBound() || !IsMatchByName(design, *child)));
        return child;
    };
    XFANodeImpl* free = nextFree();
    // A design directly in the innermost home, asking for its first node, has no one to give way
    // to.
    if (!repeated
        && (homes_.empty()
            || (homes_.back().data == &parent && homes_.back().design == design.getParent())))
        return free;
    Claims claims = findClaims(design, parent);
    if (claims.isAtHome) {
        if (!repeated)
            return free;
        // Where there isn't a free one for each, the reference has taken none from them.
        auto wanted = std::ranges::count_if(claims.toCome,
            [&](const Claim& each) { return IsMatchByName(*each.design, *repeated); });
        // Each claim still to come needs a further free node. With 2 claims and 1 more node, one
        // claim is left over and the repeated node is used again; with 2 more, the free one can be
        // taken.
        while (wanted > 0 && nextFree())
            --wanted;
        return wanted > 0 ? repeated : free;
    }
    // What this one has borrowed before stands behind all that others are to get.
    Cursor& lent = lent_[{&parent, &design}];
    // Goes on from the remembered node only if it still stands at its place; if it has been bound
    // since, nextFree passes over it.
    if (lent.passed && parent.getChildByName(design.getName(), lent.occurrence) == lent.passed) {
        index = lent.occurrence;
        free = nextFree();
    } else
        for (; free; free = nextFree()) {
            const auto claim = std::ranges::find_if(claims.toCome,
                [&](const Claim& each) { return IsMatchByName(*each.design, *free); });
            if (claim == claims.toCome.end())
                break;
            if (claim->takesAll)
                return nullptr;
            // A claim for one node is used up by it. With 2 such claims and 4 free nodes, the
            // third node is the one to lend.
            claims.toCome.erase(claim);
        }
    // The index already points behind the free node, hence one less.
    if (free)
        lent = {index - 1, free};
    return free;
}
