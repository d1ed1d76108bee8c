#include "forms/actions/form_actions.h"

#include "forms/actions/form_data_files.h"
#include "forms/actions/reset_action.h"
#include "forms/actions/submit_request.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

// Form data neither leaves nor enters a document yet.

void RegisterSubmitCommand() { }
void UnregisterSubmitCommand() { }
bool RegisterDataFormatHandlers()
{
    RegisterResetFormAction();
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

// Scripts that ask for it fail.

std::int32_t RequiredFieldErrorCode()
{
    return 0;
}
void SubmitFormData(SubmitRequest&)
{
    raiseHostError(errNotSupported);
}
CAS::Path OpenFormDataDialog(ViewDoc, std::uint32_t&)
{
    raiseHostError(errNotSupported);
}
CAS::Path SaveFormDataDialog(ViewDoc, std::uint32_t&)
{
    raiseHostError(errNotSupported);
}
CAS::Path ChooseAnyFile(ViewDoc)
{
    raiseHostError(errNotSupported);
}
CAS::Path MakeTempDataFilePath(DataFormat)
{
    raiseHostError(errNotSupported);
}
CosDoc BuildFDF(ViewDoc, PDDoc, CosObj, const FDFOptions&, CosDoc)
{
    raiseHostError(errNotSupported);
}
CosObj MakeAllFieldsKeyList(CosDoc)
{
    raiseHostError(errNotSupported);
}
CAS::File SaveFDFToFile(CosDoc, const CAS::Path&)
{
    raiseHostError(errNotSupported);
}
void ExportFieldsAsTabText(ViewDoc, PDDoc, CAS::File&, CosObj, bool)
{
    raiseHostError(errNotSupported);
}
void ImportFDFFile(ViewDoc, PDDoc, CAS::Path)
{
    raiseHostError(errNotSupported);
}
void ImportXFDFFile(ViewDoc, PDDoc, CAS::Path)
{
    raiseHostError(errNotSupported);
}
void ImportXMLDataFile(ViewDoc, PDDoc, CAS::Path)
{
    raiseHostError(errNotSupported);
}
std::optional<TabTextRows> ReadTabTextFile(const CAS::Path&)
{
    raiseHostError(errNotSupported);
}
std::size_t ImportTabTextRow(PDDoc, const TabTextRows&, std::size_t)
{
    raiseHostError(errNotSupported);
}
