/*
 * Tests the Indic shaping in two ways. With whole Noto fonts, the glyphs and places are compared
 * with those of HarfBuzz. With the lookups taken out of the font, glyphs show the order in which a
 * syllable was written, and the requests to the font show which features cover which glyphs.
 * IndicShaper prepares the font for a block and hides what is blank, and `spell` turns short codes
 * into text. Further tests cover random text, fallback fonts, remembered syllables, the edit log
 * and the processor's queues.
 */
#include "forms/engine/shaping/scripts/indic/blocks.h"
#include "forms/engine/shaping/scripts/indic/processor.h"
#include "forms/engine/shaping/testing.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>
#include <sstream>

using namespace shaping;

namespace {

std::string nameOf(Tag tag)
{
    // The first letter of a tag is in its highest byte.
    return {char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag)};
}

std::string utf8(std::u32string_view text)
{
    // Only used to make failures readable.
    std::string bytes;
    return icu::UnicodeString::fromUTF32(reinterpret_cast<const UChar32*>(text.data()), text.size())
        .toUTF8String(bytes);
}

// In a Noto font that offers no newer model than the block's.
struct IndicShaper : TestShaper {
    explicit IndicShaper(const IndicBlock& indicBlock)
        : TestShaper(indicBlock.script == ScriptCode::tibetan ? "NotoSerifTibetan"
                : indicBlock.script == ScriptCode::sinhala
                ? "NotoSansSinhala"
                : std::string("NotoSans") + indicBlock.name)
        , block(indicBlock)
    {
        // The font may offer a newer model under a second tag. Changing its last character, as in
        // dev2 to dev0, hides that model in both tables, so that HarfBuzz, too, finds only the
        // older one. The block's own tag is left alone: devanagari2 keeps dev2.
        auto tables = font.ownTables();
        for (std::string* table : {&tables.gsub, &tables.gpos}) {
            for (const Tag tag : {"dev2"_tag, "mlm2"_tag, "ory2"_tag}) {
                // Replaces the first occurrence in each table.
                if (const auto at = table->find(nameOf(tag)); tag != block.tag && at != table->npos)
                    (*table)[at + 3] = '0';
            }
        }
        font.setTables(tables);
    }

    // Leaves the script in the font, with one feature that does nothing.
    void dropLookups()
    {
        using namespace std::string_literals;
        // The literals need their `s`: as plain C strings they would end at the first zero byte.
        // The block's tag is put in, so that the script is still found.
        font.setTables({.gsub = "\0\1\0\0\0\x0A\0\x1E\0\x2A\0\1"s + nameOf(block.tag)
                + "\0\x08\0\4\0\0\0\0\xFF\xFF\0\1\0\0\0\1aalt\0\x08\0\0\0\0\0\0"s});
    }
    void showLoneMarksOn(char32_t base)
    {
        // Attributes are floats, so the code point travels as the bits of one. Whoever reads it
        // has to cast the bits back and not convert the number.
        style.attributes["blmh"_tag] = std::bit_cast<float>(base);
    }

    bool isBlank(GlyphID glyph) const
    {
        // A space also stands in for a syllable of which the font left no glyph.
        return glyph == font.glyphOf(' ') || glyph == font.glyphOf(zeroWidthJoiner);
    }
    std::vector<GlyphID> visibleGlyphs(std::u32string_view text)
    {
        // The glyphs stay in the order of the line; only the blank ones go.
        shape(text);
        std::vector<GlyphID> visible = glyphs();
        std::erase_if(visible, [&](GlyphID glyph) { return isBlank(glyph); });
        return visible;
    }
    std::vector<GlyphID> glyphsOfHarfBuzz(std::u32string_view text) const
    {
        hb_buffer_t* buffer = hb_buffer_create();
        hb_buffer_add_utf32(
            buffer, reinterpret_cast<const std::uint32_t*>(text.data()), text.size(), 0, -1);
        // HarfBuzz takes an OpenType script tag from such a private language, here for instance
        // x-hbscdev2. This holds it to the model of the block, whatever else it would have chosen.
        hb_buffer_set_language(
            buffer, hb_language_from_string(("x-hbsc" + nameOf(block.tag)).c_str(), -1));
        // Fills in just what is still unset, so the language from above stays.
        hb_buffer_guess_segment_properties(buffer);
        // Drops the joiners from the result, as visibleGlyphs does on the other side.
        hb_buffer_set_flags(buffer, HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);
        hb_shape(font.font, buffer, nullptr, 0);
        std::vector<GlyphID> all;
        for (unsigned i = 0; i < hb_buffer_get_length(buffer); ++i)
            all.push_back(hb_buffer_get_glyph_infos(buffer, nullptr)[i].codepoint);
        // The glyphs were copied out before this, since the infos belong to the buffer.
        hb_buffer_destroy(buffer);
        return all;
    }

    // Only a reference, so the block must outlive the shaper; those in `blocks` last as long as
    // the program.
    const IndicBlock& block;
};

TEST(IndicScripts, GiveRealWordsTheGlyphsOfHarfBuzz)
{
    using namespace blocks;
    // Oriya's font counts on "calt", and on vowel signs in other places.
    for (const auto& [block, locale, percent] :
        std::initializer_list<std::tuple<const IndicBlock*, const char*, int>>{
            {&devanagari2, "hi", 99}, {&devanagari2, "mr", 99}, {&devanagari2, "ne", 99},
            {&devanagari, "hi", 99}, {&malayalam2, "ml", 99}, {&malayalam, "ml", 92},
            {&bengali, "bn", 99}, {&gurmukhi, "pa", 99}, {&gujarati, "gu", 99}, {&tamil, "ta", 99},
            {&telugu, "te", 99}, {&kannada, "kn", 99}, {&sinhala, "si", 99}, {&tibetan, "dz", 99},
            {&oriya2, "or", 88}}) {
        // The block settles both the font and the tag, so each row has a new shaper.
        IndicShaper shaper(*block);
        const auto words = realWords(locale, block->script, shaper.font);
        // Without enough words the percentage says little, and with none at all the check below
        // would pass.
        ASSERT_GT(words.size(), 200u) << locale;
        std::string others;
        std::size_t agreeing = 0;
        for (const std::u32string& word : words) {
            if (shaper.visibleGlyphs(word) == shaper.glyphsOfHarfBuzz(word))
                ++agreeing;
            else
                others += ' ' + utf8(word);
        }
        // In whole numbers, to avoid rounding: of 300 words at 99 percent, 297 must agree. The
        // words that differ are printed with a failure.
        EXPECT_GE(agreeing * 100, words.size() * percent) << nameOf(block->tag) << others;
    }
}

// The names of countries have few of these.
TEST(IndicScripts, JoinConsonantsAroundJoinersAndSubjoinedRas)
{
    using namespace blocks;
    for (const auto& [block, text] :
        std::initializer_list<std::pair<const IndicBlock*, std::u32string_view>>{
            {&malayalam2, U"സെര്\u200Dവര്\u200D"}, {&malayalam2, U"അയര്\u200Dലന്\u200Dഡ്"},
            {&malayalam2, U"നിയന്ത്രണം"}, {&malayalam2, U"സ്റ്റ്രീം"}, {&malayalam2, U"മന്ത്രോ"},
            {&bengali, U"ট্র্যাক"}, {&bengali, U"র\u200D্যাম"}, {&bengali, U"উত্\u200Dপন্ন"},
            {&sinhala, U"අනිවාර්යෙන්ම"}, {&sinhala, U"කාර්ය්\u200Dය"}, {&kannada, U"ವೆಸ್ಟ್\u200C"},
            {&kannada, U"ಮಿಕ್ಸ್\u200Cಟೆಕ್"}, {&kannada, U"ಚೈಲ್ಡ್\u200D"}, {&telugu, U"పిక్స్\u200Cబఫ్"}}) {
        // These run with the font's lookups in place, since the point is what the font joins or
        // keeps apart at a joiner.
        IndicShaper shaper(*block);
        EXPECT_EQ(shaper.visibleGlyphs(text), shaper.glyphsOfHarfBuzz(text)) << utf8(text);
    }
}

TEST(IndicScripts, PutMarksWhereHarfBuzzDoes)
{
    using namespace blocks;
    for (const auto& [block, text] :
        std::initializer_list<std::pair<const IndicBlock*, std::u32string_view>>{
            {&devanagari2, U"कुर्दिश केंद्र"}, {&gurmukhi, U"ਗੁਰਮੁਖੀ"}, {&malayalam2, U"ആന്റ് ടുബാഗോയും"},
            {&kannada, U"ಲಕ್ಷ್ಮಣ ಸ್ಪ್ಯಾನಿಷ್"}, {&tibetan, U"ཀོས་གླིང་ཚོམ"}}) {
        IndicShaper shaper(*block);
        // At this size one unit of the font is one unit of length, so the places can be compared
        // with HarfBuzz's without scaling.
        shaper.style.size = shaper.font.unitsPerEm;
        shaper.shape(text).buildSpans(true);
        // Owned by a pointer, because a failing ASSERT leaves the function early.
        const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(
            shapeWithHarfBuzz(shaper.style, text), hb_buffer_destroy);
        // The loop below compares by index, which means nothing if the counts differ.
        ASSERT_EQ(shaper.glyphs().size(), hb_buffer_get_length(buffer.get()));
        // Signs that take room are kerned a little differently.
        const float tolerance = shaper.style.size / 10;
        // `pen` sums the advances so far, as HarfBuzz gives offsets from the pen and drawnAt gives
        // places in the line.
        for (int i = 0, pen = 0; i < shaper.engine.getStrikeCount(); ++i) {
            const auto& place = hb_buffer_get_glyph_positions(buffer.get(), nullptr)[i];
            EXPECT_NEAR(shaper.drawnAt(i).x, pen + place.x_offset, tolerance) << block->name << i;
            // HarfBuzz counts y upwards and the drawn place downwards, hence the sign.
            EXPECT_NEAR(shaper.drawnAt(i).y, -place.y_offset, 1) << block->name << i;
            pen += place.x_advance;
        }
    }
}

// Characters are told by the last two hexadecimal digits of their codes. H is the halant, J and N
// are the joiners, _ is the no-break space and o the dotted circle.
std::u32string spell(const IndicBlock& block, std::string_view names)
{
    std::u32string text;
    std::istringstream words{std::string(names)};
    // In the order of the letters in "HJN_o" below; the two must change together.
    const char32_t named[] = {block.halant, zeroWidthJoiner, zeroWidthNonJoiner, 0x00A0, 0x25CC};
    for (std::string word; words >> word;) {
        // A single character must be one of the five names. Two digits are added to the start of
        // the halant's page of 256 codes: with the halant at 094D, 30 gives 0900 + 30 = 0930,
        // which is ra.
        text += word.size() == 1 ? named[std::string_view("HJN_o").find(word)]
                                 : (block.halant & ~0xFF) + std::stoi(word, nullptr, 16);
    }
    return text;
}

// One row of a table: the block, the text as `spell` reads it, and the result.
struct Spelled {
    const IndicBlock& block;
    const char* text;
    // Either glyphs, spelled like the text, or a list of feature requests, depending on the test.
    const char* expected;
};

TEST(IndicScripts, WriteSyllablesInTheOrderOfTheirFonts)
{
    using namespace blocks;
    // In the first row the vowel sign 3F moves to the front, ra and halant go behind the base 15
    // as a reph, and the three marks are sorted. An o in a result is the dotted circle under a
    // mark that found no base: in "15 3C 3C 02 02" the first nukta belongs to 15, and the other
    // marks each get a circle.
    for (const auto& [block, text, expected] : std::initializer_list<Spelled>{
             {devanagari, "30 H 15 3F 03 51 02", "3F 15 30 H 02 51 03"},
             {devanagari, "30 H J 15 3F", "3F 30 H 15"},
             {devanagari, "15 H 30 H 24 40", "15 H 30 H 24 40"},
             {devanagari, "15 H 30 H 30 H 30", "15 H 30 H 30 30 H"},
             {devanagari, "30 H 15 H", "15 H 30 H"},
             {devanagari, "15 H N 15 3F", "15 H 3F 15"},
             {devanagari, "15 J 15 3F", "15 3F 15"},
             {devanagari, "15 3C 3C 02 02", "15 3C o 3C o 02 o 02"},
             {devanagari, "15 H 3F", "15 H 3F o"},
             {devanagari, "05 51 03 02", "05 02 03 51"},
             {devanagari, "15 _ H 15 3F", "15 _ H 3F 15"},
             {devanagari2, "30 H 15 3F 02 52", "3F 15 52 30 H 02"},
             {devanagari2, "30 H 1F H 15 3F", "1F H 30 H 3F 15"},
             {devanagari2, "1F H 15 H 15 3F", "1F H 3F 15 H 15"},
             {devanagari2, "1F H 30 H 15 3F", "1F H 30 H 3F 15"},
             {devanagari2, "1F H 30 3F", "3F 1F H 30"},
             {devanagari2, "30 3C H 15", "30 3C H 15"},
             {devanagari2, "30 J H 15", "30 H 15"},
             {devanagari2, "30 H J 15", "30 H 15"},
             {devanagari2, "15 H N 15 3F", "15 H 3F 15"},
             {devanagari2, "3F 02 03 3D", "3F o 02 o 03 3D"},
             {bengali, "B0 H 95 H AC H AF CB 81", "C7 95 AC H B0 H AF H BE 81"},
             {bengali, "85 H AF BE", "85 AF H BE"},
             {bengali, "A4 H AE BF", "A4 H BF AE"},
             {bengali, "A4 H J 95 BF", "A4 H BF 95"},
             {bengali, "B0 N H AF", "B0 AF H"},
             {bengali, "B0 H 95 J C1", "B0 H 95 C1"},
             {bengali, "95 H AC H 95", "95 AC H H 95"},
             {bengali, "95 D7", "95 D7"},
             {bengali, "H AF H", "H AF H"},
             {gurmukhi, "15 H 30 H 2F 3F", "3F 15 30 H 2F H"},
             {gurmukhi, "15 H 30 3C 3F", "15 H 3F 30 3C"},
             {gurmukhi, "15 41 75 02", "15 41 75 02"},
             {gurmukhi, "15 02 51", "15 02 51"},
             {gujarati, "95 H J B0 BE", "95 H B0 BE"},
             {gujarati, "95 H B0 H A4", "95 B0 H H A4"},
             {oriya, "30 H 15 H 24 H 2F 4B 03 01", "47 15 2F H 30 H 3E 24 H 01 03"},
             {oriya, "4C", "47 o 57"},
             {oriya2, "30 H 15 H 5F 48", "47 15 56 30 H H 5F"},
             {oriya2, "15 H 2F 4C 03", "47 15 H 2F 03 57"},
             {tamil, "95 H B7 CA", "95 H C6 B7 BE"},
             {telugu, "15 H 15 H 15 H 15 H 15 48", "15 46 56 15 H 15 H 15 H 15 H"},
             {telugu, "15 H 24 43", "15 24 H 43"},
             {telugu, "15 H N 24 H 28 41", "15 H 24 41 28 H"},
             {telugu, "15 J H 24", "15 o H 24"},
             {kannada, "95 H 96 H 97 H 98 H 99 C0", "95 H 96 BF 97 H 98 H 99 H D5"},
             {kannada, "95 H J 96 H 97 H 98 H 99 H 9A", "95 H 96 H 97 98 H 99 H 9A H"},
             {kannada, "B0 H 95 CB 82", "95 C6 C2 D5 B0 H 82"},
             {kannada, "B0 J H 95", "B0 95 H"},
             {kannada, "95 H N 96 H", "95 H 96 H"},
             {kannada, "95 H 96 E2", "95 96 H E2"},
             {malayalam, "38 H 15 H 30 4A", "38 H 46 30 H 15 3E"},
             {malayalam, "15 H 32 H 2F H", "15 32 H 2F H H"},
             {malayalam2, "15 H 30 46", "46 H 30 15"},
             {malayalam2, "15 H 2F 62", "15 62 H 2F"},
             {sinhala, "BB H J 9A DD", "D9 9A BB H CF H"},
             {sinhala, "C3 H AD H J BB D9", "C3 H D9 AD H BB"},
             {sinhala, "9A H J BA H", "9A H BA H"},
             {sinhala, "9A H J", "9A H"},
             {tibetan, "43 B2 71 74 7E", "42 B7 B2 71 74 7E"},
             {tibetan, "40 76 40 80 40 81", "40 B2 80 40 80 40 81"},
             {burmese, "00 H 01 31 00 H", "00 H 01 31 00 H"},
         }) {
        IndicShaper shaper(block);
        // Without lookups no glyphs are joined or replaced, so the order of writing stays visible
        // in the result.
        shaper.dropLookups();
        // Must match the o that `spell` knows, or the expected circles would never appear.
        shaper.showLoneMarksOn(0x25CC);
        shaper.style.language = 43; // Hindi: else a no-break space is Roman
        // The expected text is turned into glyphs directly, without shaping, so it has to be
        // spelled in the final order.
        auto glyphs = shaper.glyphsOf(spell(block, expected));
        // The no-break space may be spelled in a result for the sake of the reader, but
        // visibleGlyphs leaves blank glyphs out, so both sides must.
        std::erase_if(glyphs, [&](GlyphID glyph) { return shaper.isBlank(glyph); });
        EXPECT_EQ(shaper.visibleGlyphs(spell(block, text)), glyphs)
            << nameOf(block.tag) << ' ' << text;
    }
}

TEST(IndicScripts, GiveEachFeatureItsGlyphs)
{
    using namespace blocks;
    // Each entry is a feature with its first and last glyph, counted from the start of the
    // syllable, and a bar ends a request. "rphf12" covers glyphs 1 and 2: for 30 H 15 the base is
    // written first, at 0, and the ra and halant follow it. Two bars with nothing between them are
    // a second pass of which only features left out here remained.
    for (const auto& [block, text, expected] :
        std::initializer_list<Spelled>{
            {devanagari, "30 H 15 H 30 3F", "blwf23 vatu03 akhn13 rphf45 |"},
            {devanagari, "15 3C H 37", "nukt02 half02 akhn03 haln02 |"},
            {devanagari, "15 H J", "half02 akhn01 haln01 |"},
            {devanagari, "15 H", "akhn00 haln01 |"},
            {devanagari2, "15 H", "nukt00 | akhn01 | rkrf01 | blwf01 | half00 | cjct01 | haln01 |"},
            {devanagari2, "30 H 15",
                "nukt00 | akhn02 | rphf12 | rkrf02 | blwf02 | half00 half22 | cjct02 | haln02 |"},
            {devanagari2, "15 H N",
                "nukt02 | akhn00 akhn22 | rkrf02 | blwf00 blwf22 | half00 half22 | cjct02 | haln02 "
                "|"},
            {bengali, "95 C7 95", "akhn11 init01 | akhn22 |"},
            {gurmukhi, "15 H 30", "akhn02 blwf12 vatu12 haln12 | |"},
            {oriya, "15 H 2F", "akhn02 pstf12 haln12 blwf02 pstf02 |"},
            {oriya2, "15 H 2C", "half01 akhn02 haln01 blwf02 pstf02 |"},
            {kannada, "95 H", "akhn00 | haln01 |"},
            {malayalam, "15 H 30", "pstf01 vatu01 akhn02 | |"},
            {malayalam, "28 H J", "akhn02 haln01 | |"},
            {malayalam2, "15 H 30", "pref01 akhn02 | |"},
            {sinhala, "BB H J 9A", "rphf13 vatu03 akhn03 | |"},
            {tibetan, "40 B1", "akhn01 ccmp01 |"},
        }) {
        IndicShaper shaper(block);
        shaper.dropLookups();
        std::string requests;
        // Set before shaping and called for each request, so the string grows in the order in
        // which the font is asked.
        shaper.fonts.onLayout = [&](const LayoutRequest& request) {
            // Only those for syllables, and without the features that all of a syllable has.
            if (shaper.engine.stage != 0 || request.ranges.empty())
                return;
            // The value isn't printed. First and last are written as one digit each, so a syllable
            // in this table must stay below ten glyphs.
            for (const auto& [tag, value, first, last] : request.ranges) {
                // Skips pres, abvs, blws and psts by their last letter. The bar is written even if
                // nothing else was in the request.
                if (!nameOf(tag).ends_with('s'))
                    requests += nameOf(tag) + char('0' + first) + char('0' + last) + ' ';
            }
            requests += "| ";
        };
        shaper.shape(spell(block, text));
        // The extra space matches the one that follows every bar.
        EXPECT_EQ(requests, expected + std::string(" ")) << nameOf(block.tag) << ' ' << text;
    }
}

TEST(IndicScripts, LoseNoCharacterButJoiners)
{
    using namespace blocks;
    // A fixed seed makes a failure repeatable. The standard fixes what this generator yields, and
    // the code uses its numbers directly.
    std::mt19937 random(21);
    for (const IndicBlock* block :
        {&devanagari, &devanagari2, &bengali, &gurmukhi, &gujarati, &oriya, &oriya2, &tamil,
            &telugu, &kannada, &malayalam, &malayalam2, &sinhala, &tibetan, &burmese}) {
        IndicShaper shaper(*block);
        shaper.dropLookups();
        std::u32string consonants, others;
        // Clears the low bits to find where the letters begin: a halant at 09CD gives 0980, the
        // start of Bengali. Tibetan is read from the start of its page and over 0xC0 codes instead
        // of 0x80.
        const char32_t first = block->halant & (block == &tibetan ? ~0xFF : ~0x7F);
        for (char32_t code = first; code < first + (block == &tibetan ? 0xC0 : 0x80); ++code) {
            // Ra and the consonants with below-base or post-base forms take the more intricate
            // paths, so they go in twenty times as often as the rest.
            const bool hangs = code == block->ra || block->belowBaseConsonants.holds(code)
                || block->postBaseConsonants.holds(code);
            // Assamese ra is written as the Bengali one, and Tibetan's stacks in two parts.
            if (code == 0x09F0 || CodeSet(U"\u0F43\u0F4D\u0F52\u0F57\u0F5C\u0F69").holds(code)
                || !shaper.font.glyphOf(code))
                continue;
            (block->consonants.holds(code) ? consonants : others).append(hangs ? 20 : 1, code);
        }
        for (int round = 0; round < 500; ++round) {
            std::u32string text, parts;
            // A zero is skipped, so a block without a nukta needs no special case.
            const auto sometimes = [&](unsigned percent, char32_t code) {
                if (code && random() % 100 < percent)
                    text += code;
            };
            // One to seven consonants, counted down, so that `count == 1` is the last of them.
            for (int count = 1 + random() % 7; count > 0; --count) {
                sometimes(95, consonants[random() % consonants.size()]);
                sometimes(8, block->nukta);
                // The non-joiner and the joiner are neighbours, 200C and 200D, so adding 0 or 1
                // picks one of them.
                sometimes(8, zeroWidthNonJoiner + random() % 2);
                sometimes(80, block->halant);
                sometimes(15, zeroWidthNonJoiner + random() % 2);
                // Signs mostly follow the last consonant, as in real text. The few behind earlier
                // ones break the syllable in the middle.
                for (int signs = 0; signs < 3; ++signs)
                    sometimes(count == 1 ? 70 : 4, others[random() % others.size()]);
            }
            for (const char32_t code : text) {
                // A split sign is written as its parts, so these are what must be found in the
                // result, not the sign itself.
                const auto split = std::ranges::find(block->splitSigns, code, &SplitVowel::sign);
                if (split == block->splitSigns.end()) {
                    parts += code;
                    continue;
                }
                const auto [a, b, c, d, e] = split->parts;
                parts += {a, b, c, d, e};
            }
            // Unused parts are zero. Joiners are the one thing that may get lost, and all other
            // characters used here lie below them.
            std::erase_if(
                parts, [](char32_t code) { return code == 0 || code >= zeroWidthNonJoiner; });
            auto expected = shaper.glyphsOf(parts), found = shaper.visibleGlyphs(text);
            std::ranges::sort(expected);
            std::ranges::sort(found);
            // Both lists have to be sorted for this. It counts repeats, so a letter that occurs
            // twice must be found twice, while glyphs beyond the expected ones are allowed. Their
            // order is left to the tests above.
            if (!std::ranges::includes(found, expected)) {
                ADD_FAILURE() << nameOf(block->tag) << ' ' << testing::PrintToString(text);
                // One example for a block is enough; the next block still runs.
                break;
            }
        }
    }
}

TEST(IndicScripts, AskTheFontWhatItJoins)
{
    // Keeps its lookups, as the result depends on whether the font has a conjunct.
    IndicShaper bengali(blocks::bengali);
    EXPECT_EQ(bengali.visibleGlyphs(U"ত্মি"), bengali.glyphsOfHarfBuzz(U"ত্মি"));
    EXPECT_EQ(bengali.visibleGlyphs(U"কে কে কেকে"), [&] {
        auto glyphs = bengali.glyphsOfHarfBuzz(U"কে কে কেকে");
        // visibleGlyphs has dropped the spaces, so they must go here as well.
        std::erase(glyphs, bengali.font.glyphOf(' '));
        return glyphs;
    }()) << "a word's first E has another form";
    // Whatever was shaped before.
    for (const std::u32string_view text : {U"(কে)", U"কে (কে)"}) {
        // Shaping another text first would leave its last letter behind in any state that isn't
        // reset, and the E would no longer seem to begin a word.
        bengali.shape(U"ক");
        // Both texts end in a bracket, E, ka and a bracket, so the third glyph from the end is the
        // E. HarfBuzz's first glyph for the bare word is the form it should have.
        EXPECT_EQ(bengali.visibleGlyphs(text).end()[-3], bengali.glyphsOfHarfBuzz(U"কে")[0]);
    }

    IndicShaper telugu(blocks::telugu);
    // The non-joiner stands between the conjunct and the next consonant, so it must keep the two
    // apart.
    EXPECT_EQ(telugu.visibleGlyphs(U"క్ష్\u200Cవ"), telugu.glyphsOfHarfBuzz(U"క్ష్\u200Cవ"));

    // Without these two in the font, khanda ta is spelled out, and only the joiner is dropped.
    IndicShaper old(blocks::bengali);
    old.dropLookups();
    old.font.lacks = U"ৎম\u200D";
    old.shape(U"ৎ ক্\u200Dম");
    // Compares all glyphs, not only the visible ones, so a joiner left in the line would fail.
    EXPECT_EQ(old.glyphs(), old.glyphsOf(U"ত্ ক্ম"));
}

TEST(IndicScripts, TakeAWholeSyllableFromTheFallbackFont)
{
    IndicShaper shaper(blocks::sinhala);
    const std::u32string_view text = U"ශ්\u200Dරී ක්\u200Dරෝ";
    // Shaped with the font as the main one, to have something to compare the fallback with.
    const auto expected = shaper.visibleGlyphs(text);
    const FontRecord latin("DejaVuSans");
    // The Latin font comes first, so the Sinhala letters must be looked for in the fallback. The
    // joiners in the text must not split a syllable between the two fonts.
    shaper.style = {.font = &latin, .fallback = &shaper.font};
    auto found = shaper.visibleGlyphs(text);
    // isBlank knows only the space of the shaper's own font, and these come from the Latin one.
    std::erase(found, latin.glyphOf(' '));
    EXPECT_EQ(found, expected);
}

TEST(IndicScripts, RememberSyllablesForOneFontOnly)
{
    IndicShaper shaper(blocks::devanagari2);
    // Two syllables, each joined into one glyph.
    EXPECT_EQ(shaper.visibleGlyphs(U"क्षक्ष").size(), 2u);
    // Has to come before the new tables are used: a syllable remembered from the first font would
    // still give one glyph where the second has three.
    shaper.fonts.context.reset(false);
    shaper.dropLookups();
    EXPECT_EQ(shaper.visibleGlyphs(U"क्ष").size(), 3u);
}

TEST(IndicScripts, RecordEachSyllableOnce)
{
    // Each record becomes its index, the count of characters and the count of glyphs.
    const auto recorded = [](const IndicBlock& block, std::u32string_view text) {
        IndicShaper shaper(block);
        shaper.dropLookups();
        std::vector<std::array<int, 3>> records;
        for (const EditRecord& record : shaper.shape(text).getEditLog().records())
            records.push_back({record.index, record.oldCount, record.newCount});
        return records;
    };
    using Records = std::vector<std::array<int, 3>>;
    // The first ka is one character and one glyph, so it has no record. The next syllable begins
    // at 1 and has five characters, of which the joiner leaves no glyph.
    EXPECT_EQ(recorded(blocks::devanagari2, U"कक्\u200Dषिक"), (Records{{1, 5, 4}}));
    // The first vowel sign is split, so 2 characters give 3 glyphs. The lone ka at 3 isn't
    // recorded, and the last syllable begins at 4.
    EXPECT_EQ(recorded(blocks::tamil, U"கொககி"), (Records{{0, 2, 3}, {4, 2, 2}}));
    std::u32string chain;
    for (int i = 0; i < 150; ++i)
        chain += U"क्";
    // The chain has 300 characters and no natural end, and is recorded as a syllable of 256 and
    // one of the remaining 44.
    EXPECT_EQ(recorded(blocks::devanagari, chain), (Records{{0, 256, 256}, {256, 44, 44}}));
}

TEST(IndicProcessor, MovesNodesBetweenQueues)
{
    using Queue = IndicProcessor::InternalQueue;
    // Fills one queue with A, B and C and the other with X, runs the move and reads the second
    // queue from front to back. What stays in the first isn't looked at.
    const auto afterwards = [](auto move) {
        Queue from, to;
        for (const char32_t code : {'A', 'B', 'C'})
            from.pushBack({code, 0, IndicProcessor::unclassified});
        to.pushBack({'X', 0, IndicProcessor::unclassified});
        // Lets a row pass either a member function, called on `from`, or a lambda that takes both
        // queues.
        std::invoke(move, from, to);
        std::string codes;
        while (!to.isEmpty())
            codes += static_cast<char>(to.popFront().code);
        return codes;
    };
    static constexpr auto isB = [](const IndicProcessor::Node& node) { return node.code == 'B'; };
    EXPECT_EQ(afterwards(&Queue::prependReversedTo), "CBAX");
    EXPECT_EQ(afterwards(&Queue::appendReversedTo), "XCBA");
    // C goes to the front of the other queue, and B stops the move and stays behind. From the
    // front, in the next row, only A moves, to the other queue's end.
    EXPECT_EQ(afterwards([](Queue& from, Queue& to) { from.moveBackUntil(to, isB); }), "CX");
    EXPECT_EQ(afterwards([](Queue& from, Queue& to) { from.moveFrontUntil(to, isB); }), "XA");
}

}
