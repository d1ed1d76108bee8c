/*
 * Supplies the names a locale has for its time zones and the marks for the halves of its day. Zone
 * names come from constant tables; a group ties one table to the locales that share it, and a
 * lookup hands out a view of that table without copying it. The marks come from the locale itself
 * and are cut down to one character when a single letter asks for them.
 */
#include "forms/engine/locale/time_names.h"

#include "forms/engine/base/digits.h"

#include <algorithm>
#include <string>

namespace {

// In the rows with false, TimeReader::readNamedZone passes over the last name. So "MST" is found
// through the row of -420 with true, not through the one of "PNT".
constexpr ZoneNames american[] = {
    {-600, true, "HAST", "HADT"},
    {-600, false, "HAST", "HAST"},
    {-540, true, "AKST", "AKDT"},
    {-480, true, "PST", "PDT"},
    {-420, true, "MST", "MDT"},
    {-420, false, "PNT", "MST"},
    {-360, true, "CST", "CDT"},
    {-300, true, "EST", "EDT"},
    {-300, false, "IET", "EST"},
    {-240, true, "AST", "ADT"},
    {-210, true, "NST", "NDT"},
};
constexpr ZoneNames canadian[] = {
    {-480, true, "PST", "PDT"},
    {-420, true, "MST", "MDT"},
    {-360, true, "CST", "CDT"},
    {-300, true, "EST", "EDT"},
    {-240, true, "AST", "ADT"},
    {-210, true, "NST", "NDT"},
};
constexpr ZoneNames frenchCanadian[] = {
    {-480, true, "HNP", "HAP"},
    {-420, true, "HNR", "HAR"},
    {-360, true, "HNC", "HAC"},
    {-300, true, "HNE", "HAE"},
    {-240, true, "HNA", "HAA"},
    {-210, true, "HNT", "HAT"},
};
constexpr ZoneNames mexican[] = {
    {-480, true, "PST", "PDT"},
    {-420, true, "MST", "MDT"},
    {-420, false, "MST", "MST"},
    {-360, true, "CST", "CDT"},
};
constexpr ZoneNames australian[] = {
    {420, false, "CXT", "CXT"},
    {480, false, "AWST", "AWST"},
    {570, true, "ACST", "ACDT"},
    {570, false, "ACST", "ACST"},
    {600, true, "AEST", "AEDT"},
    {600, false, "AEST", "AEST"},
    {690, false, "NFT", "NFT"},
};
constexpr ZoneNames easternEuropean[] = {{120, true, "EET", "EEST"}};
constexpr ZoneNames centralEuropean[] = {{60, true, "CET", "CEST"}};
// Both rows have the same offset, so a time reads the same with either set of names.
constexpr ZoneNames german[] = {{60, true, "CET", "CEST"}, {60, true, "MEZ", "MESZ"}};
constexpr ZoneNames portuguese[] = {{0, true, "WET", "WEST"}};
constexpr ZoneNames british[] = {{0, true, "", "BST"}};
constexpr ZoneNames irish[] = {{0, true, "", "IST"}};
constexpr ZoneNames singaporean[] = {{480, false, "SST", ""}};
constexpr ZoneNames bolivian[] = {{-240, false, "AST", "AST"}};
constexpr ZoneNames japanese[] = {{540, false, "JST", "JST"}};
constexpr ZoneNames korean[] = {{540, false, "KST", "KST"}};

struct Group {
    std::string_view locales; // each between two spaces
    std::span<const ZoneNames> zones;
};
// The first group that contains a locale wins, so a locale belongs in one group only.
constexpr Group groups[] = {
    {" en_US es_US ", american},
    {" en_CA ", canadian},
    {" fr_CA ", frenchCanadian},
    {" es_MX ", mexican},
    {" es_BO ", bolivian},
    {" en_AU ", australian},
    {" be_BY bg_BG el_GR et_EE fi_FI lt_LT lv_LV ro_MD ro_RO ru_MD ru_UA sv_FI tr_TR uk_UA ",
        easternEuropean},
    {" bs_BA ca_ES cs_CZ da_DK de_BE de_LI en_BE es_ES eu_ES fr_BE fr_CH fr_FR fr_LU hr_HR hu_HU "
     "it_CH it_IT mk_MK nb_NO nl_BE nl_NL nn_NO no_NO no_NO_NY pl_PL sh sh_BA sh_CS sh_HR sk_SK "
     "sl_SI sq_AL sr_CS sv_SE ",
        centralEuropean},
    {" de_AT de_CH de_DE de_LU ", german},
    {" pt_PT ", portuguese},
    {" en_GB ", british},
    {" en_IE ", irish},
    {" en_SG ", singaporean},
    {" ja_JP ", japanese},
    {" ko_KR ", korean},
};

}

std::span<const ZoneNames> GetZoneNames(std::string_view locale)
{
    // The spaces at both ends allow whole names only: "sh" finds its own entry and not the start
    // of "sh_BA", and "no_NO" isn't mistaken for "no_NO_NY". An empty locale gives two spaces in a
    // row, which none of the lists contains.
    const std::string name = " " + std::string(locale) + " ";
    const auto group = std::ranges::find_if(
        groups, [&](const Group& candidate) { return candidate.locales.find(name) != name.npos; });
    return group == std::end(groups) ? std::span<const ZoneNames>() : group->zones;
}

std::optional<std::array<xqString, 2>> GetMeridiemNames(
    const xqLocaleFallbackList& locale, std::size_t count)
{
    const std::array names{locale.getMeridiemName(0), locale.getMeridiemName(1)};
    if (count == 1)
        return names;
    if (count != 2)
        return std::nullopt;
    const auto firstCharacter
        = [](const xqString& name) { return name.substring(0, AdvanceCodePoints(name, 0, 1)); };
    // "AM" and "PM" shorten to "A" and "P". If both gave the same character, a reader couldn't
    // tell the halves apart, so the full names are kept then.
    const std::array initials{firstCharacter(names[0]), firstCharacter(names[1])};
    return initials[0] == initials[1] ? names : initials; // as in Japanese and Korean
}
