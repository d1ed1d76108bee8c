#pragma once

#include "forms/engine/base/geometry.h"

class XFALayoutHandler;

// How a laid-out text goes to a handler.
struct XFATextDrawing {
    XFALayoutHandler& handler;
    xqMeasurePoint origin; // of the text's own space
    bool splitsWords = false; // plain lines come word by word; also: the flag
    bool isLimited = false; // only what lies wholly in the frame; also: the value
    xqMeasureRect clip = {}; // all 0 for none
};
