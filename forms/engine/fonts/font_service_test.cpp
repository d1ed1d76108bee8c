/*
 * Runs a font service against the fonts of the host's engine and pins down which font answers a
 * request. Most tests drive one service through a table of rows, so what an earlier row opened or
 * recorded is still there for the next. Expected fonts are given by PostScript name, with "none"
 * for a miss. The tests follow a request from its style key through host lookup, encoding choice,
 * substitution and maps to the embedding decision. Settings are changed step by step within a
 * test, so the order of its statements matters.
 */
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/fonts/font_service.h"

#include "forms/engine/base/testing.h"
#include "forms/engine/fonts/testing.h"
#include "forms/engine/locale/fallback_list.h"

namespace {

using enum FontEncodingId;

// Turns a null item into "none", so that a failed resolution shows up as a readable mismatch and
// not as a crash.
std::string nameOf(const xqFontItem* item)
{
    return item ? item->getFontName().c_str() : "none";
}

TEST(FontInfo, SpellsItsStyleThreeWays)
{
    // The doubled space is deliberate: the style key and the full name keep both spaces, while the
    // PostScript form drops them. Normal is spelled out in the key but left out of the other two
    // forms, along with the separator before it.
    for (const auto& [bold, italic, key, postScript, full] : {
             std::tuple{false, false, "A  B_Normal_Normal", "AB", "A  B"},
             {true, false, "A  B_Bold_Normal", "AB-Bold", "A  B Bold"},
             {false, true, "A  B_Normal_Italic", "AB-Italic", "A  B Italic"},
             {true, true, "A  B_Bold_Italic", "AB-BoldItalic", "A  B Bold Italic"},
         }) {
        xqFontInfo font("Other");
        // Asks for the key before the names change, so a key that was kept from "Other" would make
        // the expectations below fail.
        font.getStyleKey();
        font.setTypeface("A  B");
        font.setStyle(bold, italic);
        EXPECT_EQ(font.getStyleKey().view(), key);
        EXPECT_EQ(font.getStyleKey("", "-", "", false).view(), postScript);
        EXPECT_EQ(font.getStyleKey(" ", " ", " ", false).view(), full);
    }
}

TEST_F(FontServiceTest, TheHostFindsThatVeryFontOrNone)
{
    // The order of the Noto Sans Thai rows matters: a strict miss is not remembered, so the
    // relaxed row after it may still search. For bold italic the relaxed search ends with any
    // weight in upright, which is why Regular answers and not Bold. Z003 is reached in the same
    // last attempt, from an upright request to an italic font.
    for (const auto& [family, bold, italic, relaxed, expected] : {
             std::tuple{"dejavu sans", false, false, false, "DejaVuSans"},
             {"DejaVu Sans Condensed", true, true, false, "DejaVuSansCondensed-BoldOblique"},
             {"DejaVu Sans Light", false, false, false, "DejaVuSans-ExtraLight"},
             {"URW Bookman", true, false, false, "URWBookman-Demi"},
             {"Noto Sans Anatolian Hieroglyphs", false, false, false,
                 "NotoSansAnatolianHieroglyphs-Regular"},
             {"Noto Sans Thai", false, true, false, "none"},
             {"Noto Sans Thai", true, true, true, "NotoSansThai-Regular"},
             {"Z003", false, false, true, "Z003-MediumItalic"},
             {"Arial", false, false, true, "none"},
             {"sans-serif", false, false, true, "none"},
         }) {
        const TpxRef font = service.findHostFontByName(xqFontInfo(family, bold, italic), relaxed);
        EXPECT_STREQ(font ? Tpx().fontDict.GetFontName(font) : "none", expected) << family;
    }
    // Puts the family question to the engine directly, with the weight of 700 that the service
    // uses for bold requests.
    const TpxRef plain = AdoptTpx(
        Tpx().fontSet.FindFamilyFont(service.getFontEngine(), "DejaVu Sans", 700, false));
    EXPECT_STREQ(Tpx().fontDict.GetFontName(plain), "DejaVuSans-Bold");
}

TEST_F(FontServiceTest, CodePagesDecideInWhichEncodingsAFontIsDriven)
{
    using Ids = std::vector<FontEncodingId>;
    // The columns are the font's native encoding, the one the service picks, and the ones the font
    // can be driven in. The native encoding need not be picked: LiberationSerif is macRoman but is
    // opened in latin1. Symbol and ZapfDingbats part ways because encodingForHostFont answers
    // utf16 for a pi font before it looks at code pages.
    for (const auto& [name, native, chosen, supported] :
        {
            std::tuple{"LiberationSerif", macRoman, latin1,
                Ids{macRoman, latin1, latin2, cyrillic, greek, turkish, hebrew, vietnamese, utf16}},
            {"Courier", macRoman, latin1, {macRoman, latin1, latin2, cyrillic, greek, turkish}},
            {"NotoSansThai-Regular", thai, utf16, {thai, utf16}},
            {"NotoSansCJKsc-Regular", gbk, gbk, {gbk, utf16}},
            {"NotoSansCJKjp-Regular", shiftJIS, shiftJIS, {shiftJIS, utf16}},
            {"NotoSansDevanagari-Regular", unknown, fontSpecific, {fontSpecific, utf16}},
            {"Symbol", unknown, fontSpecific, {fontSpecific}},
            {"ZapfDingbats", unknown, utf16, {utf16}},
        }) {
        SCOPED_TRACE(name);
        const TpxRef font = hostFont(name);
        EXPECT_EQ(GetFontNativeEncodingId(font), native);
        EXPECT_EQ(GetFontEncodingId(service.encodingForHostFont(font)), chosen);
        Ids found;
        // The rows are collected in table order and compared as a vector, so the expected lists
        // must keep that order too.
        for (const xqFontEncoding& row : GetFontEncodingTable()) {
            EXPECT_TRUE(row.converter) << row.name.c_str();
            // Identity is left out here, so no expected list may name it.
            if (row.id != identity && FontSupportsEncoding(font, &row, 7))
                found.push_back(row.id);
        }
        EXPECT_EQ(found, supported);
    }
    EXPECT_EQ(xqFontService::findLocaleEncoding(xqLocaleId("de_DE"))->id, macRoman);
    // Encoding names are matched with their case: the lower-case spelling below is an unknown
    // encoding.
    EXPECT_EQ(xqFontService::encodingIdByName("Shift-JIS"), shiftJIS);
    EXPECT_EQ(
        errorOf([] { xqFontService::encodingIdByName("shift-jis"); }), FontError::unknownEncoding);
}

TEST_F(FontServiceTest, AMissingTypefaceGetsOneOfItsKindAndIsRemembered)
{
    // The replacement keeps the kind of face: sans for Arial, serif for Times New Roman, fixed
    // pitch for Courier New. For the last two rows the locale brings in a font of its script.
    for (const auto& [typeface, bold, locale, expected] : {
             std::tuple{"Arial", true, "", "LiberationSans-Bold"},
             {"Times New Roman", false, "", "LiberationSerif"},
             {"Courier New", false, "en_US", "LiberationMono"},
             {"MS Mincho", false, "ja_JP", "NotoSerifCJKjp-Regular"},
             {"Unheard Of", false, "th_TH", "NotoSansThai-Regular"},
         }) {
        const xqFontInfo request(typeface, bold);
        const xqFontItem* item = service.resolveFont(request, nullptr, locale);
        EXPECT_EQ(nameOf(item), expected);
        // The substitution is filed under the style key of the request as it was made, and its
        // value is the key of the font that really serves.
        EXPECT_EQ(service.getSubstitutions().at(request.getStyleKey()), item->getStyleKey());
        EXPECT_EQ(service.resolveFont(request, nullptr, ""), item);
    }
    // Five rows give five entries, so resolving each request a second time must not have added
    // another.
    EXPECT_EQ(service.getSubstitutions().size(), 5U);
    EXPECT_EQ(service.getLocaleTypefaces(""), xqLocaleFallbackList("root").getTypefaces());

    service.setScriptTypeface(ScriptCode::none, "DejaVu Serif");
    EXPECT_EQ(nameOf(service.resolveFont(xqFontInfo("Calibri"), FindFontEncodingById(latin1), "")),
        "DejaVuSerif");
    service.setScriptTypeface(ScriptCode::none, "");
    EXPECT_EQ(service.getDefaultFontInstance().getTypeface(), "Liberation Sans");
}

TEST_F(FontServiceTest, WithoutTheHostOnlyOpenFontsServe)
{
    const TpxRef font = hostFont("DejaVuSans-Bold");
    // With both flags off, a request for Arial finds no host font and ends in an error, while the
    // default and symbol instances below come back false without throwing.
    service.setFlag(xqFontService::embedByDefault, false);
    service.setFlag(xqFontService::fontLinking, false);
    EXPECT_EQ(errorOf([&] { service.createFontInstance(xqFontInfo("Arial"), tenPoints); }),
        FontError::noFont);
    EXPECT_FALSE(service.getDefaultFontInstance() || service.getSymbolFontInstance(tenPoints));

    // addHostFont does not ask whether host lookups are allowed, as itemFromHostFont does, so a
    // font can still be opened by hand here. It is then the one open font, and serves a plain
    // request of its own family as well as Arial.
    const xqFontItem* bold = service.addHostFont({}, font, latin1, EmbedMode::whole, false);
    EXPECT_EQ(service.resolveFont(xqFontInfo("DejaVu Sans"), nullptr, ""), bold);
    EXPECT_EQ(service.resolveFont(xqFontInfo("Arial"), nullptr, ""), bold);
    // The same typeface and style is open in latin1 already, so macRoman would be a second roman
    // encoding, which addHostFont turns down for editable output.
    EXPECT_EQ(service.addHostFont(*bold, font, macRoman, EmbedMode::whole, false), nullptr);
}

TEST_F(FontServiceTest, ACharacterKeepsSizeAndStyleInAnotherFont)
{
    const xqFontInstance helvetica = service.createScaledFontInstance(
        xqFontInfo("Helvetica", true), tenPoints, latin1, "", 0.5, 1);
    // The font has this character in latin1, so the very same instance comes back and no other
    // font is looked for.
    EXPECT_EQ(service.fontInstanceForCharacter(helvetica, U'é', ""), helvetica);
    const xqFontInstance thai = service.fontInstanceForCharacter(helvetica, U'ก', "");
    EXPECT_EQ(nameOf(thai.getFontInfo()), "NotoSansThai-Bold");
    EXPECT_EQ(thai.getHorizontalScale(), 0.5);
    // The locale decides between the regional cuts of a Han character: ko_KR leads to the Korean
    // font.
    EXPECT_EQ(nameOf(service.fontInstanceForCharacter(helvetica, U'骨', "ko_KR").getFontInfo()),
        "NotoSansCJKkr-Bold");
    // Here the request is bold and italic, and the result is Regular, just as in the relaxed host
    // lookup of the same family.
    EXPECT_EQ(nameOf(service.resolveFontForText(xqFontInfo("Times", true, true), "ก", 0, 0, "")),
        "NotoSansThai-Regular");
    EXPECT_EQ(nameOf(service.resolveFontForText(xqFontInfo("Times"), "∀", 0, 0, "")),
        "StandardSymbolsPS");
    // This code point is for private use, and no font is expected to have it; the answer is an
    // empty instance, not an error.
    EXPECT_FALSE(service.fontInstanceForCharacter(helvetica, U'\U0010FFFD', ""));
}

TEST_F(FontServiceTest, CheckMarksComeFromZapfDingbats)
{
    service.resolveFont(xqFontInfo(), nullptr, ""); // must not stand for all fonts without typeface
    const xqFontInstance marks = service.getSymbolFontInstance(tenPoints);
    EXPECT_EQ(marks.getTypeface(), "ZapfDingbats");
    // The glyph is 846 thousandths of the font size wide, which makes 8.46 at ten points.
    EXPECT_DOUBLE_EQ(marks.getCharWidth(U'4'), 8.46);
    // The digit is the code of the check mark in the font's own encoding, so both ways of asking
    // must end at one glyph.
    EXPECT_EQ(marks.getGlyphID(U'4'), marks.getGlyphID(U'✔'));
}

TEST_F(FontServiceTest, MapsChooseByStyleCharacterAndWhatIsMissing)
{
    service.addTypefaceMap("A_*_*", "Any_*_*", true);
    // This range and the next one describe the same characters in different spellings: case, the
    // U+ prefix, blanks, empty parts and order make no difference. The later map therefore takes
    // the place of this one, and "Wrong" must not turn up. For example 骨 is U+9AA8, inside
    // 4E00-9FFF, and goes to Han, while 'a' stays with the general map.
    service.addTypefaceMap("A_*_*", "Wrong", true, "U+4E00-u+9FFF,, 3000 ");
    service.addTypefaceMap("a_*_*", "Han_Normal_*", true, "3000,U+4E00-9FFF");
    // A star in the target keeps what the request had, so bold B becomes Heavy_Bold_Italic; normal
    // B does not match and is left alone.
    service.addTypefaceMap("B_bold_*", "Heavy_*_Italic", true);
    // A key with two parts where three are usual leaves bold C as it is and sends normal C to
    // Plain.
    service.addTypefaceMap("C_Bold", "Plain", true);
    // This map must stay idle because the host has DejaVu Sans, while the one for the absent Gone
    // is followed.
    service.addTypefaceMap("DejaVu Sans_*_*", "Unused", false);
    service.addFontMap("Gone_*_*", "Spare_*_*", false, true);
    for (const auto& [typeface, bold, character, expected] : {
             std::tuple{"A", true, U'\0', "Any_Bold_Normal"},
             {"A", true, U'a', "Any_Bold_Normal"},
             {"A", true, U'骨', "Han_Normal_Normal"},
             {"a", false, U'\u3000', "Han_Normal_Normal"},
             {"B", true, U'\0', "Heavy_Bold_Italic"},
             {"B", false, U'\0', "B_Normal_Normal"},
             {"C", true, U'\0', "C_Bold_Normal"},
             {"C", false, U'\0', "Plain_Normal_Normal"},
             {"DejaVu Sans", false, U'a', "DejaVu Sans_Normal_Normal"},
             {"Gone", true, U'a', "Spare_Bold_Normal"},
         }) {
        // applyFontMap rewrites the request in place, so each row needs a fresh one.
        xqFontInfo request(typeface, bold);
        service.applyFontMap(request, nullptr, character);
        EXPECT_EQ(request.getStyleKey().view(), expected);
    }
    // Both requests were mapped above, but the one that went through addFontMap is not listed as a
    // substitution.
    EXPECT_TRUE(service.getSubstitutions().contains("B_Bold_Normal"));
    EXPECT_FALSE(service.getSubstitutions().contains("Gone_Bold_Normal"));
}

TEST_F(FontServiceTest, SettingsDecideHowAFontIsEmbedded)
{
    const TpxRef font = hostFont("DejaVuSans");
    const xqFontInfo names(font.get());
    // Decides anew at each call, so that every change of a setting below shows at once.
    const auto mode = [&] { return service.decideEmbedding(font, names); };
    EXPECT_EQ(mode(), EmbedMode::whole);
    // This font is driven in utf16, which means a subset even while the threshold is zero.
    EXPECT_EQ(service.decideEmbedding(hostFont("NotoSansThai-Regular"), {}), EmbedMode::subset);
    service.addNeverEmbedName("DejaVuSans");
    EXPECT_EQ(mode(), EmbedMode::referenced);
    // From here the list of names always to embed counts and the other is ignored, so the font is
    // embedded although it is in both.
    service.setFlag(xqFontService::embedByDefault, false);
    service.addAlwaysEmbedName("DejaVu Sans");
    service.setSubsetThreshold(100);
    EXPECT_EQ(mode(), EmbedMode::subset);
    service.clearEmbedTechnologies();
    EXPECT_EQ(mode(), EmbedMode::referenced);

    service.setFlag(xqFontService::rasterizing, true);
    // The fallbacks must be set before the font is resolved, as their maps are added when a
    // rasterized item is opened. '7' is U+37, inside the range, so the item gives up its glyph and
    // Courier takes over; 'a' is outside and stays.
    service.setRasterFallbacks({{"Courier_*_*", "U+30-U+39"}});
    xqFontItem* item = service.resolveFont(names, nullptr, "");
    EXPECT_EQ(item->getEmbedMode(), EmbedMode::rasterized);
    EXPECT_TRUE(item->getGlyphIDChecked(U'a', true, "DejaVu Sans", false));
    EXPECT_FALSE(item->getGlyphIDChecked(U'7', true, "DejaVu Sans", false));
    EXPECT_EQ(nameOf(service.resolveFontForCharacter(names, U'7', false, "", "")), "Courier");

    service.setFlag(xqFontService::rasterizing, false);
    service.setFlag(xqFontService::fontLinking, false);
    // With no technology to embed, no rasterizing and no linking, there is no way left to use the
    // font.
    EXPECT_EQ(mode(), std::nullopt);
}

TEST_F(FontServiceTest, AScriptWithoutAFreeFontIsAWarning)
{
    const xqFontEncoding* row = FindFontEncodingById(hebrew);
    // Shows that the host does have a Hebrew font, so the failures below come from the replaced
    // routine alone.
    EXPECT_TRUE(service.hostFontForScript(row) && service.hostFontForScript(nullptr));
    const ReplacedRoutine none(
        Tpx().fontSet.FindScriptFont, [](TpxFontSet, std::int32_t) -> TpxFont { return nullptr; });
    EXPECT_EQ(errorOf([&] { service.hostFontForScript(row); }), FontError::noScriptSupport);
    // A missing gbk font is not an error, unlike a missing Hebrew one.
    EXPECT_FALSE(service.hostFontForScript(FindFontEncodingById(gbk)));
    service.setFlag(xqFontService::warnsOfMissingScripts, false);
    EXPECT_FALSE(service.hostFontForScript(row));
    // A typeface set for the script is used without the script search, which still finds nothing
    // here.
    service.setScriptTypeface(ScriptCode::hebrew, "DejaVuSans");
    EXPECT_EQ(service.hostFontForScript(row), hostFont("DejaVuSans").get());
}

}
