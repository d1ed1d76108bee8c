#include "forms/engine/shaping/fonts/script_fonts.h"

#include <algorithm>

namespace shaping {

namespace {

struct ScriptRow {
    int script = 0;
    std::u32string_view testCharacters;
    std::string_view ownFont;
    bool takesTextFaces = false;
};

constexpr ScriptRow scriptRows[] = {
    {0, U"A", "", true},
    {1, U"\u3041\u30A1\u4E00", "NotoSansCJKjp-Regular"},
    {2, U"\u9580\u8B8C\u570B", "NotoSansCJKtc-Regular"},
    {3, U"\u1100\uAC00\uAC10", "NotoSansCJKkr-Regular"},
    {4, U"\u0627\u064B\uFEFC", "NotoNaskhArabic-Regular"},
    {5, U"\u05D0\u05E9", "NotoSansHebrew-Regular"},
    {6, U"\u0391\u03B1\u03AC", "", true},
    {7, U"\u0416\u0459\u0436", "", true},
    {9, U"\u0905\u0915\u0940", "NotoSansDevanagari-Regular"},
    {10, U"\u0A05\u0A15\u0A40", "NotoSansGurmukhi-Regular"},
    {11, U"\u0A85\u0A95\u0ABF", "NotoSansGujarati-Regular"},
    {12, U"\u0B05\u0B15\u0B40", "NotoSansOriya-Regular"},
    {13, U"\u0993\u0985\u0995", "NotoSansBengali-Regular"},
    {14, U"\u0B85\u0B95\u0BBF", "NotoSansTamil-Regular"},
    {15, U"\u0C05\u0C15\u0C3E", "NotoSansTelugu-Regular"},
    {16, U"\u0C85\u0C95\u0CBF", "NotoSansKannada-Regular"},
    {17, U"\u0D05\u0D15\u0D3F", "NotoSansMalayalam-Regular"},
    {18, U"\u0D85\u0D9A\u0DCF", "NotoSansSinhala-Regular"},
    {19, U"\u1000\u1021\u102C"},
    {20, U"\u1780\u17A4\u17B6", "NotoSansKhmer-Regular"},
    {21, U"\u0E01\u0E30\u0E2E", "NotoSansThai-Regular"},
    {22, U"\u0E81\u0EB0\u0EAE", "NotoSansLao-Regular"},
    {23, U"\u10D0\u10D1\u10D2", "NotoSansGeorgian-Regular"},
    {24, U"\u0531\u0561\u0562", "NotoSansArmenian-Regular"},
    {25, U"\u95E8\u8BF4\u56FD", "NotoSansCJKsc-Regular"},
    {26, U"\u0F40\u0F72\u0F67", "NotoSerifTibetan-Regular"},
    {27, U"\u1820\u1844\u185D\u1873", "NotoSansMongolian-Regular"},
    {28, U"\u1200\u1300\u135A", "NotoSansEthiopic-Regular"},
    {29, U"\u015B\u010D\u0161", "", true},
    {30, U"\u01A1\u0111\u0102A", "", true},
    {31, U"\u0627\u0750\u0760"},
    {79, U"\u0110\u00DE\u00F0A", "", true},
    {81, U"\u015F\u011F\u00E7", "", true},
    {82, U"A\u0107\u0111", "", true},
    {83, U"A\u0103\u021B\u0218", "", true},
    {84, U"\u0416\u0457\u0491", "", true},
    {85, U"\u0105\u012F\u0123", "", true},
    {86, U"\u0710\u0730", "NotoSansSyriac-Regular"},
    {87, U"\u0780\u0798\u07A6", "NotoSansThaana-Regular", true},
    {88, U"\uA000\uA2D0\uA48C", "NotoSansYi-Regular"},
    {89, U"\u13A0\u13F4", "NotoSansCherokee-Regular"},
};

ScriptRow rowOf(ScriptCode script)
{
    const auto row = std::ranges::find(scriptRows, static_cast<int>(script), &ScriptRow::script);
    return row == std::end(scriptRows) ? ScriptRow() : *row;
}

}

std::u32string_view GetScriptTestCharacters(ScriptCode script)
{
    return rowOf(script).testCharacters;
}

std::vector<std::string_view> GetDefaultFontCandidates(ScriptCode script, bool prefersSansSerif)
{
    const ScriptRow row = rowOf(script);
    std::vector<std::string_view> names;
    if (!row.ownFont.empty())
        names.push_back(row.ownFont);
    if (row.takesTextFaces && !prefersSansSerif)
        names.push_back("NotoSerif-Regular");
    if (row.takesTextFaces)
        names.insert(names.end(), {"NotoSans-Regular", "DejaVuSans"});
    return names;
}

}
