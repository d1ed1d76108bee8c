#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/files/path.h"

#include <vector>

// Lets the person list the files of returned forms.
class CAddReturnedFormsDialog : public CPeluKWTDialog {
public:
    ItemId runModal();
    const std::vector<CAS::Path>& getPaths() const { return files_; } // in the order of the list

protected:
    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }

private:
    static void onListClick(ItemEvent event);
    DialogItem list() const { return item("flst"_id); }
    void addFiles();
    void removeSelected();

    std::vector<CAS::Path> files_; // one for each row
    std::int32_t column_ = 0;
};

// The same, and asks for the data set that they go into.
class CCompileDataDialog : public CAddReturnedFormsDialog {
public:
    ItemId runModal(ViewDoc view); // which is proposed when it shows a data set; may be null

    CAS::Path dataSetPath;

private:
    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;

    void setDataSet(CAS::Path path);
    void browse();

    ViewDoc viewDoc_ = nullptr;
};
