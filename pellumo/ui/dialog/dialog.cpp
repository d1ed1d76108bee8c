#include "pellumo/ui/dialog/dialog.h"

#include "pellumo/ui/dialog/resource.h"
#include "pellumo/ui/faults.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"
#include "system/bundle.h"

#include <map>

#define PELU_TABLE_TYPE UITCORETable
#define PELU_ENTRIES "pellumo/api/entries/UITCORE.def"
#include "pellumo/core/table_builder.inc"

using namespace pellumo;
using namespace pellumo::ui;

void DialogRecord::itemChanged(Control& item, Notifier notifier)
{
    if (listener && !listener(item, notifier))
        return;
    if (notifyProc)
        view::callOut([&] { notifyProc(this, notifier); });
    if (notifier->type != userChangedNotifier || (item.id != okItemId && item.id != cancelItemId))
        return;
    if (modal)
        endModal(item.id);
    else
        shown = false;
}

void DialogRecord::askToClose()
{
    const auto held = shared_from_this();
    if (Control* cancel = root->find(cancelItem); cancel && cancel->kind == "button")
        cancel->shared_from_this()->click();
    else if (modal)
        endModal(cancelItemId);
    else
        shown = false;
}

void DialogRecord::moved(const char* notifierType)
{
    NotifierRecord notifier{notifierType};
    if (notifyProc)
        view::callOut([&] { notifyProc(this, &notifier); });
}

void DialogRecord::willGo()
{
    if (destroyProc)
        view::callOut([&] { destroyProc(this); });
    notifyProc = nullptr;
    WindowRecord::willGo();
}

namespace pellumo::ui {
namespace {

constexpr std::int32_t dialogMargin = 12;

const ResourceContext* currentContext = nullptr;
std::map<std::string, std::string> registeredResources;

const std::string* findDialogResource(const ResourceContext* context, const std::string& name)
{
    if (const auto known = registeredResources.find(name); known != registeredResources.end())
        return &known->second;
    const std::string path = "en/dialogs/" + name + ".txt";
    const std::string* file = os::findResource(bundleOf(context), path);
    return file ? file : os::findResource(os::mainBundle(), path);
}

std::shared_ptr<Box> readItems(const ResourceContext* context, const std::string& name)
{
    const std::string* text = findDialogResource(context, name);
    try {
        if (text)
            return readDialogResource(name, *text);
        faultListener()(name + ": there is no such dialog");
    } catch (const MalformedResource& error) {
        faultListener()(name + ": " + error.what());
    }
    return nullptr;
}

// The kit looks for these in every dialog, and a wizard for the first page root that is free.
bool isAlwaysOptional(ItemId id)
{
    return id == okItemId || id == helpItemId || id == "bulb"_id || id - "pr01"_id < 64;
}

std::shared_ptr<DialogRecord> startDialog(const ResourceContext* context, const char* name,
    std::uint32_t resourceId, std::int32_t style, bool modal, DialogInitProc init, void* userData)
{
    const auto dialog
        = openDialog(context, name && *name ? name : std::to_string(resourceId).c_str());
    if (!dialog)
        return nullptr;
    dialog->style = style;
    dialog->modal = modal;
    dialog->userData = userData;
    const bool started
        = !init || view::callOut([&] { return init(dialog.get()) == 0 && !dialog->going; });
    if (!started)
        dialog->destroy();
    return started ? dialog : nullptr;
}

template <class Work> auto withOpen(Dialog dialog, Work work)
{
    return dialog && dialog->root ? work(*dialog) : decltype(work(*dialog))();
}

}

std::shared_ptr<DialogRecord> openDialog(const ResourceContext* context, const char* name)
{
    const std::shared_ptr<Box> root = readItems(context, name);
    if (!root)
        return nullptr;
    const auto dialog = makeWindow<DialogRecord>();
    dialog->title = std::exchange(root->label, {});
    root->margins = {dialogMargin, dialogMargin, dialogMargin, dialogMargin};
    dialog->setRoot(root);
    dialog->fitToContents();
    return dialog;
}

Control* findItem(Control& scope, ItemId id)
{
    Control* found = scope.find(id);
    const auto callsItAbsent
        = [&](Control& each) { return each.origin && each.origin->absent.contains(id); };
    if (!found && !isAlwaysOptional(id) && !scope.find(callsItAbsent))
        faultListener()(
            (scope.origin ? scope.origin->name : "") + ": there is no item '" + nameOfId(id) + "'");
    return found;
}

void installDialogTable()
{
    TableBuilder<UITCORETable> table{0x10000};
#define ENTRY(number, result, name, parameters) table.set(UITCORE.name, toolkit::name);
#include "pellumo/api/entries/UITCORE.def"
#undef ENTRY
}

namespace toolkit {

void copyOut(std::u16string_view text, char16_t* buffer, std::int32_t capacity)
{
    if (capacity > 0)
        buffer[text.copy(buffer, static_cast<std::size_t>(capacity - 1))] = 0;
}

std::u16string textIn(const char16_t* text)
{
    return text ? text : u"";
}

const ResourceContext* getResourceContext()
{
    return currentContext;
}

void setResourceContext(const ResourceContext* context)
{
    currentContext = context;
}

void registerDialogResource(const char* name, const char* text, std::uint32_t length)
{
    registeredResources[name].assign(text, length);
}

void unregisterDialogResource(const char* name)
{
    registeredResources.erase(name);
}

DialogItem addDialogResourceItems(
    DialogItem parent, const ResourceContext* context, const char* name, ItemId rootId)
{
    return ui::with<Box>(parent, [&](Box& box) -> DialogItem {
        const std::shared_ptr<Box> root = box.going ? nullptr : readItems(context, name);
        if (!root)
            return nullptr;
        root->id = rootId;
        root->label.clear();
        box.add(root);
        const DevicePoint size = root->size();
        root->place(
            {box.frame.left, box.frame.top, box.frame.left + size.x, box.frame.top + size.y});
        return root.get();
    });
}

ItemId runModalDialog(const ResourceContext* context, const char* name, std::uint32_t resourceId,
    std::int32_t style, DialogInitProc init, void* userData)
{
    const auto dialog = startDialog(context, name, resourceId, style, true, init, userData);
    if (!dialog)
        return 0;
    const ItemId result = runModal(*dialog);
    dialog->destroy();
    return result;
}

Dialog createModelessDialog(const ResourceContext* context, const char* name,
    std::uint32_t resourceId, std::int32_t style, DialogInitProc init, void* userData)
{
    return startDialog(context, name, resourceId, style, false, init, userData).get();
}

void endModalDialog(Dialog dialog, ItemId result)
{
    withOpen(dialog, [&](DialogRecord& d) { d.endModal(result); });
}

void destroyDialog(Dialog dialog)
{
    destroyWindow(dialog);
}

void* getDialogUserData(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return d.userData; });
}

void setDialogUserData(Dialog dialog, void* userData)
{
    withOpen(dialog, [&](DialogRecord& d) { d.userData = userData; });
}

void setDialogNotifyProc(Dialog dialog, DialogNotifyProc proc)
{
    withOpen(dialog, [&](DialogRecord& d) { d.notifyProc = proc; });
}

void setDialogDestroyProc(Dialog dialog, DialogDestroyProc proc)
{
    withOpen(dialog, [&](DialogRecord& d) { d.destroyProc = proc; });
}

// What items 1 and 2 do follows the dialog's procedure whether that calls this or not.
void defaultDialogNotify(Dialog, Notifier) { }

std::int32_t getDialogStyle(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return d.style; });
}

Window getDialogWindowRef(Dialog dialog)
{
    return dialog;
}

DialogItem getDialogRootView(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return d.root.get(); });
}

void showDialog(Dialog dialog, bool shown)
{
    withOpen(dialog, [&](DialogRecord& d) { shown ? d.show() : void(d.shown = false); });
}

bool isDialogVisible(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return d.shown; });
}

void setDialogEnabled(Dialog dialog, bool enabled)
{
    setItemEnabled(getDialogRootView(dialog), enabled);
}

bool isDialogUpdating(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return !d.root->frozen; });
}

void setDialogUpdating(Dialog dialog, bool updating)
{
    withOpen(dialog, [&](DialogRecord& d) { d.root->frozen = !updating; });
}

KWTRect getDialogBounds(Dialog dialog)
{
    return withOpen(dialog, [](DialogRecord& d) { return narrowed(d.frame); });
}

KWTRect getDialogLocalBounds(Dialog dialog)
{
    const DeviceRect frame = getDialogBounds(dialog).widened();
    return narrowed({0, 0, frame.right - frame.left, frame.bottom - frame.top});
}

void setDialogBounds(Dialog dialog, KWTRect bounds)
{
    withOpen(dialog, [&](DialogRecord& d) { d.frame = bounds.widened(); });
}

void moveDialog(Dialog dialog, std::int32_t left, std::int32_t top)
{
    const KWTRect size = getDialogLocalBounds(dialog);
    const KWTRect corner = narrowed({left, top}); // preferences may hold any number
    setDialogBounds(dialog,
        narrowed({corner.left, corner.top, corner.left + size.right, corner.top + size.bottom}));
}

void setDialogText(Dialog dialog, const char16_t* title)
{
    withOpen(dialog, [&](DialogRecord& d) { d.title = textIn(title); });
}

std::int32_t getDialogTextLength(Dialog dialog)
{
    return withOpen(
        dialog, [](DialogRecord& d) { return static_cast<std::int32_t>(d.title.size()); });
}

void getDialogTextUnicode(Dialog dialog, char16_t* buffer, std::int32_t capacity)
{
    copyOut(dialog ? dialog->title : u"", buffer, capacity);
}

void setDefaultItem(Dialog dialog, ItemId id)
{
    if (getItemById(dialog, id))
        dialog->defaultItem = id;
}

void setCancelItem(Dialog dialog, ItemId id)
{
    if (getItemById(dialog, id))
        dialog->cancelItem = id;
}

}
}
