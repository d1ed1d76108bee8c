#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/files/path.h"

#include <vector>

// Asks into which archive the responses of a workflow go: a new file, or an earlier one.
class CArchiveDialog : public CPeluKWTDialog {
public:
    explicit CArchiveDialog(ViewDoc view);
    ItemId runModal();
    void getResultPath(CAS::Path& path) const; // which stays as it is when there is none

    bool newArchive = true;
    PDDoc archiveInfo
        = nullptr; // the existing archive as its check opened it; the caller's to close

private:
    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }

    DialogItem list() const { return item("oldf"_id); }
    void setNewArchive(bool isNew);
    void proposeNewPath();
    void fillList();
    void takeSelectedArchive();
    void browseForNew();
    void takeTypedPath();
    void browseForOld();

    const ViewDoc viewDoc_;
    CAS::Path newPath_;
    CAS::Path oldPath_;
    CAS::Path browsedOldPath_;
    // One for each entry of the list: the earlier archives, then the last other one that was
    // chosen.
    std::vector<CAS::Path> archives_;
    std::size_t earlierCount_ = 0;
};
