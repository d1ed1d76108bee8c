/*
 * Moves the layout to a new page or content area where a node asks for one before or behind
 * itself. collectBreaks turns both forms of break element into one list, and applyBreaks works
 * through it, with a break's trailer before the move and its leader after it. breakToPage and
 * breakToContentArea pick the way with the page iterator, and once they have moved they end in
 * goOnBehindBreak. isParted and hasBreak read the same list ahead of time, without moving, to tell
 * whether a container can stay whole. The page state carries what must outlast one call, such as
 * the containers whose breaks still wait.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/flow/base_layout.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/queries/display_state.h"

#include <algorithm>
#include <utility>

// A container may ask for a new page or content area before it and behind it: by "breakBefore" and
// "breakAfter", of which it can have any number, or by the older "break", which serves both sides.
namespace {

enum class BreakTo { nothing, contentArea, page, oddPage, evenPage };

// One break in the form that both kinds of element are reduced to. The element is held, because
// scripts may remove it before its leaders are looked up.
struct PageBreak {
    XFANode element;
    BreakTo kind = BreakTo::nothing;
    xqString target;
    bool startsNew = false;
    bool hasLeaders = false; // of its own
};

BreakTo kindOf(XFANodeImpl& element, XFATag attribute)
{
    const xqString text = element.getText(attribute);
    constexpr std::pair<const char*, BreakTo> kinds[]
        = {{"contentArea", BreakTo::contentArea}, {"pageArea", BreakTo::page},
            {"pageOdd", BreakTo::oddPage}, {"pageEven", BreakTo::evenPage}};
    for (const auto& [name, kind] : kinds)
        if (text == name)
            return kind;
    // Any other text means no move. Such a break still enters the list, since its leader and
    // trailer are inserted all the same.
    return BreakTo::nothing;
}

std::vector<PageBreak> collectBreaks(XFALayoutPass& layout, XFANodeImpl& node, bool isBefore)
{
    std::vector<PageBreak> breaks;
    if (!node.getChildRelation(XFATag::break_) && !node.getChildRelation(XFATag::breakBefore))
        return breaks;
    // The older element comes first in the list, so its move is made before those of the newer
    // ones.
    if (XFANodeImpl* older = node.peekElement(XFATag::break_))
        breaks.push_back({.element = older,
            .kind = kindOf(*older, isBefore ? XFATag::before : XFATag::after),
            .target = older->getText(isBefore ? XFATag::beforeTarget : XFATag::afterTarget),
            .startsNew = older->getFlag(XFATag::startNew)});
    const XFATag wanted = isBefore ? XFATag::breakBefore : XFATag::breakAfter;
    // Looked up by index anew in each round, as the script of the last one may have changed the
    // children.
    for (std::size_t i = 0; XFANodeImpl* element = node.getChildByTag(wanted, i); ++i) {
        const XFANode held(element);
        // An element without a script gives no value here and applies unconditionally; the pass is
        // told only of conditions that were evaluated.
        if (const auto holds = EvaluateXFABreakCondition(node, *element)) {
            layout.noteBreakCondition(node, *element, *holds);
            if (!*holds)
                continue;
        }
        breaks.push_back({.element = held,
            .kind = kindOf(*element, XFATag::targetType),
            .target = element->getText(XFATag::target),
            .startsNew = element->getFlag(XFATag::startNew),
            .hasLeaders = true});
        // The script may have taken the node itself out of the form, and then the breaks collected
        // so far are void too.
        if (!IsNodeInModel(&node))
            return {};
    }
    return breaks;
}

}

std::optional<bool> EvaluateXFABreakCondition(XFANodeImpl& container, XFANodeImpl& element)
{
    // A missing script and an empty one are treated alike: there is no condition.
    XFANodeImpl* script = element.peekElement(XFATag::script);
    const xqString text = script ? GetXFANodeText(*script) : xqString();
    if (text.isEmpty())
        return std::nullopt;
    // The script runs on the container, not on the break element.
    const auto result = container.evaluateScript(text, script->getText(XFATag::contentType));
    // One that has failed says nothing, and the form is to be seen all the same.
    return result.canConvertTo(XFAScriptValue::Kind::boolean) && result.getBoolean();
}

void XFABaseLayout::applyBreaksBefore(XFALayoutPageState& state, XFANodeImpl& node, bool notifies)
{
    if (isHidden(node))
        return;
    const XFANode held(&node);
    // The pass hears of the container before its breaks can change the page.
    if (notifies)
        layout_.beginContainer(node);
    applyBreaks(state, node, true);
}

void XFABaseLayout::applyBreaksAfter(XFALayoutPageState& state, XFANodeImpl& node, bool notifies)
{
    if (isHidden(node))
        return;
    const XFANode held(&node);
    // Breaks behind a container wait in this list while something around it stays whole. If rows A
    // and B end inside such a box, theirs are applied once the box itself ends outside the
    // restriction, in the order A, B, box. With noBreaks also set there is no move to wait for, so
    // the list is worked off at once. It is emptied before the walk, so that containers ending
    // meanwhile go into a fresh list.
    state.endedContainers.push_back(held);
    // What is kept whole has no place yet, and a break would leave it where it may not fit.
    if (!isRestricted(staysWhole) || isRestricted(noBreaks))
        for (const XFANode& ended : std::exchange(state.endedContainers, {}))
            if (IsNodeInModel(ended))
                applyBreaks(state, *ended, false);
    if (notifies)
        layout_.endContainer(node);
}

bool XFABaseLayout::isParted(XFANodeImpl& container)
{
    Above above;
    return isParted(container, above);
}

bool XFABaseLayout::isParted(XFANodeImpl& container, Above& above)
{
    // `above` is shared with the nested calls, so content in one inner container and a break in
    // the next are seen together. With rows A and B and a break behind A, A sets hasContent and
    // then hasBreak, and B finds the break and reports the parting. Without B, the break stands at
    // the end and parts nothing.
    for (const XFANode& child : getChildrenToLayOut(container)) {
        if (isHidden(*child) || !(takesPartInLayout(*child) || isSubformSet(*child)))
            continue;
        // A break before the first content does not count, since nothing would stay behind it.
        if (above.hasContent && hasBreak(*child, true))
            return true;
        using enum XFALayoutStrategy;
        const XFALayoutStrategy strategy = GetEffectiveXFALayoutStrategy(*child, layout_);
        // Flowing containers, tables and sets are looked into, because a break inside them parts
        // the outer container too. Anything else counts as one solid piece.
        if (isSubformSet(*child) || strategy == tb || strategy == lrTb || strategy == rlTb
            || strategy == table) {
            if (isParted(*child, above))
                return true;
        } else if (above.hasBreak) {
            return true;
        } else {
            above.hasContent = true;
        }
        above.hasBreak |= hasBreak(*child, false);
    }
    return false;
}

bool XFABaseLayout::hasBreak(XFANodeImpl& node, bool isBefore)
{
    // A break to the page area or content area that is already current, without startNew, moves
    // nothing and so is not counted. Asking this runs the condition scripts, as applying the
    // breaks does.
    XFALayoutPageIterator* const pages = layout_.getPageIterator();
    return std::ranges::any_of(collectBreaks(layout_, node, isBefore), [&](const PageBreak& each) {
        const bool isThere = pages && !each.startsNew && !each.target.isEmpty()
            && (pages->isCurrentPageArea(each.target) || pages->isCurrentContentArea(each.target));
        return each.kind != BreakTo::nothing && !isThere;
    });
}

void XFABaseLayout::applyBreaks(XFALayoutPageState& state, XFANodeImpl& node, bool isBefore)
{
    // When the state was already started for this node, the trailer and the move are left out, but
    // the leader is still inserted.
    const bool isDone = isBefore && state.startedFor == &node;
    for (const PageBreak& each : collectBreaks(layout_, node, isBefore)) {
        if (each.hasLeaders && !isDone)
            insertBreakLeader(state, *each.element, XFALeaderKind::trailer);
        if (!isDone && !isRestricted(noBreaks)) {
            // Held for the comparison after the move, which tells whether the page really changed.
            const XFALayoutNode page = state.getPage();
            if (each.kind == BreakTo::contentArea)
                breakToContentArea(state, each.target, each.startsNew);
            else if (each.kind != BreakTo::nothing)
                breakToPage(state, each.target, each.startsNew,
                    each.kind == BreakTo::oddPage        ? XFAPageSide::odd
                        : each.kind == BreakTo::evenPage ? XFAPageSide::even
                                                         : XFAPageSide::none);
            // Set anew by each break, so the last one decides. A "pageArea" break behind a node,
            // with no target and no startNew, gives true if the page changed; "pageOdd", or a
            // content area on the same page, gives false.
            state.isOnlyForNext = state.getPage() != page && !isBefore && !each.startsNew
                && each.target.isEmpty()
                && (each.kind == BreakTo::page || each.kind == BreakTo::contentArea);
        }
        // Comes after the move, so that the leader stands at the head of the new place.
        if (each.hasLeaders)
            insertBreakLeader(state, *each.element, XFALeaderKind::leader);
    }
}

// What is kept with the next object goes on with it, but not where it would leave a blank page
// behind.
void XFABaseLayout::goOnBehindBreak(XFALayoutPageState& state)
{
    if (holdsOnlyKept())
        forgetKept();
    startNewPiece(state, *this);
}

void XFABaseLayout::breakToPage(
    XFALayoutPageState& state, const xqString& target, bool startsNew, XFAPageSide side)
{
    XFALayoutPageIterator& pages = requireIterator();
    if (pages.isExhausted())
        ThrowEngineError(XFAError::fitsNoPage);
    // A target that can't be found, or is no page area, counts as none, and the break goes to the
    // next page.
    XFANodeImpl* found = target.isEmpty() ? nullptr : pages.findTarget(target);
    const bool isTargeted = found && found->getTag() == XFATag::pageArea;
    // Tested before the side, so an odd or even break to the current page area also does nothing
    // unless it starts a new one.
    if (isTargeted && pages.isCurrentPageArea(target) && !startsNew)
        return;
    XFALayoutPagePath path;
    switch (side) {
    case XFAPageSide::odd:
        path = isTargeted ? pages.nextOddPageTo(target) : pages.nextOddPage();
        break;
    case XFAPageSide::even:
        path = isTargeted ? pages.nextEvenPageTo(target) : pages.nextEvenPage();
        break;
    default:
        path = isTargeted ? pages.nextPageTo(target) : pages.nextPage();
    }
    advanceTo(state, std::move(path), 0);
    goOnBehindBreak(state);
}

void XFABaseLayout::breakToContentArea(
    XFALayoutPageState& state, const xqString& target, bool startsNew)
{
    XFALayoutPageIterator& pages = requireIterator();
    if (pages.isExhausted())
        ThrowEngineError(XFAError::fitsNoPage);
    // Stays empty when no area on this page will do, and the break then leads through the iterator
    // to another place.
    std::optional<std::size_t> index;
    if (target.isEmpty()) {
        index = findFreeContentArea(state);
    } else if (pages.isCurrentContentArea(target)) {
        // With startNew the index stays empty, so that another occurrence of the target is sought.
        if (!startsNew)
            return;
    } else {
        index = pages.findContentAreaOnCurrentPage(target);
        XFANodeImpl* const found = index ? nullptr : pages.findTarget(target);
        // Unlike a page break, one to an unknown target, or to something that is no content area,
        // is dropped.
        if (!index && (!found || found->getTag() != XFATag::contentArea))
            return;
        // One that nothing was placed in counts as free again.
        if (!state.hasPlaced && state.getContentArea() && state.getPage()) {
            // The unused area must go before isUsedOnPage is asked below, or it would count as
            // taken.
            const XFALayoutNode unused = state.getContentArea();
            const XFALayoutNode page = state.getPage();
            unused->remove();
            state.setPage(page, state.getSide());
        }
        // An area that is in use can't be opened again on this page, so the target is sought
        // further on.
        if (index && isUsedOnPage(state, *index))
            index.reset();
    }
    if (index) {
        // Iterator and state must agree on the current area, as later breaks ask the iterator
        // whether their target is already reached.
        pages.setContentAreaIndex(*index);
        openContentArea(state, *index);
    } else if (target.isEmpty()) {
        advanceTo(state, pages.nextPage(), 0);
    } else {
        // Kept as a statement of its own: the index is read from the iterator only after it has
        // found the path, while within one argument list the order would be open.
        XFALayoutPagePath path = pages.nextContentAreaTo(target);
        advanceTo(state, std::move(path), pages.getContentAreaIndex());
    }
    // Reached only after a move; the early returns above leave the current piece as it is.
    goOnBehindBreak(state);
}
