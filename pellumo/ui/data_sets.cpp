/*
 * Joins the interface to the procs that a plug-in supplies for documents in which responses are
 * collected. Commands go to the data set in front, some with the paths of the chosen rows, and
 * questions go through ask, which carries the details out and the answer back in one cab. Without
 * procs the commands do nothing and the questions stay unanswered, for which each caller has its
 * own default. The rest keeps the row numbers of each table and the texts shown in its cells,
 * which sorting uses as well.
 */
#include "pellumo/ui/data_sets.h"

#include "pellumo/api/notifications.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/collections.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <string_view>
#include <utility>

namespace pellumo::ui {
namespace {

const WorkflowProcs* workflow = nullptr;

struct Selection {
    PDDoc dataSet = nullptr;
    std::vector<std::string> names;
} selection;

std::map<PDDoc, std::vector<std::string>> rowNumbers; // their names, in the order of their numbers

void forgetClosedTables()
{
    // The initializer of a static runs once, so however often rows are numbered there is one
    // registration. The plus sign turns the lambda into the plain function pointer that the cast
    // needs.
    [[maybe_unused]] static const bool isListening = [] {
        const auto forget
            = +[](ViewDoc document, void*) { rowNumbers.erase(view::getPDFDocument(document)); };
        interfaceNotifications().add(InterfaceNotification::willCloseViewDoc, nullptr,
            reinterpret_cast<TableRoutine>(forget), nullptr);
        return true;
    }();
}

using Cab = std::unique_ptr<HostCabRecord, decltype(&text::destroyCab)>;

// What the plug-in answers, or null.
Cab ask(PDDoc document, std::int32_t question,
    std::initializer_list<std::pair<const char*, std::string_view>> details = {})
{
    Cab answer{text::newCab(), text::destroyCab};
    for (const auto& [key, detail] : details)
        text::putCabText(answer.get(), key,
            text::newTextFromStringN(detail.data(), static_cast<std::int32_t>(detail.size()), 2));
    // Dropping the cab lets callers tell a question without an answer from one answered with no.
    if (!workflow || !workflow->query(document, question, answer.get()))
        answer.reset();
    return answer;
}

using Routine = void (*)(PDDoc, FileSystem, const Path*, std::int32_t);

void withChosenResponses(Routine routine)
{
    const PDDoc dataSet = dataSetInFront();
    if (!dataSet)
        return;
    FileSystem fileSystem = nullptr;
    Path folder = nullptr;
    model::getPortfolioRootFolder(dataSet, &fileSystem, &folder);
    const std::unique_ptr<PathRecord> root{folder};
    // Owns the paths, while the vector below lines up the bare pointers for the routine. Both last
    // until it has returned, and then the paths are freed.
    std::vector<std::unique_ptr<PathRecord>> held;
    std::vector<Path> paths;
    for (const model::PortfolioRow& row : model::portfolioRows(dataSet)) {
        // A selection made in another data set does not count here, and with no names selected
        // every row is chosen.
        const bool isChosen = selection.dataSet != dataSet || selection.names.empty()
            || std::ranges::find(selection.names, row.name) != selection.names.end();
        if (!isChosen)
            continue;
        const std::unique_ptr<HostTextRecord, decltype(&text::destroyText)> name{
            text::newTextFromStringN(
                row.name.data(), static_cast<std::int32_t>(row.name.size()), 2),
            text::destroyText};
        if (const Path path = support::makePathFromText(fileSystem, name.get(), folder)) {
            held.emplace_back(path);
            paths.push_back(path);
        }
    }
    if (paths.empty())
        showNote("There are no responses in this file yet.");
    else
        routine(dataSet, fileSystem, paths.data(), static_cast<std::int32_t>(paths.size()));
}

}

void setWorkflowProcs(const WorkflowProcs* procs)
{
    workflow = procs;
}

PDDoc dataSetInFront()
{
    const ViewDoc view = view::getActiveViewDoc();
    const PDDoc document = view ? view::getPDFDocument(view) : nullptr;
    // A result other than null also means that workflow is set, which is why the commands below
    // call through it without a test.
    return document && workflow && workflow->isCollectingDoc(document) ? document : nullptr;
}

void selectResponses(PDDoc dataSet, std::vector<std::string> names)
{
    selection = {dataSet, std::move(names)};
}

// Rows keep their numbers while the table changes: with a, b and c numbered, losing b and gaining
// d gives a, b without a file, c and d. Only numberRowsAnew closes the gaps.
std::vector<model::PortfolioRow> numberedRows(PDDoc table)
{
    if (!rowNumbers.contains(table))
        numberRowsAnew(table);
    std::vector<std::string>& names = rowNumbers[table];
    const std::vector<model::PortfolioRow> present = model::portfolioRows(table);
    std::map<std::string, PDFileSpec> files;
    for (const model::PortfolioRow& row : present)
        files.emplace(row.name, row.file);
    std::vector<model::PortfolioRow> rows;
    for (const std::string& name : names) {
        // Taking each known name out of the map leaves just the new rows in it for the loop below.
        const auto known = files.extract(name);
        rows.push_back({name, known ? known.mapped() : nullptr});
    }
    for (const model::PortfolioRow& row : present)
        if (files.contains(row.name)) {
            names.push_back(row.name);
            rows.push_back(row);
        }
    return rows;
}

// Drops the names of rows that have gone and follows the present order of the portfolio.
void numberRowsAnew(PDDoc table)
{
    forgetClosedTables();
    std::vector<std::string>& names = rowNumbers[table];
    names.clear();
    for (model::PortfolioRow& row : model::portfolioRows(table))
        names.push_back(std::move(row.name));
}

ShownCells::ShownCells(PDDoc table)
    : dataSet_{workflow && workflow->isCollectingDoc(table) ? table : nullptr}
{
}

std::string ShownCells::text(const model::PortfolioRow& row, const model::PortfolioColumn& column)
{
    constexpr std::int32_t whatIsShown = 3;
    std::string value = model::cellText(row, column);
    if (!dataSet_ || column.subtype == "D"_atom || value.empty() || asTheyAre_.contains(column.key))
        return value;
    // A text among numbers is what somebody has written, also where it looks like one of them.
    if (double number = 0; column.subtype == "N"_atom
        && !model::getCollectionItemNumber(row.file, column.key, &number))
        return value;
    // Kept by column and value, not by row, so a value that stands in many rows is asked about
    // once. It starts out as its own shown text, which remains if no answer comes.
    const auto [shown, isNew] = known_.try_emplace({column.key, value}, value);
    if (!isNew)
        return shown->second;
    if (const Cab answer
        = ask(dataSet_, whatIsShown, {{"column", atomName(column.key)}, {"value", value}}))
        shown->second = utf8Of(text::getCabText(answer.get(), "return"));
    else
        asTheyAre_.insert(column.key);
    return shown->second;
}

void sortResponses(PDDoc dataSet, const model::PortfolioColumn& column)
{
    ShownCells cells{dataSet};
    // But amounts by their value
    const auto shown = [&](const model::PortfolioRow& row) -> std::variant<std::string, double> {
        const std::string value = model::cellText(row, column), text = cells.text(row, column);
        const std::optional<double> amount = readNumericText(value);
        // Takes the number only where the shown text is a different way of writing that same
        // amount. Compared as texts, "1,200" would come before "9".
        if (amount && text != value && saysAmount(text) && !showsOtherNumber(value, text))
            return *amount;
        return text;
    };
    if (column.subtype == "S"_atom)
        model::sortPortfolio(dataSet, column.key, shown);
    else
        model::sortPortfolio(dataSet, column.key);
    // Sorting has changed the order of the rows, and the old numbers would still follow the former
    // one.
    numberRowsAnew(dataSet);
}

bool takeOverNewerFile(PDDoc dataSet, const std::filesystem::path& copy)
{
    constexpr std::int32_t isCopyUpToDate = 4;
    const Cab answer = ask(dataSet, isCopyUpToDate, {{"file", copy.native()}});
    // Without an answer, or with one that lacks "return", the newer file is not taken over.
    return answer && text::getCabBool(answer.get(), "return", false);
}

bool wouldLoseAnswers(PDDoc document, const std::filesystem::path& file)
{
    constexpr std::int32_t mayReplaceFile = 5;
    // Where no file stands there is nothing to lose, and the plug-in is not asked.
    if (std::error_code error; !std::filesystem::exists(file, error))
        return false;
    const Cab answer = ask(document, mayReplaceFile, {{"file", file.native()}});
    // The plug-in says whether the file may be replaced, hence the negation. Only a clear no gives
    // true; no answer at all, or one without "return", gives false.
    return answer && !text::getCabBool(answer.get(), "return", true);
}

void addReturnedForms()
{
    if (const PDDoc dataSet = dataSetInFront())
        workflow->addReturnedForms(dataSet);
}

void updateResponses()
{
    if (const PDDoc dataSet = dataSetInFront())
        workflow->connectWorkflow(dataSet);
}

void exportResponses()
{
    // Tested here already, because the routine is read from workflow before withChosenResponses
    // looks for a data set.
    if (workflow)
        withChosenResponses(workflow->exportResponses);
}

void archiveResponses()
{
    if (workflow)
        withChosenResponses(workflow->archiveResponses);
}

void showInTracker()
{
    if (const PDDoc dataSet = dataSetInFront())
        workflow->showInTracker(dataSet);
}

bool wantsToPrint(PDDoc document)
{
    constexpr std::int32_t mayPrint = 2;
    if (!workflow || !workflow->isCollectingDoc(document))
        return true;
    const Cab answer = ask(document, mayPrint);
    // Printing goes ahead unless the plug-in says no: a missing answer and one without "return"
    // both count as yes.
    return !answer || text::getCabBool(answer.get(), "return", true);
}

}
