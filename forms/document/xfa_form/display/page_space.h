#pragma once

#include "forms/engine/base/geometry.h"
#include "pellumo/api/graphics_manager.h"

class XFAFormLayout;
class XFALayoutNodeImpl;

// The coordinates of a page of the document, on which a page of the form lies.
struct XFAPageSpace {
    explicit XFAPageSpace(PDPage page);

    FixedPoint toPage(const xqMeasurePoint& point) const;
    xqMeasurePoint fromPage(const FixedPoint& point) const;
    xqMeasureRect fromPage(const FixedRect& rect) const;
    // For the form, where this one is for the page.
    TOQMatrix toPort(const TOQMatrix& ofPage) const;

    double left = 0, top = 0; // of the form's page
    double unit = 1; // in points
};

// Where a node is on the screen, or its widget alone; empty when its page isn't in the document
// yet.
DeviceRect GetXFANodeDeviceRect(PageView pageView, PDDoc document, XFAFormLayout& layout,
    XFALayoutNodeImpl& node, bool isWidget);
