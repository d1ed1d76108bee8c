#pragma once

#include "forms/xfa/dom/storage/services.h"
#include "forms/xfa/layout/layout.h"

using XFALayoutNodeList = std::vector<XFALayoutNode>;

// A page, or a subform, group, field or draw on it, with what it holds in the order of reading.
struct TraversalRecord {
    XFALayoutNode node;
    std::size_t pageIndex = 0;
    std::vector<TraversalRecord> children;
};

// The order in which people move through a laid-out form: in each container from top to bottom and
// from left to right, and from one column of a page to the next, unless "traverse" elements lead
// elsewhere. However those loop, each field comes once. What a script of theirs fails with is
// thrown.
class XFATraversalService final : public XFAService {
public:
    static constexpr std::int32_t allPages = -1;

    explicit XFATraversalService(const XFALayout& layout)
        : layout_(layout)
    {
    }

    // Appends the fields and, unless `fieldsOnly`, the draws that are more than a line or a frame.
    void computeTraversalOrder(XFALayoutNodeList& order, std::int32_t page, bool fieldsOnly) const;
    // How many links scripts have told so far. Their answers may be others when values have
    // changed.
    static std::size_t getScriptCount();
    // Each container by its own links, and each page by position alone.
    std::vector<TraversalRecord> buildOrderedPageTrees(std::int32_t page) const;

    // Within that order; the first and the last for a null node. Null behind either end.
    static XFANode getNextField(const XFANode& current, const XFALayoutNodeList& order,
        bool includeDraws, std::size_t* index = nullptr);
    static XFANode getPreviousField(const XFANode& current, const XFALayoutNodeList& order,
        bool includeDraws, std::size_t* index = nullptr);

    // The subforms, groups, fields and draws right inside it; areas and the like are no level.
    static XFALayoutNodeList getGeometricChildren(XFALayoutNodeImpl& container);
    static XFALayoutNodeList getOrderedChildren(XFALayoutNodeImpl& container);

private:
    const XFALayout& layout_;
};
