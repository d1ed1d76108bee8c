#pragma once

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/uitcore.h"

// What all dialogs stand on, and the objects behind the host's dialog items and list entries. The
// host calls these, and whatever they raise or throw ends there.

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

// Made with `new`: it is deleted when its item is destroyed, and deleting it destroys the item.
class BaseKWTItem {
public:
    BaseKWTItem(DialogItem item, void* owner); // the item may be null
    virtual ~BaseKWTItem();
    BaseKWTItem(const BaseKWTItem&) = delete;
    BaseKWTItem& operator=(const BaseKWTItem&) = delete;

    DialogItem item() const { return item_; }
    void* owner() const { return owner_; }

    virtual void notify(Notifier notifier);
    DialogItem create(Dialog dialog, KWTRect bounds, const char* type, ItemId id);

private:
    void bind();

    DialogItem item_;
    void* owner_;
};

// Lives as an item does. It is its entry's id, so the other entries of that list have such an
// object too, or the id 0.
class BaseKWTEntry {
public:
    explicit BaseKWTEntry(ListEntry entry); // may be null
    virtual ~BaseKWTEntry();
    BaseKWTEntry(const BaseKWTEntry&) = delete;
    BaseKWTEntry& operator=(const BaseKWTEntry&) = delete;

    static BaseKWTEntry* of(ListEntry entry); // null when it has none
    ListEntry entry() const { return entry_; }
    DialogItem list() const { return list_; }

    virtual void notify(Notifier notifier);
    ListEntry create(DialogItem list); // appends the entry

private:
    void bind();

    ListEntry entry_;
    DialogItem list_;
};
