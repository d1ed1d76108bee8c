#pragma once

#include "pellumo/api/workflow_procs.h"
#include "pellumo/model/collections.h"

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What the window of a data set offers, with the help of the plug-in that knows of workflows.

namespace pellumo::ui {

void setWorkflowProcs(const WorkflowProcs* procs);

// The document in front, when it gathers responses; else null.
PDDoc dataSetInFront();

// By their names among the embedded files. What is done with responses is done with those that are
// selected, or else with all.
void selectResponses(PDDoc dataSet, std::vector<std::string> names);

// A row has the number by which the person knows it: the one that it had when he has last read or
// sorted the table. Another program may have sorted it since, or taken rows out, whose places stay
// empty here; new ones stand at the end. The first call numbers them.
std::vector<model::PortfolioRow> numberedRows(PDDoc table); // those that are gone have no file
void numberRowsAnew(PDDoc table);

// A table as people see it: numbers and the items of lists as the fields of the data set's form
// show them. It is of use only as long as nothing changes there.
class ShownCells {
public:
    explicit ShownCells(PDDoc table);

    std::string text(const model::PortfolioRow& row, const model::PortfolioColumn& column);

private:
    const PDDoc dataSet_; // null for any other portfolio
    std::set<Atom> asTheyAre_; // columns
    std::map<std::pair<Atom, std::string>, std::string> known_; // by column and value
};
// By what people see in that column.
void sortResponses(PDDoc dataSet, const model::PortfolioColumn& column);

// Somebody else has saved into the data set's file, and this copy is about to take its place. True
// when it has got what is there; raises an error that tells what can't be brought together.
bool takeOverNewerFile(PDDoc dataSet, const std::filesystem::path& copy);
// Whether a response file or an archive is there, and its answers would be lost with it. The
// document, which may be null, is to take its place.
bool wouldLoseAnswers(PDDoc document, const std::filesystem::path& file);

// On the data set in front
void addReturnedForms();
void updateResponses();
void exportResponses();
void archiveResponses();
void showInTracker();

// Asks before a data set is printed: people may have expected to print something else. Anything
// else may be printed.
bool wantsToPrint(PDDoc document);

}
