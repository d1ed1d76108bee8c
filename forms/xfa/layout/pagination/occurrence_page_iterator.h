#pragma once

#include "forms/xfa/layout/pagination/listed_page_iterator.h"

// "orderedOccurrence": page areas are used in their order, each for as many pages as its "occur"
// allows, and all of them anew for each occurrence of their page set. It knows no odd pages.
class XFALayoutOccurrencePageIterator final : public XFAListedPageIterator {
public:
    void enterPageSet(XFANodeImpl& pageSet) override;
    void leavePageSet() override { *this = {}; }
    XFANodeImpl* getCurrentPageSet() const override;

    XFALayoutPagePath nextPage() override;
    XFALayoutPagePath nextPageTo(const xqString& target) override;
    XFALayoutPagePath nextOddPage() override { return nextPage(); }
    XFALayoutPagePath nextOddPageTo(const xqString&) override { return nextPage(); }
    XFALayoutPagePath nextEvenPage() override { return nextPage(); }
    XFALayoutPagePath nextEvenPageTo(const xqString&) override { return nextPage(); }
    XFALayoutPagePath nextContentAreaTo(const xqString& target) override;
    XFALayoutPagePath resolvePendingPage(bool) override { return {}; }
    XFALayoutPagePath finishPages() override;
    XFALayoutPagePath peekNextPage() const override;

private:
    // How often a page area or a page set may occur, and has.
    struct Occurrences {
        std::int64_t min = 0;
        std::int64_t max = 0; // -1 for any number
        std::int64_t count = 0;

        bool isMinMet() const { return count >= min; }
        bool isMaxMet() const { return max >= 0 && count >= max; }
    };

    void load(XFANodeImpl& node);
    bool canHoldContent(std::size_t opening) const;
    Occurrences& occurrencesAt(std::size_t place)
    {
        return occurrences_[entries_[place].getPageArea() ? place : openingOf(place)];
    }
    std::size_t getCurrentPlace() const override { return cursor_; }

    // Page sets can owe billions of pages, or go on for ever without room for anything. So a walk
    // passes only so many entries; one that needs more has no result, and exhausts the iterator.
    void beginWalk() { steps_ = 0; }
    bool goesOn();
    XFALayoutPagePath endWalk(XFALayoutPagePath path) const;
    void advance();
    void pass(); // a page set: to where it closes, or on behind it
    void enter(XFALayoutPagePath& path); // it, or from its end once more
    void usePageArea(XFALayoutPagePath& path, std::size_t contentAreaIndex = 0);
    XFALayoutPagePath walkTo(const std::optional<Target>& target);

    std::vector<Occurrences> occurrences_; // of the entries; those of a page set where it opens
    std::size_t cursor_ = 0;
    std::size_t steps_ = 0;
};
