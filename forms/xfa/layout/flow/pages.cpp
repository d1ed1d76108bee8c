/*
 * Turns paths from the page iterator into nodes for pages and content areas, and gives up with an
 * error when no page can take the content. advanceTo walks a path: startPage stores the current
 * page and begins the next, openContentArea makes the area that content goes into, and
 * foldPreviousPage may move the stored page's content onto the new one. breakToOverflowTarget
 * tries the current page first and otherwise goes through advanceTo. The index of the open area is
 * kept in the iterator too, so both have to be set together.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/flow/base_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"

// Carries out what the page iterator decides: makes pages with their content areas, and lets one
// take the place of the page before. The iterator knows the template, and the pages the form's own
// page areas; a content area of the one has the index of the other's.

XFALayoutPageIterator& XFABaseLayout::requireIterator()
{
    XFALayoutPageIterator* pages = layout_.getPageIterator();
    if (!pages)
        ThrowEngineError(XFAError::fitsNoPage);
    return *pages;
}

void XFABaseLayout::startFirstPage(XFALayoutPageState& state)
{
    XFALayoutPageIterator& pages = requireIterator();
    if (pages.isExhausted())
        ThrowEngineError(XFAError::fitsNoPage);
    advanceTo(state, pages.nextPage(), 0);
}

void XFABaseLayout::advanceTo(XFALayoutPageState& state, XFALayoutPagePath path,
    std::size_t contentAreaIndex, bool allowsNoContentArea)
{
    bool hasContentArea = false;
    // Steps may be added on the way.
    for (std::size_t i = 0; i < path.entries.size(); ++i) {
        // A copy, since path.append() below may grow the list that a reference would point into.
        // The loop goes by index and asks for the size at each turn for the same reason.
        const XFALayoutPagePath::Entry step = path.entries[i];
        XFAPageAreaImpl* pageArea = step.getPageArea();
        if (!pageArea) {
            layout_.enterPageSet(*step.node);
            continue;
        }
        startPage(state, *pageArea, step.isOddPage);
        hasContentArea = !step.isPageAreaWithoutContentArea();
        if (hasContentArea) {
            // What stands on the page itself doesn't count as its content.
            state.hasPlaced = false;
            // The index asked for is meant for the last step of the path; pages passed on the way
            // start at their first area. One out of range, such as 2 on a page with two areas,
            // becomes 0.
            std::size_t index = i + 1 == path.entries.size() ? contentAreaIndex : 0;
            if (index >= pageArea->getContentAreaCount())
                index = 0;
            requireIterator().setContentAreaIndex(index);
            openContentArea(state, index);
        }
        if (!step.isCandidate)
            continue;
        // The page in state isn't counted until it is stored, so 0 means that there is no page
        // before to fold, and the droppable page stays.
        if (step.isDroppable && layout_.getPageCount() == 0)
            continue;
        // A candidate is tried in place of the page before. A droppable one that can't take it
        // over is discarded and the state emptied, before the iterator hears the outcome and may
        // add further steps.
        const bool isFolded = foldPreviousPage(state);
        if (step.isDroppable && !isFolded) {
            if (state.getPage())
                layout_.discardPageArea(*state.getPage()->getFormNode());
            state.reset();
        }
        path.append(requireIterator().resolvePendingPage(isFolded));
    }
    // Only the last page started counts: one without a content area does no harm if a later step
    // has one.
    if (!hasContentArea && !allowsNoContentArea)
        ThrowEngineError(XFAError::fitsNoPage);
}

void XFABaseLayout::startPage(XFALayoutPageState& state, XFAPageAreaImpl& design, bool isOdd)
{
    if (layout_.getPageCount() >= maxXFALayoutPages)
        ThrowEngineError(XFAError::fitsNoPage);
    // The order matters: the page gets its remaining areas while state still refers to it, is then
    // stored with its side, and only after that is state reset for the new page.
    completePage(state);
    if (state.getPage())
        layout_.addPage(state.getPage(), state.getSide() != XFAPageSide::even);
    state.reset();
    state.setPage(layout_.createLayoutNode(design), isOdd ? XFAPageSide::odd : XFAPageSide::even);
    layoutPageContent(state);
}

void XFABaseLayout::openContentArea(XFALayoutPageState& state, std::size_t index)
{
    const XFALayoutNode area = makeContentArea(state, index);
    if (!area)
        return;
    // The count lives in the iterator and so runs on across pages. One area that is high enough
    // sets it back to 0; more than maxLowXFAContentAreas low ones in a row end the layout, which
    // could otherwise go on making areas into which nothing fits.
    std::size_t& low = requireIterator().lowAreasInARow;
    low = area->getHeight() < xqMeasurement(MeasureUnit::inch, lowestXFAContentArea) ? low + 1 : 0;
    if (low > maxLowXFAContentAreas)
        ThrowEngineError(XFAError::fitsNoPage);
    state.setContentArea(area);
}

XFALayoutNode XFABaseLayout::makeContentArea(XFALayoutPageState& state, std::size_t index)
{
    XFAPageAreaImpl* pageArea = state.getPageArea();
    XFAContentAreaImpl* contentArea
        = pageArea ? pageArea->getContentArea(static_cast<std::int64_t>(index)) : nullptr;
    if (!contentArea)
        return nullptr;
    const XFALayoutNode node = layout_.createLayoutNode(*contentArea);
    node->placeByAnchor();
    state.getPage()->appendChild(*node);
    return node;
}

void XFABaseLayout::completePage(XFALayoutPageState& state)
{
    XFAPageAreaImpl* pageArea = state.getPageArea();
    const std::size_t count = pageArea ? pageArea->getContentAreaCount() : 0;
    // Gives the page a node for each of its content areas, even those without content, because
    // foldPreviousPage pairs the areas of two pages by position. Areas already there are passed
    // over, so a second call adds none.
    for (std::size_t index = 0; index < count; ++index)
        if (!isUsedOnPage(state, index))
            makeContentArea(state, index);
}

bool XFABaseLayout::isUsedOnPage(XFALayoutPageState& state, std::size_t index)
{
    XFAPageAreaImpl* pageArea = state.getPageArea();
    const XFANodeImpl* contentArea
        = pageArea ? pageArea->getContentArea(static_cast<std::int64_t>(index)) : nullptr;
    if (!contentArea)
        return false;
    // An area is in use as soon as the page has a node for it, whether or not that has content.
    for (const XFALayoutNodeImpl* child : state.getPage()->children())
        if (child->getFormNode().get() == contentArea)
            return true;
    return false;
}

std::optional<std::size_t> XFABaseLayout::findFreeContentArea(XFALayoutPageState& state)
{
    XFAPageAreaImpl* pageArea = state.getPageArea();
    if (!pageArea || !state.getContentArea())
        return std::nullopt;
    const XFANodeImpl* current = state.getFormNodeOfContentArea();
    bool isBehind = false;
    for (std::size_t index = 0; index < pageArea->getContentAreaCount(); ++index) {
        // Tested before the flag is set, so the current area is never the answer. Areas before it
        // aren't offered either: with areas 0 to 2 and 2 current, the result is empty even if 0 is
        // free.
        if (isBehind && !isUsedOnPage(state, index))
            return index;
        isBehind |= pageArea->getContentArea(static_cast<std::int64_t>(index)) == current;
    }
    return std::nullopt;
}

void XFABaseLayout::breakToOverflowTarget(XFALayoutPageState& state, const xqString& target)
{
    XFALayoutPageIterator& pages = requireIterator();
    XFANodeImpl* found = target.isEmpty() ? nullptr : pages.findTarget(target);
    // Stays empty unless the current page can take the break: without a target, by its next free
    // area, and with a named content area, only if that isn't in use yet. A target that isn't
    // found leads to the next page, as if none were given.
    std::optional<std::size_t> index;
    if (target.isEmpty()) {
        index = findFreeContentArea(state);
    } else if (found && found->getTag() == XFATag::contentArea) {
        index = pages.findContentAreaOnCurrentPage(target);
        if (index && isUsedOnPage(state, *index))
            index.reset();
    }
    if (index) {
        pages.setContentAreaIndex(*index);
        openContentArea(state, *index);
        return;
    }
    XFALayoutPagePath path = !found           ? pages.nextPage()
        : found->getTag() == XFATag::pageArea ? pages.nextPageTo(target)
                                              : pages.nextContentAreaTo(target);
    advanceTo(state, std::move(path), pages.getContentAreaIndex());
}

XFAContentAreaImpl* XFABaseLayout::peekContentArea(
    XFALayoutPageState& state, const xqString& target)
{
    // Follows the choices of breakToOverflowTarget but creates no node, so that a caller can
    // compare heights before it breaks. A page area as target stands for its first content area.
    // The result is null when the next path has no page with one.
    XFALayoutPageIterator& pages = requireIterator();
    if (target.isEmpty()) {
        if (const auto index = findFreeContentArea(state))
            return state.getPageArea()->getContentArea(static_cast<std::int64_t>(*index));
    } else if (XFANodeImpl* found = pages.findTarget(target)) {
        if (auto* contentArea = castObject<XFAContentAreaImpl>(found))
            return contentArea;
        if (auto* pageArea = castObject<XFAPageAreaImpl>(found))
            return pageArea->getContentArea(0);
    }
    XFAPageAreaImpl* next = pages.peekNextPage().getFirstPageAreaWithContentArea();
    return next ? next->getContentArea(0) : nullptr;
}

namespace {

std::vector<XFALayoutNode> contentAreasOf(XFALayoutNodeImpl& page)
{
    std::vector<XFALayoutNode> areas;
    for (XFALayoutNodeImpl* child : page.children())
        if (child->getFormNode()->getTag() == XFATag::contentArea)
            areas.emplace_back(child);
    return areas;
}

xqMeasurement usedHeightOf(XFALayoutNodeImpl& contentArea)
{
    xqMeasurement used;
    for (const XFALayoutNodeImpl* child : contentArea.children())
        used += child->getHeight();
    return used;
}

bool mayBeReplaced(XFAPageAreaImpl& old, XFAPageAreaImpl& by, bool isOdd)
{
    // Designs for the first, last or only page give way only to one that is itself for an only
    // page. The side asked about is that of the old page: on an odd one, a design for even pages
    // is refused.
    const auto place = old.getEnum<XFAPagePosition>(XFATag::pagePosition);
    if (by.getEnum<XFAPagePosition>(XFATag::pagePosition) != XFAPagePosition::only
        && (place == XFAPagePosition::first || place == XFAPagePosition::last
            || place == XFAPagePosition::only))
        return false;
    const auto side = by.getEnum<XFAOddOrEven>(XFATag::oddOrEven);
    return side != (isOdd ? XFAOddOrEven::even : XFAOddOrEven::odd);
}

}

// The content moves to the page that was just started, which takes the place of the one before.
bool XFABaseLayout::foldPreviousPage(XFALayoutPageState& state)
{
    const std::size_t count = layout_.getPageCount();
    XFAPageAreaImpl* current = state.getPageArea();
    if (count == 0 || !current)
        return false;
    const XFALayoutNode previous = layout_.getPage(count - 1);
    const bool isOdd = layout_.isOddPage(count - 1);
    // Still refers to the old page area after its page is removed, for the discarding at the end.
    const XFANode held(layout_.getPageArea(count - 1));
    auto* old = castObject<XFAPageAreaImpl>(held.get());
    // Both pages need nodes for all their areas before these are paired; startPage did the same
    // for the old one before storing it.
    completePage(state);
    if (!old || old->getContentAreaCount() == 0)
        return false;
    // The new page would take over the old one's side. Where that isn't the side it was started
    // for, say an even page after an odd one, both must come from the same template node.
    const bool isSideChanged = isOdd == (state.getSide() == XFAPageSide::even);
    if ((isSideChanged && GetXFATemplateNode(*old) != GetXFATemplateNode(*current))
        || !mayBeReplaced(*old, *current, isOdd))
        return false;

    const std::vector<XFALayoutNode> from = contentAreasOf(*previous);
    const std::vector<XFALayoutNode> to = contentAreasOf(*state.getPage());
    if (from.size() != to.size())
        return false;
    // Each area is tested before the first child moves, so a refusal leaves the content of both
    // pages where it was.
    for (std::size_t i = 0; i < from.size(); ++i)
        if (usedHeightOf(*from[i]) > to[i]->getHeight() + xfaFitTolerance)
            return false;
    for (std::size_t i = 0; i < from.size(); ++i)
        from[i]->moveChildrenTo(*to[i], from[i]->getFirstChild());
    // The page now stands where the old one did and so takes its side. It also counts as having
    // content, although nothing was placed on it directly.
    state.setSide(isOdd ? XFAPageSide::odd : XFAPageSide::even);
    state.hasPlaced = true;
    layout_.removeLastPage();
    layout_.discardPageArea(*old);
    return true;
}
