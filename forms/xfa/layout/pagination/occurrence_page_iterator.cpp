/*
 * Lists a page set's page areas and nested ordered page sets, and moves a cursor over that list to
 * choose the next pages. load() fills two parallel lists, entries_ and occurrences_, so that one
 * place indexes both. nextPage(), finishPages() and walkTo() share a pattern: beginWalk() sets the
 * steps to zero, goesOn() counts one for each round, and endWalk() hands out the path or nothing.
 * Entering a page set sets the counts inside it to zero, which makes its page areas available
 * again. After a page the cursor stays on its page area, and the next call goes on from there.
 */
#include "forms/xfa/layout/pagination/occurrence_page_iterator.h"

#include "forms/xfa/layout/limits.h"
#include "forms/xfa/template/containers/occur.h"

#include <algorithm>

using Iterator = XFALayoutOccurrencePageIterator;

void Iterator::enterPageSet(XFANodeImpl& pageSet)
{
    if (pageSet.getTag() == XFATag::pageSet)
        load(pageSet);
}

void Iterator::load(XFANodeImpl& node)
{
    const bool isPageSet = node.getTag() == XFATag::pageSet;
    // A page set of another relation is left out with all that is in it, and so is a child that is
    // neither a page set nor a page area.
    if (isPageSet ? node.getEnum<XFAPageSetRelation>(XFATag::relation)
                != XFAPageSetRelation::orderedOccurrence
                  : node.getTag() != XFATag::pageArea)
        return;
    auto& occur = static_cast<XFAOccurImpl&>(*node.peekElementOrDefault(XFATag::occur));
    const std::int64_t min = std::max(occur.getMin(), 0);
    const std::int64_t max = occur.getMax();
    const std::size_t place = append(node, isPageSet);
    // A maximum below the minimum is raised to it: min 3 and max 1 allow exactly 3.
    occurrences_.push_back({min, max == XFAOccurImpl::unlimited ? max : std::max(max, min)});
    if (!isPageSet)
        return;

    for (XFANodeImpl* child : node.children())
        load(*child);
    close(place);
    // Keeps both lists equally long. The counts of a closing entry aren't used, as occurrencesAt()
    // goes to the opening one.
    occurrences_.emplace_back();
    // Such a page set could repeat for ever without a page for content. With a minimum and maximum
    // of 0 it is passed over; if it is the outermost, there is nothing to walk.
    if (max == XFAOccurImpl::unlimited && !canHoldContent(place)) {
        occurrences_[place] = {};
        isExhausted_ = isExhausted_ || place == 0;
    }
}

bool Iterator::canHoldContent(std::size_t opening) const
{
    // The page set has just been closed, so all entries from its opening to the end are its own.
    const auto first = entries_.begin() + static_cast<std::ptrdiff_t>(opening);
    return std::any_of(first, entries_.end(), [](const Entry& entry) {
        return entry.getPageArea() && entry.getPageArea()->getContentAreaCount() > 0;
    });
}

XFANodeImpl* Iterator::getCurrentPageSet() const
{
    for (std::size_t place = std::min(cursor_ + 1, entries_.size()); place-- > 0;)
        if (entries_[place].isOpening)
            return entries_[place].node.get();
    return nullptr;
}

bool Iterator::goesOn()
{
    // Once the iterator is exhausted the steps stand still, so endWalk() can tell a walk that hit
    // the limit from one that ended otherwise.
    isExhausted_ = isExhausted_ || ++steps_ > maxXFALayoutPages;
    return !isExhausted();
}

XFALayoutPagePath Iterator::endWalk(XFALayoutPagePath path) const
{
    return steps_ > maxXFALayoutPages ? XFALayoutPagePath() : std::move(path);
}

void Iterator::advance()
{
    if (++cursor_ < entries_.size())
        return;
    cursor_ = 0;
    // Behind the last entry comes the outermost page set again, if it may occur once more.
    isExhausted_ = isExhausted_ || occurrences_.front().isMaxMet();
}

void Iterator::pass()
{
    if (entries_[cursor_].isOpening)
        cursor_ = entries_[cursor_].partner;
    else
        advance();
}

void Iterator::enter(XFALayoutPagePath& path)
{
    // From a closing entry this goes back to the opening one, for another occurrence.
    cursor_ = openingOf(cursor_);
    const std::size_t closing = entries_[cursor_].partner;
    // The loop below touches each entry inside, so the size of the page set counts against the
    // limit too.
    steps_ += closing - cursor_;
    path.entries.push_back({.node = entries_[cursor_].node});
    ++occurrences_[cursor_].count;
    for (std::size_t inside = ++cursor_; inside < closing; ++inside)
        occurrences_[inside].count = 0;
}

void Iterator::usePageArea(XFALayoutPagePath& path, std::size_t contentAreaIndex)
{
    ++occurrences_[cursor_].count;
    contentAreaIndex_ = contentAreaIndex;
    path.entries.push_back({.node = entries_[cursor_].node, .isOddPage = true});
}

XFALayoutPagePath Iterator::nextPage()
{
    XFALayoutPagePath path;
    for (beginWalk(); goesOn();) {
        const Occurrences& occurrences = occurrencesAt(cursor_);
        XFAPageAreaImpl* const pageArea = entries_[cursor_].getPageArea();
        if (!pageArea) {
            if (occurrences.isMaxMet())
                pass();
            else
                enter(path);
            continue;
        }
        // Page areas that can't hold content make only the pages that they must.
        const bool holdsContent = pageArea->getContentAreaCount() > 0;
        // If E has no content area and owes 2 pages before A, the first call gives [S] E E A. The
        // next one starts on A and gives just A, if A may occur again.
        if (holdsContent ? occurrences.isMaxMet() : occurrences.isMinMet()) {
            advance();
            continue;
        }
        usePageArea(path);
        if (holdsContent)
            break;
    }
    return endWalk(std::move(path));
}

XFALayoutPagePath Iterator::finishPages()
{
    XFALayoutPagePath path;
    if (isExhausted())
        return path;
    const std::size_t last = entries_.size() - 1;
    for (beginWalk(); goesOn();) {
        const bool isPageArea = entries_[cursor_].getPageArea();
        // Optional pages and page sets are passed over here. The last entry closes the outermost
        // page set; stopping there instead of advancing keeps the walk from starting over.
        if (!occurrencesAt(cursor_).isMinMet()) {
            if (isPageArea)
                usePageArea(path);
            else
                enter(path);
        } else if (cursor_ == last)
            break;
        else if (isPageArea)
            ++cursor_;
        else
            pass();
    }
    cursor_ = last;
    return endWalk(std::move(path));
}

XFALayoutPagePath Iterator::peekNextPage() const
{
    return Iterator(*this).nextPage();
}

XFALayoutPagePath Iterator::nextPageTo(const xqString& target)
{
    return walkTo(findPageArea(target));
}

XFALayoutPagePath Iterator::nextContentAreaTo(const xqString& target)
{
    return walkTo(findContentArea(target));
}

// Makes the pages on the way that must be there.
XFALayoutPagePath Iterator::walkTo(const std::optional<Target>& target)
{
    XFALayoutPagePath path;
    if (!target || isExhausted())
        return path;
    for (beginWalk(); goesOn();) {
        const Occurrences& occurrences = occurrencesAt(cursor_);
        XFAPageAreaImpl* const pageArea = entries_[cursor_].getPageArea();
        if (cursor_ == target->place && pageArea->getContentAreaCount() == 0) {
            if (!occurrences.isMaxMet())
                usePageArea(path);
            // The reference sees the count that usePageArea() has just raised: with a minimum of
            // 3, the loop comes back here until three pages are made.
            if (!occurrences.isMaxMet() && !occurrences.isMinMet())
                continue;
            path.append(nextPage()); // for the content
            return path;
        }
        // If the target is used up, the walk goes on, to reach it in a later occurrence of its
        // page set.
        if (cursor_ == target->place && !occurrences.isMaxMet()) {
            usePageArea(path, target->contentAreaIndex);
            break;
        }
        if (pageArea) {
            if (occurrences.isMinMet())
                advance();
            else
                usePageArea(path);
            continue;
        }
        const std::size_t opening = openingOf(cursor_);
        // A page set around the target is entered as long as it may occur, even if it owes
        // nothing, since the target can't be reached otherwise. Others are entered only for what
        // they owe.
        const bool isAround = opening < target->place && target->place < entries_[opening].partner;
        if (isAround ? occurrences.isMaxMet() : occurrences.isMinMet())
            pass();
        else
            enter(path);
    }
    return endWalk(std::move(path));
}
