/*
 * Declares the palette's tile, which shows one variation at a fixed height and a width that its
 * owner can even out. The owner sets the handlers and, where needed, a common width before the
 * first draw, since the offscreen made then keeps its size.
 */
#pragma once

#include "forms/fields/appearance/fonts/variations/variation_fonts.h"
#include "forms/host/dialogkit/views/custom_draw_view.h"

#include <functional>

// One variation in the palette. Its label is its code points, as in "U+845B U+E0100".
class CVariationWidgetView final : public CAVCustomDrawView {
public:
    static constexpr std::int32_t glyphSize = 60, frameWidth = 4;

    CVariationWidgetView(HostView parent, CVariation variation);
    ~CVariationWidgetView() override;

    std::int32_t getMeasuredWidth() const { return measuredWidth_; }
    void setMeasuredWidth(std::int32_t width) { measuredWidth_ = width; } // before it is drawn
    void setSelected(bool selected);

    bool draw(DrawContext context, const DeviceRect& rect) override;
    void getPreferredSize(std::int32_t* width, std::int32_t* height) override;
    // The height argument is ignored: the size follows from the glyph area plus the frame, so 60 +
    // 4 = 64 at the least glyph width the palette sets.
    std::int32_t getWidthForHeight(std::int32_t) override { return measuredWidth_ + frameWidth; }
    std::int32_t getHeightForWidth(std::int32_t) override { return glyphSize + frameWidth; }
    bool onMouseDown(std::int32_t, std::int32_t, std::int32_t, std::int32_t) override;
    bool onContextClick(std::int32_t x, std::int32_t y, std::int32_t, std::int32_t) override;
    bool onKeyDown(char16_t key, std::int32_t modifiers) override;
    bool onPointerEnter() override;
    bool onPointerLeave(std::int32_t, std::int32_t) override { return onPointerEnter(); }

    const CVariation variation;
    // They may destroy the tile.
    std::function<void()> clickHandler;
    std::function<void(DevicePoint onScreen)> contextClickHandler;

private:
    void drawGlyph(DrawContext context) const;

    // Empty when no glyph was found; the tile then takes glyphSize as its width and draws just its
    // frame.
    std::optional<CVariationGlyph> glyph_;
    std::int32_t measuredWidth_;
    bool selected_ = false;
    // Null until the first draw; the destructor disposes of it.
    Offscreen offscreen_ = nullptr;
};
