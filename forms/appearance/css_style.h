#pragma once

#include "forms/fields/text_attributes.h"
#include "forms/host/text.h"
#include "forms/util/cagg.h"

#include <span>

// A text style as CSS, in which rich text has it, and the fonts of the form's default resources
// that can show it.

// The attributes of one span of a rich text.
struct CRichTextStyle {
    explicit CRichTextStyle(CAgg attributes);

    CAgg attributes;
    ColorSpec defaultColor; // black
};

class CSSFontData {
public:
    explicit CSSFontData(CosObj defaultResources);
    CSSFontData(const CSSFontData& other);
    ~CSSFontData();

    void assignFromFont(CosObj font); // a font of the resources
    void assignFromStyle(const CRichTextStyle& style);
    // The font that ResolveCSSFonts found.
    Atom getResourceName() const;
};

enum class CSSAlignment : std::uint32_t { left = 0, right = 1, center = 2 };

class CSSStyleData : public CSSFontData {
public:
    explicit CSSStyleData(CosObj defaultResources);

    void assignFromStyle(const CRichTextStyle& style);
    // A negative size is none: toCSSText is told one.
    void setTextStyle(CSSAlignment alignment, bool underline, bool lineThrough, Fixed size,
        const ColorSpec& color);
    CAS::Text toCSSText(Fixed size) const; // a negative size is the style's own
    CSSAlignment getAlignment() const;
    Fixed getSize() const;
    const ColorSpec& getColor() const;
};

// Finds a font of the resources for each, and adds it there when it is missing.
void ResolveCSSFonts(CosObj defaultResources, std::span<CSSFontData*> fonts);
