/*
 * Picks one typeface from a comma-separated list by trying its names in turn, with generic names
 * replaced by real families first.
 */
#include "forms/fields/textedit/text/typefaces.h"

#include "forms/engine/fonts/font_service.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/font_families.h"

namespace {

// The generic families are the standard fonts of forms.
xqString withoutGenericName(const xqString& family)
{
    return family == "sans-serif" ? "Helvetica"_xq
        : family == "serif"       ? "Times"_xq
        : family == "monospace"   ? "Courier"_xq
                                  : family;
}

}

xqString ChooseTypeface(const xqString& families, xqFontService* service)
{
    std::optional<xqString> first;
    std::size_t position = 0;
    while (std::optional<xqString> name = families.nextToken(","_xq, position)) {
        const xqString family = withoutGenericName(name->trimBlank());
        // An alias counts as a font without asking the service. With no service, the first name is
        // taken unchecked.
        if (!service || FontAliasForFamily(AtomOfName(family), false, false) != Atom::none
            || service->isFontAvailable(xqFontInfo(family, false, false)))
            return family;
        first = first.value_or(family);
    }
    // A list that yields no name at all comes back as it was given.
    return first.value_or(families);
}
