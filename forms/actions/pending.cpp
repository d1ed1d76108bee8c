#include "forms/actions/form_actions.h"

#include "forms/actions/reset_action.h"
#include "forms/actions/submit_request.h"
#include "forms/formdata/data_errors.h"
#include "forms/formdata/files/data_files.h"
#include "forms/formdata/open/data_file_opening.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

// Form data neither leaves nor enters a document yet.

void RegisterSubmitCommand() { }
void UnregisterSubmitCommand() { }
bool RegisterDataFormatHandlers()
{
    RegisterResetFormAction();
    InstallOpenDocHook();
    RegisterFormDataErrors();
    return true;
}
void UnregisterDataFormatHandlers()
{
    DeleteDeferredTempFiles();
}
void WF_FormDidOpen(ViewDoc) { }
void TrackDocumentFileSize(PDDoc, const SaveParams&) { }
void ForgetExpectedFormsOfViewDoc(ViewDoc) { }
void SetClosingDocument(PDDoc) { }

// Documents are opened from files only.
std::string GetDocURL(PDDoc)
{
    return {};
}

// Scripts that ask for it fail.

std::int32_t RequiredFieldErrorCode()
{
    return FormDataErrorCode(FormDataError::requiredField);
}
void SubmitFormData(SubmitRequest&)
{
    raiseHostError(errNotSupported);
}
