/*
 * Chooses an iterator for a page set by its relation, and joins such iterators into one that
 * follows a pass through the page sets it enters and leaves. scopes_ is a stack with an element
 * for each page set entered. Calls that yield pages go through advance() to its top, which then
 * becomes current_. Ownership is shared, so current_ can still answer for the last page when its
 * page set is gone from the stack. peeked_ keeps a peeked path until a page set is entered or left
 * or advance() runs.
 */
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/layout/pagination/duplex_page_iterator.h"
#include "forms/xfa/layout/pagination/occurrence_page_iterator.h"

#include <utility>

namespace {

XFAPageSetRelation relationOf(XFANodeImpl& pageSet)
{
    return pageSet.getEnum<XFAPageSetRelation>(XFATag::relation);
}

// Those of the other family that an ordered page set has in place of pages of its own. They say
// then which page comes next.
std::vector<XFANodeImpl*> findPaginatedSets(XFANodeImpl& ordered)
{
    // A single page area or ordered page set among the children is enough for an empty result,
    // even if paginated sets were found before it. Children of other kinds don't matter.
    std::vector<XFANodeImpl*> sets;
    for (XFANodeImpl* child : ordered.children()) {
        const bool isPageSet = child->getTag() == XFATag::pageSet;
        if (child->getTag() == XFATag::pageArea
            || (isPageSet && relationOf(*child) == XFAPageSetRelation::orderedOccurrence))
            return {};
        if (isPageSet)
            sets.push_back(child);
    }
    return sets;
}

// Has an iterator for each page set that was entered, and asks the innermost. Questions about the
// current page go to the one that has made it, even if its page set has been left since.
class ScopedPageIterator final : public XFALayoutPageIterator {
public:
    void enterPageSet(XFANodeImpl& pageSet) override
    {
        peeked_.reset();
        // A page set that shares an iterator still gets an element, a second pointer to the same
        // one, so each leavePageSet() takes away just its own. back() exists in that case, as
        // needsIterator() is true while the stack is empty.
        scopes_.push_back(needsIterator(pageSet) ? CreatePageIterator(pageSet) : scopes_.back());
    }
    void leavePageSet() override
    {
        peeked_.reset();
        // The iterator itself isn't told. It keeps its state for current_, or for a page set
        // further out that shares it.
        if (!scopes_.empty())
            scopes_.pop_back();
    }
    XFANodeImpl* getCurrentPageSet() const override
    {
        // When all page sets have been left, the iterator of the last page still answers.
        const XFALayoutPageIterator* const inner = scopes_.empty() ? current_.get() : top();
        return inner ? inner->getCurrentPageSet() : nullptr;
    }
    // False while no page set is entered, although nextPage() gives an empty path then.
    bool isExhausted() const override { return top() && top()->isExhausted(); }

    XFALayoutPagePath nextPage() override { return advance(&XFALayoutPageIterator::nextPage); }
    XFALayoutPagePath nextPageTo(const xqString& target) override
    {
        return advance(&XFALayoutPageIterator::nextPageTo, target);
    }
    XFALayoutPagePath nextOddPage() override
    {
        return advance(&XFALayoutPageIterator::nextOddPage);
    }
    XFALayoutPagePath nextOddPageTo(const xqString& target) override
    {
        return advance(&XFALayoutPageIterator::nextOddPageTo, target);
    }
    XFALayoutPagePath nextEvenPage() override
    {
        return advance(&XFALayoutPageIterator::nextEvenPage);
    }
    XFALayoutPagePath nextEvenPageTo(const xqString& target) override
    {
        return advance(&XFALayoutPageIterator::nextEvenPageTo, target);
    }
    XFALayoutPagePath nextContentAreaTo(const xqString& target) override
    {
        return advance(&XFALayoutPageIterator::nextContentAreaTo, target);
    }
    XFALayoutPagePath resolvePendingPage(bool isFolded) override
    {
        return advance(&XFALayoutPageIterator::resolvePendingPage, isFolded);
    }
    XFALayoutPagePath finishPages() override
    {
        return advance(&XFALayoutPageIterator::finishPages);
    }
    XFALayoutPagePath peekNextPage() const override
    {
        // A peek can mean copying a whole iterator and walking the copy, so the path is kept.
        // Without a page set nothing is stored, and the result is empty.
        if (!peeked_ && top())
            peeked_ = top()->peekNextPage();
        return peeked_.value_or(XFALayoutPagePath());
    }

    std::size_t getContentAreaIndex() const override
    {
        const XFALayoutPageIterator* const inner = getCurrent();
        return inner ? inner->getContentAreaIndex() : 0;
    }
    void setContentAreaIndex(std::size_t index) override
    {
        if (XFALayoutPageIterator* const inner = getCurrent())
            inner->setContentAreaIndex(index);
    }

    XFANodeImpl* findTarget(const xqString& target) override
    {
        // A content area that the current iterator finds is taken. Otherwise the innermost one
        // decides, if there is one, even if it finds nothing where the current one knew a page
        // area.
        XFANodeImpl* const known = current_ ? current_->findTarget(target) : nullptr;
        return top() && !(known && known->getTag() == XFATag::contentArea)
            ? top()->findTarget(target)
            : known;
    }
    bool isCurrentPageArea(const xqString& target) override
    {
        return current_ && current_->isCurrentPageArea(target);
    }
    bool isCurrentContentArea(const xqString& target) override
    {
        return current_ && current_->isCurrentContentArea(target);
    }
    std::optional<std::size_t> findContentAreaOnCurrentPage(const xqString& target) override
    {
        const auto index = current_ ? current_->findContentAreaOnCurrentPage(target) : std::nullopt;
        // This tests whether there is an index, not its value: 0 is a find, and the innermost
        // iterator isn't asked then.
        return index || !top() ? index : top()->findContentAreaOnCurrentPage(target);
    }

private:
    using Inner = std::shared_ptr<XFALayoutPageIterator>;

    XFALayoutPageIterator* top() const { return scopes_.empty() ? nullptr : scopes_.back().get(); }
    // Before the first page there is no current_, so the innermost iterator stands in for it.
    XFALayoutPageIterator* getCurrent() const { return current_ ? current_.get() : top(); }

    // Page sets of the other family share the iterator of the page set around them.
    bool needsIterator(XFANodeImpl& pageSet) const
    {
        // Null while nothing is entered, so the first page set gets an iterator of its own
        // whatever its relation.
        XFANodeImpl* const outer = scopes_.empty() ? nullptr : scopes_.front()->getCurrentPageSet();
        const auto isOrdered = [](XFANodeImpl& set) {
            return relationOf(set) == XFAPageSetRelation::orderedOccurrence;
        };
        // Simplex and duplex count as one family: a duplex page set within a simplex one gets its
        // own iterator, one within an ordered page set doesn't.
        return !outer || isOrdered(*outer) == isOrdered(pageSet);
    }

    template <class... Parameters, class... Arguments>
    XFALayoutPagePath advance(XFALayoutPagePath (XFALayoutPageIterator::*operation)(Parameters...),
        const Arguments&... arguments)
    {
        if (scopes_.empty())
            return {};
        peeked_.reset();
        const Inner inner = scopes_.back();
        XFALayoutPagePath path = (inner.get()->*operation)(arguments...);
        // Set after the call, so an operation that throws leaves the iterator of the last page in
        // place. An empty path doesn't prevent the change.
        current_ = inner;
        return path;
    }

    // One iterator may stand here several times, once for each page set that shares it.
    std::vector<Inner> scopes_;
    Inner current_; // that has made the last page
    mutable std::optional<XFALayoutPagePath> peeked_; // asked for again and again at a page's end
};

}

std::unique_ptr<XFALayoutPageIterator> CreatePageIterator(XFANodeImpl& pageSet)
{
    std::unique_ptr<XFALayoutPageIterator> iterator;
    switch (relationOf(pageSet)) {
    case XFAPageSetRelation::orderedOccurrence:
        if (const auto sets = findPaginatedSets(pageSet); !sets.empty()) {
            iterator = std::make_unique<XFALayoutSimplexDuplexPageIterator>();
            // The ordered page set itself isn't entered, so it doesn't show on a path: for S
            // around D the first page is reached by [D] A.
            for (XFANodeImpl* set : sets)
                iterator->enterPageSet(*set);
            return iterator;
        }
        iterator = std::make_unique<XFALayoutOccurrencePageIterator>();
        break;
    case XFAPageSetRelation::simplexPaginated:
    case XFAPageSetRelation::duplexPaginated:
        iterator = std::make_unique<XFALayoutSimplexDuplexPageIterator>();
        break;
    default:
        // Passes on where the page set stands in the template, so that the error can tell which
        // one it is.
        ThrowXFAError(XFAError::unsupportedPageOrder, {pageSet.getSOMExpression().view()});
    }
    iterator->enterPageSet(pageSet);
    return iterator;
}

std::unique_ptr<XFALayoutPageIterator> CreateScopedPageIterator()
{
    return std::make_unique<ScopedPageIterator>();
}
