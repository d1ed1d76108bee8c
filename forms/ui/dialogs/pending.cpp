#include "forms/ui/dialogs/dialogs.h"

// No dialog exists yet: each is cancelled as soon as it is asked for.

void CreateFormsPrefsPanel() { }
void DestroyFormsPrefsPanel() { }
void RunPageTemplatesDialog(ViewDoc) { }
bool RunShowHideDialog(PageView, const FormString&, FormString&, bool, bool&)
{
    return false;
}
bool RunCompileDataDialog(ViewDoc, CompileDataChoice&)
{
    return false;
}
void AddReturnedFormsToDataSet(PDDoc, const std::vector<CAS::Path>&, const CAS::Text&) { }
void OnHostNotification1(void*) { }
void OnSpellDomainRequest(void*, void*) { }
void StartCreateFormWizard(void*) { }
void PlaceMultipleFieldsCommand(void*) { }
bool PlaceMultipleFieldsEnabled(void*)
{
    return false;
}
void ExportDataSetsToSpreadsheet(void*) { }
