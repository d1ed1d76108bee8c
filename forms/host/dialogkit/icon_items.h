#pragma once

#include "forms/host/dialogkit/dialog_base.h"

// Shows an icon in a picture item, which may go before or after it.
class CUITIconItem {
public:
    CUITIconItem() = default;
    virtual ~CUITIconItem();
    CUITIconItem(const CUITIconItem&) = delete;
    CUITIconItem& operator=(const CUITIconItem&) = delete;

    // The host shows a still icon by itself; for an animated one it calls `draw` at every redraw.
    void init(DialogItem item, HostImage image, bool animated);
    virtual void draw(DrawContext context);

    HostImage icon = nullptr;

protected:
    DialogItem picture = nullptr; // null once it has gone
    DeviceRect rectangle;

private:
    void detach();

    std::uint32_t drawHandler_ = 0;
    std::uint32_t goingHandler_ = 0;
};

// An item that draws a named image, which it looks for when it first draws.
class CKWTCustomIcon : public BaseKWTItem, public CUITIconItem {
public:
    enum class Source : std::uint32_t { host = 0, bundle = 1 };

    using BaseKWTItem::BaseKWTItem;
    using CUITIconItem::init;

    void draw(DrawContext context) override;

    const char* imageName = nullptr; // null for the usual one of the source
    Source source = Source::host;

private:
    HostImage image_ = nullptr;
};
