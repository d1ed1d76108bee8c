/*
 * Lays rows of words, boxes and fields out on a small page and checks which words findWordsOfBoxes
 * gives to which box. The table of the first test goes through nameBoxes, which makes the lines
 * and stops for the function and turns its answer into one string per row. The later tests set
 * their rectangles by hand, as there a second line, a height or a column decides. Tops are larger
 * numbers than bottoms, so a lower line has a smaller top.
 */
#include "system/reading/box_words.h"

#include <cmath>
#include <gtest/gtest.h>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

namespace os {
namespace {

// Places are relative: a piece starts its gap after the end of the piece before it, so a longer
// word pushes the rest of the row to the right.
struct Piece {
    double gap; // before it
    std::string words; // or "()" for a box, and "[]" for a field
};

// Boxes and fields are 10 wide, words 5 for each character. {0, "Ms"}, {3, "()"} thus puts the
// words at 0 to 10 and the box at 13 to 23. The result has one '|' for each stop, also for fields
// and for boxes without words, so a row of two boxes and a field ends in "||" at least.
std::string nameBoxes(const std::vector<Piece>& row)
{
    std::vector<PageLine> lines;
    std::vector<std::string> words;
    std::vector<TabStop> stops;
    double end = 0;
    for (const Piece& piece : row) {
        const bool isStop = piece.words == "()" || piece.words == "[]";
        const double start = end + piece.gap;
        end = start + (isStop ? 10 : 5 * static_cast<double>(piece.words.size()));
        const FixedRect place{static_cast<Fixed>(start * fixedOne), 10 * fixedOne,
            static_cast<Fixed>(end * fixedOne), 0};
        if (isStop) {
            // The size is read before the stop is added, so the first stop gets 0, the next 1, and
            // so on, the same as its index.
            stops.push_back({stops.size(),
                piece.words == "()" ? TabStop::Kind::box : TabStop::Kind::field, place});
        } else {
            lines.push_back({place});
            words.push_back(piece.words);
        }
    }
    std::vector<std::string> names(stops.size());
    // Names are stored by stop, so the order in which the boxes are returned does not matter here;
    // a box that is not returned keeps an empty name.
    for (const BoxWords& box : findWordsOfBoxes(lines, words, stops))
        names[box.stop] = words[box.line];
    std::string all;
    for (const std::string& name : names)
        all += name + '|';
    return all;
}

// A box that takes the words of its neighbour shifts the names in the string, and one that should
// have none shows as an empty part: "20|50|||" is two named boxes, one without words, and the
// field.
TEST(BoxWords, AreNoneOfTheNextBox)
{
    for (const auto& [row, expected] :
        std::initializer_list<std::pair<std::vector<Piece>, const char*>>{
            // The last one has a field for its words.
            {{{0, "I give"}, {12, "()"}, {4, "20"}, {12, "()"}, {4, "50"}, {12, "()"}, {4, "[]"}},
                "20|50|||"},
            {{{0, "Pay"}, {4, "()"}, {4, "in cash"}, {4, "()"}, {4, "later"}, {4, "()"}, {4, "[]"}},
                "||||"},
            // What stands before the first one, or behind the last one, may be no answer.
            {{{0, "Pay"}, {4, "()"}, {4, "20"}, {4, "()"}, {4, "50"}, {4, "()"}, {4, "[]"}},
                "20|50|||"},
            {{{0, "Ill? *"}, {4, "()"}, {4, "yes"}, {6, "()"}, {4, "no"}}, "yes|no|"},
            {{{0, "Ill? (tick)"}, {4, "()"}, {4, "yes"}, {6, "()"}, {4, "no"}}, "yes|no|"},
            {{{0, "Food: bad"}, {4, "()"}, {4, "1"}, {4, "()"}, {4, "2"}, {4, "good"}}, "1|2|"},
            {{{0, "Ms"}, {3, "()"}, {5, "Mr"}, {3, "()"}, {5, "(only one)"}}, "Ms|Mr|"},
            {{{0, "Ill?"}, {4, "()"}, {4, "no"}, {4, "()"}, {4, "often"}, {4, "()"}}, "no|often||"},
            {{{0, "Ill?"}, {4, "()"}, {9, "Old?"}, {4, "()"}}, "Ill?|Old?|"},
            // In another column
            {{{0, "Ill?"}, {70, "()"}, {3, "yes"}, {9, "()"}, {3, "no"}, {9, "()"}, {20, "()"},
                 {3, "Monday"}},
                "yes|no||Monday|"},
            {{{0, "Pets"}, {3, "()"}, {8, "no"}, {3, "()"}, {8, "yes, these"}, {4, "[]"}},
                "no|yes, these||"},
            {{{0, "I come"}, {3, "()"}, {8, "alone"}, {3, "()"}, {8, "with"}, {4, "[]"}}, "|||"},
            {{{0, "yes"}, {3, "()"}, {12, "no"}, {3, "()"}, {12, "Age"}, {4, "[]"}}, "yes|no||"},
            {{{0, "Own car"}, {20, "()"}, {6, "Plate"}, {4, "[]"}}, "||"},
            {{{0, "Pets?"}, {20, "()"}, {6, "yes:"}, {4, "[]"}}, "yes:||"},
            {{{0, "yes"}, {3, "()"}, {8, "no"}, {3, "()"}}, "yes|no|"},
            // The first answer stands behind its question.
            {{{0, "Ill? Yes"}, {3, "()"}, {3, "No"}, {3, "()"}, {6, "If yes, when?"}, {4, "[]"}},
                "Ill? Yes|No||"},
        })
        EXPECT_EQ(nameBoxes(row), expected) << row.front().words;
}

TEST(BoxWords, MayBeginTheNextLine)
{
    const auto place = [](int left, int top, int right) {
        return FixedRect{left * fixedOne, top * fixedOne, right * fixedOne, (top - 10) * fixedOne};
    };
    const std::vector<TabStop> boxes{
        {0, TabStop::Kind::box, place(40, 40, 50)}, {1, TabStop::Kind::box, place(80, 40, 90)}};
    std::vector<PageLine> lines{{place(0, 40, 37)}, {place(53, 40, 77)}, {place(0, 28, 24)}};
    lines.back().labelled = 1; // as the order of the page has found
    lines.back().isBehindLabelled = true;
    const std::vector<BoxWords> found
        = findWordsOfBoxes(lines, {"I come on", "Monday", "Friday"}, boxes);
    ASSERT_EQ(found.size(), 2U);
    for (const BoxWords& box : found)
        EXPECT_EQ(box.line, box.stop + 1);
}

// Top and bottom of the words are both 4, so their height is zero, though they begin one unit
// behind a box whose middle is at 4.5. No words are expected, and nothing may fail on the way.
TEST(BoxWords, MayHaveNoHeight)
{
    const std::vector<TabStop> boxes{{0, TabStop::Kind::box, {0, 9 * fixedOne, 9 * fixedOne, 0}}};
    const std::vector<PageLine> lines{{{10 * fixedOne, 4 * fixedOne, 30 * fixedOne, 4 * fixedOne}}};
    EXPECT_TRUE(findWordsOfBoxes(lines, {"yes"}, boxes).empty());
}

TEST(BoxWords, AreNoneOfTheLineAbove)
{
    const auto place = [](int left, int top, int right, int bottom) {
        return FixedRect{left * fixedOne, top * fixedOne, right * fixedOne, bottom * fixedOne};
    };
    // As high as the lines are apart, and a little below the middle of their words.
    const std::vector<TabStop> boxes{{0, TabStop::Kind::box, place(0, 40, 14, 26)},
        {1, TabStop::Kind::box, place(0, 28, 14, 14)}};
    const std::vector<PageLine> lines{{place(16, 34, 50, 25)}, {place(16, 22, 54, 13)}};
    const std::vector<BoxWords> found = findWordsOfBoxes(lines, {"Asthma", "Diabetes"}, boxes);
    ASSERT_EQ(found.size(), 2U);
    for (const BoxWords& box : found)
        EXPECT_EQ(box.line, box.stop);
}

}

// The row "Smokes" says yes and no twice, which makes the heads above necessary. The row "Works"
// has four different answers, and still its boxes are expected to have the same heads.
TEST(BoxWords, TellWhoseTheyAreWhereARowSaysThemTwice)
{
    std::vector<PageLine> lines;
    std::vector<std::string> words;
    std::vector<TabStop> stops;
    const auto placeAt = [](int left, int top, int width) {
        return FixedRect{fixedFromInt(left), fixedFromInt(top), fixedFromInt(left + width),
            fixedFromInt(top - 10)};
    };
    const auto add = [&](int left, int top, const std::string& text) {
        lines.push_back({placeAt(left, top, 5 * static_cast<int>(text.size()))});
        words.push_back(text);
    };
    add(100, 100, "Father");
    // This begins over the fourth box, at 240, and 40 to the right of the third one, which it must
    // be the head of as well. "Father" begins right over its first box.
    add(240, 100, "Mother"); // in the middle
    int top = 80;
    for (const auto& [name, answers] :
        std::initializer_list<std::pair<const char*, std::vector<std::string>>>{
            {"Smokes", {"yes", "no", "yes", "no"}},
            {"Works", {"here", "there", "north", "south"}}}) {
        add(0, top, name);
        for (int i = 0; i < 4; ++i) {
            // The four boxes begin at 100, 140, 200 and 240: a pair is 40 apart, and the next pair
            // begins 60 further on.
            const int left = 100 + 100 * (i / 2) + 40 * (i % 2);
            stops.push_back({stops.size(), TabStop::Kind::box, placeAt(left, top, 10)});
            add(left + 14, top, answers[static_cast<std::size_t>(i)]);
        }
        top -= 16;
    }
    std::string all;
    for (const BoxWords& box : findWordsOfBoxes(lines, words, stops))
        all += (box.head ? words[*box.head] : "?") + ' ' + words[box.line] + '|';
    EXPECT_EQ(all,
        "Father yes|Father no|Mother yes|Mother no|"
        "Father here|Father there|Mother north|Mother south|");
}

}
