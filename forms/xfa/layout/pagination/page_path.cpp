/*
 * Answers questions about the entries of a path, telling page areas from page sets by a cast that
 * gives null for the latter.
 */
#include "forms/xfa/layout/pagination/page_path.h"

#include "forms/xfa/template/containers/page_area.h"

#include <algorithm>
#include <iterator>

XFAPageAreaImpl* XFALayoutPagePath::Entry::getPageArea() const
{
    return castObject<XFAPageAreaImpl>(node.get());
}

bool XFALayoutPagePath::Entry::isPageAreaWithoutContentArea() const
{
    XFAPageAreaImpl* const pageArea = getPageArea();
    return pageArea && pageArea->getContentAreaCount() == 0;
}

void XFALayoutPagePath::append(XFALayoutPagePath other)
{
    std::ranges::move(other.entries, std::back_inserter(entries));
}

XFAPageAreaImpl* XFALayoutPagePath::getFirstPageAreaWithContentArea() const
{
    // Of [S] E A, where E has no content area, this gives A.
    for (const Entry& entry : entries)
        if (XFAPageAreaImpl* pageArea = entry.getPageArea();
            pageArea && pageArea->getContentAreaCount() > 0)
            return pageArea;
    return nullptr;
}
