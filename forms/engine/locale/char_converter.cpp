/*
 * Finds the code page that a name means and converts bytes from one character set into another. A
 * name is normalized, looked up among the aliases or else read as a number, and the constructor
 * then settles on the number and name of a table row. Text in UTF-16 or of fonts goes through
 * UCS-4 strings, other text through ICU converters that a shared cache hands out. toUCS4 and
 * fromUCS4 in turn use convert, with UTF-32LE as the other side, for the sets they don't treat
 * themselves.
 */
#include "forms/engine/locale/char_converter.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/converter_cache.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iterator>

namespace {

struct Alias {
    std::string_view name;
    CodePage codePage;
};

// By the names that normalizeEncodingName gives, in their order.
constexpr Alias aliases[] = {
    {"2022JP", 50220},
    {"2022JP2", 50222},
    {"2022KR", 50225},
    {"ARABIC", 1089},
    {"BIG5", 1373},
    {"BIGFIVE", 1373},
    {"CYRILLIC", 915},
    {"FONTSPECIFIC", 101},
    {"GB18030", 1392},
    {"GB2312", 1383},
    {"GBK", 1386},
    {"GREEK", 813},
    {"HEBREW", 916},
    {"HKSCSBIG5", 2566},
    {"KOREAN", 1363},
    {"KSC5601", 1363},
    {"LATIN1", 819},
    {"LATIN2", 912},
    {"LATIN3", 913},
    {"LATIN4", 914},
    {"LATIN5", 920},
    {"LATINARABIC", 1089},
    {"LATINCYRILLIC", 915},
    {"LATINGREEK", 813},
    {"LATINHEBREW", 916},
    {"MAC", 10000},
    {"PCK", 943},
    {"SHIFTJIS", 943},
    {"SJIS", 943},
    {"USASCII", 367},
    {"UTF16", 65002},
    {"UTF16BE", 65003},
    {"UTF16LE", 65004},
    {"UTF32", 65005},
    {"UTF32BE", 65006},
    {"UTF32LE", 65007},
    {"UTF7", 65000},
    {"UTF8", 65001},
};
// codePageFromName searches by halves and would miss names that stand out of order. Digits come
// before letters.
static_assert(std::ranges::is_sorted(aliases, {}, &Alias::name));

// The constructor reads the code page back from the converter's name, so that name must lead to
// the number of its own row: "IBM-943" is stripped to 943, and "ISO-8859-1" to 88591, which is why
// that row has such a number.
struct CodePageNames {
    CodePage codePage;
    std::string_view converter; // as ICU knows it
    std::string_view charset; // empty: the converter's name
};

// Several code pages are one character set. Those of Windows stand here by their IBM numbers, which
// have the euro sign.
constexpr CodePageNames codePages[] = {
    {101, "FONT-SPECIFIC", "font-specific"},
    {367, "IBM-367", ""},
    {813, "IBM-813", "greek"},
    {819, "IBM-819", "latin1"},
    {850, "IBM-850", "IBM-850"},
    {874, "IBM-874", "windows-874"},
    {912, "IBM-912", "latin2"},
    {913, "IBM-913", "latin3"},
    {914, "IBM-914", "latin4"},
    {915, "IBM-915", "cyrillic"},
    {916, "IBM-916", "hebrew"},
    {920, "IBM-920", "latin5"},
    {943, "IBM-943", "Shift_JIS"},
    {1089, "IBM-1089", "arabic"},
    {1124, "IBM-1124", "cyrillic ukraine"},
    {1363, "IBM-1363", "KSC_5601"},
    {1373, "IBM-1373", "Big5"},
    {1383, "IBM-1383", "GB2312"},
    {1386, "IBM-1386", "GBK"},
    {1392, "IBM-1392", "GB18030"},
    {2566, "HKSCS-BIG5", ""},
    {5346, "IBM-5346", "windows-1250"},
    {5347, "IBM-5347", "windows-1251"},
    {5348, "IBM-5348", "windows-1252"},
    {5349, "IBM-5349", "windows-1253"},
    {5350, "IBM-5350", "windows-1254"},
    {5352, "IBM-5352", "windows-1256"},
    {5353, "IBM-5353", "windows-1257"},
    {5354, "IBM-5354", "windows-1258"},
    {9447, "IBM-9447", "windows-1255"},
    {10000, "MAC", "mac"},
    {50220, "ISO-2022-JP", ""},
    {50222, "ISO-2022-JP-2", ""},
    {50225, "ISO-2022-KR", ""},
    {65000, "UTF-7", ""},
    {65001, "UTF-8", ""},
    {65002, "UTF-16", ""},
    {65003, "UTF-16BE", ""},
    {65004, "UTF-16LE", ""},
    {65005, "UTF-32", ""},
    {65006, "UTF-32BE", ""},
    {65007, "UTF-32LE", ""},
    {88591, "ISO-8859-1", ""},
    {88592, "ISO-8859-2", ""},
    {88593, "ISO-8859-3", ""},
    {88594, "ISO-8859-4", ""},
    {88595, "ISO-8859-5", ""},
    {88596, "ISO-8859-6", ""},
    {88597, "ISO-8859-7", ""},
    {88598, "ISO-8859-8", ""},
    {88599, "ISO-8859-9", ""},
    {885913, "ISO-8859-13", ""},
    {885915, "ISO-8859-15", ""},
};
static_assert(std::ranges::is_sorted(codePages, {}, &CodePageNames::codePage));

// Brings numbers that mean the same character set to the one that has a row in codePages.
CodePage mainCodePage(CodePage codePage)
{
    switch (codePage) {
    case 932:
        return 943;
    case 936:
        return 1386;
    case 949:
        return 1363;
    case 950:
        return 1373;
    case 1255:
    case 5351:
        return 9447;
    default:
        // Setting this bit adds 4096, as it is clear in all of these numbers: 1252 becomes 5348.
        // 1255 would become 5351, which has no row, so both are caught above.
        return codePage >= 1250 && codePage <= 1258 ? codePage | 0x1000 : codePage;
    }
}

// Null when the table has no row for the number; lower_bound alone would give the next higher row.
const CodePageNames* findCodePage(CodePage codePage)
{
    codePage = mainCodePage(codePage);
    const auto* found = std::ranges::lower_bound(codePages, codePage, {}, &CodePageNames::codePage);
    return found != std::end(codePages) && found->codePage == codePage ? found : nullptr;
}

// Old numbers, from before code pages were used.
CodePage codePageFromNumber(CodePage number)
{
    switch (number) {
    case 2:
        return 850;
    case 5:
        return 1252;
    case 10:
        return 943;
    case 20:
        return 1363;
    case 30:
    case 37:
        return 1373;
    case 35:
        return 1386;
    case 36:
        return 1383;
    case 60:
    case 61:
    case 63:
    case 64:
    case 65:
    case 67:
        // 60 becomes 1250 and 67 becomes 1257. These have no rows themselves, but mainCodePage
        // takes them further. 62 and 66 stay as they are and name no character set.
        return 1190 + number;
    default:
        return number;
    }
}

// "windows-1252" and "cp1252" become "1252".
std::string normalizeEncodingName(std::string_view name)
{
    std::string normalized;
    for (const char c : name) {
        // Blanks and ASCII punctuation are dropped. Bytes above 0x7F are kept, so that a name with
        // such letters doesn't turn into an alias by losing them.
        const auto byte = static_cast<unsigned char>(c);
        const bool isAlphanumeric = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z');
        if (c >= 'a' && c <= 'z')
            normalized += static_cast<char>(c - 0x20);
        else if (isAlphanumeric || byte > 0x7F)
            normalized += c;
    }
    // These go at the start only, as "HKSCSBIG5" has a "CS" inside that its alias needs. They go
    // before the parts below: "csISOLatin1" becomes "ISOLATIN1" and then "LATIN1".
    for (const std::string_view prefix : {"CP", "CS"})
        if (normalized.starts_with(prefix))
            normalized.erase(0, prefix.size());
    for (const std::string_view part : {"ISO", "IBM", "WINDOWS"})
        if (const std::size_t found = normalized.find(part); found != std::string::npos)
            normalized.erase(found, part.size());
    return normalized;
}

// The pointer may lead into the converter's own name, so it is valid only as long as the converter
// is.
const char* icuName(const xqCharConverter& converter)
{
    // Of these, ICU has variants that differ in the backslash and the currency signs.
    if (converter.getEncodingName() == "IBM-943")
        return "IBM-943_P15A-2003";
    if (converter.getEncodingName() == "IBM-1363")
        return "IBM-1363_P11B-1998";
    return converter.getEncodingName().c_str();
}

bool hasUTF32Mark(std::string_view bytes)
{
    using namespace std::literals;
    // The suffix keeps the zero bytes. Without it the second mark would be an empty string, with
    // which every text starts.
    return bytes.starts_with("\xFF\xFE\0\0"sv) || bytes.starts_with("\0\0\xFE\xFF"sv);
}

// Pass whether the text to read begins with a mark, and false for a converter that writes. The
// result may be null.
UConverter* openConverter(const xqCharConverter& converter, bool hasMark)
{
    // ICU's "UTF-32" writes a mark, and reads text without one as big-endian.
    constexpr CodePage anyUTF32 = 65005, littleEndianUTF32 = 65007;
    // The cache finds converters by number, so this one goes under the number of UTF-32LE and
    // isn't mixed up with the one opened as "UTF-32".
    if (converter.getCodePage() == anyUTF32 && !hasMark)
        return GetVklCache().getConverter("UTF-32LE", littleEndianUTF32);
    return GetVklCache().getConverter(icuName(converter), converter.getCodePage());
}

}

// The detour through the table makes all spellings of a set equal: "cp1252" gives 1252, whose row
// is "IBM-5348", which gives 5348. It also turns numbers without a row, such as 62, into 0. name_
// must be declared before codePage_, which is made from it.
xqCharConverter::xqCharConverter(std::string_view name)
    : name_(codePageName(codePageFromName(name)))
    , codePage_(codePageFromName(name_))
{
}

std::unique_ptr<xqCharConverter> xqCharConverter::createConverter(std::string_view name)
{
    auto converter = std::make_unique<xqCharConverter>(name);
    return converter->getCodePage() ? std::move(converter) : nullptr;
}

CodePage xqCharConverter::codePageFromName(std::string_view name)
{
    // A longer name is neither normalized nor looked up, and can only count by a number at its
    // beginning.
    constexpr std::size_t longestName = 29;
    std::string normalized(name);
    if (name.size() <= longestName) {
        normalized = normalizeEncodingName(name);
        const auto* found
            = std::ranges::lower_bound(aliases, std::string_view{normalized}, {}, &Alias::name);
        if (found != std::end(aliases) && found->name == normalized)
            return found->codePage;
    }
    // Digits at the beginning count and what follows them is ignored. Without digits, or with a
    // number too large, from_chars leaves the 0. A minus sign can only come from a long name, as
    // normalizing drops it.
    CodePage number = 0;
    std::from_chars(normalized.data(), normalized.data() + normalized.size(), number);
    return codePageFromNumber(std::max(number, 0));
}

std::string_view xqCharConverter::codePageName(CodePage codePage)
{
    const CodePageNames* names = findCodePage(codePage);
    return names ? names->converter : "";
}

std::string xqCharConverter::getCharsetName() const
{
    const CodePageNames* names = findCodePage(codePage_);
    if (!names || names->charset.empty())
        return std::string(codePageName(codePage_));
    // The name style matters for two sets alone, this one and the next.
    if (hasHyphens_ && names->codePage == 943)
        return "Shift-JIS";
    if (hasHyphens_ && names->codePage == 1363)
        return "KSC5601";
    return std::string(names->charset);
}

bool xqCharConverter::isDoubleByte() const
{
    // The binary search needs these in rising order.
    constexpr CodePage doubleByte[]
        = {932, 936, 943, 949, 1363, 1373, 1383, 1386, 2566, 50220, 50222, 50225};
    return std::ranges::binary_search(doubleByte, codePage_);
}

UTF16Order xqCharConverter::utf16Order() const
{
    // With unknown, toUCS4 looks for a mark in the bytes, and fromUCS4 writes little-endian.
    return codePage_ == 65003 ? UTF16Order::bigEndian
        : codePage_ == 65004  ? UTF16Order::littleEndian
                              : UTF16Order::unknown;
}

std::u32string xqCharConverter::toUCS4(std::string_view bytes) const
{
    if (isUTF8())
        return UTF8ToUCS4(bytes);
    if (isUTF16()) {
        const UTF16Order order = utf16Order();
        return UTF16ToUCS4(bytes, order == UTF16Order::unknown ? DetectUTF16Order(bytes) : order);
    }
    if (isFontSpecific()) {
        // As plain char, where that is signed, 0xE9 would be negative and become a huge code point
        // instead of U+00E9.
        const auto* first = reinterpret_cast<const unsigned char*>(bytes.data());
        return {first, first + bytes.size()};
    }
    const std::string converted = GetUTF32LEConverter().convert(*this, bytes);
    // The bytes are taken as they lie, which relies on a little-endian machine. Up to three bytes
    // left over at the end are dropped.
    std::u32string codePoints(converted.size() / sizeof(char32_t), U'\0');
    std::memcpy(codePoints.data(), converted.data(), codePoints.size() * sizeof(char32_t));
    return codePoints;
}

std::string xqCharConverter::fromUCS4(std::u32string_view codePoints) const
{
    if (isUTF8())
        return UCS4ToUTF8(codePoints);
    if (isUTF16()) {
        const bool isBigEndian = utf16Order() == UTF16Order::bigEndian;
        return UCS4ToUTF16(
            codePoints, isBigEndian ? UTF16Order::bigEndian : UTF16Order::littleEndian);
    }
    if (isFontSpecific()) {
        std::string text(codePoints.size(), '?');
        std::ranges::transform(codePoints, text.begin(),
            [](char32_t c) { return c < 0x100 ? static_cast<char>(c) : '?'; });
        return text;
    }
    return convert(GetUTF32LEConverter(),
        {reinterpret_cast<const char*>(codePoints.data()), codePoints.size() * sizeof(char32_t)});
}

std::string xqCharConverter::convert(const xqCharConverter& source, std::string_view bytes) const
{
    // The bytes are copied unchecked, even wrong ones. UTF-16 is left out because its source may
    // be big-endian by its mark, while the output is little-endian.
    if (source.getCodePage() == getCodePage() && !isUTF16())
        return std::string(bytes);
    // This can't go round in circles: toUCS4 and fromUCS4 treat these sets themselves and come
    // back here only for others.
    if (isUTF16() || isFontSpecific() || source.isUTF16() || source.isFontSpecific())
        return fromUCS4(source.toUCS4(bytes));
    UConverter* from = openConverter(source, hasUTF32Mark(bytes));
    UConverter* to = openConverter(*this, false);
    return from && to ? xqVklCache::convert(*to, *from, bytes) : std::string();
}

std::string_view DetectEncodingFromBOM(std::string_view bytes) noexcept
{
    if (bytes.starts_with("\xEF\xBB\xBF"))
        return "UTF-8";
    switch (DetectUTF16Order(bytes)) {
    case UTF16Order::littleEndian:
        return "UTF-16LE";
    case UTF16Order::bigEndian:
        return "UTF-16BE";
    default:
        return "";
    }
}
