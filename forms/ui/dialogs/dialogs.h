#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"

#include "pellumo/api/types.h"

#include <vector>

class FormString;

// Dialogs of the forms layer

void CreateFormsPrefsPanel();
void DestroyFormsPrefsPanel();
void RunPageTemplatesDialog(ViewDoc view);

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
void AddReturnedFormsToDataSet(
    PDDoc dataSet, const std::vector<CAS::Path>& forms, const CAS::Text& name);

// Spell checking of field texts: handlers of the host's notifications
void OnHostNotification1(void* clientData);
void OnSpellDomainRequest(void* data, void* clientData);

// Menu items
void StartCreateFormWizard(void* clientData);
void PlaceMultipleFieldsCommand(void* clientData);
bool PlaceMultipleFieldsEnabled(void* clientData);
void ExportDataSetsToSpreadsheet(void* clientData);
