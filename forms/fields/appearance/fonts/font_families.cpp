/*
 * Translates between a font alias and its family, weight and posture, by searching one list in
 * either direction.
 */
#include "forms/fields/appearance/fonts/font_families.h"

#include "forms/host/tables/atoms.h"

#include <algorithm>
#include <iterator>

namespace {

struct FamilyMember {
    CachedAtom alias;
    CachedAtom family;
    bool bold = false;
    bool italic = false;
};

// Needs a row for each alias in knownFonts: describeFontName passes on every key found there, and
// a missing row would give it a family named Atom::none. Rows without flags are regular.
FamilyMember members[] = {
    {{"Cour"}, {"Courier"}},
    {{"CoOb"}, {"Courier"}, false, true},
    {{"CoBo"}, {"Courier"}, true, false},
    {{"CoBO"}, {"Courier"}, true, true},
    {{"Helv"}, {"Helvetica"}},
    {{"HeOb"}, {"Helvetica"}, false, true},
    {{"HeBo"}, {"Helvetica"}, true, false},
    {{"HeBO"}, {"Helvetica"}, true, true},
    {{"TiRo"}, {"Times"}},
    {{"TiIt"}, {"Times"}, false, true},
    {{"TiBo"}, {"Times"}, true, false},
    {{"TiBI"}, {"Times"}, true, true},
    {{"Symb"}, {"Symbol"}},
    {{"ZaDb"}, {"ZapfDingbats"}},
    {{"KaGo"}, {"Heisei Kaku Go"}},
    {{"KaMi"}, {"Heisei Min"}},
    {{"MHei"}, {"M Hei"}},
    {{"MSun"}, {"M Sung"}},
    {{"STSo"}, {"ST Song"}},
    {{"HySm"}, {"HYS Myeong Jo"}},
    {{"HyGo"}, {"HY Go Thic"}},
};

}

// All three values must match. Times in italic gives TiIt, but Symbol in bold gives Atom::none,
// since its only row is regular.
Atom FontAliasForFamily(Atom family, bool bold, bool italic)
{
    const auto member = std::ranges::find_if(members, [&](FamilyMember& one) {
        return one.family == family && one.bold == bold && one.italic == italic;
    });
    return member == std::end(members) ? Atom::none : Atom{member->alias};
}

// An unknown alias gives the default FontFamily, whose name is Atom::none; FamilyNameForFontAlias
// relies on that.
FontFamily FamilyForFontAlias(Atom alias)
{
    const auto member
        = std::ranges::find_if(members, [&](FamilyMember& one) { return one.alias == alias; });
    if (member == std::end(members))
        return {};
    return {member->family, member->bold, member->italic};
}

Atom FamilyNameForFontAlias(Atom alias)
{
    return FamilyForFontAlias(alias).name;
}
