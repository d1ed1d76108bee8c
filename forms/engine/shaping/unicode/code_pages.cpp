/*
 * Holds the tables that the codec reads for single-byte code pages and for the two cursive ones.
 * The former are found by number. The latter are lists of byte sequences for each form of a
 * letter, put together on first use from a common part and a part of their own. What is returned
 * points into static storage and stays valid.
 */
#include "forms/engine/shaping/unicode/code_pages.h"

#include <vector>

namespace shaping {

namespace {

constexpr struct {
    int codePage;
    char16_t characters[128];
} highTables[] = {
#include "forms/engine/shaping/unicode/high_tables.inc"
};

// One sequence may begin another: 0x47 alone is 0x0627, but 0x47 0x42 is 0x0622. Readers must
// therefore look for the longest match.
constexpr CursiveCodes commonCursiveCodes[] = {
    {0x0020, {"\x20"}},
    {0x0622, {"\x47\x42", "", "", "\x83\x42"}},
    {0x0623, {"\x47\x43", "", "", "\x83\x43"}},
    {0x0624, {"\x68\x44", "", "", "\xC4\x44"}},
    {0x0625, {"\x47\x45", "", "", "\x83\x45"}},
    {0x0626, {"\x82", "\x46", "\x80", "\x81"}},
    {0x0627, {"\x47", "", "", "\x83"}},
    {0x0628, {"\x86", "\x48", "\x84", "\x85"}},
    {0x0633, {"\x53\xA2", "\x53\xA1", "\x9D\xA1", "\x9D\xA2"}},
    {0x0640, {"\x60", "\x60", "\x60", "\x60"}},
    {0x0644, {"\xBA", "\x64", "\xB8", "\xB9"}},
    {0x064B, {"\x6B", "\x6B", "\x6B", "\x6B"}},
    {0xFEFB, {"\xD5"}},
    {0xFFFF, {"\xF5"}},
};
// Some sequences occur twice, as 0x97 for 0x062F and 0xFEAA. decodeCursive keeps the first of
// equal length, so the order of the rows decides.
constexpr CursiveCodes macCursiveCodes[] = {
    {0x005F, {"\x7E"}},
    {0x00A0, {"\xCA"}},
    {0x062F, {"", "", "", "\x97"}},
    {0x0636, {"", "", "\xA0\xA1", "\xA0\xA2"}},
    {0xFEAA, {"\x97"}},
    {0xFEBE, {"\xA0\xA2"}},
    {0xFEC0, {"\xA0\xA1"}},
};
constexpr CursiveCodes windowsCursiveCodes[] = {
    {0x005D, {"\x5B"}},
    {0x005F, {"\x97"}},
    {0x00A0, {"\xA0"}},
    {0x062F, {"", "", "", "\x7E"}},
    {0x0636, {"", "", "\xCA\xA1", "\xCA\xA2"}},
    {0xFEAA, {"\x7E"}},
    {0xFEBE, {"\xCA\xA2"}},
    {0xFEC0, {"\xCA\xA1"}},
};

std::vector<CursiveCodes> withCommonCodes(std::span<const CursiveCodes> own)
{
    std::vector<CursiveCodes> rows(std::begin(commonCursiveCodes), std::end(commonCursiveCodes));
    rows.insert(rows.end(), own.begin(), own.end());
    return rows;
}

}

std::u16string_view GetHighTable(int codePage)
{
    // Two code pages borrow the table of another.
    const int sameAs = codePage == 10200 ? 10006 : codePage == 885981 ? 88598 : codePage;
    for (const auto& table : highTables) {
        if (table.codePage == sameAs)
            return {table.characters, std::size(table.characters)};
    }
    return {};
}

// Any number but the Windows one gets the Mac rows, so callers check the code page first.
std::span<const CursiveCodes> GetCursiveCodes(int codePage)
{
    static const auto mac = withCommonCodes(macCursiveCodes);
    static const auto windows = withCommonCodes(windowsCursiveCodes);
    return codePage == windowsCursiveCodePage ? windows : mac;
}

}
