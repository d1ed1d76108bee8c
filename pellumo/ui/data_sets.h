#pragma once

#include "pellumo/api/workflow_procs.h"
#include "pellumo/model/collections.h"

#include <string>
#include <vector>

// What the window of a data set offers, with the help of the plug-in that knows of workflows.

namespace pellumo::ui {

void setWorkflowProcs(const WorkflowProcs* procs);

// The document in front, when it gathers responses; else null.
PDDoc dataSetInFront();

// By their names among the embedded files. What is done with responses is done with those that are
// selected, or else with all.
void selectResponses(PDDoc dataSet, std::vector<std::string> names);

// As people see it: numbers as the fields of the data set's form show them.
std::string cellText(
    PDDoc dataSet, const model::PortfolioRow& row, const model::PortfolioColumn& column);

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
