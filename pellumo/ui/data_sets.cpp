#include "pellumo/ui/data_sets.h"

#include "pellumo/model/attached_files.h"
#include "pellumo/model/collections.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace pellumo::ui {
namespace {

const WorkflowProcs* workflow = nullptr;

struct Selection {
    PDDoc dataSet = nullptr;
    std::vector<std::string> names;
} selection;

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
    std::vector<std::unique_ptr<PathRecord>> held;
    std::vector<Path> paths;
    for (const model::PortfolioRow& row : model::portfolioRows(dataSet)) {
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
    return document && workflow && workflow->isCollectingDoc(document) ? document : nullptr;
}

void selectResponses(PDDoc dataSet, std::vector<std::string> names)
{
    selection = {dataSet, std::move(names)};
}

std::string cellText(
    PDDoc dataSet, const model::PortfolioRow& row, const model::PortfolioColumn& column)
{
    constexpr std::int32_t whatIsShown = 3;
    std::string value = model::cellText(row, column);
    const bool isPlain = column.subtype != "N"_atom && value.find('\\') == value.npos;
    if (isPlain || value.empty() || !workflow || !workflow->isCollectingDoc(dataSet))
        return value;
    const std::unique_ptr<HostCabRecord, decltype(&text::destroyCab)> answer{
        text::newCab(), text::destroyCab};
    const auto put = [&](const char* key, std::string_view entry) {
        text::putCabText(answer.get(), key,
            text::newTextFromStringN(entry.data(), static_cast<std::int32_t>(entry.size()), 2));
    };
    put("column", atomName(column.key));
    put("value", value);
    return workflow->query(dataSet, whatIsShown, answer.get())
        ? utf8Of(text::getCabText(answer.get(), "return"))
        : value;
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
    const std::unique_ptr<HostCabRecord, decltype(&text::destroyCab)> answer{
        text::newCab(), text::destroyCab};
    return !workflow->query(document, mayPrint, answer.get())
        || text::getCabBool(answer.get(), "return", true);
}

}
