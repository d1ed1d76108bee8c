#pragma once

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/uitcore.h"

// Objects behind the host's dialogs, items and list entries. The host calls them, and whatever they
// raise or throw ends there.

// The code of the error or exception that ended the calls, or 0.
template <class Calls> std::int32_t StopErrors(Calls calls)
{
    return tryHost([&] { guardCallback(calls); });
}

// What the host gets from an init procedure that can't run: 'PARM'.
inline constexpr std::int32_t errCannotInit = 0x5041524D;

// Ends what the person is typing or dragging, unless a dialog is modal already.
void PrepareHostForModalDialog();
ViewDoc GetHostFrontWindow();

// The name unless it is null or empty, else that of the id, else the fallback.
const char* LookupKWTDialogName(const char* name, std::uint32_t dialogId, const char* fallback);

// A hidden dialog that belongs to no object; null when it can't be made.
Dialog CreateUnboundDialog(std::uint32_t dialogId, std::int32_t style);

class IKWTDialog {
public:
    virtual std::int32_t init() = 0; // 0, or why the dialog can't be used
    virtual void notify(Notifier notifier) = 0;
    virtual void destroyCallback() = 0; // while the items still exist
    virtual ~IKWTDialog() = default;
    virtual Window getDialogRef() const = 0;
};

class BaseKWTDialog : public IKWTDialog {
public:
    BaseKWTDialog() = default;
    ~BaseKWTDialog() override;
    BaseKWTDialog(const BaseKWTDialog&) = delete;
    BaseKWTDialog& operator=(const BaseKWTDialog&) = delete;

    // The id of the item that ended the dialog: okItemId when the person confirmed it, 0 when it
    // could not be made. The object stays the caller's. The name is that of the id unless one is
    // given.
    ItemId runModal(std::uint32_t dialogId, const char* name = nullptr);
    // The dialog is hidden. From now on the object is deleted when the dialog is destroyed, and
    // deleting it destroys the dialog; after false it stays the caller's.
    bool createModeless(std::uint32_t dialogId, std::int32_t style, const char* name = nullptr);

    Dialog dialog() const { return dialog_; } // null before and after its life
    DialogItem item(ItemId id) const { return UITCORE.getItemById(dialog_, id); }

    std::int32_t init() override;
    void notify(Notifier notifier) override;
    void destroyCallback() override { }
    Window getDialogRef() const override;

    bool ownedByCreator = false;

private:
    friend std::int32_t KWTDialogInitProc(Dialog dialog);
    static void notifyProc(Dialog dialog, Notifier notifier);
    static void destroyProc(Dialog dialog);

    Dialog dialog_ = nullptr;
    bool initDone_ = false;
};

// The init procedure of a dialog whose user data is a BaseKWTDialog.
std::int32_t KWTDialogInitProc(Dialog dialog);

class IKWTItem {
public:
    virtual std::int32_t init() = 0;
    virtual void notify(Notifier notifier) = 0;
    virtual ~IKWTItem() = default;
    virtual DialogItem create(Dialog dialog, KWTRect bounds, const char* type, ItemId id) = 0;
};

// Made with `new`: it is deleted when its item is destroyed, and deleting it destroys the item.
class BaseKWTItem : public IKWTItem {
public:
    BaseKWTItem(DialogItem item, void* owner); // the item may be null
    ~BaseKWTItem() override;
    BaseKWTItem(const BaseKWTItem&) = delete;
    BaseKWTItem& operator=(const BaseKWTItem&) = delete;

    DialogItem item() const { return item_; }
    void* owner() const { return owner_; }

    std::int32_t init() override { return 0; }
    void notify(Notifier notifier) override;
    DialogItem create(Dialog dialog, KWTRect bounds, const char* type, ItemId id) override;

private:
    void bind();

    DialogItem item_;
    void* owner_;
};

class IKWTEntry {
public:
    virtual std::int32_t init() = 0;
    virtual void notify(Notifier notifier) = 0;
    virtual ~IKWTEntry() = default;
    virtual ListEntry create(DialogItem list, void* client) = 0;
};

// Lives as an item does. It is its entry's id, so the other entries of that list have such an
// object too, or the id 0.
class BaseKWTEntry : public IKWTEntry {
public:
    BaseKWTEntry(ListEntry entry, void* client); // the entry may be null
    ~BaseKWTEntry() override;
    BaseKWTEntry(const BaseKWTEntry&) = delete;
    BaseKWTEntry& operator=(const BaseKWTEntry&) = delete;

    static BaseKWTEntry* of(ListEntry entry); // null when it has none
    ListEntry entry() const { return entry_; }
    DialogItem list() const { return list_; }
    void* client() const { return client_; }

    std::int32_t init() override { return 0; }
    void notify(Notifier notifier) override;
    ListEntry create(DialogItem list, void* client) override; // appends the entry

private:
    void bind();

    ListEntry entry_;
    DialogItem list_;
    void* client_;
};
