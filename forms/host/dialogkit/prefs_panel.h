#pragma once

#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/values/text.h"
#include "pellumo/api/dialog_pages.h"

// A category of the host's preferences dialog, for as long as it lives. Its items stand in a row,
// column or group 'root' of its dialog resource, and exist from initItems to releaseItems.
class CPeluKWTPrefsPanel {
public:
    CPeluKWTPrefsPanel(std::int32_t titleStringId, std::uint32_t dialogId, Atom key);
    virtual ~CPeluKWTPrefsPanel();
    CPeluKWTPrefsPanel(const CPeluKWTPrefsPanel&) = delete;
    CPeluKWTPrefsPanel& operator=(const CPeluKWTPrefsPanel&) = delete;

    virtual void create(DialogItem parent, DeviceRect& bounds);
    virtual void show();
    virtual void hide();
    virtual void initItems() = 0;
    virtual void selectPanel(std::int32_t titleStringId); // goes to another category
    virtual bool validate() = 0;
    virtual void apply() = 0;
    virtual void releaseItems() = 0;
    virtual void prefsHook() { } // the dialog was cancelled
    virtual bool prefsQuery() { return false; }

protected:
    DialogItem item(ItemId id) const { return UITCORE.findChildItem(root, id); }

    CUITItem root;

private:
    void release();

    CAS::Text title_;
    const std::uint32_t dialogId_;
    DialogItem categoryList_ = nullptr;
    PrefsPanelRecord hostRecord_;
    bool created_ = false;
};
