#pragma once

#include "forms/host/dialogkit/views/base_view.h"
#include "forms/host/values/text.h"

// A view that the plug-in draws and sizes. Unlike other wrappers it owns its view.
class CAVCustomDrawView : public CAVBaseView {
public:
    CAVCustomDrawView(HostView parent, ItemId id);
    ~CAVCustomDrawView() override { release(); }
    CAVCustomDrawView(const CAVCustomDrawView&) = delete;
    CAVCustomDrawView& operator=(const CAVCustomDrawView&) = delete;

    virtual bool draw(DrawContext context, const DeviceRect& rect) = 0;
    virtual void getPreferredSize(std::int32_t* width, std::int32_t* height) = 0; // may be null
    virtual std::int32_t getWidthForHeight(std::int32_t height) = 0;
    virtual std::int32_t getHeightForWidth(std::int32_t width) = 0;
    // Both get x, y, the modifier keys and the number of clicks. True when the view took the event.
    virtual bool onMouseDown(std::int32_t, std::int32_t, std::int32_t, std::int32_t)
    {
        return false;
    }
    virtual bool onContextClick(std::int32_t, std::int32_t, std::int32_t, std::int32_t)
    {
        return false;
    }
    virtual bool onPointerEnter() { return false; }
    virtual void onFocusIn(std::int32_t /*reason*/) { }
    virtual void onFocusOut() { }
    virtual bool onKeyDown(char16_t /*key*/, std::int32_t /*modifiers*/) { return false; }
    virtual bool onPointerLeave(std::int32_t /*x*/, std::int32_t /*y*/) { return false; }
};

// A text that is wrapped to a width, in colours of its own.
class CFixedWidthStaticTextView : public CAVCustomDrawView {
public:
    using ClickProc = bool (*)(CFixedWidthStaticTextView& view, std::int32_t x, std::int32_t y,
        std::int32_t clickCount, void* clientData);

    static std::unique_ptr<CFixedWidthStaticTextView> create(HostView parent,
        std::int32_t maximumWidth, std::int32_t height, ClickProc clickProc, void* clientData);

    void setText(HostText text) override;

    bool draw(DrawContext context, const DeviceRect& rect) override;
    void getPreferredSize(std::int32_t* width, std::int32_t* height) override;
    std::int32_t getWidthForHeight(std::int32_t) override;
    std::int32_t getHeightForWidth(std::int32_t) override;
    bool onMouseDown(
        std::int32_t x, std::int32_t y, std::int32_t, std::int32_t clickCount) override;

    // Measuring narrows the width to the text's, and never widens it again.
    std::int32_t maximumWidth = 0;
    // Whoever changes these invalidates the view.
    HostColor textColor{1};
    HostColor backgroundColor;
    bool drawBackground = false;

private:
    explicit CFixedWidthStaticTextView(HostView parent);

    DevicePoint measureLine() const;
    void fitWidth(DevicePoint line);
    void fitHeight(DevicePoint line);

    CAS::Text text_;
    std::int32_t height_ = 0;
    ClickProc clickProc_ = nullptr;
    void* clientData_ = nullptr;
    UIFont font_;
};
