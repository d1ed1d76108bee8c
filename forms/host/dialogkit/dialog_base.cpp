#include "forms/host/dialogkit/dialog_base.h"

#include "forms/host/tables/host_callback.h"

namespace {

BaseKWTItem* objectOf(DialogItem item)
{
    return static_cast<BaseKWTItem*>(UITCORE.getItemUserData(item));
}

BaseKWTEntry* objectOf(ListEntry entry)
{
    return BaseKWTEntry::of(entry);
}

template <class Handle> void notifyObject(Handle handle, Notifier notifier)
{
    if (auto* object = objectOf(handle))
        StopErrors([&] { object->notify(notifier); });
}

template <class Handle> void deleteObject(Handle handle)
{
    StopErrors([&] { delete objectOf(handle); });
}

}

void PrepareHostForModalDialog()
{
    if (PeluViewUserInterface.isModalActive())
        return;
    PeluViewUserInterface.endTextEditing();
    PeluViewUserInterface.cancelTracking();
}

ViewDoc GetHostFrontWindow()
{
    return PeluView.getActiveViewDoc();
}

Dialog CreateUnboundDialog(std::uint32_t dialogId, std::int32_t style)
{
    constexpr auto hide = [](Dialog dialog) {
        UITCORE.showDialog(dialog, false);
        return 0;
    };
    return UITCORE.createModelessDialog(UITCORE.getResourceContext(),
        LookupKWTDialogName("", dialogId, ""), dialogId, style, hostCallback<hide>(), nullptr);
}

BaseKWTItem::BaseKWTItem(DialogItem item, void* owner)
    : item_(item)
    , owner_(owner)
{
    bind();
}

BaseKWTItem::~BaseKWTItem()
{
    if (!item_)
        return;
    UITCORE.setItemUserData(item_, nullptr);
    UITCORE.setItemNotifyProc(item_, nullptr);
    UITCORE.setItemDestroyProc(item_, nullptr);
    UITCORE.destroyItem(item_);
}

void BaseKWTItem::bind()
{
    if (!item_)
        return;
    UITCORE.setItemUserData(item_, this);
    UITCORE.setItemNotifyProc(item_, hostCallback<notifyObject<DialogItem>>());
    UITCORE.setItemDestroyProc(item_, hostCallback<deleteObject<DialogItem>>());
}

void BaseKWTItem::notify(Notifier notifier)
{
    UITCORE.defaultItemNotify(item_, notifier);
}

DialogItem BaseKWTItem::create(Dialog dialog, KWTRect bounds, const char* type, ItemId id)
{
    constexpr auto initProc = [](DialogItem item) {
        BaseKWTItem* object = objectOf(item);
        if (!object)
            return errCannotInit;
        object->item_ = item;
        return 0;
    };
    PrepareHostForModalDialog();
    item_ = UITCORE.createItem(dialog, id, type, bounds, hostCallback<initProc>(), this);
    bind();
    return item_;
}

BaseKWTEntry::BaseKWTEntry(ListEntry entry)
    : entry_(entry)
    , list_(UITCORE.getEntryList(entry))
{
    PrepareHostForModalDialog();
    bind();
}

BaseKWTEntry::~BaseKWTEntry()
{
    // The entry's destroy procedure must not find this object again.
    UITCORE.setEntryId(entry_, 0);
    UITCORE.destroyEntry(entry_);
}

BaseKWTEntry* BaseKWTEntry::of(ListEntry entry)
{
    return reinterpret_cast<BaseKWTEntry*>(UITCORE.getEntryId(entry));
}

void BaseKWTEntry::bind()
{
    if (!entry_ || !list_)
        return;
    UITCORE.setEntryId(entry_, reinterpret_cast<std::intptr_t>(this));
    UITCORE.setListEntryNotifyProc(list_, hostCallback<notifyObject<ListEntry>>());
    UITCORE.setListEntryDestroyProc(list_, hostCallback<deleteObject<ListEntry>>());
}

void BaseKWTEntry::notify(Notifier notifier)
{
    UITCORE.defaultEntryNotify(entry_, notifier);
}

ListEntry BaseKWTEntry::create(DialogItem list)
{
    PrepareHostForModalDialog();
    list_ = list;
    entry_ = UITCORE.newEntry(list);
    bind();
    return entry_;
}
