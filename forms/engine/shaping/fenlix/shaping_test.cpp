/*
 * Checks the shaping engine from the outside, mostly through TestShaper. Real words and chosen
 * texts are compared with HarfBuzz glyph by glyph; other tests state the expected glyphs, widths
 * or counts themselves. For fonts that behave badly the tests build a GSUB table or damage the
 * font's own, and then check rules that must hold for any outcome: the log maps both ways, levels
 * agree and places are finite. buildSpans has to run before places are read, and it puts the
 * glyphs in visual order.
 */
#include "forms/engine/shaping/testing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace shaping;

namespace {

// What differs from HarfBuzz, if anything does. Places count from the first glyph's.
std::string difference(TestShaper& shaper, std::u32string_view text, bool withPlaces = true)
{
    // At a size equal to the units per em, one point is one font unit, so the places compare with
    // HarfBuzz's without scaling.
    shaper.style.size = shaper.font.unitsPerEm;
    shaper.shape(text).buildSpans(true);
    const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(
        shapeWithHarfBuzz(shaper.style, text), hb_buffer_destroy);
    const int count = static_cast<int>(hb_buffer_get_length(buffer.get()));
    // Has to come before the loop, which reads both glyph lists by the same index.
    if (count != shaper.engine.getStrikeCount())
        return "the number of glyphs";
    float pen = 0, start = 0;
    for (int i = 0; i < count; ++i) {
        if (hb_buffer_get_glyph_infos(buffer.get(), nullptr)[i].codepoint != shaper.glyphs()[i])
            return "glyph " + std::to_string(i);
        const hb_glyph_position_t& place = hb_buffer_get_glyph_positions(buffer.get(), nullptr)[i];
        const Offset ours = shaper.drawnAt(i);
        // y grows downwards here and upwards in HarfBuzz, so equal places add up to 0.
        const Offset error{ours.x - pen - place.x_offset, ours.y + place.y_offset};
        // The first glyph's error is taken off the others: a line that stands 40 units further
        // right as a whole gives no difference. Errors of up to one unit pass.
        start = i == 0 ? error.x : start;
        if (withPlaces && (std::abs(error.x - start) > 1 || std::abs(error.y) > 1))
            return "place " + std::to_string(i) + ": " + std::to_string(error.x - start) + ' '
                + std::to_string(error.y);
        pen += place.x_advance;
    }
    return "";
}

TEST(Shaping, GivesRealWordsTheGlyphsAndPlacesOfHarfBuzz)
{
    using enum ScriptCode;
    for (const auto& [font, locale, script, language] :
        std::initializer_list<std::tuple<const char*, const char*, ScriptCode, LanguageCode>>{
            {"NotoSans", "de", roman, 13}, {"NotoSerif", "vi", roman, 13},
            {"DejaVuSans", "fr", roman, 13}, {"NotoSans", "el", greek, 13},
            {"NotoSerif", "el", greek, 13}, {"DejaVuSans", "el", greek, 13},
            {"NotoSans", "ru", cyrillic, 13}, {"NotoSerif", "uk", cyrillic, 13},
            {"DejaVuSans", "ru", cyrillic, 13}, {"NotoSansHebrew", "he", hebrew, 21},
            {"NotoSansThai", "th", thai, 13}, {"NotoSansLao", "lo", lao, 13},
            {"NotoSansArabic", "ar", arabic, 1}, {"NotoSansArabic", "fa", arabic, 1},
            {"NotoNaskhArabic", "ar", arabic, 1}, {"NotoKufiArabic", "ar", arabic, 1},
            {"DejaVuSans", "ar", arabic, 1}, {"NotoSansKhmer", "km", khmer, 13}}) {
        TestShaper shaper(font);
        shaper.style.language = language;
        const auto words = realWords(locale, script, shaper.font);
        // Without enough words the comparison below would pass while testing next to nothing.
        ASSERT_GT(words.size(), 200u) << font;
        std::vector<std::string> differences;
        for (const std::u32string& word : words) {
            if (const std::string what = difference(shaper, word); !what.empty())
                differences.push_back(testing::PrintToString(word) + ' ' + what);
        }
        // One Persian word counts on "isol" being applied before "fina", against the order of the
        // font's lookups.
        const std::size_t percent = std::string_view(locale) == "fa";
        // The bool counts as 1 for Persian and 0 for the others, so 250 Persian words may have 2
        // differences and other languages none. differences[0] is read when the check fails, and
        // then there is at least one.
        EXPECT_LE(differences.size(), words.size() * percent / 100)
            << font << ' ' << locale << ' ' << differences[0] << '\n'
            << differences.back();
    }
}

// The texts are picked for what is hard to place: kerning pairs, ligatures, several marks on one
// letter, marks on the parts of a lam-alef, and stretched joins.
TEST(Shaping, PlacesLigaturesKerningAndMarksAsHarfBuzzDoes)
{
    const auto check
        = [](const char* font, LanguageCode language, std::vector<std::u32string> texts) {
              TestShaper shaper(font);
              shaper.style.language = language;
              for (const std::u32string& text : texts) {
                  // Both settings go on and off together, so that marks are also tried on letters
                  // that neither kern nor ligate.
                  for (const bool isOn : {true, false}) {
                      shaper.style.kerns = shaper.style.ligates = isOn;
                      EXPECT_EQ(difference(shaper, text), "")
                          << font << testing::PrintToString(text) << isOn;
                  }
              }
          };
    for (const char* font : {"NotoSans", "NotoSerif", "DejaVuSans"}) {
        check(font, 13,
            {U"AVATAR, To Wave: office waffles fly.", U"q\u0323\u0301 x\u0302\u0301y",
                U"V\u0302AT\u0302o", U"жд\u0301ёт Гд", U"ΑΥΛ λ\u0301α"});
    }
    check(
        "NotoSansHebrew", 21, {U"ש\u05B8לו\u05B9ם עו\u05B9ל\u05B8ם", U"ב\u05B0ר\u05B5אש\u05B4ית"});
    check("NotoSansKhmer", 13, {U"ទាំង", U"បារាំង", U"អាហ្ស៊ែរ", U"វ៉ាំង", U"ហ៊ើដ"});
    check("NotoSansThai", 13, {U"น้ำ ที่ปู่ ญี่ปุ่น กตัญญู ฎุป่ำ"});
    check("NotoSansArabic", 1, {U"بِسْمِ الرَحْمَنِ", U"لَاُ سَلَامٌ", U"كتـــاب", U"رَأَى وَرَدَ"});
    check("NotoNaskhArabic", 1, {U"لَاُ سَلَامٌ"});
    check("NotoSansSyriac", 13, {U"ܫܠܡܐ ܕܐ ܐܐ ܒܐܒ ܘܐ"});
}

// With the tables emptied, joined forms, ligatures and accented letters have to be found as
// characters of their own in the cmap.
TEST(Shaping, UsesTheCmapOfAFontWithoutLayoutTables)
{
    TestShaper shaper("DejaVuSans");
    shaper.font.setTables({});
    // The lacking characters force a substitute: e with U+0301 must become é, and U+06CC must
    // borrow the medial form of yeh and the final form of alef maksura.
    shaper.font.lacks = U"\u0301\u06CC";
    // In the first word seen is initial, lam and alef become one final ligature, and meem stands
    // alone because alef doesn't join onwards. In the second the vowel between lam and alef moves
    // behind their ligature.
    for (const auto& [text, forms] :
        std::initializer_list<std::pair<const char32_t*, const char32_t*>>{
            {U"سلام", U"\uFEB3\uFEFC\uFEE1"}, {U"لَا", U"\uFEFB\u064E"},
            {U"ب\u06CCب\u06CC", U"\uFE91\uFEF4\uFE92\uFEF0"},
            {U"e\u0301a\u0300 office", U"éà o\uFB03ce"}, {U"ש\u05C1", U"\uFB2A"}}) {
        shaper.shape(text);
        EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(forms));
    }
    shaper.style.language = 41;
    shaper.shape(U"fifl");
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"fi\uFB02")) << "Turkish keeps the dot";

    // A vowel is centred on its letter and clear of it, above or below.
    for (const char32_t vowel : {0x064E, 0x0650}) {
        shaper.shape(std::u32string{0x0637, vowel}).buildSpans(true);
        // Font boxes are scaled by ten to the units of drawnAt and moved to where the glyph is
        // drawn.
        const auto box = [&](int i) {
            const GlyphBox own = shaper.engine.getFontCache()
                                     .GetFont(&shaper.font)
                                     ->getGlyphBox(shaper.glyphs()[i]);
            const Offset at = shaper.drawnAt(i);
            return GlyphBox{at.x + 10 * own.xMin, at.y + 10 * own.yMin, at.x + 10 * own.xMax,
                at.y + 10 * own.yMax};
        };
        // In visual order the vowel of this right-to-left pair is glyph 0 and the letter glyph 1.
        // The width is the letter's alone, so twice the vowel's middle must equal it.
        EXPECT_NEAR(box(0).xMin + box(0).xMax, shaper.engine.getWidth(), 0.01);
        // y grows downwards: U+064E is above if the letter begins below the vowel's end, and
        // U+0650 is below if the vowel begins below the letter's end.
        EXPECT_GT(vowel == 0x064E ? box(1).yMin - box(0).yMax : box(0).yMin - box(1).yMax, 0.5);
    }
}

TEST(Shaping, FollowsTheStyle)
{
    TestShaper shaper("NotoSansHebrew");
    FontRecord latin("DejaVuSans");
    shaper.style.fallback = &latin;
    // Both fonts have to be used, since the main one no longer has b while the fallback does. The
    // font choice of the middle glyph tells which one was taken.
    shaper.font.lacks = U"b";
    FenlixImpl& engine = shaper.shape(U"אbב");
    EXPECT_EQ(shaper.glyphs(),
        (std::vector{shaper.font.glyphOf(U'א'), latin.glyphOf('b'), shaper.font.glyphOf(U'ב')}));
    EXPECT_EQ(engine.getStrike(1).runInfo.fontChoice, 1);
    // The question depends on the order of the fonts: the Latin one has both characters and needs
    // no help, the Hebrew one lacks b.
    EXPECT_TRUE(engine.needsSecondFont(&shaper.font, &latin, U"אb", 1, 13));
    EXPECT_FALSE(engine.needsSecondFont(&latin, &shaper.font, U"אb", 1, 13));

    const auto shapes = [&](const char32_t* text, std::u32string_view expected) {
        shaper.shape(text);
        return std::ranges::equal(
            shaper.glyphs(), expected, {}, {}, [&](char32_t c) { return latin.glyphOf(c); });
    };
    shaper.style = {.font = &latin, .digits = 2};
    // The point between digits becomes the Arabic decimal separator and the percent sign follows
    // the digits, but the full stop at the end stays.
    EXPECT_TRUE(shapes(U"1.5%.", U"١٫٥٪."));
    // A bracket in right-to-left text takes the glyph of its mirror image.
    EXPECT_TRUE(shapes(U"א(", U"א)"));
    shaper.style = {.font = &latin, .language = 41, .capitalization = Capitalization::titleCase};
    EXPECT_TRUE(shapes(U"ii ai", U"İi Ai"));
    shaper.style.capitalization = Capitalization::lowerCase;
    EXPECT_TRUE(shapes(U"İI", U"iı"));
    shaper.style = {.font = &latin,
        .capitalization = Capitalization::smallCaps,
        .position = ScriptPosition::superscript};
    // Both letters use capital glyphs. The one that was lower case is scaled twice, for small
    // capitals and for the superscript, which makes 0.4081.
    EXPECT_TRUE(shapes(U"aB", U"AB"));
    EXPECT_FLOAT_EQ(engine.getStrike(0).runInfo.sizeScale, 0.7f * 0.583f);
    // Negative, because a superscript is raised and y grows downwards.
    EXPECT_FLOAT_EQ(engine.getStrike(1).y, -3.3f);
    shaper.style = {.font = &latin};
    const float width = shaper.shape(U"fin").getWidth();
    shaper.style.tracking = 0.1f;
    EXPECT_TRUE(shapes(U"fin", U"fin")) << "tracking breaks ligatures up";
    // Three separate letters have two gaps, and each adds 1.
    EXPECT_NEAR(engine.getWidth(), width + 2, 0.1);

    shaper.style = {.font = &latin};
    const float upright = shaper.shape(U"nn").getWidth();
    shaper.style.slant = -30;
    // The upright width shrinks by the cosine of 30 degrees, the root of 0.75, and each of the two
    // letters gains 5, which is 10 times the sine.
    EXPECT_NEAR(shaper.shape(U"nn").getWidth(), upright * std::sqrt(0.75f) + 2 * 5, 0.001);
}

TEST(Shaping, TakesTheScriptsDefaultFontWhereTheContextAllowsIt)
{
    // Answers a single key by setting the second of the 16-bit values it is given, and leaves
    // other questions unanswered.
    struct : IWRClient {
        void query(Tag, Tag key, void* value, std::size_t) override
        {
            if (key == "gsfb"_tag)
                static_cast<std::uint16_t*>(value)[1] = 1;
        }
    } allowing;
    TestShaper shaper("NotoSans");
    FontRecord hebrew("NotoSansHebrew");
    shaper.fonts.installed = {&hebrew};
    shaper.shape(U"aא");
    // Without a client that allows it, the main font keeps the Hebrew letter, although an
    // installed font has it.
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"aא"));
    shaper.fonts.context.setClient(&allowing);
    shaper.engine.setFontContext(&shaper.fonts.context);
    // A negative choice stands for a script's default font; the style's own fonts count from 0.
    EXPECT_LT(shaper.shape(U"aאb").getStrike(1).runInfo.fontChoice, 0);
    EXPECT_EQ(shaper.glyphs(),
        (std::vector{shaper.font.glyphOf('a'), hebrew.glyphOf(U'א'), shaper.font.glyphOf('b')}));
}

TEST(Shaping, AsksForFormsByPlaceInTheWord)
{
    TestShaper shaper("NotoSans");
    auto tables = shaper.font.ownTables();
    // Renaming the feature makes small capitals show up as medial forms, so that a changed glyph
    // reveals which letters were asked for them. Both tags have four bytes, so the offsets in the
    // table stay right.
    for (std::size_t at; (at = tables.gsub.find("smcp")) != std::string::npos;)
        tables.gsub.replace(at, 4, "medi");
    shaper.font.setTables(tables);
    const std::u32string text = U"abcd ex";
    shaper.setText(text).addFeatureRange("_APF"_tag, featureOn, 0, 6);
    shaper.engine.shapeText(0);
    // Of "abcd" just b and c are inside the word; a begins it and d ends it. "ex" has no letter
    // inside.
    for (int i = 0; i < std::ssize(text); ++i)
        EXPECT_EQ(shaper.glyphs()[i] != shaper.font.glyphOf(text[i]), i == 1 || i == 2) << i;
}

TEST(Shaping, PutsInWhatTheClientAdds)
{
    TestShaper shaper("DejaVuSans");
    // More than the 64 characters that the engine first makes room for, so it has to ask a second
    // time.
    shaper.client.replacement.assign(100, 'x');
    FenlixImpl& engine = shaper.setText(U"a\x18\uFFFC-");
    engine.setLinePrefix(U">");
    engine.setLineSuffix(U"-!");
    // The result counts the text as it was set, without the replacement, the prefix and the
    // suffix.
    EXPECT_EQ(engine.shapeText(0), 4);
    // One for the prefix, one for a, 100 for the replacement, one for the object, one for the
    // hyphen and one for "!": the suffix's own hyphen is dropped because the text ends with one.
    ASSERT_EQ(engine.getStrikeCount(), 105);
    EXPECT_NEAR(engine.getAdvance(102), 22, 0.001)
        << "an object is asked for by its place in the text";
    // Character 2 is the object: before it stand the prefix, a and the 100 replaced characters,
    // which fill 0 to 101.
    EXPECT_EQ(engine.getEditLog().MapCharToGlyph({2, 0}).index, 102);

    shaper.setText(U"").setLinePrefix(U">");
    // An empty text has no character to carry the prefix, so nothing is shaped.
    engine.shapeText(withMarkPass);
    EXPECT_EQ(engine.getStrikeCount(), 0);
    EXPECT_EQ(engine.setLinePrefix(std::u32string(255, 'x')), Result::badCount);

    // Markers disturb neither kerning nor ligatures.
    const float width = shaper.shape(U"AVfi").getWidth();
    EXPECT_FLOAT_EQ(shaper.shape(U"A\u200E\u200EVf\u200Ei").getWidth(), width);
    // The two markers after A remain as glyphs of their own, while the one between f and i is
    // merged into the ligature, which leaves five glyphs.
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"A  V\uFB01"));
    // A marker takes the x of the glyph behind it, so the first of the two stands where V does.
    EXPECT_EQ(engine.getStrike(1).x, engine.getStrike(3).x);
}

// Rules that hold after any shaping: as many characters as glyphs, a valid glyph for each
// character of the text and the reverse, equal levels, and finite places. buildSpans has to be
// called before.
void expectTrueLog(TestShaper& shaper, std::u32string_view text)
{
    FenlixImpl& engine = shaper.engine;
    const int count = engine.getStrikeCount();
    ASSERT_EQ(engine.chars.getCount(), count);
    for (int i = 0; i < std::ssize(text); ++i) {
        const int glyph = engine.getEditLog().MapCharToGlyph({i, 0}).index;
        ASSERT_TRUE(glyph >= 0 && glyph < count) << i;
    }
    for (int i = 0; i < count; ++i) {
        const int character = engine.getEditLog().MapGlyphToChar({i, 0}).index;
        ASSERT_TRUE(character >= 0 && character < std::ssize(text)) << i;
        ASSERT_EQ(engine.chars.at(i).level, engine.getStrike(i).runInfo.level);
        // The sum of x and y is not finite if either of them isn't, so one check covers both.
        ASSERT_TRUE(std::isfinite(shaper.drawnAt(i).x + shaper.drawnAt(i).y));
    }
}

// A GSUB table whose features all put that many times `output` for any of the first 6,000 glyphs.
std::string tableThatMultiplies(int copies, GlyphID output,
    const std::vector<std::string_view>& features = {"calt", "ccmp", "fina", "init", "isol", "liga",
        "locl", "medi", "rlig", "pref", "blwf", "jalt"})
{
    constexpr int glyphs = 6000;
    const int count = static_cast<int>(features.size());
    std::string table;
    // Writes 16-bit numbers with the high byte first, as OpenType tables need them.
    const auto put = [&](std::initializer_list<int> numbers, int times = 1) {
        for (; times > 0; --times) {
            for (const int number : numbers)
                table += {static_cast<char>(number >> 8), static_cast<char>(number)};
        }
    };
    // 10 bytes of header, 24 for the script list with its one shared script, and 2 for each
    // feature index. With 12 features the feature list starts at 58 and the lookup list at 138.
    const int featureList = 10 + 24 + 2 * count;
    put({1, 0, 10, featureList, featureList + 8 + 6 * count, 2});
    for (const char* script : {"DFLT", "arab"}) {
        table += script;
        // Both scripts point to the same script table, 14 bytes into the list: 2 for the count and
        // 6 for each of the two records.
        put({14});
    }
    put({4, 0, 0, 0xFFFF, count});
    // Runs one number further than there are features: the last one, equal to the count, is
    // already the length of the feature list that starts there.
    for (int index = 0; index <= count; ++index)
        put({index});
    for (const std::string_view feature : features) {
        table += feature;
        // All features share one table behind their records, so they all run the same lookup.
        put({2 + 6 * count});
    }
    // The shared feature with its one lookup, then the lookup list, and in it a lookup of type 2,
    // which replaces one glyph by a sequence.
    put({0, 1, 0, 1, 4, 2, 0, 1, 8});
    put({1, 6 + 2 * glyphs, glyphs});
    // Every glyph points to the same sequence, which follows the 6 bytes of the subtable's start,
    // these offsets and the 10 bytes of coverage.
    put({16 + 2 * glyphs}, glyphs);
    // One coverage range for all the glyphs, then the length of the sequence. A length of 0
    // deletes the glyph.
    put({2, 1, 0, glyphs - 1, 0, copies});
    put({static_cast<int>(output)}, copies);
    return table;
}

TEST(Shaping, StandsFontsThatDeleteOrMultiplyEveryGlyph)
{
    for (const int copies : {0, 4}) {
        TestShaper shaper("DejaVuSans");
        shaper.font.setTables({.gsub = tableThatMultiplies(copies, shaper.font.glyphOf(U'ب'))});
        for (const std::u32string& text :
            {std::u32string(U"a"), {U"ab\u200Ec\u200E\u200E"}, {U"\u200E\u0301سَلام \u200Eبب"},
                {U"\u200Eក្រេ น้ำ\tܐܒ"}, std::u32string(100, U'ب')}) {
            for (const int method : {0, 3}) {
                SCOPED_TRACE(testing::PrintToString(std::tuple(copies, text, method)));
                FenlixImpl& engine = shaper.shape(text, 0xE000 | method, 100);
                int markers = 0;
                for (int i = 0; i < engine.getStrikeCount(); ++i)
                    markers += engine.getStrike(i).glyphKind == GlyphKind::marker;
                // Markers are held out of the passes, so a font that deletes or multiplies
                // everything must leave their number as it was.
                EXPECT_EQ(markers, std::ranges::count(text, 0x200E));
                // A dozen features that each make four of one would grow without end if repeated
                // on their own output; this bounds the growth.
                EXPECT_LT(engine.getStrikeCount(), 32 * std::ssize(text) + 400);
                if (text.size() == 100) {
                    // With four copies the 100 letters must become more, and with none they must
                    // not.
                    EXPECT_EQ(engine.getStrikeCount() > 100, copies > 0);
                }
                engine.buildSpans(true);
                expectTrueLog(shaper, text);
            }
        }
    }
}

TEST(Shaping, KeepsWhatAFontMakesOfIndicSyllables)
{
    for (const char* tag : {"dev2", "deva", "taml"}) {
        for (const int copies : {0, 2, 4}) {
            SCOPED_TRACE(testing::Message() << tag << copies);
            TestShaper shaper("NotoSansDevanagari");
            // Two copies come with a single feature, so that the number of glyphs can be foretold;
            // the other cases load many features to strain the syllable code.
            std::string table = tableThatMultiplies(copies, 100,
                copies == 2 ? std::vector<std::string_view>{"pres"}
                            : std::vector<std::string_view>{
                                "nukt", "akhn", "rphf", "blwf", "half", "cjct", "rkrf", "pres"});
            // Swaps the second script's tag for an Indic one. The length is the same, so the
            // offsets still fit.
            shaper.font.setTables({.gsub = table.replace(table.find("arab"), 4, tag)});
            for (const std::u32string_view text : {U"र्ट्किं क्\u200D क\u200D", U"கொ க்\u200Dஷே"}) {
                EXPECT_LT(shaper.shape(text).getStrikeCount(), 64 * std::ssize(text));
                shaper.engine.buildSpans(true);
                expectTrueLog(shaper, text);
            }
            if (copies == 2 && tag[0] == 'd') {
                // Three characters doubled exactly once make 6; a feature applied twice or left
                // out would give another number.
                EXPECT_EQ(shaper.shape(U"किं").getStrikeCount(), 6);
            }
        }
    }
}

TEST(Shaping, KeepsTheStretchedPairsThatHaveRoom)
{
    TestShaper shaper("DejaVuSans");
    const GlyphID wide = shaper.font.glyphOf('W');
    // Each half of a stretched pair turns into a W, which makes the pairs countable without
    // changing the number of glyphs.
    shaper.font.setTables({.gsub = tableThatMultiplies(1, wide, {"strl", "strr"})});
    const std::u32string text = U"ببب ببب ببب";
    const float natural = shaper.shape(text).getWidth();
    // One unit of room is too little for a wide pair and 100 is enough for one in each of the
    // three words. The line has to reach its full width either way.
    for (const auto& [room, pairs] : {std::pair{1.0f, 0}, {100, 3}}) {
        EXPECT_NEAR(shaper.shape(text, 0xE006, natural + room).getWidth(), natural + room, 0.01);
        EXPECT_EQ(std::ranges::count(shaper.glyphs(), wide), 2 * pairs);
        expectTrueLog(shaper, text);
    }
}

TEST(Shaping, KeepsTheLogTrueForAnyTextAndDamagedTables)
{
    // Besides ordinary text there are controls, lone joiners, a surrogate, a value beyond Unicode
    // and 300 marks in a row.
    const std::u32string pieces[] = {U"ffi", U"AV", U" ", U"\t", U"\b", U"\u2001", U"\u0301",
        U"\u200E", U"\u200D", U"\u200C", U"\u200B", U"\x18", U"\uFFFC", U"لا", U"سلم", U"\u064E",
        U"\u0651", U"ـ", U"\u0601", U"\u06DD", U"12", U"ש\u05C1", U"น้ำ", U"ក្រេ", U"\u17D2", U"ܐ",
        U"कि", U"\uFE01", {0xD800}, {0xFFFFFFFF}, std::u32string(300, 0x0651)};
    // The fixed seed gives the same sequence of numbers on each run, so that a failure can be
    // repeated.
    std::mt19937 random(3);
    for (const char* font : {"DejaVuSans", "NotoSansArabic", "NotoNastaliqUrdu", "NotoSansKhmer"}) {
        TestShaper shaper(font);
        for (int round = 0; round < 120; ++round) {
            // Rounds 0 to 79 use the font as it is. Round 80 takes its tables away, and from 85 on
            // every fifth round overwrites 20 random bytes in each, starting from the font's own
            // tables so that damage doesn't pile up.
            if (round >= 80 && round % 5 == 0) {
                auto tables = shaper.font.ownTables();
                for (std::string* table : {&tables.gdef, &tables.gsub, &tables.gpos}) {
                    for (int hits = 0; hits < 20; ++hits)
                        (*table)[random() % table->size()] = static_cast<char>(random());
                }
                shaper.fonts.context.reset(false);
                shaper.font.setTables(round == 80 ? FontRecord::Tables() : tables);
            }
            std::u32string text;
            // Up to 13 pieces, and sometimes none, so that an empty text is tried as well.
            for (int count = random() % 14; count > 0; --count)
                text += pieces[random() % std::size(pieces)];
            SCOPED_TRACE(font + (' ' + std::to_string(round)));
            FenlixImpl& engine
                = shaper.setText(text, (random() & 0xF800) | random() % 10, random() % 300);
            engine.setTabs(30, 0);
            engine.addTabStop(TabKind(random() % 4), 0, U".-", 50);
            engine.shapeText(withMarkPass);
            engine.buildSpans(true);
            expectTrueLog(shaper, text);
        }
    }
}

TEST(Shaping, GivesFinitePlacesForAbsurdMetrics)
{
    // Scales that make a division by the units per em give infinity, overflow, a changed sign or
    // almost nothing.
    for (const float unitsPerEm : {0.0f, 1e-30f, -1.0f, 1e30f}) {
        TestShaper shaper("NotoSansArabic");
        shaper.font.unitsPerEm = unitsPerEm;
        // Without tables the places of marks are worked out from glyph boxes, which puts the odd
        // scale into more of the sums.
        shaper.font.setTables({});
        // The low digits of the options choose how the line is fitted, so each of these ways meets
        // each scale, with a tab, digits and blanks at the end.
        for (int method = 0; method <= 8; ++method) {
            shaper.shape(U"سَلام\t\u06DD١٢ بِب بب  ", 0xE000 | method, 200).buildSpans(true);
            for (int i = 0; i < shaper.engine.getStrikeCount(); ++i)
                ASSERT_TRUE(std::isfinite(shaper.drawnAt(i).x + shaper.drawnAt(i).y))
                    << unitsPerEm << ' ' << method;
        }
    }
}

TEST(Shaping, PutsMixedDirectionsInVisualOrder)
{
    TestShaper shaper("DejaVuSans");
    FenlixImpl& engine = shaper.shape(U"אב ab 12 ג");
    // Asked for before the spans are built, so that the last check fails if these places were
    // handed out again after the reordering.
    engine.getGlyphPositions();
    engine.buildSpans(true);
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"ג ab 12 בא"));
    // The digits follow Latin letters and join their direction, so "ab 12" is one span between two
    // Hebrew ones.
    EXPECT_EQ(engine.getSpans().size(), 3u);
    // The first character is drawn last, at index 9. It begins at the right edge of its glyph,
    // hence 100 percent.
    EXPECT_EQ(engine.getEditLog().MapCharToGlyph({0, 0}), (LogPosition{9, 100}));
    EXPECT_EQ(engine.getEditLog().MapCharToGlyph({4, 0}).index, 3);
    EXPECT_TRUE(std::ranges::is_sorted(engine.getGlyphPositions(), {}, &GlyphPlace::x));
}

}
