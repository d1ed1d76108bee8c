/*
 * Turns a tab-separated text into answers, one ExportRow for each line after the first, whose
 * cells are the names of the fields. The text is tested as a whole before `columns` is touched, so
 * a refused file leaves the caller's columns as they were. Cells are then matched to names by
 * their place in the line.
 */
#include "forms/document/formdata/spreadsheet/text_answers.h"

#include "forms/document/formdata/tab_text.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

#include <algorithm>

namespace {

using Cells = std::vector<FormString>;

// Spreadsheet programs end the shorter lines with tabs.
void dropEmptyEnd(Cells& cells)
{
    while (!cells.empty() && cells.back().isEmpty())
        cells.pop_back();
}

// A letter or a list, say, has no such lines.
bool areAnswers(const TabTextRows& rows, const Cells& names)
{
    const auto hasTooMany = [&](Cells cells) {
        dropEmptyEnd(cells);
        return cells.size() > names.size();
    };
    std::set<std::u16string> known;
    // Names have to differ, as each is the key of a cell. Only the first may be empty.
    for (const FormString& name : names)
        if (!known.insert(name.units()).second || (name.isEmpty() && &name != &names.front()))
            return false;
    constexpr std::u16string_view endsOfGreeting = u",.!;";
    // A single name is the weakest sign, so it has to be one word above exactly one line: "City"
    // passes, "Hello," doesn't.
    const bool isLoneName = names.size() == 1 && rows.size() == 2 && !names.front().isEmpty()
        && names.front().units().find(u' ') == std::u16string::npos
        && endsOfGreeting.find(names.front().units().back()) == std::u16string_view::npos;
    return (names.size() > 1 || isLoneName) && rows.size() > 1
        && std::ranges::none_of(rows, hasTooMany);
}

}

std::vector<ExportRow> ReadTextAnswers(
    const CAS::Path& path, OrderedTextSet& columns, std::size_t otherRows)
{
    const std::optional<TabTextRows> rows = ReadTabTextFile(path);
    Cells names = rows && !rows->empty() ? rows->front() : Cells{};
    dropEmptyEnd(names);
    if (!rows || !areAnswers(*rows, names))
        raiseHostError(errGeneral);
    // The spreadsheet has a cell for each name in each row, also where the text's lines are short.
    constexpr std::size_t mostCells = 20'000'000;
    // Divided rather than multiplied, so that nothing overflows; areAnswers has made sure of at
    // least one name. With 200 columns the limit is 100,000 rows.
    if (rows->size() + otherRows > mostCells / (columns.texts().size() + names.size()))
        raiseHostError(errFileTooLarge);
    for (const FormString& name : names)
        if (!name.isEmpty()) // which stands above the titles of the rows
            columns.add(name.toText());
    std::vector<ExportRow> answers;
    for (std::size_t i = 1; i < rows->size(); ++i) {
        const Cells& cells = (*rows)[i];
        // The first answer counts even if it is blank; later blank lines are dropped.
        if (i > 1 && IsBlankTabTextRow(cells))
            continue;
        ExportRow& answer = answers.emplace_back();
        for (std::size_t column = 0; column < std::min(names.size(), cells.size()); ++column)
            if (!names[column].isEmpty())
                answer[names[column].toText()].setFromUnicode(QuoteValue(cells[column].toText()));
    }
    return answers;
}
