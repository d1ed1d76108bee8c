/*
 * Keeps the export values of check boxes and radio buttons in line with the names of their states,
 * the `Opt` array and the field's `V` and `DV`. After a change normalizeStates decides whether
 * `Opt` is needed, gives the widgets their export values again, and then makes value, default and
 * appearances follow the new names. What was chosen has to be recorded by findChosen before names
 * change, since it is matched by name. Listeners may delete the field on the way, hence the
 * guards.
 */
#include "forms/fields/check_box_base.h"

#include "forms/appearance/inherited_entries.h"
#include "forms/fields/state_names.h"
#include "forms/host/text.h"
#include "forms/util/pdf_objects.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>

// What the widgets of check boxes and radio buttons export, and which names their states have.

// The Opt array

CosObj CChkBxBasedField::getOpt()
{
    return readEntry("Opt"_atom);
}

namespace {

// Gives the null object for an entry that isn't a string, and when there is no array.
CosObj getStringItem(CosObj options, std::uint32_t index)
{
    CosObj option = IsArray(options) ? Cos.getArrayItem(options, static_cast<std::int32_t>(index))
                                     : Cos.getNullObject();
    return Cos.getObjectType(option) == CosKind::string ? option : Cos.getNullObject();
}

}

CosObj CChkBxBasedField::getOptString(std::uint32_t index)
{
    return getStringItem(getOpt(), index);
}

// The first match wins: in [A, B, A] the value A gives the state for index 0, not 2.
Atom CChkBxBasedField::findOptIndexState(const FormString& exportValue)
{
    CosObj options = getOpt();
    const std::int32_t count = IsArray(options) ? Cos.getArrayLength(options) : 0;
    for (std::int32_t i = 0; i < count; ++i)
        if (CosObj option = getStringItem(options, i);
            !IsNull(option) && NewFormStringFromCosObj(option) == exportValue)
            return StateAtomForIndex(i);
    return Atom::none;
}

bool CChkBxBasedField::hasOptText(const CAS::Text& exportValue)
{
    return findOptIndexState(FormStringFromText(exportValue.handle())) != Atom::none;
}

// Widgets that turn on together must share a state. With [Yes, No, Yes] the third check box takes
// the state for index 0, while a third radio button that isn't in unison takes the one for index
// 2. So does a widget whose value isn't in `Opt`.
Atom CChkBxBasedField::onStateForWidget(std::uint32_t index, const FormString& exportValue)
{
    const bool turnsOnTogether = getType() == "CheckBox"_atom || getFlags() & flagRadiosInUnison;
    const Atom shared = turnsOnTogether ? findOptIndexState(exportValue) : Atom::none;
    return shared != Atom::none ? shared : StateAtomForIndex(index);
}

void CChkBxBasedField::setExportValue(const FormString& value, std::uint32_t index)
{
    Cos.putArrayItem(GetOrCreateArrayEntry(getDict(), "Opt"_atom), static_cast<std::int32_t>(index),
        NewStringObject(Cos.getObjectDoc(getDict()), value.bytes()));
    notifyAttributeChanged("Opt"_atom);
}

// A negative index means all widgets.
void CChkBxBasedField::setWidgetExportValue(const FormString& value, int index)
{
    forEachWidget([&](CWidget& widget) {
        auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget);
        if (button && (index < 0 || button->getIndex() == static_cast<std::uint32_t>(index)))
            button->setExportValue(value);
    });
}

void CChkBxBasedField::setStyleIndex(int index)
{
    forEachWidget([index](CWidget& widget) {
        if (auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget))
            button->setStyleIndex(index);
    });
}

// The cast isn't checked, so the field's widgets have to be of this type. The result may be null,
// which callers test.
CChkBxBasedWidget* CChkBxBasedField::getButton(std::uint32_t index)
{
    return static_cast<CChkBxBasedWidget*>(getWidget(index));
}

// Keeping names, appearances and values in line

// Whether the export values can't be names of the states.
bool CChkBxBasedField::needsOpt()
{
    // Two check boxes that both export "Yes" can share that name, but two radio buttons that must
    // not turn on together can't.
    const bool mustDiffer = getType() == "RadioButton"_atom && !(getFlags() & flagRadiosInUnison);
    std::unordered_set<std::string> names;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i) {
        CChkBxBasedWidget* widget = getButton(i);
        if (!widget)
            continue;
        const FormString exportValue = widget->getExportValue();
        if (!CanNameState(exportValue))
            return true;
        // Brought to one encoding first, so that the same text in two encodings counts as a
        // duplicate.
        const FormString name = CloneFormStringAs(exportValue, FormString::pdfText);
        if (!names.emplace(name.bytes()).second && mustDiffer)
            return true;
    }
    return false;
}

// Records the states in `V` and `DV` together with the widgets that have them, as indexes, which
// still identify the widgets after their states are renamed. Empty while the field is being
// normalized.
CChkBxBasedField::ChosenStates CChkBxBasedField::findChosen()
{
    if (normalizing_)
        return {};
    ChosenStates chosen{{stateOf(readEntry("V"_atom)), {}}, {stateOf(readEntry("DV"_atom)), {}}};
    if (chosen.value.state == Atom::none && chosen.byDefault.state == Atom::none)
        return chosen;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (const CChkBxBasedWidget* widget = getButton(i))
            for (Chosen* each : {&chosen.value, &chosen.byDefault})
                if (widget->getOnState() == each->state)
                    each->widgets.push_back(i);
    return chosen;
}

// The name that what was chosen has now; Atom::none when it is gone.
Atom CChkBxBasedField::renamedState(const Chosen& chosen, bool hadOpt)
{
    if (chosen.state == Atom::none || chosen.state == "Off"_atom)
        return chosen.state;
    if (!chosen.widgets.empty()) {
        // Of several widgets that turned on together, some may have a name of their own now.
        const auto keepsState = [&](std::uint32_t i) {
            const CChkBxBasedWidget* widget = getButton(i);
            return widget && widget->getOnState() == chosen.state;
        };
        if (std::ranges::any_of(chosen.widgets, keepsState))
            return chosen.state;
        // None kept the old name, so the first of them decides the new one.
        const CChkBxBasedWidget* widget = getButton(chosen.widgets.front());
        return widget ? widget->getOnState() : Atom::none;
    }
    if (!hadOpt && !IsArray(getOpt()))
        return chosen.state;
    // A number that no widget had must not come to mean one.
    if (hadOpt && IndexOfState(chosen.state))
        return Atom::none;
    // No widget had this state, so its name is looked up as an export value. If it isn't found, a
    // plain name stays, but a number is dropped: now that there is an `Opt`, it would point to an
    // entry.
    const Atom state = findOptIndexState(StateText(chosen.state));
    return state != Atom::none || IndexOfState(chosen.state) ? state : chosen.state;
}

// Gives each widget what it exports once more. False when a listener deleted the field.
bool CChkBxBasedField::rewriteExportValues(CosObj formerOpt)
{
    // Clears the flag on every way out, but only if the field still exists.
    struct Normalizing {
        CChkBxBasedField& field;
        FieldGuard guard{field};
        ~Normalizing()
        {
            if (guard)
                field.normalizing_ = false;
        }
    } const running{*this};
    normalizing_ = true;
    for (std::uint32_t i = 0; running.guard && i < getWidgetCount(); ++i) {
        CChkBxBasedWidget* widget = getButton(i);
        if (!widget)
            continue;
        // The former array is asked first: when `Opt` has just been removed, the widget itself can
        // no longer tell its entry.
        CosObj former = getStringItem(formerOpt, i);
        widget->setExportValue(
            IsNull(former) ? widget->getExportValue() : NewFormStringFromCosObj(former));
    }
    return bool{running.guard};
}

void CChkBxBasedField::normalizeStates(const ChosenStates& chosen)
{
    // Does nothing when called from within itself, or for either field of a running rename, which
    // normalizes them when the widgets have moved.
    if (normalizing_ || (move_ && (move_->from == this || move_->newName == getFullName())))
        return;
    const FieldGuard guard{*this};
    // The old array and the answer of needsOpt are taken before `Opt` changes, because the export
    // values are read through it.
    CosObj options = getOpt();
    const bool hadOpt = IsArray(options);
    const bool wantsOpt = needsOpt();
    if (wantsOpt)
        GetOrCreateArrayEntry(getDict(), "Opt"_atom);
    else if (hadOpt)
        Cos.removeDictEntry(getDict(), "Opt"_atom);
    if ((wantsOpt || hadOpt) && !rewriteExportValues(options))
        return;

    // Called on the base class by name, so no override is entered. Setting the value may delete
    // the field, so the guard is tested before the default follows.
    if (const Atom state = renamedState(chosen.value, hadOpt); state != chosen.value.state)
        CPDField::setValue(newState(state), "V"_atom);
    if (!guard)
        return;
    if (const Atom state = renamedState(chosen.byDefault, hadOpt); state != chosen.byDefault.state)
        CPDField::setDVKey(newState(state));
    for (std::uint32_t i = 0; guard && i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* widget = getButton(i))
            widget->renameAppearanceStates();
}

CPDField* CChkBxBasedField::rename(const FormString& newName, PDAnnot widget, bool undoable)
{
    if (!hasWidgets())
        return CPDField::rename(newName, widget, undoable);

    // The entries of `Opt` don't move with the widgets.
    std::unordered_map<CosObj, FormString> exportValues;
    // Kept by annotation dictionary, because a widget may have another index in the field it moves
    // to.
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* button = getButton(i))
            exportValues.emplace(button->getAnnotDict(), button->getExportValue());

    const FieldGuard guard{*this};
    CPDField* result;
    {
        // The static move_ is seen by the target field too, which holds back its normalizing while
        // widgets arrive. The outer move is restored at the end, so renames can nest.
        struct Moving {
            Move move;
            const Move* outer = std::exchange(move_, &move);
            ~Moving() { move_ = outer; }
        } const moving{{this, newName}};
        result = CPDField::rename(newName, widget, undoable);
    }
    // This field stays behind with the widgets that didn't move.
    if (guard && result != this)
        normalizeStates();
    auto* buttons = dynamic_cast<CChkBxBasedField*>(result);
    if (!buttons || buttons == this)
        return result;

    const FieldGuard resultGuard{*buttons};
    // Taken before the export values are written, which can rename states.
    const ChosenStates chosen = buttons->findChosen();
    for (std::uint32_t i = 0; resultGuard && i < buttons->getWidgetCount(); ++i) {
        CChkBxBasedWidget* button = buttons->getButton(i);
        const auto moved = button ? exportValues.find(button->getAnnotDict()) : exportValues.end();
        if (moved != exportValues.end() && button->getExportValue() != moved->second)
            buttons->setExportValue(moved->second, i);
    }
    if (!resultGuard)
        return nullptr;
    // Goes from the end, so that removing doesn't shift what is still to be visited: with 5
    // entries and 3 widgets, 4 and 3 go.
    if (CosObj options = buttons->getOpt(); IsArray(options))
        for (std::int32_t i = Cos.getArrayLength(options);
             --i >= static_cast<std::int32_t>(buttons->getWidgetCount());)
            Cos.removeArrayItemAt(options, i); // of widgets that stayed behind
    buttons->normalizeStates(chosen);
    // Null tells the caller that a listener deleted the field.
    return resultGuard ? result : nullptr;
}

void CChkBxBasedField::addWidgetSlot()
{
    CPDField::addWidgetSlot();
    normalizeStates();
}

void CChkBxBasedField::removeWidget(std::uint32_t index)
{
    CPDField::removeWidget(index);
    // The entry goes with its widget, or later ones would export their neighbor's value: without
    // the second of [A, B, C], the third widget moves to index 1 and must find C there.
    if (CosObj options = getOpt(); IsArray(options)) {
        Cos.removeArrayItemAt(options, static_cast<std::int32_t>(index));
        normalizeStates();
    }
}

void CChkBxBasedField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    CPDField::copyKeysTo(destination, move, withName);
    // A move leaves no second owner, so only a copy needs an array of its own below.
    CopyDictEntry(getDict(), "Opt"_atom, destination, move);
    // An array that both refer to would change with either of them.
    if (CosObj options = Cos.getDictEntry(destination, "Opt"_atom);
        !move && IsArray(options) && Cos.isIndirect(options))
        Cos.putDictEntry(
            destination, "Opt"_atom, Cos.copyObject(options, Cos.getObjectDoc(destination), false));
}

void CChkBxBasedField::removeKeys(bool withName)
{
    CPDField::removeKeys(withName);
    Cos.removeDictEntry(getDict(), "Opt"_atom);
}
