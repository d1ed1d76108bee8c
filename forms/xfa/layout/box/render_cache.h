#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/fonts/font_info.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/xfa/template/properties/color.h"

#include <string_view>

class XFAFontService;

// Empty without a service, and for an encoding that nobody knows; "none" is the font's own.
xqFontInstance CreateXFACachedFont(XFAFontService* fonts, const xqFontInfo& request,
    const xqMeasurement& size, const xqString& encoding);

// A piece of text as a template brings it, ready to be drawn.
struct XFACachedTextRun {
    std::string_view text; // of the record; for glyphs, four hexadecimal digits each
    bool isGlyphs = false;
    xqMeasurePoint position;
    XFARGB colour;
    xqString typeface;
    bool isBold = false;
    bool isItalic = false;
    xqMeasurement size;
    xqString encoding;

    std::vector<std::uint32_t> getGlyphs() const; // empty for a text
    xqFontInfo getFontInfo() const { return xqFontInfo(typeface, isBold, isItalic); }
};

// Takes apart one of the records beside a draw's XML, from its start. What is missing or malformed
// is 0. The record must outlive it, and what it gives.
class XFARenderCacheReader {
public:
    explicit XFARenderCacheReader(const xqString& record)
        : rest_(record.view())
    {
    }
    std::string_view takeWord();
    std::int64_t takeNumber();
    xqMeasurement takeLength() { return {MeasureUnit::inch, takeNumber()}; }
    XFARGB takeColour();
    XFACachedTextRun takeTextRun();

private:
    std::string_view take(std::size_t count);

    std::string_view rest_;
};
