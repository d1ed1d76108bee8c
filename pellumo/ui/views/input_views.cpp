/*
 * Fills the procedure tables through which outside code makes and drives the views that a person
 * presses, types into or picks from. Each install function sets the entries of one table to
 * functions that take a HostView, reach the control behind it through with<> and read or write
 * that control. What the person does travels the other way: the control runs its onChange or a
 * stored callback, which calls the caller's procedure with its client data. Lists, colour wells
 * and number fields are used as they are, while PropertyButton and TextEntry add behaviour of
 * their own.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/command.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/views/views.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <cmath>

// The views that the person puts something into.

#define PELU_TABLE_TYPE CheckBoxViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/CheckBoxViewProcs.def"
#include "pellumo/core/table_builder.inc"

// Both names are defined anew before each inclusion, so table_builder.inc has to leave them
// undefined when it ends.
#define PELU_TABLE_TYPE ComboBoxViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ComboBoxViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PopupButtonViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/PopupButtonViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PropertyButtonViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/PropertyButtonViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE TextEditViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/TextEditViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE ColorSelectViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ColorSelectViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE LineStyleSelectViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/LineStyleSelectViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE LineWeightSelectViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/LineWeightSelectViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE TextAlignSelectProcsTable
#define PELU_ENTRIES "pellumo/api/entries/TextAlignSelectProcs.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

// A button that runs a command, opens a menu or merely separates its neighbours. It keeps a hold
// on its menu from setMenu() until another menu replaces it or the button goes.
class PropertyButton : public Button {
public:
    static constexpr const char* plural = "property buttons";

    PropertyButton()
        : Button("button")
    {
    }

    Command command;
    Menu menu = nullptr;
    bool separator = false;

    // The new menu is held before the old one is released, because the argument is worked out
    // before releaseMenu runs. Setting the same menu again therefore can't drop its last hold in
    // between. A button that is going stores null, so it takes no hold that nobody would release.
    void setMenu(Menu next) { releaseMenu(std::exchange(menu, going ? nullptr : holdMenu(next))); }

    bool isListed() const override { return !separator; }
    // The command's test is run at every question and not remembered, so the answer can change
    // between two calls without anyone telling the button.
    bool isEnabled() const override { return Button::isEnabled() && command.enabled(true); }
    // A value here is the name of a menu item, so without a menu there is nothing that set() could
    // look up.
    bool takesValue() override { return menu != nullptr; }
    void describeRows(const std::string& indentation, std::string& lines) override
    {
        if (menu)
            lines += describeMenu(menu, indentation);
    }
    void set(const std::string& value) override
    {
        // Only shown items are searched. A missing menu, an unknown name and an item that choose()
        // turns down all end in the same refusal.
        const MenuItem item = menu ? findShownItem(menu, value) : nullptr;
        if (!item || !choose(item))
            refuse("doesn't offer '" + escapeBreaks(value) + "'");
    }
    void click() override
    {
        // The button's own action goes first: with both an action and a menu, a click runs the
        // action and the menu is left to set(). Opening the menu returns early, so that path
        // reports no change from here.
        if (!command.action.proc && menu)
            return popUpMenu(nullptr, menu, 0, 0);
        view::callOut([&] { command.execute(); });
        tellChange();
    }

protected:
    void willGo() override { setMenu(nullptr); }
};

// An edit field that asks the caller about a text once typing ends. The typed text goes to
// validate; if it passes, accepted hears of it, and if not, the last accepted text comes back.
// Meanwhile edited runs while the person types, and keyDown before a key is handled.
class TextEntry : public Edit {
public:
    static constexpr const char* plural = "text entries";

    Callback<ViewProc> edited;
    Callback<ValidateTextProc> validate;
    Callback<ViewTextProc> accepted;
    Callback<ViewKeyProc> keyDown;

    void setText(std::u16string text) override
    {
        // A text that comes in here counts as accepted without being validated. The copy has to be
        // taken before the move below empties the argument.
        lastAccepted_ = text;
        ++callerChanges_;
        Edit::setText(std::move(text));
    }
    bool pressKey(char16_t key, std::int32_t modifiers) override
    {
        view::callOut([&] { keyDown(this, key, modifiers); });
        // The key procedure may have closed the view. The key then counts as handled, so that the
        // base class doesn't work on a view that is going.
        return going || Edit::pressKey(key, modifiers);
    }

protected:
    void typed() override
    {
        view::callOut([&] { edited(this); });
    }
    void typingEnded() override
    {
        // The typed text is recorded before any procedure runs, and the same record serves both
        // validate and accepted. It is destroyed on every way out of this method, so a procedure
        // mustn't keep the pointer.
        const std::unique_ptr<HostTextRecord, void (*)(HostText)> left{
            newTextOf(text()), text::destroyText};
        // The count shows whether validate called setText, even if it set the very text that was
        // there. Suppose "12" was accepted and "12x" is typed: a plain refusal leaves the count
        // alone and "12" returns, but if validate sets "10" the count rises by one and "10" stays.
        const unsigned before = callerChanges_;
        // Without a validating procedure each text is valid. With one that passes, setText() below
        // is given the view's own text, which is how that text becomes the one to fall back on
        // next time.
        const bool valid
            = !validate.proc || view::callOut([&] { return validate(this, left.get()); });
        // The procedure may have put a text of its own in the place of the typed one.
        if (callerChanges_ == before)
            setText(valid ? text() : lastAccepted_);
        // A refused text is never reported as accepted, even when validate put a better one in its
        // place. The check on going comes after the call out, since validate may have closed the
        // view.
        if (!valid || going)
            return;
        view::callOut([&] { accepted(this, left.get()); });
        tellChange();
    }

private:
    std::u16string lastAccepted_;
    unsigned callerChanges_ = 0;
};

// Labels and tooltips that arrive as bytes are in the interface's encoding. A null pointer is read
// as an empty text.
std::u16string fromInterfaceBytes(const char* bytes)
{
    return decodeText(bytes ? bytes : "", getUIEncoding());
}

void setText(HostView view, HostText text)
{
    with<Control>(view, [&](Control& c) { c.setText(std::u16string{unitsOf(text)}); });
}

void getText(HostView view, HostText text)
{
    setUnits(text, with<Control>(view, [](Control& c) { return c.text(); }));
}

void setViewProc(HostView view, ViewProc proc, void* clientData)
{
    // The view is bound in front, so the procedure learns which view changed. There is one
    // onChange for each control, so a later call replaces the earlier procedure.
    with<Control>(view, [&](Control& c) {
        c.onChange = std::bind_front(Callback<ViewProc>{proc, clientData}, view);
    });
}

// For the procedures that get what the view now holds.
template <auto read, class Proc> void setValueProc(HostView view, Proc proc, void* clientData)
{
    with<Control>(view, [&](Control& c) {
        // The value is read when the change happens, not when the procedure is set. View,
        // procedure and client data are captured by copy because the closure outlives this call.
        c.onChange = [=] { Callback<Proc>{proc, clientData}(read(view)); };
    });
}

void clearList(HostView view)
{
    with<List>(view, [](List& l) { l.clear(); });
}

void selectIndex(HostView view, std::int32_t index)
{
    with<List>(view, [&](List& l) { l.selectOnly(l.at(index)); });
}

std::int32_t selectedIndex(HostView view)
{
    // The answer is negative when nothing is selected; alignment() depends on that.
    return with<List>(view, [](List& l) { return l.indexOf(l.selectedAt()); });
}

void installCheckBoxTable()
{
    TableBuilder<CheckBoxViewProcsTable> table{1};
    const auto& procs = CheckBoxViewProcs;
    table.set(procs.create, [](HostView parent, ItemId id) -> HostView {
        return createView<Button>(parent, id, "check");
    });
    table.set(procs.setText, setViewLabel);
    table.set(procs.setChecked,
        [](HostView view, bool on) { with<Button>(view, [&](Button& b) { b.turn(on); }); });
    table.set(procs.isChecked,
        [](HostView view) { return with<Button>(view, [](Button& b) { return b.isOn(); }); });
    table.set(procs.setChangeProc, setViewProc);
}

void installComboBoxTable()
{
    TableBuilder<ComboBoxViewProcsTable> table{1};
    const auto& procs = ComboBoxViewProcs;
    table.set(procs.create, [](HostView parent, ItemId id, bool editable) -> HostView {
        // Both kinds are a List. The caller's flag decides only at creation whether the person may
        // type a text of their own or must pick a row.
        return createView<List>(parent, id, editable ? "combo" : "popup");
    });
    table.set(procs.removeAllItems, clearList);
    table.set(procs.appendItem, [](HostView view, HostText text) {
        with<List>(view, [&](List& l) { l.append(std::u16string{unitsOf(text)}); });
    });
    table.set(procs.setText, setText);
    table.set(procs.getText, getText);
    table.set(procs.setChangeProc, setViewProc);
}

void installPopupButtonTable()
{
    TableBuilder<PopupButtonViewProcsTable> table{1};
    const auto& procs = PopupButtonViewProcs;
    // Being static, it can be used by the lambdas below without a capture, and only lambdas
    // without captures turn into the plain function pointers that a table holds.
    static constexpr auto entryAt = [](HostView view, std::int32_t index) {
        return with<List>(view, [&](List& l) { return l.at(index); });
    };
    table.set(procs.create, [](HostView parent, ItemId id) -> HostView {
        return createView<List>(parent, id, "popup");
    });
    table.set(procs.removeAllItems, clearList);
    // The caller's pointer travels in the entry's id as an integer, and getItemData casts it back.
    // Nothing here follows it, so what it points to stays the caller's business.
    table.set(procs.appendItem, [](HostView view, HostText text, void* data) {
        with<List>(view, [&](List& l) {
            l.append(std::u16string{unitsOf(text)}, reinterpret_cast<std::intptr_t>(data));
        });
    });
    table.set(procs.appendSeparator, [](HostView view) {
        if (const ListEntry entry = with<List>(view, [](List& l) { return l.insert(-1); }))
            entry->separator = true;
    });
    table.set(procs.removeItem, [](HostView view, std::int32_t index) {
        with<List>(view, [&](List& l) { l.remove(l.at(index)); });
    });
    table.set(procs.getItemCount,
        [](HostView view) { return with<List>(view, [](List& l) { return l.count(); }); });
    table.set(procs.getItemData, [](HostView view, std::int32_t index) {
        const ListEntry entry = entryAt(view, index);
        // Null means either that there is no such entry or that its data is null; the caller can't
        // tell the two apart from this answer.
        return entry ? reinterpret_cast<void*>(entry->id) : nullptr;
    });
    table.set(procs.setItemData, [](HostView view, std::int32_t index, void* data) {
        if (const ListEntry entry = entryAt(view, index))
            entry->id = reinterpret_cast<std::intptr_t>(data);
    });
    table.set(procs.selectItem, selectIndex);
    table.set(procs.getSelectedIndex, selectedIndex);
    table.set(procs.setChangeProc, [](HostView view, ViewIndexProc proc, void* clientData) {
        with<List>(view, [&](List& l) {
            // This procedure takes its client data first and then the index, which is looked up at
            // the time of the change. A null procedure is passed over.
            l.onChange = [=] { proc ? proc(clientData, selectedIndex(view)) : void(); };
        });
    });
    table.set(procs.setMenuScrolls, looks<List>);
}

void installPropertyButtonTable()
{
    TableBuilder<PropertyButtonViewProcsTable> table{1};
    const auto& procs = PropertyButtonViewProcs;
    using B = PropertyButton;
    table.set(procs.create,
        [](HostView parent, ItemId id) -> HostView { return createView<B>(parent, id); });
    table.set(procs.setClickProc, [](HostView view, ExecuteProc proc, void* clientData) {
        with<B>(view, [&](B& b) { b.command.action = {proc, clientData}; });
    });
    table.set(procs.setNotifyProc, [](HostView view, TestProc proc, void* clientData) {
        with<B>(view, [&](B& b) { b.command.enabled = {proc, clientData}; });
    });
    table.set(procs.setSeparator, [](HostView view, bool separator, std::int32_t width) {
        with<B>(view, [&](B& b) {
            b.separator = separator;
            // The width counts for a separator alone. Passing false with a width of 40 still sets
            // 0, so a width from an earlier separator doesn't stick to the button.
            b.wantedSize.x = separator ? boundedSize(width) : 0;
        });
    });
    table.set(procs.setValue,
        [](HostView view, bool pressed) { with<B>(view, [&](B& b) { b.turn(pressed); }); });
    table.set(
        procs.getValue, [](HostView view) { return with<B>(view, [](B& b) { return b.isOn(); }); });
    table.set(procs.show, setter<B, &B::visible>);
    table.set(procs.setLabel, [](HostView view, const char* label) {
        with<B>(view, [&](B& b) { b.label = fromInterfaceBytes(label); });
    });
    table.set(procs.setTooltip, [](HostView view, const char* text) {
        with<B>(view, [&](B& b) { b.tooltip = fromInterfaceBytes(text); });
    });
    table.set(procs.setIcon, setter<B, &B::image>);
    table.set(procs.getMenu, getter<B, &B::menu>);
    // This goes through the method and not a plain setter: storing the pointer alone would leave
    // the old menu held and the new one not.
    table.set(procs.setMenu,
        [](HostView view, Menu menu) { with<B>(view, [&](B& b) { b.setMenu(menu); }); });
    table.set(procs.setMenuEntry, looks<B>);
}

void installTextEditTable()
{
    TableBuilder<TextEditViewProcsTable> table{1};
    const auto& procs = TextEditViewProcs;
    using E = TextEntry;
    table.set(procs.create,
        [](HostView parent, ItemId id) -> HostView { return createView<E>(parent, id); });
    table.set(procs.setText, setText);
    table.set(procs.getText, getText);
    // Procedure and client data arrive in separate calls, each filling one half of a Callback.
    // Between the two calls the pair is mixed, so a new procedure could run with the former data.
    table.set(procs.setTypingProc, setter<E, &E::edited, &Callback<ViewProc>::proc>);
    table.set(procs.setTypingData, setter<E, &E::edited, &Callback<ViewProc>::clientData>);
    table.set(procs.setValidateProc, setter<E, &E::validate, &Callback<ValidateTextProc>::proc>);
    table.set(
        procs.setValidateData, setter<E, &E::validate, &Callback<ValidateTextProc>::clientData>);
    table.set(procs.setAcceptedProc, setter<E, &E::accepted, &Callback<ViewTextProc>::proc>);
    table.set(procs.setAcceptedData, setter<E, &E::accepted, &Callback<ViewTextProc>::clientData>);
    table.set(procs.setKeyProc, setter<E, &E::keyDown, &Callback<ViewKeyProc>::proc>);
    table.set(procs.setKeyData, setter<E, &E::keyDown, &Callback<ViewKeyProc>::clientData>);
    table.set(procs.setReadOnly, [](HostView view, bool readOnly) {
        with<E>(view, [&](E& e) { e.typing()->readOnly = readOnly; });
    });
    table.set(procs.setWidth, [](HostView view, std::int32_t width) {
        with<E>(view, [&](E& e) { e.wantedSize.x = boundedSize(width); });
    });
    table.set(procs.setMostWidth, [](HostView view, std::int32_t width) {
        // The limit is applied once, to the size the entry has now. With a limit of 120, an entry
        // 180 wide gets 120 and one 90 wide gets 90, as long as boundedSize lets 120 through. A
        // later setWidth simply replaces the result.
        with<E>(view, [&](E& e) { e.wantedSize.x = std::min(e.size().x, boundedSize(width)); });
    });
    table.set(procs.editProc20, looks<E>);
    table.set(procs.editProc21, looks<E>);
    table.set(procs.editProc22, looks<E>);
    table.set(procs.editProc24, looks<E>);
    table.set(procs.editProc26, looks<E>);
    table.set(procs.editProc36, looks<E>);
    table.set(procs.editProc38, looks<E>);
}

void setColorKind(HostView view, std::int32_t kind)
{
    with<ColourWell>(view, [&](ColourWell& well) {
        // The kind changes nothing but the tooltip. Any number other than 1 and 2, negative ones
        // included, gives the text colour's.
        well.tooltip = kind == 1 ? u"Fill Color" : kind == 2 ? u"Border Color" : u"Text Color";
    });
}

void installColorSelectTable()
{
    TableBuilder<ColorSelectViewProcsTable> table{1};
    const auto& procs = ColorSelectViewProcs;
    table.set(procs.create, [](HostView parent, std::int32_t kind, ItemId id) {
        const HostView view = createView<ColourWell>(parent, id);
        // The same function serves the setColorKind entry, so a new well has its tooltip from the
        // start.
        setColorKind(view, kind);
        return view;
    });
    table.set(procs.setColorKind, setColorKind);
    table.set(procs.setChangeProc, [](HostView view, ColorProc proc, void* clientData) {
        with<ColourWell>(view, [&](ColourWell& well) { well.listen(proc, clientData); });
    });
    table.set(procs.setColour, [](HostView view, const HostColor* color) {
        with<ColourWell>(view, [&](ColourWell& well) { well.write(color); });
    });
    table.set(procs.getColour, [](HostView view, HostColor* color) {
        return with<ColourWell>(view, [&](ColourWell& well) { return well.read(color); });
    });
    table.set(procs.setStyleView, looks<ColourWell>);
}

const LineStyleRecord* selectedStyle(HostView view)
{
    const ListEntry entry = with<List>(view, [](List& l) { return l.selectedAt(); });
    // This is the very pointer that addStyle was given, or null when no row is selected.
    return entry ? reinterpret_cast<const LineStyleRecord*>(entry->id) : nullptr;
}

void removeAllStyles(HostView view)
{
    with<List>(view, [](List& l) {
        l.tooltip = u"Line Style";
        l.clear();
        // This row has to come first, because setStyle picks row 0 when it is given no style. For
        // the same reason creation runs this function too, and an emptied list is never without
        // it.
        l.append(u"No Line");
    });
}

std::u16string nameOfStyle(const LineStyleRecord& style)
{
    constexpr std::string_view names[] = {"Solid", "Dashed", "Beveled", "Inset", "Underline"};
    const char* name = atomName(style.name);
    const std::string_view given = name ? name : "";
    // A style whose name is just the first letter gets the full word: "D" becomes "Dashed". The
    // five initials differ, so at most one fits. Case matters, and other names such as "Dots" are
    // shown as given. A missing name is empty, matches no initial and stays empty.
    const auto found = std::ranges::find_if(
        names, [&](std::string_view each) { return each.substr(0, 1) == given; });
    return widen(found == std::end(names) ? given : *found);
}

void installLineStyleTable()
{
    TableBuilder<LineStyleSelectViewProcsTable> table{1};
    const auto& procs = LineStyleSelectViewProcs;
    table.set(procs.create, [](HostView parent, ItemId id) {
        const HostView view = createView<List>(parent, id, "popup");
        removeAllStyles(view);
        return view;
    });
    table.set(procs.removeAllStyles, removeAllStyles);
    table.set(procs.addStyle, [](HostView view, const LineStyleRecord* style) {
        with<List>(view, [&](List& l) {
            // The row keeps the pointer and not a copy, so the record must live as long as callers
            // may ask for the selected style.
            l.append(nameOfStyle(*style), reinterpret_cast<std::intptr_t>(style));
        });
    });
    table.set(procs.setStyle, [](HostView view, const LineStyleRecord* style, bool mixed) {
        with<List>(view, [&](List& l) {
            // Mixed wins over any style and clears the selection. Otherwise the row is found by
            // its shown name and not by address, so the caller may pass another record of the same
            // name.
            l.selectOnly(mixed ? nullptr : style ? l.findText(nameOfStyle(*style)) : l.at(0));
        });
    });
    table.set(procs.getSelectedStyle, selectedStyle);
    table.set(procs.setChangeProc, setValueProc<selectedStyle>);
}

Fixed lineWeight(HostView view)
{
    // Rounding comes before the cast because a product such as 2.9999 would be cut down to 2 by
    // the cast alone, while this gives 3.
    return with<Number>(
        view, [](Number& n) { return static_cast<Fixed>(std::lround(n.number() * fixedOne)); });
}

void installLineWeightTable()
{
    TableBuilder<LineWeightSelectViewProcsTable> table{1};
    const auto& procs = LineWeightSelectViewProcs;
    table.set(procs.create, [](HostView parent, ItemId id) -> HostView {
        constexpr double heaviest = 12;
        Number* weight = createView<Number>(parent, id, "number");
        // Creation can fail, so the limits are set only on a view that exists, and null goes back
        // to the caller otherwise.
        if (weight) {
            weight->tooltip = u"Line Thickness";
            weight->minimum = 0;
            weight->maximum = heaviest;
        }
        return weight;
    });
    table.set(procs.setWeight, [](HostView view, Fixed weight, bool mixed) {
        with<Number>(view, [&](Number& n) {
            // Selected things with different weights show an empty field. The cast comes before
            // the division to keep the fraction: half of fixedOne is shown as 0.5.
            mixed ? n.setText({}) : n.setNumber(static_cast<double>(weight) / fixedOne);
        });
    });
    table.set(procs.getWeight, lineWeight);
    table.set(procs.setChangeProc, setValueProc<lineWeight>);
    table.set(procs.setStyleView, looks<Number>);
}

std::int32_t alignment(HostView view)
{
    // The rows are numbered 0 to 3, so 4 can't be mistaken for one of them.
    constexpr std::int32_t none = 4;
    const std::int32_t index = selectedIndex(view);
    return index < 0 ? none : index;
}

void installTextAlignTable()
{
    TableBuilder<TextAlignSelectProcsTable> table{1};
    const auto& procs = TextAlignSelectProcs;
    table.set(procs.create, [](HostView parent, ItemId id) -> HostView {
        List* list = createView<List>(parent, id, "popup");
        if (!list)
            return nullptr;
        list->tooltip = u"Alignment";
        // The order is part of the interface: setValue and getValue pass row numbers, so "Center"
        // is 1 because it stands second. Moving a name would change what the numbers mean to
        // callers.
        for (const char16_t* name : {u"Left", u"Center", u"Right", u"Justify"})
            list->append(name);
        return list;
    });
    table.set(procs.setValue, selectIndex);
    table.set(procs.getValue, alignment);
    table.set(procs.setChangeProc, setValueProc<alignment>);
}

}

// The one function here that other files can call. Each installer fills its own table and reads
// none of the others.
void installInputViewTables()
{
    installCheckBoxTable();
    installComboBoxTable();
    installPopupButtonTable();
    installPropertyButtonTable();
    installTextEditTable();
    installColorSelectTable();
    installLineStyleTable();
    installLineWeightTable();
    installTextAlignTable();
}

}
