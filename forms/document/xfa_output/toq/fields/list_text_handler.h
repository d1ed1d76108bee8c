#pragma once

#include "forms/document/xfa_output/base/content/layout_handlers.h"

// The items of a list: those that are selected have a colour of their own.
class PAListSelectTextHandler final : public PAFieldTextHandler {
public:
    using PAFieldTextHandler::PAFieldTextHandler;

    std::vector<xqMeasureRect> selectionRects; // on the page
    xqGfxColour selectedTextColour;

    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance& look) override
    {
        PAFieldTextHandler::drawText(position, text, font, lookAt(position, look));
    }
    void drawChars(const xqMeasurePoint& position, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance& look) override
    {
        PAFieldTextHandler::drawChars(position, glyphs, font, lookAt(position, look));
    }

private:
    XFAFontAppearance lookAt(const xqMeasurePoint& position, XFAFontAppearance look) const
    {
        for (const xqMeasureRect& rect : selectionRects)
            if (position.y > rect.y0() && position.y < rect.y1())
                look.colour = selectedTextColour;
        return look;
    }
};
