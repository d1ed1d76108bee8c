/*
 * Puts the pieces of laid-out pages into the order in which a reader moves through them. Position
 * gives the basic order: collectUnits gathers the pieces right inside a container and
 * getGeometricChildren sorts them. Links then bend it, and findTarget resolves these, running the
 * form's scripts where it may. OrderingWalk flattens the chosen pages into one row and jumps about
 * in it until nothing waits, while getOrderedChildren does the same for a single container. Both
 * rest on Visits, which hands out each place once, so looping links cannot keep them going. A
 * script's error is thrown through all of them, and scriptCount is shared by all services.
 */
#include "forms/xfa/layout/traversal/traversal_service.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/template/queries/captions.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <unordered_set>

namespace {

using Operation = XFATraverseOperation;

bool isLeaf(const XFANode& node)
{
    return node->getTag() == XFATag::field || node->getTag() == XFATag::draw;
}

// The outermost subform, right under the model. It is no unit, so collectUnits looks through it
// and its content counts as standing right on the page.
bool isRootSubform(const XFANode& node)
{
    return node->getTag() == XFATag::subform
        && IsXFAKindOf(node->getParent(), XFAModelImpl::classId);
}

bool isInGroup(const XFANode& node)
{
    return GetXFATag(node->getParent()) == XFATag::exclGroup;
}

// Decides what gets a place of its own in the order. Areas and the root subform get none but are
// looked through, whereas a shape without text to speak is dropped.
bool isUnit(const XFANode& node)
{
    if (!isLeaf(node))
        return node->getTag() == XFATag::exclGroup
            || (node->getTag() == XFATag::subform && !isRootSubform(node));
    return !IsXFAShape(*node) || !GetSpeakText(node).isEmpty();
}

// Links

enum class Lookup { general, restricted };

std::size_t scriptCount = 0;

// An attribute wins over a script, which is then not run at all. The script belongs to `traverse`
// but is evaluated on `node`, the owner of the traversal. An answer that is no string counts as no
// reference.
xqString referenceOf(XFANodeImpl& traverse, XFANodeImpl& node, bool mayRunScript)
{
    if (const XFAAttribute reference = traverse.peekAttribute(XFATag::ref))
        return reference->toString();
    const XFANode script = mayRunScript ? traverse.peekElement(XFATag::script) : nullptr;
    if (!script || !node.getModel())
        return {};
    // Counted before it runs, so a script that fails is counted as well.
    ++scriptCount;
    const XFAScriptValue result
        = node.evaluateScript(PeekXFAText(script), script->getText(XFATag::contentType));
    if (result.isError())
        throw result.getError();
    return result.getKind() == XFAScriptValue::Kind::string ? result.getString() : xqString();
}

// Gives the first target that can be resolved, not the first link: a "traverse" whose reference is
// empty or leads nowhere is passed over for the next one with the same operation.
XFANode findTarget(const XFANode& node, Operation operation, Lookup lookup)
{
    const XFANode traversal = PeekXFAPath(node, {XFATag::traversal});
    if (!traversal)
        return nullptr;
    const bool isGeneral = lookup == Lookup::general, isNext = operation == Operation::next;
    // In a general lookup, the "next" of a subform is resolved from its parent, so that it can
    // name a sibling. With fields c and d beside subform s, the reference "d" on s is looked up
    // beside s and not inside it.
    const XFANode start
        = isGeneral && isNext && node->getTag() == XFATag::subform ? node->getParent() : node.get();
    // Goes over a snapshot, since referenceOf may run a script of the form in the middle of the
    // loop.
    for (const XFANode& traverse : traversal->children().snapshot()) {
        if (!start || traverse->getTag() != XFATag::traverse
            || traverse->getEnum<Operation>(XFATag::operation) != operation)
            continue;
        // Only a restricted lookup of "first" runs no script; "next" may run one in either lookup.
        const xqString reference = referenceOf(*traverse, *node, isGeneral || isNext);
        const XFATree target = reference.isEmpty() ? nullptr : start->resolveNode(reference);
        if (auto* found = castObject<XFANodeImpl>(target.get()))
            return found;
    }
    return nullptr;
}

// Where the group itself leads, or else the last of its members that leads out of it.
XFANode findGroupExit(XFALayoutNodeImpl& group)
{
    if (XFANode exit = findTarget(group.getFormNode(), Operation::next, Lookup::general))
        return exit;
    // Needed only when the group has no link of its own. Members are tried from the lowest on the
    // page upwards.
    const XFALayoutNodeList members = XFATraversalService::getGeometricChildren(group);
    for (auto member = members.rbegin(); member != members.rend(); ++member) {
        const XFANode& node = (*member)->getFormNode();
        XFANode target = findTarget(node, Operation::next, Lookup::general);
        // A target with the same parent is another member and so no exit. In a group of a and b
        // where only a has a link, to a field d outside, b gives nothing and a gives d.
        if (target && target->getParent() != node->getParent())
            return target;
    }
    return nullptr;
}

// Pieces in a row, of which each is visited once.
class Visits {
public:
    void append(const XFALayoutNode& piece)
    {
        // Keeps the entry that is there already, so a node with several pieces is known by its
        // first one.
        places_.emplace(piece->getFormNode().get(), pieces_.size());
        // Places only grow, so the end is the right hint for the sorted set.
        waiting_.insert(waiting_.end(), pieces_.size());
        pieces_.push_back(piece);
    }

    const XFALayoutNode& operator[](std::size_t place) const { return pieces_[place]; }
    // The place of the node's first piece.
    std::optional<std::size_t> find(const XFANode& node) const
    {
        // A null node is never a key, so callers can pass on what findTarget gives without a
        // check.
        const auto found = places_.find(node.get());
        return found == places_.end() ? std::nullopt : std::optional(found->second);
    }
    std::optional<std::size_t> findWaiting(const XFANode& node) const
    {
        // Asks for the node's first piece alone. Once that is visited the node counts as done for
        // links, even if a later piece still waits.
        const auto place = find(node);
        return place && waiting_.contains(*place) ? place : std::nullopt;
    }
    std::optional<std::size_t> firstWaitingFrom(std::size_t place) const
    {
        const auto found = waiting_.lower_bound(place);
        return found == waiting_.end() ? std::nullopt : std::optional(*found);
    }
    // Behind the last comes the first.
    std::optional<std::size_t> nextInCircle(std::size_t place) const
    {
        // `place` itself is included, and may lie behind the last piece. Nothing is returned only
        // when no piece waits at all, which is what ends the loops that use this.
        const auto found = firstWaitingFrom(place);
        return found ? found : firstWaitingFrom(0);
    }
    void visit(std::size_t place) { waiting_.erase(place); }

private:
    XFALayoutNodeList pieces_;
    std::unordered_map<const XFANodeImpl*, std::size_t> places_;
    // Sorted, since lower_bound must find the nearest unvisited place behind a given one.
    std::set<std::size_t> waiting_;
};

// The walk over whole pages. Each step answers where to look for the next piece.
class OrderingWalk {
public:
    OrderingWalk(XFALayoutNodeList& order, bool fieldsOnly, bool followsLeaving)
        : order_(order)
        , fieldsOnly_(fieldsOnly)
        , followsLeaving_(followsLeaving)
    {
    }

    // Puts a container before its content, so place + 1 behind a subform is its first child by
    // position. All pages must be added before run() starts.
    void addTree(const XFALayoutNode& piece)
    {
        items_.append(piece);
        for (const XFALayoutNode& child : XFATraversalService::getGeometricChildren(*piece))
            addTree(child);
    }

    void run(const XFANode& start)
    {
        // Starts at the first piece if `start` is null or not on these pages. Each step marks at
        // least the place it was given, so there are no more steps than pieces.
        for (auto place = items_.nextInCircle(items_.find(start).value_or(0)); place;)
            place = items_.nextInCircle(step(*place));
    }

private:
    void emit(const XFALayoutNode& piece)
    {
        const XFANode& node = piece->getFormNode();
        // A field that runs over several pieces is listed with the first one that is reached.
        if (isLeaf(node) && !(fieldsOnly_ && node->getTag() == XFATag::draw)
            && emitted_.insert(node.get()).second)
            order_.push_back(piece);
    }

    std::size_t step(std::size_t place)
    {
        const XFALayoutNode piece = items_[place];
        const XFANode& node = piece->getFormNode();
        if (isInGroup(node))
            return stepFromMember(piece, place);
        items_.visit(place);
        if (node->getTag() == XFATag::exclGroup)
            return stepThroughGroup(*piece, place);
        // Without a usable link this goes on to the content, which stands right behind the
        // container.
        if (!isLeaf(node))
            return items_.findWaiting(findTarget(node, Operation::first, Lookup::restricted))
                .value_or(place + 1);
        emit(piece);
        const auto linked
            = items_.findWaiting(findTarget(node, Operation::next, Lookup::restricted));
        // A link to a visited piece is ignored. With a, b, c, d at 1 to 4, a linked to c and c
        // back to a, the walk goes 1, 3, 4 and then round to 2: "acdb".
        return linked ? *linked : leave(node, place);
    }

    std::size_t stepFromMember(const XFALayoutNode& member, std::size_t place)
    {
        const XFANode target
            = findTarget(member->getFormNode(), Operation::next, Lookup::restricted);
        const XFALayoutNode group = member->getParent();
        std::optional<std::size_t> next;
        // A member whose link leads to a piece on these pages is taken alone. Otherwise reaching
        // one member brings in the whole group, in the group's own order.
        if (!items_.find(target) && group) {
            // Marks the group as done, or the walk would later go through it again.
            if (const auto own = items_.find(group->getFormNode()))
                items_.visit(*own);
            next = stepThroughGroup(*group, place);
        }
        // Must come after stepThroughGroup. If a link leads to b in a group ordered a, b, emitting
        // b first would give "ba"; here b is listed already and this adds nothing.
        emit(member);
        // stepThroughGroup marks only first pieces, so a later piece has to be marked here for the
        // walk to get on.
        items_.visit(place);
        return next ? *next : items_.findWaiting(target).value_or(place + 1);
    }

    std::size_t stepThroughGroup(XFALayoutNodeImpl& group, std::size_t place)
    {
        std::size_t last = place;
        for (const XFALayoutNode& member : XFATraversalService::getOrderedChildren(group)) {
            if (const auto found = items_.find(member->getFormNode())) {
                emit(items_[last = *found]);
                items_.visit(last);
            }
        }
        const XFANode target = findGroupExit(group);
        // Takes visited targets too, unlike the other links: the walk then goes on with the first
        // waiting piece behind the target.
        const auto linked = items_.find(target);
        // If the exit isn't on these pages, the walk goes on behind `place`; if there is no exit,
        // behind the last member listed.
        return linked ? *linked : leave(group.getFormNode(), target ? place : last);
    }

    // Behind the last piece of a subform, the subform's own link counts.
    std::size_t leave(XFANode node, std::size_t place) const
    {
        const auto next = items_.firstWaitingFrom(place + 1);
        const XFANodeImpl* parentOfNext
            = next ? items_[*next]->getFormNode()->getParent() : nullptr;
        // Climbs out of each container that the next waiting piece doesn't share. From b, the last
        // in s, with c beside s as the next piece, it climbs from b to s and stops there, as s and
        // c have the same parent.
        while (followsLeaving_ && node->getParent() && node->getParent() != parentOfNext) {
            node = node->getParent();
            if (node->getTag() != XFATag::subform)
                continue;
            // The root subform has no place in the row, so the climb ends at it and its link is
            // not asked.
            if (!items_.find(node))
                break;
            // The innermost subform with a traversal decides, even if its link gives nothing;
            // those further out are then not asked.
            if (PeekXFAPath(node, {XFATag::traversal}))
                return items_.findWaiting(findTarget(node, Operation::next, Lookup::general))
                    .value_or(place + 1);
        }
        return place + 1;
    }

    XFALayoutNodeList& order_;
    bool fieldsOnly_;
    bool followsLeaving_;
    Visits items_;
    std::unordered_set<const XFANodeImpl*> emitted_;
};

// By where they are to be read.
using PlacedPiece = std::pair<xqMeasurePoint, XFALayoutNode>;

bool isBefore(const xqMeasurePoint& a, const xqMeasurePoint& b)
{
    return std::tie(a.y, a.x) < std::tie(b.y, b.x);
}

bool isContentArea(XFALayoutNodeImpl* piece)
{
    return piece->getFormNode()->getTag() == XFATag::contentArea;
}

bool isFromRightToLeft(XFANodeImpl& container)
{
    const auto strategy = GetXFALayoutStrategy(container);
    return strategy == XFALayoutStrategy::rlTb || strategy == XFALayoutStrategy::rlRow;
}

void collectUnits(XFALayoutNodeImpl& container, std::vector<PlacedPiece>& units)
{
    const bool isFromRight = isFromRightToLeft(*container.getFormNode());
    // A single content area is no column; what it holds is sorted with the rest by position.
    const bool hasColumns = std::ranges::count_if(container.children(), isContentArea) > 1;
    xqMeasurePoint column; // Each is read as a whole, and behind the one that flows into it.
    for (XFALayoutNodeImpl* piece : container.children()) {
        if (hasColumns && isContentArea(piece)) {
            // Never goes back. If one area stands at 5in from the top and the next one at 1in, the
            // second is also filed under 5in and stays behind the first.
            column = std::max(column, piece->getAbsolutePosition(), isBefore);
            // The units of a column are sorted among themselves here and then share one position,
            // which the stable sort in getGeometricChildren leaves as it is.
            for (XFALayoutNode& unit : XFATraversalService::getGeometricChildren(*piece))
                units.emplace_back(column, std::move(unit));
        } else if (isUnit(piece->getFormNode())) {
            xqMeasurePoint place = piece->getAbsolutePosition();
            // Mirrored for sorting only: 1in becomes -1in and so comes before 0in. Containers that
            // are looked through go by their own layout instead.
            if (isFromRight)
                place.x = -place.x;
            units.emplace_back(place, piece);
        } else if (!isLeaf(piece->getFormNode())) {
            collectUnits(*piece, units);
        }
    }
}

XFANode findRootSubform(XFALayoutNodeImpl& piece)
{
    if (isRootSubform(piece.getFormNode()))
        return piece.getFormNode();
    // Units are not searched: the root subform lies under a page or a content area, not in another
    // subform.
    if (!isUnit(piece.getFormNode()))
        for (XFATreeImpl* child : piece.children())
            if (XFANode root = findRootSubform(static_cast<XFALayoutNodeImpl&>(*child)))
                return root;
    return nullptr;
}

// The first and the one behind the last.
std::pair<std::size_t, std::size_t> rangeOf(const XFALayout& layout, std::int32_t page)
{
    if (page == XFATraversalService::allPages)
        return {0, layout.getPageCount()};
    const auto index = static_cast<std::size_t>(page);
    // A page that doesn't exist gives an empty range. With 3 pages, page 1 gives {1, 2} and page 3
    // gives {3, 3}.
    return {index, page >= 0 && index < layout.getPageCount() ? index + 1 : index};
}

// Takes the children from the caller, so that a page can list them by position while all levels
// below follow links.
TraversalRecord recordOf(
    const XFALayoutNode& piece, std::size_t page, const XFALayoutNodeList& inside)
{
    TraversalRecord record{piece, page, {}};
    for (const XFALayoutNode& child : inside)
        record.children.push_back(
            recordOf(child, page, XFATraversalService::getOrderedChildren(*child)));
    return record;
}

XFANode findNeighbour(const XFANode& current, const XFALayoutNodeList& order, bool includeDraws,
    std::size_t* index, std::ptrdiff_t step)
{
    // Stands one step outside the list, so that a null `current` yields the first or the last.
    std::ptrdiff_t place = step > 0 ? -1 : std::ssize(order);
    if (current) {
        place = std::ranges::find(order, current, &XFALayoutNodeImpl::getFormNode) - order.begin();
        if (place == std::ssize(order))
            return nullptr;
    }
    // A list may hold several pieces of one node. Those of `current` are skipped, but if nothing
    // else follows them, `current` itself is the answer and `index` stays untouched.
    bool hasPassedItself = false;
    while ((place += step) >= 0 && place < std::ssize(order)) {
        const XFANode& node = order[static_cast<std::size_t>(place)]->getFormNode();
        if (!isLeaf(node) || (node->getTag() == XFATag::draw && !includeDraws))
            continue;
        if (node == current) {
            hasPassedItself = true;
            continue;
        }
        if (index)
            *index = static_cast<std::size_t>(place);
        return node;
    }
    return hasPassedItself ? current : nullptr;
}

}

void XFATraversalService::computeTraversalOrder(
    XFALayoutNodeList& order, std::int32_t page, bool fieldsOnly) const
{
    OrderingWalk walk(order, fieldsOnly,
        !layout_.isCompatibilityFlagSet(XFACompatibilityFlag::v27TraversalOrder));
    XFANode root;
    for (auto [index, end] = rangeOf(layout_, page); index < end; ++index) {
        const XFALayoutNode piece = layout_.getPage(index);
        walk.addTree(piece);
        if (!root)
            root = findRootSubform(*piece);
    }
    // Resolved after all pages are in, so the first field may stand on any of them.
    walk.run(root ? findTarget(root, Operation::first, Lookup::restricted) : nullptr);
}

std::size_t XFATraversalService::getScriptCount()
{
    return scriptCount;
}

std::vector<TraversalRecord> XFATraversalService::buildOrderedPageTrees(std::int32_t page) const
{
    std::vector<TraversalRecord> pages;
    // Null pages are left out, so a record's pageIndex may differ from its place in the result.
    for (auto [index, end] = rangeOf(layout_, page); index < end; ++index)
        if (const XFALayoutNode piece = layout_.getPage(index))
            pages.push_back(recordOf(piece, index, getGeometricChildren(*piece)));
    return pages;
}

XFANode XFATraversalService::getNextField(
    const XFANode& current, const XFALayoutNodeList& order, bool includeDraws, std::size_t* index)
{
    return findNeighbour(current, order, includeDraws, index, 1);
}

XFANode XFATraversalService::getPreviousField(
    const XFANode& current, const XFALayoutNodeList& order, bool includeDraws, std::size_t* index)
{
    return findNeighbour(current, order, includeDraws, index, -1);
}

XFALayoutNodeList XFATraversalService::getGeometricChildren(XFALayoutNodeImpl& container)
{
    std::vector<PlacedPiece> units;
    collectUnits(container, units);
    // Must be stable: pieces at the same position keep the order of the container, and columns
    // rely on it.
    std::ranges::stable_sort(units, isBefore, &PlacedPiece::first);
    XFALayoutNodeList children;
    for (PlacedPiece& unit : units)
        children.push_back(std::move(unit.second));
    return children;
}

XFALayoutNodeList XFATraversalService::getOrderedChildren(XFALayoutNodeImpl& container)
{
    XFALayoutNodeList geometric = getGeometricChildren(container);
    // One child needs no links, so no script runs for it.
    if (geometric.size() < 2)
        return geometric;
    Visits children;
    // Each node comes once here, with its first piece by position.
    for (const XFALayoutNode& child : geometric)
        if (!children.find(child->getFormNode()))
            children.append(child);

    XFALayoutNodeList ordered;
    std::optional<std::size_t> place
        = children.find(findTarget(container.getFormNode(), Operation::first, Lookup::general))
              .value_or(0);
    while (place) {
        const XFALayoutNode& child = ordered.emplace_back(children[*place]);
        children.visit(*place);
        XFANode target = child->getFormNode()->getTag() == XFATag::exclGroup
            ? findGroupExit(*child)
            : findTarget(child->getFormNode(), Operation::next, Lookup::general);
        // A link into a group beside this child counts as a link to the group, since its members
        // are no children of this container.
        if (target && !children.find(target) && isInGroup(target))
            target = target->getParent();
        const auto linked = children.findWaiting(target);
        place = linked ? linked : children.nextInCircle(*place);
    }
    return ordered;
}
