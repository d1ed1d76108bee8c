#pragma once

#include "forms/fields/textedit/scrollbar/control.h"

#include <array>

// A scroll bar: two arrows and a thumb on a track, turned with its field. It fades in while the
// pointer is over it. Up is towards the start of what it moves.
class CPDTEScrollBar : public CPDTEControl {
public:
    CPDTEScrollBar(const PageViewHolder& holder, CPDTEMetrics& metrics);
    ~CPDTEScrollBar() override;

    // The colour of the outlines; black in place of white and of no colour.
    void setDarkColor(const ColorSpec& dark);
    float getThumbFraction() const { return thumbFraction_; }
    void setThumbFraction(float fraction);
    void stopFade();

    int getRotation() const; // on the screen: with 0 the start is at the top, with 90 at the left
    std::int32_t getArrowLength() const;
    DeviceRect getArrowSize() const;
    std::int32_t getThumbLength() const;

    void draw(DrawContext context) override;
    bool adjustCursor(DevicePoint point) override;
    bool click(DevicePoint point, unsigned flags) override;
    bool contextClick(DevicePoint point) override;

    virtual void lineUp() = 0;
    virtual void lineDown() = 0;
    virtual void pageUp() = 0;
    virtual void pageDown() = 0;

protected:
    virtual float getVisibleRatio() const = 0; // of all there is
    // The fraction may lie outside of the track. The thumb moves once it is set.
    virtual void thumbDragged(float fraction) = 0;
    virtual void thumbReleased() { }

private:
    class ArrowControl;
    class ThumbControl;
    class BackgroundControl;

    bool isUpright() const { return getRotation() % 180 == 0; }
    bool contains(DevicePoint point) const;
    std::int32_t getLength() const;
    std::int32_t getThickness() const;
    std::int32_t getThumbRange() const;
    std::int32_t getThumbOffset() const;
    DeviceRect getSpan(std::int32_t offset, std::int32_t length) const;
    std::int32_t getOffsetOf(DevicePoint point) const;

    void startFade();
    void turnFade();
    static void fadeOnIdle(void* bar);
    void fadeStep(DrawContext context);
    void drawOnPage();

    ColorSpec dark_{ColorSpec::rgb};
    float thumbFraction_ = 0;
    std::array<std::int32_t, 4> drawnSizes_{}; // that the pictures were made for
    std::optional<std::uint32_t> fadeTick_; // of the last step
    bool isFading_ = false;
    bool isFadingIn_ = false;
};

// The bar of something that is scrolled by any distance.
class CPDTEScroll : public CPDTEScrollBar {
public:
    using CPDTEScrollBar::CPDTEScrollBar;

    void setThumbPosition(Fixed offset);

    // From 0 to what the content has more than the view.
    virtual void scrollTo(Fixed offset, bool atEnd) = 0;
    virtual Fixed getContentExtent() const = 0;
    virtual Fixed getViewExtent() const = 0;

private:
    float getVisibleRatio() const override;
    void thumbDragged(float fraction) override;
};
