#pragma once

#include "forms/engine/base/geometry.h"

#include <optional>
#include <string>
#include <vector>

class xqGfxDriver;
class xqGfxEnv;
class xqTextDispLine;
class xqTextHighlight;

// What holds for a whole drawing.
struct xqTextRenderContext {
    xqGfxEnv& env;
    // Either may be null. The first wins where both cover a character.
    const xqTextHighlight* firstHighlight = nullptr;
    const xqTextHighlight* secondHighlight = nullptr;
    // 2: the driver gets plain lines word by word.
    std::uint32_t whiteSpaceMode = 0;
};

// Where lines are drawn, and which part of them.
struct xqTextDrawRequest {
    explicit xqTextDrawRequest(const xqTextRenderContext& context)
        : context(context)
    {
    }

    void setClip(const xqMeasureRect& rect);
    void setSelection(const xqMeasureRect* rect);
    // Takes both from the display's space to that of a frame's lines.
    void rotate(const xqMeasurePoint& origin, bool rotated);
    void setLineMetrics(const xqTextDispLine& line);

    xqTextRenderContext context;
    xqGfxDriver* driver = nullptr;
    // Glyphs that lie wholly outside are left out.
    xqMeasureRect clip;
    float clipX0 = 0;
    float clipX1 = 0;
    // With one, only glyphs that lie wholly inside are drawn.
    std::optional<xqMeasureRect> selection;
    float selectionX0 = 0;
    float selectionX1 = 0;
    // The measures of the line that is being drawn.
    xqMeasurement baseline;
    xqMeasurement middle;
    // For the text of a leader, which the driver doesn't hear of: all of it stands for this
    // character of the text that the driver knows.
    std::optional<std::size_t> leaderTextIndex;
};

// The request has a driver. False when its selection left out something visible.
bool DrawLine(const xqTextDispLine& line, xqTextDrawRequest& request);

// Appends the rectangles that the highlight covers on the line; false when there are none.
bool CollectLineSelectionRects(const xqTextDispLine& line, const xqTextHighlight& highlight,
    const xqMeasurement& frameOffset, std::vector<xqMeasureRect>& rects);
