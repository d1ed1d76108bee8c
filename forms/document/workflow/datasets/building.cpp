/*
 * Turns a form that is about to be distributed into the file that gathers its responses. The work
 * is done on a temporary copy: it is saved from the open form, freed of a certification that can
 * be removed, checked for the right to add responses, and then stripped of the form's own workflow
 * record and attachments and given its columns. Only after that is it written to the path that the
 * distribution names, so an error raised earlier leaves the file there as it was.
 */
#include "forms/document/formdata/accounting_forms.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/screen/alerts.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"

// A data set is a copy of its form, whose embedded files are the responses.

namespace {

void setTitle(PDDoc document, const CAS::Text& title)
{
    // The present packet is parsed first, so that setting the title keeps the other properties. A
    // document without a packet starts from empty metadata.
    XMPMetadata metadata;
    try {
        const std::string packet = CAS::Text::own(PDMetadata.getDocXMP(document)).utf8();
        if (!packet.empty())
            metadata.parse(packet);
        metadata.setProperty(XMPNamespace::pdf, "Title", xqString{std::string_view{title.utf8()}});
    } catch (const XMP_Error&) {
        return; // a title isn't worth more
    }
    CAS::Text packet = CAS::Text::fromUTF8(metadata.serialize());
    PDMetadata.setDocXMP(document, packet.handle());
}

void addAccountingColumns(PDDoc dataSet)
{
    // Forms that are not for accounting get neither column.
    if (!IsAccountingFormDocument(dataSet))
        return;
    AddColumn(dataSet,
        {Core.atomFromString(accountingResultColumn), MakeUIStringText(IDS_QB_RESULT_FIELD),
            "S"_atom});
    AddColumn(dataSet,
        {Core.atomFromString(accountingResultIdColumn), MakeUIStringText(IDS_QB_RESULT_ID),
            "S"_atom, 0, false});
}

// The order counts: the old record, attachments and collection go before the new ones are made,
// and columns need the collection that createDocCollection has just set up.
void makeDataSet(PDDoc dataSet, DocFormState& form, CAS::Cab& distribution, const CAS::Path& path)
{
    DocFormState* state = GetOpenDocuments().getDocStateForDocument(dataSet);
    if (!state)
        raiseHostError(errGeneral);
    // Held until the function ends, because everything below changes the document.
    const ScopedPermissionGrant grant{dataSet, permissionDocument, modifyOperation};
    setTitle(dataSet, GetFileName(path));
    state->removeWorkflowRecord();
    Portfolio.removeNameTree(dataSet, "EmbeddedFiles"_atom);
    Portfolio.removeDocCollection(dataSet);
    RecordDataSetWorkflow(*state, distribution);
    state->setWorkflowText("quickBooksCompanyFile", form.getWorkflowText("quickBooksCompanyFile"));
    CoreTool.setCollectionView(PDModel.createDocCollection(dataSet), "D"_atom); // as a table
    addAccountingColumns(dataSet);
    // The columns are read from the open form and not from the copy, so the form has to be loaded
    // before AddFormColumns looks at it.
    LoadFormWithoutWindow(form.getPDDoc());
    AddFormColumns(dataSet, form.getPDDoc());
}

}

// The file is made elsewhere, so that what stands at its place stays until it is whole.
PDDoc BuildDataSetFile(DocFormState& form, CAS::Cab& distribution)
{
    constexpr std::uint16_t wholeFile = 0x25;
    const CAS::Path path = ParseRecordPath(distribution.getText("dataSetPath"));
    ViewOfDocFile shown{.path = path};
    FindViewForDocFile(shown);
    if (!path.hasPath())
        raiseHostError(errBadParameter);
    // The last step writes to this path, so a file that is shown in a view, or the form itself,
    // can't be the target.
    if (shown.view || path.isSame(GetPathOfDocument(form.getPDDoc())))
        raiseHostError(errFileInUse);
    TempFilePath copy;
    if (const std::int32_t error = copy.saveDoc(form.getPDDoc(), GetFileName(path)))
        raiseHostError(error);
    FormFile made{copy.path()};
    // It certifies the form, and not what is gathered with it.
    if (CoreTool.isDocCertified(made.get()) && DigSigPrivHFT.canRemoveCertification(made.get()))
        DigSigPrivHFT.removeCertification(made.get());
    // Asked after the attempt to remove the certification, as one that stays may be what forbids
    // additions. The alert tells the two cases apart by asking again whether the copy is
    // certified.
    if (!MayAddResponses(made.get())) {
        ShowAlertByCode(nullptr,
            CoreTool.isDocCertified(made.get()) ? IDS_ERROR_DATASET_NO_PERM_CERT_NOT_REMOVED
                                                : IDS_ERROR_DATASET_NO_PERM);
        raiseHostError(errNotPermitted);
    }
    makeDataSet(made.get(), form, distribution, path);
    PDModel.saveDoc(made.get(), wholeFile, path.handle(), path.fileSystem());
    return made.release();
}
