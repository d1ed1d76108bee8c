/*
 * Turns a font name from rich text into family, weight and posture, and answers questions about
 * the font behind it. describeFontName tries the registered key fonts, then the standard families,
 * then the installed fonts; mapTypeface and resolveTypeface build on it. An installed font that is
 * found may also be registered with the service, so a query can change its state.
 */
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/fonts/font_errors.h"
#include "forms/fields/appearance/fonts/document/font_scripts.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/font_aliases.h"
#include "forms/fields/appearance/fonts/font_families.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "pellumo/api/pdf_edit_private.h"
#include "pellumo/api/pelu_support.h"

// What the editors of rich text ask about the names of fonts.

namespace {

using FontNames = std::unordered_map<Atom, Atom>;

// Records the engine's name for a font under the host's name. A name already in the map skips the
// engine, so the first font that yields an engine name decides.
bool OnSystemFont(SysFont font, void* data)
{
    auto& names = *static_cast<FontNames*>(data);
    const Atom name = PDSysFont.getFontName(font);
    try {
        const TpxFont engineFont
            = names.contains(name) ? nullptr : PDFEditPrivate.getSystemFontEngineFont(font);
        if (const char* fontName = engineFont ? Tpx().fontDict.GetFontName(engineFont) : "";
            *fontName)
            names[name] = Core.atomFromString(fontName);
    } catch (const NEF_T_NMT::CNEFError&) { // that font stays unknown
    }
    return true;
}

Atom lookUp(const FontNames& names, Atom name)
{
    const auto found = names.find(name);
    return found == names.end() ? name : found->second;
}

}

bool PeluFontService::mapTypeface(xqString& typeface, bool& bold, bool& italic)
{
    const std::optional<xqFontInfo> font = describeFontName(AtomOfName(typeface));
    if (!font)
        return false;
    typeface = font->getTypeface();
    bold = font->isBold();
    italic = font->isItalic();
    return true;
}

std::optional<xqFontInfo> PeluFontService::describeFontName(Atom name)
{
    // A full name and its key meet at the same entry: "Helvetica-Bold" and "HeBo" both give HeBo.
    // If keyFonts_ lacks it, the answer is Helvetica, bold, not italic.
    const Atom key = MapBaseFontToStdAlias(name);
    const bool isKnownKey = IsStandardFontAlias(key) || IsCJKFontAlias(key);
    name = isKnownKey ? key : lookUp(fontKeyAliases_, name);
    if (const auto registered = keyFonts_.find(name); registered != keyFonts_.end())
        return registered->second;
    if (isKnownKey) {
        const FontFamily family = FamilyForFontAlias(key);
        return xqFontInfo(NameOfAtom(family.name), family.bold, family.italic);
    }
    // The map is filled at the first miss and kept; if it is still empty, the next miss enumerates
    // again. In XFA mode nothing is enumerated here.
    if (!xfaMode_ && systemFontNames_.empty())
        PDSysFont.enumerateFonts(hostCallback<OnSystemFont>(), &systemFontNames_);
    try {
        return registerInstalledFont(NameOfAtom(lookUp(systemFontNames_, name)));
    } catch (const NEF_T_NMT::CNEFError&) {
    } catch (const xqExFull&) {
    }
    return std::nullopt;
}

std::optional<xqFontInfo> PeluFontService::registerInstalledFont(const xqString& fontName)
{
    using enum TpxTechnology;
    TpxRef<TpxFont> font;
    // The first technology that has the font wins, so TrueType goes before Type 1 for the same
    // name.
    for (const TpxTechnology technology : {trueType, type1, cid, atc})
        if (!font)
            font = AdoptTpx(Tpx().fontSet.FindFont(getFontEngine(), fontName.c_str(), technology));
    const xqString family = font ? GetEngineFamilyName(font) : xqString();
    if (family.isEmpty())
        return std::nullopt;
    const std::uint32_t style = Tpx().fontDict.GetStyle(font);
    const xqFontInfo description(family, fontName, style & tpxBold, style & tpxItalic);
    // Without an encoding the font isn't registered, yet its description is still returned.
    if (const xqFontEncoding* encoding = encodingForHostFont(font))
        addHostFont(description, font, encoding->id, EmbedMode::whole, false);
    return description;
}

bool PeluFontService::resolveTypeface(xqString& typeface, bool& bold, bool& italic)
{
    // The key must be taken first, because mapTypeface overwrites the typeface with the family.
    // byKey is true for a full name such as "Helvetica"; "Helv" maps to itself and goes through
    // fontKeyAliases_.
    const Atom name = AtomOfName(typeface);
    const bool byKey = MapBaseFontToStdAlias(name) != name;
    const Atom key = byKey ? MapBaseFontToStdAlias(name) : lookUp(fontKeyAliases_, name);
    const bool found = mapTypeface(typeface, bold, italic);
    if (xfaMode_ || !found)
        return found;
    const xqFontInfo description(typeface, bold, italic);
    const ResourceCacheItem* resource = findResource(fontResources_, getResourceKey(description));
    // The family may lead to a resource with another key than the one asked for. Then an item
    // added for the wanted key supplies the typeface.
    if (resource && resource->key != key)
        if (const xqFontItem* item = addKeyFontItem(description, key, byKey))
            typeface = item->getTypeface();
    return true;
}

std::int32_t PeluFontService::getFontScript(const xqString& typeface, bool bold, bool italic)
{
    // The first code page with any support decides; -1 means no font or no such page.
    if (const TpxRef font = findHostFontByName(xqFontInfo(typeface, bold, italic), false))
        for (const TpxCodePage& page : WithFontEngine([&] { return GetFontCodePages(font); }))
            if (page.support != 0)
                return ScriptForCodePage(page.codePage);
    return -1;
}

PeluFontService::Metrics PeluFontService::getFontMetrics(HostText typeface, bool bold, bool italic)
{
    const xqFontInfo request(xqString(CAS::Text::fromTextHandle(typeface).utf8()), bold, italic);
    const xqFontItem* item = resolveFont(request, nullptr, {});
    return {PeluSupport.floatToFixed(item->getAscent()),
        PeluSupport.floatToFixed(item->getDescent()),
        PeluSupport.floatToFixed(item->getDefaultLineGap()),
        PeluSupport.floatToFixed(item->getLineHeight())};
}

HeldContent<ContentFont> PeluFontService::getSystemFontForInstance(const xqFontInstance& instance)
{
    const xqFontItem* item = instance.getFontInfo();
    // Null for an instance without a font item, for an embedded program, and for a family and
    // style that have a standard alias.
    if (!item || embeddedProgramOf(*item)
        || FontAliasForFamily(AtomOfName(item->getTypeface()), item->isBold(), item->isItalic())
            != Atom::none)
        return nullptr;
    const ContentFont font = PDFEditPrivate.contentFontFromEngineFont(item->getFont());
    PDFEditRead.acquireObject(font);
    return HeldContent<ContentFont>{font};
}
