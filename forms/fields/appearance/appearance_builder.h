#pragma once

#include "forms/fields/appearance/widget_appearance.h"

#include <cstddef>

// How other plug-ins want a text to look. They fill as much of the record as its size says; what
// they leave out is zero.
struct UnicodeTextParams {
    std::uint64_t size = sizeof(UnicodeTextParams);
    HostText fontName = nullptr; // lent
    float fontSize = 0; // 0: as large as fits
    std::int8_t horizontalAlign = 0; // as in TextEditAttrs, up to justifyAll
    std::int8_t verticalAlign = 0;
    std::uint16_t reserved = 0;
    ColorSpec color;
    std::uint16_t flags = 0; // bit 0: right to left
    std::uint16_t reserved2 = 0;
    std::uint32_t nativeZeroDigit = 0; // 0 and "0": digits stay as they are
    std::uint32_t reserved3 = 0;
};
static_assert(sizeof(UnicodeTextParams) == 56 && offsetof(UnicodeTextParams, fontSize) == 16
    && offsetof(UnicodeTextParams, color) == 24 && offsetof(UnicodeTextParams, flags) == 44
    && offsetof(UnicodeTextParams, nativeZeroDigit) == 48);

// Draws appearances for other plug-ins. Unlike widgets, their text is drawn in the font of a
// default appearance. Without a document fonts are only measured, and found when the appearance is
// finished.
class AppearanceBuilder {
public:
    AppearanceBuilder(const FixedRect& rect, int rotation, CosDoc document = nullptr)
        : appearance_(&rect, rotation, document)
    {
    }

    CosDoc getDocument() const { return appearance_.getDocument(); }
    CosObj finish(CosDoc document);

    void drawBorder(const BorderStyle& border, const ColorSpec& borderColor,
        const ColorSpec& background, bool pressed);

    // All that follows is clipped to the box less the border.
    void beginClip(Fixed borderInset);
    void endClip() { appearance_.restoreState(); }

    // Attributes that no default appearance can have draw nothing. Host errors end the drawing and
    // go no further.
    void drawTextLine(Fixed borderInset, TextAttributes attributes, const FormString& text);
    // An automatic size is taken from the limits; 0 is the usual limit.
    void drawTextLines(Fixed borderInset, TextAttributes attributes, const FormString& text,
        Fixed minSize, Fixed maxSize);
    // The icon fills its part in proportion.
    void drawIconAndCaption(Fixed borderInset, std::uint32_t place, CosObj icon,
        const TextAttributes& attributes, const FormString& caption);

    // Laid out by the text services. Host errors reach the caller.
    void drawUnicodeText(bool multiline, Fixed borderInset, const UnicodeTextParams& params,
        HostText text, Fixed minSize, Fixed maxSize, bool createFonts);

private:
    class Fonts;

    Fixed fitCaptionFontSize(const Fonts& fonts, const TextAttributes& attributes, FixedPoint room,
        const FormString& text);
    void selectFont(const TextAttributes& attributes, CosObj font);

    WidgetAppearanceContext appearance_;
};
