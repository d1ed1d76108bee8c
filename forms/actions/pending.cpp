#include "forms/actions/form_actions.h"

// Form data neither leaves nor enters a document yet.

void RegisterSubmitCommand() { }
void UnregisterSubmitCommand() { }
bool RegisterDataFormatHandlers()
{
    return true;
}
void UnregisterDataFormatHandlers() { }
void WF_FormDidOpen(ViewDoc) { }
void TrackDocumentFileSize(PDDoc, const SaveParams&) { }
void ForgetExpectedFormsOfViewDoc(ViewDoc) { }
void SetClosingDocument(PDDoc) { }
void ImportFormDataCommand(void*) { }
bool ImportFormDataEnabled(void*)
{
    return false;
}
bool ImportFormDataVisible(void*)
{
    return false;
}
void ExportFormDataCommand(void*) { }
bool ExportFormDataEnabled(void*)
{
    return false;
}

// Documents are opened from files only.
std::string GetDocURL(PDDoc)
{
    return {};
}
