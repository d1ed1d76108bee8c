#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <vector>

namespace pellumo {
namespace {

// A page in letters: [f] is a field, (b) a box, {l} a link, and the rest are texts. The next line
// is below, and a blank one is a wide space.
std::string read(const std::vector<std::string>& page)
{
    constexpr Fixed width = 6 * fixedOne, height = 10 * fixedOne;
    std::vector<TabStop> stops;
    std::vector<FixedRect> places;
    std::vector<std::string> names, texts;
    for (std::size_t row = 0; row < page.size(); ++row) {
        const std::string& line = page[row];
        const Fixed top = -static_cast<Fixed>(row) * height * 7 / 5;
        for (std::size_t start = 0; start < line.size();) {
            const std::size_t kind = std::string{"[({"}.find(line[start]);
            const std::size_t end = line[start] == ' ' ? start + 1
                : kind != std::string::npos
                ? line.find("])}"[kind], start) + 1
                : std::min({line.find("  ", start), line.find_first_of("[({", start), line.size()});
            const FixedRect place{static_cast<Fixed>(start) * width, top,
                static_cast<Fixed>(end) * width, top - height};
            std::string word = line.substr(start, end - start);
            start = end;
            if (word == " ")
                continue;
            if (word.ends_with(' '))
                word.pop_back();
            if (kind == std::string::npos) {
                places.push_back(place);
                texts.push_back(word);
                continue;
            }
            constexpr TabStop::Kind kinds[]
                = {TabStop::Kind::field, TabStop::Kind::box, TabStop::Kind::link};
            stops.push_back({names.size(), kinds[kind], place});
            names.push_back(word);
        }
    }
    std::multimap<TextPlace, std::string> told;
    const std::vector<TextPlace> found = placeTexts(stops, places);
    for (std::size_t i = 0; i < texts.size(); ++i)
        told.emplace(found[i], texts[i]);
    std::string all;
    auto next = told.begin();
    for (std::size_t i = 0; i <= names.size(); ++i) {
        for (; next != told.end() && next->first < TextPlace{i, true, true}; ++next)
            all += next->second + ' ';
        if (i < names.size())
            all += names[i] + ' ';
    }
    return all;
}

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
            {{"Rules", "Read what our {1   } say", "on this.", "", "Name  [2  ]"},
                "Rules Read what our {1   } say on this. Name [2  ] "},
        })
        EXPECT_EQ(read(page), expected);
}

}
}
