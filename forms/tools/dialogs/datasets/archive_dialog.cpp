/*
 * Lets the user choose between creating a new archive and reusing an earlier one. newPath_ and
 * oldPath_ are kept side by side, and newArchive decides which of them onOK checks and
 * getResultPath returns. The list of earlier archives mirrors archives_ entry by entry, so a list
 * index can be used directly as an index into the vector.
 */
#include "forms/tools/dialogs/datasets/archive_dialog.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/unique_file_path.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/datasets/data_set_files.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/core_tool.h"

#include <algorithm>

namespace {

constexpr std::int32_t lastHistoryKey = 20;

CAS::Text nameOf(const CAS::Path& path)
{
    return path.getNameAsText(CAS::PathName::deviceIndependentText);
}

}

CArchiveDialog::CArchiveDialog(ViewDoc view)
    : CPeluKWTDialog(view)
    , viewDoc_(view)
{
}

ItemId CArchiveDialog::runModal()
{
    return CPeluKWTDialog::runModal(8640);
}

// Leaves the caller's path as it was if the chosen side has none, so a default set beforehand
// survives.
void CArchiveDialog::getResultPath(CAS::Path& path) const
{
    if (const CAS::Path& result = newArchive ? newPath_ : oldPath_; result.hasPath())
        path = result;
}

void CArchiveDialog::initItems()
{
    UITCORE.setItemBooleanValue(item("anew"_id), true);
    UITCORE.setItemBooleanValue(item("aold"_id), false);
    setNewArchive(true);
    proposeNewPath();
    // The list has to be filled before its first entry can be selected, and the selection made
    // before takeSelectedArchive reads it into oldPath_.
    fillList();
    SelectListEntryByIndex(list(), 0);
    takeSelectedArchive();
    const StKWTResourceContext resources;
    UITCORE.setItemPictureByName(item("bulb"_id), "A_Lightbulb_Lg_N.png");
}

void CArchiveDialog::setNewArchive(bool isNew)
{
    newArchive = isNew;
    for (const ItemId id : {"newf"_id, "newb"_id})
        UITCORE.setItemEnabled(item(id), isNew);
    for (const ItemId id : {"oldf"_id, "oldb"_id})
        UITCORE.setItemEnabled(item(id), !isNew);
}

// Builds the proposal from the path of the substitute document if there is one, else from that of
// the active document. Without an active view newPath_ stays empty and the user has to give a
// path.
void CArchiveDialog::proposeNewPath()
{
    const ViewDoc active = PeluView.getActiveViewDoc();
    if (!active)
        return;
    const PDDoc document = PeluView.getPDFDocument(active);
    const PDDoc substitute = CoreTool.getSubstituteDoc(document);
    newPath_ = UniqueFilePath(GetPathOfDocument(substitute ? substitute : document),
        MakeUIStringText(IDS_SHAREDWF_ARCHIVE_NAME_KEY), nullptr);
    SetItemTextFromText(item("newf"_id), newPath_.getNameAsText(CAS::PathName::text).handle());
}

void CArchiveDialog::fillList()
{
    DocFormState* state = GetOpenDocuments().getDocStateForView(viewDoc_);
    if (!state)
        return;
    const CAS::Cab history = GetArchiveHistory(*state);
    // Goes from the highest key down and skips empty ones. With keys 0, 1 and 3 stored, the list
    // shows 3, 1, 0 at indexes 0, 1, 2, and earlierCount_ becomes 3.
    for (std::int32_t key = lastHistoryKey; key >= 0; --key) {
        const CAS::Text stored = history.getText(key);
        if (stored.isEmpty())
            continue;
        CAS::Path& archive = archives_.emplace_back();
        archive.fromText(stored.handle(), CAS::PathSyntax::deviceIndependent);
        AddListEntry(list(), nameOf(archive).handle());
    }
    earlierCount_ = archives_.size();
}

void CArchiveDialog::takeSelectedArchive()
{
    // A negative index means nothing is selected; oldPath_ then keeps its value.
    if (const std::int32_t index = GetSelectedListEntryIndex(list()); index >= 0)
        oldPath_ = archives_[static_cast<std::size_t>(index)];
}

// Typing in newf is not handled here, since onOK reads that field itself. All notifications go on
// to the base class, even those handled above.
void CArchiveDialog::notify(Notifier notifier)
{
    if (UITCORE.isNotifierType(notifier, userChangedNotifier)) {
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        if (id == "anew"_id || id == "aold"_id)
            setNewArchive(id == "anew"_id);
        else if (id == "newb"_id)
            browseForNew();
        else if (id == "oldb"_id)
            browseForOld();
        else if (id == "oldf"_id)
            takeSelectedArchive();
    }
    CPeluKWTDialog::notify(notifier);
}

void CArchiveDialog::browseForNew()
{
    if (ChoosePDFFileToSave(newPath_, MakeUIStringText(IDS_SHAREDWF_BROWSE_ARCHIVE_PATH), {}))
        SetItemTextFromText(item("newf"_id), nameOf(newPath_).handle());
}

void CArchiveDialog::browseForOld()
{
    const std::vector<CAS::Path> chosen = ChoosePDFFilesToOpen(
        browsedOldPath_, false, MakeUIStringText(IDS_SHAREDWF_BROWSE_ARCHIVE_PATH), {});
    if (chosen.empty())
        return;
    browsedOldPath_ = oldPath_ = chosen.front();
    const CAS::Text name = nameOf(oldPath_);
    const auto listed = std::ranges::find_if(
        archives_, [&](const CAS::Path& archive) { return nameOf(archive).compare(name) == 0; });
    if (listed != archives_.end())
        return SelectListEntryByIndex(
            list(), static_cast<std::int32_t>(listed - archives_.begin()));

    // Files browsed for share one extra entry behind the history. With earlierCount_ 3, the first
    // such file is added at index 3; the next finds four paths, so it adds nothing and replaces
    // the path and text at index 3. Vector and list must change together here.
    if (archives_.size() == earlierCount_) {
        archives_.emplace_back();
        AddListEntry(list(), name.handle());
    }
    archives_.back() = oldPath_;
    const auto last = static_cast<std::int32_t>(earlierCount_);
    SetEntryTextFromText(UITCORE.getListEntry(list(), last), name.handle());
    SelectListEntryByIndex(list(), last);
}

// The field shows one text form after the proposal and the other after browsing, so both are
// compared. If either matches, the user has not edited the text and the path is kept as it is, not
// rebuilt from its display text. An emptied field clears the path, which onOK then refuses.
void CArchiveDialog::takeTypedPath()
{
    const CAS::Text typed = GetItemText(item("newf"_id));
    for (const CAS::PathName form : {CAS::PathName::text, CAS::PathName::deviceIndependentText})
        if (newPath_.hasPath() && typed.compare(newPath_.getNameAsText(form)) == 0)
            return;
    newPath_ = {};
    if (!typed.isEmpty())
        newPath_.fromText(typed.handle(), CAS::PathSyntax::deviceIndependent);
}

bool CArchiveDialog::onOK()
{
    if (newArchive) {
        takeTypedPath();
        if (!newPath_.hasPath()) {
            ShowAlertByCode(nullptr, IDS_ERROR_ARCHIVE_PATH_REQUIRED);
            return false;
        }
        return MayBeReplaced(newPath_, "$$$/Dialogs/Archive/HasAnswers");
    }
    // An earlier archive must exist as a file before its content is validated; archiveInfo is
    // handed over to receive what the validation finds.
    if (oldPath_.hasPath() && oldPath_.isFile())
        return ValidateArchiveFile(oldPath_, &archiveInfo);
    ShowAlertByCode(nullptr,
        oldPath_.hasPath() ? IDS_ERROR_ARCHIVE_FILE_NOT_EXIST : IDS_ERROR_ARCHIVE_PATH_REQUIRED);
    return false;
}
