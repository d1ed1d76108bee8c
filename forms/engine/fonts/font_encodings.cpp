/*
 * Answers which text encodings a font can be driven in, from one table of encodings that is built
 * at the first call and then stays. The table's finders search it from the top and give a pointer
 * into it, or null. FontSupportsEncoding holds a row against what the Tpx font library reports of
 * the font, such as its type, code pages and permissions. Some functions enter WithFontEngine
 * themselves, others leave that to their caller.
 */
#include "forms/engine/fonts/font_encodings.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/fonts/font_errors.h"

#include <algorithm>

using enum FontEncodingId;

namespace {

// The order of the rows matters, as the first match wins: code page -9999 finds shiftJIS before
// jis2004, and 12 finds utf16 before identity. Fields left out at the end are empty.
struct Row {
    FontEncodingId id;
    std::int32_t codePage, scriptCode;
    std::string_view name, converter, codeSetName, cmapName, collection;
    bool notListed = false;
};

constexpr std::int32_t none = ScriptCode::none;
constexpr std::string_view japan = "Adobe-Japan1-6", korea = "Adobe-Korea1-2", cns = "Adobe-CNS1-4",
                           gb = "Adobe-GB1-4";

// clang-format off
constexpr Row rows[] = {
    {macRoman, -10000, 0, "MacRoman", "mac", "iso88591", "macroman"},
    {latin1, 1252, 0, "ISO-8859-1", "windows-1252", "iso88591", "winansi"},
    {latin2, -9994, 29, "ISO-8859-2", "windows-1250", "iso88592", "winlatin2"},
    {cyrillic, -9991, 7, "ISO-8859-5", "windows-1251", "iso88595", "cyrillic"},
    {greek, -9989, 6, "ISO-8859-7", "windows-1253", "iso88597", "greek"},
    {turkish, -9988, none, "ISO-8859-9", "windows-1254", "iso88599", "turkish"},
    {arabic, -9986, 4, "ISO-8859-6", "windows-1256", "iso88596", "arabic"},
    {hebrew, -9987, 5, "ISO-8859-8", "windows-1255", "iso88598", "hebrew"},
    {thai, -9984, 21, "IBM-874", "windows-874", "ibm874", "thai", "", true},
    {vietnamese, -9985, 30, "IBM-1258", "windows-1258", "ibm1258", "vietnamese", "", true},
    {shiftJIS, -9999, 1, "Shift-JIS", "Shift-JIS", "shift-jis", "UniJIS-UTF16-H", japan},
    {secondShiftJIS, -9982, 1, "Shift-JIS", "Shift-JIS", "shift-jis", "UniJIS-UTF16-H", japan},
    {jis2004, -9999, 1, "JIS2004", "UTF16BE", "", "UniJIS-UTF16-H", japan},
    {ksc5601, -9997, 3, "KSC-5601", "KSC5601", "ksc-5601", "UniKS-UTF16-H", korea},
    {big5, -9996, 2, "BIG-5", "BIG5", "big5", "UniCNS-UTF16-H", cns},
    {hkscsBig5, 100000, none, "HKSCS-BIG5", "HKSCSBIG5", "hkscs-big5", "UniCNS-UTF16-H", cns},
    {gbk, -9998, 25, "GBK", "GBK", "gbk", "UniGB-UTF16-H", gb},
    {fontSpecific, 1, none, "fontSpecific", "font-specific", "", "builtin"},
    {utf16, 12, none, "UTF-16", "UTF16BE"},
    {identity, 12, none, "Identity", "UTF16BE", "", "Identity-H"},
};
// clang-format on

struct EncodingTable {
    EncodingTable()
    {
        for (const Row& row : rows) {
            // Made first, so that back() is this row's converter. The row keeps a bare pointer to
            // the heap object, which stays put when the vector grows and lives as long as the
            // table.
            converters.push_back(xqCharConverter::createConverter(row.converter));
            encodings.push_back({row.id, row.codePage, row.scriptCode, xqString::borrow(row.name),
                xqString(row.cmapName), xqString(row.codeSetName), xqString(row.collection),
                converters.back().get(), row.notListed});
        }
    }

    std::vector<std::unique_ptr<xqCharConverter>> converters;
    std::vector<xqFontEncoding> encodings;
};

template <class Test> const xqFontEncoding* findRow(Test test)
{
    const auto table = GetFontEncodingTable();
    const auto row = std::ranges::find_if(table, test);
    return row == table.end() ? nullptr : &*row;
}

using Range = xqEncodingCodeSpace::Range;
constexpr Range oneByte[] = {{1, 0x20, 0xFF}};
constexpr Range ascii[] = {{1, 0x20, 0x7F}};
// Each range is a byte count with its lowest and highest code. The single bytes leave a gap below
// 0xA0, as 0x81 to 0x9F begin two-byte codes.
constexpr Range shiftJISCodes[]
    = {{1, 0x20, 0x7F}, {1, 0xA0, 0xDF}, {2, 0x8140, 0x9FFC}, {2, 0xE040, 0xFCFC}};
constexpr Range mixedCodes[] = {{1, 0x20, 0x7F}, {2, 0x8140, 0xFEFE}};
constexpr Range big5Codes[] = {{1, 0x20, 0x7F}, {2, 0xA140, 0xFEFE}};
constexpr Range twoBytes[] = {{2, 0, 0xFFFF}};
// Not every table row has an entry: for jis2004 or arabic FindEncodingCodeSpace gives null.
constexpr xqEncodingCodeSpace codeSpaces[] = {{latin1, oneByte}, {latin2, oneByte},
    {cyrillic, oneByte}, {greek, oneByte}, {turkish, oneByte}, {fontSpecific, oneByte},
    {shiftJIS, shiftJISCodes}, {ksc5601, mixedCodes}, {big5, big5Codes}, {hkscsBig5, mixedCodes},
    {gbk, mixedCodes}, {utf8, ascii}, {utf16, twoBytes}, {ucs2, twoBytes}};

// Whether it has a cmap, through which it may be driven in Unicode whatever code pages it lists.
bool isSfnt(TpxFontType type)
{
    return type == TpxFontType::trueType
        || (type >= TpxFontType::openTypeTrueType && type <= TpxFontType::openTypeCID);
}

// The order of the tests counts: the rules for Pi fonts, CJK fonts and the four native encodings
// named below come before the code page list, so a listed page can't overrule them.
bool supportsEncoding(TpxFont font, const xqFontEncoding& row, std::uint32_t options)
{
    if (IsPiFont(font))
        return row.id == utf16;
    const TpxRef encoding = NewTpxEncodingForFontEncoding(row);
    if (!encoding)
        return false;
    const TpxPredefinedEncoding predefined = Tpx().encoding.GetWhichPreDefined(encoding);
    const std::int32_t codePage = Tpx().encoding.GetCodePage(encoding);
    const bool isUnicode
        = predefined == TpxPredefinedEncoding::ucs2 || predefined == TpxPredefinedEncoding::utf16;
    const bool hasCmap = isSfnt(Tpx().fontDict.GetFontType(font));

    const FontEncodingId native = GetFontNativeEncodingId(font);
    // For a Korean font the big5 row gets past this test unless onlyNativeCJK is set, while latin1
    // fails either way. Getting past isn't support yet; the code pages decide below.
    if (IsCJKFontEncoding(native) && !isUnicode
        && !(options & onlyNativeCJK ? row.id == native : IsCJKFontEncoding(row.id)))
        return false;
    if (native == arabic || native == hebrew || native == thai || native == vietnamese)
        return row.id == native || row.id == utf16;

    const std::vector<TpxCodePage> pages = GetFontCodePages(font);
    bool isListed = false;
    // An empty list and one with either special number below count alike as naming no pages, and
    // then isListed has no effect.
    bool listsNone = pages.empty();
    for (const TpxCodePage& page : pages) {
        if (page.codePage == codePage)
            isListed = true;
        else if (page.codePage == -999 || page.codePage == 99999)
            listsNone = true;
    }
    // With real code pages, Unicode depends on the permissions that the options ask for; without
    // such options it's granted.
    if (!listsNone)
        return isUnicode
            ? hostFontPermits(font, options & unicodeNeedsPrinting, options & unicodeNeedsEditing)
            : isListed;
    if (isUnicode)
        return hasCmap;
    return row.id == fontSpecific && !(hasCmap && options & noFontSpecificForSfnt);
}

}

std::span<const xqFontEncoding> GetFontEncodingTable()
{
    static const EncodingTable table;
    return table.encodings;
}

const xqFontEncoding* FindFontEncodingById(FontEncodingId id)
{
    return findRow([&](const xqFontEncoding& row) { return row.id == id; });
}

const xqFontEncoding* FindFontEncodingByCodePage(std::int32_t codePage)
{
    return findRow([&](const xqFontEncoding& row) { return row.codePage == codePage; });
}

const xqFontEncoding* FindFontEncodingByScript(std::int32_t scriptCode, TpxFont font)
{
    // The script alone would end at the first Japanese row, so a font, when given, decides between
    // shiftJIS and jis2004.
    if (font && scriptCode == ScriptCode::japanese)
        return GetJapaneseFontEncoding(font);
    return findRow([&](const xqFontEncoding& row) { return row.scriptCode == scriptCode; });
}

const xqFontEncoding* FindFontEncodingByCodeSet(std::string_view codeSetName)
{
    // Rows without one are chosen by no locale.
    return findRow([&](const xqFontEncoding& row) {
        // Without the test for empty, an empty name would match jis2004, the first row with none.
        return !row.codeSetName.isEmpty() && row.codeSetName.compareNoCase(codeSetName) == 0;
    });
}

const xqFontEncoding* GetJapaneseFontEncoding(TpxFont font)
{
    if (!font)
        return nullptr;
    const std::string_view cmap
        = WithFontEngine([&] { return Tpx().fontDict.GetUnicodeCMapNameAsATCComponent(font); });
    return FindFontEncodingById(cmap == "UniJIS2004-UTF16-H" ? jis2004 : shiftJIS);
}

bool IsCJKFontEncoding(FontEncodingId id)
{
    // Relies on the order of the enumerators: whatever stands between jis2004 and gbk counts as
    // CJK.
    return id == shiftJIS || (id >= jis2004 && id <= gbk);
}

TpxRef<TpxEncoding> NewTpxEncodingForFontEncoding(const xqFontEncoding& encoding)
{
    // Code pages 1 to 13 are numbers of predefined encodings: fontSpecific with 1 and utf16 with
    // 12 go the first way, latin1 with 1252 and the negative ones the second.
    return AdoptTpx(encoding.codePage >= 1 && encoding.codePage <= 13
            ? Tpx().encoding.NewFromPreDefEncoding(TpxPredefinedEncoding{encoding.codePage})
            : Tpx().encoding.NewFromCodePage(encoding.codePage));
}

// Doesn't enter WithFontEngine itself; GetFontNativeEncodingId does so around it, and
// supportsEncoding already runs inside.
std::vector<TpxCodePage> GetFontCodePages(TpxFont font)
{
    std::vector<TpxCodePage> pages(Tpx().fontDict.GetNumCodePages(font));
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i] = Tpx().fontDict.GetNthCodePage(font, i);
    return pages;
}

FontEncodingId GetFontNativeEncodingId(TpxFont font)
{
    // The first page, in the font's order, that has support and a script in the table decides; a
    // page with neither flag is passed over.
    for (const TpxCodePage& page : WithFontEngine([&] { return GetFontCodePages(font); }))
        if (page.support & (TpxCodePage::whole | TpxCodePage::partial))
            if (const xqFontEncoding* row = FindFontEncodingByScript(page.script, font))
                return row->id;
    return unknown;
}

bool IsPiFont(TpxFont font)
{
    // A subset font's name starts with six letters and a plus sign, as in "ABCDEF+", so the Pi
    // name may begin at 0 or at 7.
    constexpr std::size_t subsetTagLength = 7;
    const std::size_t at = std::string_view(Tpx().fontDict.GetFontName(font)).find(tpxPiFontName);
    return at == 0 || at == subsetTagLength;
}

bool hostFontPermits(TpxFont font, bool printing, bool editing)
{
    if (!font)
        return false;
    const std::uint32_t given = WithFontEngine([&] { return Tpx().fontDict.GetPermissions(font); });
    // A right that isn't asked for is no obstacle, so with neither asked the answer is true.
    return (!printing || given & tpxMayPrint) && (!editing || given & tpxMayEdit);
}

bool FontSupportsEncoding(TpxFont font, const xqFontEncoding* encoding, std::uint32_t options)
{
    return font && encoding
        && WithFontEngine([&] { return supportsEncoding(font, *encoding, options); });
}

const xqEncodingCodeSpace* FindEncodingCodeSpace(FontEncodingId id)
{
    const auto row = std::ranges::find(codeSpaces, id, &xqEncodingCodeSpace::id);
    return row == std::end(codeSpaces) ? nullptr : row;
}
