/*
 * Keeps the names of the states, the options, and the value and default in step. findChosen()
 * notes which widgets the value and default mean before something changes; normalizeStates() then
 * decides whether options are needed, lets the widgets export their texts again and translates
 * value and default into the new names. The methods that add, remove or move widgets end in it. It
 * does nothing while it is running already, while a batch postpones it or while the field is being
 * moved, and those who cause such a delay have to see to it later.
 */
#include "forms/fields/kinds/check_box/check_box_base.h"

#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/util/pdf/pdf_objects.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>

// The states of check boxes and radio buttons, whose names, appearances and values belong together.

// Whether the states have names, and some are named otherwise than by what they export. The program
// that made the form knows them by these names. A new widget exports nothing yet.
bool CChkBxBasedField::hasForeignStateNames()
{
    const CosObj options = getOpt();
    const std::uint32_t count = IsArray(options) ? Cos.getArrayLength(options) : 0;
    // More options than widgets means that the positions can't be relied on to match.
    if (count > getWidgetCount())
        return false;
    // Check boxes and buttons in unison may share a name, since they turn on together; other radio
    // buttons may not.
    const bool mustDiffer = getType() == "RadioButton"_atom && !(getFlags() & flagRadiosInUnison);
    bool isAnyForeign = false;
    std::unordered_map<Atom, FormString> names;
    for (std::uint32_t i = 0; i < count; ++i) {
        const CChkBxBasedWidget* widget = getButton(i);
        const Atom state = widget ? widget->getOnState() : Atom::none;
        const CosObj option = getOptString(i);
        if (state == Atom::none || IndexOfState(state) || IsNull(option))
            return false;
        const FormString exportValue = FormString::fromCosObj(option);
        // One name must stand for one text: two check boxes that are both called "j" don't pass
        // with [(Ja) (Nein)].
        const auto [known, isNew] = names.emplace(state, exportValue);
        if (!isNew && (mustDiffer || known->second != exportValue))
            return false;
        // A single difference is enough. "Yes" with the option (OK) is foreign, while "a" with the
        // option (a) isn't, and such options can go.
        isAnyForeign |= StateText(state) != exportValue;
    }
    return isAnyForeign;
}

// Atom::none when no name would do.
Atom CChkBxBasedField::foreignStateFor(
    std::uint32_t index, const FormString& exportValue, Atom wished)
{
    const bool turnsOnTogether = getType() == "CheckBox"_atom || getFlags() & flagRadiosInUnison;
    std::unordered_set<Atom> taken;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i) {
        CChkBxBasedWidget* widget = i == index ? nullptr : getButton(i);
        if (!widget)
            continue;
        // Joins the widget that exports the same, whatever name was wished for, or the two would
        // no longer turn on together.
        if (turnsOnTogether && widget->getExportValue() == exportValue)
            return widget->getOnState();
        taken.insert(widget->getOnState());
    }
    // The wished name goes first, then the export value itself. Numbers are refused because they
    // stand for positions in the options.
    for (const Atom state :
        {wished, CanNameState(exportValue) ? StateFromText(exportValue) : Atom::none})
        if (state != Atom::none && !IndexOfState(state) && !taken.contains(state))
            return state;
    return Atom::none;
}

// Whether the export values can't be names of the states.
bool CChkBxBasedField::needsOpt()
{
    const bool mustDiffer = getType() == "RadioButton"_atom && !(getFlags() & flagRadiosInUnison);
    std::unordered_set<std::string> names;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i) {
        CChkBxBasedWidget* widget = getButton(i);
        if (!widget)
            continue;
        const FormString exportValue = widget->getExportValue();
        if (!CanNameState(exportValue))
            return true;
        // Compared in one encoding, so that the same text written in two ways counts as a
        // duplicate.
        const FormString name = exportValue.as(FormString::pdfText);
        // Two radio buttons that export "Yes" need options and become 0 and 1; two check boxes
        // just share the name.
        if (!names.emplace(name.bytes()).second && mustDiffer)
            return true;
    }
    return false;
}

// Has to be called before the names or options change, since afterwards the old state may no
// longer lead to its widgets. The indexes it notes hold as long as the order of the widgets does.
CChkBxBasedField::ChosenStates CChkBxBasedField::findChosen()
{
    if (normalizing_ || ButtonStatesBatch::postpones(*this))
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
    if (chosen.state == Atom::none || chosen.state == "Off"_atom
        || (chosen.widgets.empty() && hasForeignStateNames()))
        return chosen.state;
    if (!chosen.widgets.empty()) {
        // Of several widgets that turned on together, some may have a name of their own now.
        const auto keepsState = [&](std::uint32_t i) {
            const CChkBxBasedWidget* widget = getButton(i);
            return widget && widget->getOnState() == chosen.state;
        };
        if (std::ranges::any_of(chosen.widgets, keepsState))
            return chosen.state;
        const CChkBxBasedWidget* widget = getButton(chosen.widgets.front());
        return widget ? widget->getOnState() : Atom::none;
    }
    if (!hadOpt && !IsArray(getOpt()))
        return chosen.state;
    // A number that no widget had must not come to mean one.
    if (hadOpt && IndexOfState(chosen.state))
        return Atom::none;
    // No widget had this state, but its text may be among the options: "b" with [(a) (b)] becomes
    // 1. If it isn't, a name stays as it is, while a number is given up, as it would now mean a
    // position.
    const Atom state = findOptIndexState(StateText(chosen.state));
    return state != Atom::none || IndexOfState(chosen.state) ? state : chosen.state;
}

// Gives each widget what it exports once more. False when a listener deleted the field.
bool CChkBxBasedField::rewriteExportValues(CosObj formerOpt)
{
    // The flag keeps findChosen() and normalizeStates() from working on states that are half
    // rewritten. It is reset on every way out, unless the field is gone.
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
        // `formerOpt` may have left the dictionary by now, but its texts are still the ones to
        // export. A widget without such a text exports what it did before.
        CosObj former = IsArray(formerOpt)
            ? Cos.getArrayItem(formerOpt, static_cast<std::int32_t>(i))
            : Cos.getNullObject();
        const bool hadText = Cos.getObjectType(former) == CosKind::string;
        widget->setExportValue(hadText ? FormString::fromCosObj(former) : widget->getExportValue());
    }
    return bool{running.guard};
}

void CChkBxBasedField::normalizeStates(const ChosenStates& chosen)
{
    if (normalizing_ || ButtonStatesBatch::postpones(*this)
        || (move_ && (move_->from == this || move_->newName == getFullName())))
        return;
    const FieldGuard guard{*this};
    const KeptAnswers underNewNames{getDocument()};
    // Has to be asked before the options are touched. Foreign names are kept along with their
    // options, so neither of the next two branches applies to them.
    const bool isForeign = hasForeignStateNames();
    CosObj options = getOpt();
    const bool hadOpt = IsArray(options) && !isForeign;
    const bool wantsOpt = !isForeign && needsOpt();
    // The entry is created or removed before the texts are written, because the choice of a
    // state's name looks into it. `options` still holds the former array.
    if (wantsOpt)
        GetOrCreateArrayEntry(getDict(), "Opt"_atom);
    else if (hadOpt)
        Cos.removeDictEntry(getDict(), "Opt"_atom);
    if ((wantsOpt || hadOpt) && !rewriteExportValues(options))
        return;

    // Possible only now that the widgets have their new names. The base class is called directly,
    // as this is another name for the same choice and not a new one.
    const Atom value = renamedState(chosen.value, hadOpt);
    if (value != chosen.value.state)
        CPDField::setValue(newState(value), "V"_atom);
    if (!guard)
        return;
    if (const Atom state = renamedState(chosen.byDefault, hadOpt); state != chosen.byDefault.state)
        CPDField::setDVKey(newState(state));
    for (std::uint32_t i = 0; guard && i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* widget = getButton(i))
            widget->renameAppearanceStates();
    if (guard && value != chosen.value.state) // it may name a widget now that kept its state
        refreshAppearanceStates();
}

void CChkBxBasedField::addWidgetSlot()
{
    // The slot comes first, as the new widget counts too: a second radio button that exports the
    // same makes options necessary.
    CPDField::addWidgetSlot();
    normalizeStates();
}

void CChkBxBasedField::removeWidget(std::uint32_t index)
{
    // During a move rename() notes the choice itself and calls forgetWhatLeft() when all is done.
    const ChosenStates before = move_ && move_->from == this ? ChosenStates{} : findChosen();
    const FieldGuard guard{*this};
    CPDField::removeWidget(index);
    if (CosObj options = getOpt(); IsArray(options)) {
        // Keeps the later texts with their widgets: without widget 0, [(a) (b) (a)] must become
        // [(b) (a)]. The states can be renamed only after that.
        Cos.removeArrayItemAt(options, static_cast<std::int32_t>(index));
        normalizeStates();
    }
    if (guard)
        forgetWhatLeft(before);
}

// A choice is lost if a widget had it before, the entry still names it, and no widget does now. A
// value that normalizeStates() has renamed differs from the noted one and stays, and so does one
// that never belonged to a widget.
void CChkBxBasedField::forgetWhatLeft(const ChosenStates& before)
{
    const auto isLost = [&](const Chosen& chosen, Atom key) {
        if (chosen.widgets.empty() || stateOf(readEntry(key)) != chosen.state)
            return false;
        for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
            if (const CChkBxBasedWidget* widget = getButton(i);
                widget && widget->getOnState() == chosen.state)
                return false;
        return true;
    };
    const KeptAnswers ofOthers{getDocument()};
    if (isLost(before.byDefault, "DV"_atom))
        CPDField::setDVKey(Cos.getNullObject());
    if (isLost(before.value, "V"_atom))
        CPDField::setValue(Cos.getNullObject(), "V"_atom);
}

// The order is held in three places, `Kids`, `Opt` and `widgets_`, which have to change alike.
void CChkBxBasedField::moveButton(std::uint32_t from, std::uint32_t to)
{
    if (from == to || !getButton(from) || !getButton(to))
        return;
    // The target is the position after the removal: moving 0 to 2 turns [a b c] into [b c] and
    // then [b c a]. Options that are too short are left as they are.
    const auto moveItem = [](CosObj array, std::int32_t source, std::int32_t target) {
        if (!IsArray(array) || std::max(source, target) >= Cos.getArrayLength(array))
            return;
        const CosObj item = Cos.getArrayItem(array, source);
        Cos.removeArrayItemAt(array, source);
        Cos.insertArrayItem(array, target, item);
    };
    // Positions in `Kids` are looked up by the annotation rather than taken from the index of the
    // widget. Both are found before the array changes.
    const CosObj kids = readEntry("Kids"_atom);
    moveItem(kids, FindArrayItemIndex(kids, getButton(from)->getAnnotDict()),
        FindArrayItemIndex(kids, getButton(to)->getAnnotDict()));
    moveItem(getOpt(), static_cast<std::int32_t>(from), static_cast<std::int32_t>(to));

    std::unique_ptr<CWidget> moved = std::move(widgets_[from]);
    widgets_.erase(widgets_.begin() + from);
    widgets_.insert(widgets_.begin() + to, std::move(moved));
    // The indexes must be right before normalizeStates(), which matches widgets and options by
    // them.
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (widgets_[i])
            widgets_[i]->setIndex(i);
    const FieldGuard guard{*this};
    normalizeStates();
    if (guard)
        notifyAttributeChanged("Kids"_atom, getWidget(std::min(from, to)));
}
