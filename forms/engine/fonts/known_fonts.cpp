/*
 * Turns a compile-time table of common typefaces into a flat list with one entry for each face
 * that exists. The table is compact: one row holds a typeface's name, its generic family and up to
 * four PostScript names. GetKnownFonts() unfolds the rows on its first call and hands out the same
 * list from then on. The position of a name within its row is the only record of whether that face
 * is bold or italic, so the row layout and the loop that reads it must change together.
 */
#include "forms/engine/fonts/known_fonts.h"

namespace {

using enum GenericFamily;

// One row of the table below, which is filled by position: the order of the members matters both
// to the rows and to the structured binding in GetKnownFonts(). The views point at string
// literals, which live as long as the program, so text borrowed from them cannot dangle. A row
// built from a temporary string would break that.
struct Typeface {
    // The typeface's name, shared by all entries made from the row. The same fonts may stand under
    // two names: "ZapfDingbats" and "ITC Zapf Dingbats" both lead to the PostScript name
    // ZapfDingbats, so PostScript names are not unique in the finished list.
    std::string_view name;
    // One family for all faces of the row. Fixed-pitch typefaces are entered as monospace even
    // when they have serifs, as Courier New does, and the symbol typefaces such as Wingdings are
    // unknown, since none of the other families describes them.
    GenericFamily family;
    // The index is a pair of bits: 1 stands for italic and 2 for bold, so 3 is bold italic. A gap
    // in the middle must be written as "", or the later names would slide into the wrong style.
    // Names left out at the end become empty views by themselves: Garamond gives three names, and
    // its index 3 stays empty.
    std::string_view fontNames[4]; // regular, italic, bold, bold italic; empty where there is none
};

// clang-format off
constexpr Typeface typefaces[] = {
    {"Arial", sansSerif, {"ArialMT", "Arial-ItalicMT", "Arial-BoldMT", "Arial-BoldItalicMT"}},
    {"Arial Black", sansSerif, {"Arial-Black"}},
    {"Arial Narrow", sansSerif, {"ArialNarrow", "ArialNarrow-Italic", "ArialNarrow-Bold", "ArialNarrow-BoldItalic"}},
    {"Arial Unicode MS", sansSerif, {"ArialUnicodeMS"}},
    {"Book Antiqua", serif, {"BookAntiqua", "BookAntiqua-Italic", "BookAntiqua-Bold", "BookAntiqua-BoldItalic"}},
    {"Bookman Old Style", serif, {"BookmanOldStyle", "BookmanOldStyle-Italic", "BookmanOldStyle-Bold", "BookmanOldStyle-BoldItalic"}},
    {"Calibri", sansSerif, {"Calibri", "Calibri-Italic", "Calibri-Bold", "Calibri-BoldItalic"}},
    {"Cambria", serif, {"Cambria", "Cambria-Italic", "Cambria-Bold", "Cambria-BoldItalic"}},
    {"Candara", sansSerif, {"Candara", "Candara-Italic", "Candara-Bold", "Candara-BoldItalic"}},
    {"Century Gothic", sansSerif, {"CenturyGothic", "CenturyGothic-Italic", "CenturyGothic-Bold", "CenturyGothic-BoldItalic"}},
    {"Century Schoolbook", serif, {"CenturySchoolbook", "CenturySchoolbook-Italic", "CenturySchoolbook-Bold", "CenturySchoolbook-BoldItalic"}},
    {"Comic Sans MS", sansSerif, {"ComicSansMS", "", "ComicSansMS-Bold"}},
    {"Consolas", monospace, {"Consolas", "Consolas-Italic", "Consolas-Bold", "Consolas-BoldItalic"}},
    {"Constantia", serif, {"Constantia", "Constantia-Italic", "Constantia-Bold", "Constantia-BoldItalic"}},
    {"Corbel", sansSerif, {"Corbel", "Corbel-Italic", "Corbel-Bold", "Corbel-BoldItalic"}},
    {"Courier New", monospace, {"CourierNewPSMT", "CourierNewPS-ItalicMT", "CourierNewPS-BoldMT", "CourierNewPS-BoldItalicMT"}},
    {"Garamond", serif, {"Garamond", "Garamond-Italic", "Garamond-Bold"}},
    {"Georgia", serif, {"Georgia", "Georgia-Italic", "Georgia-Bold", "Georgia-BoldItalic"}},
    {"Helvetica Neue", sansSerif, {"HelveticaNeue", "HelveticaNeue-Italic", "HelveticaNeue-Bold", "HelveticaNeue-BoldItalic"}},
    {"Impact", sansSerif, {"Impact"}},
    {"Lucida Console", monospace, {"LucidaConsole"}},
    {"Lucida Grande", sansSerif, {"LucidaGrande", "", "LucidaGrande-Bold"}},
    {"Lucida Sans Unicode", sansSerif, {"LucidaSansUnicode"}},
    {"Menlo", monospace, {"Menlo-Regular", "Menlo-Italic", "Menlo-Bold", "Menlo-BoldItalic"}},
    {"Monaco", monospace, {"Monaco"}},
    {"Palatino", serif, {"Palatino-Roman", "Palatino-Italic", "Palatino-Bold", "Palatino-BoldItalic"}},
    {"Palatino Linotype", serif, {"PalatinoLinotype-Roman", "PalatinoLinotype-Italic", "PalatinoLinotype-Bold", "PalatinoLinotype-BoldItalic"}},
    {"Segoe UI", sansSerif, {"SegoeUI", "SegoeUI-Italic", "SegoeUI-Bold", "SegoeUI-BoldItalic"}},
    {"Tahoma", sansSerif, {"Tahoma", "", "Tahoma-Bold"}},
    {"Times New Roman", serif, {"TimesNewRomanPSMT", "TimesNewRomanPS-ItalicMT", "TimesNewRomanPS-BoldMT", "TimesNewRomanPS-BoldItalicMT"}},
    {"Trebuchet MS", sansSerif, {"TrebuchetMS", "TrebuchetMS-Italic", "TrebuchetMS-Bold", "Trebuchet-BoldItalic"}},
    {"Verdana", sansSerif, {"Verdana", "Verdana-Italic", "Verdana-Bold", "Verdana-BoldItalic"}},
    {"Webdings", unknown, {"Webdings"}},
    {"Wingdings", unknown, {"Wingdings-Regular"}},

    {"Batang", serif, {"Batang"}},
    {"Dotum", sansSerif, {"Dotum"}},
    {"Gulim", sansSerif, {"Gulim"}},
    {"Malgun Gothic", sansSerif, {"MalgunGothic", "", "MalgunGothicBold"}},
    {"Meiryo", sansSerif, {"Meiryo", "Meiryo-Italic", "Meiryo-Bold", "Meiryo-BoldItalic"}},
    {"MingLiU", serif, {"MingLiU"}},
    {"MS Gothic", sansSerif, {"MS-Gothic"}},
    {"MS Mincho", serif, {"MS-Mincho"}},
    {"MS PGothic", sansSerif, {"MS-PGothic"}},
    {"MS PMincho", serif, {"MS-PMincho"}},
    {"NSimSun", serif, {"NSimSun"}},
    {"PMingLiU", serif, {"PMingLiU"}},
    {"SimHei", sansSerif, {"SimHei"}},
    {"SimSun", serif, {"SimSun"}},

    // Every default typeface of a locale or a script must be here: others are tried last.
    {"DejaVu Sans", sansSerif, {"DejaVuSans", "DejaVuSans-Oblique", "DejaVuSans-Bold", "DejaVuSans-BoldOblique"}},
    {"DejaVu Sans Mono", monospace, {"DejaVuSansMono", "DejaVuSansMono-Oblique", "DejaVuSansMono-Bold", "DejaVuSansMono-BoldOblique"}},
    {"DejaVu Serif", serif, {"DejaVuSerif", "DejaVuSerif-Italic", "DejaVuSerif-Bold", "DejaVuSerif-BoldItalic"}},
    {"Liberation Mono", monospace, {"LiberationMono", "LiberationMono-Italic", "LiberationMono-Bold", "LiberationMono-BoldItalic"}},
    {"Liberation Sans", sansSerif, {"LiberationSans", "LiberationSans-Italic", "LiberationSans-Bold", "LiberationSans-BoldItalic"}},
    {"Liberation Serif", serif, {"LiberationSerif", "LiberationSerif-Italic", "LiberationSerif-Bold", "LiberationSerif-BoldItalic"}},
    {"Nimbus Mono PS", monospace, {"NimbusMonoPS-Regular", "NimbusMonoPS-Italic", "NimbusMonoPS-Bold", "NimbusMonoPS-BoldItalic"}},
    {"Nimbus Roman", serif, {"NimbusRoman-Regular", "NimbusRoman-Italic", "NimbusRoman-Bold", "NimbusRoman-BoldItalic"}},
    {"Nimbus Sans", sansSerif, {"NimbusSans-Regular", "NimbusSans-Italic", "NimbusSans-Bold", "NimbusSans-BoldItalic"}},
    {"Noto Sans", sansSerif, {"NotoSans-Regular", "NotoSans-Italic", "NotoSans-Bold", "NotoSans-BoldItalic"}},
    {"Noto Serif", serif, {"NotoSerif-Regular", "NotoSerif-Italic", "NotoSerif-Bold", "NotoSerif-BoldItalic"}},
    {"Noto Sans Arabic", sansSerif, {"NotoSansArabic-Regular", "", "NotoSansArabic-Bold"}},
    {"Noto Sans Devanagari", sansSerif, {"NotoSansDevanagari-Regular", "", "NotoSansDevanagari-Bold"}},
    {"Noto Sans Hebrew", sansSerif, {"NotoSansHebrew-Regular", "", "NotoSansHebrew-Bold"}},
    {"Noto Sans Thai", sansSerif, {"NotoSansThai-Regular", "", "NotoSansThai-Bold"}},
    {"Noto Sans CJK JP", sansSerif, {"NotoSansCJKjp-Regular", "", "NotoSansCJKjp-Bold"}},
    {"Noto Sans CJK KR", sansSerif, {"NotoSansCJKkr-Regular", "", "NotoSansCJKkr-Bold"}},
    {"Noto Sans CJK SC", sansSerif, {"NotoSansCJKsc-Regular", "", "NotoSansCJKsc-Bold"}},
    {"Noto Sans CJK TC", sansSerif, {"NotoSansCJKtc-Regular", "", "NotoSansCJKtc-Bold"}},
    {"Noto Serif CJK JP", serif, {"NotoSerifCJKjp-Regular", "", "NotoSerifCJKjp-Bold"}},
    {"Noto Serif CJK KR", serif, {"NotoSerifCJKkr-Regular", "", "NotoSerifCJKkr-Bold"}},
    {"Noto Serif CJK SC", serif, {"NotoSerifCJKsc-Regular", "", "NotoSerifCJKsc-Bold"}},
    {"Noto Serif CJK TC", serif, {"NotoSerifCJKtc-Regular", "", "NotoSerifCJKtc-Bold"}},
    {"Standard Symbols PS", unknown, {"StandardSymbolsPS"}},

    {"Courier", monospace, {"Courier", "Courier-Oblique", "Courier-Bold", "Courier-BoldOblique"}},
    {"Helvetica", sansSerif, {"Helvetica", "Helvetica-Oblique", "Helvetica-Bold", "Helvetica-BoldOblique"}},
    {"Times", serif, {"Times-Roman", "Times-Italic", "Times-Bold", "Times-BoldItalic"}},
    {"Symbol", unknown, {"Symbol"}},
    {"ZapfDingbats", unknown, {"ZapfDingbats"}},
    {"ITC Zapf Dingbats", unknown, {"ZapfDingbats"}},
};
// clang-format on

}

// The order is that of the table, and within a typeface regular, italic, bold, bold italic,
// without the faces that are missing. Callers get a reference to the one shared list, not a copy
// of their own.
const std::vector<xqFontInfo>& GetKnownFonts()
{
    // A local static is initialized when control first gets here, and the language makes other
    // threads wait until that is done. If building the list throws, the static counts as not
    // initialized and the next call tries again. The table itself is constexpr, so it is ready
    // even for a call made while other globals are still being set up.
    static const std::vector<xqFontInfo> fonts = [] {
        // Built in a local vector that can still change; the static that receives it is const.
        std::vector<xqFontInfo> all;
        // Takes the style number apart into the two flags, bold first and then italic. Comic Sans
        // MS shows the effect: index 0 gives ComicSansMS with neither flag, index 1 is empty and
        // skipped, index 2 gives ComicSansMS-Bold with style & 2 nonzero and style & 1 zero, and
        // index 3 was left out and is skipped too. So the row yields two entries, and no entry has
        // an empty PostScript name.
        for (const auto& [name, family, fontNames] : typefaces)
            for (int style = 0; style < 4; ++style)
                if (!fontNames[style].empty())
                    all.emplace_back(xqString::borrow(name), xqString::borrow(fontNames[style]),
                        style & 2, style & 1, family);
        return all;
    }();
    return fonts;
}
