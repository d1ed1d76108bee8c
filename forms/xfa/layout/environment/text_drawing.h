#pragma once

#include "forms/engine/base/geometry.h"

class XFALayoutHandler;

// How a laid-out text goes to a handler.
struct XFATextDrawing {
    XFALayoutHandler& handler;
    xqMeasurePoint origin; // of the text's own space
    bool isLimited = false; // only what lies wholly inside the largest size that the text may have
    // What lies wholly outside is left out. All 0 for that size.
    xqMeasureRect clip = {};
};
