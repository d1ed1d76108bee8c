#pragma once

#include "pellumo/api/graphics_manager.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/graphics/surface.h"
#include "pellumo/ui/image.h"

#include <memory>
#include <optional>
#include <vector>

// What stands behind the handles ViewDoc and PageView. A handle that plug-ins kept too long is safe
// to pass in: the find functions below answer null for it.

struct PageFrame {
    DeviceRect rect; // in the device units of the whole document
    FixedRect crop;
    std::int32_t rotation = 0;
};

struct PageViewRecord {
    ViewDoc document = nullptr;

    std::vector<PageFrame> frames; // one a page; empty until they are asked for
    double zoom = 1;
    DeviceRect aperture{0, 0, 800, 600};
    std::int32_t page = 0;
    PDPage lentPage = nullptr;

    PDAnnot focus = nullptr;
    PDAnnot left = nullptr; // lost the focus to one that then refused it; Tab goes on from there
    const FocusRecord* focusRequest = nullptr; // while it is being given
    // Where the focus was whose annotation has been removed: behind that one, or at the start of
    // the page. Tab goes on from there.
    PDAnnot beforeFocus = nullptr;
    std::int32_t pageOfFocus = -1; // -1 when it wasn't lost so
    PDAnnot underPointer = nullptr;

    std::optional<DeviceRect> invalid;
    bool drawing = false;
    bool suppressed = false;
    int changes = 0; // brackets of changes that are open
    HostColor color;
    pellumo::graphics::Surface surface;
    DeviceRect clip = pellumo::graphics::everywhere; // what is being drawn anew
    std::vector<std::unique_ptr<HostImageRecord>> ports;
};

namespace pellumo::view {
struct UndoList;
}

struct ViewDocRecord {
    PDDoc document = nullptr;
    std::vector<std::unique_ptr<PageViewRecord>> pageViews;

    Atom selectionType = Atom::none;
    void* selection = nullptr;
    bool selectionHasKey = false; // the selection is handling a key now

    std::shared_ptr<pellumo::view::UndoList> undoList; // null until it is first asked for

    bool savesItself = false; // now and then, in a viewer that does that
    bool closing = false;
};

namespace pellumo::view {

// Null for a document or a page view that is no more.
ViewDocRecord* find(ViewDoc document);
PageViewRecord* find(PageView pageView);
PageViewRecord* findOwner(HostImage port);

// Where the pages lie. Zoom and changes of the document move them.
const std::vector<PageFrame>& frames(PageViewRecord& pageView);
std::int32_t pageAt(PageViewRecord& pageView, std::int32_t x, std::int32_t y); // -1 beside them

// From page space to the device, whose 0,0 is the left top corner of the page.
TOQMatrix pageToPort(const PageFrame& frame, double zoom);

// Of a rectangle of the current page that is drawn as the whole one.
graphics::EdgeOffsets edgeOffsets(
    PageViewRecord& pageView, const FixedRect& rect, const DeviceRect& whole);

// Lays the pages out anew when they are next asked for, and gives back the lent one.
void forgetPages(PageViewRecord& pageView);

// Tells everybody who may still hold the page view that it goes.
void announceEnd(PageView pageView);

void announceChange(PageViewRecord& pageView, std::int32_t changes); // bits of PageViewChange

}
