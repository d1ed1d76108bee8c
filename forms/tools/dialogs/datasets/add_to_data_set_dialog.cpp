/*
 * Lets the user pick an existing data set or a new file for one, and keeps a separate path for
 * each choice. select switches the mode and puts that mode's path into dataSetPath, browse changes
 * both together, and onOK checks dataSetPath before it is remembered for the workflow. The text
 * fields only show the choice; their text is never turned back into a path.
 */
#include "forms/tools/dialogs/datasets/add_to_data_set_dialog.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/datasets/data_set_files.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/pelu_view.h"

static constexpr std::int32_t userScope = 0, documentsFolder = 4;

ItemId CAddToDataSetDialog::runModal()
{
    return CPeluKWTDialog::runModal(8500);
}

void CAddToDataSetDialog::initItems()
{
    UITCORE.setItemBooleanValue(item("opt1"_id), true);
    // Must come before the paths are loaded: select overwrites dataSetPath with existingPath_,
    // which is still empty here.
    select(Mode::existing);
    const DocFormState* state = GetOpenDocuments().getDocStateForView(parentWindow);
    if (!state)
        return;
    const CAS::Cab record = state->copyWorkflowRecord();
    // Both are set so that switching to the other mode and back brings the proposed path up again.
    existingPath_ = dataSetPath = FindDataSetLocation(*state);
    if (dataSetPath.hasPath()) {
        SetItemTextFromText(pathItem(), dataSetPath.getNameAsText(CAS::PathName::text).handle());
    } else {
        // With no location found, the recorded name is only shown and later offered in the file
        // dialog. dataSetPath stays empty, so onOK refuses until the user has browsed.
        dataSetName_ = record.getText("dataSetName");
        SetItemTextFromText(pathItem(), dataSetName_.handle());
    }
    UITCORE.setItemVisible(item("ordr"_id), record.getInt("workflowType", 0) != 0);
    UITCORE.setItemEnabled(item("exst"_id), false);
    UITCORE.relayoutView(UITCORE.getDialogRootView(dialog()));
    SetItemTextFromResource(item(helpItemId), IDS_HELP);
    setHelpRecord("PI_Forms_Adhoc_DataCollection");
}

// The handled items return at once; the base class gets the other notifications.
void CAddToDataSetDialog::notify(Notifier notifier)
{
    if (UITCORE.isNotifierType(notifier, userChangedNotifier))
        switch (UITCORE.getItemId(UITCORE.getNotifierItem(notifier))) {
        case "opt1"_id:
            return select(Mode::existing);
        case "opt2"_id:
            return select(Mode::create);
        case "brw1"_id:
        case "brw2"_id:
            return browse();
        }
    CPeluKWTDialog::notify(notifier);
}

// A path browsed in one mode survives a visit to the other: after choosing A as existing and B as
// new, going back to existing makes dataSetPath A again.
void CAddToDataSetDialog::select(Mode chosen)
{
    mode = chosen;
    const bool existing = mode == Mode::existing;
    UITCORE.setItemEnabled(item("brw1"_id), existing);
    UITCORE.setItemEnabled(item("brw2"_id), !existing);
    UITCORE.setItemEnabled(item(existing ? "cnew"_id : "exst"_id), false);
    dataSetPath = existing ? existingPath_ : newPath_;
}

void CAddToDataSetDialog::browse()
{
    // A mode without a path yet starts from the existing data set, so a new file is proposed next
    // to it. Without either path, the dialog opens in the documents folder with the recorded name.
    const CAS::Path& start = dataSetPath.hasPath() ? dataSetPath : existingPath_;
    CAS::Path folder;
    if (start.hasPath())
        folder = start.parent();
    else
        folder.fromHostFolder(userScope, documentsFolder, false);

    const bool existing = mode == Mode::existing;
    const std::vector<CAS::Path> chosen = ShowPDFFileDialog(existing, folder,
        start.hasPath() ? GetFileName(start) : dataSetName_, existing,
        MakeUIStringText(
            existing ? IDS_ADDTODATASET_SELECT_DATA_FILE : IDS_ADDTODATASET_CREATE_DATA_FILE),
        MakeUIStringText(existing ? IDS_CREATE_FORM_OPEN : IDS_OK_BUTTON));
    if (chosen.empty())
        return;
    (existing ? existingPath_ : newPath_) = dataSetPath = chosen.front();
    SetItemTextFromText(pathItem(), dataSetPath.getNameAsText(CAS::PathName::text).handle());
}

bool CAddToDataSetDialog::onOK()
{
    if (!dataSetPath.hasPath()) {
        ShowAlertByCode(parentWindow, IDS_ADDTODATASET_PATH_EMPTY);
        return false;
    }
    if (mode == Mode::existing && !dataSetPath.isFile()) {
        ShowAlertAboutFile(
            parentWindow, IDS_ADDTODATASET_FILE_NOT_EXIST, "%s", GetItemText(pathItem()));
        return false;
    }
    // A new file need not exist yet, but its folder must. This is tested before MayBeReplaced,
    // which looks at the file itself.
    if (const CAS::Path folder = dataSetPath.parent(); mode == Mode::create && !folder.isFolder()) {
        ShowAlertAboutFile(parentWindow, IDS_ADDTODATASET_PATH_NOT_EXIST, "%s",
            folder.getNameAsText(CAS::PathName::text));
        return false;
    }
    if (mode == Mode::create && !MayBeReplaced(dataSetPath, "$$$/Dialogs/AddToDataSet/HasAnswers"))
        return false;
    // Stored only after all checks have passed, so a refused path is not proposed next time.
    // Without a state the answer is still accepted.
    if (const DocFormState* state = GetOpenDocuments().getDocStateForView(parentWindow))
        RememberDataSetLocation(*state, dataSetPath);
    return true;
}

DialogItem CAddToDataSetDialog::pathItem() const
{
    return item(mode == Mode::existing ? "exst"_id : "cnew"_id);
}
