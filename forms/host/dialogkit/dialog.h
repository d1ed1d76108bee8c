#pragma once

#include "forms/host/dialogkit/dialog_base.h"

#include <optional>
#include <string>

class CPeluKWTDialog;

// Closes the dialog only when its onOKButton agrees.
class CPeluKWTDialogOKButtonItem : public BaseKWTItem {
public:
    CPeluKWTDialogOKButtonItem(DialogItem item, CPeluKWTDialog& dialog);
    ~CPeluKWTDialogOKButtonItem() override;
    void notify(Notifier notifier) override;

private:
    CPeluKWTDialog& dialog_;
};

class CPeluKWTDialogHelpButtonItem : public BaseKWTItem {
public:
    CPeluKWTDialogHelpButtonItem(DialogItem item, CPeluKWTDialog& dialog);
    ~CPeluKWTDialogHelpButtonItem() override;
    void notify(Notifier notifier) override;

private:
    CPeluKWTDialog& dialog_;
};

// The base of every dialog of the plug-in. While one exists, the images that dialogs name are the
// plug-in's.
class CPeluKWTDialog {
public:
    explicit CPeluKWTDialog(ViewDoc parentWindow = nullptr); // null is the front document
    virtual ~CPeluKWTDialog();
    CPeluKWTDialog(const CPeluKWTDialog&) = delete;
    CPeluKWTDialog& operator=(const CPeluKWTDialog&) = delete;

    // The id of the item that ended the dialog: okItemId when the person confirmed it, 0 when it
    // could not be made. The object stays the caller's. The name is that of the id unless one is
    // given.
    ItemId runModal(std::uint32_t dialogId, const char* name = nullptr);
    // The dialog is hidden. From now on the object is deleted when the dialog is destroyed, and
    // deleting it destroys the dialog; after false it stays the caller's.
    bool createModeless(std::uint32_t dialogId, std::int32_t style, const char* name = nullptr);
    bool ownedByCreator = false;

    Dialog dialog() const { return dialog_; } // null before and after its life
    DialogItem item(ItemId id) const { return UITCORE.getItemById(dialog_, id); }
    void show(bool shown);
    void hide();

    virtual std::int32_t init(); // 0, or why the dialog can't be used
    virtual void notify(Notifier notifier);
    virtual void initItems() = 0;
    virtual bool onOK(); // validate, then apply
    virtual bool validate() { return false; }
    virtual void apply() { }
    // Reads the values out of the items and frees what they own, however the dialog has ended.
    virtual void onDestroy() = 0;
    void showHelp();
    void setHelpRecord(const char* topic);
    // All zeros centre the window; without an area only the top left corner counts.
    virtual KWTRect getSavedBounds() { return {}; }
    virtual void saveBounds(KWTRect) { }
    void onIdle();
    void checkCancel(bool& cancelled); // never clears the flag
    std::uint32_t getWindowLayer() const;
    std::uint32_t getWindowFlags() const;
    virtual bool onOKButton() { return onOK(); }

protected:
    std::uint32_t firstIdleTick = 0;
    Window hostWindow = nullptr;
    const ViewDoc parentWindow;

private:
    friend CPeluKWTDialogOKButtonItem;
    friend CPeluKWTDialogHelpButtonItem;
    friend std::int32_t KWTDialogInitProc(Dialog dialog);
    static void notifyProc(Dialog dialog, Notifier notifier);
    static void destroyProc(Dialog dialog);

    void end(); // while the items still exist
    void makeHostWindow();
    void place();
    void deleteButtonItems();

    Dialog dialog_ = nullptr;
    bool initDone_ = false;
    std::uint32_t windowLayer_ = 0;
    BaseKWTItem* okItem_ = nullptr; // they clear these when they go
    BaseKWTItem* helpItem_ = nullptr;
    std::optional<std::string> helpRecord_;
};

// The init procedure of a dialog whose user data is a CPeluKWTDialog.
std::int32_t KWTDialogInitProc(Dialog dialog);

// For getSavedBounds and saveBounds of a dialog that comes back where the person left it. The
// section of the preferences is named after the dialog.
KWTRect LoadDialogPosition(const char* section);
void StoreDialogPosition(const char* section, KWTRect bounds);
