/*
 * Builds small pages by hand and checks the order into which arrangeDescribedPage puts their
 * children. Most tests go through tell, which makes items and printed texts from pairs of words
 * and rectangles, arranges the page and joins the values again, so that one string shows the
 * reading order. Tests whose printed texts differ from the items, or that need groups, fill the
 * page and the texts themselves. The rectangles carry the meaning: rows, columns and gaps follow
 * from their numbers, so a changed number can change what a test is about.
 */
#include "pellumo/app/words/described_page.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace pellumo {
namespace {

using Desc = AccessibleObjectDesc;

// Device coordinates grow downwards and page coordinates upwards, so the vertical ones change
// their sign: a top of 20 and a bottom of 40 become -20 and -40, and the top stays the greater of
// the two.
FixedRect toPage(const DeviceRect& rect)
{
    return {fixedFromInt(rect.left), fixedFromInt(-rect.top), fixedFromInt(rect.right),
        fixedFromInt(-rect.bottom)};
}

// "[1]" is a check box, "_1_" a field, and "1." a list in a text. What ends with a colon is the
// caption of a field, and stands at the left of its column, or on the right of a box.
std::string tell(const std::vector<std::pair<std::string, DeviceRect>>& parts)
{
    view::AccessibleItem page;
    page.role = Desc::page;
    DescribedPageTexts shown{.toPage = toPage};
    for (const auto& [words, place] : parts) {
        view::AccessibleItem item;
        // Both can hold at once: "[1:" is a check box with a caption, and "Name:" a field with
        // one.
        const bool isBox = words.starts_with('['), isCaption = words.ends_with(':');
        item.role = isCaption        ? Desc::staticText
            : isBox                  ? Desc::checkButton
            : words.starts_with('_') ? Desc::editableText
                                     : Desc::staticText;
        item.value = words;
        item.location = place;
        if (words == "1.") {
            // The copy is taken before the role changes, so the child is a static text inside a
            // list of the same words and place. Having the role of a list, the item gets no
            // printed text below.
            const view::AccessibleItem text = item;
            item.role = Desc::list;
            item.children = {text};
        }
        page.children.push_back(item);
        // Frames may be higher than their text, which is at their bottom then.
        const auto show = [&](const std::string& line, std::int32_t left, std::int32_t bottom) {
            // Six units for a character and a height of 12, so "Name:" is 30 wide.
            const std::int32_t width = 6 * static_cast<std::int32_t>(line.size());
            shown.texts.push_back({toPage({left, bottom - 12, left + width, bottom}), line});
        };
        // The caption of a field starts at its column, by a division that rounds down: a field at
        // 50 has it at 0, and one at 228 or 250 at 200. The item itself keeps the rectangle of the
        // field, so the place of the caption shows in the printed text alone.
        if (isCaption)
            show(words, isBox ? place.right + 2 : place.left / 200 * 200, place.bottom);
        else if (const std::size_t end = words.find('\n'); end != words.npos) {
            // The lines are 13 apart. In a frame from 0 to 26 the first takes 1 to 13 and the last
            // 14 to 26.
            show(words.substr(0, end), place.left, place.bottom - 13);
            show(words.substr(end + 1), place.left, place.bottom);
        } else if (item.role == Desc::staticText) {
            show(words, place.left, place.bottom);
        }
        // The control follows its caption as a second item with the same words and rectangle, and
        // differs from it in its role.
        if (isCaption) {
            item.role = isBox ? Desc::checkButton : Desc::editableText;
            page.children.push_back(item);
        }
    }
    arrangeDescribedPage(page, std::move(shown));
    std::string told;
    // The control of a caption is left out, for it has the same words. What is told is thus where
    // the caption went, once for each.
    for (const view::AccessibleItem& item : page.children)
        if (!item.value.ends_with(':') || item.role == Desc::staticText)
            told += item.value + ' ';
    return told;
}

TEST(DescribedPage, TellBlocksBesideEachOtherOneAfterTheOther)
{
    // The parts are handed over row by row, but "From" and "To" head two blocks whose captions
    // stand at 0 and 200. "Weight:" lies below both and comes last.
    const std::pair<std::string, DeviceRect> from{"From", {0, 0, 60, 16}},
        to{"To", {200, 0, 260, 16}}, name{"Name:", {50, 20, 190, 40}},
        street{"Street:", {50, 45, 190, 65}}, firm{"Firm:", {250, 20, 390, 40}},
        town{"Town:", {250, 45, 390, 65}}, weight{"Weight:", {80, 70, 190, 90}};
    EXPECT_EQ(tell({from, to, name, firm, street, town, weight}),
        "From Name: Street: To Firm: Town: Weight: ");
    // Here the fields within a block begin at different places, 50 and 40, or 250 and 228, which
    // must not tear it apart.
    EXPECT_EQ(tell({from, to, name, firm, {"Phone:", {40, 45, 150, 65}},
                  {"Fax:", {228, 45, 350, 65}}, weight}),
        "From Name: Phone: To Firm: Fax: Weight: ");
}

TEST(DescribedPage, TellLinesFromTheLeftWhateverBeginsHigher)
{
    // The frames begin at 0, 12 and 13, yet end at 26, 25 and 26. The words stand at the bottom,
    // so these are one line and the left edges 200, 250 and 300 decide.
    EXPECT_EQ(
        tell({{"unsure", {300, 0, 340, 26}}, {"no", {250, 12, 290, 25}},
            {"yes", {200, 13, 240, 26}}, {"Asthma", {0, 32, 100, 45}}, {"[1]", {205, 33, 216, 44}},
            {"[2]", {255, 33, 266, 44}}, {"[3]", {305, 33, 316, 44}}}),
        "yes no unsure Asthma [1] [2] [3] ");
    // The field begins highest, at 0, and the question at 2, but they share a line that starts
    // with the question.
    EXPECT_EQ(
        tell({{"_1_", {160, 0, 220, 15}}, {"Smoker?", {0, 2, 75, 15}}, {"yes,", {130, 2, 155, 15}},
            {"a day", {225, 2, 315, 15}}, {"[1]", {115, 3, 126, 14}}}),
        "Smoker? [1] yes, _1_ a day ");
}

TEST(DescribedPage, TellAQuestionBeforeAllItsBoxesAlsoWhereItStandsAtTheirMiddle)
{
    const auto box = [](const std::string& name, std::int32_t top) {
        return std::pair<std::string, DeviceRect>{name, {100, top, 190, top + 13}};
    };
    // The boxes are 16 apart, but 24 between 32 and 56, which parts the two sets. Each question
    // stands beside or between boxes of its set, lower than the first of them, and is still told
    // before it.
    EXPECT_EQ(tell({box("[1:", 0), {"Allergies", {0, 16, 80, 29}}, box("[2:", 16), box("[3:", 32),
                  box("[4:", 56), {"Diseases", {0, 64, 80, 77}}, box("[5:", 72)}),
        "Allergies [1: [2: [3: Diseases [4: [5: ");
    // Here they stand beside the first.
    EXPECT_EQ(tell({{"Allergies", {0, 0, 80, 13}}, box("[1:", 0), box("[2:", 16),
                  {"Diseases", {0, 32, 80, 45}}, box("[3:", 32), box("[4:", 48), box("[5:", 64)}),
        "Allergies [1: [2: Diseases [3: [4: [5: ");
}

TEST(DescribedPage, TellsTheNumberOfALineBeforeItsWordsThoughThePageJoinsThem)
{
    // Built without tell, since one printed text must cover two items here.
    view::AccessibleItem page;
    page.role = Desc::page;
    DescribedPageTexts shown{.toPage = toPage};
    const auto add = [&](std::uint32_t role, const std::string& value, const DeviceRect& place) {
        view::AccessibleItem& item = page.children.emplace_back();
        item.role = role;
        item.value = value;
        item.location = place;
    };
    for (const int top : {0, 26, 52}) {
        const std::string words = "Line " + std::to_string(top);
        add(Desc::staticText, std::to_string(top), {0, top, 14, top + 20});
        add(Desc::staticText, words, {22, top, 270, top + 20});
        add(Desc::editableText, "_", {290, top - 2, 400, top + 20});
        shown.texts.push_back({toPage({0, top, 80, top + 11}), std::to_string(top) + ' ' + words});
    }
    arrangeDescribedPage(page, std::move(shown));
    std::string told;
    for (const view::AccessibleItem& item : page.children)
        told += item.value + ' ';
    EXPECT_EQ(told, "0 Line 0 _ 26 Line 26 _ 52 Line 52 _ ");
}

TEST(DescribedPage, TellsEachQuestionWithItsAnswersAndWhatTheyAskFor)
{
    view::AccessibleItem page;
    page.role = Desc::page;
    DescribedPageTexts shown{.toPage = toPage};
    const auto add = [&](view::AccessibleItem& to, std::uint32_t role, const std::string& value,
                         const DeviceRect& place) {
        view::AccessibleItem item;
        item.role = role;
        item.value = value;
        item.location = place;
        to.children.push_back(item);
        if (role == Desc::staticText)
            shown.texts.push_back({toPage(place), value});
    };
    add(page, Desc::staticText, "Does it swim?", {0, 0, 80, 12});
    add(page, Desc::staticText, "Does it bite?", {250, 0, 330, 12});
    add(page, Desc::staticText, "Was it seen?", {0, 50, 80, 62});
    add(page, Desc::editableText, "where", {46, 67, 106, 81});
    // The third group has its boxes at 0 and 120, and the field "where" at 46 stands between them,
    // though the page holds it outside the group.
    for (const auto& [left, top] : std::vector<std::pair<int, int>>{{0, 20}, {250, 20}, {0, 70}}) {
        view::AccessibleItem group;
        group.role = Desc::group;
        add(group, Desc::radioButton, "yes", {left, top, left + 9, top + 9});
        add(group, Desc::radioButton, "no", {left + 120, top, left + 129, top + 9});
        // These words are printed but are no items, so they can show in the result only through
        // the order of the others.
        shown.texts.push_back({toPage({left + 14, top - 2, left + 42, top + 10}), "yes, at"});
        shown.texts.push_back({toPage({left + 134, top - 2, left + 146, top + 10}), "no"});
        page.children.push_back(group);
    }
    arrangeDescribedPage(page, std::move(shown));
    std::string told;
    for (const view::AccessibleItem& item : page.children) {
        told += item.value + ' ';
        for (const view::AccessibleItem& child : item.children)
            told += child.value + ' ';
    }
    // A group has no value, which leaves two spaces before its first child. "where" is told
    // between "yes" and "no", so it has moved into the group.
    EXPECT_EQ(told, "Does it swim?  yes no Does it bite?  yes no Was it seen?  yes where no ");
}

TEST(DescribedPage, TellTablesRowByRowAlsoWithAnEmptyCorner)
{
    // Nothing stands at the top left, over the months. Read by columns, this would begin "Half [1]
    // 30 [3] 40" and part the boxes from their months.
    EXPECT_EQ(
        tell({{"Half", {180, 0, 226, 13}}, {"Lunch", {280, 0, 336, 13}}, {"May", {50, 18, 90, 31}},
            {"[1]", {180, 17, 191, 28}}, {"30", {196, 18, 220, 31}}, {"[2]", {280, 17, 291, 28}},
            {"June", {50, 36, 90, 49}}, {"[3]", {180, 35, 191, 46}}, {"40", {196, 36, 220, 49}},
            {"[4]", {280, 35, 291, 46}}}),
        "Half Lunch May [1] 30 [2] June [3] 40 [4] ");
}

TEST(DescribedPage, TellTheHeadsOfColumnsBeforeTheFirstRow)
{
    EXPECT_EQ(
        tell({{"Expense", {0, 0, 100, 16}}, {"Miles", {120, 0, 200, 16}},
            {"Rate", {220, 0, 300, 16}}, {"Car", {0, 20, 100, 40}}, {"_1_", {120, 20, 200, 40}},
            {"_2_", {220, 20, 300, 40}}, {"Meals", {0, 44, 100, 64}}, {"_3_", {120, 44, 200, 64}},
            {"_4_", {220, 44, 300, 64}}}),
        "Expense Miles Rate Car _1_ _2_ Meals _3_ _4_ ");
    // The row of "Meals" lacks a cell under "Miles", so its one field would be taken for the first
    // column. "Rate", given once, is told again before it.
    EXPECT_EQ(
        tell({{"Expense", {0, 0, 100, 16}}, {"Miles", {120, 0, 200, 16}},
            {"Rate", {220, 0, 300, 16}}, {"Car", {0, 20, 100, 40}}, {"_1_", {120, 20, 200, 40}},
            {"_2_", {220, 20, 300, 40}}, {"Meals", {0, 44, 100, 64}}, {"_3_", {220, 44, 300, 64}}}),
        "Expense Miles Rate Car _1_ _2_ Meals Rate _3_ ");
}

TEST(DescribedPage, TellNoHeadingBeforeACaptionWithItsWords)
{
    // The text in the middle begins with the words of the caption below it. Each of the three is
    // told once, with no heading repeated as "Rate" is above.
    EXPECT_EQ(tell({{"Bank:", {150, 20, 300, 40}}, {"Bank: hers", {0, 45, 300, 58}},
                  {"Bank:", {150, 65, 300, 85}}}),
        "Bank: Bank: hers Bank: ");
}

TEST(DescribedPage, TakeNoTextForTheNameOfAFieldBehindOthers)
{
    // The second line of the question stands beside the field, but both lines are one item, which
    // goes before the box and the field as a whole.
    EXPECT_EQ(tell({{"Any allergies?\nWhich?", {0, 0, 200, 26}}, {"yes", {235, 0, 255, 13}},
                  {"[1]", {220, 1, 231, 12}}, {"_1_", {220, 16, 420, 32}}}),
        "Any allergies?\nWhich? [1] yes _1_ ");
    // The words behind the field belong to its line and follow it, while the caption above has its
    // own field.
    EXPECT_EQ(tell({{"Buyer", {0, 0, 80, 13}}, {"Name:", {0, 16, 300, 31}},
                  {"_1_", {0, 36, 28, 51}}, {"years old", {34, 38, 94, 51}}}),
        "Buyer Name: _1_ years old ");
}

TEST(DescribedPage, TellATextThatBeginsWithAListAsItStands)
{
    const DeviceRect place{0, 0, 400, 60};
    // Both parts have the same rectangle, so their places cannot decide and the order in which the
    // page holds them must last.
    EXPECT_EQ(
        tell({{"1.", place}, {"This holds for a year.", place}}), "1. This holds for a year. ");
}

}
}
