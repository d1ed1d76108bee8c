#pragma once

#include "pellumo/api/graphics_manager.h"
#include "pellumo/graphics/surface.h"

#include <functional>

namespace pellumo::view {

// What the page view shows: everything drawn, in order, except what was drawn over.
const graphics::DrawList& drawnOn(PageView pageView);

// A part of the page view as a PNG file, a pixel for each device unit.
std::string pictureOf(PageView pageView, const DeviceRect& rect);

// Adds to what the page view shows.
void record(PageView pageView, graphics::DrawCall call);

// What the page view would show there now, freshly drawn. While drawing is suppressed it has
// nothing that hooks draw.
graphics::Surface capture(PageView pageView, const DeviceRect& rect);

// Lent as long as the context lives; null when there is nothing to draw on.
TOQPort graphicsPortOf(DrawContext context);

// What is drawn with a context that belongs to no page view.
graphics::DrawList drawOffScreen(const std::function<void(DrawContext)>& draw);

// Some page view is being drawn.
bool isDrawing();

}
