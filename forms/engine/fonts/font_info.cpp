/*
 * Describes a font by names, weight, posture and generic family, either as given by the caller or
 * as read from an open font. From these it derives an interned typeface key, used for comparing,
 * and a style key, used as text. The style key is cached: setTypeface and setStyle empty it, and
 * getStyleKey() builds it again when next asked.
 */
#include "forms/engine/fonts/font_info.h"

#include "forms/engine/fonts/font_errors.h"

xqFontInfo::xqFontInfo(const xqString& typeface, bool bold, bool italic, GenericFamily family)
    : xqFontInfo(typeface, {}, bold, italic, family)
{
}

xqFontInfo::xqFontInfo(const xqString& typeface, const xqString& fontName, bool bold, bool italic,
    GenericFamily family)
    : typeface_(typeface)
    , typefaceKey_(InternTypefaceKey(typeface))
    , fontName_(fontName)
    , bold_(bold)
    , italic_(italic)
    , genericFamily_(family)
{
}

bool xqFontInfo::readFont(TpxFont font)
{
    if (!font)
        return false;
    WithFontEngine([&] {
        const TpxFontDictInterface& fontDict = Tpx().fontDict;
        // An empty answer leaves the field as it was instead of clearing it.
        const auto readText = [&](xqString& field, std::string_view text) {
            if (!text.empty())
                field = xqString(text);
        };
        fontName_ = xqString(std::string_view(fontDict.GetFontName(font)));
        readText(copyright_, fontDict.GetCopyrightString(font));
        readText(trademark_, fontDict.GetTrademarkString(font));
        readText(licenseDescription_, fontDict.GetLicenseDescription(font));
        const xqString family = GetEngineFamilyName(font);
        // A font without any menu, family or full name goes by its PostScript name.
        setTypeface(family.isEmpty() ? fontName_ : family);
        const std::uint32_t style = GetEngineFontStyle(font);
        setStyle(style & tpxBold, style & tpxItalic);
    });
    return true;
}

void xqFontInfo::setTypeface(const xqString& typeface, xqAtom typefaceKey)
{
    // A key that is passed in is taken as it is. It must belong to the typeface, since matches()
    // compares the keys and not the names.
    typefaceKey_ = typefaceKey ? typefaceKey : InternTypefaceKey(typeface);
    typeface_ = typeface;
    styleKey_ = {};
}

void xqFontInfo::setStyle(bool bold, bool italic)
{
    bold_ = bold;
    italic_ = italic;
    styleKey_ = {};
}

const xqString& xqFontInfo::getStyleKey() const
{
    // Emptiness can mark a stale key because a built one is never empty: even without a typeface
    // it reads "_Normal_Normal".
    if (styleKey_.isEmpty())
        styleKey_ = getStyleKey(" ", "_", "_", true);
    return styleKey_;
}

xqString xqFontInfo::getStyleKey(std::string_view spaceReplacement,
    std::string_view weightSeparator, std::string_view postureSeparator, bool spellNormal) const
{
    xqString key = typeface_;
    if (!spaceReplacement.starts_with(' '))
        key.replaceAll(" ", spaceReplacement);
    if (spellNormal || bold_ || italic_)
        key.append(weightSeparator);
    if (bold_ || spellNormal)
        key.append(bold_ ? "Bold" : "Normal");
    // With spellNormal off, the posture separator stands only between two words. A lone "Italic"
    // already follows the weight separator, so italic Arial with ("", "-", "", false) gives
    // "Arial-Italic".
    if (spellNormal || (bold_ && italic_))
        key.append(postureSeparator);
    if (italic_ || spellNormal)
        key.append(italic_ ? "Italic" : "Normal");
    return key;
}

// An unknown family on either side agrees with any other, so matching isn't transitive: serif
// matches unknown and unknown matches sansSerif, but serif doesn't match sansSerif.
bool xqFontInfo::matches(const xqFontInfo* other) const
{
    return other && typefaceKey_ == other->typefaceKey_ && bold_ == other->bold_
        && italic_ == other->italic_
        && (genericFamily_ == other->genericFamily_ || genericFamily_ == GenericFamily::unknown
            || other->genericFamily_ == GenericFamily::unknown);
}

xqAtom InternTypefaceKey(const xqString& typeface)
{
    return InternAtom(xqString(typeface).toLowerRange());
}

std::uint32_t GetEngineFontStyle(TpxFont font)
{
    const std::uint32_t synthetic = Tpx().fontDict.GetSyntheticStyle(font);
    // A synthetic style replaces the font's own style and isn't combined with it.
    return synthetic ? synthetic : Tpx().fontDict.GetStyle(font);
}

xqString GetEngineFamilyName(TpxFont font)
{
    const TpxFontDictInterface& fontDict = Tpx().fontDict;
    std::string_view name;
    // The first name that isn't empty wins; the later pairs are skipped once one is found.
    for (const auto& [platform, script] :
        {std::pair{1, 0}, {1, tpxNone}, {tpxNone, 0}, {tpxNone, tpxNone}})
        if (name.empty())
            name = fontDict.GetPlatformMenuName(font, platform, script);
    if (name.empty())
        name = fontDict.GetFamilyName(font, 1);
    if (name.empty())
        name = fontDict.GetFullName(font, 1);
    return xqString(name);
}
