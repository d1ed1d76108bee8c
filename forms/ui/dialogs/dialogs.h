#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"

#include "pellumo/api/types.h"

#include <optional>
#include <vector>

class FormString;

// Dialogs of the forms layer

void CreateFormsPrefsPanel();
void DestroyFormsPrefsPanel();
// Each change is in the document at once. True when the person left with OK.
bool RunPageTemplatesDialog(ViewDoc view);

// Lets the person reorder the full names of calculated fields. False when he cancelled.
bool RunCalcOrderDialog(std::vector<FormString>& names);

// Asks which field an action shows or hides. False when the person cancelled.
bool RunShowHideDialog(PageView pageView, const FormString& field, FormString& chosenField,
    bool hide, bool& chosenHide);

// Asks which returned forms go into which data set. False when the person cancelled.
struct CompileDataChoice {
    CAS::Path dataSet;
    PDDoc openDataSet = nullptr; // set when the data set is open already
    CAS::Text name;
    std::vector<CAS::Path> forms;
};
bool RunCompileDataDialog(ViewDoc view, CompileDataChoice& choice);

// Asks which row of a table goes into the form; the first one names the fields. Nothing when the
// person chose none.
std::optional<std::size_t> RunImportTextDialog(const std::vector<std::vector<FormString>>& rows);
