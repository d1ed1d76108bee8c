/*
 * Fills the keyword tables for XHTML and RTF, which tie spellings to numeric ids. Many ids are
 * shared between the two: 74 is "margin-left:" in one and "li" in the other. The constructors load
 * the rows in order through the base class, and each table adds its own test of whether a text is
 * in its language. The functions at the end hand out one shared instance of each table.
 */
#include "forms/engine/base/xml_text.h"
#include "forms/engine/markup/markup_attr.h"

namespace {

// One spelling and its id. A spelling may stand under two ids, as "none" does under 4 and 170:
// reading it gives 170, the later row, while both ids give "none" back as their text.
struct Row {
    MarkupToken id;
    std::string_view keyword;
    // It doesn't decide whether a value can be read: "b" is unmarked in the RTF rows, yet "B0" is
    // read as 94 with the value "0".
    bool takesValue = false; // which means nothing in XHTML, whose keywords have no suffix
};

// clang-format off
// Of two rows with one keyword, the later is the one that is read.
constexpr Row xhtmlRows[] = {
    // Elements.
    {17, "p"}, {21, "br"}, {37, "span"}, {39, "a"}, {56, "body"}, {57, "html"}, {94, "b"},
    {96, "i"}, {109, "u"}, {126, "sup"}, {128, "sub"}, {166, "ol"}, {167, "ul"}, {168, "li"},
    {217, "div"},
    // Attributes.
    {40, "style"}, {41, "embed"}, {42, "embedMode"}, {45, "embedType"}, {49, "access"},
    {54, "reserveSpace"}, {60, "name"}, {61, "href"}, {65, "APIVersion"}, {66, "xmlns"},
    {67, "xmlns:xfa"}, {68, "spec"}, {209, "start"}, {210, "type"}, {211, "value"}, {226, "dir"},
    // Paragraph properties.
    {69, "line-height:"}, {73, "text-indent:"}, {74, "margin-left:"}, {75, "margin-right:"},
    {77, "margin-top:"}, {78, "margin-bottom:"}, {80, "margin:"}, {132, "text-align:"},
    {141, "text-valign:"}, {150, "tab-interval:"}, {151, "tab-stops:"}, {152, "xfa-tab-stops:"},
    {169, "list-style-type:"}, {212, "xfa-list-item-tags:"}, {243, "page-break-before:"},
    {244, "page-break-after:"}, {245, "page-break-inside:"}, {249, "orphans:"}, {250, "widows:"},
    // Character properties.
    {62, "xfa-spacerun:"}, {70, "letter-spacing:"}, {71, "word-spacing:"}, {81, "font-family:"},
    {82, "font-size:"}, {83, "font-weight:"}, {84, "font-style:"}, {85, "font:"},
    {88, "xfa-font-horizontal-scale:"}, {89, "xfa-font-vertical-scale:"}, {91, "color:"},
    {92, "background-color:"}, {124, "text-decoration:"}, {145, "vertical-align:"},
    {157, "xfa-tab-count:"}, {222, "xfa-digits:"}, {230, "xfa-ligatures:"}, {233, "kerning-mode:"},
    {235, "hyphenate:"}, {236, "xfa-hyphenation-level:"}, {238, "xfa-hyphenation-initial-cap:"},
    {239, "xfa-hyphenation-all-caps:"}, {240, "hyphenation-word-character-count:"},
    {241, "hyphenation-remain-character-count:"}, {242, "hyphenation-push-character-count:"},
    // General values.
    {2, "all"}, {3, "auto"}, {4, "none"}, {5, "normal"}, {63, "yes"}, {64, "no"}, {86, "bold"},
    {87, "italic"}, {219, "left"}, {220, "center"}, {221, "right"}, {246, "always"}, {247, "avoid"},
    {248, "inherit"},
    // Decoration values.
    {98, "line-through"}, {102, "underline"}, {103, "double"}, {104, "word"}, {106, "continuous"},
    // Alignment values.
    {133, "justify"}, {134, "justify-all"}, {138, "comb-left"}, {139, "comb-center"},
    {140, "comb-right"}, {142, "top"}, {143, "middle"}, {144, "bottom"}, {156, "decimal"},
    // Embedding values.
    {43, "raw"}, {44, "formatted"}, {46, "uri"}, {47, "som"}, {48, "inline"}, {50, "open"},
    {51, "nonInteractive"}, {52, "protected"}, {53, "readOnly"},
    // List values.
    {170, "none"}, {171, "arabic-indic"}, {172, "armenian"}, {173, "cambodian"}, {174, "circle"},
    {175, "cjk-ideographic"}, {176, "decimal"}, {177, "decimal-leading-zero"}, {178, "disc"},
    {179, "georgian"}, {180, "hangul"}, {181, "hangul-consonant"}, {182, "hebrew"},
    {183, "hiragana"}, {184, "hiragana-iroha"}, {185, "japanese-formal"},
    {186, "japanese-informal"}, {187, "katakana"}, {188, "katakana-iroha"}, {189, "khmer"},
    {190, "lao"}, {191, "lower-alpha"}, {192, "lower-armenian"}, {193, "lower-greek"},
    {194, "lower-latin"}, {195, "lower-roman"}, {196, "persian"}, {197, "simp-chinese-formal"},
    {198, "simp-chinese-informal"}, {199, "square"}, {200, "thai"}, {201, "trad-chinese-formal"},
    {202, "trad-chinese-informal"}, {203, "upper-alpha"}, {204, "upper-armenian"},
    {205, "upper-greek"}, {206, "upper-latin"}, {207, "upper-roman"}, {208, "urdu"},
    {213, "Simple"}, {214, "compound"},
    // Script and shaping values.
    {223, "default"}, {224, "arabic"}, {225, "indic"}, {228, "ltr"}, {229, "rtl"}, {231, "minimal"},
    {232, "common"}, {234, "pair"}, {237, "preferred"},
    // Units.
    {158, "cm"}, {159, "pt"}, {160, "in"}, {161, "mm"},
};

// Reading "b0" gives the id of "b" and the value "0", not 95, so code that handles bold has to
// look at the value. A shared id needn't mean the same in both languages: 243 is "page" here and
// "page-break-before:" in XHTML, and 156 is "tqd" here and "decimal" there.
constexpr Row rtfRows[] = {
    // Document structure and destinations.
    {6, "stylesheet"}, {7, "info"}, {8, "header"}, {9, "headerl"}, {10, "headerr"}, {11, "headerf"},
    {12, "footer"}, {13, "footerl"}, {14, "footerr"}, {15, "footerf"}, {16, "ansicpg"},
    {22, "pict"}, {26, "*"}, {90, "deff", true}, {93, "fcharset"}, {101, "colortbl"}, {162, "s"},
    {163, "cs"}, {164, "additive"}, {165, "sbasedon"}, {215, "row"}, {216, "cell"}, {243, "page"},
    // Paragraphs.
    {18, "par"}, {19, "pard"}, {20, "plain"}, {36, "line"}, {73, "fi", true}, {74, "li", true},
    {75, "ri", true}, {77, "sb", true}, {78, "sa", true}, {79, "sl", true}, {133, "qj"},
    {135, "ql"}, {136, "qc"}, {137, "qr"}, {149, "tab"}, {150, "deftab", true}, {151, "tx", true},
    {154, "tqc"}, {155, "tqr"}, {156, "tqd"},
    // Characters.
    {23, "'", true}, {24, "u"}, {25, "uc"}, {27, "endash"}, {28, "emdash"}, {29, "emspace"},
    {30, "enspace"}, {31, "bullet"}, {32, "lquote"}, {33, "rquote"}, {34, "ldblquote"},
    {35, "rdblquote"},
    // Character formatting.
    {81, "f", true}, {82, "fs", true}, {91, "cf", true}, {94, "b"}, {95, "b0"}, {96, "i"},
    {97, "i0"}, {98, "strike"}, {99, "striked"}, {100, "strike0"}, {126, "super"}, {128, "sub"},
    {130, "dn", true}, {131, "up", true},
    // Underlines.
    {102, "ul"}, {103, "uldb"}, {104, "ulw"}, {107, "ul0"}, {108, "ulnone"}, {110, "uld"},
    {111, "uldash"}, {112, "uldashd"}, {113, "uldashdd"}, {114, "ulhwave"}, {115, "ulldash"},
    {116, "ulth"}, {117, "ulthd"}, {118, "ulthdash"}, {119, "ulthdashd"}, {120, "ulthdashdd"},
    {121, "ulthldash"}, {122, "ululdbwave"}, {123, "ulwave"},
};
// clang-format on

constexpr std::string_view ignoredRtfWords[]
    = {"caps", "deleted", "nosupersub", "expnd", "expndtw", "kerning", "outl", "shad", "v", "cb",
        "rtlch", "ltrch", "cchs", "lang", "trowd", "trleft", "cl", "ch", "cellx"};

}

// XHTML keywords are looked up without group signs, prefix or suffix, so the base class gets its
// default settings.
xqMarkupXHTMLAttr::xqMarkupXHTMLAttr()
    : xqMarkupAttr({})
{
    // Keep the order of the rows: "decimal" is read as 176, the list style, because that row comes
    // after 156, the tab alignment. Borrowed text must outlive the table, which these literals do.
    for (const Row& row : xhtmlRows)
        add(row.id, xqString::borrow(row.keyword), row.takesValue);
}

// Finds the namespace declaration anywhere in the text and ignores case. The closing quote is part
// of what is searched for, so a longer namespace such as ".../xhtml/more" doesn't match.
bool xqMarkupXHTMLAttr::recognise(const xqString& text) const
{
    // The same quote must stand at both ends, so the two kinds are tried one after the other.
    // There may be no space around the equals sign.
    const auto declares = [&](const char* quote) {
        return text.findNoCase(
            xqString("xmlns=").append(quote).append(xhtmlNamespace).append(quote));
    };
    return declares("\"") || declares("'");
}

// Holds the zero width space besides the usual ones. The no-break space isn't among them, so it
// counts as text.
std::u32string_view xqMarkupXHTMLAttr::getWhitespace() const
{
    return U"\t\n\f\r \u200B";
}

// The space that ends a keyword belongs to it and isn't text: "\b b" is the keyword and the letter
// b alone.
xqMarkupRtfAttr::xqMarkupRtfAttr()
    : xqMarkupAttr({.groupOpen = '{', .groupClose = '}', .prefix = '\\', .suffix = ' '})
{
    for (const Row& row : rtfRows)
        add(row.id, xqString::borrow(row.keyword), row.takesValue);
    // These words share one id, which tells them from unknown words, whose id is 0. Which of them
    // was read can't be told from the id.
    for (const std::string_view word : ignoredRtfWords)
        addKeyword(Token::ignored, xqString::borrow(word));
}

// The word must lie wholly within the first eight characters, so it may start at the fifth at the
// latest: "{\RTF1" passes, since case is ignored, and "too late \rtf" doesn't.
bool xqMarkupRtfAttr::recognise(const xqString& text) const
{
    return text.substring(0, 8).findNoCase("\\rtf").has_value();
}

const xqMarkupXHTMLAttr& GetXHTMLMarkupAttr()
{
    // Built on the first call, once even when threads race for it, and constant from then on, so
    // callers may keep the reference.
    static const xqMarkupXHTMLAttr table;
    return table;
}

// The RTF writer falls back on this table when its caller gives none, so a change to the rows
// reaches it too.
const xqMarkupRtfAttr& GetRtfMarkupAttr()
{
    static const xqMarkupRtfAttr table;
    return table;
}
