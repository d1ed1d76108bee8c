/*
 * Fills the table through which callers list, find and describe the installed fonts. What they
 * hold as a SysFont is an InstalledFont, which the entries cast back to read its name, attributes
 * and ordering.
 */
#include "pellumo/fonts/sys_font_table.h"

#include "pellumo/api/pd_sys_font.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/tables.h"
#include "pellumo/fonts/content_fonts.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/installed_fonts.h"

// The builder included below is made from these two macros, so they have to come before it.
#define PELU_TABLE_TYPE PDSysFontTable
#define PELU_ENTRIES "pellumo/api/entries/PDSysFont.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::fonts {
namespace {

void enumerateFonts(bool (*visit)(SysFont font, void* data), void* data)
{
    // A visitor that returns false ends the listing.
    for (const auto& font : installedFonts())
        if (!visit(font.get(), data))
            return;
}

SysFont findFontByAttrs(const SysFontAttrs* wanted, std::uint32_t)
{
    const char* name = atomName(wanted->name);
    InstalledFont* font = name ? findInstalledFont(name) : nullptr;
    // An attribute record of zeros asks for no type either.
    const bool anyType = wanted->type == Atom::none || wanted->type == Atom{};
    // A font of the wanted name but of another type counts as not found, and so does a name atom
    // without a string.
    return font && (anyType || wanted->type == font->attributes().type) ? font : nullptr;
}

SysFont findFontForContentFont(ContentFont font, std::uint32_t)
{
    return findInstalledFont(baseFontName(getFontCosObj(font)));
}

PlatformFontInfo* getPlatformFontInfo(SysFont font)
{
    // The caller owns this record until it passes it to releasePlatformFontInfo, which deletes it.
    return new PlatformFontInfo{scriptOfOrdering(static_cast<InstalledFont*>(font)->ordering)};
}

}

void installSysFontTable()
{
    TableBuilder<PDSysFontTable> table{0xA0000};
    table.set(PDSysFont.enumerateFonts, enumerateFonts);
    table.set(PDSysFont.findFontByAttrs, findFontByAttrs);
    table.set(PDSysFont.findFontForContentFont, findFontForContentFont);
    table.set(PDSysFont.getFontAttrs,
        [](SysFont font) { return static_cast<InstalledFont*>(font)->attributes(); });
    table.set(PDSysFont.getFontName,
        [](SysFont font) { return static_cast<InstalledFont*>(font)->name; });
    table.set(PDSysFont.getPlatformFontInfo, getPlatformFontInfo);
    table.set(PDSysFont.releasePlatformFontInfo, [](PlatformFontInfo* info) { delete info; });
}

}
