/*
 * Carries out the calls by which callers outside the controls make, find, read and change the
 * items of a dialog. Nearly all of them hand an item handle and a small piece of work to `with`,
 * naming the class that the work needs; withText, withTyping and withPicture add a test for calls
 * that fit only some kinds. Numeric values pass through numberOf and setNumber as doubles,
 * whichever number type the caller uses. Frames are widened on the way in and narrowed on the way
 * out. Two things are shared by all dialogs: the image provider and the counter that numbers event
 * handlers.
 */
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialog/resource.h"
#include "pellumo/ui/faults.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <cmath>

namespace pellumo::ui {
namespace {

struct TypeName {
    const char* kind;
    const char* name;
};
constexpr const char* multiLineType = "KWT Text Edit Multi Line Type";
// Searched from the front in both directions, so the order counts. By name, the first row wins:
// "KWT Text Edit Type" makes an "edit" and not a "number", and "KWT List Box Type" makes a "list"
// and not a "table". By kind, "edit" finds its plain row first, so the last row is reached only by
// name.
constexpr TypeName typeNames[] = {{"group", "KWT Item Group Type"}, {"row", "KWT Item Group Type"},
    {"column", "KWT Item Group Type"}, {"gap", "KWT Gap Type"},
    {"static_text", "KWT Text Static Type"}, {"picture", "KWT Picture Static Type"},
    {"button", "KWT Text Push Button Type"}, {"check", "KWT Text Check Box Type"},
    {"radio", "KWT Text Radio Button Type"}, {"edit", "KWT Text Edit Type"},
    {"number", "KWT Text Edit Type"}, {"popup", "KWT Popup List Type"},
    {"combo", "KWT Text Edit Popup Type"}, {"list", "KWT List Box Type"},
    {"table", "KWT List Box Type"}, {"colour", "KWT Color Type"}, {"slider", "KWT Slider Type"},
    {"progress", "KWT Progress Bar Type"}, {"edit", multiLineType}};

// Null until a provider is set; imageByName then goes straight to getIconByName.
ImageProvider imageProvider = nullptr;

// As `with`, for the calls that fit only some kinds.
template <class Work>
auto withFitting(DialogItem item, bool (*fits)(Control&), const char* what, Work work)
{
    return with<Control>(item, [&](Control& control) {
        if (fits(control))
            return work(control);
        // Work never sees a control that failed the test. The fault is recorded on the control,
        // and the caller gets the empty value of whatever type work returns: null, 0, false or an
        // empty string.
        control.fault(std::string{"has no "} + what);
        return decltype(work(control))();
    });
}

template <class Work> auto withText(DialogItem item, Work work)
{
    return withFitting(
        item, [](Control& c) { return c.hasText(); }, "text", work);
}

template <class Work> auto withTyping(DialogItem item, Work work)
{
    // The test has already shown that typing() isn't null, so the second lambda can dereference
    // it.
    return withFitting(
        item, [](Control& c) { return c.typing() != nullptr; }, "text to type",
        [&](Control& c) { return work(*c.typing()); });
}

template <class Work> auto withPicture(DialogItem item, Work work)
{
    // Besides the "picture" kind every Button passes, and makeItem uses that class for "button",
    // "check" and "radio" alike.
    return withFitting(
        item, [](Control& c) { return c.kind == "picture" || dynamic_cast<Button*>(&c); },
        "picture", work);
}

std::int32_t rounded(double value)
{
    // Halves go away from zero, so 2.5 gives 3 and -2.5 gives -3. The clamp comes before the cast
    // because converting a double outside the range of the integer is undefined; 3000000000.0
    // gives 2147483647.
    return static_cast<std::int32_t>(std::clamp<double>(std::round(value), INT32_MIN, INT32_MAX));
}

double numberOf(DialogItem item)
{
    return with<Number>(item, [](Number& n) { return n.number(); });
}

void setNumber(DialogItem item, double value)
{
    with<Number>(item, [&](Number& n) { n.setNumber(value); });
}

}

void addDialogEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    // The exchange hands back the provider that was set before, so a caller can put it back later.
    table.set(ui.setImageProvider,
        [](ImageProvider provider) { return std::exchange(imageProvider, provider); });
    table.set(ui.newColorPicker, [](const ColorPickerRecord* record) {
        // The return type is spelled out so that the result is a plain DialogItem and not a
        // pointer to the derived class.
        return with<ColourWell>(record->item, [&](ColourWell& well) -> DialogItem {
            well.color = record->color;
            well.listen(record->picked, record->clientData);
            return &well;
        });
    });
    table.set(ui.getColorPickerColor, [](DialogItem picker, HostColor* color) {
        return with<ColourWell>(picker, [&](ColourWell& well) { return well.read(color); });
    });
    table.set(ui.setColorPickerColor, [](DialogItem picker, const HostColor* color) {
        with<ColourWell>(picker, [&](ColourWell& well) { well.write(color); });
    });
}

namespace toolkit {

HostImage imageByName(const char* name)
{
    // The provider is foreign code, so it runs inside callOut, and only when there is a name to
    // give it. Its answer comes first; null from it means that getIconByName decides.
    const HostImage provided
        = imageProvider && name ? view::callOut([&] { return imageProvider(name); }) : nullptr;
    return provided ? provided : getIconByName(name);
}

DialogItem getItemById(Dialog dialog, ItemId id)
{
    return findChildItem(getDialogRootView(dialog), id);
}

DialogItem findChildItem(DialogItem parent, ItemId id)
{
    return with<Control>(parent, [&](Control& scope) { return findItem(scope, id); });
}

// Makes an item from its type name and puts it directly below the root of the dialog. Null comes
// back for an unknown type, when init refuses, or when the item was destroyed while init ran.
DialogItem createItem(
    Dialog dialog, ItemId id, const char* type, KWTRect bounds, ItemInitProc init, void* userData)
{
    return with<Control>(getDialogRootView(dialog), [&](Control& root) -> DialogItem {
        // The string_view makes this a comparison of characters, not of addresses; type must not
        // be null.
        const auto known = std::ranges::find(typeNames, std::string_view{type}, &TypeName::name);
        if (known == std::end(typeNames)) {
            faultListener()(root.origin->name + ": there is no type '" + type + "'");
            return nullptr;
        }
        // The result is used without a test, so each kind in typeNames has to be one that makeItem
        // knows. Add a new kind in both places.
        const auto item = makeItem(known->kind);
        // Here two addresses are compared, which works because the table row holds this very
        // constant. That row has the kind "edit", so makeItem has made an Edit and the static cast
        // holds. Two lines are enough for getItemType to report the multi-line type again.
        if (known->name == multiLineType)
            static_cast<Edit&>(*item).lines = 2;
        item->id = id;
        item->origin = root.origin;
        item->userData = userData;
        item->frame = bounds.widened();
        item->pinned = true;
        // The item joins the tree with its id, origin, user data and frame already set, so init
        // can look it up and use it like any other item.
        root.add(item);
        // Anything but 0 from init is a refusal and takes the item out again.
        if (init && !view::callOut([&] { return init(item.get()) == 0; }))
            item->destroy();
        // Init may also have destroyed the item itself, so the flag is asked and not the answer of
        // init. The local shared pointer keeps the object alive for this test even when the tree
        // has let go of it.
        return item->going ? nullptr : item.get();
    });
}

void destroyItem(DialogItem item)
{
    with<Control>(item, [](Control& c) { c.destroy(); });
}

ItemId getItemId(DialogItem item)
{
    return with<Control>(item, [](Control& c) { return c.id; });
}

// The answer is a string literal, which stays valid after the item is gone. Several kinds share a
// name, so the type doesn't always lead back to the same kind: a "number" reports "KWT Text Edit
// Type", from which createItem makes an "edit".
const char* getItemType(DialogItem item)
{
    return with<Control>(item, [](Control& c) {
        // Has to come before the search, since the kind is "edit" for one line and for many.
        if (auto* edit = dynamic_cast<Edit*>(&c); edit && edit->lines > 1)
            return multiLineType;
        const auto known = std::ranges::find(typeNames, c.kind, &TypeName::kind);
        return known == std::end(typeNames) ? "" : known->name;
    });
}

Dialog getItemParentDialog(DialogItem item)
{
    // The cast gives null when the nearest owner is something other than a dialog.
    return with<Control>(item, [](Control& c) { return dynamic_cast<Dialog>(c.nearestOwner()); });
}

DialogItem getParentView(DialogItem item)
{
    // A control that has an owner of its own reports no parent, so a walk upward ends there.
    return with<Control>(item, [](Control& c) { return c.owner ? nullptr : c.parent; });
}

void setViewParent(DialogItem item, DialogItem parent)
{
    // The item moves only when both handles hold, and the new parent has to be a Box: a row,
    // column or group.
    with<Control>(item, [&](Control& c) { with<Box>(parent, [&](Box& box) { box.adopt(c); }); });
}

std::int32_t getChildViewCount(DialogItem item)
{
    return with<Control>(
        item, [](Control& c) { return static_cast<std::int32_t>(c.children.size()); });
}

DialogItem getChildView(DialogItem item, std::int32_t index)
{
    // The range is tested before controlOf is dereferenced. With two children, 0 and 1 give a
    // child while -1 and 2 give null; a count of 0 turns every index away.
    return index >= 0 && index < getChildViewCount(item)
        ? controlOf(item)->children[static_cast<std::size_t>(index)].get()
        : nullptr;
}

void relayoutView(DialogItem item)
{
    // Lays out the whole dialog around the item, not just the part below it. An item outside a
    // dialog is left alone.
    if (const Dialog dialog = getItemParentDialog(item))
        dialog->fitToContents();
}

void* getItemUserData(DialogItem item)
{
    return with<Control>(item, [](Control& c) { return c.userData; });
}

void setItemUserData(DialogItem item, void* userData)
{
    with<Control>(item, [&](Control& c) { c.userData = userData; });
}

void setItemNotifyProc(DialogItem item, ItemNotifyProc proc)
{
    with<Control>(item, [&](Control& c) { c.notifyProc = proc; });
}

void setItemDestroyProc(DialogItem item, ItemDestroyProc proc)
{
    with<Control>(item, [&](Control& c) { c.destroyProc = proc; });
}

void defaultItemNotify(DialogItem item, Notifier notifier)
{
    with<Control>(item, [&](Control& c) { c.notifyOwner(notifier); });
}

void sendItemNotification(DialogItem item, const char* type)
{
    // The record lives on this stack frame, so a notify procedure must not keep the pointer after
    // it returns.
    NotifierRecord notifier{type, item};
    with<Control>(item, [&](Control& c) { c.notify(&notifier); });
}

bool isNotifierType(Notifier notifier, const char* type)
{
    return notifier && notifier->type == type;
}

DialogItem getNotifierItem(Notifier notifier)
{
    return notifier ? notifier->item : nullptr;
}

bool isItemEnabled(DialogItem item)
{
    return with<Control>(item, [](Control& c) { return c.enabled; });
}

void setItemEnabled(DialogItem item, bool enabled)
{
    with<Control>(item, [&](Control& c) { c.enabled = enabled; });
}

void setItemVisible(DialogItem item, bool visible)
{
    with<Control>(item, [&](Control& c) { c.visible = visible; });
}

void activateItem(DialogItem item, bool active)
{
    with<Control>(item, [&](Control& c) {
        // Taking the focus away works only on the control that has it. Without the second test,
        // deactivating one item would clear the focus of another.
        if (active || focusedControl() == &c)
            moveFocus(active ? &c : nullptr);
    });
}

KWTRect getItemBounds(DialogItem item)
{
    return with<Control>(item, [](Control& c) { return narrowed(c.frame); });
}

void setItemBounds(DialogItem item, KWTRect bounds)
{
    with<Control>(item, [&](Control& c) {
        c.frame = bounds.widened();
        c.invalidate();
    });
}

void moveItem(DialogItem item, std::int32_t left, std::int32_t top)
{
    const DeviceRect now = getItemBounds(item).widened();
    // Only the corner of this rectangle matters. It is narrowed first so that the old width and
    // height are added to the corner that will really be used. An item from 10 to 60 across that
    // moves to 200 ends at 250.
    const KWTRect corner = narrowed({left, top});
    setItemBounds(item,
        narrowed({corner.left, corner.top, corner.left + now.right - now.left,
            corner.top + now.bottom - now.top}));
}

std::uint32_t getItemStyle(DialogItem item)
{
    return with<Control>(item, [](Control& c) { return c.style; });
}

void setItemStyle(DialogItem item, std::uint32_t style)
{
    with<Control>(item, [&](Control& c) { c.style = style; });
}

void setItemOption(DialogItem, std::int32_t) { }

void setItemTooltip(DialogItem item, const char16_t* text)
{
    with<Control>(item, [&](Control& c) { c.tooltip = textIn(text); });
}

std::uint32_t addItemHandler(
    DialogItem item, ItemEventKind kind, ItemEventProc proc, void* clientData)
{
    // One counter serves all items, so a number names one handler across dialogs. It is raised
    // before use, so the first handler gets 1.
    static std::uint32_t lastNumber = 0;
    return with<Control>(item, [&](Control& c) {
        c.handlers.push_back({kind, proc, clientData, ++lastNumber});
        c.invalidate();
        return lastNumber;
    });
}

std::uint32_t setDrawProc(DialogItem item, ItemEventProc proc, void* clientData)
{
    return addItemHandler(item, ItemEventKind::draw, proc, clientData);
}

void removeItemHandler(DialogItem item, std::uint32_t handler)
{
    with<Control>(item, [&](Control& c) {
        // Only the handlers of this item are searched; a number that belongs to another item
        // removes nothing.
        std::erase_if(c.handlers, [&](const auto& each) { return each.number == handler; });
        c.invalidate();
    });
}

// The event must not be null, here and in the other event calls below.
void* getEventClientData(ItemEvent event)
{
    return event->clientData;
}

DevicePoint getEventPoint(ItemEvent event)
{
    return event->point;
}

DrawContext getEventPort(ItemEvent event)
{
    return event->port;
}

KWTRect getEventRect(ItemEvent event)
{
    return narrowed(event->rect);
}

ListEntry getEventEntry(ItemEvent event)
{
    return event->entry;
}

char16_t getEventKey(ItemEvent event)
{
    return event->key;
}

void setEventHandled(ItemEvent event)
{
    event->handled = true;
}

void setItemText(DialogItem item, const char16_t* text)
{
    withText(item, [&](Control& c) { c.setText(textIn(text)); });
}

std::int32_t getItemTextLength(DialogItem item)
{
    return withText(item, [](Control& c) { return static_cast<std::int32_t>(c.text().size()); });
}

void getItemTextUnicode(DialogItem item, char16_t* buffer, std::int32_t capacity)
{
    // The text comes back as a value of its own, which lives until copyOut has finished. For an
    // item without text it is empty.
    copyOut(withText(item, [](Control& c) { return c.text(); }), buffer, capacity);
}

void setItemTextLimit(DialogItem item, std::int32_t length)
{
    // Only stores the limit; text that is already longer isn't cut here.
    withTyping(item, [&](Typing& edit) { edit.limit = static_cast<std::size_t>(length); });
}

void selectItemText(DialogItem item)
{
    // The upper end is cut to the length of the text by setItemSelectionRange, so the length
    // needn't be asked first.
    setItemSelectionRange(item, 0, INT32_MAX);
}

void setItemSelectionRange(DialogItem item, std::int32_t from, std::int32_t to)
{
    withTyping(item, [&](Typing& edit) {
        // The end is settled first because the start is then limited by it, which keeps from <= to
        // <= size. In a text of five characters, -3 to 99 selects 0 to 5, and 4 to 2 becomes an
        // empty selection at 2.
        edit.to = std::min(static_cast<std::size_t>(std::max(to, 0)), edit.text.size());
        edit.from = std::min(static_cast<std::size_t>(std::max(from, 0)), edit.to);
    });
}

DevicePoint measureText(DialogItem item, const char16_t* text, std::int32_t width)
{
    return with<Control>(item, [&](Control& c) { return c.measure(textIn(text), width); });
}

bool getItemBooleanValue(DialogItem item)
{
    return with<Button>(item, [](Button& b) { return b.isOn(); });
}

void setItemBooleanValue(DialogItem item, bool on)
{
    with<Button>(item, [&](Button& b) { b.turn(on); });
}

void setItemKnown(DialogItem item, bool known)
{
    with<Button>(item, [&](Button& b) { b.known = known; });
}

std::int32_t getItemIntValue(DialogItem item)
{
    // An item that holds 2.5 reads as 3 here, while the two calls that read fractions keep the
    // half.
    return rounded(numberOf(item));
}

void setItemIntValue(DialogItem item, std::int32_t value)
{
    setNumber(item, value);
}

Fixed getItemFloatValue(DialogItem item)
{
    // Scaled before it is rounded, so the fraction survives: 1.5 becomes one and a half times
    // fixedOne. Values too large for Fixed stop at its ends.
    return rounded(numberOf(item) * fixedOne);
}

void setItemFloatValue(DialogItem item, Fixed value)
{
    // The cast makes this a floating division, so the fraction isn't cut off.
    setNumber(item, static_cast<double>(value) / fixedOne);
}

float getItemRealValue(DialogItem item)
{
    // A float holds whole numbers exactly only up to 16777216, so 16777217 reads as 16777216.
    return static_cast<float>(numberOf(item));
}

void setItemRealValue(DialogItem item, float value)
{
    setNumber(item, value);
}

void setItemMinIntValue(DialogItem item, std::int32_t value)
{
    // Only the bound is stored, here and in the three calls below; each pair writes the same two
    // fields, in whole numbers or in Fixed.
    with<Number>(item, [&](Number& n) { n.minimum = value; });
}

void setItemMaxIntValue(DialogItem item, std::int32_t value)
{
    with<Number>(item, [&](Number& n) { n.maximum = value; });
}

void setItemMinFloatValue(DialogItem item, Fixed value)
{
    with<Number>(item, [&](Number& n) { n.minimum = static_cast<double>(value) / fixedOne; });
}

void setItemMaxFloatValue(DialogItem item, Fixed value)
{
    with<Number>(item, [&](Number& n) { n.maximum = static_cast<double>(value) / fixedOne; });
}

void setItemPrecision(DialogItem item, std::int32_t decimals)
{
    with<Number>(item, [&](Number& n) { n.setDecimals(decimals); });
}

void setItemUnits(DialogItem item, ItemUnits units)
{
    with<Number>(item, [&](Number& n) { n.setUnits(units); });
}

void setItemShowsUnits(DialogItem item, bool shown)
{
    with<Number>(item, [&](Number& n) { n.setShowsUnits(shown); });
}

DialogItem getPictureStatic(DialogItem item)
{
    // The picture is no separate item: the caller gets the same handle back if the item can show
    // one, and null with a fault if it can't.
    return withPicture(item, [](Control& c) { return &c; });
}

DialogItem getPicturePushButton(DialogItem item)
{
    return with<Button>(item, [](Button& b) { return &b; });
}

void setPictureFormat(
    DialogItem item, std::int32_t, std::int32_t width, std::int32_t height, std::int32_t)
{
    // Only the width and height count; the two unnamed numbers are accepted and not used.
    withPicture(item, [&](Control& c) {
        c.pixels = {width, height};
        c.invalidate();
    });
}

void setPictureImage(DialogItem item, HostImage image)
{
    withPicture(item, [&](Control& c) { c.image = image; });
}

void setItemPictureByName(DialogItem item, const char* name)
{
    // The name is looked up inside the work, so the provider isn't called for an item that can't
    // show a picture.
    withPicture(item, [&](Control& c) { c.image = imageByName(name); });
}

void invalidateItem(DialogItem item)
{
    with<Control>(item, [](Control& c) { c.invalidate(); });
}

}
}
