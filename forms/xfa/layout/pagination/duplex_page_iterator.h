#pragma once

#include "forms/xfa/layout/pagination/listed_page_iterator.h"

// "simplexPaginated" and "duplexPaginated": each page takes the first page area of its page set
// that is meant for such a page. In a duplex page set the sides of the sheets alternate, a back has
// the medium of its front, and blank pages fill what a break leaves of a sheet.
//
// That a page was the last of its set, or the only one, is known when the set is left. Then a
// candidate is offered in its place, and what comes next waits until the layout has tried it.
class XFALayoutSimplexDuplexPageIterator final : public XFAListedPageIterator {
public:
    void enterPageSet(XFANodeImpl& pageSet) override;
    void leavePageSet() override { *this = {}; }
    XFANodeImpl* getCurrentPageSet() const override;

    // These raise XFAError::breakToBlankPage for a page area that is only for blank pages,
    // pageOfOtherSide for one that is for the other side, and evenPageOfOneSided for an even page
    // where there are none.
    XFALayoutPagePath nextPage() override;
    XFALayoutPagePath nextPageTo(const xqString& target) override;
    XFALayoutPagePath nextOddPage() override;
    XFALayoutPagePath nextOddPageTo(const xqString& target) override;
    XFALayoutPagePath nextEvenPage() override;
    XFALayoutPagePath nextEvenPageTo(const xqString& target) override;
    XFALayoutPagePath nextContentAreaTo(const xqString& target) override;
    XFALayoutPagePath resolvePendingPage(bool isFolded) override;
    XFALayoutPagePath finishPages() override;
    XFALayoutPagePath peekNextPage() const override;

private:
    using Path = XFALayoutPagePath;

    void load(XFANodeImpl& pageSet);
    bool isDuplex(std::size_t pageSet) const;
    std::size_t getCurrentPlace() const override { return pageArea_; }

    // The next page, from the current page set. False when no page area is meant for it.
    bool select(Path& path, XFAPagePosition position, XFABlankOrNotBlank blankness);
    bool isMeantFor(XFAPageAreaImpl& pageArea, XFAPagePosition, XFABlankOrNotBlank) const;
    // Where the author has planned none for it, a page that is meant for others takes the content:
    // one for this side, if there is one. False when none can hold any.
    bool selectOther(Path& path);
    void emit(Path& path, std::size_t pageArea, bool isBlank = false,
        XFAPagePosition candidate = XFAPagePosition::any);
    void selectContentPage(Path& path); // in place of one at the end that can't hold content

    void insertBlankPage(Path& path);
    void finishSheet(Path& path); // the next page is a front then
    void requireBack(Path& path);
    void finishSheetOfOtherMedium(Path& path, std::size_t pageArea);

    bool start(Path& path); // whether that has made a page; later ones do nothing
    bool openPageSet(Path& path, std::size_t pageSet); // likewise
    void leave(Path& path); // the current one, maybe with a candidate
    // One that is dropped unless it takes the place, and so the side, of the page before.
    bool offerInPlace(Path& path, XFAPagePosition position);
    bool offerLast(Path& path);
    void moveTo(Path& path, std::size_t place);
    void emitTarget(Path& path, std::size_t pageArea, XFAOddOrEven side);
    Path goTo(const std::optional<Target>& target, XFAOddOrEven side);

    std::size_t pageSet_ = 0; // where the current one opens
    std::size_t pageArea_ = 0; // of the last page
    std::size_t pagesInSet_ = 0;
    bool isFront_ = true; // the next page
    bool hasStarted_ = false;
    bool hasHadFirstPage_ = false; // the very first page set looks for one that is meant for it
    std::optional<std::size_t> frontPageSet_; // of the front that waits for its back
    xqRef<XFAPageAreaImpl> frontPageArea_;

    // What waits for the verdict on a candidate.
    struct Pending {
        XFAPagePosition candidate = XFAPagePosition::any; // none
        bool isInPlace = false;
        std::optional<std::size_t> nextSet;
        std::optional<std::size_t> target;
        XFAOddOrEven side = XFAOddOrEven::any;
    };
    Pending pending_;
};
