/*
 * Sets up the service and keeps its registry of known fonts, filed by typeface and again by font
 * name. The constructor fills the registry, registerFont adds to it, and applyRegisteredFont
 * completes requests from it.
 */
#include "forms/engine/fonts/font_service.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/fonts/known_fonts.h"

#include <algorithm>

xqFontService::xqFontService(TpxFontSet fontEngine)
{
    if (!fontEngine && HasFontEngine())
        fontEngine = Tpx().fontSet.GetDefaultFontSet();
    fontEngine_ = TpxRef<TpxFontSet>::share(fontEngine);
    // Called by its full name, because an override in a derived class isn't reached from a
    // constructor.
    for (const xqFontInfo& font : GetKnownFonts())
        xqFontService::registerFont(font);
    resetScriptTypefaces();
}

xqFontService::~xqFontService() = default;

const xqCharConverter& xqFontService::getUTF16Converter() const
{
    return GetUTF16BEConverter();
}

const xqCharConverter& xqFontService::getUTF32Converter() const
{
    return GetUTF32BEConverter();
}

bool xqFontService::registerFont(const xqFontInfo& font)
{
    if (isRegisteredByName(font))
        return false;
    std::vector<xqFontInfo>& fonts = registeredFonts_[font.getTypefaceKey()];
    // The first font of a typeface stays in front, where findSubstitute reads the family; later
    // ones go right behind it, so A, B, C are kept as A, C, B. Inserting can move the fonts, which
    // ends the life of pointers from findRegisteredFont.
    fonts.insert(fonts.begin() + (fonts.empty() ? 0 : 1), font);
    registeredFontNames_.try_emplace(font.getFontName(), font);
    return true;
}

const xqFontInfo* xqFontService::findRegisteredFont(const xqFontInfo& request) const
{
    const auto fonts = registeredFonts_.find(request.getTypefaceKey());
    if (fonts == registeredFonts_.end())
        return nullptr;
    const auto font = std::ranges::find_if(
        fonts->second, [&](const xqFontInfo& known) { return known.matches(&request); });
    return font == fonts->second.end() ? nullptr : &*font;
}

bool xqFontService::isRegisteredByName(const xqFontInfo& font) const
{
    const xqFontInfo* known = findRegisteredFont(font);
    return known && !known->getFontName().isEmpty();
}

const xqFontInfo* xqFontService::findRegisteredFontByName(const xqString& fontName) const
{
    const auto font = registeredFontNames_.find(fontName);
    return font == registeredFontNames_.end() ? nullptr : &font->second;
}

void xqFontService::applyRegisteredFont(xqFontInfo& request) const
{
    // A request that matches no registered font keeps its own name and family.
    if (const xqFontInfo* known = findRegisteredFont(request)) {
        request.setFontName(known->getFontName());
        request.setGenericFamily(known->getGenericFamily());
    }
}
