/*
 * Runs the bidi resolver over the cases of a Unicode data file and over short class lists, then
 * reads character properties into a buffer. Each bidi case hands one pair of arrays, levels and
 * resolved classes, to ResolveBidiLevels and compares the levels afterwards. The data file comes
 * from a fixed system path, so the first test fails on a machine that lacks it.
 */
#include "forms/engine/shaping/unicode/bidi.h"

#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <sstream>

using namespace shaping;
using enum BidiClass;

namespace {

TEST(Bidi, GivesTheLevelsOfUnicodesOwnTest)
{
    const std::map<std::string, BidiClass> names{{"L", L}, {"R", R}, {"AL", AL}, {"EN", EN},
        {"ES", ES}, {"ET", ET}, {"AN", AN}, {"CS", CS}, {"NSM", NSM}, {"BN", BN}, {"B", B},
        {"S", S}, {"WS", WS}, {"ON", ON}};
    std::ifstream file("/usr/share/unicode/BidiTest.txt");
    std::string expected;
    int checked = 0;
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with("@Levels:")) {
            expected = line.substr(8);
            // One character per level is left: " x 0 1" becomes "x01", and expected[i] belongs to
            // class i.
            std::erase_if(expected, isspace);
        }
        if (line.empty() || !isupper(line[0]) || line.find_first_of("ID") != line.npos)
            continue;
        std::vector<BidiClass> classes;
        std::istringstream words(line.substr(0, line.find(';')));
        for (std::string word; words >> word && names.contains(word);)
            classes.push_back(names.at(word));
        if (classes.size() != expected.size())
            continue;
        for (const unsigned direction : {0u, 1u}) {
            // The last digit is a bit set, 2 for left to right and 4 for right to left, so a line
            // that ends in 6 is checked twice.
            if (!((line.back() - '0') & 2 << direction))
                continue;
            std::vector<std::uint8_t> levels(classes.size());
            std::vector<BidiClass> resolved(classes.size());
            ResolveBidiLevels(direction, classes, levels, resolved, {}, 5);
            ResolveBidiLevels(direction | bidiWhitespaceOnly, classes, levels, resolved, {}, 5);
            for (std::size_t i = 0; i < levels.size(); ++i)
                ASSERT_TRUE(expected[i] == 'x' || expected[i] - '0' == levels[i]) << line;
            ++checked;
        }
    }
    // Without the file the loop never runs, and only this count makes the test fail.
    EXPECT_GT(checked, 50000);
}

TEST(Bidi, KeepsTheHabitsOfItsVariants)
{
    for (const auto& [variant, language, classes, expected] : std::initializer_list<
             std::tuple<int, int, std::vector<BidiClass>, std::vector<std::uint8_t>>>{
             {5, 0, {R, ET, EN}, {1, 2, 2}}, {2, 0, {R, ET, EN}, {1, 1, 2}},
             {2, 0, {EN, ET, EN}, {2, 1, 2}}, {3, 13, {EN, ES, EN}, {2, 2, 2}},
             {3, 1, {EN, ES, EN}, {2, 1, 2}}, {5, 0, {LRO, R, PDF, R}, {2, 2, 2, 1}},
             {3, 0, {L, S, L}, {2, 1, 2}}, {2, 0, {L, WS, S, L}, {2, 2, 1, 2}},
             {3, 0, {L, BN, L, BN, R}, {2, 2, 2, 1, 1}}, {2, 0, {L, S, BN, L}, {2, 1, 2, 2}},
             {2, 0, {L, BN, LRE, L, PDF}, {2, 2, 2, 2, 2}}}) {
        std::vector<std::uint8_t> levels(classes.size());
        std::vector<BidiClass> resolved(classes.size());
        ResolveBidiLevels(bidiRightToLeft, classes, levels, resolved,
            std::vector<LanguageCode>(classes.size(), language), variant);
        EXPECT_EQ(levels, expected) << variant;
    }
    std::vector deep(32, RLE); // the last one is too deep, and takes the first PDF
    deep.insert(deep.end(), {PDF, R, PDF, R});
    std::vector<std::uint8_t> levels(deep.size());
    std::vector<BidiClass> resolved(deep.size());
    ResolveBidiLevels(0, deep, levels, resolved, {}, 2);
    // From level 0, 31 of the RLE reach the odd levels 1 to 61. The second PDF closes the last of
    // those, which leaves 59.
    EXPECT_EQ(std::pair(+levels[33], +levels[35]), std::pair(61, 59));

    // Reversing the run of level 2 gives 0 1 2 4 3 5 6, and reversing all from level 1 up then
    // gives 0 5 3 4 2 1 6.
    EXPECT_EQ(VisualOrderFromLevels(std::vector<std::uint8_t>{0, 1, 1, 2, 2, 1, 0}),
        (std::vector{0, 5, 3, 4, 2, 1, 6}));
}

TEST(CharProperties, AreWrittenAsFarAsThereIsRoom)
{
    char32_t buffer[8];
    for (const auto& [code, selector, expected] :
        std::initializer_list<std::tuple<char32_t, unsigned, std::u32string_view>>{{0xDF, 5, U"SS"},
            {0xDF, 7, U"Ss"}, {0x2018, 8, U"\u2019"}, {0x0628, 9, U"\uFE8F\uFE90\uFE91\uFE92"},
            {0xFC60, 4, U"\u064E\u0651"}, {0x1EA4, 12, U"\u00C2\u0301\1A\u0302\u0301"}}) {
        // Goes in as the room in bytes and comes back without the closing 0, so the same call with
        // the returned size is short of room.
        std::size_t size = sizeof buffer;
        ASSERT_EQ(GetCharProperty(code, selector, buffer, size), propertyWritten);
        EXPECT_TRUE(buffer == expected) << std::hex << +code;
        EXPECT_EQ(GetCharProperty(code, selector, buffer, size), propertyNeedsRoom)
            << "none for the 0";
    }
    EXPECT_TRUE(GetDecompositions(0xAC01).empty());
    EXPECT_EQ(GetCharGlyphClass(0xAC00), TpxGlyphClassValue::base);
    std::size_t size = 4;
    EXPECT_EQ(GetCharProperty('a', 14, buffer, size), propertyBadCall);
    EXPECT_EQ(GetCharProperty('a', 1, nullptr, size), propertyBadCall);
}

}
