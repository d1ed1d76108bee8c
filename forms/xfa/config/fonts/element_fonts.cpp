/*
 * Turns a `font` element into a font instance and, if the caller wants it, the look of its text.
 * createNodeFontInstance calls resolveFontNode, which builds a request from typeface, weight and
 * posture and picks an encoding by locale. The typeface that couldn't be had is passed on from
 * there to appearanceOf, which reads the rest from the element. The encoding of the last locale is
 * kept in the service and reused.
 */
#include "forms/xfa/config/fonts/xfa_font_service.h"

#include "forms/engine/base/trace_log.h"
#include "forms/xfa/dom/node/node.h"

#include <cstdio>

// The fonts that a template's `font` elements ask for.

namespace {

// Times a scope. Whether tracing is on is asked once, so that a start is matched by a stop even if
// tracing is switched in between.
class FontTimer {
public:
    FontTimer()
    {
        if (isOn_)
            StartTimingCounter(TimingCounter::nodeFonts);
    }
    FontTimer(const FontTimer&) = delete;
    ~FontTimer()
    {
        if (isOn_)
            StopTimingCounter(TimingCounter::nodeFonts);
    }

private:
    const bool isOn_ = IsTraceEnabled();
};

using Decoration = XFAFontAppearance::Decoration;

// 0 for no line.
template <class Lines> std::uint32_t linesOf(XFANodeImpl& font, XFATag tag)
{
    // Each kind of line has its own enum, hence the template. What is neither none nor single
    // counts as twofold.
    const Lines lines = font.getEnum<Lines>(tag);
    return lines == Lines::none
        ? 0U
        : std::uint32_t{lines == Lines::single ? Decoration::single : Decoration::twofold};
}

template <class Period> std::uint32_t periodOf(XFANodeImpl& font, XFATag tag)
{
    // The period is joined to the count by the caller: a single line under all text is 0x10 | 2 =
    // 0x12, under words alone 0x10 | 3 = 0x13.
    return font.getEnum<Period>(tag) == Period::all ? Decoration::all : Decoration::word;
}

xqGfxColour colourOf(XFANodeImpl& font)
{
    XFANodeImpl* fill = font.peekElementOrDefault(XFATag::fill);
    XFANodeImpl* colour = fill ? fill->peekElementOrDefault(XFATag::color) : nullptr;
    // Parts that are missing or can't be read stay 0: "255,128" gives 255, 128, 0, and no colour
    // at all gives black. The limit of nine digits keeps each number within an int.
    int red = 0, green = 0, blue = 0;
    if (colour)
        std::sscanf(colour->getText(XFATag::value).c_str(), "%9d,%9d,%9d", &red, &green, &blue);
    return {red, green, blue, 255};
}

XFAFontAppearance appearanceOf(XFANodeImpl& font, const xqString& missingTypeface)
{
    // A line through the text has no period of its own to read, so it always runs through all of
    // it: a single one is 0x12.
    const std::uint32_t through = linesOf<XFALineThrough>(font, XFATag::lineThrough);
    return {.colour = colourOf(font),
        .underline = linesOf<XFAUnderline>(font, XFATag::underline)
            | periodOf<XFAUnderlinePeriod>(font, XFATag::underlinePeriod),
        .overline = linesOf<XFAOverline>(font, XFATag::overline)
            | periodOf<XFAOverlinePeriod>(font, XFATag::overlinePeriod),
        .lineThrough = through ? through | Decoration::all : std::uint32_t{Decoration::none},
        .baselineShift = font.getMeasurement(XFATag::baselineShift),
        .typeface = missingTypeface,
        .letterSpacing = font.getText(XFATag::letterSpacing),
        .horizontalScale = font.getText(XFATag::fontHorizontalScale),
        .verticalScale = font.getText(XFATag::fontVerticalScale),
        .kerning = font.getEnum<XFAKerningMode>(XFATag::kerningMode) == XFAKerningMode::pair};
}

}

const xqFontEncoding* XFAFontService::lookUpLocaleEncoding(const xqString& locale)
{
    // Runs of text mostly share a locale, so one entry is enough; names that differ just in case
    // count as the same.
    if (locale.compareNoCase(localeCacheName_) != 0) {
        const xqLocaleId id(locale);
        // A name that is no locale gets the encoding of the default locale and is cached under its
        // own name, so it isn't looked up each time.
        localeCacheEncoding_ = findLocaleEncoding(id ? id : xqLocaleId(GetDefaultLocaleName()));
        localeCacheName_ = locale;
    }
    return localeCacheEncoding_;
}

xqString XFAFontService::getLocaleEncodingName(const xqString& locale)
{
    // An empty name asks for the encoding of the locale that was looked up last, so the answer
    // depends on earlier calls.
    const xqFontEncoding* encoding
        = locale.isEmpty() ? localeCacheEncoding_ : lookUpLocaleEncoding(locale);
    return encoding ? encoding->name : xqString();
}

xqFontItem& XFAFontService::resolveFontNode(
    XFANodeImpl& font, xqString& missingTypeface, const xqString* locale)
{
    const xqFontInfo request(font.getText(XFATag::typeface),
        font.getEnum<XFAWeight>(XFATag::weight) == XFAWeight::bold,
        font.getEnum<XFAPosture>(XFATag::posture) == XFAPosture::italic);
    // A locale that is passed in wins over the node's own, even when it is empty; an empty one
    // means that no encoding is asked for.
    const xqString name = locale ? *locale : font.resolveLocaleName();
    xqFontItem& item
        = *resolveFont(request, name.isEmpty() ? nullptr : lookUpLocaleEncoding(name), name);
    // Written only when another font stands in and the map doesn't suppress that. It isn't reset
    // otherwise, so the caller has to pass an empty string.
    if (!request.matches(&item) && !mapSuppressesSubstitution(request))
        missingTypeface = request.getTypeface();
    return item;
}

xqFontInstance XFAFontService::createNodeFontInstance(
    XFANodeImpl& font, XFAFontAppearance* appearance, const xqString* locale)
{
    const FontTimer timer;
    xqString missingTypeface;
    // Has to run before appearanceOf, which takes the missing typeface that is found here.
    xqFontItem& item = resolveFontNode(font, missingTypeface, locale);
    if (appearance)
        *appearance = appearanceOf(font, missingTypeface);
    return new xqFontInstanceImpl(item, font.getMeasurement(XFATag::size));
}
