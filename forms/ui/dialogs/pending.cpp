#include "forms/ui/dialogs/dialogs.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

// No dialog exists yet: each is cancelled as soon as it is asked for.

bool RunCompileDataDialog(ViewDoc, CompileDataChoice&)
{
    return false;
}
void AddReturnedFormsToDataSet(PDDoc, const std::vector<CAS::Path>&, const CAS::Text&) { }
void OnHostNotification1(void*) { }
void OnSpellDomainRequest(void*, void*) { }
void StartCreateFormWizard(void*) { }
void ExportDataSetsToSpreadsheet(void*) { }

// Scripts that ask for these fail.

void ExportFormDataFiles(CAS::File&, const CAS::Path&, const std::vector<CAS::Path>&, bool)
{
    raiseHostError(errNotSupported);
}
