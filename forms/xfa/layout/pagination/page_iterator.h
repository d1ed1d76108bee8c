#pragma once

#include "forms/xfa/layout/pagination/page_path.h"

#include <memory>
#include <optional>

class XFAPageSetImpl;

// Decides from which page area each page is made. It walks the template alone: scripts can't reach
// it, and it makes no pages itself.
//
// A target is "#" and an id, or a SOM expression, maybe inside "som(...)", that starts from the
// current page set. One that isn't found gives an empty path, null or false. A path never has more
// than maxXFALayoutPages entries; an iterator that would need more is exhausted.
class XFALayoutPageIterator {
public:
    virtual ~XFALayoutPageIterator() = default;

    std::size_t lowAreasInARow = 0; // counted by the pass: see maxLowXFAContentAreas

    virtual void enterPageSet(XFANodeImpl& pageSet) = 0; // of the template
    virtual void leavePageSet() = 0; // the innermost one
    virtual XFANodeImpl* getCurrentPageSet() const = 0; // or null
    virtual bool isExhausted() const = 0;

    virtual XFALayoutPagePath nextPage() = 0;
    virtual XFALayoutPagePath nextPageTo(const xqString& target) = 0;
    virtual XFALayoutPagePath nextOddPage() = 0;
    virtual XFALayoutPagePath nextOddPageTo(const xqString& target) = 0;
    virtual XFALayoutPagePath nextEvenPage() = 0;
    virtual XFALayoutPagePath nextEvenPageTo(const xqString& target) = 0;
    // To the page area that has this content area, whose index is current then.
    virtual XFALayoutPagePath nextContentAreaTo(const xqString& target) = 0;
    // Whether the page before was folded into the candidate. What follows from that.
    virtual XFALayoutPagePath resolvePendingPage(bool isFolded) = 0;
    virtual XFALayoutPagePath finishPages() = 0; // those that are still owed, at the end
    virtual XFALayoutPagePath peekNextPage() const = 0; // moves nothing

    // The index of the content area in the current page area, among its children that are content
    // areas.
    virtual std::size_t getContentAreaIndex() const = 0;
    virtual void setContentAreaIndex(std::size_t index) = 0;

    // The content area or page area, as its tag tells; of two with one id, the content area.
    virtual XFANodeImpl* findTarget(const xqString& target) = 0;
    virtual bool isCurrentPageArea(const xqString& target) = 0;
    virtual bool isCurrentContentArea(const xqString& target) = 0;
    virtual std::optional<std::size_t> findContentAreaOnCurrentPage(const xqString& target) = 0;
};

// One for the page set's relation, which has entered it; XFAError::unsupportedPageOrder for an
// unknown relation.
std::unique_ptr<XFALayoutPageIterator> CreatePageIterator(XFANodeImpl& pageSet);
// The iterator that a pass holds. It has an iterator for each page set that it has entered.
std::unique_ptr<XFALayoutPageIterator> CreateScopedPageIterator();
