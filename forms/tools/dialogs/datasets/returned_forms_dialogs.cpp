/*
 * Lets a person gather returned forms in a list and, in the derived dialog, name the data set that
 * they go into. The paths lie in a vector parallel to the rows, so both must change together and
 * in the same order. The derived dialog handles its own button and passes the rest to the base
 * class. On OK it checks the data set first and the list last.
 */
#include "forms/tools/dialogs/datasets/returned_forms_dialogs.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/datasets/data_set_files.h"
#include "forms/tools/dialogs/dialogs.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// 0 when the notifier tells of something else.
ItemId itemUsed(Notifier notifier)
{
    return UITCORE.isNotifierType(notifier, userChangedNotifier)
        ? UITCORE.getItemId(UITCORE.getNotifierItem(notifier))
        : 0;
}

bool isDataSet(PDDoc document)
{
    // A document without a form state is no data set.
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    return state && state->getWorkflowState() == WorkflowState::dataSet;
}

}

ItemId CAddReturnedFormsDialog::runModal()
{
    return CPeluKWTDialog::runModal(8520);
}

void CAddReturnedFormsDialog::initItems()
{
    constexpr int scrollBar = 20;
    const KWTRect bounds = UITCORE.getItemBounds(list());
    // The column fills the list except for a strip of 20 kept for the scroll bar, and is scaled to
    // the screen: bounds 220 wide at a factor of 1.5 give 300.
    const double width
        = (bounds.right - bounds.left - scrollBar) * PeluViewUserInterface.getScaleFactor();
    const CAS::Text title = MakeUIStringText(IDS_COMPILEDATA_COL_FORM_FILE);
    column_ = UITCORE.addListColumn(list(), CopyTextObjectToHostString(title.handle()).c_str(),
        static_cast<std::int32_t>(width));
    UITCORE.setItemEnabled(item("remv"_id), false);
    UITCORE.setItemEnabled(item(okItemId), false);
    // Selecting a row doesn't go through notify here, so the list gets a handler of its own, with
    // this dialog as its client data.
    UITCORE.addItemHandler(list(), ItemEventKind::listClick, hostCallback<onListClick>(), this);
}

void CAddReturnedFormsDialog::onListClick(ItemEvent event)
{
    const auto& self = *static_cast<CAddReturnedFormsDialog*>(UITCORE.getEventClientData(event));
    // A click can only enable the button; removeSelected disables it again once the selected rows
    // are gone.
    if (UITCORE.getSelectedEntryCount(self.list()) != 0)
        UITCORE.setItemEnabled(self.item("remv"_id), true);
}

void CAddReturnedFormsDialog::notify(Notifier notifier)
{
    const ItemId id = itemUsed(notifier);
    if (id == "remv"_id)
        removeSelected();
    else if (id == "addf"_id)
        addFiles();
    else
        CPeluKWTDialog::notify(notifier);
}

void CAddReturnedFormsDialog::addFiles()
{
    for (const CAS::Path& file :
        ChoosePDFFilesToOpen({}, true, MakeUIStringText(IDS_COMPILEDATA_ADDFILEDLG_TITLE),
            MakeUIStringText(IDS_CREATE_FORM_OPEN))) {
        const std::u16string name = CopyTextObjectToHostString(
            file.getNameAsText(CAS::PathName::deviceIndependentText).handle());
        UITCORE.setListCellText(UITCORE.newEntry(list()), column_, name.c_str());
        // The path goes in along with its row, because removeSelected finds it by the row's index.
        // A file chosen twice is listed twice.
        files_.push_back(file);
    }
    UITCORE.setItemEnabled(item(okItemId), !files_.empty());
}

void CAddReturnedFormsDialog::removeSelected()
{
    // A row that is gone has no successor.
    std::vector<ListEntry> rows(static_cast<std::size_t>(UITCORE.getSelectedEntryCount(list())));
    for (std::size_t i = 0; i < rows.size(); ++i)
        rows[i]
            = i == 0 ? UITCORE.getSelectedEntry(list()) : UITCORE.getNextSelectedRow(rows[i - 1]);
    for (const ListEntry row : rows) {
        // The index is read afresh for each row, while the row still exists. With rows 0 and 2 of
        // d, c, b, a selected, d goes at index 0, after which b is at index 1, in the list and in
        // files_ alike.
        files_.erase(files_.begin() + UITCORE.getEntryIndex(row));
        UITCORE.destroyEntry(row);
    }
    UITCORE.setItemEnabled(item("remv"_id), false);
    UITCORE.setItemEnabled(item(okItemId), !files_.empty());
}

bool CAddReturnedFormsDialog::onOK()
{
    // The OK button is disabled for an empty list, and this holds the same rule should OK arrive
    // some other way.
    if (files_.empty())
        ShowAlertByCode(parentWindow, IDS_ERROR_DATA_LIST_EMPTY);
    return !files_.empty();
}

ItemId CCompileDataDialog::runModal(ViewDoc view)
{
    viewDoc_ = view;
    return CPeluKWTDialog::runModal(8510);
}

void CCompileDataDialog::initItems()
{
    // The document on display comes before the view's own one. Without a usable view, or when the
    // document is no data set, the path stays empty and the person has to browse.
    if (viewDoc_ && !PeluView.isViewDocUnusable(viewDoc_)) {
        const PDDoc document = PeluViewUserInterface.hasDisplayedPDDoc(viewDoc_)
            ? PeluViewUserInterface.getDisplayedPDDoc(viewDoc_)
            : PeluView.getPDFDocument(viewDoc_);
        if (isDataSet(document))
            setDataSet(GetPathOfDocument(document));
    }
    CAddReturnedFormsDialog::initItems();
}

void CCompileDataDialog::setDataSet(CAS::Path path)
{
    // The member and the item change together, as onOK tests the text for emptiness but opens the
    // member's path.
    dataSetPath = std::move(path);
    SetItemTextFromText(item("dpth"_id), dataSetPath.getNameAsText(CAS::PathName::text).handle());
}

void CCompileDataDialog::notify(Notifier notifier)
{
    if (itemUsed(notifier) == "brws"_id)
        browse();
    else
        CAddReturnedFormsDialog::notify(notifier);
}

void CCompileDataDialog::browse()
{
    const std::vector<CAS::Path> chosen = ChoosePDFFilesToOpen(dataSetPath, false,
        MakeUIStringText(IDS_ADDTODATASET_SELECT_DATA_FILE),
        MakeUIStringText(IDS_CREATE_FORM_OPEN));
    // A cancelled chooser leaves the earlier data set in place.
    if (!chosen.empty())
        setDataSet(chosen.front());
}

bool CCompileDataDialog::onOK()
{
    const CAS::Text shown = GetItemText(item("dpth"_id));
    if (shown.isEmpty()) {
        ShowAlertByCode(parentWindow, IDS_ADDTODATASET_PATH_EMPTY);
        return false;
    }
    if (!dataSetPath.isFile()) {
        ShowAlertAboutFile(parentWindow, IDS_ADDTODATASET_FILE_NOT_EXIST, "%s", shown);
        return false;
    }
    // A file that is on screen has been given its password already.
    ViewOfDocFile onScreen{.path = dataSetPath};
    // Fills in onScreen.document if the file is open in a view, and leaves it null otherwise.
    FindViewForDocFile(onScreen);
    const PDDoc document = onScreen.document ? onScreen.document : OpenDataSet(dataSetPath);
    // OpenDataSet has shown its alert by now, so a second one would be too much.
    if (!document)
        return false;
    // Closes just a document opened here, on each way out below. One that is on screen belongs to
    // its view and must stay open.
    const AtEnd close{[&] {
        if (!onScreen.document)
            tryHost([&] { PDModel.closeDoc(document); });
    }};
    if (!isDataSet(document)) {
        ShowAlertAboutFile(parentWindow, IDS_ERROR_NOT_DATASET, "%1",
            dataSetPath.getNameAsText(CAS::PathName::deviceIndependentText));
        return false;
    }
    return CAddReturnedFormsDialog::onOK();
}

bool RunCompileDataDialog(ViewDoc view, CompileDataChoice& choice)
{
    CCompileDataDialog dialog;
    if (dialog.runModal(view) != okItemId)
        return false;
    // Reached after OK alone, so a cancelled dialog leaves the caller's choice untouched.
    choice.dataSet = dialog.dataSetPath;
    choice.forms = dialog.getPaths();
    return true;
}
