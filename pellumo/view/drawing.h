#pragma once

#include "pellumo/graphics/draw_list.h"

#include <functional>

namespace pellumo::view {

// What the page view shows: everything drawn, in order, except what was drawn over.
const graphics::DrawList& drawnOn(PageView pageView);

// Adds to what the page view shows.
void record(PageView pageView, graphics::DrawCall call);

// What the page view would show there now, freshly drawn. While drawing is suppressed it has
// nothing that hooks draw.
graphics::DrawList capture(PageView pageView, const DeviceRect& rect);

// What is drawn with a context that belongs to no page view.
graphics::DrawList drawOffScreen(const std::function<void(DrawContext)>& draw);

// Some page view is being drawn.
bool isDrawing();

}
