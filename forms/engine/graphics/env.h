#pragma once

#include "forms/engine/graphics/driver.h"

#include <optional>
#include <vector>

class xqGfxScroller;

// Where an engine client draws. It knows its driver, collects what must be drawn again, and passes
// on the caret of devices that have one. Without a driver everything raises
// GraphicsError::noDevice.
class xqGfxEnv : public xqObj {
public:
    explicit xqGfxEnv(bool keepsState = false)
        : keepsState_(keepsState)
    {
    }
    ~xqGfxEnv() override;
    xqGfxEnv(const xqGfxEnv&) = delete;
    xqGfxEnv& operator=(const xqGfxEnv&) = delete;

    // Drawings nest: the outermost one prepares the driver and resets it. See xqGfxDrawing. Ending
    // what never began raises GraphicsError::drawingNotBegun.
    virtual xqGfxDriver& beginDraw();
    virtual void endDraw();
    xqGfxDriver& requireDriver();

    // What must be drawn again, as few boxes as possible. The flag of a box is set when that of any
    // part is, or the parts disagree.
    struct InvalidRect {
        xqMeasureRect rect;
        bool flag;
    };
    virtual void invalidateRect(const xqMeasureRect& rect, bool flag);
    void invalidateAll() { invalidateAndUpdate(getDeviceRect()); }
    virtual void invalidateAndUpdate(const xqMeasureRect& rect);
    const std::vector<InvalidRect>& getInvalidRects() const { return invalidRects_; }

    virtual void resetDevice() { requireDriver().releaseAllDeviceObjects(); }
    xqMeasureRect getDeviceRect();
    xqGfxDevInfo getDevInfo();
    void setDevInfoOverride(std::optional<xqGfxDevInfo> info) { devInfoOverride_ = info; }
    // Tells the scrolled content when more of it is in view.
    virtual void updateViewExtent();

    std::int64_t toDeviceHeight(const xqMeasurement& length)
    {
        return requireDriver().toDeviceHeight(length);
    }
    std::int64_t toDeviceWidth(const xqMeasurement& length)
    {
        return requireDriver().toDeviceWidth(length);
    }
    xqMeasurement fromDeviceHeight(std::int64_t length)
    {
        return requireDriver().fromDeviceHeight(length);
    }
    xqMeasurement fromDeviceWidth(std::int64_t length)
    {
        return requireDriver().fromDeviceWidth(length);
    }

    // Only interactive devices have a caret; for others these do nothing.
    bool isCaretCapable();
    void setCaretCapable(bool isCapable) { caretCapable_ = isCapable; }
    virtual void showCaret();
    virtual void hideCaret();
    virtual bool isCaretShown();
    virtual void refreshCaret();
    virtual void setCaret(
        const xqMeasurePoint& position, const xqMeasurement& width, const xqMeasurement& height);
    virtual void setCaretPos(const xqMeasurePoint& position);
    virtual void setCaretSize(const xqMeasurement& width, const xqMeasurement& height);
    virtual xqMeasurePoint getCaretPos() { return requireDriver().getCaretPos(); }
    virtual xqMeasurement getCaretWidth() { return requireDriver().getCaretWidth(); }
    virtual xqMeasurement getCaretHeight() { return requireDriver().getCaretHeight(); }

    xqGfxScroller* horizontalScroller = nullptr; // not owned
    xqGfxScroller* verticalScroller = nullptr;
    xqFontService* fontService = nullptr; // not owned

protected:
    virtual xqGfxDriver* getDriver() = 0;

private:
    friend class xqGfxDriver;

    bool keepsState_;
    std::int32_t drawings_ = 0;
    xqGfxDriver* lastDriver_ = nullptr;
    std::vector<InvalidRect> invalidRects_;
    xqMeasureRect viewRect_;
    std::optional<bool> caretCapable_; // found out when it is needed
    bool isCaretWanted_ = false;
    std::optional<xqGfxDevInfo> devInfoOverride_;
};

// Draws as long as it lives.
class xqGfxDrawing {
public:
    explicit xqGfxDrawing(xqGfxEnv& env)
        : env_(env)
        , driver_(env.beginDraw())
    {
    }
    ~xqGfxDrawing();
    xqGfxDrawing(const xqGfxDrawing&) = delete;
    xqGfxDrawing& operator=(const xqGfxDrawing&) = delete;

    xqGfxDriver& driver() const { return driver_; }
    xqGfxDriver* operator->() const { return &driver_; }

private:
    xqGfxEnv& env_;
    xqGfxDriver& driver_;
};

// Through which what is shown tells that it must be drawn again: in every environment, or in one
// alone (null for every one).
class xqGfxConnect {
public:
    virtual ~xqGfxConnect() = default;
    virtual void invalidate(const xqMeasureRect& rect, bool flag) = 0;
    virtual void invalidateTarget(xqGfxEnv* target, const xqMeasureRect& rect, bool flag) = 0;
    // For one part of what is shown.
    virtual void invalidateIn(const xqGfxContext*, const xqMeasureRect& rect, bool flag)
    {
        invalidate(rect, flag);
    }
    virtual void invalidateTargetIn(
        const xqGfxContext*, xqGfxEnv* target, const xqMeasureRect& rect, bool flag)
    {
        invalidateTarget(target, rect, flag);
    }
    // What is shown was edited. The arguments are between the editor and its view.
    virtual void notifyChanged(bool, std::uint32_t) { }
};
