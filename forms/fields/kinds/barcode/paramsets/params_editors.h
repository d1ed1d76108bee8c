/*
 * Declares the editors for the parameters of PDF417, QR Code and Data Matrix, and a dialog for
 * each that shows one editor alone. A dialog takes a cabinet and owns its editor. While runModal
 * is under way, initItems has the editor fill the items and onOK has it save them, so getParams is
 * to be read afterwards.
 */
#pragma once

#include "forms/fields/kinds/barcode/paramsets/symbology_dispatcher.h"
#include "forms/host/dialogkit/dialog.h"

// Values that are out of bounds are shown as the nearest that aren't.

class CPDF417EditParamsHelper : public CSymbologyDispatcher::EditParamsHelper {
public:
    CPDF417EditParamsHelper();
    void initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const override;
    void loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const override;
    void saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const override;
};

class CQRCodeEditParamsHelper : public CSymbologyDispatcher::EditParamsHelper {
public:
    // Thrown by saveValues when the chosen entry has no letter in qrCodeLevels.
    struct IllegalECCLevelException { };

    CQRCodeEditParamsHelper();
    void initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const override;
    void loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const override;
    void saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const override;
};

// Needs no overrides, since the width is its one parameter and the base handles that.
class CDataMatrixEditParamsHelper : public CSymbologyDispatcher::EditParamsHelper {
public:
    CDataMatrixEditParamsHelper();
};

// The first entry when none has the id.
void SelectListEntryById(DialogItem item, std::intptr_t id);

// Edits a copy of one field's parameters.
class CSymbologyCustomParamsDialog : public CPeluKWTDialog {
public:
    ItemId runModal();
    const CAS::Cab& getParams() const { return params_; } // as they were confirmed

    void initItems() override;
    bool onOK() override;
    void onDestroy() override { }

protected:
    // Protected, so that each derived class pairs an editor with the dialog id and picture that
    // suit it.
    CSymbologyCustomParamsDialog(const CAS::Cab& set,
        std::unique_ptr<CSymbologyDispatcher::EditParamsHelper> editor, std::uint32_t dialogId,
        const char* picture);

private:
    CAS::Cab params_;
    std::unique_ptr<CSymbologyDispatcher::EditParamsHelper> editor_;
    std::uint32_t dialogId_;
    // Not owned: the text must outlive the dialog, as string literals do.
    const char* picture_;
};

class CPDF417CustomParamsDialog : public CSymbologyCustomParamsDialog {
public:
    explicit CPDF417CustomParamsDialog(const CAS::Cab& set);
};

class CQRCodeCustomParamsDialog : public CSymbologyCustomParamsDialog {
public:
    explicit CQRCodeCustomParamsDialog(const CAS::Cab& set);
};

class CDataMatrixCustomParamsDialog : public CSymbologyCustomParamsDialog {
public:
    explicit CDataMatrixCustomParamsDialog(const CAS::Cab& set);
};
