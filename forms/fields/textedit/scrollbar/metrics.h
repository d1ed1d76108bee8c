#pragma once

#include "pellumo/api/types.h"

#include <vector>

// Where a control lies on a page, as one page view shows it.
//
// Local space is the control turned upright, from its lower left corner. The page that it lies on
// has to be the page view's current one wherever device space is involved; what is relative counts
// from the corner of the visible area.
class CPDTEMetrics {
public:
    // A part beside the control or in it, in local space.
    struct SubRect {
        Fixed x = 0;
        Fixed y = 0;
        Fixed width = 0;
        Fixed height = 0;
        bool exactWidth = false; // the width is one of device pixels
    };
    static constexpr std::size_t scrollBar = 1; // its number

    CPDTEMetrics(PageView pageView, const FixedRect& rect, int rotation);

    void setRect(const FixedRect& rect) { rect_ = rect; } // in page space
    const FixedRect& getRect() const { return rect_; }
    FixedRect getLocalRect() const;
    int getRotation() const { return rotation_; }

    // They are numbered from 1. For any other number nothing changes, and the rectangle is all 0.
    std::size_t addSubRect(const SubRect& part);
    void setSubRect(std::size_t number, const SubRect& part);
    FixedRect getSubRect(std::size_t number, bool local) const;

    FixedMatrix getRotationMatrix() const; // which keeps the control's corner at the origin
    FixedMatrix getLocalToPageMatrix() const;
    DeviceRect pageRectToDevice(const FixedRect& rect, bool relative = false) const;
    FixedRect deviceRectToPage(const DeviceRect& rect) const;
    DeviceRect makePortRelative(const DeviceRect& rect) const;
    DeviceRect getDeviceRect(bool relative = false) const;
    DeviceRect getSubRectDevice(std::size_t number, bool relative = false) const;
    Fixed getScrollBarWidth() const; // in page units; it has the same pixels at any zoom

protected:
    FixedRect localRectToPage(const FixedRect& rect) const;

private:
    bool hasSubRect(std::size_t number) const { return number - 1 < subRects_.size(); }

    PageView pageView_;
    FixedRect rect_;
    int rotation_;
    std::vector<SubRect> subRects_;
};
