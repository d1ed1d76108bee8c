#pragma once

#include "forms/engine/text/layout/scroller.h"
#include "forms/fields/textedit/scrollbar/scroll.h"

#include <optional>

class PeluTextEditCtrl;
class PeluTextHandler;
class PeluTextScrollerWnd;

// Scrolls the text of a handler in the handler's box. Attach it to the environment once that has
// its scroll window, and hand it to PeluTextHandler::createDisplay.
class PeluTextScroller final : public xqTextScroller {
public:
    static constexpr xqClassId classId = 0;

    PeluTextScroller(Axes scrolledAxes, PeluTextHandler& handler);
    xqClassId getClassId() const override { return classId; }

    void updateViewRect(); // after the box has changed

    void onAttach(xqGfxEnv&) override { updateViewRect(); }
    std::int64_t stepHorizontal(std::int64_t position, std::int64_t delta) const override;
    std::int64_t stepVertical(std::int64_t position, std::int64_t delta) const override;
    void redrawArea(xqGfxEnv& env, const xqMeasureRect& rect, bool flag) override;
    xqMeasureRect getScrollArea(xqGfxEnv& env, const xqMeasureRect& view) override;

private:
    PeluTextHandler& handler_;
};

// Brings that line to the top, as far as the text goes.
void ScrollToVerticalPosition(xqGfxScrollingObj& scroller, std::int64_t line, const xqGfxEnv& env);

// The bar beside a multi-line field. It moves the text by whole lines.
class PeluTextScroll final : public CPDTEScrollBar {
public:
    PeluTextScroll(
        const PageViewHolder& holder, const CPDTEMetrics& metrics, PeluTextScrollerWnd& window);

    void setTopOffset(Fixed offset); // the text has been moved

    void draw(DrawContext context) override;
    bool isVisible() const override;
    void lineUp() override;
    void lineDown() override;
    void pageUp() override;
    void pageDown() override;

private:
    float getVisibleRatio() const override;
    void thumbDragged(float fraction) override;
    void setThumbPosition(Fixed offset);
    void scrollTo(Fixed offset, bool toEnd);
    double getRange() const; // by how much the text is longer than the view, if it is
    std::int64_t findLineAt(Fixed offset) const;

    PeluTextScrollerWnd& window_;
    Fixed drawnExtent_ = 0;
    Fixed lastValue_ = 0;
    bool isInSetValue_ = false;
};

// What the engine tells of one direction of scrolling. The vertical one counts lines and has the
// bar. The control has its page view, its field and its handler before it makes one.
class PeluTextScrollerWnd final : public xqGfxScroller {
public:
    PeluTextScrollerWnd(Orientation orientation, PeluTextEditCtrl& control);
    ~PeluTextScrollerWnd() override;

    bool hasBar() const { return bar_ != nullptr; }
    bool isBarShown() const { return isBarShown_; }
    // These do nothing without a bar.
    void updateBarVisibility();
    void layoutBar(); // after the field or the zoom has changed
    void drawBar(DrawContext context);
    void setBarBackground(HostImage picture); // lent; may be null
    DeviceRect getBarRect() const;

    void setExtraHeight(Fixed height) { extraHeight_ = height; } // beyond that of the text box
    Fixed viewExtent() const;
    Fixed contentExtent() const; // so that the last view starts with a whole line
    bool canScrollDown(std::int64_t line) const;
    void scrollToLine(std::int64_t line);

    std::unique_ptr<xqGfxScroller> createFor(xqGfxEnv&, xqGfxScrollingObj&) override
    {
        return nullptr;
    }
    std::int64_t getPosition() const override { return topLine_; }
    bool setPosition(std::int64_t topLine) override;
    std::int64_t getMin() const override { return firstLine_; }
    std::int64_t getMax() const override { return lastLine_; }
    bool setRange(std::int64_t firstLine, std::int64_t lastLine) override;
    void placeBar(const xqMeasurePoint&, const xqMeasurement&, const xqMeasurement&) override { }

private:
    friend class PeluTextScroll;

    void createScrollBar();
    CPDTEMetrics::SubRect placeBeside() const;
    Fixed textHeight() const;
    std::int64_t lastTopLine() const;
    Fixed heightOfLines(std::int64_t first, std::int64_t end) const;
    Fixed heightOfLine(std::int64_t line) const { return heightOfLines(line, line + 1); }

    PeluTextEditCtrl& control_;
    std::int64_t firstLine_ = 0;
    std::int64_t lastLine_ = 0;
    std::int64_t topLine_ = 0;
    Fixed extraHeight_ = 0;
    bool isBarShown_ = false;
    std::unique_ptr<CPDTEMetrics> metrics_;
    std::unique_ptr<PeluTextScroll> bar_;
};
