#include "forms/document/formdata/tab_text_reader.h"

#include <algorithm>
#include <optional>

namespace {

bool skip(std::string_view& text, std::string_view start)
{
    if (!text.starts_with(start))
        return false;
    text.remove_prefix(start.size());
    return true;
}

bool skipLineEnd(std::string_view& text)
{
    return skip(text, "\r\n") || skip(text, "\n\r") || skip(text, "\r") || skip(text, "\n");
}

constexpr std::string_view cellEnds = "\t\r\n";

bool startsWithCellEnd(std::string_view text)
{
    return !text.empty() && cellEnds.find(text.front()) != cellEnds.npos;
}

// Whether nothing is to be guessed: each quote that opens a cell closes it, too, and every cell has
// them, or else all rows then have as many cells, and none of the quotes may be a ditto mark.
bool areQuotesSure(std::string_view text)
{
    bool areEverywhere = true, isTable = true;
    for (std::size_t columns = 0; !text.empty(); skipLineEnd(text)) {
        std::size_t column = 0;
        do {
            ++column;
            if (!skip(text, "\"")) {
                areEverywhere = false;
                text.remove_prefix(std::min(text.size(), text.find_first_of(cellEnds)));
                continue;
            }
            isTable = isTable && !startsWithCellEnd(text);
            do {
                const std::size_t end = text.find('"');
                if (end == text.npos)
                    return false;
                text.remove_prefix(end + 1);
            } while (skip(text, "\""));
            if (!text.empty() && !startsWithCellEnd(text))
                return false;
        } while (skip(text, "\t"));
        columns = columns ? columns : column;
        isTable = isTable && column == columns;
        if (!isTable && !areEverywhere)
            return false;
    }
    return true;
}

// Where a cell stands, and how many the first row has.
struct Place {
    std::size_t column = 0, columns = 0;
    bool areQuotesSure = false;
};

// Whether the lines behind an opening quote are whole rows, and the row with a quoted cell is not:
// then the closing one belongs to a cell in another column.
bool areRows(std::string_view text, std::size_t closing, const Place& place)
{
    constexpr std::string_view lineEnds = "\r\n";
    const auto countCells = [](std::size_t before, std::string_view line) {
        return before + 1 + static_cast<std::size_t>(std::ranges::count(line, '\t'));
    };
    text = text.substr(0, text.find_first_of(lineEnds, closing));
    if (countCells(place.column, text.substr(closing)) == place.columns)
        return false;
    for (std::size_t before = place.column;; before = 0) {
        const std::string_view line = text.substr(0, text.find_first_of(lineEnds));
        if (countCells(before, line) != place.columns)
            return false;
        text.remove_prefix(line.size());
        if (!skipLineEnd(text))
            return true;
    }
}

// Scripts write texts without quotes: a quote that nothing closes is a part of its cell, and so are
// those that would take other rows with them: one that stands there alone, as a ditto mark does, or
// that only a quote inside a later cell, or in another column, closes.
bool isQuoted(std::string_view text, const Place& place)
{
    if (!skip(text, "\""))
        return false;
    if (place.areQuotesSure)
        return true;
    const bool isAlone = startsWithCellEnd(text);
    bool hasTab = false, hasLineEnd = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"' && !text.substr(i + 1).starts_with('"'))
            return i + 1 == text.size() || startsWithCellEnd(text.substr(i + 1))
                ? !(hasLineEnd && areRows(text, i, place))
                : !(isAlone || (hasTab && hasLineEnd));
        i += text[i] == '"';
        hasTab = hasTab || text[i] == '\t';
        hasLineEnd = hasLineEnd || text[i] == '\r' || text[i] == '\n';
        if (isAlone && hasTab && hasLineEnd)
            return false;
    }
    return false;
}

// Up to the tab or line end behind it.
std::string readCell(std::string_view& text, const Place& place)
{
    std::string cell;
    for (bool isOpen = isQuoted(text, place) && skip(text, "\""); isOpen;) {
        if (skip(text, "\"\"")) {
            cell += '"';
        } else if (skip(text, "\"")) {
            isOpen = false;
        } else if (skipLineEnd(text)) {
            cell += '\r';
        } else {
            cell += text.front();
            text.remove_prefix(1);
        }
    }
    const std::string_view rest = text.substr(0, text.find_first_of(cellEnds));
    text.remove_prefix(rest.size());
    return cell.append(rest);
}

// With its quotes, if one closes it that opens it.
std::string_view takeCell(std::string_view& text, char separator)
{
    const std::string ends{separator, '\r', '\n'};
    std::size_t length = std::min(text.size(), text.find_first_of(ends));
    if (text.starts_with('"')) {
        std::size_t quote = text.find('"', 1);
        while (quote != text.npos && text.substr(quote + 1).starts_with('"'))
            quote = text.find('"', quote + 2);
        if (quote != text.npos
            && (quote + 1 == text.size() || ends.find(text[quote + 1]) != ends.npos))
            length = quote + 1;
    }
    const std::string_view cell = text.substr(0, length);
    text.remove_prefix(length);
    return cell;
}

// As a cell between tabs.
std::string withTabs(std::string_view cell)
{
    if (cell.find('\t') == cell.npos || (cell.starts_with('"') && cell.ends_with('"')))
        return std::string{cell};
    std::string quoted = "\"";
    for (const char letter : cell)
        quoted.append(letter == '"' ? 2 : 1, letter);
    return quoted += '"';
}

// Nothing for a text that is no table with this separator. Some programs leave out the empty cells
// at the end of a row.
std::optional<std::string> separateByTabs(std::string_view text, char separator)
{
    std::string table;
    std::size_t columns = 0, names = 0;
    bool haveShortRows = false, haveCells = separator == ';'; // which no sentence has inside words
    while (!text.empty()) {
        std::size_t column = 0;
        bool isBlank = false;
        do {
            const std::string_view cell = takeCell(text, separator);
            if (columns == 0 && (cell.starts_with(' ') || cell.find('\t') != cell.npos))
                return std::nullopt;
            names += columns == 0 && !cell.empty();
            isBlank = column == 0 && cell.empty();
            table.append(column++ ? "\t" : "").append(withTabs(cell));
        } while (skip(text, {&separator, 1}));
        haveCells = haveCells || (columns && column > 1);
        columns = columns ? columns : column;
        if (columns == 1 || column > columns)
            return std::nullopt;
        const std::string_view rest = text;
        if (skipLineEnd(text) && column < columns && !isBlank) {
            haveShortRows = true;
            table.append(columns - column, '\t');
        }
        table.append(rest.substr(0, rest.size() - text.size()));
    }
    return haveShortRows && (names < 2 || !haveCells) ? std::nullopt : std::optional{table};
}

}

std::string PutTabsBetweenCells(std::string text)
{
    std::string separators = ";,";
    // Spreadsheet programs are told so what stands between the cells, and tell others.
    constexpr std::string_view declaration = "sep=";
    std::string_view rest = text;
    if (skip(rest, declaration) && !rest.empty()) {
        const char separator = rest.front();
        rest.remove_prefix(1);
        if (skipLineEnd(rest)) {
            separators = separator;
            text.erase(0, text.size() - rest.size());
        }
    }
    for (const char separator : separators)
        if (std::optional<std::string> table = separateByTabs(text, separator))
            return *std::move(table);
    return text;
}

bool ParseTabText(
    std::string_view text, const std::function<void(std::string_view cell, bool startsRow)>& take)
{
    Place place{.areQuotesSure = areQuotesSure(text)};
    for (std::size_t cells = 0; !text.empty(); skipLineEnd(text)) {
        place.column = 0;
        for (bool startsRow = true; startsRow || skip(text, "\t"); startsRow = false) {
            if (++cells > maxTabTextCells)
                return false;
            take(readCell(text, place), startsRow);
            ++place.column;
        }
        if (place.columns == 0)
            place.columns = place.column;
    }
    return true;
}
