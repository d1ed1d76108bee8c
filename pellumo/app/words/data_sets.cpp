/*
 * Carries out the words that work on the table of responses in the document in front: they print
 * or select rows, edit a cell, sort by a column or open a response. Rows are named by number,
 * which rowsOf and requireRow resolve, and columns by heading, field name or place, which
 * requireOneColumn resolves; what can't be found ends in a Refusal. Of these words only "rows"
 * without arguments numbers the rows anew, and the others rest on the numbers that stand. Rows and
 * columns are looked up before anything is changed.
 */
#include "pellumo/ui/data_sets.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/collections.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <optional>
#include <ostream>

namespace pellumo {
namespace {

std::vector<model::PortfolioRow> rowsOf(FormUser& user)
{
    // Comes before the document is asked for, so that the two refusals stay apart: nothing open,
    // or a document without columns to show.
    user.requireOpen();
    const PDDoc document = view::getPDFDocument(user.document());
    if (model::shownColumns(document).empty())
        throw Refusal{"the document shows no table"};
    return ui::numberedRows(document);
}

// The row returned is a reference into rows, so the caller has to keep that vector for as long as
// it uses the row.
const model::PortfolioRow& requireRow(
    const std::vector<model::PortfolioRow>& rows, const std::string& number)
{
    std::size_t index = 0;
    const char* const end = number.data() + number.size();
    // Everything up to the end has to be digits, so "3x" and "-1" are refused. An empty text or a
    // number too large leaves index at 0, which is refused as well.
    if (std::from_chars(number.data(), end, index).ptr != end || index < 1 || index > rows.size())
        throw Refusal{"there is no row " + inQuotes(number)};
    // A row that is gone keeps its number and has no file, so the numbers behind it don't move up
    // and name other rows.
    if (!rows[index - 1].file)
        throw Refusal{"row " + inQuotes(number)
            + " was taken out of the table: write \"rows\" for the rows that it has now"};
    return rows[index - 1];
}

void showRows(FormUser& user, Arguments arguments)
{
    const PDDoc document = view::getPDFDocument(user.document());
    // Before rowsOf, which reads the numbers. With arguments they are left alone, since those were
    // written after an earlier listing.
    if (arguments.empty())
        ui::numberRowsAnew(document);
    const std::vector<model::PortfolioRow> rows = rowsOf(user);
    if (!arguments.empty()) {
        std::vector<std::string> names;
        // All numbers are checked before the selection is made: one wrong number refuses the whole
        // word and selects nothing.
        for (const std::string& number : arguments)
            names.push_back(requireRow(rows, number).name);
        return ui::selectResponses(document, std::move(names));
    }
    const std::vector<model::PortfolioColumn> columns = model::shownColumns(document);
    ui::ShownCells cells{document};
    user.output() << "Row";
    for (const model::PortfolioColumn& column : columns)
        user.output() << '\t' << onOneLine(column.label);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        // Counted from 1, as requireRow takes it. Rows without a file are printed too, so that the
        // numbers agree with the places in rows.
        user.output() << '\n' << i + 1;
        for (const model::PortfolioColumn& column : columns)
            user.output() << '\t' << onOneLine(cells.text(rows[i], column));
    }
    user.output() << '\n';
}

// "#3" is the third behind the numbers of the rows.
std::optional<std::size_t> readPlace(const std::string& name)
{
    std::size_t place = 0;
    const char* const end = name.data() + name.size();
    // Gives the place from 0, so "#3" becomes 2. A lone "#" and "#0" leave place at 0 and, like
    // "#3a", give nothing.
    return name.starts_with('#') && std::from_chars(name.data() + 1, end, place).ptr == end
            && place > 0
        ? std::optional{place - 1}
        : std::nullopt;
}

// By its heading, or where several have that one by the field's whole name, or by its place. One
// for fields goes before the table's own.
model::PortfolioColumn requireColumn(FormUser& user, const std::string& name)
{
    const auto columns = model::shownColumns(view::getPDFDocument(user.document()));
    auto column = std::ranges::find(
        columns, name, [](const auto& each) { return std::string{atomName(each.key)}; });
    if (column == columns.end()) {
        const auto isCalledSo = [&](const model::PortfolioColumn& each) {
            return each.isEditable && each.label == name;
        };
        column = std::ranges::find_if(columns, isCalledSo);
        // Looks on behind the first match only, which is enough to tell whether the heading names
        // a single field.
        if (column != columns.end() && std::any_of(column + 1, columns.end(), isCalledSo))
            throw Refusal{"several columns are called " + inQuotes(name)
                + ": give the whole name of the field, as " + inQuotes(atomName(column->key))};
    }
    // No field has this heading once the search gets here, so what is found is one of the table's
    // own columns.
    if (column == columns.end())
        column = std::ranges::find(columns, name, &model::PortfolioColumn::label);
    // Last of all, so that a column whose heading is itself "#2" is found by that heading first.
    if (const auto place = readPlace(name);
        column == columns.end() && place && *place < columns.size())
        column = columns.begin() + static_cast<std::ptrdiff_t>(*place);
    if (column == columns.end())
        throw Refusal{"there is no column " + inQuotes(name)};
    return *column;
}

// Who names the field's may mean the table's own.
model::PortfolioColumn requireOneColumn(FormUser& user, const std::string& name)
{
    const model::PortfolioColumn field = requireColumn(user, name);
    const auto columns = model::shownColumns(view::getPDFDocument(user.document()));
    const auto own = std::ranges::find_if(
        columns, [&](const auto& each) { return !each.isEditable && each.label == name; });
    if (!field.isEditable || own == columns.end())
        return field;
    // Counts from 1 among the shown columns, which readPlace undoes: the column at index 1 is
    // offered as "#2", and that leads back to index 1.
    const auto placeOf = [&](Atom key) {
        const auto column = std::ranges::find(columns, key, &model::PortfolioColumn::key);
        return inQuotes("#" + std::to_string(column - columns.begin() + 1));
    };
    throw Refusal{"a field is called " + inQuotes(name) + ", as a column of the table's own: write "
        + placeOf(field.key) + " for the field, or " + placeOf(own->key) + " for that column"};
}

void editCell(FormUser& user, Arguments arguments)
{
    const std::vector<model::PortfolioRow> rows = rowsOf(user);
    const model::PortfolioRow& row = requireRow(rows, arguments[0]);
    const model::PortfolioColumn column = requireOneColumn(user, arguments[1]);
    // The function holds references to the locals here, row among them, which itself points into
    // rows. They have to live until it has run.
    actOnScreen([&] {
        model::keepRowsInPlace(view::getPDFDocument(user.document()));
        if (!model::editCell(row, column, arguments[2]))
            throw Refusal{inQuotes(arguments[1]) + " does not take " + inQuotes(arguments[2])};
    });
}

void sortRows(FormUser& user, Arguments arguments)
{
    const model::PortfolioColumn column = requireOneColumn(user, arguments[0]);
    actOnScreen([&] { ui::sortResponses(view::getPDFDocument(user.document()), column); });
}

void openRow(FormUser& user, Arguments arguments)
{
    const std::vector<model::PortfolioRow> rows = rowsOf(user);
    const std::string& name = requireRow(rows, arguments[0]).name;
    FileSystem fileSystem = nullptr;
    Path folder = nullptr;
    model::getPortfolioRootFolder(view::getPDFDocument(user.document()), &fileSystem, &folder);
    // Takes over the folder that the call above handed out. The plain pointer is still used below,
    // while root keeps it alive.
    const std::unique_ptr<PathRecord> root{folder};
    const std::unique_ptr<HostTextRecord, decltype(&text::destroyText)> key{
        text::newTextFromStringN(name.data(), static_cast<std::int32_t>(name.size()), 2),
        text::destroyText};
    const std::unique_ptr<PathRecord> path{
        support::makePathFromText(fileSystem, key.get(), folder)};
    actOnScreen([&] { view::openFile(path.get(), fileSystem); });
}

// The functions for "cell", "sort" and "open" read their arguments by place without counting them,
// so at least as many have to be given as the second text names.
constexpr Word dataSetTable[] = {
    {"rows", "[ROW...]", "prints the table in front, or selects rows of it", showRows},
    {"cell", "ROW COLUMN VALUE", "edits one cell", editCell},
    {"sort", "COLUMN", "puts the rows into the order of a column", sortRows},
    {"open", "ROW", "opens a response for the words that follow", openRow},
};

}

const WordSubject dataSetWords{"Responses", dataSetTable};

}
