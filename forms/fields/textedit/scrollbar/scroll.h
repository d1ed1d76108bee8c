#pragma once

#include "forms/fields/textedit/scrollbar/metrics.h"
#include "forms/fields/textedit/scrollbar/offscreen_port.h"
#include "forms/util/values/color_spec.h"

#include <array>
#include <optional>

struct PageViewHolder {
    PageView pageView;
    std::int32_t page;
    CosDoc document; // in which pictures are made: a scratch document
};

// A part of a scroll bar, which keeps its picture.
class CPDTESubControl {
public:
    // A press may be followed until the button is released.
    enum class Press { begun, held, released };

    virtual ~CPDTESubControl() = default;

    virtual DeviceRect getBounds() const = 0;
    virtual bool isVisible() const { return true; } // else it takes no clicks either
    virtual bool tracksMouse() const { return false; } // else it hears of `begun` alone
    virtual void track(DevicePoint point, Press press) = 0;

    const OffscreenPort& getPicture();
    void releasePicture() { picture_ = {}; }

protected:
    virtual OffscreenPort makePicture() const = 0;

private:
    OffscreenPort picture_;
};

// A scroll bar that the plug-in draws on a page view itself, in the place that its metrics have for
// it: two arrows and a thumb on a track, turned with its field. It is translucent until it is used,
// and fades in while the pointer is over it. Up is towards the start of what it moves.
class CPDTEScrollBar {
public:
    // The metrics must outlive it.
    CPDTEScrollBar(const PageViewHolder& holder, const CPDTEMetrics& metrics);
    virtual ~CPDTEScrollBar();
    CPDTEScrollBar(const CPDTEScrollBar&) = delete;
    CPDTEScrollBar& operator=(const CPDTEScrollBar&) = delete;

    // While registered it gets the clicks and moves of its page view before anybody else.
    void setRegistered(bool on);
    void setPageNumber(std::int32_t page) { holder_.page = page; }
    const PageViewHolder& getHolder() const { return holder_; }
    // These answer whether the point is the bar's. A click is followed until the release.
    bool adjustCursor(DevicePoint point);
    bool click(DevicePoint point);
    bool contextClick(DevicePoint point) const { return contains(point); }

    // What lies under it while it is translucent. The picture is lent, and may be null; a
    // transparent colour changes nothing.
    void setBackgroundPicture(HostImage picture);
    void setFillColor(const ColorSpec& color);
    // The colour of the outlines; black in place of white and of no colour.
    void setDarkColor(const ColorSpec& dark);
    void releaseCaches(bool all); // all of them when a size or a colour has changed
    virtual void draw(DrawContext context);

    DeviceRect getBounds() const;
    float getThumbFraction() const { return thumbFraction_; }
    void setThumbFraction(float fraction);

    virtual bool isVisible() const = 0;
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

    static constexpr Fixed minOpacity = fixedOne / 2;
    static constexpr Fixed maxOpacity = fixedOne;

    // Sizes and places: offsets count along the bar from its start.
    int getRotation() const; // on the screen: with 0 the start is at the top, with 90 at the left
    bool isUpright() const { return getRotation() % 180 == 0; }
    bool contains(DevicePoint point) const;
    std::int32_t getLength() const;
    std::int32_t getThickness() const;
    std::int32_t getArrowLength() const;
    DeviceRect getArrowSize() const;
    std::int32_t getThumbLength() const;
    std::int32_t getThumbRange() const;
    std::int32_t getThumbOffset() const;
    DeviceRect getSpan(std::int32_t offset, std::int32_t length) const;
    std::int32_t getOffsetOf(DevicePoint point) const;

    void startFade();
    void stopFade();
    void turnFade();
    static void fadeOnIdle(void* bar);
    void fadeStep(DrawContext context);

    void drawOnPage();
    void drawWithOpacity(DrawContext context);
    void drawBackground(DrawContext context) const;
    void drawParts(DrawContext context);

    PageViewHolder holder_;
    const CPDTEMetrics& metrics_;
    std::vector<std::unique_ptr<CPDTESubControl>> parts_; // from the topmost
    float thumbFraction_ = 0;
    bool isRegistered_ = false;

    HostImage backgroundPicture_ = nullptr;
    std::optional<ColorSpec> fill_;
    ColorSpec dark_{ColorSpec::rgb};
    OffscreenPort composite_;
    std::array<std::int32_t, 4> drawnSizes_{}; // that the pictures were made for
    Fixed opacity_ = minOpacity;
    std::optional<std::uint32_t> fadeTick_; // of the last step
    bool isFading_ = false;
    bool isFadingIn_ = false;
};
