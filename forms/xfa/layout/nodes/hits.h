#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <vector>

// Which laid-out objects of a page are under a point. Parents come before their children.
class XFALayoutHitTest {
public:
    bool includesPageAreaContent = true;
    bool includesBodyContent = true;
    // At first all classes are accepted. Names other than those of the seven that are laid out
    // change nothing.
    void setClassFilter(xqAtom className, bool isAccepted);
    bool matchesClass(xqAtom className) const;

    struct Hit {
        XFALayoutNode node;
        xqMeasurePoint point; // in its own coordinates
    };
    const std::vector<Hit>& hits() const { return hits_; }
    struct Areas {
        bool isInContent = false;
        bool isInCaption = false;
        bool isInBorder = false; // in neither
    };
    static Areas getHitInfo(const Hit& hit);

    // The point is in the coordinates of the node's position. False when it adds none.
    bool collect(XFALayoutNodeImpl& node, const xqMeasurePoint& point);

private:
    std::uint8_t classMask_ = 0xFF;
    std::vector<Hit> hits_;
};
