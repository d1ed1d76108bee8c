#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/files/path.h"

// Asks into which data set the returned form of the parent window goes. The answer is proposed
// again for the next form of that workflow.
class CAddToDataSetDialog : public CPeluKWTDialog {
public:
    using CPeluKWTDialog::CPeluKWTDialog;
    ItemId runModal();

    enum class Mode { existing = 0, create = 1 };
    Mode mode = Mode::existing;
    CAS::Path dataSetPath;

private:
    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }

    void select(Mode chosen);
    void browse(); // for the file of the chosen mode
    DialogItem pathItem() const; // of the chosen mode

    CAS::Path newPath_;
    CAS::Path existingPath_;
    CAS::Text dataSetName_;
};
