#include "forms/ui/dialogs/dialogs.h"

// No dialog exists yet: each is cancelled as soon as it is asked for.

bool RunCompileDataDialog(ViewDoc, CompileDataChoice&)
{
    return false;
}
void AddReturnedFormsToDataSet(PDDoc, const std::vector<CAS::Path>&, const CAS::Text&) { }
void OnHostNotification1(void*) { }
void OnSpellDomainRequest(void*, void*) { }
void StartCreateFormWizard(void*) { }
