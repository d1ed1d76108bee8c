/*
 * Checks in which order the texts and stops of a page are told, on pages drawn with letters. The
 * helper measures the drawing into places, passes them through readLines and placeTexts, and joins
 * what comes out into one string. The tests compare that string with the order in which a person
 * would read the page. The stops are handed over as they are drawn, row by row from the left,
 * without arrangeStops.
 */
#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <vector>

namespace pellumo {
namespace {

// A page in letters: [f] is a field, (b) a box, and the rest are texts. The next line is below, and
// a blank one is a wide space.
std::string read(const std::vector<std::string>& page)
{
    constexpr Fixed width = 6 * fixedOne, height = 10 * fixedOne;
    // places and texts go side by side, one entry for each text, while names has one for each
    // stop.
    std::vector<TabStop> stops;
    std::vector<FixedRect> places;
    std::vector<std::string> names, texts;
    for (std::size_t row = 0; row < page.size(); ++row) {
        const std::string& line = page[row];
        // Rows are 14 apart and 10 high, and go down from 0: the row with index 2 reaches from -28
        // to -38. That leaves 4 between neighbours, and 18 where a blank string stands between two
        // rows.
        const Fixed top = -static_cast<Fixed>(row) * height * 7 / 5;
        for (std::size_t start = 0; start < line.size();) {
            const std::size_t kind = std::string{"[("}.find(line[start]);
            // A blank is taken alone, and a field or box up to its closing bracket. A text ends
            // before two blanks, before an opening bracket or with its line, so that single blanks
            // stay within it.
            const std::size_t end = line[start] == ' ' ? start + 1
                : kind != std::string::npos
                ? line.find("])"[kind], start) + 1
                : std::min({line.find("  ", start), line.find_first_of("[(", start), line.size()});
            const FixedRect place{static_cast<Fixed>(start) * width, top,
                static_cast<Fixed>(end) * width, top - height};
            std::string word = line.substr(start, end - start);
            start = end;
            if (word == " ")
                continue;
            // "Male (5)" gives a text that runs up to the bracket. Its blank is taken off the
            // word, but its place keeps the width.
            if (word.ends_with(' '))
                word.pop_back();
            if (kind == std::string::npos) {
                places.push_back(place);
                texts.push_back(word);
                continue;
            }
            // The number of a stop is the index of its name, which the loop at the end relies on.
            stops.push_back(
                {names.size(), kind == 0 ? TabStop::Kind::field : TabStop::Kind::box, place});
            names.push_back(word);
        }
    }
    // Sorted by place, and entries with equal places stay as they were put in. So texts that
    // belong to the same place keep the order of the lines.
    std::multimap<TextPlace, std::string> told;
    const std::vector<PageLine> lines = readLines(places, texts);
    const std::vector<TextPlace> found = placeTexts(stops, lines);
    for (std::size_t i = 0; i < lines.size(); ++i)
        for (const std::size_t text : lines[i].texts)
            told.emplace(found[i], texts[text]);
    std::string all;
    auto next = told.begin();
    for (std::size_t i = 0; i <= names.size(); ++i) {
        // The bound is the first place behind stop i. What stands before that stop is told now,
        // together with what is left from behind the stop before. The round after the last name
        // tells the rest.
        for (; next != told.end() && next->first < TextPlace{i, true, true}; ++next)
            all += next->second + ' ';
        if (i < names.size())
            all += names[i] + ' ';
    }
    return all;
}

// Labels stand on the left, above and below here, and the words of boxes on either side. "EUR"
// starts just where its field ends, and is expected behind it although "Fee" is the label.
TEST(ReadingOrder, TellsLabelsWithTheirFields)
{
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Order", "", "Name    [1     ]", "Street  [2     ]", "", "(3) News", "Thanks"},
                "Order Name [1     ] Street [2     ] (3) News Thanks "},
            {{"Order", "Name                                        [1     ]",
                 "Street                                      [2     ]", "(3) News"},
                "Order Name [1     ] Street [2     ] (3) News "},
            {{"Street     Town", "[1      ]  [2      ]", "", "Fee", "[3   ]EUR"},
                "Street [1      ] Town [2      ] Fee [3   ] EUR "},
            {{"Registration", "", "[1      ]  [2      ]", "Surname    Name", "",
                 "[3      ]  [4      ]", "Date       Signature"},
                "Registration [1      ] Surname [2      ] Name [3      ] Date [4      ] "
                "Signature "},
            {{"Name  [1  ]   Town  [2  ]", "Car?  (3) Yes   (4) No", "Sex?  Male (5)   Female (6)"},
                "Name [1  ] Town [2  ] Car? (3) Yes (4) No Sex? Male (5) Female (6) "},
            {{"We write to   Name    [1  ]", "you often,    Street  [2  ]", "and thank."},
                "We write to you often, and thank. Name [1  ] Street [2  ] "},
            {{"Course    Teacher   Fee", "Rowing    Ms Lee    30", "Running             12", "",
                 "Name  [1  ]   Town  [2  ]"},
                "Course Teacher Fee Rowing Ms Lee 30 Running 12 Name [1  ] Town [2  ] "},
            {{"Tent    30 euros    [1  ]", "Stake   2 euros     [2  ]", "Thank you."},
                "Tent 30 euros [1  ] Stake 2 euros [2  ] Thank you. "},
        })
        EXPECT_EQ(read(page), expected);
}

// These pages have no stops, so each text gets place 0 and the loop in read runs once. What is
// compared is therefore the order that readLines gives: rows for tables, but one column after the
// other for running text.
TEST(ReadingOrder, TellsTablesByRowsAndColumnsOfTextOneAfterAnother)
{
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Hours", "Monday    closed     9 to 12", "Tuesday              2 to 5",
                 "Sunday    closed", "Come in!"},
                "Hours Monday closed 9 to 12 Tuesday 2 to 5 Sunday closed Come in! "},
            {{"Article                Price", "Tent for four people   120", "and a bag for it",
                 "Lamp                   12"},
                "Article Price Tent for four people and a bag for it 120 Lamp 12 "},
            {{"Maximilian Oberhuber   Hauptplatz 15, Wien", "Johanna Maria Berger   Ring 1, Graz",
                 "Alexander Hohenfels    Marktgasse 9, Linz"},
                "Maximilian Oberhuber Hauptplatz 15, Wien Johanna Maria Berger Ring 1, Graz "
                "Alexander Hohenfels Marktgasse 9, Linz "},
            {{"Club news", "", "All of us have worked    new pontoon, which is",
                 "hard this year on the    red.", "boats.                   We begin with a party",
                 "In March we got our      in the boat house."},
                "Club news All of us have worked hard this year on the boats. In March we got our "
                "new pontoon, which is red. We begin with a party in the boat house. "},
            {{"We have worked on the    Open", "boats, and all of our    Monday: 9 to 12",
                 "members have helped.     Sunday: closed"},
                "We have worked on the boats, and all of our members have helped. Open Monday: 9 "
                "to 12 Sunday: closed "},
        })
        EXPECT_EQ(read(page), expected);
}

}
}
