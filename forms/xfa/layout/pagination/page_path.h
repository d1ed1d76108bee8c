#pragma once

#include "forms/xfa/dom/node/node.h"

#include <vector>

class XFAPageAreaImpl;

// What must be opened, in this order, to reach the next page: page sets, and a page area for each
// page on the way. All are nodes of the template. An empty path means that there is nothing more.
struct XFALayoutPagePath {
    struct Entry {
        XFANode node; // a page set or a page area
        bool isOddPage = false; // the rest is of page areas
        bool isBlank = false;
        // It may take the place of the page before, as the only one or the last one of its page
        // set. The layout tries that, and tells the iterator by resolvePendingPage.
        bool isCandidate = false;
        bool isDroppable = false; // a candidate that is no page of its own

        XFAPageAreaImpl* getPageArea() const; // null for a page set
        bool isPageAreaWithoutContentArea() const;
    };
    std::vector<Entry> entries;

    bool isEmpty() const { return entries.empty(); }
    void append(XFALayoutPagePath other);
    XFAPageAreaImpl* getFirstPageAreaWithContentArea() const; // or null
};
