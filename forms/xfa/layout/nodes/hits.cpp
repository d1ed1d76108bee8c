/*
 * Walks a tree of laid-out nodes from the top down, moves the point into the coordinates of each
 * child, and appends the nodes that contain it. The presence of the form node, the class mask and
 * the two content flags decide what is added. Hits of several calls add up.
 */
#include "forms/xfa/layout/nodes/hits.h"

#include "forms/xfa/layout/nodes/hidden_object_peer.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::uint8_t allClasses = 0xFF;
constexpr std::array<std::string_view, 7> classNames{
    "subform", "field", "draw", "area", "contentArea", "exclGroup", "pageArea"};

std::uint8_t bitOf(xqAtom className)
{
    // "draw" is at place 2 and gives 4. An unknown name gives 0, so the filter stays as it is.
    const auto place = std::ranges::find(classNames, className.view()) - classNames.begin();
    return place < std::ssize(classNames) ? static_cast<std::uint8_t>(1 << place) : 0;
}

}

void XFALayoutHitTest::setClassFilter(xqAtom className, bool isAccepted)
{
    const std::uint8_t bit = bitOf(className);
    classMask_ = static_cast<std::uint8_t>(isAccepted ? classMask_ | bit : classMask_ & ~bit);
}

bool XFALayoutHitTest::matchesClass(xqAtom className) const
{
    // With the full mask unlisted classes pass too. Once "field" is off, the mask is 0xFD and they
    // fail.
    return classMask_ == allClasses || (classMask_ & bitOf(className));
}

auto XFALayoutHitTest::getHitInfo(const Hit& hit) -> Areas
{
    Areas areas{.isInContent = hit.node->getContentExtent().containsPoint(hit.point),
        .isInCaption = hit.node->getCaptionExtent().containsPoint(hit.point)};
    areas.isInBorder = !areas.isInContent && !areas.isInCaption;
    return areas;
}

bool XFALayoutHitTest::collect(XFALayoutNodeImpl& node, const xqMeasurePoint& point)
{
    XFANodeImpl& formNode = *node.getFormNode();
    // This drops the whole subtree, unlike the filters below, which skip just the node.
    if (!formNode.getModel() || !TakesUpXFARoom(formNode))
        return false;
    const std::size_t before = hits_.size();
    const bool isWanted = node.isPageAreaContent() ? includesPageAreaContent : includesBodyContent;
    if (isWanted && matchesClass(formNode.getClassName())
        && node.getNominalExtent().containsPoint(point))
        hits_.push_back({&node, point});

    const bool isInset
        = formNode.getTag() == XFATag::subform || formNode.getTag() == XFATag::exclGroup;
    // A point at 50 with content from 10 and a child at 5 becomes 35 in the child.
    const xqMeasurePoint inside = isInset ? point - node.getContentExtent().getTopLeft() : point;
    for (XFALayoutNodeImpl* child : node.children())
        collect(*child, inside - child->getPosition());
    return hits_.size() > before;
}
