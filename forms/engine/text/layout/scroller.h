#pragma once

#include "forms/engine/graphics/scrolling.h"

class xqTextDisplay;
class xqTextPosnBase;

// Scrolls a text: downwards by lines, sideways by thousandths of a point. It serves one display,
// and either may die first.
class xqTextScroller : public xqGfxScrollingObj {
public:
    ~xqTextScroller() override;

    xqTextDisplay* getDisplay() const { return display_; }
    void setDisplay(xqTextDisplay* display); // for its connection to call

    xqMeasurement horizontalDistance(std::int64_t from, std::int64_t to) const override;
    xqMeasurement verticalDistance(std::int64_t from, std::int64_t to) const override;
    bool suppressClip() const override; // when the first frame fits into the view
    void redrawArea(xqGfxEnv& env, const xqMeasureRect& rect, bool flag) override;
    xqMeasureRect getScrollArea(xqGfxEnv&, const xqMeasureRect& view) override { return view; }

    // The rectangle counts only without a display.
    void updateRanges(std::size_t lineCount, const xqMeasureRect& frameRect);
    void scrollToCaret(const xqTextPosnBase& position, xqGfxEnv& env, bool acceptsLineEnd);
    xqMeasurement getHorizontalPosition(std::int64_t step) const;
    xqMeasurement getVerticalPosition(std::int64_t line) const;

    bool isHorizontallyLocked = false; // the caret never scrolls it sideways

private:
    xqTextDisplay* display_ = nullptr;
    xqMeasurePoint lastSize_; // of the text, when the ranges were set
};
