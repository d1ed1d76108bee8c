/*
 * Checks the order in which readPage tells a page, by writing small pages, running them through it
 * and comparing one line of words. A page comes in one of three ways: as rows of letters for
 * read(), in millimetres for DrawnPage, or as rectangles listed in the test. Nearly all of them
 * end in tell(), which merges the texts with the stops by their TextPlace and joins their words
 * and names, each with a blank behind it. Two tests look at the results themselves: one calls
 * findLabels alone, the other feeds random pages to readPage and counts what comes back. The names
 * of the stops are found by their numbers, so these have to be the places in the list of names,
 * whatever order the stops end up in.
 */
#include "system/reading/drawn_columns.h"
#include "system/reading/field_labels.h"
#include "system/reading/page_reading.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <map>
#include <numeric>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

namespace os {
namespace {

// `names` are those of the stops, by their numbers.
std::string tell(
    const PageTexts& texts, std::vector<TabStop> stops, const std::vector<std::string>& names)
{
    // Sorted by TextPlace, and a multimap keeps equal places in the order in which they were put
    // in. So the texts of one line stay in the order of line.texts, and lines with the same place
    // stay in the order in which readPage returned them.
    std::multimap<TextPlace, std::string> told;
    // The stops are this function's own copy, because readPage may bring them into another order,
    // and callers such as the expect lambdas below hand over a const page. found[i] is the place
    // of lines[i], which is why both are walked with one index.
    const auto [lines, found] = readPage(texts, stops);
    // A text can be listed by more than one line and is then told more than once. That is how the
    // head "Part" can come again before [a  ] in a page below, although the page has it only once.
    for (std::size_t i = 0; i < lines.size(); ++i)
        for (const std::size_t text : lines[i].texts)
            told.emplace(found[i], texts.words[text]);
    // The sorted texts and the stops are merged here in one pass: next only moves forward, so
    // nothing that has been told before one stop can come again at a later one.
    std::string all;
    auto next = told.begin();
    // There is one round more than there are stops. The last round, with i equal to stops.size(),
    // tells what is heard behind the last stop. On a page without stops it is the only round, and
    // tells those texts whose place is before stop 0.
    for (std::size_t i = 0; i <= stops.size(); ++i) {
        // TextPlace{i, true, true} sorts as (i, true, false), the first place behind stop i. Less
        // than it are (i, false, false), a text before the stop, and (i, false, true), a label
        // before it, in this order. What is behind stop i waits for round i + 1 and is told ahead
        // of the texts before that stop. So around one stop the order is: text, label, stop,
        // label, text.
        for (; next != told.end() && next->first < TextPlace{i, true, true}; ++next)
            all += next->second + ' ';
        // The index i is the place in the order of reading, but names are kept by the number that
        // the stop was given at first. With stops told as numbers 1, 0 this adds names[1] and then
        // names[0].
        if (i < stops.size())
            all += names[stops[i].number] + ' ';
    }
    // A blank follows each entry, the last one too, so the expected strings end with one. A text
    // without words still adds its blank, which shows in the test of numbers in the margin.
    return all;
}

// A page in letters: [f] is a field, (b) a box, and the rest are texts. The next line is below, and
// a blank one is a wide space. It is drawn, and tabbed through, row by row, but what is on the
// right of a | comes behind all that is on its left, there and on the lines right below with one.
// Tab may also go through all lines from one side to the other.
enum class Tabs { asDrawn, fromLeft, fromRight };
// Works in three steps: cut each row into items and put them into a map whose order is that of
// drawing; split the items into texts and fields; number the fields as Tab goes through them. The
// name of a field is its own piece of the row with its brackets, so an expected string repeats "[1
// ]" with all its blanks.
std::string read(const std::vector<std::string>& page, Tabs tabs = Tabs::asDrawn)
{
    // A letter is 6 wide and 10 high, and rows are 14 apart, as row * 10 * 7 / 5 gives below.
    // Hence 4 are free between two rows, and 18 where one blank row lies between them.
    constexpr Fixed width = 6 * fixedOne, height = 10 * fixedOne;
    // What one piece of a row becomes, whether text, field or box. The first letter of its words
    // is all that tells these apart later.
    struct Item {
        FixedRect place;
        std::string words;
    };
    // The key is the first row of the run, the side of the bar, the row and the letter, and a map
    // walks through its keys in that order. For rows 0 and 1 written as "Name |[2 ]" and "[1 ]
    // |Phone" the keys put Name and [1 ] first, side 0 in both rows, and then [2 ] and Phone, side
    // 1. Within one side it stays row by row and from the left.
    std::map<std::array<std::size_t, 4>, Item> items; // in the order of drawing
    // It is kept from one row to the next, as all rows of one run need the same value in their
    // keys. Otherwise the left side of the second row would come behind the right side of the
    // first.
    std::size_t firstRow = 0; // of those with a |
    for (std::size_t row = 0; row < page.size(); ++row) {
        // A copy, as the bars are taken out of it while page[row - 1] is still asked for its own
        // bar in the next round.
        std::string line = page[row];
        // The first bar of the row counts. Without one this is npos, and as no start is greater
        // than that, all items of the row are on side 0.
        const std::size_t bar = line.find('|');
        std::ranges::replace(line, '|', ' ');
        // A new run begins at a row without a bar, at the first row, and at a row whose upper
        // neighbour has no bar. A row that holds nothing but a bar yields no item and only keeps
        // the run going, as in the page that begins with "Amount of 180 euros".
        if (bar == line.npos || row == 0 || page[row - 1].find('|') == line.npos)
            firstRow = row;
        // Heights grow upwards, so lower rows have smaller tops: 0 for row 0, -14 for row 1, -28
        // for row 2. It is multiplied before it is divided, so that nothing is lost to whole
        // numbers.
        const Fixed top = -static_cast<Fixed>(row) * height * 7 / 5;
        // start moves from item to item: each round sets end to the letter behind the item, and
        // the next round begins there. For "Name  [1  ]" the rounds are Name, a blank, a blank and
        // [1  ].
        for (std::size_t start = 0, end = 0; start < line.size(); start = end) {
            // 0 for a field, 1 for a box, and npos for a blank or the first letter of a text. The
            // same number picks the closing bracket below, so both strings must list their
            // brackets in the same order.
            const std::size_t kind = std::string{"[("}.find(line[start]);
            // A blank is passed alone, a field or box reaches to its closing bracket, and a text
            // ends at two blanks, at the next opening bracket or at the end of the row. One blank
            // does not end a text, so "Date and signature" is one item. A page has to close each
            // bracket, since npos + 1 is 0 and would send the loop back to the start of the row.
            end = line[start] == ' ' ? start + 1
                : kind != line.npos
                ? line.find("])"[kind], start) + 1
                : std::min({line.find("  ", start), line.find_first_of("[(", start), line.size()});
            // Words in parentheses are cut out like a box, however long they are. So "(by day)"
            // and "(your child's)" in the pages below are boxes as wide as their words, and tell()
            // prints them as names of stops.
            std::string words = line.substr(start, end - start);
            // Blanks are no items. They only leave room between the rectangles of the others.
            if (words == " ")
                continue;
            // A text right before a bracket takes the blank between them along, as in "Name [1
            // ]", where the piece is "Name ". Without this the expected strings would need two
            // blanks there, since tell() adds its own.
            if (words.ends_with(' '))
                words.pop_back();
            // Made from start and end, and so with the blank that the words have just lost. "Name
            // " before a field is 5 letters or 30 wide and touches the field, while "Name" before
            // two blanks is 24 wide with 12 free behind it.
            const FixedRect place{static_cast<Fixed>(start) * width, top,
                static_cast<Fixed>(end) * width, top - height};
            // start > bar is false for the left side and true for the right, which become 0 and 1
            // in the key. Row and letter together are different for any two items, so none
            // replaces another.
            items[{firstRow, start > bar, row, start}] = {place, words};
        }
    }
    // Kept as items until they are in the order of Tab, since only then are their numbers and
    // names given out.
    std::vector<Item> fields;
    PageTexts texts;
    // A text never begins with a bracket, because the loop above ends it before one. So the first
    // letter is enough to tell it from fields and boxes, and words are never empty here.
    for (const auto& [order, item] : items)
        if (item.words.front() == '[' || item.words.front() == '(') {
            // In the order of drawing, which is also that of Tab as long as the caller asks for
            // nothing else.
            fields.push_back(item);
        } else {
            // The three lists of texts are filled together, as an index means the same text in
            // each of them.
            texts.places.push_back(item.place);
            texts.words.push_back(item.words);
            // The words have been added already, so the numbers begin with 1, and each text has
            // its own, in the order of the map.
            texts.drawn.push_back(static_cast<std::uint32_t>(texts.words.size()));
        }
    // Only the fields are sorted. The texts keep the order of drawing, so a page can be drawn
    // column by column and tabbed through row by row, which are two different hints about its
    // order.
    if (tabs != Tabs::asDrawn)
        std::ranges::sort(fields, {}, [&](const Item& item) {
            // Higher rows have greater tops, so the negative top sorts them first. Within a row
            // the left edge counts, or its negative to go from the right. Two fields of a row
            // never have the same left edge, so it does not matter that the sort is not stable.
            const Fixed left = item.place.left;
            return std::pair{-item.place.top, tabs == Tabs::fromLeft ? left : -left};
        });
    // A stop gets the number of stops before it, 0 for the first. This is its place in the order
    // of Tab and its index in names.
    std::vector<TabStop> stops;
    for (const Item& item : fields)
        stops.push_back({stops.size(),
            item.words.front() == '[' ? TabStop::Kind::field : TabStop::Kind::box, item.place});
    // Made from the same sorted list as the stops, so that names[number] belongs to the stop with
    // that number. Filling it before the sort would give wrong names with fromLeft and fromRight.
    std::vector<std::string> names;
    for (const Item& item : fields)
        names.push_back(item.words);
    return tell(texts, std::move(stops), names);
}

// Though rows go across them
TEST(ReadingOrder, TellsBlocksBesideEachOtherOneAfterTheOther)
{
    // In the second page Tab goes row by row, 1 2 3 4 5 6, but the two headed blocks are told as 1
    // 3 5 and 2 4 6, each with its head first. "Your order" and the captions below it begin at
    // letter 18, behind the left fields, which end at 12. In the last page nothing heads two
    // blocks, and so its rows stay rows. A head told again, such as "Part" before [a  ], marks the
    // next row of a table that has no caption of its own.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Item   Price  Number  Sum", "Print  9 EUR  [1   ]  [2 ]    Paid",
                 "Photo  6 EUR  [3   ]  [4 ]    (5) cash",
                 "Files  8 EUR  [6   ]  [7 ]    (8) online", "Frame  5 EUR  [9   ]  [0 ]"},
                "Item Price Number Sum Print 9 EUR [1   ] [2 ] Photo 6 EUR [3   ] [4 ] Files 8 EUR "
                "[6   ] [7 ] Frame 5 EUR [9   ] [0 ] Paid (5) cash (8) online "},
            {{"Your address      Your order", "[1         ]      Number  [2    ]",
                 "[3         ]      Date    [4    ]", "[5         ]      Client  [6    ]"},
                "Your address [1         ] [3         ] [5         ] Your order Number [2    ] "
                "Date "
                "[4    ] Client [6    ] "},
            // The table below them is none of theirs.
            {{"Your address      Your order", "[1         ]      Number  [2    ]",
                 "[3         ]      Date    [4    ]", "[5         ]      Client  [6    ]",
                 "Part   Pieces     Price   Sum", "[7  ]  [8   ]     [9  ]   [0 ]",
                 "[a  ]  [b   ]     [c  ]   [d ]"},
                "Your address [1         ] [3         ] [5         ] Your order Number [2    ] "
                "Date [4    ] Client [6    ] Part Pieces Price Sum [7  ] [8   ] [9  ] [0 ] Part [a "
                " ] [b   ] [c  ] [d ] "},
            {{"Subscriber          Payment", "Name    [1     ]    (2) by card",
                 "Street  [3     ]    (4) by bill", "Town    [5     ]    (6) by debit, IBAN",
                 "Email   [7     ]    [8          ]"},
                "Subscriber Name [1     ] Street [3     ] Town [5     ] Email [7     ] Payment (2) "
                "by card (4) by bill (6) by debit, IBAN [8          ] "},
            // Nor are the fields that have captions above them.
            {{"Drinks               Food", "[1 ]  Tea            [2 ]  Bread",
                 "[3 ]  Milk           [4 ]  Rice", "", "Class                Name",
                 "[5          ]        [6          ]", "Job                  Town",
                 "[7          ]        [8          ]", "Phone                Email",
                 "[9          ]        [0          ]"},
                "Drinks Tea [1 ] Milk [3 ] Food Bread [2 ] Rice [4 ] Class [5          ] Name [6   "
                "       ] Job [7          ] Town [8          ] Phone [9          ] Email [0        "
                "  ] "},
            {{"Bill to", "[1         ]      Number  [2    ]", "[3         ]      Date    [4    ]",
                 "[5         ]      Client  [6    ]"},
                "Bill to [1         ] [3         ] [5         ] Number [2    ] Date [4    ] Client "
                "[6    ] "},
            // What goes on in the last column is none of the table.
            {{"Pieces  Unit    What               Price    Sum",
                 "[1   ]  [2  ]   [3             ]  [4   ]   [5    ]",
                 "[6   ]  [7  ]   [8             ]  [9   ]   [0    ]",
                 "[a   ]  [b  ]   [c             ]  [d   ]   [e    ]",
                 "Ship to                           Net      [f    ]",
                 "[g                        ]       Tax      [h    ]",
                 "[i                        ]       Total    [j    ]"},
                "Pieces Unit What Price Sum [1   ] [2  ] [3             ] [4   ] [5    ] Pieces [6 "
                "  ] [7  ] [8             ] [9   ] [0    ] Pieces [a   ] [b  ] [c             ] [d "
                "  ] [e    ] Ship to [g                        ] [i                        ] Net "
                "[f    ] Tax [h    ] Total [j    ] "},
            // Without headings, rows stay rows.
            {{"Form", "Name    [1     ]    First name  [2     ]",
                 "Street  [3     ]    Town        [4     ]",
                 "Phone   [5     ]    Email       [6     ]"},
                "Form Name [1     ] First name [2     ] Street [3     ] Town [4     ] Phone [5     "
                "] Email [6     ] "},
        })
        EXPECT_EQ(read(page), expected);
}

// These pages fix which words go with which field where there are several choices: beside it,
// above it or below it, in one line or two. A label is expected before its field even if it stands
// behind or below it, as "Coffee" for [1 ]. A unit stays behind, as in "[1 ] €", and so does what
// is said behind a box. Where a page looks like another one here but has another order, the
// difference is in what surrounds it, so a change for one of them should be tried with all.
TEST(ReadingOrder, TellsLabelsWithTheirFields)
{
    // Take "Order", "Account     Class [1  ]", "[2     ]". Tab gives [1  ] the number 0 and [2
    // ] the number 1. The field below Account is in its column, so the expected order is Account,
    // [2     ], Class, [1  ], and the stops come back as 1, 0. Blank rows matter in these pages:
    // they leave 18 instead of 4 between two lines, which helps to tell whether a caption belongs
    // to what is above or below it.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Order", "", "Name    [1     ]", "Street  [2     ]", "", "(3) News", "Thanks"},
                "Order Name [1     ] Street [2     ] (3) News Thanks "},
            {{"Buyer:     [1     ]  Came on:   [2     ]", "Town:      [3     ]  New:       (4) yes",
                 "Phone:     [5     ]"},
                "Buyer: [1     ] Came on: [2     ] Town: [3     ] New: (4) yes Phone: [5     ] "},
            {{"(1) Send an invoice.", "", "[2     ]", "Date and signature"},
                "(1) Send an invoice. Date and signature [2     ] "},
            {{"Name       Age", "[1      ]  [2 ]", "[3      ]  [4 ]", "Who pays?", "(5) I do"},
                "Name Age [1      ] [2 ] Name [3      ] [4 ] Who pays? (5) I do "},
            {{"Order", "Name                                        [1     ]",
                 "Street                                      [2     ]", "(3) News"},
                "Order Name [1     ] Street [2     ] (3) News "},
            // What is asked below the boxes of each belongs to them, unlike other lines there.
            {{"Kitchen              Bathroom", "(1) Stove works      (2) Shower works",
                 "(3) Sink is clean    (4) Drain is clear",
                 "Defects  [5     ]    Defects  [6     ]",
                 "Street   [7     ]    Town     [8     ]"},
                "Kitchen (1) Stove works (3) Sink is clean Defects [5     ] Bathroom (2) Shower "
                "works (4) Drain is clear Defects [6     ] Street [7     ] Town [8     ] "},
            {{"Sports               Music", "(1) Football         (2) Piano",
                 "(3) Tennis           (4) Guitar", "(5) Other: [6    ]   (7) Other: [8    ]"},
                "Sports (1) Football (3) Tennis (5) Other: [6    ] Music (2) Piano (4) Guitar (7) "
                "Other: [8    ] "},
            // The heads of a table are no captions of the fields above it.
            {{"Surname        First name", "[1         ]   [2         ]", "",
                 "          Article       Number", "Pens              [3 ]",
                 "Paper             [4 ]"},
                "Surname [1         ] First name [2         ] Article Number Pens [3 ] Paper [4 "
                "] "},
            // Nor does a caption go on with one.
            {{"Staff no.  [1         ]", "von        bis        Tage",
                 "[2      ]  [3      ]  [4 ]"},
                "Staff no. [1         ] von [2      ] bis [3      ] Tage [4 ] "},
            {{"         Tenant     Landlord", "Name     [1      ]  [2      ]", "",
                 "Address  [3      ]  [4      ]", "         [5      ]  [6      ]", "",
                 "Phone    [7      ]  [8      ]"},
                "Tenant Landlord Name [1      ] [2      ] Address Tenant [3      ] [5      ] "
                "Landlord [4      ] [6      ] Phone [7      ] [8      ] "},
            // The last article has two lines as well.
            {{"Article  Pieces  Place", "Chair    [1   ]  [2  ]", "Oak", "",
                 "Table    [3   ]  [4  ]", "Glass", "", "", "Name [5   ]"},
                "Article Pieces Place Chair Oak [1   ] [2  ] Table Glass [3   ] [4  ] Name "
                "[5   ] "},
            // The heads are on the left of their cells, and the boxes in the middle.
            {{"Name", "[1                                                  ]",
                 "            Mon             Tue             Wed",
                 "Lunch             (2)             (3)             (4)",
                 "Dinner            (5)             (6)             (7)"},
                "Name [1                                                  ] Mon Tue Wed Lunch (2) "
                "(3) (4) Dinner (5) (6) (7) "},
            // Captions stand at the bottom of their cells.
            {{"Surname  [1      ]", "", "         [2      ]", "Address  [3      ]", "",
                 "E-mail   [4      ]"},
                "Surname [1      ] Address [2      ] [3      ] E-mail [4      ] "},
            // The author has ended the first line of a caption in a cell.
            {{"Surname        |Date and", "[1        ]    |Place of birth",
                 "               |[2               ]"},
                "Surname [1        ] Date and Place of birth [2               ] "},
            // The head of one block has two lines.
            {{"Person to call    Father", "in an emergency", "Name  [1    ]     Name  [2    ]",
                 "Phone [3    ]     Phone [4    ]"},
                "Person to call in an emergency Name [1    ] Phone [3    ] Father Name [2    ] "
                "Phone [4    ] "},
            {{"Order", "                  Person to call", "Father            in an emergency",
                 "Name              Street", "[1    ]           [2    ]", "Phone             Town",
                 "[3    ]           [4    ]"},
                "Order Father Name [1    ] Phone [3    ] Person to call in an emergency Street "
                "[2    ] Town [4    ] "},
            // Two people who are asked the same, also where an answer has two lines
            {{"Tenant      Landlord", "Name        Name", "[1     ]    [2     ]",
                 "Address     Address", "[3     ]    [4     ]", "[5     ]    [6     ]",
                 "Phone       Phone", "[7     ]    [8     ]", "", "Rent    [9     ]"},
                "Tenant Name [1     ] Address [3     ] [5     ] Phone [7     ] Landlord Name "
                "[2     ] Address [4     ] [6     ] Phone [8     ] Rent [9     ] "},
            {{"Tenant         Landlord", "Name           Name", "[1       ]     [2       ]", "",
                 "Code  Town     Code  Town", "[3 ]  [4 ]     [5 ]  [6 ]", "",
                 "Phone          Phone", "[7       ]     [8       ]", "", "IBAN", "[9       ]", "",
                 "", "Rent  [0              ]"},
                "Tenant Name [1       ] Code [3 ] Town [4 ] Phone [7       ] IBAN [9       ] "
                "Landlord Name [2       ] Code [5 ] Town [6 ] Phone [8       ] "
                "Rent [0              ] "},
            // Answers below a field are no column that it begins, for a caption further down.
            {{"Town:           [1      ]", "Paid: (2) a (3) card", "A car?          (4) yes (5) no",
                 "[6    ]   [7      ]", "Date      Member"},
                "Town: [1      ] Paid: (2) a (3) card A car? (4) yes (5) no Date [6    ] Member "
                "[7      ] "},
            // Two fields had no room in one line.
            {{"Price: [1   ]", "", "[2       ]", "[3       ]", "Date           Date", "[4       ]",
                 "[5       ]", "Seller         Buyer"},
                "Price: [1   ] Date [2       ] Date [3       ] Seller [4       ] Buyer "
                "[5       ] "},
            // Heads of columns whose rows have their own captions
            {{"           Out             Back", "Day, time  [1   ] [2 ]     [3   ] [4 ]",
                 "Mileage    [5   ]          [6   ]"},
                "Out Back Day, time [1   ] [2 ] [3   ] [4 ] Mileage [5   ] [6   ] "},
            // One of the answers asks for more.
            {{"(1) breakfast              Remarks", "(2) lunch: [3 ] persons    [4     ]",
                 "(5) dinner", "", "Name  [6   ]"},
                "(1) breakfast (2) lunch: [3 ] persons (5) dinner Remarks [4     ] Name [6   ] "},
            {{"Do you rent out rooms to   (1) no",
                 "other persons?             (2) yes, for [3   ] euros"},
                "Do you rent out rooms to other persons? (1) no (2) yes, for [3   ] euros "},
            // One caption below the last two fields
            {{"Name [1    ]    Phone [2     ]", "", "[3      ]   [4               ]",
                 "Date Signature"},
                "Name [1    ] Phone [2     ] Date Signature [3      ] [4               ] "},
            // The captions of two people, below their fields, with and without heads
            {{"Rent: [1     ]", "Landlord     Tenant", "[2      ]    [3      ]",
                 "Place, date  Place, date", "[4      ]    [5      ]", "Signature    Signature"},
                "Rent: [1     ] Landlord Place, date [2      ] Signature [4      ] Tenant Place, "
                "date [3      ] Signature [5      ] "},
            {{"Thanks.", "", "[1         ]  [2         ]", "Place, date   Place, date",
                 "[3         ]  [4         ]", "for the club  Tenant"},
                "Thanks. Place, date [1         ] Place, date [2         ] for the club [3         "
                "] "
                "Tenant [4         ] "},
            // One person's, each below his field and above an empty line
            {{"Name: [1     ]", "May it appear? (2) yes (3) no", "", "[4        ]",
                 "Place and date", "", "[5        ]", "Signature of the mother", "", "[6        ]",
                 "Signature of the father"},
                "Name: [1     ] May it appear? (2) yes (3) no Place and date [4        ] Signature "
                "of the mother [5        ] Signature of the father [6        ] "},
            // Also below a heading, and above a line that begins with a field
            {{"Applicant", "[1       ]", "Name", "", "[2       ]", "Street", "",
                 "[3 ] euros are due on [4 ]"},
                "Applicant Name [1       ] Street [2       ] [3 ] euros are due on [4 ] "},
            {{"Landlord     Tenant", "", "[1      ]    [2      ]", "First name   First name", "",
                 "[3      ]    [4      ]", "Last name    Last name", "",
                 "[5 ] euros are due on [6 ]"},
                "Landlord First name [1      ] Last name [3      ] Tenant First name [2      ] "
                "Last name [4      ] [5 ] euros are due on [6 ] "},
            // What begins below a unit
            {{"Height [1 ] cm, weight [2 ]  kg", "Passport no.:    [3  ]  issued on [4     ]"},
                "Height [1 ] cm, weight [2 ] kg Passport no.: [3  ] issued on [4     ] "},
            // Fields before their words, also in pairs; those before units stay there
            {{"Drinks          Food", "[1 ]  Coffee    [2 ]  Roll", "[3 ]  Tea       [4 ]  Cake"},
                "Drinks Coffee [1 ] Tea [3 ] Food Roll [2 ] Cake [4 ] "},
            {{"We have", "[1 ]  €", "[2 ]  kg", "[3 ]  pieces"},
                "We have [1 ] € [2 ] kg [3 ] pieces "},
            // The heading of all, above the first field by chance
            {{"                  1. You", "a) Name           [1         ]",
                 "b) Street         [2         ]"},
                "1. You a) Name [1         ] b) Street [2         ] "},
            {{"Street     Town", "[1      ]  [2      ]", "", "Fee", "[3   ]EUR"},
                "Street [1      ] Town [2      ] Fee [3   ] EUR "},
            {{"Registration", "", "[1      ]  [2      ]", "Surname    Name", "",
                 "[3      ]  [4      ]", "Date       Signature"},
                "Registration Surname [1      ] Name [2      ] Date [3      ] Signature "
                "[4      ] "},
            {{"Name       First name", "", "[1      ]  [2      ]", "Street     Town", "",
                 "[3      ]  [4      ]", "", "[5      ]  [6      ]", "Date       Signature"},
                "Name [1      ] First name [2      ] Street [3      ] Town [4      ] "
                "Date [5      ] Signature [6      ] "},
            {{"[1      ]  [2      ]", "", "Name       First name", "[3      ]  [4      ]", "",
                 "Street     Town"},
                "Name [1      ] First name [2      ] Street [3      ] Town [4      ] "},
            {{"Name  [1  ]   Town  [2  ]", "Car?  (3) Yes   (4) No", "Sex?  Male (5)   Female (6)"},
                "Name [1  ] Town [2  ] Car? (3) Yes (4) No Sex? Male (5) Female (6) "},
            {{"[1      ]  [2                      ]", "Code           Town", "", "Phone  [3   ]"},
                "Code [1      ] Town [2                      ] Phone [3   ] "},
            {{"Thank you.", "", "     [1      ]          [2      ]",
                 "Place, landlord     Place, tenant"},
                "Thank you. Place, landlord [1      ] Place, tenant [2      ] "},
            {{"Name [1      ]", "", " Setting up from      Barbecue        Clearing from",
                 "      four                               ten",
                 "(2)                (3)             (4)", "", "Date [5      ]"},
                "Name [1      ] Setting up from four Barbecue Clearing from ten (2) (3) (4) "
                "Date [5      ] "},
            {{"Committee", "[1      ] Chair", "[2   ] Deputy", "", "Elected on [3   ]", "",
                 "[4   ] EUR", "[5   ] EUR"},
                "Committee Chair [1      ] Deputy [2   ] Elected on [3   ] [4   ] EUR [5   ] "
                "EUR "},
            {{"Sample", "", "Patient    Taken on,   Urgent", "           hour and",
                 "           minute", "[1      ]  [2      ]  (3)", "",
                 "Doctor     Ward        Copy", "[4      ]  [5      ]  (6)"},
                "Sample Patient [1      ] Taken on, hour and minute [2      ] Urgent (3) "
                "Doctor [4      ] Ward [5      ] Copy (6) "},
            {{"We write to | Name    [1  ]", "you often,  | Street  [2  ]", "and thank.  |"},
                "We write to you often, and thank. Name [1  ] Street [2  ] "},
            {{"Course    Teacher   Fee", "Rowing    Ms Lee    30", "Running             12", "",
                 "Name  [1  ]   Town  [2  ]"},
                "Course Teacher Fee Rowing Ms Lee 30 Running 12 Name [1  ] Town [2  ] "},
            {{"Tent    30 euros    [1  ]", "Stake   2 euros     [2  ]", "Thank you."},
                "Tent 30 euros [1  ] Stake 2 euros [2  ] Thank you. "},
            {{"Course          Pieces", "Rowing    30    [1  ]", "Sailing   45    [2  ]"},
                "Course Pieces Rowing 30 [1  ] Sailing 45 [2  ] "},
            {{"I begin to work on [1   ]", "I can work on", "(2) Monday (3) Friday"},
                "I begin to work on [1   ] I can work on (2) Monday (3) Friday "},
            {{"It costs 2 euros. (1) I paid it. (2) I come at [3   ]", "noon.", "", "Name [4   ]"},
                "It costs 2 euros. (1) I paid it. (2) I come at [3   ] noon. Name [4   ] "},
            {{"(1) I keep it. (2) I come with it at [3  ] and", "on Sunday.", "", "Name [4   ]"},
                "(1) I keep it. (2) I come with it at [3  ] and on Sunday. Name [4   ] "},
            {{"(1) It costs 3 euros. (2) I begin on [3   ]", "please.", "", "Name [4   ]"},
                "(1) It costs 3 euros. (2) I begin on [3   ] please. Name [4   ] "},
            {{"We come on [1    ] with [2 ]", "children.", "",
                 "Name and age of each child [3            ]"},
                "We come on [1    ] with [2 ] children. Name and age of each child [3            "
                "] "},
            {{"I smoke (1) never (2) [3 ] times a day, and drink (4)", "never (5) daily."},
                "I smoke (1) never (2) [3 ] times a day, and drink (4) never (5) daily. "},
            {{"Town        Phone", "", "[1      ]   [2      ]", "Born        Street", "",
                 "[3      ]   [4      ]", "", "Pets?  (5) Yes"},
                "Town [1      ] Phone [2      ] Born [3      ] Street [4      ] Pets? (5) Yes "},
            {{"Name   [1     ]   Town   [2     ]", "", "       You      She",
                 "Wages  [3   ]   [4  ]", "Rent   [5   ]   [6  ]"},
                "Name [1     ] Town [2     ] You She Wages [3   ] [4  ] Rent [5   ] [6  ] "},
            {{"Name   [1    ]    Job     [2    ]", "             yes  no", "Food         (3)  (4)",
                 "Rooms        (5)  (6)"},
                "Name [1    ] Job [2    ] yes no Food (3) (4) Rooms (5) (6) "},
            {{"Work    [1       ]  Do you drive?    (2) Yes",
                 "Pass    [3                              ]"},
                "Work [1       ] Do you drive? (2) Yes Pass [3                              ] "},
            {{"Form 27     Return of Income          2026",
                 "Name   [1                  ]  No.  [2       ]"},
                "Form 27 Return of Income 2026 Name [1                  ] No. [2       ] "},
            {{"Name      [1     ]", "Car?                 Boat?",
                 "(2) yes   (3) no     (4) yes   (5) no"},
                "Name [1     ] Car? (2) yes (3) no Boat? (4) yes (5) no "},
            {{"Order", "", "[1      ]  [2      ]", "Name       Town", "", "Are you insured?",
                 "(3) Yes", "", "Trade              [4      ]"},
                "Order Name [1      ] Town [2      ] Are you insured? (3) Yes Trade [4      ] "},
            {{"What the insurance asks for", "Born  [1 ] [2 ] [3  ]", "Way   [4   ] km",
                 "Time  [5   ] [6   ]"},
                "What the insurance asks for Born [1 ] [2 ] [3  ] Way [4   ] km Time [5   ] [6   "
                "] "},
            {{"Come  (1) car   (2) train", "      (3) bus   (4) other: [5 ]"},
                "Come (1) car (2) train (3) bus (4) other: [5 ] "},
            {{"Order", "Account     Class [1  ]", "[2     ]"},
                "Order Account [2     ] Class [1  ] "},
            {{"Allergies?  (1) yes  (2) no", "[3                        ]",
                 "Medicines?  (4) yes  (5) no"},
                "Allergies? (1) yes (2) no [3                        ] Medicines? (4) yes (5) no "},
            {{"Name      Swims", "[1     ]   (2)", "[3     ]   (4)"},
                "Name Swims [1     ] (2) Name [3     ] (4) "},
            {{"Camp", "", "Child     First   Second", "          week    week",
                 "[1    ]   (2)     (3)", "[4    ]   (5)     (6)", "Who pays?  [7  ]"},
                "Camp Child First week Second week [1    ] (2) (3) Child [4    ] (5) (6) Who pays? "
                "[7  ] "},
            {{"How was it?", "            fully    rather", "            agree    agree",
                 "The tickets", "are dear    (1)      (2)", "", "The seats",
                 "are hard    (3)      (4)"},
                "How was it? fully agree rather agree The tickets are dear (1) (2) The seats are "
                "hard (3) (4) "},
            {{"               Costs of heating", "Size  [1 ]     and water          [2 ]"},
                "Size [1 ] Costs of heating and water [2 ] "},
            {{"Your last         [1    ]", "Employer", "", "Sports you do     [2    ]",
                 "Diving or golf", "", "Name              [3    ]", "", "Thank you."},
                "Your last Employer [1    ] Sports you do Diving or golf [2    ] Name [3    ] "
                "Thank you. "},
            {{"    Room                 Guests", "[1         ]        [2]", "", "Name  [3    ]"},
                "Room [1         ] Guests [2] Name [3    ] "},
            {{"Name: [1    ]  (your child's)", "[2  ] adults come."},
                "Name: [1    ] (your child's) [2  ] adults come. "},
            {{"First name      [1            ]", "[2  ] adults and [3  ] children"},
                "First name [1            ] [2  ] adults and [3  ] children "},
            {{"Do you smoke?  yes (1)  no (2)", "(3) I know the rules."},
                "Do you smoke? yes (1) no (2) (3) I know the rules. "},
            {{"What do you send us?", "(1) bills, number: [2   ]", "(3) tickets"},
                "What do you send us? (1) bills, number: [2   ] (3) tickets "},
            {{"                     Employer", "Tax no.  [1      ]   and its    [2      ]",
                 "                     address"},
                "Tax no. [1      ] Employer and its address [2      ] "},
            {{"Sex          Number of people", "[1       ]   in the house",
                 "             [2            ]"},
                "Sex [1       ] Number of people in the house [2            ] "},
            {{"Club", "Surname [1    ] Name [2    ] Born on", "[3    ] Town [4    ] Phone",
                 "[5    ]"},
                "Club Surname [1    ] Name [2    ] Born on [3    ] Town [4    ] Phone [5    ] "},
            {{"Application", "Surname [1    ] Name [2    ] Born on", "[3     ]", "Town    [4    ]"},
                "Application Surname [1    ] Name [2    ] Born on [3     ] Town [4    ] "},
            {{"Day      Menu 1      Menu 2     No lunch", "Monday   (1) Fish    (2) Rice   (3)",
                 "Tuesday  (4) Meat    (5) Soup   (6)", "Friday   (7) Egg     (8) Cake   (9)"},
                "Day Menu 1 Menu 2 No lunch Monday (1) Fish (2) Rice (3) Tuesday (4) Meat (5) Soup "
                "(6) Friday (7) Egg (8) Cake (9) "},
            {{"(1) gout (2) migraine (3)", "cancer (4) asthma (5) high blood", "pressure (6) croup",
                 "other: [7  ]"},
                "(1) gout (2) migraine (3) cancer (4) asthma (5) high blood pressure (6) croup "
                "other: [7  ] "},
            {{"Swims: yes (1) no (2)", "Food: (3) all (4) other:", "[5     ]"},
                "Swims: yes (1) no (2) Food: (3) all (4) other: [5     ] "},
            {{"Plays (1) chess (2) golf (3) [4    ]", "Comes on (5) Monday (6) Friday"},
                "Plays (1) chess (2) golf (3) [4    ] Comes on (5) Monday (6) Friday "},
            {{"I had (1) gout (2) measles (3)  | I take (8) drops (9)",
                 "migraine (4) asthma (5) mumps   | pills (10) nothing"},
                "I had (1) gout (2) measles (3) migraine (4) asthma (5) mumps I take (8) drops (9) "
                "pills (10) nothing "},
            {{"[1     ]", "Name", "", "[2     ]  [3     ]", "Bank BIC", "", "[4     ]", "IBAN"},
                "Name [1     ] Bank BIC [2     ] [3     ] IBAN [4     ] "},
            {{"Supplier      Order: [1     ]", "[2       ]    Date: [3     ]",
                 "[4       ]    Class: [5     ]"},
                "Supplier [2       ] [4       ] Order: [1     ] Date: [3     ] Class: [5     ] "},
            {{"(1) a paper (2) other:", "[3       ]", "Name", "", "[4       ]", "Street", "",
                 "[5       ]"},
                "(1) a paper (2) other: [3       ] Name [4       ] Street [5       ] "},
            {{"My visit", "Days of it: from  [1   ]  to  [2   ]", "Who pays?", "(3) me   (4) you"},
                "My visit Days of it: from [1   ] to [2   ] Who pays? (3) me (4) you "},
            {{"Allergies: (1) no (2) yes, namely: [3     ]", "[4       ]    [5       ]",
                 "Place, date   Signature"},
                "Allergies: (1) no (2) yes, namely: [3     ] Place, date [4       ] Signature "
                "[5       ] "},
            {{"Camp", "[1       ]   [2       ]", "Surname      First name",
                 "[3       ]   [4       ]", "Street       Town", "(5) I know the rules."},
                "Camp Surname [1       ] First name [2       ] Street [3       ] Town [4       ] "
                "(5) I know the rules. "},
            {{"Deliver to     Pay: who?", "[1         ]   [2         ]",
                 "[3         ]   [4         ]", "No.   Title    Price"},
                "Deliver to [1         ] Pay: who? [2         ] Deliver to [3         ] Pay: who? "
                "[4         ] "
                "No. Title Price "},
            {{"[1 ] short one  12 euros", "", "[2 ] long one   15 euros",
                 "(3) new (4) old  [5             ]"},
                "[1 ] short one 12 euros [2 ] long one 15 euros (3) new (4) old [5             ] "},
            {{"I come by car.", "", "[1        ]   [2        ]", "       Date          Sign"},
                "I come by car. Date [1        ] Sign [2        ] "},
            {{"The flat in [1        ], floor [2 ] is let for", "living."},
                "The flat in [1        ] , floor [2 ] is let for living. "},
            {{"Sum    [1 ]", "", "       [2 ]", "Parts  [3 ]", "       [4 ]", "", "End    [5 ]"},
                "Sum [1 ] Parts [2 ] [3 ] [4 ] End [5 ] "},
            {{"(1) Monday   | from [2  ]  to [3  ]", "(4) Friday   | from [5  ]  to [6  ]"},
                "(1) Monday from [2  ] to [3  ] (4) Friday from [5  ] to [6  ] "},
            {{"(1) no", "(2) yes, from [3  ]    to [4  ]", "(5) often: [6  ]"},
                "(1) no (2) yes, from [3  ] to [4  ] (5) often: [6  ] "},
            {{"We have                 We would like", "[1 ] for glass          [2 ] for glass",
                 "[3 ] for paper          [4 ] for paper", "(5) and more            (6) and more"},
                "We have [1 ] for glass [3 ] for paper (5) and more We would like [2 ] for glass "
                "[4 ] for paper (6) and more "},
            {{"First friend  [1 ]   Phone  [2 ]", "              [3 ]          [4 ]"},
                "First friend [1 ] [3 ] Phone [2 ] [4 ] "},
            {{"              Monday  Friday", "Grill         (1)     (2)",
                 "other: [3 ]   (4)     (5)", "[6       ]    (7)     (8)", "Cakes",
                 "I bring [9   ]"},
                "Monday Friday Grill (1) (2) other: [3 ] (4) (5) [6       ] (7) (8) Cakes I bring "
                "[9   ] "},
            {{"To: Waterworks Hammersea", "[1                             ]", "Name",
                 "[2                             ]", "Street"},
                "To: Waterworks Hammersea Name [1                             ] Street "
                "[2                             ] "},
            {{"Job   [1         ]  Telephone   [2         ]", "                    during the",
                 "                    day", "Club  [3     ] Town [4         ]"},
                "Job [1         ] Telephone during the day [2         ] Club [3     ] Town [4      "
                "   ] "},
            {{"Health", "(1) yes  (2) no    I smoke.",
                 "(3) yes  (4) no    I was ill, namely [5     ]"},
                "Health I smoke. (1) yes (2) no I was ill, namely (3) yes (4) no [5     ] "},
            {{"Health", "yes (1)  no (2)    1. Do you smoke?",
                 "yes (3)  no (4)    2. Do you drink?"},
                "Health 1. Do you smoke? yes (1) no (2) 2. Do you drink? yes (3) no (4) "},
            // What is right below captioned fields may stand above the heads of a table.
            {{"Name  [1     ]  Staff  [2     ]", "Car   [3     ]  Month  [4     ]",
                 "      Journey          Costs", "", "Day   From      To     Fuel  Food",
                 "[5  ] [6     ]  [7  ]  [8 ]  [9 ]", "[10 ] [11    ]  [12 ]  [13]  [14]"},
                "Name [1     ] Staff [2     ] Car [3     ] Month [4     ] Journey Costs Day From "
                "To Fuel Food [5  ] [6     ] [7  ] [8 ] [9 ] Day [10 ] [11    ] [12 ] [13] [14] "},
            {{"Customer no.", "[1         ]", "Name", "[2         ]", "Phone", "[3         ]",
                 "Documents"},
                "Customer no. [1         ] Name [2         ] Phone [3         ] Documents "},
            {{"Name:", "[1         ]", "First name:", "[2         ]", "Documents", "(3) Passport"},
                "Name: [1         ] First name: [2         ] Documents (3) Passport "},
            {{"Surname and first name of tenant", "[1                             ]", "Street",
                 "[2                             ]", "Thank you"},
                "Surname and first name of tenant [1                             ] Street "
                "[2                             ] Thank you "},
            {{"Means?  (1) train    (2) own car    (3) taxi",
                 "Expense                  Receipt      Amount",
                 "Fares                    [4    ]      [5   ]",
                 "Other: [6     ]          [7    ]      [8   ]"},
                "Means? (1) train (2) own car (3) taxi Expense Receipt Amount Fares [4    ] [5   ] "
                "Other: [6     ] [7    ] [8   ] "},
            {{"Article  Size      Pieces", "Shirt    [1   ]    [2 ]", "Cap      one size  [3 ]",
                 "Scarf    one size  [4 ]"},
                "Article Size Pieces Shirt [1   ] [2 ] Cap one size [3 ] Scarf one size [4 ] "},
            {{"Article  Size  Price", "Shirt    [1 ]  18", "Cap      [2 ]  12",
                 "[3   ]   [4 ]  [5  ]"},
                "Article Size Price Shirt [1 ] 18 Cap [2 ] 12 [3   ] [4 ] [5  ] "},
            {{"We need (1) one room (2) two rooms  for a week.",
                 "Name [3               ] Phone [4             ]"},
                "We need (1) one room (2) two rooms for a week. Name [3               ] "
                "Phone [4             ] "},
            {{"Amount of 180 euros: (1)| I send it by May  (2) My child brings it", "|",
                 "Date: [3             ]  |Signature: [4              ]"},
                "Amount of 180 euros: (1) I send it by May (2) My child brings it "
                "Date: [3             ] Signature: [4              ] "},
            {{"We pay (1) now (2) in May  by direct debit.", "IBAN [3      ]  [4     ]   [5     ]"},
                "We pay (1) now (2) in May by direct debit. IBAN [3      ] [4     ] [5     ] "},
            {{"Phone [1       ] (by day) Mobile  [2    ]", "I am (3) in (4) out  if you can."},
                "Phone [1       ] (by day) Mobile [2    ] I am (3) in (4) out if you can. "},
            {{"I pay (1) now (2) in  May or June, on [3    ]",
                 "I am (4) ill (5) old   and pay half."},
                "I pay (1) now (2) in May or June, on [3    ] I am (4) ill (5) old and pay half. "},
            {{"Married?       Name of the husband [1    ]", "(2) yes        or of the wife",
                 "(3) no         Born on             [4    ]"},
                "Married? (2) yes Name of the husband or of the wife [1    ] (3) no Born on "
                "[4    ] "},
            {{"[1  ] grown-up men and [2  ] children will come.",
                 "We have (3) a car (4) a bus  for everybody."},
                "[1  ] grown-up men and [2  ] children will come. We have (3) a car (4) a bus for "
                "everybody. "},
            {{"Card", "", "Surname [1     ]  First name [2     ]", "Fee:", "", "  (3) Adults",
                 "  (4) Children"},
                "Card Surname [1     ] First name [2     ] Fee: (3) Adults (4) Children "},
            {{"Surname [1     ]  Town [2     ]", "Prices:", "", "Item      Number",
                 "Pears     [3    ]", "Apples    [4    ]"},
                "Surname [1     ] Town [2     ] Prices: Item Number Pears [3    ] Apples [4    ] "},
        })
        EXPECT_EQ(read(page), expected);
}

// Tab is a hint and not the answer: it can follow the rows of a page whose columns are read one by
// one, or run from right to left. The pages here are the same kind as above, with only the numbers
// of the stops changed.
TEST(ReadingOrder, TakesTheOrderOfTabOnlyWithinColumnsAndFromTheLeft)
{
    // With the bars the texts are drawn column by column. Without fromLeft the stops would be
    // numbered (1), (3), (2), (4), which is already the expected order and would prove nothing.
    const std::vector<std::string> questions{
        "Do you smoke?   | Do you drive?", "(1) Yes         | (2) Yes", "(3) No          | (4) No"};
    // The numbers go across the columns here: (1) is 0, (2) is 1, (3) is 2 and (4) is 3. Still
    // each question is expected with both of its own answers, so the stops have to come back as 0,
    // 2, 1, 3.
    EXPECT_EQ(read(questions, Tabs::fromLeft),
        "Do you smoke? (1) Yes (3) No Do you drive? (2) Yes (4) No ");
    // From the right, [2  ] is number 0 and [1  ] is number 1, and in the next row (4) is 2 and
    // (3) is 3. The expected order is from the left in both rows, that is 1, 0, 3, 2.
    EXPECT_EQ(read({"Name  [1  ]   Town  [2  ]", "Car?  (3) Yes   (4) No"}, Tabs::fromRight),
        "Name [1  ] Town [2  ] Car? (3) Yes (4) No ");
    // The middle row has only a bar, so the three rows are one run and all of the left side is
    // drawn first: Name, Smoker, Town, Swimmer. The answers on the right still belong to the
    // question in their own row.
    EXPECT_EQ(read({"Name [1  ]  Smoker   | (2) yes   (3) no", "                     |",
                       "Town [4  ]  Swimmer  | (5) yes   (6) no"},
                  Tabs::fromLeft),
        "Name [1  ] Smoker (2) yes (3) no Town [4  ] Swimmer (5) yes (6) no ");
    // Only the first row has anything on the right of the bar, and (2) second is drawn behind all
    // the rest. It is still the second answer to "Week?", and no column of its own.
    EXPECT_EQ(read({"Week?  (1) first  | (2) second", "What do you bring?|", "(3) a tent  [4 ]  |",
                       "Town [5 ]         |"},
                  Tabs::fromLeft),
        "Week? (1) first (2) second What do you bring? (3) a tent [4 ] Town [5 ] ");
}

// Here the two sides of a page are columns with separate contents, mostly drawn one after the
// other. A field must not be told in the other column just because it is level with something
// there.
TEST(ReadingOrder, KeepsFieldsInTheirColumns)
{
    // In the first page the left side is Name, [1     ], Town and the right side [2     ], Phone,
    // [3     ]. Town is the last caption on the left and has nothing below it in its column, so
    // its field is the one at the top of the next column: Town [2     ], then Phone [3     ].
    // Date, in a row without a bar behind a blank one, is for both sides and is told last. Where a
    // page has a question for all between two pairs of blocks, the upper pair is expected whole
    // before it and the lower pair whole behind it.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            // The field of a caption may begin the next column.
            {{"Name        |[2     ]", "[1     ]    |Phone", "Town        |[3     ]", "",
                 "Date  [4     ]"},
                "Name [1     ] Town [2     ] Phone [3     ] Date [4     ] "},
            {{"Name        |[2     ]", "[1     ]    |Phone", "Town        |[3     ]",
                 "(4) I agree."},
                "Name [1     ] Town [2     ] Phone [3     ] (4) I agree. "},
            {{"Why?        |Age", "[1     ]    |[2     ]", "            |Job",
                 "Liked?      |[3     ]", "[4     ]    |", "Thank you."},
                "Why? [1     ] Liked? [4     ] Age [2     ] Job [3     ] Thank you. "},
            {{"About you       | Your boat", "Fill in all.    | If you have one.",
                 "Name  [1     ] | Type    [2     ]", "Phone [3     ] | Length  [4     ]",
                 "Your doctor     | Sails   [5     ]", "Name  [6     ] |", "Date  [7     ]"},
                "About you Fill in all. Name [1     ] Phone [3     ] Your doctor Name [6     ] "
                "Your boat If you have one. Type [2     ] Length [4     ] Sails [5     ] Date [7   "
                "  ] "},
            {{"You               Your boat", "Name  [1     ] | Type    [2     ]",
                 "Phone [3     ] | Length  [4     ]"},
                "You Name [1     ] Phone [3     ] Your boat Type [2     ] Length [4     ] "},
            {{"Owner             Renter", "Name [1    ]      Name [2    ]",
                 "Town [3    ]      Town [4    ]", "Telephone [5 ]    Telephone [6 ]"},
                "Owner Name [1    ] Town [3    ] Telephone [5 ] "
                "Renter Name [2    ] Town [4    ] Telephone [6 ] "},
            {{"Tenant        Landlord      Guarantor", "Name   [1   ] Name   [2   ] Name   [3   ]",
                 "Town   [4   ] Town   [5   ] Town   [6   ]"},
                "Tenant Name [1   ] Town [4   ] Landlord Name [2   ] Town [5   ] "
                "Guarantor Name [3   ] Town [6   ] "},
            {{"Mother            Father", "Name [1    ]      Name [2    ]",
                 "Town [3    ]      Town [4    ]", "Works? (5) yes    Works? (6) yes",
                 "(7) has custody   (8) has custody", "Valid from [9 ]"},
                "Mother Name [1    ] Town [3    ] Works? (5) yes (7) has custody "
                "Father Name [2    ] Town [4    ] Works? (6) yes (8) has custody Valid from [9 ] "},
            {{"Mother            Father", "Name [1    ]      Name [2    ]",
                 "Town [3    ]      Town [4    ]", "The child", "(5) swims         (6) rides",
                 "(7) sings         (8) climbs"},
                "Mother Name [1    ] Town [3    ] Father Name [2    ] Town [4    ] "
                "The child (5) swims (6) rides (7) sings (8) climbs "},
            // What all are asked between two pairs belongs to none of the columns.
            {{"Patient           Insured", "", "Name [1    ]      Name [2    ]",
                 "Town [3    ]      Town [4    ]", "", "Do you smoke?  (5) yes   (6) no", "",
                 "Doctor            Dentist", "", "Name [7    ]      Name [8    ]",
                 "Town [9    ]      Town [10   ]"},
                "Patient Name [1    ] Town [3    ] Insured Name [2    ] Town [4    ] Do you smoke? "
                "(5) yes (6) no "
                "Doctor Name [7    ] Town [9    ] Dentist Name [8    ] Town [10   ] "},
            // Captions that end in line begin anywhere.
            {{"Landlord                 Tenant", "      Name [1        ]         Name [2        ]",
                 "", "      Town [3        ]         Town [4        ]", "",
                 "Tax office [5        ]   Tax office [6        ]", "",
                 "     Phone [7        ]        Phone [8        ]"},
                "Landlord Name [1        ] Town [3        ] Tax office [5        ] Phone [7        "
                "] "
                "Tenant Name [2        ] Town [4        ] Tax office [6        ] Phone [8        "
                "] "},
            {{"   Mother            Father", "Name [1    ]      Name [2    ]",
                 "Town [3    ]      Town [4    ]"},
                "Mother Name [1    ] Town [3    ] Father Name [2    ] Town [4    ] "},
            {{"Seller                   Buyer", "Name [1       ]         Name [2       ]",
                 "Code, town [3 ] [4   ]  Phone [5       ]"},
                "Seller Name [1       ] Code, town [3 ] [4   ] Buyer Name [2       ] Phone [5     "
                "  ] "},
            {{"        Seller               Buyer", "Name [1   ]           Name [2 ]",
                 "Street [3 ]           Street [4 ]"},
                "Seller Name [1   ] Street [3 ] Buyer Name [2 ] Street [4 ] "},
            {{"           Mother                      Father",
                 "Name [1   ]                 Name [2   ]",
                 "Street [3 ]                 Street [4 ]"},
                "Mother Name [1   ] Street [3 ] Father Name [2   ] Street [4 ] "},
            {{"Old             New", "Street          Street", "[1        ]     [2        ]", "",
                 "Code  Town      Code  Town", "[3 ]  [4  ]     [5 ]  [6  ]", "", "Valid from",
                 "[7        ]     (8) We marry"},
                "Old Street [1        ] Code [3 ] Town [4  ] New Street [2        ] Code [5 ] "
                "Town [6  ] Valid from [7        ] (8) We marry "},
            {{"Do you sail?    | Your town", "(1) Yes         | [2        ]",
                 "(3) No          | Which club?", "How old is it?  | It may be one",
                 "(4) New         | abroad.", "(5) Used        | [6        ]"},
                "Do you sail? (1) Yes (3) No How old is it? (4) New (5) Used "
                "Your town [2        ] Which club? It may be one abroad. [6        ] "},
            {{"Camp", "Fill in all.", "", "Name     | (1) I can swim", "[2    ]  | Phone",
                 "         | [3    ]"},
                "Camp Fill in all. Name [2    ] (1) I can swim Phone [3    ] "},
            {{"Health", "", "Do you smoke?     | (1) yes", "                  | (2) no", "",
                 "Are you pregnant? | (3) yes", "                  | (4) no"},
                "Health Do you smoke? (1) yes (2) no Are you pregnant? (3) yes (4) no "},
            {{"Trip", "", "Interpreter?    | Licence?", "(1) Yes         | (2) Yes",
                 "(3) No          | (4) No", "", "Do you come?                (5) Yes  (6) No"},
                "Trip Interpreter? (1) Yes (3) No Licence? (2) Yes (4) No Do you come? (5) Yes (6) "
                "No "},
            {{"Do you smoke?     | (1) yes", "                  | (2) no", "                  |",
                 "Are you pregnant? | (3) yes", "                  | (4) no"},
                "Do you smoke? (1) yes (2) no Are you pregnant? (3) yes (4) no "},
            {{"Child  [1   ]   Born   [2   ]", "Mother         | Father",
                 "Name   [3   ] | Name   [4   ]", "Phone  [5   ] | Phone  [6   ]"},
                "Child [1   ] Born [2   ] Mother Name [3   ] Phone [5   ] Father Name [4   ] "
                "Phone [6   ] "},
            {{"Purpose           | Number of entries",
                 "(1) tour (2) job  | (3) one   (4) two  (5) many", "(6) other: [7  ]  |"},
                "Purpose (1) tour (2) job (6) other: [7  ] Number of entries (3) one (4) two (5) "
                "many "},
            {{"Health", "Name             Town", "[1     ]         [2     ]",
                 "Sex            | Height", "(3) female     | [4     ]", "(5) male       |"},
                "Health Name [1     ] Town [2     ] Sex (3) female (5) male Height [4     ] "},
        })
        EXPECT_EQ(read(page), expected);
}

// Texts beside each other are either cells of a row or lines of two columns, and some of these
// pages have no fields to tell by. Names with addresses are expected row by row, while the two
// halves of the club's news, drawn one after the other because of the bars, are each read to their
// end.
TEST(ReadingOrder, TellsTablesByRowsAndColumnsOfTextOneAfterAnother)
{
    // In the page with shirts the heads S, M and L begin at letters 8, 13 and 18. The fields of
    // Women are at 8 and 13, so they are told as S [1] M [2], and those of Men at 13 and 18 as M
    // [3] L [4]. Heads are repeated before the fields there because no row has them all. Where the
    // rows are full, as those of Laptop and Phone, the heads are told once above the table and not
    // again.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Hours", "Monday    closed     9 to 12", "Tuesday              2 to 5",
                 "Sunday    closed", "Come in!"},
                "Hours Monday closed 9 to 12 Tuesday 2 to 5 Sunday closed Come in! "},
            {{"Article                Price", "Tent for four people | 120",
                 "and a bag for it     |", "Lamp                   12"},
                "Article Price Tent for four people and a bag for it 120 Lamp 12 "},
            {{"Maximilian Oberhuber   Hauptplatz 15, Wien", "Johanna Maria Berger   Ring 1, Graz",
                 "Alexander Hohenfels    Marktgasse 9, Linz"},
                "Maximilian Oberhuber Hauptplatz 15, Wien Johanna Maria Berger Ring 1, Graz "
                "Alexander Hohenfels Marktgasse 9, Linz "},
            {{"Club news", "", "All of us have worked  | new pontoon, which is",
                 "hard this year on the  | red.", "boats.                 | We begin with a party",
                 "In March we got our    | in the boat house."},
                "Club news All of us have worked hard this year on the boats. In March we got our "
                "new pontoon, which is red. We begin with a party in the boat house. "},
            {{"We have worked on the  | Open", "boats, and all of our  | Monday: 9 to 12",
                 "members have helped.   | Sunday: closed"},
                "We have worked on the boats, and all of our members have helped. Open Monday: 9 "
                "to 12 Sunday: closed "},
            {{"Day      Begin  End", "Monday   [1  ]  [2  ]", "", "Tuesday  [3  ]  [4  ]", "",
                 "Sum of the days [5  ]"},
                "Day Begin End Monday [1  ] [2  ] Tuesday [3  ] [4  ] Sum of the days [5  ] "},
            {{"Article  Pieces  Value", "[1    ]  [2   ]  [3  ]", "[4    ]  [5   ]  [6  ]",
                 "Sums             [7  ]", "", "Thanks"},
                "Article Pieces Value [1    ] [2   ] [3  ] Article [4    ] [5   ] [6  ] Sums Value "
                "[7  ] Thanks "},
            // No row has all that the table has.
            {{"Costs  Amount      New  Place", "Train  [1       ]  (2)", "",
                 "Hotel              (3)  [4   ]", "", "Taxi   [5       ]       [6   ]"},
                "Costs Amount New Place Train Amount [1       ] New (2) Hotel New (3) Place [4   ] "
                "Taxi Amount [5       ] Place [6   ] "},
            // A field behind an empty line has nothing to do with the column that it is below.
            // A heading right below the last row is no caption of its first field.
            {{"Item    Serial  Out   State", "Laptop  [1   ]  [2 ]  [3  ]",
                 "Phone   [4   ]  [5 ]  [6  ]", "[7   ]  [8   ]  [9 ]  [0  ]", "Conditions",
                 "Return by [a   ]"},
                "Item Serial Out State Laptop [1   ] [2 ] [3  ] Phone [4   ] [5 ] [6  ] [7   ] [8  "
                " ] [9 ] [0  ] Conditions Return by [a   ] "},
            // The last question has two lines, behind its number.
            {{"                    Yes  No", "1. Fever?           (1)  (2)",
                 "2. Ill, a cough,    (3)  (4)", "   or a rash?", "", "Details: [5   ]"},
                "Yes No 1. Fever? (1) (2) 2. Ill, a cough, or a rash? (3) (4) Details: [5   ] "},
            // What people tick, and how many
            {{"Meal          Number", "(1) Pizza     [2  ]", "(3) Soup      [4  ]",
                 "(5) Salad     [6  ]"},
                "Meal Number (1) Pizza [2  ] (3) Soup [4  ] (5) Salad [6  ] "},
            // Of a tax form, whose lines have numbers
            {{"                 Yourself      Spouse", "",
                 "5   Wages        [1   ] EUR    [2   ] EUR", "",
                 "6   Wage tax     [3   ] EUR    [4   ] EUR"},
                "Yourself Spouse 5 Wages [1   ] EUR [2   ] EUR 6 Wage tax [3   ] EUR [4   ] EUR "},
            {{"Item    Colour  Size", "Lamp    [1   ]  [2   ]", "Used", "Sofa    [3   ]  [4   ]",
                 "", "Phone:  [5   ]", "Date:   [6   ]"},
                "Item Colour Size Lamp [1   ] [2   ] Used Sofa [3   ] [4   ] Phone: [5   ] Date: "
                "[6   "
                "] "},
            // What the last page ended with
            {{"Date    Text        Sum", "        Before      [1  ]", "[2   ]  [3       ]  [4  ]",
                 "[5   ]  [6       ]  [7  ]", "Name [8  ]"},
                "Date Text Sum Before Sum [1  ] Date [2   ] Text [3       ] Sum [4  ] Date [5   ] "
                "[6       ] [7  ] Name [8  ] "},
            // No row has all fields.
            {{"Shirts  S    M    L", "Women   [1]  [2]", "Men          [3]  [4]", "Boys    [5]",
                 "Name [6      ]"},
                "Shirts S M L Women S [1] M [2] Men M [3] L [4] Boys S [5] Name [6      ] "},
            {{"Time  Monday  Friday  Sunday", "9:00  (1)", "10:00         (2)     (3)",
                 "Name [4          ]"},
                "Time Monday Friday Sunday 9:00 Monday (1) 10:00 Friday (2) Sunday (3) Name [4    "
                "      ] "},
            // A tick below a table is none of its last row.
            {{"Canoe         10 euros  [1 ]", "Pedalo        15 euros  [2 ]", "", "(3) We swim.",
                 "Thanks"},
                "Canoe 10 euros [1 ] Pedalo 15 euros [2 ] (3) We swim. Thanks "},
            {{"(1) Adults    30 euros", "(2) Children  5 euros", "", "(3) I agree."},
                "(1) Adults 30 euros (2) Children 5 euros (3) I agree. "},
            // Rows that begin with a tick, above a sum without a price
            {{"    For     Price  Number  Sum", "(1) Hall    150            [2]",
                 "(3) Plates  1      [4   ]  [5]", "(6) Cloths  3      [7   ]  [8]",
                 "    Total                  [9]"},
                "For Price Number Sum (1) Hall 150 Sum [2] (3) Plates 1 [4   ] [5] (6) Cloths 3 [7 "
                "  ] [8] Total Sum [9] "},
            // Captions above it are no heads of its rows.
            {{"Born on  [1 ]   [2  ]   [3 ]", "         Day    Month   Year", "(4) I may swim.",
                 "(5) I am ill,  [6            ]"},
                "Born on Day [1 ] Month [2  ] Year [3 ] (4) I may swim. (5) I am ill, [6           "
                " "
                "] "},
            // Nor is a price the caption of an amount below it.
            {{"    (1) Single            30 euros", "(2) Family            50 euros",
                 "(3) Donation          [4     ] euros"},
                "(1) Single 30 euros (2) Family 50 euros (3) Donation [4     ] euros "},
            // The number of the page is no row.
            {{"Kind      Paid", "[kind 1]  [paid  1]", "[kind 2]  [paid  2]", "", "", "", "", "",
                 "", "          [number]"},
                "Kind Paid [kind 1] [paid  1] Kind [kind 2] [paid  2] [number] "},
            // Fields on the left of what their row is for
            {{"We had an accident", "", "Car A           Car B", "[1  ]  Driver   [2  ]",
                 "[3  ]  Insurer  [4  ]"},
                "We had an accident Driver Car A [1  ] Car B [2  ] Insurer Car A [3  ] Car B [4  "
                "] "},
            {{"Pieces  Article  Price  Sum", "[1   ]  Tent     79     [2]",
                 "[3   ]  Lamp     12     [4]", "                 Total  [5]"},
                "Article Price Tent 79 Pieces [1   ] Sum [2] Lamp 12 Pieces [3   ] Sum [4] Total "
                "Sum [5] "},
            {{"Pieces  Article", "[1   ]  Tent", "[2   ]  Lamp"},
                "Article Tent Pieces [1   ] Lamp Pieces [2   ] "},
            {{"Number  Drinks  Number  Food", "[1   ]  Coffee  [2   ]  Roll",
                 "[3   ]  Tea     [4   ]  Egg", "[5   ]  Cocoa"},
                "Drinks Food Coffee Number [1   ] Roll Number [2   ] Tea Number [3   ] Egg Number "
                "[4   ] Cocoa Number [5   ] "},
            {{"From    To", "[1 ]  -  [2 ]", "[3 ]  -  [4 ]"}, "From To [1 ] - [2 ] [3 ] - [4 ] "},
            // Two rows of heads
            {{"Log book", "", "Date  Route       Km", "      from  to", "[1 ]  [2 ]  [3 ]  [4 ]",
                 "[5 ]  [6 ]  [7 ]  [8 ]"},
                "Log book Date [1 ] Route from [2 ] to [3 ] Km [4 ] Date [5 ] Route from [6 ] to "
                "[7 ] Km [8 ] "},
            {{"         Morning     Afternoon   Sum", "         from  to    from  to",
                 "Monday   [1 ]  [2 ]  [3 ]  [4 ]  [5]", "Tuesday  [6 ]  [7 ]  [8 ]  [9 ]  [0]"},
                "Monday Morning from [1 ] to [2 ] Afternoon from [3 ] to [4 ] Sum [5] Tuesday "
                "Morning from [6 ] to [7 ] Afternoon from [8 ] to [9 ] Sum [0] "},
            {{"Room         Moving in             Moving out",
                 "         State  Defects     State  Defects",
                 "Kitchen  [1  ]  [2       ]  [3  ]  [4       ]",
                 "Hall     [5  ]  [6       ]  [7  ]  [8       ]"},
                "Room Kitchen Moving in State [1  ] Defects [2       ] Moving out State [3  ] "
                "Defects [4       ] Hall Moving in State [5  ] Defects [6       ] Moving out State "
                "[7  ] Defects [8       ] "},
            {{"Book  Course  Price", "(1)   Judo    20", "(2)   Yoga    10"},
                "Book Course Price (1) Judo 20 (2) Yoga 10 "},
        })
        EXPECT_EQ(read(page), expected);
}

// Order forms often have the field for the number in front of the article. Someone who only hears
// the page needs to know the article before being asked how many, so the words of the row are
// expected first.
TEST(ReadingOrder, TellsArticlesBeforeTheFieldsInFrontOfThem)
{
    // In "[1 ]  Rye    1.50  [2 ]" the name and the price are both told before both fields, also
    // before the one in front of them. A box with its own word is left as it is: (2) sliced stays
    // box and word, behind the field for the number. The second line of an article, "seeds", is
    // told before the price, though this is level with it.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Bread                    Cake", "[1 ]  Rye    1.50 EUR    [2 ]  Apple   2 EUR",
                 "[3 ]  Spelt  2.00 EUR    [4 ]  Cheese  3 EUR", "[5 ]  White  1.20 EUR"},
                "Bread Rye 1.50 EUR [1 ] Spelt 2.00 EUR [3 ] White 1.20 EUR [5 ] Cake Apple 2 EUR "
                "[2 ] Cheese 3 EUR [4 ] "},
            // With what it makes, and in two sizes
            {{"[1 ]  Rye    1.50  [2 ]", "[3 ]  Spelt  2.00  [4 ]"},
                "Rye 1.50 [1 ] [2 ] Spelt 2.00 [3 ] [4 ] "},
            {{"Order", "[1 ]  [2 ]  Rye    1.50", "[3 ]  [4 ]  Spelt  2.00"},
                "Order Rye 1.50 [1 ] [2 ] Spelt 2.00 [3 ] [4 ] "},
            {{"Order", "[1 ]  Rye bread with      (2) sliced", "      seeds         1.50",
                 "[3 ]  Roll          0.40  (4) sliced"},
                "Order Rye bread with seeds 1.50 [1 ] (2) sliced Roll 0.40 [3 ] (4) sliced "},
        })
        EXPECT_EQ(read(page), expected);
}

// The order is left, top, right, bottom, and heights grow upwards, so top is the greater of the
// two heights. Changing them round still compiles and gives a rectangle upside down.
FixedRect at(int left, int top, int right, int bottom)
{
    return {fixedFromInt(left), fixedFromInt(top), fixedFromInt(right), fixedFromInt(bottom)};
}

// A page in millimetres, drawn as it is written here.
struct DrawnPage {
    // Words, stops and names are added by the methods below, in the order of their calls: this
    // order is that of drawing for the texts and that of Tab for the stops. A test can still
    // change a list afterwards, as some do with the frames or the kind of the last stop.
    PageTexts texts;
    // The number of each stop is its index at the time it was added, which is also its index in
    // names.
    std::vector<TabStop> stops;
    // One for each stop, counting from 1: "[1]" is the stop with the number 0. Boxes are named in
    // square brackets too, unlike in the pages of letters.
    std::vector<std::string> names;

    // x and y are the upper left corner of the line that the text is in, with y growing downwards.
    // The text itself is 3 high and begins 2.2 below y, so in a line with a field of the usual
    // height 7 it reaches from 2.2 to 5.2 and is near its middle. The width is 1.7 for each char.
    void text(double x, double y, const std::string& words)
    {
        // A test that needs the top of the text itself at y passes y - 2.2, as the one with the
        // parcel does.
        texts.places.push_back(place(x, y + 2.2, 1.7 * static_cast<double>(words.size()), 3));
        texts.words.push_back(words);
        // Counted after the words were added, so the first text gets 1 and each call a number of
        // its own.
        texts.drawn.push_back(static_cast<std::uint32_t>(texts.words.size()));
    }
    // The field fills its line from y on. Fields 7 high in lines that are 8 apart leave 1 free
    // between them, which is less than the 5 between the texts.
    void field(double x, double y, double width, double height = 7)
    {
        add(TabStop::Kind::field, place(x, y, width, height));
    }
    // 3.5 in width and height, and 1.5 below y, so it reaches from 1.5 to 5 and is level with the
    // text of the same y.
    void box(double x, double y) { add(TabStop::Kind::box, place(x, y + 1.5, 3.5, 3.5)); }

private:
    // Takes the size, but hands on the far edges, as a FixedRect has no width or height.
    static FixedRect place(double x, double y, double width, double height)
    {
        // A millimetre becomes 28.35 units, and the rest is cut off. The text "Years" at 30, 20
        // has 5 letters, so it is 8.5 wide, and its edges become 850, -629, 1091 and -714.
        const auto points = [](double length) { return static_cast<int>(28.35 * length); };
        // The heights are made negative because y counts downwards here and upwards in a
        // FixedRect. So the top -629 is greater than the bottom -714, as it has to be.
        return at(points(x), -points(y), points(x + width), -points(y + height));
    }
    // Shared by fields and boxes, so that they are numbered in one row and keep their names at the
    // same index.
    void add(TabStop::Kind kind, const FixedRect& place)
    {
        // The number is taken before the stop is added, and the name below after it. So they
        // differ by one.
        stops.push_back({stops.size(), kind, place});
        names.push_back('[' + std::to_string(stops.size()) + ']');
    }
};

// Rows of a table can have their name in front, behind or between the fields. Each page here has
// one such form, in measures that letters could not give.
TEST(ReadingOrder, TellsWhatARowIsForBeforeItsFieldsOrRightBehindItsBoxes)
{
    // A failure is reported with the place of this EXPECT_EQ for each of the pages, so the two
    // strings are what tells which page it was.
    const auto expect = [](const DrawnPage& page, const char* expected) {
        EXPECT_EQ(tell(page.texts, page.stops, page.names), expected);
    };
    // Two tables beside each other with the same heads. Tab goes across both, so Welding has [1]
    // and [2] and Painting [3] and [4], but the left table is expected whole with 1 2 5 6 9 10
    // before the right one.
    DrawnPage tables;
    // The heads stand only above the fields at 30 and 50, and at 120 and 140. Nothing stands above
    // the names of the rows at 0 and 92, and still these names belong to the tables on their
    // right.
    for (const double x : {30, 120}) {
        tables.text(x, 20, "Years");
        tables.text(x + 20, 20, "Certificate");
    }
    for (const auto& [y, left, right] :
        std::initializer_list<std::tuple<int, const char*, const char*>>{
            {27, "Welding", "Painting"}, {35, "Plumbing", "Tiling"}, {43, "Wiring", "Roofing"}}) {
        // The rows are 8 apart. The name of the right table ends before 120 and begins at 92,
        // while the last field of the left table ends at 86, so only 6 are free between the two
        // tables.
        tables.text(0, y, left);
        tables.field(30, y, 18);
        tables.field(50, y, 36);
        tables.text(92, y, right);
        tables.field(120, y, 18);
        tables.field(140, y, 36);
    }
    expect(tables,
        "Years Certificate Welding [1] [2] Plumbing [5] [6] Wiring [9] [10] "
        "Years Certificate Painting [3] [4] Tiling [7] [8] Roofing [11] [12] ");

    // A large field on the left and a small table on the right.
    DrawnPage costs;
    costs.text(0, 30, "Remarks");
    // It reaches from 37 to 60, exactly as far as the three rows on the right together, whose last
    // one begins at 53 and is 7 high. It must not be taken for a cell of any of them.
    costs.field(0, 37, 80, 23);
    // Above the amounts only. As each row has its own name, the head is told once and not before
    // [3] and [4] again.
    costs.text(135, 30, "Euro");
    for (const auto& [y, words] : std::initializer_list<std::pair<int, const char*>>{
             {37, "Rent"}, {45, "Food"}, {53, "Car"}}) {
        costs.text(95, y, words);
        costs.field(135, y, 25);
    }
    expect(costs, "Remarks [1] Euro Rent [2] Food [3] Car [4] ");

    // Two boxes in front of each text. What the row is for comes first, then both boxes, and the
    // heads are told once.
    DrawnPage papers;
    // One text for two heads: its 16 letters are 27.2 wide, so it lies above the boxes at 2.5 and
    // at 17.5 and gives neither of them a head of its own.
    papers.text(0, 10, "enclosed follows");
    for (const auto& [y, words] : std::initializer_list<std::pair<int, const char*>>{
             {16, "Passport"}, {23, "Certificate"}, {30, "Proof of income"}, {37, "Other:"}}) {
        papers.box(2.5, y);
        papers.box(17.5, y);
        papers.text(30, y, words);
    }
    // Only the last row has a field behind its words. It is told behind the two boxes: Other:,
    // [7], [8], [9].
    papers.field(60, 37, 80);
    expect(papers,
        "enclosed follows Passport [1] [2] Certificate [3] [4] Proof of income [5] [6] "
        "Other: [7] [8] [9] ");

    // Both drivers have the same captions, and what happened stands between them with a box on
    // each side, one for each driver.
    DrawnPage accident; // of two drivers
    for (const auto& [y, caption, event] :
        std::initializer_list<std::tuple<int, const char*, const char*>>{
            {0, "Driver", "parked"}, {8, "Plate", "turning"}, {16, "Phone", "reversing"}}) {
        // Each row adds four stops: the field and the box of the first driver, and then the box
        // and the field of the second. In the first row these are [1], [2], [3] and [4].
        accident.text(0, y, caption);
        accident.field(18, y, 36);
        accident.box(58, y);
        accident.text(66, y, event);
        // This box is at 115 and the caption of the second driver at 125, yet it is told behind
        // the event on its left, as "parked [3]". The second block therefore begins only with the
        // caption, and has 4, 8 and 12.
        accident.box(115, y);
        accident.text(125, y, caption);
        accident.field(143, y, 35);
    }
    expect(accident,
        "Driver [1] [2] parked [3] Plate [5] [6] turning [7] Phone [9] [10] reversing [11] "
        "Driver [4] Plate [8] Phone [12] ");

    // Each field stands in front of its dish and is told behind it. Only the right column has a
    // third line, and the dishes are expected row by row all the same, in the order in which they
    // were drawn.
    DrawnPage dishes; // in columns of different lengths
    for (const auto& [x, y, words] :
        std::initializer_list<std::tuple<int, int, const char*>>{
            {0, 0, "Soup"}, {60, 0, "Curry"}, {0, 8, "Salad"}, {60, 8, "Pizza"}, {60, 16, "Pie"}}) {
        dishes.field(x, y, 12);
        dishes.text(x + 14, y, words);
    }
    expect(dishes, "Soup [1] Curry [2] Salad [3] Pizza [4] Pie [5] ");

    // The last line is no row of the table, although its field is below the head Hours and as wide
    // as the others there.
    DrawnPage hours; // with another line a little below them
    hours.text(40, 10, "Hours");
    hours.text(75, 10, "Work");
    for (const auto& [y, words] : std::initializer_list<std::pair<int, const char*>>{
             {17, "Monday"}, {25, "Tuesday"}, {33, "Friday"}}) {
        hours.text(0, y, words);
        hours.field(40, y, 30);
        hours.field(75, y, 80);
    }
    // The rows are 8 apart, but this line is 13 below the last one. With fields 7 high, 6 are free
    // instead of 1. Phone must not be told with Hours before its field.
    hours.text(0, 46, "Phone");
    hours.field(40, 46, 30);
    expect(hours, "Hours Work Monday [1] [2] Tuesday [3] [4] Friday [5] [6] Phone [7] ");

    // Two lines of text with fields in them, which could look like a table with four columns. They
    // are expected line by line, and no word as the head of what is below it.
    DrawnPage sentences; // whose words end in line by chance
    sentences.text(0, 0, "Form");
    sentences.field(1, 8, 9);
    // 17 letters or 28.9 wide, so it ends at 40.9, right before the field at 42.
    sentences.text(12, 8, "persons, of these");
    sentences.field(42, 8, 9);
    sentences.text(53, 8, "children");
    sentences.text(0, 16, "Height");
    sentences.field(12, 16, 9);
    // Begins at 23.9 so that its 10 letters, 17 wide, end at 40.9 too. The text, the field at 42
    // and the word at 53 are thus in line with those above, which is the chance that this page is
    // about.
    sentences.text(23.9, 16, "cm, weight");
    sentences.field(42, 16, 9);
    sentences.text(53, 16, "kg");
    expect(sentences, "Form [1] persons, of these [2] children Height [3] cm, weight [4] kg ");
}

// As an invisible signature
TEST(ReadingOrder, TakesButtonsAndFieldsWithoutASizeBelowTwoBlocks)
{
    // The same page twice, with only the last stop changed: once a button of the usual height,
    // once a field without width or height.
    for (const auto kind : {TabStop::Kind::button, TabStop::Kind::field}) {
        DrawnPage page;
        // One block after the other, so the stops are 1 and 2 for the left one and 3 and 4 for the
        // right one, which is also the order expected.
        for (const int x : {0, 80}) {
            page.text(x, 0, x > 0 ? "Partner" : "You");
            for (const int y : {6, 13}) {
                page.text(x, y, y > 6 ? "Town" : "Name");
                page.field(x + 12, y, 40);
            }
        }
        // 7 for the button, which gives it a width of 21 below, and 0 for the field, whose
        // rectangle then is a single point.
        const int size = kind == TabStop::Kind::button ? 7 : 0;
        // At 80, in line with the right block, and 2 below its last field, which ends at 20. It
        // has no caption, and is expected behind both blocks without breaking them up.
        page.field(80, 22, 3 * size, size);
        // DrawnPage has no method for buttons, so the stop is added as a field and its kind is
        // changed afterwards. Its number and name are not touched by that.
        page.stops.back().kind = kind;
        EXPECT_EQ(tell(page.texts, page.stops, page.names),
            "You Name [1] Town [2] Partner Name [3] Town [4] [5] ");
    }
}

// In columns, or cells without a border, whose lines are at other heights
TEST(ReadingOrder, TellsOneAfterTheOtherWhatWasDrawnSo)
{
    // Two cells beside each other whose lines are level at first and then not: the last captions
    // are at 25 on the left and at 27 on the right. They are drawn one cell after the other, and
    // are read so.
    DrawnPage cells;
    cells.text(0, 0, "Course");
    cells.field(20, -2, 40);
    for (const auto& [x, y, words] :
        std::initializer_list<std::tuple<int, double, const char*>>{{0, 9, "Bank"}, {0, 13, "IBAN"},
            {0, 25, "Holder"}, {90, 9, "Emergency"}, {90, 13, "Name"}, {90, 27, "Phone"}}) {
        // All texts of this list are of one cell or the other. Course and Date are added outside
        // of the loop and are for the whole width.
        cells.text(x, y, words);
        // The two lines at 9 are the heads of the cells and have no field. The others have theirs
        // below them, from 5.5 to 10.5 below y.
        if (y > 9)
            cells.field(x, y + 5.5, x > 0 ? 70 : 30, 5);
    }
    // Begins below the fields of both cells, the lower of which ends at 37.5, so it is told behind
    // both.
    cells.text(0, 40, "Date");
    cells.field(20, 40, 40);
    EXPECT_EQ(tell(cells.texts, cells.stops, cells.names),
        "Course [1] Bank IBAN [2] Holder [3] Emergency Name [4] Phone [5] Date [6] ");

    // One begins with the field that the last caption before it is for, and a large one.
    DrawnPage columns;
    // Three captions with fields beside them, and a fourth at the bottom of the column with
    // nothing beside or below it.
    columns.text(0, 0, "Name");
    columns.field(15, 0, 60);
    columns.text(0, 10, "Club");
    columns.field(15, 10, 60);
    columns.text(0, 20, "Job");
    columns.field(15, 20, 60);
    // Its field is the next one in the order of drawing and of Tab, at the top of the second
    // column.
    columns.text(0, 30, "Remarks");
    columns.text(90, 17, "Town");
    // The large field for the remarks, from 0 to 14, has no caption in its own column. Town is 3
    // below its lower edge and has a field beside it, and must not be taken for the caption of
    // this one.
    columns.field(90, 0, 70, 14);
    columns.field(105, 17, 55);
    EXPECT_EQ(tell(columns.texts, columns.stops, columns.names),
        "Name [1] Club [2] Job [3] Remarks [4] Town [5] ");

    // A paragraph on the left of the bars and a table on the right, with their rows level. The
    // paragraph is drawn whole before the table, and has to be told in one go instead of giving
    // its lines as names to the rows of Pen, Ink and Paper.
    EXPECT_EQ(read({"Please write to the club  |  Item   Number  Size",
                  "for more of these, and    |  Pen    [1   ]  [2 ]",
                  "send the money until the  |  Ink    [3   ]  [4 ]",
                  "end of the month.         |  Paper  [5   ]  [6 ]"}),
        "Please write to the club for more of these, and send the money until the end of the "
        "month. "
        "Item Number Size Pen [1   ] [2 ] Ink [3   ] [4 ] Paper [5   ] [6 ] ");
}

// However near the lines are, and whatever stands below or above by chance
TEST(ReadingOrder, TellsNeitherUnitsNorHeadsOfTheNextTableAsCaptions)
{
    // The three pages below differ only in their measures and words, so they share one comparison.
    const auto expect = [](const DrawnPage& page, const char* expected) {
        EXPECT_EQ(tell(page.texts, page.stops, page.names), expected);
    };
    // Two lines close to each other, with units behind the fields.
    DrawnPage units;
    units.text(0, 0, "Distance");
    units.field(16, 0, 14, 5.3);
    // It stands from 33.5 to 36.9, above the field of the line below, which reaches from 31.8 to
    // 45.8 and begins 2.6 under the word. So it is as near as a caption would be, but belongs to
    // the field before it.
    units.text(33.5, 0, "km");
    units.text(0, 7.8, "Number of nights");
    units.field(31.8, 7.8, 14, 5.3);
    units.text(49.4, 7.8, "at");
    units.field(63.5, 7.8, 14, 5.3);
    units.text(81, 7.8, "euros");
    expect(units, "Distance [1] km Number of nights [2] at [3] euros ");

    // A single field right above a table with two rows of heads.
    DrawnPage years;
    years.text(0, 0, "Company");
    // Reaches from -0.3 to 5.3 in height. The head 2025 begins at 35.3 like this field and only
    // 2.8 below it, so it could pass for a caption under the field. The expected order has Company
    // alone with [1].
    years.field(35.3, -0.3, 70, 5.6);
    // The left edges of the two years. Each has a column for what was planned at the same edge and
    // one for what happened 28.2 further on.
    for (const double x : {35.3, 91.7}) {
        years.text(x, 5.9, x < 50 ? "2025" : "2026");
        years.text(x, 14, "planned");
        years.text(x + 28.2, 14, "actual");
    }
    for (const auto& [y, month] :
        std::initializer_list<std::pair<int, const char*>>{{21, "January"}, {28, "February"}}) {
        years.text(0, y, month);
        // These are 35.3 and 91.7 again and each of them plus 28.2, so each field is in line with
        // one of the lower heads. The rows have names, and hence the heads are told once, the
        // years first.
        for (const double x : {35.3, 63.5, 91.7, 119.9})
            years.field(x, y, 26.5, 5.6);
    }
    expect(years,
        "Company [1] 2025 2026 planned actual planned actual January [2] [3] [4] [5] February [6] "
        "[7] [8] [9] ");

    // The heads are at 0 and 91.7 and the captions 3.5 further right in both blocks.
    DrawnPage parties; // with their captions a little indented
    parties.text(0, 0, "Landlord");
    parties.text(91.7, 0, "Tenant");
    for (const auto& [y, caption] : std::initializer_list<std::pair<int, const char*>>{
             {7, "Name"}, {14, "Street"}, {21, "Town"}})
        for (const double x : {3.5, 95.2}) {
            // The captions begin at 3.5 and at 95.2, so a block does not begin with one common
            // left edge. Tab goes row by row, 1 and 2 first, and the blocks are still told as 1 3
            // 5 and 2 4 6.
            parties.text(x, y, caption);
            parties.field(x + 17.6, y, 63.5, 5.3);
        }
    expect(parties, "Landlord Name [1] Street [3] Town [5] Tenant Name [2] Street [4] Town [6] ");
}

// The first or last line of what two are asked may differ between them, and have other fields.
TEST(ReadingOrder, TellsWhatTwoAreAskedWhollyByLinesOrByBlocks)
{
    // Hides the function read() within this test. Each pair of strings is a line with its left and
    // its right caption, step is the distance between the lines, and shorter is the index of the
    // line whose fields are shorter. An index beyond the last line leaves all fields alike.
    const auto read
        = [](const std::vector<std::array<const char*, 2>>& lines, int shorter, double step = 7) {
              DrawnPage page;
              for (int i = 0; i < static_cast<int>(lines.size()); ++i)
                  for (const int side : {0, 1}) {
                      page.text(76 * side, step * i, lines[i][side]);
                      // Compared as strings, since two const char* would be compared by address.
                      // The two heads have no field, and so the numbers of the stops begin in the
                      // line below them.
                      if (lines[i][side] != std::string{"Mother"}
                          && lines[i][side] != std::string{"Father"})
                          page.field(76 * side + 25, step * i, i == shorter ? 20 : 45, 5.3);
                  }
              return tell(page.texts, page.stops, page.names);
          };
    // No heads here: the first line is a question with a field like the others, only shorter. So
    // all three lines are told across, and its captions are not taken for the heads of two blocks.
    EXPECT_EQ(read({{"Pick-up at", "Return at"}, {"Date", "Date"}, {"Time", "Time"}}, 0),
        "Pick-up at [1] Return at [2] Date [3] Date [4] Time [5] Time [6] ");
    // With heads, the same difference in the last line changes nothing: the block of each parent
    // is told whole, though Phone and Mobile are not the same question.
    EXPECT_EQ(
        read({{"Mother", "Father"}, {"Name", "Name"}, {"Job", "Job"}, {"Phone", "Mobile"}}, 3),
        "Mother Name [1] Job [3] Phone [5] Father Name [2] Job [4] Mobile [6] ");
    // Index 9 is beyond the four lines, so all fields are 45 wide. What differs is the distance of
    // 10.6 instead of 7, and the last captions.
    EXPECT_EQ(read({{"Mother", "Father"}, {"Name", "Name"}, {"Job", "Job"}, {"Town", "Country"}}, 9,
                  10.6),
        "Mother Name [1] Job [3] Town [5] Father Name [2] Job [4] Country [6] ");
    // The first captions name the two parties, but they have fields of their own, so they head
    // nothing. The page is expected row by row, from FROM: name and TO: name on.
    DrawnPage parcel; // with captions above their fields
    for (const auto& [y, from, to] :
        std::initializer_list<std::tuple<double, const char*, const char*>>{
            {0, "FROM: name", "TO: name"}, {10.6, "Street", "Street"}, {21.2, "Town", "Town"}})
        for (const int side : {0, 1}) {
            // Less the 2.2 that text() adds, so the text reaches from y to y + 3, and its field
            // follows from y + 3.2 to y + 9.5. The next caption begins at y + 10.6, which is 1.1
            // below that field, so a caption is nearer to its own field by far.
            parcel.text(87 * side, y - 2.2, side == 0 ? from : to);
            // 86 wide with the blocks 87 apart, so only 1 is free between the fields of a row.
            parcel.field(87 * side, y + 3.2, 86, 6.3);
        }
    EXPECT_EQ(tell(parcel.texts, parcel.stops, parcel.names),
        "FROM: name [1] TO: name [2] Street [3] Street [4] Town [5] Town [6] ");
}

// Row by row, but the last lines column by column, or in no order
TEST(ReadingOrder, TellsHeadedBlocksWholeHoweverAHandHasDrawnThem)
{
    // A text with its place, kept apart from DrawnPage so that the same texts can be drawn in many
    // orders.
    struct Item {
        int x, y;
        const char* words;
    };
    // Two headed blocks of the same height but with different questions. In the lines at 45 and 53
    // the left one has boxes with answers, while the right one has another field and then a box.
    const std::vector<Item> items{{0, 0, "Loan"}, {0, 20, "Applicant"}, {95, 20, "Guarantor"},
        {0, 29, "Name"}, {95, 29, "Name"}, {0, 37, "Income"}, {95, 37, "Relation"},
        {5, 45, "employed"}, {5, 53, "freelance"}, {95, 45, "Income"}, {100, 53, "employed"}};
    // Ten pages that look the same. Only the order in which the texts are drawn differs, and the
    // expected words do not.
    for (std::uint32_t seed = 0; seed < 10; ++seed) {
        // Shuffled from the list as it is written above each time, so that a seed gives the same
        // page whether or not the others run before it.
        std::vector<Item> drawn = items;
        // The numbers of this generator are laid down by the standard, so a seed means the same
        // page with each library.
        std::mt19937 random{seed};
        // Seed 0 keeps the order of the list, which goes row by row at first and then down the
        // last lines of each block. For the others each place from the last to the second is
        // swapped with one up to itself. This is written out because the result of std::shuffle
        // may differ between libraries.
        if (seed > 0)
            for (std::size_t i = drawn.size(); i > 1; --i)
                std::swap(drawn[i - 1], drawn[random() % i]);
        DrawnPage page;
        // The number for drawing is given out here, by the order of the calls, so this loop is
        // what turns the shuffled list into another page.
        for (const Item& item : drawn)
            page.text(item.x, item.y, item.words);
        // Adds [1] and [2] for the left block and [3], [4] and [5] for the right one. The
        // condition leaves out the left field at 45, where the box for "employed" stands.
        for (const int x : {0, 95})
            for (const int y : {29, 37, 45})
                if (x > 0 || y < 45)
                    page.field(x + 22, y + 1, 40, 5);
        // The boxes come last as [6], [7] and [8], behind the fields of both blocks. So Tab is no
        // help here either: [6] and [7] have to be told before [3], and [8] behind [5].
        for (const auto& [x, y] : {std::pair{0, 45}, {0, 53}, {95, 53}})
            page.box(x, y);
        // Works on the texts of the page before they are read. The order of drawing says nothing
        // about the page for most of these seeds, and the same result is expected for each of
        // them.
        forgetDrawingByChance(page.texts);
        // The seed is printed with a failure, which is enough to build the same page again.
        EXPECT_EQ(tell(page.texts, page.stops, page.names),
            "Loan Applicant Name [1] Income [2] [6] employed [7] freelance Guarantor Name [3] "
            "Relation [4] Income [5] [8] employed ")
            << seed;
    }
}

// Row by row, and close beside each other
TEST(ReadingOrder, TellsHeadedBlocksWholeWhateverEachAsksFor)
{
    // Takes a list for each block, the head first and the captions below it, and places them 60
    // apart. The blocks can be of different lengths. It hides read() like the lambda in the test
    // before.
    const auto read = [](const std::vector<std::vector<const char*>>& blocks) {
        DrawnPage page;
        // Line by line through all blocks, so that both drawing and Tab go across them. Up to five
        // lines are drawn, the head included.
        for (std::size_t line = 0; line < 5; ++line)
            for (std::size_t i = 0; i < blocks.size(); ++i)
                if (line < blocks[i].size()) {
                    // The fields end 55 from the left edge of their block, so 5 are free before
                    // the next one. A shorter block leaves its lower lines empty.
                    const double x = 60.0 * static_cast<double>(i), y = 8.0 * double(line);
                    page.text(x, y, blocks[i][line]);
                    if (line > 0)
                        page.field(x + 22, y, 33, 5);
                }
        return tell(page.texts, page.stops, page.names);
    };
    // The numbers run across as long as both have lines: 1 and 2, then 3 and 4. Then only the
    // buyer has lines left, with 5 and 6. So the left block is 1 3 5 6 and the right one 2 4.
    EXPECT_EQ(read({{"Buyer", "Name", "Bank", "IBAN", "Phone"}, {"Seller", "Town", "Job"}}),
        "Buyer Name [1] Bank [3] IBAN [5] Phone [6] Seller Town [2] Job [4] ");
    // Three blocks, the last with a single question. The first row gives 1, 2 and 3 and the second
    // 4 and 5, so Street [3] is told behind Job [5].
    EXPECT_EQ(read({{"Buyer", "Name", "Bank"}, {"Seller", "Town", "Job"}, {"Witness", "Street"}}),
        "Buyer Name [1] Bank [4] Seller Town [2] Job [5] Witness Street [3] ");

    // Looks like two blocks at first, but the line of the sum has one caption and two fields.
    DrawnPage table; // where a caption before a field is none of what stands below it
    for (const auto& [x, y, words] : std::initializer_list<std::tuple<int, int, const char*>>{
             {0, 0, "Buyer"}, {60, 0, "Seller"}, {0, 8, "Name"}, {60, 8, "Name"}, {0, 14, "Sum"}})
        table.text(x, y, words);
    // The last field begins at 60 and ends at 115. It begins where the right caption Name does,
    // and not at 82 with the field above, and ends with that field. So the line at 14 goes across
    // both sides, and the page is told by rows with both heads first.
    for (const auto& [x, y] : {std::pair{22, 8}, {82, 8}, {22, 14}, {60, 14}})
        table.field(x, y, x == 60 ? 55 : 33, 5);
    EXPECT_EQ(
        tell(table.texts, table.stops, table.names), "Buyer Seller Name [1] Name [2] Sum [3] [4] ");

    // Two pairs of blocks with a head each, the lower pair with fields in front of their words.
    DrawnPage pairs; // one below the other
    for (const auto& [x, heads, captions] : std::initializer_list<
             std::tuple<int, std::array<const char*, 2>, std::array<const char*, 4>>>{
             {0, {"Buyer", "Drinks"}, {"Name", "Bank", "Tea", "Milk"}},
             {60, {"Seller", "Food"}, {"Town", "Job", "Bread", "Rice"}}}) {
        // The heads of both pairs are added for one side at a time, at 0 and at 27. The order of
        // drawing and of Tab goes down the left side to its end and only then to the right.
        pairs.text(x, 0, heads[0]);
        pairs.text(x, 27, heads[1]);
        for (std::size_t i = 0; i < captions.size(); ++i) {
            // 8 and 16 for the upper block, 34 and 42 for the lower one. Its head at 27 is 11
            // below the last line above, and 7 above its own first line.
            const double y = i < 2 ? 8 + 8 * double(i) : 18 + 8 * double(i);
            pairs.text(i < 2 ? x : x + 15, y, captions[i]);
            // For i below 2 the field is behind the caption, at x + 22. For the others it is 12
            // wide at x, with the words at x + 15. Left are 1 to 4 and right 5 to 8, but the upper
            // pair is told first, so 5 and 6 come before 3 and 4.
            pairs.field(i < 2 ? x + 22 : x, y, i < 2 ? 33 : 12, 5);
        }
    }
    EXPECT_EQ(tell(pairs.texts, pairs.stops, pairs.names),
        "Buyer Name [1] Bank [2] Seller Town [5] Job [6] Drinks Tea [3] Milk [4] Food Bread [7] "
        "Rice [8] ");

    // Three blocks with captions above their fields. At 19 one line holds the answers of the
    // first, a caption of the second and a box of the third.
    DrawnPage page; // with answers of several questions in one line
    for (const auto& [x, head, caption] :
        std::initializer_list<std::tuple<int, const char*, const char*>>{
            {0, "Buyer", "Name"}, {60, "Seller", "Town"}, {120, "Witness", "Street"}}) {
        page.text(x, 0, head);
        page.text(x, 8, caption);
        page.field(x, 12.5, 55, 5);
    }
    page.text(0, 19, "Tax?");
    // The boxes at 12 and 25 belong to "Tax?" on their left and are [4] and [5]. The one at 120 is
    // level with them, but begins with the left edge of the third block, so [6] is told behind
    // Street and not as a third answer.
    for (const auto& [x, answer] : {std::pair{12, "yes"}, {25, "no"}, {120, "student"}}) {
        page.box(x, 19);
        page.text(x + 5, 19, answer);
    }
    page.text(60, 19, "Job");
    // Added last, as [7], though it is told before [3] and [6]. It is for Job, which is level with
    // the answers while its field is below them.
    page.field(60, 23.5, 55, 5);
    EXPECT_EQ(tell(page.texts, page.stops, page.names),
        "Buyer Name [1] Tax? [4] yes [5] no Seller Town [2] Job [7] Witness Street [3] [6] "
        "student ");
}

// Blocks beside each other are looked for between lines that cross the strip.
TEST(ReadingOrder, TellsALineThatBeginsWithAFieldBehindTheOneAboveIt)
{
    using Kind = TabStop::Kind;
    // The lists are given in the order of the members: places, drawing, words. There are no
    // frames.
    const PageTexts texts{
        {at(568, 7853, 1260, 7645), at(568, 7598, 834, 7468), at(2590, 7598, 2912, 7468),
            at(937, 7385, 1486, 7255), at(1883, 7385, 2171, 7255), at(568, 7172, 906, 7042)},
        {1, 2, 3, 4, 5, 6}, {"Booking", "Name", "Phone", "adults", "children", "Arrival"}};
    // The second line begins with the field from 587 to 888, with "adults" behind it. The words
    // Name and Phone above could head two columns, since the strip between 2543 and 2590 is free
    // in both lines. They are one row with their fields, and [3] follows behind [2].
    const std::vector<TabStop> stops{{0, Kind::field, at(881, 7605, 2543, 7474)},
        {1, Kind::field, at(2958, 7605, 4336, 7474)}, {2, Kind::field, at(587, 7392, 888, 7261)},
        {3, Kind::field, at(1533, 7392, 1834, 7261)}, {4, Kind::field, at(954, 7179, 1765, 7048)}};
    // Both lists are const, so the same texts and stops would be left for another call. tell()
    // changes only its copy.
    EXPECT_EQ(tell(texts, stops, {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Booking Name [1] Phone [2] [3] adults [4] children Arrival [5] ");
}

// Answers set in the middle beside a question of two lines are level with neither of them. They
// must not come between its two lines.
TEST(ReadingOrder, TellsAnswersInTheMiddleOfTwoLinesBehindTheirQuestion)
{
    using Kind = TabStop::Kind;
    // The question fills the heights 67 to 58 and 55 to 46, and its middle is at 56.5. The words
    // yes and no, from 61 to 52, have the same middle, and so they reach into both lines by 3.
    PageTexts texts;
    texts.places
        = {at(50, 67, 205, 58), at(50, 55, 180, 46), at(285, 61, 300, 52), at(335, 61, 346, 52)};
    // The first line ends without a mark of its end and the second goes on with it, so both are
    // told as one before box (1).
    texts.words = {"Do you take medicines", "against pain? Which ones?", "yes", "no"};
    texts.drawn = {1, 2, 3, 4};
    // The field at 370 is no answer to a new question but goes on in the same row, and so it ends
    // the line behind "no".
    EXPECT_EQ(tell(texts,
                  {{0, Kind::box, at(270, 63, 281, 52)}, {1, Kind::box, at(320, 63, 331, 52)},
                      {2, Kind::field, at(370, 65, 520, 50)}},
                  {"(1)", "(2)", "[3]"}),
        "Do you take medicines against pain? Which ones? (1) yes (2) no [3] ");
}

// Fields are often higher than the words beside them, so their edges can touch or pass the line
// above or below. The three pages have this with a single field, with a box in a sentence and with
// whole rows.
TEST(ReadingOrder, TellsAFieldThatNearlyTouchesTheRowAboveBehindThatRow)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // The third caption ends its row at 539, and its field is at the left margin of the next line.
    // That field begins at 742, where those above it end, and so it reaches 2 into the height of
    // the words, which go down to 740.
    texts.places = {at(57, 750, 87, 740), at(266, 750, 322, 740), at(473, 750, 539, 740)};
    texts.words = {"Name:", "First name:", "Date of birth:"};
    // All three texts have the same number, so the order of drawing does not tell them apart.
    texts.drawn = {1, 1, 1};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(92, 758, 264, 742)}, {1, Kind::field, at(326, 758, 470, 742)},
                {2, Kind::field, at(56, 742, 143, 726)}},
            {"[1]", "[2]", "[3]"}),
        "Name: [1] First name: [2] Date of birth: [3] ");

    // The line with "asthma" begins at 757, while the one above ends at 755, so they overlap by 2.
    // The box before it, from 754 to 746, is to be told in the lower line all the same.
    texts.places = {at(57, 784, 190, 770), at(57, 769, 142, 755), at(156, 769, 190, 755),
        at(71, 757, 180, 743)};
    texts.words = {"Health questionnaire", "Do you have", "gout,", "asthma, or what?"};
    // The sentence goes on over two lines with a box before each illness. The field at 742 is just
    // 1 below its last line and comes behind it.
    texts.drawn = {1, 1, 1, 1};
    EXPECT_EQ(tell(texts,
                  {{0, Kind::box, at(145, 767, 153, 759)}, {1, Kind::box, at(57, 754, 66, 746)},
                      {2, Kind::field, at(59, 742, 196, 730)}},
                  {"(1)", "(2)", "[3]"}),
        "Health questionnaire Do you have (1) gout, (2) asthma, or what? [3] ");

    // Lines without any space between them
    texts.places = {at(57, 746, 82, 737), at(216, 746, 239, 737), at(57, 734, 78, 725),
        at(148, 734, 190, 725), at(57, 722, 82, 713)};
    // The fields of the first row end at 738 and those of the second begin at 740. Rows found by
    // the fields alone would overlap by 2, while 3 are free between their words.
    texts.words = {"Name", "Class", "Date", "Signature", "IBAN"};
    // Texts of one row share a number here, and the numbers grow from row to row.
    texts.drawn = {1, 1, 2, 2, 3};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(84, 752, 214, 738)}, {1, Kind::field, at(241, 752, 294, 738)},
                {2, Kind::field, at(80, 740, 146, 724)}, {3, Kind::field, at(192, 740, 347, 724)},
                {4, Kind::field, at(56, 715, 93, 702)}, {5, Kind::field, at(95, 715, 132, 702)},
                {6, Kind::field, at(134, 715, 172, 702)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]", "[7]"}),
        "Name [1] Class [2] Date [3] Signature [4] IBAN [5] [6] [7] ");
}

// A text between two fields can be the caption below the first or above the second, and the
// shorter distance is not always right.
TEST(ReadingOrder, TakesWhatEndsWithAColonForTheLabelOfTheLowerField)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // "Remarks:" reaches from 282 to 270. The field above it ends at 288, which is 6 away, and the
    // one below begins at 260, which is 10 away. The nearer one would be wrong: the colon says
    // that something follows, so it belongs to the large field.
    texts.places = {at(57, 327, 313, 315), at(364, 327, 414, 315), at(57, 282, 104, 270),
        at(57, 141, 80, 129), at(298, 141, 400, 129)};
    // "years with" ends the line above the second field, which begins at the left margin. It is
    // told as its label, and so that field needs no other one.
    texts.words = {"Lessons before? If so, for", "years with", "Remarks:", "Date", "Signature"};
    texts.drawn = {1, 2, 3, 4, 5};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(318, 329, 360, 309)}, {1, Kind::field, at(57, 308, 198, 288)},
                {2, Kind::field, at(57, 260, 539, 206)}, {3, Kind::field, at(57, 161, 218, 141)},
                {4, Kind::field, at(298, 161, 459, 141)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Lessons before? If so, for [1] years with [2] Remarks: [3] Date [4] Signature [5] ");
}

// Four pages whose fields are not level with their captions but a little higher or lower.
TEST(ReadingOrder, TellsAFieldThatStandsHigherThanItsCaptionWithThat)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // The field behind "other:" has its top at 671, 8 above that of the word at 663, and reaches
    // down to 656 only. It still belongs to the row of the two boxes.
    texts.places = {at(164, 663, 200, 650), at(216, 663, 241, 650), at(59, 642, 104, 629)};
    texts.words = {"no meat", "other:", "Medicines"};
    texts.drawn = {1, 2, 3};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::box, at(152, 662, 160, 654)}, {1, Kind::box, at(204, 662, 212, 654)},
                {2, Kind::field, at(245, 671, 310, 656)}, {3, Kind::field, at(154, 644, 299, 629)}},
            {"(1)", "(2)", "[3]", "[4]"}),
        "(1) no meat (2) other: [3] Medicines [4] ");

    // "Payment" has its middle at 581.5, between those of IBAN and Bank on its right. It names
    // both lines, so it is told first and not between them.
    texts.places = {at(59, 588, 98, 575), at(147, 594, 170, 581), at(147, 571, 170, 558)};
    // The list of drawing is kept from the page above, which had three texts as well. The lists
    // need the same length.
    texts.words = {"Payment", "IBAN", "Bank"};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(175, 602, 320, 587)}, {1, Kind::field, at(175, 580, 284, 565)}},
            {"[1]", "[2]"}),
        "Payment IBAN [1] Bank [2] ");

    // The fields begin 5 above their captions and so just 1 below the line over them: 719 under
    // the heads that end at 720, and 699 under Street, which ends at 700. Each has to stay with
    // the caption that it shares most of its height with.
    texts.places = {at(57, 734, 125, 720), at(318, 734, 392, 720), at(57, 714, 90, 700),
        at(318, 714, 351, 700), at(57, 694, 87, 680), at(318, 694, 348, 680)};
    // The captions are the same on both sides and the stops go row by row, so 1 and 3 are told for
    // the old address and 2 and 4 for the new one.
    texts.words = {"Old address", "New address", "Street", "Street", "Town", "Town"};
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(149, 719, 287, 706)}, {1, Kind::field, at(399, 719, 537, 706)},
                {2, Kind::field, at(149, 699, 287, 686)}, {3, Kind::field, at(399, 699, 537, 686)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Old address Street [1] Town [3] New address Street [2] Town [4] ");

    // Here the fields hang below their captions and touch each other: the first ends at 754, where
    // the second and also the caption Street begin. The remarks on the right have one field, from
    // 756 to 714, which is level with the last two rows on the left.
    texts.places = {
        at(56, 773, 86, 761), at(56, 754, 86, 741), at(56, 734, 108, 721), at(294, 773, 338, 761)};
    texts.words = {"Name", "Street", "Phone", "Remarks"};
    texts.drawn = {1, 2, 3, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(155, 773, 289, 754)}, {1, Kind::field, at(155, 754, 289, 734)},
                {2, Kind::field, at(155, 734, 289, 714)}, {3, Kind::field, at(294, 756, 521, 714)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Name [1] Street [2] Phone [3] Remarks [4] ");
}

// A field of several lines reaches past its label, so its middle is far below it and cannot be
// used to find the label.
TEST(ReadingOrder, TellsTheLabelOfALargeFieldBehindTheRowAboveIt)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // The label is 13 high, from 722 to 709, and its field 39, from 720 to 681. The two tops are 2
    // apart. Name is nearer to the fields than Address in width, but its row ends at 730, and it
    // keeps the field that is level with it.
    texts.places = {at(134, 743, 161, 730), at(60, 722, 96, 709)};
    texts.words = {"Name", "Address"};
    texts.drawn = {1, 2};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(305, 741, 471, 730)}, {1, Kind::field, at(242, 720, 465, 681)}},
            {"[1]", "[2]"}),
        "Name [1] Address [2] ");
}

// Three texts in one row are not yet the heads of a table. In both pages the sentence stands alone
// in its column, with nothing below or beside it that it could name.
TEST(ReadingOrder, TakesNothingForATableThatOnlyHasATextBesideIt)
{
    // Below the sentence there is nothing, so it is told behind the two lists instead of between
    // their heads and their boxes.
    EXPECT_EQ(read({"Meals              Course            We answer soon.",
                  "(1) by post        (2) judo", "(3) at home        (4) jazz"}),
        "Meals (1) by post (3) at home Course (2) judo (4) jazz We answer soon. ");
    // The field of Job is the only one below the first row, and the last row has a caption of its
    // own. The row with the sentence is therefore read from the left, without being repeated as
    // heads.
    EXPECT_EQ(read({"We answer soon.    Until 1 May       Job",
                  "                                     [1          ]",
                  "Signature  [2                 ]"}),
        "We answer soon. Until 1 May Job [1          ] Signature [2                 ] ");
}

// Boxes often follow right below the last row of a table, without a blank row, and look like its
// next row. They have fewer cells, and what they say is a new matter.
TEST(ReadingOrder, TellsBoxesRightBelowAnOrderBehindIt)
{
    // The table has names in its first column and a field in its last. The boxes below have
    // neither a price nor a field, so they are told one by one behind it, without the head
    // "Number".
    EXPECT_EQ(read({"Order", "", "                     Price     Number",
                  "Bread                1.50      [1    ]",
                  "Cheese               2.00      [2    ]", "(3) cash", "(4) card"}),
        "Order Price Number Bread 1.50 [1    ] Cheese 2.00 [2    ] (3) cash (4) card ");
    // The rows themselves begin with a box here, so a box at the margin does not end the table.
    // The last row differs in its text, which goes on up to the field, and [8 ] must not get the
    // head "Size".
    EXPECT_EQ(read({"Order            Size      Number", "(1) Tent         [2    ]  [3    ]",
                  "(4) Cap          [5    ]  [6    ]", "(7) Send it on [8 ]"}),
        "Order Size Number (1) Tent [2    ] [3    ] (4) Cap [5    ] [6    ] (7) Send it on [8 ] ");
    // With one field in each row, (5) cash lacks just that one. It still is told without a head.
    EXPECT_EQ(read({"Order             Size", "(1) Tent          [2    ]",
                  "(3) Cap           [4    ]", "(5) cash"}),
        "Order Size (1) Tent [2    ] (3) Cap [4    ] (5) cash ");
    // Its heads are no captions of the fields above, which have their own.
    EXPECT_EQ(read({"Job               Town", "[1          ]     [2              ]",
                  "Order             Size  Sum", "(3) Tent          [4 ]  [5 ]",
                  "(6) Cap           [7 ]  [8 ]"}),
        "Job [1          ] Town [2              ] Order Size Sum (3) Tent [4 ] [5 ] (6) Cap [7 ] "
        "[8 ] ");
}

// Frames, or rows that are level across several columns, keep the lines of a cell together. The
// line of another cell at the same height must not come between them.
TEST(ReadingOrder, TellsACellOfSeveralLinesWhole)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // Two rows of two cells. In the upper one "Last job" has three fields in two lines, and in the
    // lower one the question has three boxes below each other and a field behind the last answer.
    // The places are in the order of the words below.
    texts.places = {at(120, 742, 163, 728), at(303, 726, 329, 712), at(392, 726, 403, 712),
        at(60, 705, 184, 690), at(244, 705, 280, 690), at(244, 690, 301, 675),
        at(244, 674, 275, 660)};
    // One entry for each place above and in the same order. The names of the stops below have
    // round brackets for the boxes, which is only for the reader.
    texts.words
        = {"Last job", "from", "to", "How did you hear of us?", "friends", "newspaper", "other:"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    // The upper and the lower row meet at 709, so the frames leave no space that would part them.
    // The columns are apart by 1, at 226 and 227.
    texts.frames = {at(57, 746, 226, 709), at(227, 746, 538, 709), at(57, 709, 226, 657),
        at(227, 709, 538, 657)};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(300, 741, 466, 730)}, {1, Kind::field, at(334, 726, 387, 714)},
                {2, Kind::field, at(408, 726, 461, 714)}, {3, Kind::box, at(230, 702, 238, 694)},
                {4, Kind::box, at(230, 687, 238, 679)}, {5, Kind::box, at(230, 672, 238, 664)},
                {6, Kind::field, at(278, 674, 416, 662)}},
            {"[1]", "[2]", "[3]", "(4)", "(5)", "(6)", "[7]"}),
        "Last job [1] from [2] to [3] How did you hear of us? (4) friends (5) newspaper (6) other: "
        "[7] ");

    // In the first cell of each row two lines overlap by 1, from 700 to 699, and S and M beside
    // them are level with both. The name and the number of the article are told before the first
    // size.
    texts.places = {at(60, 710, 100, 699), at(60, 700, 96, 688), at(206, 708, 212, 696),
        at(239, 708, 247, 696), at(60, 684, 86, 672), at(60, 673, 96, 662), at(206, 681, 212, 669),
        at(239, 681, 247, 669)};
    texts.words = {"Shirt", "Art. 1", "S", "M", "Cap", "Art. 2", "S", "M"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7, 8};
    // Replaces the four frames of the page above. The list has to fit its page, as the texts and
    // drawing do.
    texts.frames = {at(57, 713, 202, 687), at(203, 713, 320, 687), at(321, 713, 465, 687),
        at(57, 686, 202, 660), at(203, 686, 320, 660), at(321, 686, 465, 660)};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(216, 708, 235, 697)}, {1, Kind::field, at(251, 708, 270, 697)},
                {2, Kind::field, at(324, 708, 420, 697)}, {3, Kind::field, at(216, 682, 235, 670)},
                {4, Kind::field, at(251, 682, 270, 670)}, {5, Kind::field, at(324, 682, 420, 670)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "Shirt Art. 1 S [1] M [2] [3] Cap Art. 2 S [4] M [5] [6] ");

    // The other columns have a line less.
    texts.places = {at(92, 714, 123, 701), at(217, 714, 262, 701), at(486, 714, 504, 701),
        at(60, 695, 80, 682), at(60, 679, 68, 666), at(513, 695, 519, 682), at(60, 658, 80, 645),
        at(60, 642, 68, 629), at(513, 658, 519, 645)};
    // In the first column from and to are below each other, with [1] and [4], while employer and
    // pay have a single line. So [4] is told before [2] and [3], although Tab and the rows have it
    // behind them. The heads above stay in their row and are told once.
    texts.words = {"Period", "Employer", "Pay", "from", "to", "€", "from", "to", "€"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7, 8, 9};
    // The two rows of frames, from 700 to 663 and from 662 to 625. There is no frame around the
    // heads.
    texts.frames = {at(57, 700, 159, 663), at(159, 700, 319, 663), at(451, 700, 538, 663),
        at(57, 662, 159, 625), at(159, 662, 319, 625), at(451, 662, 538, 625)};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(84, 695, 143, 683)}, {1, Kind::field, at(164, 695, 302, 683)},
                {2, Kind::field, at(456, 695, 508, 683)}, {3, Kind::field, at(73, 679, 131, 668)},
                {4, Kind::field, at(84, 658, 143, 646)}, {5, Kind::field, at(164, 658, 302, 646)},
                {6, Kind::field, at(456, 658, 508, 646)}, {7, Kind::field, at(73, 642, 131, 630)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]", "[7]", "[8]"}),
        "Period Employer Pay from [1] to [4] [2] [3] € from [5] to [8] [6] [7] € ");

    // What stands right below two frames is behind both.
    texts.places = {at(60, 742, 95, 729), at(301, 742, 335, 729), at(60, 722, 90, 709),
        at(301, 722, 331, 709), at(60, 702, 88, 689), at(301, 702, 329, 689), at(57, 678, 86, 665),
        at(230, 678, 280, 665)};
    // Two blocks in frames, and below them a row of two fields that is in neither.
    texts.words = {"Buyer", "Seller", "Name", "Name", "Town", "Town", "Place", "Signature"};
    // The right Name has 5 and the left Town has 4: the words of the left block are drawn before
    // those of the right one, while the lists here go row by row.
    texts.drawn = {1, 2, 3, 5, 4, 6, 7, 8};
    // Both end at 684, and the words of the last row begin at 678. So its left half is right below
    // the left block, but it is told only when the right block is done.
    texts.frames = {at(57, 746, 297, 684), at(298, 746, 538, 684)};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(100, 723, 280, 710)}, {1, Kind::field, at(100, 703, 280, 690)},
                {2, Kind::field, at(341, 723, 521, 710)}, {3, Kind::field, at(341, 703, 521, 690)},
                {4, Kind::field, at(100, 679, 220, 666)}, {5, Kind::field, at(290, 679, 530, 666)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "Buyer Name [1] Town [2] Seller Name [3] Town [4] Place [5] Signature [6] ");

    // A row of three cells in DrawnPage, of which the second has a question with its answers below
    // and the third only a text.
    DrawnPage cells;
    // Two lines in the first cell, at 0 and at 7. The answers in the second cell are at 5 and so
    // level with neither of them.
    for (const auto& [y, caption] : {std::pair{0, "Email"}, {7, "Street"}}) {
        cells.text(0, y, caption);
        cells.field(20, y, 35, 5);
    }
    cells.text(60, 0, "Insured?");
    for (const auto& [x, answer] : {std::pair{60, "yes"}, {80, "no"}}) {
        cells.box(x, 5);
        cells.text(x + 5, 5, answer);
    }
    cells.text(120, 0, "We answer soon.");
    // Given in the units that place() gives, not in millimetres. Each is 1700 wide and begins
    // where the one before ends. The texts at 0, 60 and 120 are at 0, 1701 and 3402, and so just
    // within their frames.
    for (const int left : {-30, 1670, 3370})
        cells.texts.frames.push_back(at(left, 0, left + 1700, -400));
    EXPECT_EQ(tell(cells.texts, cells.stops, cells.names),
        "Email [1] Street [2] Insured? [3] yes [4] no We answer soon. ");

    // An answer may have its field far behind it, and then there is no cell.
    EXPECT_EQ(read({"(1) public, with [2   ]              number [3      ]",
                  "(4) private, with                    [5         ]"}),
        "(1) public, with [2   ] number [3      ] (4) private, with [5         ] ");
    // The two "as" begin at different letters, and the last row has none. So the fields behind
    // them are no column, and each answer is told to the end of its row.
    EXPECT_EQ(read({"(1) employed since [2   ]            as [3      ]",
                  "(4) own firm since [5   ]         as [6      ]", "(7) retired since  [8   ]"}),
        "(1) employed since [2   ] as [3      ] (4) own firm since [5   ] as [6      ] (7) retired "
        "since [8   ] ");
    // The same words in each row are those of a column.
    EXPECT_EQ(read({"Device    Number    Returned", "[1    ]   [2   ]    (3) on [4  ]",
                  "[5    ]   [6   ]    (7) on [8  ]", "[9    ]   [a   ]    (b) on [c  ]"}),
        "Device Number Returned [1    ] [2   ] (3) on [4  ] [5    ] [6   ] (7) on [8  ] [9    ] "
        "[a   ] (b) on [c  ] ");
}

// The head of a block can have a field of its own or not, and the blocks can end with different
// questions.
TEST(ReadingOrder, TellsOfWhomEachLineIs)
{
    // The first field of Tab is in the head of the right block. It is expected only behind the
    // whole left one, so the stops are told as 2 4 6, 1, 3 5 7, and "New address from" keeps [1 ].
    EXPECT_EQ(
        read({"Old address     New address from  [1 ]", "[2        ]     [3                  ]",
            "[4        ]     [5                  ]", "[6        ]     [7                  ]"}),
        "Old address [2        ] [4        ] [6        ] New address from [1 ] "
        "[3                  ] [5                  ] [7                  ] ");
    // The last lines ask for different things, and the right one has a unit behind its field.
    // Neither ends the blocks before that line.
    EXPECT_EQ(
        read({"Landlord                  Tenant", "Name    [1        ]       Name    [2        ]",
            "Town    [3        ]       Town    [4        ]",
            "Phone   [5   ]            Income  [6   ] euros"}),
        "Landlord Name [1        ] Town [3        ] Phone [5   ] Tenant Name [2        ] Town "
        "[4        ] Income [6   ] euros ");
}

// Numbers in the margin stand apart from their questions. They must come right before them, and
// not all four in a row as a column.
TEST(ReadingOrder, TellsTheNumberInTheMarginRightBeforeItsQuestion)
{
    PageTexts texts;
    std::vector<TabStop> stops;
    std::vector<std::string> names;
    std::string expected;
    // Four questions, 45 apart, the first with its top at 755. Both ways of writing the number
    // take turns, so one page has them mixed.
    for (int i = 1; i < 5; ++i) {
        const int top = 800 - 45 * i;
        // The second way is how pages have it whose numbers have gone to their texts.
        const bool isApart = i % 2 == 0;
        const std::string number = std::to_string(i) + '.', question = "Question " + number;
        // For even i the number is a text of its own, from 45 to 54. For odd i it is a text
        // without width and without words, at the left edge of its question, and such an empty
        // text still has to be told in its place.
        texts.places.push_back(isApart ? at(45, top, 54, top - 11) : at(67, top, 67, top - 11));
        texts.places.push_back(at(67, top, 200, top - 11));
        // Two entries for each question, in step with the two places above, so that the empty
        // words keep the indexes right.
        texts.words.insert(texts.words.end(), {isApart ? number : "", question});
        stops.push_back({stops.size(), TabStop::Kind::field, at(67, top - 21, 232, top - 38)});
        names.push_back('[' + number + ']');
        // The entry before the last one is the number or the empty text. With the latter only the
        // blank is added, exactly as tell() does it. So the page begins with a blank and not with
        // "1.".
        expected += texts.words.end()[-2] + ' ' + question + ' ' + names.back() + ' ';
    }
    // Two texts for each of the four questions, numbered in the order in which they were added.
    texts.drawn = {1, 2, 3, 4, 5, 6, 7, 8};
    EXPECT_EQ(tell(texts, stops, names), expected);

    // Also in the cells of a row
    EXPECT_EQ(read({"1   Surname         2   First name", "[1               ]  [2             ]"}),
        "1 Surname [1               ] 2 First name [2             ] ");
}

// The price stands between what is ordered and the fields, and the first column has no head at
// all.
TEST(ReadingOrder, TellsWhatIsOrderedWithItsPriceAndPieces)
{
    // Each row is told from the left, box, name, price and the two fields. The heads are told once
    // before the first row, since the rows name themselves.
    EXPECT_EQ(read({"                              Pieces    Size",
                  "(1) Kite           5.00 EUR   [2   ]    [3   ]",
                  "(4) Rope          12.00 EUR   [5   ]    [6   ]",
                  "(7) Flag          19.00 EUR   [8   ]    [9   ]"}),
        "Pieces Size (1) Kite 5.00 EUR [2   ] [3   ] (4) Rope 12.00 EUR [5   ] [6   ] "
        "(7) Flag 19.00 EUR [8   ] [9   ] ");
}

// The small number behind a caption is a text of its own, set a little higher.
TEST(ReadingOrder, TellsTheMarkOfAFootnoteWithItsCaption)
{
    PageTexts texts;
    std::vector<TabStop> stops;
    for (int i = 1; i < 4; ++i) {
        const int top = -20 * i;
        // The mark begins 1 behind the caption and 2 above it, and it is 5 high instead of 8. Its
        // lower edge at top - 3 keeps it within the height of the line, so it is told behind its
        // caption and before the field.
        texts.places.insert(
            texts.places.end(), {at(50, top, 88, top - 8), at(89, top + 2, 92, top - 3)});
        texts.words.insert(texts.words.end(), {"Caption", std::to_string(i)});
        // Reaches from 4 above to 12 below the top of the caption. The rows are 20 apart, so 4 are
        // free between two fields.
        stops.push_back({stops.size(), TabStop::Kind::field, at(150, top + 4, 300, top - 12)});
    }
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts, stops, {"[1]", "[2]", "[3]"}), "Caption 1 [1] Caption 2 [2] Caption 3 [3] ");
}

// A date at the margin has the question behind it, and the field for the answer is in the next
// row.
TEST(ReadingOrder, TellsWhatIsAskedBesideADateBehindIt)
{
    // "What was it for?" could be the label of the date, as words behind a field are in other
    // pages. Here its own field is right below it, so it is told behind the date and before that
    // field. This comes three times without blank rows between them.
    EXPECT_EQ(
        read({"[1   ]  What was it for?", "        [2             ]", "[3   ]  What was it for?",
            "        [4             ]", "[5   ]  What was it for?", "        [6             ]"}),
        "[1   ] What was it for? [2             ] [3   ] What was it for? [4             ] "
        "[5   ] What was it for? [6             ] ");
}

// A sentence at the end of the page is not a caption, even if it is the nearest text below a
// field.
TEST(ReadingOrder, TakesNoSentenceForTheCaptionOfTheFieldAboveIt)
{
    // The last row has no bar and so begins a new run, drawn behind both sides. It starts at the
    // margin right below [5        ], which already has "Born on" above it, and it is expected at
    // the very end.
    EXPECT_EQ(
        read({"Surname      | (2) Choir", "[1        ]  | (3) Chess", "Born on      | (4) Tennis",
            "[5        ]  | (6) Football", "Please return this form to the office."}),
        "Surname [1        ] Born on [5        ] (2) Choir (3) Chess (4) Tennis (6) Football "
        "Please return this form to the office. ");
}

// Two frames with a common edge, and the block in the second one is shorter.
TEST(ReadingOrder, TellsFramesThatTouchOneAfterTheOther)
{
    PageTexts texts;
    std::vector<TabStop> stops;
    // All texts are 60 wide and 8 high, whatever their words are, since only their left edges and
    // heights matter here.
    const auto text = [&](int left, int top, const char* words) {
        texts.places.push_back(at(left, top, left + 60, top - 8));
        texts.words.emplace_back(words);
        texts.drawn.push_back(static_cast<std::uint32_t>(texts.words.size()));
    };
    text(45, 748, "You");
    text(305, 748, "Club");
    // The rows go across both frames, so the left fields are [1], [3] and [5] and the right ones
    // [2] and [4]. They are told frame by frame.
    for (const auto& [top, own, ofClub] :
        std::initializer_list<std::tuple<int, const char*, const char*>>{
            {734, "Name", "Company"}, {708, "Born", "Street"}, {682, "Phone", ""}})
        for (const auto& [left, caption] :
            std::initializer_list<std::pair<int, const char*>>{{45, own}, {305, ofClub}}) {
            // The empty string marks the place where the club has no third line. Neither a text
            // nor a stop is added, so that the numbers have no gap.
            if (!*caption)
                continue;
            text(left, top, caption);
            // From 9 to 23 below the top of the caption, which leaves 1 below the words and 3
            // above the next caption, 26 further down.
            stops.push_back(
                {stops.size(), TabStop::Kind::field, at(left, top - 9, left + 240, top - 23)});
        }
    // The first ends at 300, where the second begins. An edge in both of them must not make one
    // frame out of two.
    texts.frames = {at(40, 752, 300, 650), at(300, 752, 560, 650)};
    EXPECT_EQ(tell(texts, stops, {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "You Name [1] Born [3] Phone [5] Club Company [2] Street [4] ");
}

// Three lists beside each other and then a table in a frame, whose columns are at other places
// than the lists.
TEST(ReadingOrder, KeepsAFramedTableBelowListsWhole)
{
    PageTexts texts;
    std::vector<TabStop> stops;
    std::vector<std::string> names;
    // Texts are 5 wide for each letter and 9 high, so that longer words take more room, unlike in
    // the test above.
    const auto text = [&](int left, int top, const std::string& words) {
        texts.places.push_back(at(left, top, left + 5 * static_cast<int>(words.size()), top - 9));
        texts.words.push_back(words);
        texts.drawn.push_back(static_cast<std::uint32_t>(texts.words.size()));
    };
    // Adds the stop and its name together, so that both lists stay in step. The height is 10 for
    // both kinds.
    const auto stop = [&](TabStop::Kind kind, int left, int top, int width) {
        stops.push_back({stops.size(), kind, at(left, top, left + width, top - 10)});
        names.push_back('[' + std::to_string(stops.size()) + ']');
    };
    // Each list is drawn whole before the next one, with 1 to 3, 4 to 6 and 7 to 9. They are told
    // in the same order, each behind its head.
    for (const auto& [left, head, answers] :
        std::initializer_list<std::tuple<int, const char*, std::array<const char*, 3>>>{
            {50, "Heart", {"chest pain", "palpitations", "pacemaker"}},
            {215, "Lungs", {"cough", "asthma", "smoker"}},
            {380, "Stomach", {"heartburn", "nausea", "ulcer"}}}) {
        text(left, 750, head);
        for (int i = 0; i < 3; ++i) {
            // The tops are 737, 723 and 709, so the last boxes end at 699. The frame begins at
            // 683.
            stop(TabStop::Kind::box, left, 737 - 14 * i, 9);
            text(left + 13, 736 - 14 * i, answers[i]);
        }
    }
    // The heads are at the left edges of their columns. The boxes at 60 have none above them, and
    // "Course" is above the names.
    for (const auto& [left, head] : std::initializer_list<std::pair<int, const char*>>{
             {85, "Course"}, {260, "Day"}, {340, "Fee"}, {420, "Number of people"}})
        text(left, 680, head);
    // The rows have their tops at 664, 647 and 630. Each of them has a box in front and a field at
    // the end, from [10] and [11] to [14] and [15].
    for (int i = 0; i < 3; ++i) {
        const int top = 664 - 17 * i;
        stop(TabStop::Kind::box, 60, top, 10);
        text(85, top, std::array{"Pottery", "Yoga", "Chess"}[i]);
        text(260, top, std::array{"Monday", "Friday", "Sunday"}[i]);
        text(340, top, std::array{"16 EUR", "62 EUR", "24 EUR"}[i]);
        stop(TabStop::Kind::field, 420, top, 60);
    }
    // Around the heads and the three rows, from 683 to 615, and not around the lists. So the table
    // is one thing, and none of its columns is added to a list above it.
    texts.frames.push_back(at(50, 683, 545, 615));
    EXPECT_EQ(tell(texts, stops, names),
        "Heart [1] chest pain [2] palpitations [3] pacemaker Lungs [4] cough [5] asthma "
        "[6] smoker Stomach [7] heartburn [8] nausea [9] ulcer Course Day Fee Number of people "
        "[10] Pottery Monday 16 EUR [11] [12] Yoga Friday 62 EUR [13] [14] Chess Sunday 24 EUR "
        "[15] ");
}

// In whichever of its lines the boxes stand, and on whichever side
TEST(ReadingOrder, TellsEachQuestionWholeBeforeTheAnswersThatAllHave)
{
    // In the first page the second line of "Have you an artificial hip?" is level with the end of
    // the first question and with both pairs of answers. Each question is expected whole and then
    // its own yes and no. In others the boxes stand in front of the question, and are told behind
    // it. Only boxes that have the same answers in row after row are handled like that: in the
    // page with the age groups the last row begins with words, and its boxes are told as they
    // stand.
    for (const auto& [page, expected] :
        std::initializer_list<std::pair<std::vector<std::string>, const char*>>{
            {{"Any operation on                 Have you an",
                 "your heart?        (1) yes (2) no   artificial hip?   (3) yes (4) no", "",
                 "Do you smoke?      (5) yes (6) no   Do you drink?     (7) yes (8) no"},
                "Any operation on your heart? (1) yes (2) no Have you an artificial hip? (3) yes "
                "(4) no Do you smoke? (5) yes (6) no Do you drink? (7) yes (8) no "},
            {{"(1) yes (2) no    Do you smoke?", "    Since when? [3     ]",
                 "(4) yes (5) no    Do you own a boat that", "                  has a motor?",
                 "(6) yes (7) no    Are you insured?", "    Since when? [8     ]",
                 "(9) yes (0) no    Have you a dog?"},
                "Do you smoke? (1) yes (2) no Since when? [3     ] Do you own a boat that has a "
                "motor? (4) yes (5) no Are you insured? (6) yes (7) no Since when? [8     ] "
                "Have you a dog? (9) yes (0) no "},
            {{"(1) yes (2) no    Do you smoke?      (3) yes (4) no    Are you ill?",
                 "(5) yes (6) no    Do you drink?      (7) yes (8) no    Have you a dog?"},
                "Do you smoke? (1) yes (2) no Are you ill? (3) yes (4) no Do you drink? (5) yes "
                "(6) no Have you a dog? (7) yes (8) no "},
            {{"Name  [1      ]", "(2) yes (3) no    Do you smoke?", "Town  [4      ]"},
                "Name [1      ] Do you smoke? (2) yes (3) no Town [4      ] "},
            // The answers may stand above their boxes.
            {{"Yes No                 Yes No", "(1) (2)  Hay fever     (3) (4)  Asthma",
                 "(5) (6)  Heart disease (7) (8)  Diabetes"},
                "Yes No Yes No Hay fever (1) (2) Asthma (3) (4) Heart disease (5) (6) "
                "Diabetes (7) (8) "},
            // A box of another row below them has words of its own.
            {{"(1) yes (2) no    Any allergies?", "(3) yes (4) no    Is anybody vegetarian?",
                 "Age group:    (5) under 10    (6) under 12    (7) under 14"},
                "Any allergies? (1) yes (2) no Is anybody vegetarian? (3) yes (4) no Age group: "
                "(5) under 10 (6) under 12 (7) under 14 "},
            // What follows below the last one is no part of it.
            {{"Do you have a house        (1) yes (2) no", "or a flat of your own?",
                 "Are you married?           (3) yes (4) no", "Old address", "Town  [5         ]"},
                "Do you have a house or a flat of your own? (1) yes (2) no Are you married? (3) "
                "yes "
                "(4) no Old address Town [5         ] "},
        })
        EXPECT_EQ(read(page), expected);
}

// A question can stand beside the middle one of its answers. Those above it are still its own, and
// not the last ones of the question before.
TEST(ReadingOrder, TellsAQuestionBesideTheMiddleOfItsAnswersBeforeThem)
{
    // The answers are in rows 0, 1, 3, 5 and 7, and "Smoke?" is in row 5. So (3) never is two rows
    // from (2) and two from (4). The blank rows around it make it the first answer to "Smoke?"
    // instead of the third to "Pay?".
    EXPECT_EQ(read({"Pay?    (1) cash", "        (2) card", "", "        (3) never", "",
                  "Smoke?  (4) often", "", "        (5) daily"}),
        "Pay? (1) cash (2) card Smoke? (3) never (4) often (5) daily ");

    // The same with measures in millimetres, where the answers above stand before their boxes and
    // those below behind them.
    DrawnPage page; // below answers that stand before their boxes
    page.text(0, 0, "Pay?");
    // The word is at 0 and its box at 21, so each line is told as word and box. The rows of the
    // next question have it the other way round, in another column.
    for (const auto& [y, words] : {std::pair{5.3, "cash"}, {10.6, "card"}}) {
        page.text(0, y, words);
        page.box(21, y);
    }
    // The four answers are at 18, 24.4, 30.8 and 37.2, and 27.6 is exactly the middle between the
    // first and the last. So the question is level with none of them, 3.2 away from both the
    // second and the third.
    page.text(0, 27.6, "Smoke?");
    for (const auto& [y, words] :
        {std::pair{18.0, "never"}, {24.4, "seldom"}, {30.8, "often"}, {37.2, "daily"}}) {
        // The first of them is at 18, 7.4 below "card" and 9.6 above "Smoke?". It is nearer to the
        // answers before it, yet told behind the question.
        page.box(53, y);
        page.text(58.5, y, words);
    }
    EXPECT_EQ(tell(page.texts, page.stops, page.names),
        "Pay? cash [1] card [2] Smoke? [3] never [4] seldom [5] often [6] daily ");
}

// Captions of two lines beside their fields, with the heads of a table below them.
TEST(ReadingOrder, TellsCaptionsOfSeveralLinesAboveATableWithTheirFields)
{
    DrawnPage page;
    for (const auto& [x, first, second] :
        std::initializer_list<std::tuple<int, const char*, const char*>>{
            {0, "Name and", "address"}, {87, "Name of the", "other parent"}}) {
        // The second line is 4 below the first, so 1 is free between them. The field is beside the
        // first one and ends at 5, where the second has not yet begun at 6.2, and still both are
        // told before it.
        page.text(x, 0, first);
        page.text(x, 4, second);
        page.field(x + 22, 0, 60, 5);
    }
    // One column after the other, as each head adds its two boxes at once: 3 and 4, 5 and 6, 7 and
    // 8. The rows are told across, so the first one has 3 5 7 and the second 4 6 8.
    for (const auto& [x, head] : {std::pair{85, "agree"}, {111, "rather"}, {133, "disagree"}}) {
        page.text(x, 17, head);
        for (const int y : {23, 29})
            page.box(x + 6, y);
    }
    // The names of the rows are drawn behind all boxes. They are told before the boxes of their
    // row.
    page.text(0, 23, "The course was good.");
    page.text(0, 29, "The price is fair.");
    EXPECT_EQ(tell(page.texts, page.stops, page.names),
        "Name and address [1] Name of the other parent [2] agree rather disagree The course was "
        "good. [3] [5] [7] The price is fair. [4] [6] [8] ");
}

// A line below a table can have boxes exactly in its first column without being a row of it.
TEST(ReadingOrder, TellsAQuestionBelowATableBeforeItsAnswers)
{
    // The boxes (1), (4) and (7) all begin at letter 17. Unlike those above, (7) and (8) have
    // their own words behind them, and (8) is not below (5). So the head "yes" is not for them,
    // and the question comes before its two answers.
    EXPECT_EQ(
        read({"                 yes     no      since", "Asthma           (1)     (2)     [3  ]",
            "Allergies        (4)     (5)     [6  ]", "Any medicines?   (7) yes (8) no"}),
        "yes no since Asthma (1) (2) [3  ] Allergies (4) (5) [6  ] Any medicines? (7) yes (8) no ");
}

// The lines on the right are one text, and each of them is level with a field on the left.
TEST(ReadingOrder, TellsATextBesideFieldsInOneGo)
{
    // One of its sentences ends with the first line and another goes on from the second to the
    // third. If it were told by rows, fields would come in the middle of it, so the block with the
    // fields is finished first.
    EXPECT_EQ(
        read({"Registration             Information", "Name    [1       ]       It begins at nine.",
            "Street  [2       ]       It costs 120 euros, which you pay",
            "Town    [3       ]       on the first day. Bring a pencil."}),
        "Registration Name [1       ] Street [2       ] Town [3       ] Information It begins at "
        "nine. It costs 120 euros, which you pay on the first day. Bring a pencil. ");
}

// The headings are in a column of their own on the left, level with the first line that they are
// for.
TEST(ReadingOrder, TellsHeadingsInTheMarginBeforeTheirOwnFirstLine)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // Applicant, Spouse and Children are at 36 and all captions but the last at 138. The heading
    // and its first caption have the same top, 777 for Applicant and Name, so it is told right
    // before that one, and nothing is repeated before Phone.
    texts.places = {at(36, 802, 247, 785), at(36, 777, 82, 765), at(138, 777, 165, 765),
        at(138, 755, 167, 743), at(36, 729, 72, 717), at(138, 729, 165, 717),
        at(138, 707, 167, 695), at(36, 681, 77, 669), at(138, 681, 165, 669),
        at(398, 681, 419, 669)};
    texts.words = {"Application", "Applicant", "Name", "Phone", "Spouse", "Name", "Phone",
        "Children", "Name", "Born"};
    // Drawn row by row, each heading before the captions of its group, just as it is told.
    texts.drawn = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(198, 780, 534, 762)}, {1, Kind::field, at(198, 758, 534, 740)},
                {2, Kind::field, at(198, 732, 534, 714)}, {3, Kind::field, at(198, 710, 534, 692)},
                {4, Kind::field, at(198, 684, 384, 666)}, {5, Kind::field, at(438, 684, 534, 666)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "Application Applicant Name [1] Phone [2] Spouse Name [3] Phone [4] Children Name [5] Born "
        "[6] ");
}

// Which side a caption belongs to is seen at the end of the page: the last ones have fields only
// above them.
TEST(ReadingOrder, TellsCaptionsBelowSingleFieldsBeforeThemWhereTheLastOnesAreBelow)
{
    // "Name of the child" is between two fields at equal distances of 4, so its own line leaves
    // both open. Place and Date have nothing below them and so belong to [3     ] and [4     ].
    // Read in the same way, the captions above belong to [1 and [2, and "Declaration" is left as a
    // heading.
    EXPECT_EQ(
        read({"Declaration", "[1                  ]", "Name of the child", "[2                  ]",
            "Name of the parent", "[3     ]    [4     ]", "Place       Date"}),
        "Declaration Name of the child [1                  ] Name of the parent "
        "[2                  ] Place [3     ] Date [4     ] ");
}

// The first row has its captions below the fields, and the table right under it has its heads
// above them.
TEST(ReadingOrder, TellsCaptionsBelowFieldsBeforeTheseAlsoAboveATable)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // The captions in parentheses begin at 738, 3 below their fields, which end at 741. The first
    // heads of the table begin at 723, 2 below these captions, so the small distance alone does
    // not say where one part ends and the next begins.
    texts.places = {at(58, 738, 115, 725), at(153, 738, 259, 725), at(80, 716, 98, 704),
        at(168, 723, 208, 711), at(154, 709, 176, 698), at(222, 709, 241, 698),
        at(308, 723, 334, 711), at(287, 709, 309, 698), at(355, 709, 375, 698)};
    texts.words = {"(department)", "(purpose of the journey)", "Date", "Departure", "Place", "Time",
        "Arrival", "Place", "Time"};
    // Departure and Arrival are 4 and 5, and the smaller heads below them are drawn afterwards. So
    // the words of one column do not follow each other in drawing. Both upper heads are told
    // first, and then each lower one with its field.
    texts.drawn = {1, 2, 3, 4, 6, 7, 5, 8, 9};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(61, 756, 146, 741)}, {1, Kind::field, at(155, 756, 289, 741)},
                {2, Kind::field, at(61, 693, 116, 678)}, {3, Kind::field, at(125, 693, 204, 678)},
                {4, Kind::field, at(213, 693, 250, 678)}, {5, Kind::field, at(258, 693, 337, 678)},
                {6, Kind::field, at(346, 693, 383, 678)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]", "[7]"}),
        "(department) [1] (purpose of the journey) [2] Date [3] Departure Arrival Place [4] Time "
        "[5] Place [6] Time [7] ");
}

// Fields drawn by hand are not quite level, and touch or overlap what is around them. These pages
// have such differences of a few units, and the order expected is that of a page without them.
TEST(ReadingOrder, TellsFieldsThatAHandHasDrawnAsIfTheyStoodInLine)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // The captions end at 571, while the fields below them begin at 572, 570 and 573. Two of them
    // reach into the words by 1 or 2 and the other one does not, but all three are told in the
    // same way.
    texts.places = {at(52, 577, 87, 571), at(172, 577, 194, 571), at(302, 577, 329, 571)};
    texts.words = {"ID document", "Number", "Issued by"};
    texts.drawn = {1, 2, 3};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(53, 572, 168, 551)}, {1, Kind::field, at(170, 570, 294, 551)},
                {2, Kind::field, at(300, 573, 420, 551)}},
            {"[1]", "[2]", "[3]"}),
        "ID document [1] Number [2] Issued by [3] ");

    // The fields of the first row end at 738, 736 and 737, and those of the second all begin at
    // 736. In width the first two overlap by 1, from 110 to 111. They still are two rows of three.
    texts.places = {at(52, 767, 65, 758), at(112, 767, 140, 758), at(292, 767, 318, 758)};
    // The list of drawing is again the one from the page above, with three numbers for three
    // texts.
    texts.words = {"No.", "Article", "Pieces"};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(50, 756, 111, 738)}, {1, Kind::field, at(110, 756, 286, 736)},
                {2, Kind::field, at(294, 755, 349, 737)}, {3, Kind::field, at(50, 736, 110, 718)},
                {4, Kind::field, at(110, 736, 290, 718)}, {5, Kind::field, at(290, 736, 350, 718)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "No. Article Pieces [1] [2] [3] No. [4] [5] [6] ");

    // Words that blanks set apart above their fields
    texts.places = {at(60, 690, 84, 678), at(206, 690, 238, 678), at(300, 690, 361, 678),
        at(60, 658, 86, 646), at(148, 658, 163, 646), at(300, 658, 343, 646),
        at(390, 658, 422, 646)};
    // "Code  Town" is one text with two blanks inside, above the fields [3] and [4]. It is told
    // once before both, as it is not taken apart.
    texts.words = {"Street", "Number", "Code  Town", "Phone", "Fax", "Born", "Sex"};
    // The texts of one row share a number, apart from the row "Code  Town", which is drawn as a
    // text of its own beside them.
    texts.drawn = {1, 1, 2, 3, 3, 4, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(61, 677, 213, 665)}, {1, Kind::field, at(220, 677, 258, 665)},
                {2, Kind::field, at(302, 677, 350, 665)}, {3, Kind::field, at(356, 677, 508, 665)},
                {4, Kind::field, at(61, 645, 157, 633)}, {5, Kind::field, at(163, 645, 258, 633)},
                {6, Kind::field, at(302, 645, 398, 633)}, {7, Kind::field, at(404, 645, 499, 633)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]", "[7]", "[8]"}),
        "Street [1] Number [2] Code  Town [3] [4] Phone [5] Fax [6] Born [7] Sex [8] ");

    // A sentence that goes on below its first field
    texts.places = {at(57, 784, 150, 771), at(57, 748, 136, 738), at(314, 748, 414, 738),
        at(507, 748, 539, 738), at(57, 734, 134, 724), at(73, 700, 115, 690),
        at(73, 677, 112, 667)};
    // A sentence with two fields in it that ends in the next line. The fields begin 7 above the
    // words and end 2 below them, close to that next line, and must not part "for the" from
    // "following rooms:".
    texts.words = {"Keys", "The school lends", "(teacher) the key no.", "for the",
        "following rooms:", "Room:", "Floor:"};
    // The three pieces between the fields share the number 2, and the end of the sentence has the
    // next one.
    texts.drawn = {1, 2, 2, 2, 3, 4, 5};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(139, 755, 311, 736)}, {1, Kind::field, at(417, 755, 504, 736)},
                {2, Kind::field, at(119, 707, 291, 691)}, {3, Kind::field, at(116, 684, 288, 669)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Keys The school lends [1] (teacher) the key no. [2] for the following rooms: Room: [3] "
        "Floor: [4] ");

    // A "no" that stands higher than its "yes"
    texts.places = {at(408, 621, 429, 605), at(491, 621, 507, 605), at(60, 601, 158, 585),
        at(60, 581, 160, 565)};
    // The first box in the list is the one for no, at 461, and it is 5 higher than the one for yes
    // at 381. By height alone it would come first.
    texts.words = {"yes", "no", "Any pets?", "Do you smoke?"};
    // The names below are (2), (1), (4), (3), since the stops go from right to left in each row.
    // So the expected string shows 1 2 3 4 if both rows are told from the left.
    texts.drawn = {1, 2, 3, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::box, at(461, 601, 469, 593)}, {1, Kind::box, at(381, 596, 389, 588)},
                {2, Kind::box, at(461, 579, 469, 571)}, {3, Kind::box, at(382, 578, 390, 570)}},
            {"(2)", "(1)", "(4)", "(3)"}),
        "yes no Any pets? (1) (2) Do you smoke? (3) (4) ");
}

// How far a label may be from its field depends on what else is near, so these pages have labels
// at very different distances.
TEST(ReadingOrder, TellsLabelsWithTheirRowAlsoFarFromItAndWithASignatureInSmallPrint)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // Place and Signature are 12 below their fields, which end at 721, and just 7 high. The next
    // words below them are 45 away and have a field beside them, so nothing else could be meant.
    texts.places = {at(71, 746, 118, 737), at(71, 709, 130, 702), at(326, 709, 370, 702),
        at(71, 657, 165, 648)};
    texts.words = {"Your name", "Place", "Signature", "Account"};
    texts.drawn = {1, 2, 3, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(121, 752, 406, 738)}, {1, Kind::field, at(70, 735, 256, 721)},
                {2, Kind::field, at(325, 735, 511, 721)}, {3, Kind::field, at(167, 663, 396, 649)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Your name [1] Place [2] Signature [3] Account [4] ");

    // The first caption is 4 below its field. The second is beside its own, and far enough below
    // not to be a second line of the first.
    texts.places = {at(50, 246, 84, 238), at(50, 207, 110, 197)};
    texts.words = {"Signature", "Witnessed by"};
    texts.drawn = {1, 2};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(50, 266, 270, 250)}, {1, Kind::field, at(170, 212, 320, 196)}},
            {"[1]", "[2]"}),
        "Signature [1] Witnessed by [2] ");

    // Fields in the middle of their cells
    texts.places = {at(71, 383, 126, 369), at(60, 314, 158, 298), at(301, 314, 388, 298)};
    // The fields are in the middle of wider cells: each begins 34 to the right of its caption and
    // ends far behind it. The left edges differ, but each caption overlaps only one field in
    // width.
    texts.words = {"The tenant gets", "Date, landlord", "Date, tenant"};
    texts.drawn = {1, 2, 3};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(129, 379, 153, 366)}, {1, Kind::field, at(94, 334, 260, 321)},
                {2, Kind::field, at(335, 334, 501, 321)}},
            {"[1]", "[2]", "[3]"}),
        "The tenant gets [1] Date, landlord [2] Date, tenant [3] ");

    // Heads of one and two lines, and another table right below.
    texts.places = {at(85, 730, 190, 714), at(264, 730, 332, 714), at(273, 716, 323, 700),
        at(57, 662, 99, 646), at(106, 645, 169, 629), at(274, 645, 322, 629)};
    // "Number" and "(staff)" are two lines of one head and overlap by 2. The next table begins
    // with "Journey", 19 below the first fields, and has heads in a line of their own below it.
    texts.words = {"Name", "Number", "(staff)", "Journey", "from", "to"};
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(61, 694, 199, 681)}, {1, Kind::field, at(222, 694, 346, 681)},
                {2, Kind::field, at(61, 623, 185, 610)}, {3, Kind::field, at(222, 623, 346, 610)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Name [1] Number (staff) [2] Journey from [3] to [4] ");

    // A larger text above the heads is none.
    texts.places = {at(57, 479, 210, 464), at(60, 460, 74, 447), at(117, 460, 142, 447),
        at(258, 460, 284, 447), at(60, 442, 65, 429), at(60, 419, 65, 406)};
    // The heading is 15 high and the heads below it 13, and only 4 are free between them. By its
    // place it could be the first line of the head "No.", but it is told alone before all of them.
    texts.words = {"Further dogs in the household", "No.", "Name", "Breed", "1", "2"};
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(119, 440, 248, 427)}, {1, Kind::field, at(260, 440, 390, 427)},
                {2, Kind::field, at(119, 417, 248, 404)}, {3, Kind::field, at(260, 417, 390, 404)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Further dogs in the household No. Name Breed 1 [1] [2] 2 [3] [4] ");
}

// A whole page can have its labels below the fields, with the next fields nearer to the labels
// than their own.
TEST(ReadingOrder, TellsLabelsBelowTheirRowsAlsoWhereTheNextOnesAreNearer)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // Both dates reach from 337 to 322. Their fields end 8 above them, at 345, and the next ones
    // begin 6 below them, at 316. Landlord and Tenant have nothing below them, and this tells that
    // the dates are for the fields above as well.
    texts.places = {at(60, 337, 111, 322), at(300, 337, 352, 322), at(60, 296, 104, 280),
        at(300, 296, 333, 280)};
    texts.words = {"Date", "Date", "Landlord", "Tenant"};
    std::vector<TabStop> stops{{0, Kind::field, at(80, 358, 274, 345)},
        {1, Kind::field, at(321, 358, 515, 345)}, {2, Kind::field, at(61, 316, 256, 303)},
        {3, Kind::field, at(302, 316, 497, 303)}};
    // Four names for the first four stops. The fifth is added below, together with its stop.
    std::vector<std::string> names{"[1]", "[2]", "[3]", "[4]"};
    // Added last, but at the top of the page. So both drawing and Tab have it at the end, and it
    // is expected first. Its own label is above the field, unlike the others.
    texts.places.push_back(at(57, 460, 130, 444));
    texts.words.emplace_back("Other agreements");
    stops.push_back({4, Kind::field, at(59, 431, 508, 378)});
    names.emplace_back("[5]");
    // The list was empty, so this fills it with zeros: no text has a number of its own, and the
    // order has to come from the places alone.
    texts.drawn.resize(texts.words.size());
    EXPECT_EQ(tell(texts, stops, names),
        "Other agreements [5] Date [1] Date [2] Landlord [3] Tenant [4] ");
}

// Small print below a field is its caption even if the next line is close. Each page here adds one
// thing that could be mistaken for the field or the heading it belongs to.
TEST(ReadingOrder, TellsSmallCaptionsWithTheFieldsAboveThemHoweverNearTheNextOnes)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // Company is 10 high, while the heads and Date have 13. It begins 2 below its field and ends 6
    // above the next one. The last line shows the other way, with its larger caption beside the
    // field.
    texts.places = {at(59, 770, 143, 757), at(286, 770, 365, 757), at(59, 738, 93, 728),
        at(286, 738, 320, 728), at(59, 709, 80, 699), at(286, 709, 307, 699), at(57, 692, 79, 679)};
    texts.words = {"Delivery", "Invoice", "Company", "Company", "Town", "Town", "Date"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(61, 752, 255, 740)}, {1, Kind::field, at(288, 752, 482, 740)},
                {2, Kind::field, at(61, 722, 255, 711)}, {3, Kind::field, at(288, 722, 482, 711)},
                {4, Kind::field, at(84, 692, 165, 681)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Delivery Company [1] Town [3] Invoice Company [2] Town [4] Date [5] ");

    // In line with the answers to what is asked on the left
    texts.places = {at(50, 760, 98, 751), at(50, 732, 100, 724), at(222, 731, 232, 725),
        at(313, 760, 360, 751), at(313, 731, 331, 725), at(313, 700, 340, 694),
        at(313, 669, 335, 663)};
    // "yes" and "Email" reach from 731 to 725 both, but the first belongs to the box at 212 and
    // the second to the field above it at 313. They are told in two blocks, so that the journey is
    // done before the applicant begins.
    texts.words = {"Journey", "By train?", "yes", "Applicant", "Email", "Height", "Town"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::box, at(212, 733, 220, 725)}, {1, Kind::field, at(313, 748, 540, 733)},
                {2, Kind::field, at(313, 717, 540, 702)}, {3, Kind::field, at(313, 686, 540, 671)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Journey By train? [1] yes Applicant Email [2] Height [3] Town [4] ");

    // In one line, set apart by blanks, below rows that have a name
    texts.places = {at(57, 770, 98, 757), at(156, 755, 188, 745), at(330, 755, 368, 745),
        at(57, 743, 93, 730), at(199, 701, 202, 687), at(57, 685, 77, 675), at(235, 685, 252, 675),
        at(290, 685, 410, 675)};
    // The rows above have their names on the left and the small captions below the fields. The
    // comma at 199 is a text of its own between two fields, and is told behind the first of them.
    texts.words = {"Applicant", "Surname", "Name", "Address", ",", "Place", "Date", "Signature"};
    // Numbered as they are listed, in which the comma comes before the three captions that are
    // below it.
    texts.drawn = {1, 2, 3, 4, 5, 6, 7, 8};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(158, 770, 324, 759)}, {1, Kind::field, at(331, 770, 497, 759)},
                {2, Kind::field, at(158, 743, 494, 732)}, {3, Kind::field, at(59, 701, 197, 689)},
                {4, Kind::field, at(206, 701, 287, 689)}, {5, Kind::field, at(306, 701, 500, 689)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "Applicant Surname [1] Name [2] Address [3] Place [4] , Date [5] Signature [6] ");

    // Those in parentheses need no smaller letters. One may have two lines.
    texts.places = {at(57, 271, 100, 257), at(165, 252, 194, 238), at(261, 252, 320, 238),
        at(261, 238, 310, 224)};
    // All words are 14 high here, so size does not tell the captions from the town. The second
    // line of the signature begins where the first one ends, at 238, and is told with it before
    // [2].
    texts.words = {"Eastvale,", "(Date)", "(Signature", "of a parent)"};
    texts.drawn = {1, 2, 3, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(105, 271, 186, 259)}, {1, Kind::field, at(207, 271, 430, 259)}},
            {"[1]", "[2]"}),
        "Eastvale, (Date) [1] (Signature of a parent) [2] ");

    texts.places = {at(57, 767, 63, 754), at(59, 751, 135, 741), at(236, 767, 277, 754),
        at(217, 751, 238, 741), at(57, 737, 92, 723)};
    // One sentence over three lines, with its captions in parentheses below the gaps that they are
    // for. Each is told before its field, and so inside the sentence: "I, (name) [1]".
    texts.words = {"I,", "(name)", ", born on", "(date)", "live in"};
    texts.drawn = {1, 2, 3, 4, 5};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(67, 767, 234, 755)}, {1, Kind::field, at(282, 767, 363, 755)},
                {2, Kind::field, at(97, 737, 376, 725)}},
            {"[1]", "[2]", "[3]"}),
        "I, (name) [1] , born on (date) [2] live in [3] ");

    // What begins below the last one is another text, unless that has no room for the next word.
    texts.places = {
        at(57, 799, 144, 779), at(57, 748, 102, 734), at(57, 709, 95, 695), at(57, 691, 230, 677)};
    // The last text begins 4 below "Address" and at the same left edge, like its second line. It
    // is told behind the field, since it is a sentence of its own.
    texts.words = {"Declaration", "Surname", "Address", "I have no income."};
    texts.drawn = {1, 2, 3, 4};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 767, 281, 755)}, {1, Kind::field, at(59, 728, 281, 716)}},
            {"[1]", "[2]"}),
        "Declaration Surname [1] Address [2] I have no income. ");

    texts.places
        = {at(57, 745, 90, 732), at(57, 712, 105, 699), at(57, 697, 75, 684), at(57, 664, 95, 651)};
    // "and" follows 2 below "(landlord)", yet it is expected behind the field and before the next
    // one. The four drawing numbers are those from the page above.
    texts.words = {"between", "(landlord)", "and", "(tenant)"};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 730, 285, 718)}, {1, Kind::field, at(59, 682, 285, 670)}},
            {"[1]", "[2]"}),
        "between (landlord) [1] and (tenant) [2] ");

    // Nor do those of a whole row with nothing below.
    texts.places = {at(57, 621, 76, 608), at(91, 621, 129, 608), at(354, 621, 407, 608)};
    // The captions are 13 high, which is no small print, and 2 below their fields. They are the
    // last line of the page, so there is no other field that they could name.
    texts.words = {"Date", "Signature", "Approved by"};
    texts.drawn = {1, 2, 3};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 636, 140, 623)}, {1, Kind::field, at(149, 636, 315, 623)},
                {2, Kind::field, at(356, 636, 522, 623)}},
            {"[1]", "[2]", "[3]"}),
        "Date [1] Signature [2] Approved by [3] ");

    // Hints, each below its field
    texts.places = {at(57, 744, 85, 731), at(170, 726, 248, 717), at(57, 715, 114, 701),
        at(170, 697, 214, 688), at(57, 686, 87, 672), at(170, 668, 255, 659)};
    // Each field has its name beside it and a hint below it, which is smaller, 9 high instead of
    // 13 or 14. Both are told before the field, the name first, and the hint does not go to the
    // next field.
    texts.words = {"Name", "as in your passport", "Born on", "DD/MM/YYYY", "Phone", "by day"};
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(172, 744, 367, 731)}, {1, Kind::field, at(172, 715, 253, 702)},
                {2, Kind::field, at(172, 686, 310, 673)}},
            {"[1]", "[2]", "[3]"}),
        "Name as in your passport [1] Born on DD/MM/YYYY [2] Phone by day [3] ");

    // Those in a frame with the field below are its own, unlike the last one.
    texts.places = {at(53, 766, 83, 758), at(53, 737, 78, 730), at(53, 709, 104, 702),
        at(50, 659, 90, 649), at(50, 607, 83, 600)};
    // The caption Address begins at 737, 5 below the field of Surname, and 4 above its own.
    // Without the frames this would be a close choice. The last caption is in no frame and belongs
    // to the field above it.
    texts.words = {"Surname", "Address", "Car", "Valid from", "Place, date"};
    texts.drawn = {1, 2, 3, 4, 5};
    // Three frames on top of each other, with common edges at 740 and 712. Each holds one caption
    // and the field below it.
    texts.frames = {at(50, 768, 215, 740), at(50, 740, 215, 712), at(50, 712, 215, 684)};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(53, 754, 212, 742)}, {1, Kind::field, at(53, 726, 212, 714)},
                {2, Kind::field, at(53, 698, 212, 686)}, {3, Kind::field, at(115, 662, 185, 647)},
                {4, Kind::field, at(50, 624, 290, 610)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Surname [1] Address [2] Car [3] Valid from [4] Place, date [5] ");

    // Each at the top of its frame, whose field is nearer to the next one
    texts.places = {at(53, 763, 75, 756), at(53, 713, 75, 706), at(53, 663, 75, 656)};
    // The caption is at the top of its frame and ends at 756, and the field begins only at 734, 22
    // lower. The next caption is just 5 below that field, so here the nearer one would be the
    // wrong one.
    texts.words = {"Name", "Street", "Town"};
    texts.drawn = {1, 2, 3};
    // They remain in texts until the page below empties it, so a page put in between has to
    // replace them.
    texts.frames = {at(50, 766, 300, 716), at(50, 716, 300, 666), at(50, 666, 300, 616)};
    EXPECT_EQ(tell(texts,
                  {{0, Kind::field, at(53, 734, 290, 718)}, {1, Kind::field, at(53, 684, 290, 668)},
                      {2, Kind::field, at(53, 634, 290, 618)}},
                  {"[1]", "[2]", "[3]"}),
        "Name [1] Street [2] Town [3] ");

    // Without frames, and with another heading
    texts = {};
    // The texts were emptied before this, as the frames of the last page would otherwise lie over
    // this one. Each field begins 4 below its own caption and ends exactly where the next text
    // begins, at 732 and 698. The heading Buyer touches the last field of the seller, and still it
    // heads the second block.
    texts.places = {at(36, 782, 63, 772), at(36, 766, 62, 756), at(36, 732, 62, 722),
        at(36, 698, 64, 688), at(36, 682, 62, 672), at(36, 648, 62, 638)};
    texts.words = {"Seller", "Name", "Street", "Buyer", "Name", "Street"};
    texts.drawn = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(36, 752, 286, 732)}, {1, Kind::field, at(36, 718, 286, 698)},
                {2, Kind::field, at(36, 668, 286, 648)}, {3, Kind::field, at(36, 634, 286, 614)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "Seller Name [1] Street [2] Buyer Name [3] Street [4] ");

    // Larger than the label above the field, smaller than the heading, and above a table
    texts.places = {at(37, 775, 79, 762), at(43, 753, 90, 745), at(37, 723, 107, 712),
        at(102, 706, 148, 696), at(292, 706, 328, 696), at(43, 691, 71, 681), at(43, 673, 71, 663)};
    // "From" is 8 high and 8 above the end of its field, while Tenants is 11 high and as far below
    // that field as a caption could be. It is larger than the one and smaller than the heading
    // Flat, and is expected as the heading of the table.
    texts.words = {"Flat", "From", "Tenants", "Applicant", "Partner", "Name", "Born"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(43, 745, 505, 731)}, {1, Kind::field, at(102, 693, 282, 679)},
                {2, Kind::field, at(292, 693, 472, 679)}, {3, Kind::field, at(102, 675, 282, 661)},
                {4, Kind::field, at(292, 675, 472, 661)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Flat From [1] Tenants Applicant Partner Name [2] [3] Born [4] [5] ");

    // Drawn one column after the other, above a field of both
    texts.places = {at(39, 771, 100, 759), at(40, 737, 70, 730), at(40, 710, 72, 703),
        at(289, 771, 362, 759), at(290, 737, 320, 730), at(290, 710, 322, 703),
        at(42, 686, 116, 677)};
    // "Street and number" is below the left block and its field reaches from 159 to 303, and so
    // under both blocks. It is told behind the two of them, although it begins in line with the
    // left one.
    texts.words = {"Seller", "Name", "Town", "Buyer", "Name", "Town", "Street and number"};
    // The left block is drawn whole before the right one, and the stops are numbered in the same
    // way.
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(40, 754, 254, 740)}, {1, Kind::field, at(40, 727, 254, 713)},
                {2, Kind::field, at(290, 754, 504, 740)}, {3, Kind::field, at(290, 727, 504, 713)},
                {4, Kind::field, at(159, 688, 303, 674)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "Seller Name [1] Town [2] Buyer Name [3] Town [4] Street and number [5] ");
}

// A line can begin with a field whose words stand at the end of the line above. The heading below
// that field must not become its caption.
TEST(ReadingOrder, TellsAFieldThatBeginsALineBeforeTheHeadingBelow)
{
    using Kind = TabStop::Kind;
    PageTexts texts;
    // "that is" ends the line of Born at 427, and its field begins the next line at 59. The
    // heading Doctor is 7 below that field, the sort of distance that captions at the end of the
    // page have. It is told behind the field, with its own line following.
    texts.places = {at(57, 570, 90, 556), at(57, 550, 90, 536), at(375, 543, 427, 529),
        at(57, 508, 89, 494), at(57, 487, 123, 473), at(57, 402, 104, 388), at(312, 402, 354, 388)};
    // The last row has its captions below the fields, Place, date and Signature. So the page does
    // have such captions, and the heading has to be told from them.
    texts.words = {"Name", "Born", "that is", "Doctor", "Treated by", "Place, date", "Signature"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(100, 570, 225, 557)}, {1, Kind::field, at(100, 550, 225, 537)},
                {2, Kind::field, at(59, 528, 225, 515)}, {3, Kind::field, at(128, 487, 294, 474)},
                {4, Kind::field, at(59, 417, 196, 404)}, {5, Kind::field, at(314, 417, 508, 404)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}),
        "Name [1] Born [2] that is [3] Doctor Treated by [4] Place, date [5] Signature [6] ");

    // "because" is at the right, and the field at the left margin begins 5 below it. Deposit is 16
    // high and the captions at the end 14, so the heading is the larger one here.
    texts.places = {at(334, 412, 369, 398), at(57, 368, 113, 352), at(57, 345, 118, 331),
        at(57, 244, 130, 230), at(298, 244, 360, 230)};
    texts.words = {"because", "Deposit", "It is", "Date, landlord", "Date, tenant"};
    texts.drawn = {1, 2, 3, 4, 5};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 393, 225, 380)}, {1, Kind::field, at(123, 345, 204, 332)},
                {2, Kind::field, at(57, 260, 218, 246)}, {3, Kind::field, at(298, 260, 459, 246)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "because [1] Deposit It is [2] Date, landlord [3] Date, tenant [4] ");

    // Also where the heading is as large as the captions below the last fields.
    texts.places = {at(145, 741, 153, 727), at(57, 700, 155, 686), at(57, 681, 162, 667),
        at(60, 552, 138, 538), at(292, 552, 366, 538)};
    // All texts are 14 high, so size is of no help. "Surname" is 6 below the field, and the line
    // below it has another caption with its own field beside it. The drawing numbers stay those
    // from the page above, which had five texts too.
    texts.words = {"in", "Surname", "It is called", "Mother", "Father"};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 719, 196, 706)}, {1, Kind::field, at(167, 681, 333, 668)},
                {2, Kind::field, at(62, 572, 279, 559)}, {3, Kind::field, at(294, 572, 511, 559)}},
            {"[1]", "[2]", "[3]", "[4]"}),
        "in [1] Surname It is called [2] Mother [3] Father [4] ");

    // And before the heads of a table, whose first column has no fields.
    texts.places = {at(355, 737, 417, 727), at(60, 705, 85, 692), at(201, 705, 222, 692),
        at(300, 705, 309, 692), at(60, 687, 99, 674), at(57, 500, 100, 487),
        at(312, 500, 350, 487)};
    // The heads Room, from and to are 6 below the first field, and Room is even in line with it.
    // They are told with their table, where the row Hall comes before the heads of its two fields.
    texts.words = {"other, that is", "Room", "from", "to", "Hall", "Place, date", "Signature"};
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(
        tell(texts,
            {{0, Kind::field, at(59, 724, 168, 711)}, {1, Kind::field, at(203, 685, 287, 672)},
                {2, Kind::field, at(302, 685, 400, 672)}, {3, Kind::field, at(59, 515, 196, 502)},
                {4, Kind::field, at(314, 515, 508, 502)}},
            {"[1]", "[2]", "[3]", "[4]", "[5]"}),
        "other, that is [1] Room Hall from [2] to [3] Place, date [4] Signature [5] ");
}

// A text that is higher than wide runs sideways. As the head of a column it is told with the other
// heads, and elsewhere behind all the rest.
TEST(ReadingOrder, TellsSidewaysHeadsAboveTheirTableAndOtherSuchTextsLast)
{
    PageTexts texts;
    // The first text is 10 wide and 80 high and above no column. Games is above the 5 at 100, and
    // Days above the 3 at 60. Name lies on its own at the lower end of the sideways heads, and
    // opens the row.
    texts.places = {at(0, 90, 10, 10), at(100, 100, 110, 50), at(60, 100, 70, 50),
        at(20, 60, 50, 50), at(20, 40, 40, 30), at(60, 40, 70, 30), at(100, 40, 110, 30)};
    texts.words = {"Form 12", "Games", "Days", "Name", "Ann", "3", "5"};
    // "Form 12" is drawn first and told last, and Games is drawn before Days but stands to its
    // right. So the expected order follows from the places, not from the numbers.
    texts.drawn = {1, 2, 3, 4, 5, 6, 7};
    // Without stops tell() has a single round, and the list of names is never used.
    EXPECT_EQ(tell(texts, {}, {}), "Name Days Games Ann 3 5 Form 12 ");
    // Two letters may be narrow in any script.
    texts.places = {at(0, 90, 6, 77), at(0, 70, 60, 57)};
    // The first word is 6 wide and 13 high, and so higher than wide as well, but it is not
    // sideways. With two letters the shape proves nothing, and it has to stay in front of the line
    // below it.
    texts.words = {"لا", "نعم"};
    texts.drawn = {1, 2};
    EXPECT_EQ(tell(texts, {}, {}), "لا نعم ");
}

// Their blanks are as wide as the gaps between columns.
TEST(ReadingOrder, ReadsLinesFromMarginToMarginAsText)
{
    // Two lines that reach from one margin to the other, each with a field and four pieces of
    // text. They are one sentence and no table.
    PageTexts texts;
    // Takes whole units and multiplies by fixedOne itself. The height is always 10, and left and
    // width make the right edge.
    const auto add = [&](Fixed left, Fixed top, Fixed width, const char* words) {
        const Fixed right = left + width;
        texts.places.push_back(
            {left * fixedOne, top * fixedOne, right * fixedOne, (top - 10) * fixedOne});
        // 900 for the line at 100 and 915 for the one at 85. The pieces of a line share a number,
        // and lower lines have greater ones.
        texts.drawn.push_back(static_cast<std::uint32_t>(1000 - top));
        texts.words.emplace_back(words);
    };
    std::vector<TabStop> stops;
    for (const Fixed top : {100, 85}) {
        // The field reaches from 0 to 200, and the words begin 25 behind it.
        stops.push_back({stops.size(), TabStop::Kind::field,
            {0, top * fixedOne, 200 * fixedOne, (top - 11) * fixedOne}});
        // The pieces end at 265, 305, 370 and 410, and each next one begins 25 further on, at 290,
        // 330 and 395. So the gaps are alike in width and in line in both rows, as they would be
        // between columns.
        add(225, top, 40, "(called");
        add(290, top, 15, "the");
        // Only this word differs between the two lines. The others are the same above and below,
        // as the entries of a column might be.
        add(330, top, 40, top == 100 ? "lender)" : "tenant)");
        add(395, top, 15, "and");
    }
    EXPECT_EQ(tell(texts, stops, {"[1]", "[2]"}),
        "[1] (called the lender) and [2] (called the tenant) and ");
}

// The only test that calls findLabels itself, as the order of the words would not show which line
// was marked as a label.
TEST(ReadingOrder, KeepsBoxesFromTheLinesThatTheyReachInto)
{
    // The box reaches from 729 to 715. It is 2 deep in the first line, which ends at 727, and 8
    // deep in the second, from 723 down. In width it lies under the first line but just behind the
    // end of the second, at 104 after 101.
    std::vector<PageLine> lines{{at(71, 736, 166, 727), {0}}, {at(71, 723, 101, 714), {1}}};
    // Marks the lines in place, so they are looked at afterwards. The numbers in the braces of the
    // lines above are the texts that they consist of.
    findLabels(lines, {{0, TabStop::Kind::box, at(104, 729, 117, 715)}}, true);
    EXPECT_FALSE(lines[0].labelled);
    EXPECT_TRUE(lines[1].labelled);
}

// Nine fields, in three rows and three columns, each of which begins within the words above it.
TEST(ReadingOrder, TellsFieldsThatTouchTheWordsAboveThemRowByRow)
{
    PageTexts texts;
    std::vector<TabStop> stops;
    std::vector<std::string> names;
    std::string expected;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            // The columns are 150 apart and the rows 23. A field is 15 high and begins 6 below the
            // top of its word, whose height is 9, so they overlap by 3. It ends 2 above the word
            // of the next row.
            const int left = 57 + 150 * column, top = 776 - 23 * row;
            // Taken before the stop is added, so it is the same for the word, the stop and its
            // name. The names begin with [0] in this test.
            const std::size_t number = stops.size();
            texts.places.push_back(at(left, top, left + 40, top - 9));
            texts.words.push_back("Word" + std::to_string(number));
            texts.drawn.push_back(static_cast<std::uint32_t>(number + 1));
            stops.push_back({number, TabStop::Kind::field, at(left, top - 6, left + 78, top - 21)});
            names.push_back('[' + std::to_string(number) + ']');
            // Put together in the order of the two loops, that is row by row, with each word right
            // before its field.
            expected += texts.words.back() + ' ' + names.back() + ' ';
        }
    // If the overlap made a field and its word one line, or a word and the field above it a pair,
    // the numbers would be out of step with the words from there on.
    EXPECT_EQ(tell(texts, stops, names), expected);
}

// Wherever they are.
TEST(ReadingOrder, TellsEachTextAndFieldOnce)
{
    // One generator for all pages with a fixed seed, so the pages are the same on each run and
    // with each library. It also means that a page depends on all calls before it, so one more
    // call of upTo changes all that follow.
    std::mt19937 random{1};
    // From 0 up to and including most. The slight preference that % has for smaller numbers does
    // not matter here.
    const auto upTo = [&](unsigned most) { return static_cast<Fixed>(random() % (most + 1)); };
    for (int page = 0; page < 300; ++page) {
        PageTexts texts;
        std::vector<TabStop> stops;
        // Left edges are multiples of 20 up to 400 and tops multiples of 9 up to 360, with texts
        // 10 high. So many of them are in line, and texts can overlap or cover each other
        // completely.
        const auto place = [&](Fixed height) {
            const Fixed left = upTo(20) * 20 * fixedOne, top = upTo(40) * 9 * fixedOne;
            return FixedRect{left, top, left + (1 + upTo(10)) * 10 * fixedOne, top - height};
        };
        // The number of texts is drawn once, at the start of the loop, and can be 0. So there are
        // pages with nothing but the link.
        for (Fixed i = upTo(25); i > 0; --i) {
            texts.places.push_back(place(10 * fixedOne));
            texts.drawn.push_back(static_cast<std::uint32_t>(texts.drawn.size() + 1));
            // A short answer, a question and a piece of a sentence, as the order may depend on
            // what the words look like.
            texts.words.emplace_back(
                std::array{"yes", "which one?", "and all that is known"}[upTo(2)]);
        }
        // It has a place and the drawing number 0, but no words. It is added behind all texts, so
        // that the indexes of the words still fit their places. tell() would look for words at its
        // index, which is why this test calls readPage itself.
        texts.places.push_back(place(10 * fixedOne)); // a link
        texts.drawn.push_back(0);
        // The kinds are the values 0 to 2, and the heights go from 8 to 38, so a field can reach
        // over several lines of text. In braces the parts are evaluated from left to right, which
        // keeps the order of the random numbers fixed.
        for (Fixed i = upTo(25); i > 0; --i)
            stops.push_back({stops.size(), static_cast<TabStop::Kind>(upTo(2)),
                place((8 + upTo(30)) * fixedOne)});
        // Up to five, with heights from 0 to 200. They are placed without regard to the texts, so
        // they can cut through them, lie in each other or be flat.
        for (Fixed i = upTo(5); i > 0; --i)
            texts.frames.push_back(place(upTo(200) * fixedOne));
        // Kept from before the call, since readPage works on the list itself.
        const std::size_t stopCount = stops.size();
        const auto [lines, found] = readPage(texts, stops);
        // There must be one place for each line, as tell() walks both lists with one index.
        EXPECT_EQ(found.size(), lines.size()) << page;
        // If one stop were lost and another doubled, the length of the list would stay right. The
        // number of different numbers would not, so both are compared.
        std::set<std::size_t> numbers;
        for (const TabStop& stop : stops)
            numbers.insert(stop.number);
        EXPECT_EQ(stops.size(), stopCount) << page;
        EXPECT_EQ(numbers.size(), stopCount) << page;
        // A set, because a text may be in several lines, as the heads are that are told again for
        // a later row. So this finds a text that was left out, but does not count how often each
        // is told.
        std::set<std::size_t> told;
        for (const PageLine& line : lines)
            told.insert(line.texts.begin(), line.texts.end());
        // Compared with the places and not with the words, as there is one place more: the link
        // has to be in a line too.
        EXPECT_EQ(told.size(), texts.places.size()) << page;
    }
}

}
}
