#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/values/text.h"
#include "pellumo/api/dialog_pages.h"

#include <span>

class CWizardDialog;

// An item that holds others.
class CUITPane : public CUITItem {
public:
    using CUITItem::CUITItem;
};

// A page's row in the list of steps: its title, and a picture while the page is shown.
class CWizardIconItem : public CUITIconItem {
public:
    explicit CWizardIconItem(std::int32_t titleStringId);

    void attachRow(DialogItem pictureItem, DialogItem textItem);
    void setRowEnabled(bool enabled);
    void redraw();

private:
    CUITItem text_;
    CAS::Text title_;
};

// One page of a wizard. Its items are made when they are first needed.
class CWizardHandler {
public:
    CWizardHandler(std::int32_t titleStringId, std::uint32_t resourceId, bool enabled);
    virtual ~CWizardHandler() = default;

    virtual void createPanel(CWizardDialog& owner, CUITPane frame, bool initNow);
    virtual void initPanel() { }
    virtual bool canLeave() { return true; }
    virtual void apply() { }
    virtual void destroyPanel() { }
    virtual void onNotify(Notifier) { } // the person's changes that are not the wizard's own
    virtual void show(bool visible);
    virtual void onActivate() { }
    virtual void onDeactivate() { }
    virtual void setEnabled(bool enabled); // Next and Back pass over a page that isn't

    DialogItem findItem(ItemId id) const;

protected:
    CWizardDialog* wizard = nullptr; // from createPanel on

private:
    friend CWizardDialog;

    CUITItem pageRoot_;
    std::uint32_t resourceId_;
    CWizardIconItem rowItem_;
    bool created_ = false;
    bool enabled_;
};

// A dialog that shows one of several pages at a time, with Back, Next or Finish, and Cancel.
class CWizardDialog : public CPeluKWTDialog {
public:
    using Pages = std::span<CWizardHandler* const>; // they and their list are the subclass's

    CWizardDialog(const char* titleIconName, std::int32_t titleStringId);
    ~CWizardDialog() override;

    void notify(Notifier notifier) override;
    void initItems() override;
    bool onOK() override;
    void onDestroy() override { destroyItems(); }

    virtual void loadDescription(WizardDescription& description);
    virtual bool runModal(Pages pages, bool modal, bool buildAll); // true after Finish
    // The item that ended a modal wizard. A modeless one answers 1 at once; it was made with `new`,
    // and deletes itself after Finish or Cancel. 0 when there is no window: it stays the caller's.
    // With `buildAll` the items of all pages are made at the start.
    virtual ItemId run(Pages pages, bool modal, bool buildAll);
    virtual std::int32_t getFirstPanelIndex() const { return 0; }
    virtual void finish();
    virtual void onCancel() { }
    virtual void updateButtons();

    void selectPanel(std::int32_t index);
    void relayout();
    bool isGoingBack() const { return goingBack_; } // for a page's canLeave

protected:
    // The item that the person has used; 0 for any other notifier, and without pages.
    ItemId changedItem(Notifier notifier) const;
    void finishAndDelete();

    std::int32_t current = -1;
    CUITPane stepPane;

private:
    static void DeleteWizardWhenIdle(void* wizard);

    std::int32_t count() const { return static_cast<std::int32_t>(pages_.size()); }
    CWizardHandler* page(std::int32_t index) const; // null where there is none
    bool mayLeavePage() const;
    void computeEnabledRange();
    void buildStepList();
    void selectEnabledNeighbour(std::int32_t step);
    void updateStepText();
    void deleteWhenIdle();
    void destroyItems();

    Pages pages_;
    bool buildAll_ = false;
    bool modal_ = false;
    bool goingBack_ = false;
    bool awaitsDeletion_ = false;
    std::int32_t firstEnabled_ = -1;
    std::int32_t lastEnabled_ = 0;
    std::int32_t enabledCount_ = 0;
    std::int32_t titleStringId_;
    HostImage titleIcon_;
    CUITPane framePane_;
    CUITIconItem titleIconItem_;
    WizardDescription description_;
};
