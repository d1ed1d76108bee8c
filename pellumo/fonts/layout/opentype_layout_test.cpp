/*
 * Checks the layout against HarfBuzz on one test font, and against expected results for ranges,
 * alternates, languages and damaged tables. The fixture turns letters into glyphs with the font's
 * character map, and textOf turns them back, so that a substitution shows up as a change of
 * letters. `ours` and `harfBuzz` bring both results into the same form, three numbers a glyph in
 * font units, which can be compared directly. Random numbers have fixed seeds, so a failure can be
 * repeated.
 */
#include "pellumo/fonts/layout/testing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace pellumo::fonts;

namespace {

class Lookups : public testing::Test {
protected:
    ~Lookups() override
    {
        hb_font_destroy(font);
        hb_face_destroy(face);
        hb_blob_destroy(file);
    }

    PlainRun runOf(std::string_view text) const
    {
        PlainRun run;
        for (const char letter : text) {
            hb_codepoint_t glyph = 0xFFFFFFFF;
            hb_font_get_nominal_glyph(font, letter, &glyph);
            // A '?' becomes a number that is no glyph, which textOf shows as '?' again.
            run.items.push_back({letter == '?' ? 0xFFFFFFFF : glyph});
        }
        return run;
    }

    static std::string textOf(const PlainRun& run)
    {
        std::string text;
        for (const auto& item : run.items) {
            // The string has 56 characters for glyphs 0 to 55, so glyph 1 is a, 27 is A and 53 is
            // 1.
            text += item.glyph > 55
                ? '?'
                : ".abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ123"[item.glyph];
        }
        return text;
    }

    // Glyph, x and y of each.
    std::vector<long> ours(const std::string& text, const std::vector<OpenTypeTag>& features)
    {
        PlainRun run = runOf(text);
        run.layOut(layout, TpxLayoutStage::substitution, features);
        run.layOut(layout, TpxLayoutStage::positioning, features);
        std::vector<long> result;
        long pen = 0;
        for (const auto& item : run.items) {
            const bool attached = item.attachedTo >= 0;
            // Three numbers are stored for each glyph, so x and y of item 2 are at 7 and 8. The
            // item it is attached to must come earlier, as its place is read from the result.
            const long x = attached ? result[3 * item.attachedTo + 1] : pen;
            const long y = attached ? result[3 * item.attachedTo + 2] : 0;
            result.insert(result.end(),
                {item.glyph, x + std::lround(item.offset.x * 1000),
                    y + std::lround(item.offset.y * 1000)});
            const long advance = hb_font_get_glyph_h_advance(font, item.glyph);
            // An attached glyph with an advance of its own, as in cursive joining, moves the pen
            // on from where it stands. For a mark without one, the pen stays with the line.
            if (attached && advance)
                pen = result[result.size() - 2];
            pen += advance + std::lround(item.extraAdvance * 1000);
        }
        return result;
    }

    std::vector<long> harfBuzz(const std::string& text, const std::vector<OpenTypeTag>& tags) const
    {
        hb_buffer_t* buffer = hb_buffer_create();
        hb_buffer_add_utf8(buffer, text.c_str(), -1, 0, -1);
        hb_buffer_set_script(buffer, HB_SCRIPT_LATIN);
        hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
        std::vector<hb_feature_t> features;
        for (const OpenTypeTag tag : tags)
            features.push_back({tag, 1, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
        hb_shape(font, buffer, features.data(), static_cast<unsigned>(features.size()));
        std::vector<long> result;
        long pen = 0;
        for (unsigned i = 0; i < hb_buffer_get_length(buffer); ++i) {
            const auto& place = hb_buffer_get_glyph_positions(buffer, nullptr)[i];
            // Offsets from HarfBuzz are relative to the pen, so it is added to x; a horizontal run
            // needs none for y.
            result.insert(result.end(),
                {hb_buffer_get_glyph_infos(buffer, nullptr)[i].codepoint, pen + place.x_offset,
                    place.y_offset});
            pen += place.x_advance;
        }
        hb_buffer_destroy(buffer);
        return result;
    }

    std::string substituted(PlainRun run, OpenTypeTag feature, OpenTypeTag script = "latn"_tag,
        OpenTypeTag language = "dflt"_tag)
    {
        run.layOut(layout, TpxLayoutStage::substitution, {&feature, 1}, script, language);
        return textOf(run);
    }

    hb_blob_t* file = hb_blob_create_from_file("pellumo/fonts/layout/testdata/lookups.ttf");
    hb_face_t* face = hb_face_create(file, 0);
    hb_font_t* font = hb_font_create(face);
    OpenTypeLayout layout{readLayoutTables(face), 1000, 56};
};

TEST_F(Lookups, OfEveryFormatDoWhatHarfBuzzDoes)
{
    // Several features at once, whose lookups must run in the font's order and not in that of the
    // request. The loop below adds each feature alone.
    std::vector<std::vector<OpenTypeTag>> requests{
        {"mrks"_tag, "ligs"_tag}, {"ligs"_tag, "sng2"_tag, "par1"_tag, "pos1"_tag}};
    for (const OpenTypeTag tag : layout.featureTags("latn"_tag, "dflt"_tag))
        requests.push_back({tag});
    // Without the font there would be hardly any requests, and the comparison would prove little.
    ASSERT_GT(requests.size(), 30u);

    const char* pieces[]
        = {"a", "a", "b", "c", "d", "e", "x", "y", "1", "2", "3", "ab", "abcd", "xa", "by", "cy"};
    std::mt19937 random(1);
    for (const auto& features : requests) {
        int changed = 0;
        for (int round = 0; round < 150; ++round) {
            std::string text = "z";
            while (text.size() < 14)
                text += pieces[random() % std::size(pieces)];
            const auto expected = harfBuzz(text, features);
            ASSERT_EQ(ours(text, features), expected) << text << ' ' << std::hex << features[0];
            // Counts the texts that the features change. If there were none, agreeing with
            // HarfBuzz would mean nothing.
            changed += expected != ours(text, {});
        }
        EXPECT_GT(changed, 0) << std::hex << features[0];
    }
}

TEST_F(Lookups, FindTheLetterOfThousandsOfMarksInFewSteps)
{
    // Walking back from each mark over all marks before it would take about 50 million steps,
    // 10,000 * 9,999 / 2.
    PlainRun run = runOf("ba" + std::string(10'000, '2'));
    run.layOut(layout, TpxLayoutStage::positioning, std::array{"mrks"_tag});
    EXPECT_EQ(run.items.back().attachedTo, 1);
}

TEST_F(Lookups, KeepToRangesValuesAndLanguages)
{
    PlainRun run = runOf("abab");
    run.first = 1;
    EXPECT_EQ(substituted(run, "ligs"_tag), "abA");
    // The second pair has its b at 3, outside the range, so no ligature is made.
    run.last = 2;
    EXPECT_EQ(substituted(run, "ligs"_tag), "abab");
    // Only the items are replaced. The range from 1 to 2 stays, so x and y serve as context but
    // are not changed.
    run.items = runOf("xaby").items;
    EXPECT_EQ(substituted(run, "sc11"_tag), "xghy") << "a context may lie outside the range";
    run.value = 3;
    EXPECT_EQ(substituted(run, "alts"_tag), "xwby");
    run.value = 4;
    EXPECT_EQ(substituted(run, "alts"_tag), "xaby");

    EXPECT_EQ(substituted(runOf("a?bab"), "ligs"_tag), "a?bA");
    EXPECT_EQ(substituted(runOf("a"), "sng2"_tag, "latn"_tag, "TRK "_tag), "t");
    // The script's default answers for DEU here, and DFLT answers for cyrl on the next line.
    EXPECT_EQ(substituted(runOf("a"), "sng2"_tag, "latn"_tag, "DEU "_tag), "z");
    EXPECT_EQ(substituted(runOf("a"), "sng2"_tag, "cyrl"_tag, "TRK "_tag), "z");
    EXPECT_FALSE(run.layOut(layout, TpxLayoutStage::substitution, std::array{"none"_tag}));
    EXPECT_EQ(layout.substituteGlyph(1, "sng1"_tag, "DFLT"_tag, "dflt"_tag), 7u);
    EXPECT_EQ(layout.substituteGlyph(1, "mult"_tag, "DFLT"_tag, "dflt"_tag), 1u);

    EXPECT_TRUE(layout.hasFeature("par1"_tag, "latn"_tag, anyScriptOrLanguage));
    EXPECT_TRUE(layout.hasFeature(anyFeature, anyScriptOrLanguage, "TRK "_tag));
    EXPECT_FALSE(layout.hasFeature(anyFeature, "dev2"_tag, anyScriptOrLanguage));
    // No fallback here, unlike for the substitution with DEU above.
    EXPECT_FALSE(layout.hasFeature("par1"_tag, "latn"_tag, "DEU "_tag));
}

TEST_F(Lookups, StayInsideTheFontAndTheRunWhenDamaged)
{
    const auto features = layout.featureTags(anyScriptOrLanguage, anyScriptOrLanguage);
    const OpenTypeLayout::Tables sound = readLayoutTables(face);
    std::mt19937 random(2);
    for (int round = 0; round < 600; ++round) {
        auto tables = sound;
        std::string& table = *std::array{&tables.gdef, &tables.gsub, &tables.gpos}[round % 3];
        // The random shift makes small values frequent, zero among them, instead of spreading the
        // bytes evenly.
        for (int hits = 0; hits < 6; ++hits)
            table[random() % table.size()] = static_cast<char>(random() >> random() % 32);
        if (round % 10 == 0)
            table.resize(random() % table.size());
        // Units per em are 0 or 1 in turn; the layout has to replace the 0 before it divides.
        OpenTypeLayout damaged(std::move(tables), round % 2, 56);
        PlainRun run = runOf("xabcdya1b23aabxacy");
        run.layOut(damaged, TpxLayoutStage::substitution, features);
        run.layOut(damaged, TpxLayoutStage::positioning, features);
        for (const auto& item : run.items)
            ASSERT_TRUE(item.glyph < 56 && std::isfinite(item.offset.x + item.extraAdvance));
    }
}

TEST_F(Lookups, ThatCallThemselvesAndGrowTheRunEnd)
{
    std::string gsub;
    // Words of 16 bits, stored with the high byte first. Offsets count bytes: the header takes 10,
    // the scripts 20 and the features 16, which gives 10, 30 and 46. A word added to one row moves
    // the rows after it.
    for (const int word : {1, 0, 10, 30, 46, // header
             1, 0x4446, 0x4C54, 8, 4, 0, 0, 0xFFFF, 1, 0, // "DFLT" has feature 0
             1, 0x6C6F, 0x6F70, 8, 0, 2, 0, 1, // "loop" has lookups 0 and 1
             2, 6, 40, // the lookups
             5, 0, 1, 8, 3, 1, 3, 20, 0, 1, 0, 0, 0, 0, 1, 1, 1, // at a: lookup 1, itself, itself
             2, 0, 1, 8, 1, 8, 1, 14, 1, 1, 1, 2, 1, 1}) // a becomes a a
        gsub += {static_cast<char>(word >> 8), static_cast<char>(word)};
    OpenTypeLayout hostile({.gsub = gsub}, 1000, 56);
    PlainRun run = runOf("aaaa");
    EXPECT_TRUE(run.layOut(hostile, TpxLayoutStage::substitution, std::array{"loop"_tag}));
    EXPECT_EQ(run.items.size(), 4u * 4 + 32);
}

}
