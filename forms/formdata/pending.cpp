#include "forms/formdata/data_commands.h"
#include "forms/formdata/export/fdf_export.h"
#include "forms/formdata/export/html_body.h"
#include "forms/formdata/export/required_fields.h"
#include "forms/formdata/files/data_file_dialogs.h"
#include "forms/formdata/import/fdf_import.h"
#include "forms/formdata/import/pending_imports.h"
#include "forms/formdata/import/template_pages.h"
#include "forms/formdata/import/xml_data_import.h"
#include "forms/formdata/open/data_file_opening.h"
#include "forms/formdata/tab_text.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

// Form data neither leaves nor enters a document yet.

#define NOT_YET                                                                                    \
    {                                                                                              \
        raiseHostError(errNotSupported);                                                           \
    }

void ExportFormDataCommand(void*) { }
bool CanExportFormData(void*)
{
    return false;
}
void ImportFormDataCommand(void*) { }
bool CanImportFormData(void*)
{
    return false;
}
bool IsImportFormDataVisible(void*)
{
    return false;
}
void ForgetPendingImports(PDDoc) { }
void InstallOpenDocHook() { }
void ImportFormDataFile(ViewDoc, PDDoc, const CAS::Path&, std::uint32_t) NOT_YET void ImportFDFFile(
    ViewDoc, PDDoc, const CAS::Path&) NOT_YET void ImportXFDFFile(ViewDoc, PDDoc,
    const CAS::Path&) NOT_YET void ImportXMLDataFile(ViewDoc, PDDoc,
    const CAS::Path&) NOT_YET void ExportFieldsAsTabText(ViewDoc, PDDoc, CAS::File&, CosObj,
    bool) NOT_YET std::optional<TabTextRows> ReadTabTextFile(const CAS::Path&) NOT_YET std::size_t
    ImportTabTextRow(PDDoc, const TabTextRows&, std::size_t) NOT_YET CAS::Path
    OpenFormDataDialog(ViewDoc, std::uint32_t&) NOT_YET CAS::Path
    SaveFormDataDialog(ViewDoc, std::uint32_t&) NOT_YET CAS::Path ChooseAnyFile(ViewDoc)
NOT_YET
OwnedFDF BuildFDF(ViewDoc, PDDoc, CosObj, const FDFOptions&, OwnedFDF)
NOT_YET
CosObj MakeAllFieldsKeyList(CosDoc)
NOT_YET
void CheckRequiredFieldsBeforeSubmit(ViewDoc, PDDoc, bool) NOT_YET std::string
    WriteHTMLFormData(PDDoc, CosObj, HostFile, const HTMLBodyOptions&) NOT_YET
    bool ImportFDFIntoDoc(ViewDoc, PDDoc, const SharedFDF&, const FDFImportOptions&) NOT_YET
    bool ImportReceivedFDF(
        ViewDoc, PDDoc, const SharedFDF&, const FDFImportOptions&) NOT_YET WillImportAnswer
    BroadcastFDFWillImport(bool, PDDoc&, CosDoc)
NOT_YET
bool RequestImportApproval(PDDoc, PendingImport, bool,
    ApprovalRoutine) NOT_YET std::optional<PendingImport> TakePendingImport(PDDoc,
    ApprovalRoutine) NOT_YET void ImportPendingFDF(PDDoc) NOT_YET
    void ImportPendingXFAData(PDDoc) NOT_YET
    bool ImportXMLDataIntoDoc(ViewDoc, PDDoc, const CAS::Path&) NOT_YET
    bool ImportXDPDataIntoDoc(PDDoc, const CAS::Path&) NOT_YET SpawnedPages
    SpawnFDFTemplatePages(PDDoc, CosDoc, bool) NOT_YET ViewDoc ShowSpawnedDocument(PDDoc)
NOT_YET
void OpenDocumentInBrowser(PDDoc) NOT_YET
    void OpenXDPData(ViewDoc&, const DataFile&, bool, const CAS::Text&, const CAS::Text&) NOT_YET
