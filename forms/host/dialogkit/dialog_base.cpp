#include "forms/host/dialogkit/dialog_base.h"

#include "forms/host/resources/resource_context.h"
#include "forms/host/tables/host_callback.h"

namespace {

BaseKWTDialog* objectOf(Dialog dialog)
{
    return static_cast<BaseKWTDialog*>(UITCORE.getDialogUserData(dialog));
}

BaseKWTItem* objectOf(DialogItem item)
{
    return static_cast<BaseKWTItem*>(UITCORE.getItemUserData(item));
}

BaseKWTEntry* objectOf(ListEntry entry)
{
    return BaseKWTEntry::of(entry);
}

template <class Object> std::int32_t runInit(Object& object)
{
    std::int32_t result = 0;
    return StopErrors([&] { result = object.init(); }) ? errCannotInit : result;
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

BaseKWTDialog::~BaseKWTDialog()
{
    if (!dialog_ || ownedByCreator)
        return;
    UITCORE.setDialogUserData(dialog_, nullptr);
    UITCORE.setDialogNotifyProc(dialog_, nullptr);
    UITCORE.setDialogDestroyProc(dialog_, nullptr);
    UITCORE.destroyDialog(dialog_);
}

ItemId BaseKWTDialog::runModal(std::uint32_t dialogId, const char* name)
{
    const StKWTResourceContext resources;
    PrepareHostForModalDialog();
    ownedByCreator = true;
    initDone_ = false;
    const ItemId result = UITCORE.runModalDialog(UITCORE.getResourceContext(),
        LookupKWTDialogName(name, dialogId, ""), dialogId, 0, hostCallback<KWTDialogInitProc>(),
        this);
    dialog_ = nullptr; // an init that failed early has installed no destroy procedure
    return result;
}

bool BaseKWTDialog::createModeless(std::uint32_t dialogId, std::int32_t style, const char* name)
{
    const StKWTResourceContext resources;
    PrepareHostForModalDialog();
    ownedByCreator = true; // or a failed init would delete the object under its caller
    dialog_ = UITCORE.createModelessDialog(UITCORE.getResourceContext(),
        LookupKWTDialogName(name, dialogId, ""), dialogId, style, hostCallback<KWTDialogInitProc>(),
        this);
    ownedByCreator = !dialog_;
    return dialog_ != nullptr;
}

std::int32_t BaseKWTDialog::init()
{
    PrepareHostForModalDialog();
    UITCORE.setDialogNotifyProc(dialog_, hostCallback<notifyProc>());
    UITCORE.setDialogDestroyProc(dialog_, hostCallback<destroyProc>());
    return 0;
}

void BaseKWTDialog::notify(Notifier notifier)
{
    UITCORE.defaultDialogNotify(dialog_, notifier);
}

Window BaseKWTDialog::getDialogRef() const
{
    return UITCORE.getDialogWindowRef(dialog_);
}

std::int32_t KWTDialogInitProc(Dialog dialog)
{
    BaseKWTDialog* object = objectOf(dialog);
    if (!object)
        return errCannotInit;
    object->dialog_ = dialog;
    const std::int32_t result = runInit(*object);
    object->initDone_ = true;
    return result;
}

void BaseKWTDialog::notifyProc(Dialog dialog, Notifier notifier)
{
    if (const BaseKWTDialog* object = objectOf(dialog); object && !object->initDone_)
        UITCORE.defaultDialogNotify(dialog, notifier);
    else
        notifyObject(dialog, notifier);
}

void BaseKWTDialog::destroyProc(Dialog dialog)
{
    BaseKWTDialog* object = objectOf(dialog);
    if (!object)
        return;
    StopErrors([&] { object->destroyCallback(); });
    if (object->ownedByCreator)
        object->dialog_ = nullptr;
    else
        deleteObject(dialog);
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
        return runInit(*object);
    };
    PrepareHostForModalDialog();
    item_ = UITCORE.createItem(dialog, id, type, bounds, hostCallback<initProc>(), this);
    bind();
    return item_;
}

BaseKWTEntry::BaseKWTEntry(ListEntry entry, void* client)
    : entry_(entry)
    , list_(UITCORE.getEntryList(entry))
    , client_(client)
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

ListEntry BaseKWTEntry::create(DialogItem list, void* client)
{
    PrepareHostForModalDialog();
    list_ = list;
    client_ = client;
    entry_ = UITCORE.newEntry(list);
    bind();
    return entry_;
}
