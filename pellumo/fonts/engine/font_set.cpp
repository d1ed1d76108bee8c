/*
 * Builds, once, the set of fonts on offer and finds fonts in it by name, family, script or
 * installed source. The constructor adds the installed fonts first, then substitutes for the
 * standard fonts still lacking, and the whole families last. That order matters, because the name
 * map keeps the first font it gets for a name. The lookups hand out bare pointers to fonts that
 * the set owns.
 */
#include "pellumo/fonts/engine/font_set.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"

#include <algorithm>

namespace pellumo::fonts {
namespace {

std::string_view fontNameOfScript(std::int32_t script)
{
    switch (script) {
    case 0:
    case 6:
    case 7:
    case 29:
    case 30:
    case tpxNone:
        return "LiberationSans";
    case 1:
        return "NotoSansCJKjp-Regular";
    case 2:
        return "NotoSansCJKtc-Regular";
    case 3:
        return "NotoSansCJKkr-Regular";
    case 25:
        return "NotoSansCJKsc-Regular";
    case 4:
        return "NotoSansArabic-Regular";
    case 5:
        return "NotoSansHebrew-Regular";
    case 9:
        return "NotoSansDevanagari-Regular";
    case 21:
        return "NotoSansThai-Regular";
    default:
        return {};
    }
}

}

FontSet& FontSet::shared()
{
    // Never destroyed, so that the fonts it lent stay good even while the process exits.
    static FontSet& set = *new FontSet;
    return set;
}

FontSet::FontSet()
{
    for (const auto& font : installedFonts())
        add(hold(font.get()), nullptr);
    for (const StandardFont& standard : allStandardFonts()) {
        const InstalledFont* substitute = findInstalledFont(standard.substitute);
        // One that is really installed is better.
        if (substitute && !findByName(standard.name))
            add(substitute->renamed(standard.name, familyOfFontName(standard.name)), &standard);
    }
    // A family of many weights or sizes has a menu name for each, and none may be its own.
    std::unordered_map<std::string, std::vector<EngineFont*>> wholeFamilies;
    for (const auto& font : fonts_)
        wholeFamilies[toASCIILower(font->source().family)].push_back(font.get());
    // merge passes over a key that is already there: a menu name keeps its own members, and a
    // whole family only fills in a name that no menu has.
    byFamily_.merge(wholeFamilies);
}

void FontSet::add(Counted<InstalledFont> source, const StandardFont* standard)
{
    EngineFont* font = fonts_.emplace_back(new EngineFont{std::move(source), standard}).get();
    // The keys are views of text held elsewhere, which must last as long as the map. emplace
    // leaves an earlier font of the same name in place.
    byName_.emplace(atomName(font->source().name), font);
    byName_.emplace(font->name(), font); // ZapfDingbats has two
    byFamily_[toASCIILower(font->source().menuFamily)].push_back(font);
}

EngineFont* FontSet::findByName(std::string_view name)
{
    const auto found = byName_.find(name);
    return found == byName_.end() ? nullptr : found->second;
}

EngineFont* FontSet::findByFamily(std::string_view family, std::int32_t weight, bool italic)
{
    const auto members = byFamily_.find(toASCIILower(family));
    if (members == byFamily_.end())
        return nullptr;
    // Some fonts list more than four styles under one menu name.
    const auto narrowness = [](EngineFont* font) { return std::abs(font->source().stretch - 5); };
    // A weight of 0 asks for none in particular: bold fonts are let in too, and the nearest to 400
    // wins.
    const auto distance = [&](EngineFont* font) {
        return std::abs(font->source().weight - (weight != 0 ? weight : 400));
    };
    // Taken over the whole family before slant and weight are looked at, so an italic that exists
    // only in a narrower width is not found. A family has at least one member, as min needs, since
    // its entry is made by adding a font.
    const int normalWidth = narrowness(std::ranges::min(members->second, {}, narrowness));
    EngineFont* best = nullptr;
    for (EngineFont* font : members->second)
        if (narrowness(font) == normalWidth && font->source().italic == italic
            && (weight == 0 || font->source().isMenuBold == (weight >= 700))
            && (!best || distance(font) < distance(best)))
            best = font;
    return best;
}

EngineFont* FontSet::findForScript(std::int32_t script)
{
    EngineFont* font = findByName(fontNameOfScript(script));
    // Other scripts that share LiberationSans, such as 6, get null without it.
    return !font && (script == 0 || script == tpxNone) ? findByName("Helvetica") : font;
}

EngineFont* FontSet::findInstalled(const InstalledFont& font)
{
    EngineFont* found = findByName(atomName(font.name));
    // Two sources may share a name while the map leads to one of them, so the address decides.
    return found && &found->source() == &font ? found : nullptr;
}

}
