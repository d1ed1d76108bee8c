#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"

#include "pellumo/api/types.h"

#include <vector>

// Dialogs of the forms layer

void CreateFormsPrefsPanel();
void DestroyFormsPrefsPanel();

// Asks which returned forms go into which data set. False when the person cancelled.
struct CompileDataChoice {
    CAS::Path dataSet;
    PDDoc openDataSet = nullptr; // set when the data set is open already
    CAS::Text name;
    std::vector<CAS::Path> forms;
};
bool RunCompileDataDialog(ViewDoc view, CompileDataChoice& choice);
