/*
 * Answers the shaping engine's questions about the style of a character. A style is a pointer to a
 * text run in another guise, and the answers come from that run's attributes, font and flags, with
 * an empty run in place of a null style. `needsBreak` combines several of these answers to decide
 * where text must be split.
 */
#include "forms/engine/shaping/glue/run_control.h"

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/glue/engine_font_access.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "forms/engine/text/display/line/points.h"
#include "forms/engine/text/display/line/run.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"

namespace shaping {

namespace {

constexpr GlyphID objectGlyph = 1;

// No style is a run with nothing.
const xqTextDispRun& runOf(Style style)
{
    static const xqTextDispRun none;
    return style ? *reinterpret_cast<const xqTextDispRun*>(style) : none;
}

PointSize sizeOf(const xqTextDispRun& run)
{
    const xqTextAttr* attr = run.getAttr();
    // In points; 12 when the run has no size of its own.
    const float size = attr && attr->hasSize() ? MeasurementToPoints(attr->getSize()) : 12;
    return {size, size};
}

LanguageCode languageOfLocale(std::string_view locale)
{
    // In the order of their variants, from 2 on.
    constexpr std::string_view arabicLocales[] = {"ar_IQ", "ar_EG", "ar_LY", "ar_DZ", "ar_MA",
        "ar_TN", "ar_OM", "ar_YE", "ar_SY", "ar_JO", "ar_LB", "ar_KW", "ar_AE", "ar_BH", "ar_QA"};
    if (locale.starts_with("he"))
        return 0x100 | languages::hebrew;
    if (!locale.starts_with("ar"))
        return languages::byDefault;
    // The variant goes above the low 8 bits. "ar_EG", second in the list, gets 3 and so 0x300 with
    // the Arabic code; "ar" alone or an unlisted region gets 1. Reordering the list would change
    // the codes.
    const auto known = std::ranges::find(arabicLocales, locale);
    const auto variant = known == std::end(arabicLocales) ? 1 : known - arabicLocales + 2;
    return static_cast<LanguageCode>(variant << 8 | languages::arabic);
}

}

OMRAClientControl& OMRAClientControl::shared()
{
    static OMRAClientControl control;
    return control;
}

bool OMRAClientControl::isSameStyle(Style first, Style second)
{
    const xqTextDispRun &a = runOf(first), &b = runOf(second);
    // Such a run matches nothing, not even itself; `needsBreak` compares the pointers first, so it
    // isn't split inside.
    if (a.standsAlone || b.standsAlone)
        return false;
    if (!a.getAttr() || !b.getAttr())
        return a.getAttr() == b.getAttr();
    // Just font and size; language, digits and tracking are left to `needsBreak`.
    return a.getWrapper() == b.getWrapper() && a.getAttr()->getSize() == b.getAttr()->getSize();
}

bool OMRAClientControl::needsBreak(std::uint32_t stage, Style a, Style b)
{
    // Differences matter up to these stages and no longer. At 0x604 a change of language still
    // breaks, but one of tracking or digits doesn't.
    constexpr std::uint32_t lastWithLanguage = 0x605, lastWithDigits = 0xFF,
                            lastWithTracking = 0x603;
    if (a == b)
        return false;
    return !a || !b || !isSameStyle(a, b)
        || (stage <= lastWithLanguage && getLanguageCode(a) != getLanguageCode(b))
        || (stage <= lastWithDigits && getDigitSet(a) != getDigitSet(b))
        || (stage <= lastWithTracking && getTracking(a) != getTracking(b));
}

SizedFont OMRAClientControl::getStyleFont(Style style)
{
    return {FontIDOf(runOf(style).getWrapper()), sizeOf(runOf(style))};
}

SizedFont OMRAClientControl::getFallbackFont(Style style)
{
    // Taken from the run's writing system, not from its own font; no font without a style.
    return {style ? FontIDOf(runOf(style).getWritingSystem()) : nullptr, sizeOf(runOf(style))};
}

LanguageCode OMRAClientControl::getLanguageCode(Style style)
{
    const xqTextDispRun& run = runOf(style);
    // 0 means not looked up yet. Once a language is stored here, a change of the locale goes
    // unnoticed until this is set back to 0.
    if (run.getShapingData() != 0)
        return static_cast<LanguageCode>(run.getShapingData());
    const LanguageCode language
        = run.getAttr() ? languageOfLocale(run.getAttr()->getLocale()) : languages::byDefault;
    // The default isn't stored, so such a run is looked up again each time.
    if (language != languages::byDefault)
        run.setShapingData(language);
    return language;
}

StyleFeature OMRAClientControl::getFeature(Style, int index)
{
    return {index == 0 ? "rlig"_tag : "liga"_tag, featureOn};
}

float OMRAClientControl::getTracking(Style style)
{
    const xqTextDispRun& run = runOf(style);
    const float size = sizeOf(run).x;
    // The size is a divisor below, so it has to be above zero.
    if (run.isObjectRun() || !run.getAttr() || !run.getAttr()->hasSize() || size <= 0)
        return 0;
    // Relative to the font size: 0.6 points at size 12 give 0.05.
    return GetLengthInPoints(run.getAttr(), xqTextAttr::LetterSpacing) / size;
}

bool OMRAClientControl::allowsKerning(Style style, FontID)
{
    return runOf(style).isKerned && !runOf(style).standsAlone;
}

DigitSet OMRAClientControl::getDigitSet(Style style)
{
    const xqTextDispRun& run = runOf(style);
    // Digit set 2 needs a frame whose display gives mode 2; everything else gets 1.
    return run.getFrame() && run.getFrame()->getDisplay().getDigitsMode(run.getAttr()) == 2 ? 2 : 1;
}

bool OMRAClientControl::allowsLigatures(Style style)
{
    return runOf(style).allowsLigatures;
}

// `glyph` and `width` are written for an object alone; in all other cases the caller's values
// stay.
SpecialKind OMRAClientControl::classifyChar(Style, char32_t character, GlyphID& glyph, float& width)
{
    constexpr CodeRange markers[] = {{0x200E, 0x200F}, {0x202A, 0x202E}, {0xFEFF}};
    switch (character) {
    case '\b':
        return SpecialKind::rightTab;
    case '\t':
        return SpecialKind::tab;
    case 0x18:
        return SpecialKind::replacedByText;
    case ' ':
        return SpecialKind::wordSpace;
    case 0x2001:
        return SpecialKind::flushSpace;
    case 0xFFFC:
        glyph = objectGlyph;
        width = 0;
        return SpecialKind::object;
    default:
        return isInRanges(character, markers) ? SpecialKind::marker : SpecialKind::ordinary;
    }
}

int OMRAClientControl::getReplacementText(Style, int, std::span<char32_t> buffer)
{
    constexpr std::u32string_view text = U"12";
    // A buffer that is too small is left untouched, and the needed length, 2, is returned all the
    // same.
    if (buffer.size() >= text.size())
        std::ranges::copy(text, buffer.begin());
    return static_cast<int>(text.size());
}

float OMRAClientControl::getGlyphWidth(Style style, int)
{
    const xqTextDispWrapper* font = runOf(style).getWrapper();
    // The object's width, whichever glyph is asked about.
    return font ? font->getObjectWidth(objectGlyph) : 0;
}

int OMRAClientControl::queryAttribute(
    Tag domain, Tag key, Style style, void* value, std::size_t size)
{
    if (domain != "CORE"_tag || key != "kern"_tag)
        return 0;
    // A kerned run reports the attribute as unset, one without kerning reports 0.
    const float kerning = runOf(style).isKerned ? unsetAttribute : 0;
    if (value && size >= sizeof kerning)
        std::memcpy(value, &kerning, sizeof kerning);
    // The size in bytes, also when `value` is null or too small and nothing was written; 0 says
    // the attribute isn't known here.
    return sizeof kerning;
}

}
