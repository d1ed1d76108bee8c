#pragma once

#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/template/containers/page_area.h"

// What both kinds of page sets share: all that is in one stands in a list, with an entry where a
// page set opens and another where it closes. Targets are looked for among those entries.
class XFAListedPageIterator : public XFALayoutPageIterator {
public:
    bool isExhausted() const final { return isExhausted_ || entries_.empty(); }
    std::size_t getContentAreaIndex() const final { return contentAreaIndex_; }
    void setContentAreaIndex(std::size_t index) final { contentAreaIndex_ = index; }

    XFANodeImpl* findTarget(const xqString& target) final;
    bool isCurrentPageArea(const xqString& target) final;
    bool isCurrentContentArea(const xqString& target) final;
    std::optional<std::size_t> findContentAreaOnCurrentPage(const xqString& target) final;

protected:
    struct Entry {
        XFANode node; // a page area, or twice a page set
        bool isOpening = false;
        std::size_t partner = 0; // of a page set: its other entry

        XFAPageAreaImpl* getPageArea() const { return castObject<XFAPageAreaImpl>(node.get()); }
    };
    std::size_t append(XFANodeImpl& node, bool isOpening = false); // gives its place
    void close(std::size_t opening); // with another entry
    std::size_t openingOf(std::size_t place) const
    {
        return entries_[place].isOpening ? place : entries_[place].partner;
    }

    struct Target {
        std::size_t place; // of its page area
        std::size_t contentAreaIndex = 0;
    };
    std::optional<Target> findPageArea(const xqString& target) const;
    std::optional<Target> findContentArea(const xqString& target) const;
    virtual std::size_t getCurrentPlace() const = 0; // of the page area of the last page, if any

    std::vector<Entry> entries_;
    std::size_t contentAreaIndex_ = 0;
    bool isExhausted_ = false;
};
