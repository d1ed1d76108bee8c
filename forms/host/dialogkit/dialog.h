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
class CPeluKWTDialog : public BaseKWTDialog {
public:
    explicit CPeluKWTDialog(ViewDoc parentWindow = nullptr); // null is the front document
    ~CPeluKWTDialog() override;

    std::int32_t init() override;
    void notify(Notifier notifier) override;
    void destroyCallback() override;

    virtual void show(bool shown);
    virtual void hide();
    virtual void initItems() = 0;
    virtual bool onOK(); // validate, then apply
    virtual bool validate() { return false; }
    virtual void apply() { }
    // Reads the values out of the items and frees what they own, however the dialog has ended.
    virtual void onDestroy() = 0;
    virtual void showHelp();
    virtual void setHelpRecord(const char* topic);
    // All zeros centre the window; without an area only the top left corner counts.
    virtual KWTRect getSavedBounds() { return {}; }
    virtual void saveBounds(KWTRect) { }
    virtual void onIdle();
    virtual void checkCancel(bool& cancelled); // never clears the flag
    virtual std::uint32_t getWindowLayer() const;
    virtual std::uint32_t getWindowFlags() const;
    virtual bool onOKButton() { return onOK(); }

protected:
    std::uint32_t firstIdleTick = 0;
    Window hostWindow = nullptr;
    const ViewDoc parentWindow;

private:
    friend CPeluKWTDialogOKButtonItem;
    friend CPeluKWTDialogHelpButtonItem;

    void makeHostWindow();
    void place();
    void deleteButtonItems();

    std::uint32_t windowLayer_ = 0;
    BaseKWTItem* okItem_ = nullptr; // they clear these when they go
    BaseKWTItem* helpItem_ = nullptr;
    std::optional<std::string> helpRecord_;
};

// For getSavedBounds and saveBounds of a dialog that comes back where the person left it. The
// section of the preferences is named after the dialog.
KWTRect LoadDialogPosition(const char* section);
void StoreDialogPosition(const char* section, KWTRect bounds);
