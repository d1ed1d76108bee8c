/*
 * Answers questions about languages, scripts and code pages from constant tables. A language code
 * holds a base language in its low byte and a regional variant above it. The base picks a row of
 * the language table, and a few functions then let the variant override what the row says. Scripts
 * and code pages are matched by number through smaller lists. Input that a table doesn't know
 * falls back to the first row, to Roman or to the Latin tag, so no function reports failure.
 */
#include "forms/engine/shaping/unicode/languages.h"

#include <algorithm>
#include <vector>

namespace shaping {

namespace {

// The two scripts differ where a language needs fonts of a regional kind: Turkish is written in
// script 0 but looks for fonts of script 81, and Polish for fonts of script 29.
struct Language {
    Tag scriptTag;
    Tag languageTag;
    std::int16_t script;
    std::int16_t fontScript;
    DigitSet digits;
};

// The position of a row is the base language code, as the numbers at the end of the rows show. The
// constants in languages.h and the codes in LanguageOfMacLanguage rely on it, so a row put in the
// middle would shift the meaning of all later codes. New rows belong at the end.
constexpr Language languageTable[] = {
    {"DFLT"_tag, "dflt"_tag, 0, 0, 1}, // 0
    {"arab"_tag, "ARA "_tag, 4, 4, 2}, // 1
    {"latn"_tag, "AFK "_tag, 0, 0, 1}, // 2
    {"latn"_tag, "SQI "_tag, 0, 0, 1}, // 3
    {"latn"_tag, "EUQ "_tag, 0, 0, 1}, // 4
    {"cyrl"_tag, "BGR "_tag, 7, 7, 1}, // 5
    {"cyrl"_tag, "BEL "_tag, 7, 7, 1}, // 6
    {"latn"_tag, "CAT "_tag, 0, 0, 1}, // 7
    {"hani"_tag, "ZHT "_tag, 2, 25, 1}, // 8
    {"latn"_tag, "HRV "_tag, 0, 29, 1}, // 9
    {"latn"_tag, "CSY "_tag, 0, 29, 1}, // 10
    {"latn"_tag, "DAN "_tag, 0, 0, 1}, // 11
    {"latn"_tag, "NLD "_tag, 0, 0, 1}, // 12
    {"latn"_tag, "ENG "_tag, 0, 0, 1}, // 13
    {"latn"_tag, "ETI "_tag, 0, 29, 1}, // 14
    {"latn"_tag, "FOS "_tag, 0, 0, 1}, // 15
    {"arab"_tag, "FAR "_tag, 4, 4, 3}, // 16
    {"latn"_tag, "FIN "_tag, 0, 0, 1}, // 17
    {"latn"_tag, "FRA "_tag, 0, 0, 1}, // 18
    {"latn"_tag, "DEU "_tag, 0, 0, 1}, // 19
    {"grek"_tag, "ELL "_tag, 6, 6, 1}, // 20
    {"hebr"_tag, "IWR "_tag, 5, 5, 1}, // 21
    {"latn"_tag, "HUN "_tag, 0, 29, 1}, // 22
    {"latn"_tag, "ISL "_tag, 0, 0, 1}, // 23
    {"latn"_tag, "IND "_tag, 0, 0, 1}, // 24
    {"latn"_tag, "ITA "_tag, 0, 0, 1}, // 25
    {"hani"_tag, "JAN "_tag, 1, 1, 1}, // 26
    {"hang"_tag, "KOR "_tag, 3, 3, 1}, // 27
    {"latn"_tag, "LVI "_tag, 0, 29, 1}, // 28
    {"latn"_tag, "LTH "_tag, 0, 29, 1}, // 29
    {"latn"_tag, "NOR "_tag, 0, 0, 1}, // 30
    {"latn"_tag, "PLK "_tag, 0, 29, 1}, // 31
    {"latn"_tag, "PTG "_tag, 0, 0, 1}, // 32
    {"latn"_tag, "ROM "_tag, 0, 29, 1}, // 33
    {"cyrl"_tag, "RUS "_tag, 7, 7, 1}, // 34
    {"latn"_tag, "SKY "_tag, 0, 29, 1}, // 35
    {"latn"_tag, "SLV "_tag, 0, 29, 1}, // 36
    {"cyrl"_tag, "SRB "_tag, 0, 29, 1}, // 37
    {"latn"_tag, "ESP "_tag, 0, 0, 1}, // 38
    {"latn"_tag, "SVE "_tag, 0, 0, 1}, // 39
    {"thai"_tag, "THA "_tag, 21, 21, 5}, // 40
    {"latn"_tag, "TRK "_tag, 0, 81, 1}, // 41
    {"cyrl"_tag, "UKR "_tag, 7, 7, 1}, // 42
    {"deva"_tag, "HIN "_tag, 9, 9, 7}, // 43
    {"deva"_tag, "SAN "_tag, 9, 9, 7}, // 44
    {"deva"_tag, "MAR "_tag, 9, 9, 7}, // 45
    {"deva"_tag, "NEP "_tag, 9, 9, 7}, // 46
    {"deva"_tag, "UKR "_tag, 9, 9, 7}, // 47
    {"deva"_tag, "KOK "_tag, 9, 9, 7}, // 48
    {"arab"_tag, "SND "_tag, 4, 4, 3}, // 49
    {"beng"_tag, "BEN "_tag, 13, 13, 8}, // 50
    {"beng"_tag, "ASM "_tag, 13, 13, 8}, // 51
    {"beng"_tag, "MNI "_tag, 13, 13, 8}, // 52
    {"guru"_tag, "PAN "_tag, 10, 10, 9}, // 53
    {"gujr"_tag, "GUJ "_tag, 11, 11, 10}, // 54
    {"orya"_tag, "ORI "_tag, 12, 12, 11}, // 55
    {"taml"_tag, "TAM "_tag, 14, 14, 12}, // 56
    {"telu"_tag, "TEL "_tag, 15, 15, 13}, // 57
    {"knda"_tag, "KAN "_tag, 16, 16, 14}, // 58
    {"mlym"_tag, "MAL "_tag, 17, 17, 15}, // 59
    {"syrc"_tag, "SYR "_tag, 86, 86, 1}, // 60
    {"thaa"_tag, "DHV "_tag, 87, 87, 1}, // 61
    {"arab"_tag, "URD "_tag, 4, 4, 3}, // 62
    {"ethi"_tag, "GEZ "_tag, 28, 28, 1}, // 63
    {"latn"_tag, "VIT "_tag, 0, 30, 1}, // 64
    {"lao "_tag, "LAO "_tag, 22, 22, 6}, // 65
    {"khmr"_tag, "KHMR"_tag, 20, 20, 17}, // 66
    {"arab"_tag, "PAS "_tag, 4, 4, 1}, // 67
    {"armn"_tag, "HVE "_tag, 24, 24, 1}, // 68
    {"cher"_tag, "CHR "_tag, 89, 89, 1}, // 69
    {"latn"_tag, "USB "_tag, 0, 0, 1}, // 70
    {"cyrl"_tag, "MKD "_tag, 7, 7, 1}, // 71
    {"tibt"_tag, "BOD "_tag, 26, 26, 16}, // 72
    {"arab"_tag, "UYG "_tag, 4, 4, 1}, // 73
    {"mymr"_tag, "MYA "_tag, 19, 19, 1}, // 74
    {"mong"_tag, "MON "_tag, 27, 27, 1}, // 75
    {"sinh"_tag, "SIN "_tag, 18, 18, 1}, // 76
    {"DFLT"_tag, "dflt"_tag, 0, 0, 1}, // 77
};

// The variant is ignored: 0x10D, the default language, finds row 13. A base beyond the last row,
// such as 200, gets row 0.
const Language& rowOf(LanguageCode code)
{
    return languageTable[BaseLanguage(code) < std::size(languageTable) ? BaseLanguage(code) : 0];
}

int variantOf(LanguageCode code)
{
    return code >> 8;
}

}

ScriptCode ScriptOfLanguage(LanguageCode code)
{
    return ScriptCode{rowOf(code).script};
}

ScriptCode FontScriptOfLanguage(LanguageCode code)
{
    // The row for Chinese names script 25, so variant 1, code 0x108, has to be caught before the
    // lookup. Other variants of Chinese take the row's value.
    if (BaseLanguage(code) == languages::chinese && variantOf(code) == 1)
        return ScriptCode::traditionalChinese;
    return ScriptCode{rowOf(code).fontScript};
}

DigitSet DigitSetOfLanguage(LanguageCode code, bool nativeDigits)
{
    const DigitSet digits = rowOf(code).digits;
    // Sets 7 to 15 belong to the rows from Hindi to Malayalam. Without nativeDigits they become
    // set 1, while Arabic, Thai or Khmer keep their own sets either way.
    const bool isOfIndia = digits >= 7 && digits <= 15;
    return isOfIndia && !nativeDigits ? 1 : digits;
}

LanguageCode LanguageOfMacLanguage(int macLanguage)
{
    // The index is the Mac language number and the value a base language code without a variant.
    // Both 19 and 33 give 8, so a caller that must tell the two kinds of Chinese apart has to look
    // at the number itself. Gaps hold 0, the same answer as for a number out of range.
    constexpr std::uint8_t codes[] = {13, 18, 19, 25, 12, 39, 38, 11, 32, 30, 21, 26, 1, 17, 20, 23,
        0, 41, 9, 8, 62, 43, 40, 27, 29, 31, 22, 14, 28, 0, 15, 16, 34, 8, 0, 0, 3, 33, 10, 35, 36,
        0, 37, 71, 5, 42, 6, 0, 0, 0, 0, 68, 0, 0, 0, 0, 0, 75, 0, 67, 0, 47, 49, 0, 46, 44, 45, 50,
        51, 54, 53, 55, 59, 58, 56, 57, 76, 74, 66, 65, 64, 24, 0, 0, 0, 63, 0, 0, 0, 0, 0, 0, 0, 0,
        0, 0, 0, 0, 4, 7, 0, 0, 0, 0, 0, 73, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 20};
    return macLanguage >= 0 && macLanguage < std::ssize(codes) ? codes[macLanguage] : 0;
}

int MacCodePageOfScript(ScriptCode script)
{
    switch (const int code = static_cast<int>(script)) {
    case 83:
        return 10010;
    case 84:
        return 10017;
    default:
        // These scripts have a page at 10000 plus their number, for example 10007 for script 7.
        // The two cases above break that pattern, and a script such as 9 shares page 10000.
        constexpr int withOwnPage[] = {1, 2, 3, 4, 5, 6, 7, 21, 25, 29, 79, 81, 82};
        return std::ranges::count(withOwnPage, code) ? 10000 + code : 10000;
    }
}

ScriptCode ScriptOfCodePage(int codePage)
{
    // The list is searched in order and the first match wins. Pages such as 1252 are left to the
    // Roman default. It isn't a full inverse of MacCodePageOfScript: 1258 gives script 30, but
    // script 30 gives page 10000.
    static const std::pair<std::int16_t, std::vector<int>> scripts[] = {
        {1, {932, 10001}},
        {2, {950, 10002}},
        {3, {949, 10003}},
        {4, {708, 720, 864, 1256, 10004, 10100, 10101, 10102, 10103, 88596}},
        {5, {862, 1255, 10005, 88598, 100051, 12551, 885981}},
        {6, {1253, 10006, 10200, 88597}},
        {7, {866, 1251, 10007, 20866, 21866, 88595}},
        {21, {874, 10021}},
        {25, {936, 10025}},
        {29, {852, 1250, 10029, 88592}},
        {30, {1258}},
        {79, {10079}},
        {81, {1254, 10081, 88599}},
        {82, {10082}},
        {83, {10010, 885916}},
        {84, {10017}},
        {85, {1257, 88594, 885910, 885913, 885915}},
    };
    for (const auto& [script, codePages] : scripts) {
        if (std::ranges::count(codePages, codePage))
            return ScriptCode{script};
    }
    return ScriptCode::roman;
}

// Languages such as Farsi and Urdu need no case of their own, as their rows carry the same script
// number as Arabic.
bool IsRightToLeftScript(ScriptCode script)
{
    return script == ScriptCode::arabic || script == ScriptCode::hebrew
        || script == ScriptCode::syriac || script == ScriptCode::thaana;
}

Tag scriptTag(LanguageCode code)
{
    return rowOf(code).scriptTag;
}

Tag languageTag(LanguageCode code)
{
    // Variant 2 marks the second written form of three languages, so 0x21E gives "NYN " where
    // plain 30 gives "NOR ". Other languages with this variant drop out of the switch and use
    // their row.
    if (variantOf(code) == 2) {
        switch (BaseLanguage(code)) {
        case languages::chinese:
            return "ZHS "_tag;
        case languages::norwegian:
            return "NYN "_tag;
        case languages::sorbian:
            return "LSB "_tag;
        }
    }
    return rowOf(code).languageTag;
}

Tag tagOfScript(ScriptCode script)
{
    constexpr Tag from0[] = {"latn"_tag, "hani"_tag, "hani"_tag, "hang"_tag, "arab"_tag, "hebr"_tag,
        "grek"_tag, "cyrl"_tag, "arab"_tag, "deva"_tag, "guru"_tag, "gujr"_tag, "orya"_tag,
        "beng"_tag, "taml"_tag, "telu"_tag, "knda"_tag, "mlym"_tag, "sinh"_tag, "mymr"_tag,
        "khmr"_tag, "thai"_tag, "lao "_tag, "geor"_tag, "armn"_tag, "hani"_tag, "tibt"_tag,
        "mong"_tag, "ethi"_tag, "latn"_tag, "latn"_tag, "arab"_tag};
    constexpr Tag from84[]
        = {"cyrl"_tag, "latn"_tag, "syrc"_tag, "thaa"_tag, "mymr"_tag, "cher"_tag};
    const auto code = static_cast<std::size_t>(script);
    if (code < std::size(from0))
        return from0[code];
    // The subtraction is unsigned, so a code from 32 to 83 wraps around to a huge number and fails
    // the same test as one above 89. Script 86 gives index 2, "syrc", while script 81 ends up as
    // Latin.
    return code - 84 < std::size(from84) ? from84[code - 84] : "latn"_tag;
}

}
