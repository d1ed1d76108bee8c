/*
 * Chooses page areas for one page after another and returns each step as a path of page sets
 * opened and pages made. Entering a page set flattens it into a list; later calls scan the entries
 * of the current set, and emit() adds the page and moves the side and the page count on. A break
 * to another set leaves the current one first, which may offer a candidate page. The rest of the
 * break then waits in pending_ until resolvePendingPage() is told the outcome. Once isExhausted_
 * is set, no more pages are made.
 */
#include "forms/xfa/layout/pagination/duplex_page_iterator.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/model/scoped.h"

using DuplexIterator = XFALayoutSimplexDuplexPageIterator;

void DuplexIterator::enterPageSet(XFANodeImpl& pageSet)
{
    if (pageSet.getTag() == XFATag::pageSet)
        load(pageSet);
}

// A page set's own page areas lie between its entries; the page sets in it come behind.
void DuplexIterator::load(XFANodeImpl& pageSet)
{
    // Returning here also leaves out the page sets inside an ordered one.
    if (pageSet.getEnum<XFAPageSetRelation>(XFATag::relation)
        == XFAPageSetRelation::orderedOccurrence)
        return;
    // A set with area p, an inner set holding q, and area r becomes open, p, r, close, open, q,
    // close at places 0 to 6. Between an opening and its partner there are thus only page areas,
    // which is why the scans below use getPageArea() without a null check.
    const std::size_t opening = append(pageSet, true);
    for (XFANodeImpl* child : pageSet.children())
        if (child->getTag() == XFATag::pageArea)
            append(*child);
    close(opening);
    for (XFANodeImpl* child : pageSet.children())
        if (child->getTag() == XFATag::pageSet)
            load(*child);
}

XFANodeImpl* DuplexIterator::getCurrentPageSet() const
{
    return entries_.empty() ? nullptr : entries_[pageSet_].node.get();
}

bool DuplexIterator::isDuplex(std::size_t pageSet) const
{
    return entries_[pageSet].node->getEnum<XFAPageSetRelation>(XFATag::relation)
        == XFAPageSetRelation::duplexPaginated;
}

bool DuplexIterator::isMeantFor(
    XFAPageAreaImpl& pageArea, XFAPagePosition wanted, XFABlankOrNotBlank blankness) const
{
    const auto position = pageArea.getEnum<XFAPagePosition>(XFATag::pagePosition);
    // A search for any page also accepts rest, while first, last and only must be asked for by
    // name.
    if (position != wanted
        && !(wanted == XFAPagePosition::any && position == XFAPagePosition::rest))
        return false;
    const bool isFirst = position == XFAPagePosition::first;
    // A set's first page can't use a rest, last or only area, and a later page can't use a first
    // one. An only area is asked for when pagesInSet_ is 1, so it gets past this.
    if (pagesInSet_ == 0 ? !isFirst && position != XFAPagePosition::any : isFirst)
        return false;
    const auto side = pageArea.getEnum<XFAOddOrEven>(XFATag::oddOrEven);
    if (side != XFAOddOrEven::any && side != (isFront_ ? XFAOddOrEven::odd : XFAOddOrEven::even))
        return false;
    const auto own = pageArea.getEnum<XFABlankOrNotBlank>(XFATag::blankOrNotBlank);
    if (blankness != XFABlankOrNotBlank::any && own != XFABlankOrNotBlank::any && own != blankness)
        return false;
    // frontPageArea_ is null unless a sheet is open, or emitTarget() has lent it a target, so
    // other pages may use any medium.
    return !frontPageArea_ || pageArea.hasSameMedium(frontPageArea_.get());
}

bool DuplexIterator::select(Path& path, XFAPagePosition position, XFABlankOrNotBlank blankness)
{
    for (std::size_t place = pageSet_ + 1; place < entries_[pageSet_].partner; ++place)
        if (isMeantFor(*entries_[place].getPageArea(), position, blankness)) {
            emit(path, place, blankness == XFABlankOrNotBlank::blank, position);
            return true;
        }
    return false;
}

bool DuplexIterator::selectOther(Path& path)
{
    using enum XFAPagePosition;
    // This is the side that doesn't fit the next page, the one to avoid in the first round.
    const auto side = isFront_ ? XFAOddOrEven::even : XFAOddOrEven::odd;
    // The first round skips areas for the wrong side, the second takes them too. Within a round,
    // areas for any page come first and only areas last. Position and medium no longer rule an
    // area out, but one for blank pages or without content areas is still passed over.
    for (const bool isAnySide : {false, true})
        for (const XFAPagePosition position : {any, rest, first, last, only})
            for (std::size_t place = pageSet_ + 1; place < entries_[pageSet_].partner; ++place) {
                XFAPageAreaImpl& pageArea = *entries_[place].getPageArea();
                if (pageArea.getEnum<XFAPagePosition>(XFATag::pagePosition) != position
                    || pageArea.getEnum<XFABlankOrNotBlank>(XFATag::blankOrNotBlank)
                        == XFABlankOrNotBlank::blank
                    || (!isAnySide && pageArea.getEnum<XFAOddOrEven>(XFATag::oddOrEven) == side)
                    || pageArea.getContentAreaCount() == 0)
                    continue;
                emit(path, place);
                return true;
            }
    return false;
}

void DuplexIterator::emit(Path& path, std::size_t pageArea, bool isBlank, XFAPagePosition candidate)
{
    if (isExhausted_)
        return;
    const bool isCandidate
        = candidate == XFAPagePosition::only || candidate == XFAPagePosition::last;
    // Only a candidate offered in place can be dropped, so offerInPlace() has to set
    // pending_.isInPlace before it selects.
    path.entries.push_back({.node = entries_[pageArea].node,
        .isOddPage = isFront_,
        .isBlank = isBlank,
        .isCandidate = isCandidate,
        .isDroppable = isCandidate && pending_.isInPlace});
    const bool isInDuplex = isDuplex(pageSet_);
    // This must read isFront_ before it flips below. A front in a duplex set is remembered until
    // its back comes; a back or a one-sided page clears both fields.
    frontPageSet_ = isFront_ && isInDuplex ? std::optional(pageSet_) : std::nullopt;
    frontPageArea_ = frontPageSet_ ? entries_[pageArea].getPageArea() : nullptr;
    ++pagesInSet_;
    pageArea_ = pageArea;
    contentAreaIndex_ = 0;
    // In a duplex set the side flips with each page; in a simplex set it stays as it is.
    isFront_ = isFront_ != isInDuplex;
}

void DuplexIterator::selectContentPage(Path& path)
{
    // Pages without a content area stay in the path while a following one is sought. Two such
    // areas, one odd and one even, could alternate forever, so the tries are bounded: with 4
    // entries there are at most 3 before selectOther() decides.
    for (std::size_t tries = 1;
         !path.isEmpty() && path.entries.back().isPageAreaWithoutContentArea(); ++tries) {
        const DuplexIterator before(*this);
        if (tries < entries_.size()
            && select(path, XFAPagePosition::any, XFABlankOrNotBlank::any)) {
            // The same area again would lead nowhere, so that page is taken back along with the
            // state it changed, and selectOther() gets its turn. If that fails too, the last page
            // without content is dropped and the pages end.
            if (pageArea_ != before.pageArea_)
                continue;
            path.entries.pop_back();
            *this = before;
        }
        if (!selectOther(path)) {
            isExhausted_ = true;
            path.entries.pop_back();
        }
        return;
    }
}

void DuplexIterator::insertBlankPage(Path& path)
{
    // A blank back must come from the set of its front, which may not be the current one: going
    // from one duplex set to another leaves the sheet open. The current set is put back at the
    // end.
    const std::size_t current = std::exchange(pageSet_, frontPageSet_.value_or(pageSet_));
    if (!select(path, XFAPagePosition::any, XFABlankOrNotBlank::blank) && !selectOther(path))
        isExhausted_ = true;
    pageSet_ = current;
}

void DuplexIterator::finishSheet(Path& path)
{
    if (!isExhausted_ && !isFront_)
        insertBlankPage(path);
}

void DuplexIterator::requireBack(Path& path)
{
    if (!isDuplex(pageSet_))
        ThrowEngineError(XFAError::evenPageOfOneSided);
    // If the next page would be a front, a blank one fills it, which leaves the back for the page
    // that was asked for.
    if (isFront_)
        insertBlankPage(path);
}

void DuplexIterator::finishSheetOfOtherMedium(Path& path, std::size_t pageArea)
{
    // A sheet has one medium, so a target with another one can't be the back of the waiting front.
    if (frontPageArea_ && !entries_[pageArea].getPageArea()->hasSameMedium(frontPageArea_.get()))
        finishSheet(path);
}

bool DuplexIterator::start(Path& path)
{
    return !hasStarted_ && openPageSet(path, pageSet_);
}

bool DuplexIterator::openPageSet(Path& path, std::size_t pageSet)
{
    hasStarted_ = true;
    // This has to come before pageSet_ changes, while the duplex set is still current. Between two
    // duplex sets the sheet stays open and the new set may fill its back.
    if (isDuplex(pageSet_) && !isDuplex(pageSet))
        finishSheet(path);
    if (isExhausted_)
        return false;
    pageSet_ = pageSet;
    pagesInSet_ = 0;
    path.entries.push_back({.node = entries_[pageSet].node});
    // The flag is set even when no first area fits, so later sets don't search for one.
    return !std::exchange(hasHadFirstPage_, true)
        && select(path, XFAPagePosition::first, XFABlankOrNotBlank::any);
}

DuplexIterator::Path DuplexIterator::nextPage()
{
    Path path;
    if (isExhausted())
        return path;
    const bool hasPage = start(path);
    if (isExhausted_)
        return path;
    if (!hasPage && !select(path, XFAPagePosition::any, XFABlankOrNotBlank::notBlank)
        && !selectOther(path))
        isExhausted_ = true;
    selectContentPage(path);
    return path;
}

DuplexIterator::Path DuplexIterator::nextOddPage()
{
    Path path;
    if (isExhausted())
        return path;
    if (!start(path)) { // else there is one, which is odd
        finishSheet(path);
        path.append(nextPage());
    }
    selectContentPage(path);
    return path;
}

DuplexIterator::Path DuplexIterator::nextEvenPage()
{
    Path path;
    if (isExhausted())
        return path;
    // If this makes a first page, that is a front and the even page is its back. Otherwise
    // requireBack() puts a blank front before it.
    start(path);
    if (isExhausted_)
        return path;
    requireBack(path);
    path.append(nextPage());
    selectContentPage(path);
    return path;
}

DuplexIterator::Path DuplexIterator::peekNextPage() const
{
    // The copy takes all the changes, so the real position stays where it is.
    return DuplexIterator(*this).nextPage();
}

void DuplexIterator::leave(Path& path)
{
    if (pagesInSet_ != 1 || !offerInPlace(path, XFAPagePosition::only))
        offerLast(path);
}

bool DuplexIterator::offerInPlace(Path& path, XFAPagePosition position)
{
    // The candidate is matched against the side of the page it would replace. After a front in a
    // duplex set isFront_ is already false, so it is turned back to true here.
    const Scoped side(isFront_, isFront_ != isDuplex(pageSet_));
    pending_.isInPlace = true;
    pending_.isInPlace = select(path, position, XFABlankOrNotBlank::any);
    pending_.candidate = pending_.isInPlace ? position : XFAPagePosition::any;
    return pending_.isInPlace;
}

bool DuplexIterator::offerLast(Path& path)
{
    // On the other side of a sheet, no page takes the place of the one before.
    const bool wasInPlace = pending_.isInPlace && pending_.candidate == XFAPagePosition::last;
    // A last page is tried in place first, but only in a duplex set and only once. When that has
    // been turned down, or nothing fits, it is offered as a page of its own behind the others.
    if (isDuplex(pageSet_) && !wasInPlace && offerInPlace(path, XFAPagePosition::last))
        return true;
    pending_.isInPlace = false;
    const bool isFound = select(path, XFAPagePosition::last, XFABlankOrNotBlank::any);
    pending_.candidate = isFound ? XFAPagePosition::last : XFAPagePosition::any;
    return isFound;
}

void DuplexIterator::moveTo(Path& path, std::size_t target)
{
    XFAPageAreaImpl* const pageArea
        = target < entries_.size() ? entries_[target].getPageArea() : nullptr;
    if (pageArea
        && pageArea->getEnum<XFABlankOrNotBlank>(XFATag::blankOrNotBlank)
            == XFABlankOrNotBlank::blank)
        ThrowEngineError(XFAError::breakToBlankPage);
    // The target lies in the current set, so nothing is left, no candidate is offered and goTo()
    // can make the page at once.
    if (pageSet_ < target && target < entries_[pageSet_].partner)
        return;
    std::optional<std::size_t> nextSet;
    // Sets don't nest in the list, so the last opening before the target is that of its own set.
    // With openings at 0 and 4 and a target at 5, it is 4. The end of the list is no page area and
    // gives no set.
    for (std::size_t place = 0; place < target && pageArea; ++place)
        if (entries_[place].isOpening)
            nextSet = place;
    leave(path);
    if (isExhausted_)
        return;
    if (pending_.candidate != XFAPagePosition::any)
        pending_.nextSet = nextSet;
    else if (nextSet)
        openPageSet(path, *nextSet);
}

void DuplexIterator::emitTarget(Path& path, std::size_t target, XFAOddOrEven side)
{
    // A target behind the last entry is how finishPages() asks for the end once its candidate is
    // settled.
    isExhausted_ = isExhausted_ || target == entries_.size();
    if (isExhausted_)
        return;
    finishSheetOfOtherMedium(path, target);
    if (isExhausted_)
        return;
    XFAPageAreaImpl& pageArea = *entries_[target].getPageArea();
    const auto own = pageArea.getEnum<XFAOddOrEven>(XFATag::oddOrEven);
    const XFAOddOrEven wanted = own == XFAOddOrEven::any ? side : own;
    if (wanted == XFAOddOrEven::even) {
        frontPageArea_ = &pageArea; // whose medium a blank front must have
        requireBack(path);
        frontPageArea_ = nullptr;
    } else if (wanted == XFAOddOrEven::odd)
        finishSheet(path);
    // A named target isn't checked against its position: an area meant for the first page can be
    // used later this way.
    emit(path, target);
    selectContentPage(path);
}

DuplexIterator::Path DuplexIterator::goTo(const std::optional<Target>& target, XFAOddOrEven side)
{
    Path path;
    if (!target || isExhausted())
        return path;
    const bool hasPage = start(path);
    // The page that start() made may already be the target, and a second one would repeat it.
    if (isExhausted_ || (hasPage && pageArea_ == target->place))
        return path;
    const auto own
        = entries_[target->place].getPageArea()->getEnum<XFAOddOrEven>(XFATag::oddOrEven);
    if (side != XFAOddOrEven::any && own != XFAOddOrEven::any && own != side)
        ThrowEngineError(XFAError::pageOfOtherSide);
    // Anything left from an earlier break would make offerLast() believe that a last page had been
    // tried in place.
    pending_ = {};
    moveTo(path, target->place);
    if (pending_.candidate == XFAPagePosition::any)
        emitTarget(path, target->place, side);
    else {
        pending_.target = target->place;
        pending_.side = side;
    }
    return path;
}

DuplexIterator::Path DuplexIterator::nextPageTo(const xqString& target)
{
    return goTo(findPageArea(target), XFAOddOrEven::any);
}

DuplexIterator::Path DuplexIterator::nextOddPageTo(const xqString& target)
{
    return goTo(findPageArea(target), XFAOddOrEven::odd);
}

DuplexIterator::Path DuplexIterator::nextEvenPageTo(const xqString& target)
{
    return goTo(findPageArea(target), XFAOddOrEven::even);
}

DuplexIterator::Path DuplexIterator::nextContentAreaTo(const xqString& target)
{
    const auto found = findContentArea(target);
    Path path = goTo(found, XFAOddOrEven::any);
    // This has to follow goTo(), as emit() sets the index to 0.
    if (found && !path.isEmpty())
        contentAreaIndex_ = found->contentAreaIndex;
    return path;
}

DuplexIterator::Path DuplexIterator::resolvePendingPage(bool isFolded)
{
    Path path;
    if (pending_.candidate == XFAPagePosition::any)
        return path;
    // A candidate that wasn't folded into the page before gives way to the next one: after only
    // comes last in place, then last as a further page. Each of these returns early and waits for
    // another verdict.
    if (pending_.isInPlace && !isFolded && offerLast(path))
        return path;
    // Clearing pending_ first means that a further call without a new break returns an empty path.
    const Pending next = std::exchange(pending_, {});
    if (next.nextSet)
        openPageSet(path, *next.nextSet);
    if (next.target)
        emitTarget(path, *next.target, next.side);
    return path;
}

DuplexIterator::Path DuplexIterator::finishPages()
{
    Path path;
    if (isExhausted())
        return path;
    start(path);
    if (isExhausted_)
        return path;
    pending_ = {};
    moveTo(path, entries_.size());
    if (pending_.candidate == XFAPagePosition::any)
        isExhausted_ = true;
    else
        pending_.target = entries_.size();
    return path;
}
