#include "forms/fields/kinds/check_box/check_box_base.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/core.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// Value and default value of check boxes and radio buttons.

namespace {

bool meansOff(const FormString& text)
{
    return text.isEmpty() || StateFromText(text) == "Off"_atom;
}

bool isStateOfAny(const std::vector<CosObj>& widgets, Atom state)
{
    return state != Atom::none
        && std::ranges::find(widgets, state, GetDrawnOnState) != widgets.end();
}

// LaTeX writes the octal codes of a text into a name, and pdftk the text itself.
Atom findStateCalled(const std::vector<CosObj>& widgets, Atom value)
{
    const FormString text = StateText(value);
    for (const CosObj widget : widgets)
        if (const Atom state = GetDrawnOnState(widget); state != Atom::none && !text.isEmpty()
            && (ReadableState(StateText(state)) == text
                || MisspelledState(state) == Core.getAtomString(value)))
            return state;
    return Atom::none;
}

// jsPDF gives each box the value of a ticked one, and only the page tells which are empty. No other
// program writes numbers as it does. Chrome takes the tick from the page alone, where a box has
// texts for its states.
bool isEmptyOnPageAlone(CosObj field, const std::vector<CosObj>& widgets)
{
    const auto look = GetDictValueOfType(field, "DA"_atom, CosKind::string);
    const auto shown = GetDictValueOfType(widgets.front(), "AS"_atom, CosKind::name);
    const bool isOfJsPDF = look && FormString::fromCosObj(*look).bytes().ends_with(" 0. g");
    return widgets.size() == 1 && shown && Cos.getNameAtom(*shown) == "Off"_atom
        && (isOfJsPDF || IsArray(GetInheritedEntry(field, "Opt"_atom)))
        && !FormNeedsAppearances(Cos.getObjectDoc(field));
}

// The ticks that a box has kept elsewhere since it was unticked in one of its places, by a program
// that has dated that place alone.
std::vector<CosObj> findOutdatedTicks(const std::vector<CosObj>& widgets)
{
    const auto dateOf = [](CosObj widget) {
        const auto date = GetDictValueOfType(widget, "M"_atom, CosKind::string);
        return date ? std::string{FormString::fromCosObj(*date).bytes()} : "";
    };
    std::vector<CosObj> ticked;
    std::map<Atom, std::string> untickedAt; // by the state that the place would have
    for (const CosObj widget : widgets) {
        const auto shown = GetDictValueOfType(widget, "AS"_atom, CosKind::name);
        if (shown && Cos.getNameAtom(*shown) == "Off"_atom) {
            std::string& last = untickedAt[GetDrawnOnState(widget)];
            last = std::max(last, dateOf(widget));
        } else if (shown) {
            ticked.push_back(widget);
        }
    }
    std::erase_if(ticked,
        [&](CosObj widget) { return dateOf(widget) >= untickedAt[GetDrawnOnState(widget)]; });
    return ticked;
}

// Whether a field of the form says something else than it begins with, as the file came.
bool wasFilledIn(PDDoc document, CosObj form)
{
    std::optional<bool>& known = GetDocScriptState(document, true)->wasFilledInBefore;
    if (!known)
        known = std::ranges::any_of(
            GetArrayItems(Cos.getDictEntry(form, "Fields"_atom)), [](CosObj field) {
                return IsDict(field)
                    && !CosObjectsEquivalent(
                        Cos.getDictEntry(field, "V"_atom), Cos.getDictEntry(field, "DV"_atom));
            });
    return *known;
}

// Some programs write the name of a state as a text, with the mark that names have in files.
Atom withoutSlash(Atom state)
{
    const char* name = state == Atom::none ? "" : Core.getAtomString(state);
    return *name == '/' ? Core.atomFromString(name + 1) : Atom::none;
}

}

// States as values

CosObj CChkBxBasedField::newState(Atom state)
{
    return state == Atom::none ? Cos.getNullObject()
                               : Cos.newName(Cos.getObjectDoc(getDict()), false, state);
}

Atom CChkBxBasedField::stateForText(const FormString& text)
{
    if (const Atom option = findOptIndexState(text); option != Atom::none) {
        // Other programs may name the state otherwise than by its number.
        const CChkBxBasedWidget* widget = getButton(IndexOfState(option).value_or(0));
        const Atom own = widget ? widget->getOnState() : Atom::none;
        return own == Atom::none || IndexOfState(own) ? option : own;
    }
    // The file may have named the state in the other encoding.
    const Atom usual = StateFromText(text);
    const std::string_view name = usual == Atom::none ? "" : Core.getAtomString(usual);
    if (std::ranges::all_of(name, [](char byte) { return static_cast<signed char>(byte) > 0; }))
        return usual;
    Atom state = usual;
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i) {
        const CChkBxBasedWidget* widget = getButton(i);
        const Atom own = widget ? widget->getOnState() : Atom::none;
        if (own == usual)
            return usual;
        if (own != Atom::none && StateText(own) == text)
            state = own;
    }
    return state;
}

CosObj CChkBxBasedField::newValueObject(const FormString& text)
{
    return newState(meansOff(text) ? Atom::none : stateForText(text));
}

Atom CChkBxBasedField::stateOf(CosObj value)
{
    switch (Cos.getObjectType(value)) {
    case CosKind::name:
        return Cos.getNameAtom(value);
    case CosKind::string:
        return stateForText(FormString::fromCosObj(value));
    default:
        return Atom::none;
    }
}

// Reading

CosObj CChkBxBasedField::resolveValue(CosObj value)
{
    if (IsNull(value)) {
        const DocFlagsGuard readingDoesNotCount{getDocument()};
        return newState("Off"_atom);
    }
    if (Cos.getObjectType(value) == CosKind::string)
        if (const Atom meant = withoutSlash(stateOf(value));
            meant == "Off"_atom || isStateOfAny(listWidgetDicts(), meant)) {
            const DocFlagsGuard readingDoesNotCount{getDocument()};
            value = newState(meant);
        }
    if (Cos.getObjectType(value) == CosKind::name)
        if (const auto index = IndexOfState(Cos.getNameAtom(value)))
            if (CosObj option = getOptString(*index); !IsNull(option))
                return option;
    return value;
}

// In an XFA form, being off may be a value too.
CosObj CChkBxBasedField::orXFAOffValue(CosObj value)
{
    const XFANode node = IsOffState(value) ? getXFANode(true) : XFANode{};
    if (IsXFAKindOf(node, classExclGroup))
        return Cos.getNullObject();
    const auto off
        = IsXFAKindOf(node, classFormField) ? AsXFAField(node)->getOffValue() : std::nullopt;
    if (!off)
        return value;
    return newReadText(NewFormStringFromXQString(*off));
}

CosObj CChkBxBasedField::newReadText(const FormString& value)
{
    const DocFlagsGuard readingDoesNotCount{getDocument()};
    return NewStringObject(Cos.getObjectDoc(getDict()), value.bytes());
}

CosObj CChkBxBasedField::getEntry(Atom)
{
    return orXFAOffValue(resolveValue(readEntry("V"_atom)));
}

FormString CChkBxBasedField::getValueKey(FormString::Kind kind)
{
    const CosObj value = getEntry("V"_atom);
    FormString text = MakeValueString(value, kind);
    Cos.releaseObject(value); // which may have been made for the reader
    return text;
}

// The page

// The one state that all widgets show; nothing when they don't agree, or one of them shows none.
// Some programs write the chosen state to all buttons of a group, and only one of them has it.
std::optional<Atom> CChkBxBasedField::findShownState()
{
    struct Shown {
        Atom onState, state;
    };
    std::vector<Shown> widgets;
    Atom chosen = "Off"_atom;
    for (const CosObj widget : listWidgetDicts()) {
        const Atom onState = GetDrawnOnState(widget);
        const auto state = onState == Atom::none
            ? std::nullopt
            : GetDictValueOfType(widget, "AS"_atom, CosKind::name);
        if (!state)
            return std::nullopt;
        widgets.push_back({onState, Cos.getNameAtom(*state)});
        if (widgets.back().state != "Off"_atom)
            chosen = widgets.back().state;
    }
    const bool agree = std::ranges::find(widgets, chosen, &Shown::onState) != widgets.end()
        && std::ranges::all_of(widgets, [&](const Shown& each) {
               return each.onState == chosen ? each.state == chosen : each.state != each.onState;
           });
    return chosen == "Off"_atom || agree ? std::optional{chosen} : std::nullopt;
}

// So LaTeX writes radio buttons of which none is to be chosen at first: each is a field of its own,
// and has the same default.
bool CChkBxBasedField::hasDefaultOfNoButton(const std::vector<CosObj>& widgets, Atom value)
{
    const auto isDefaultOf
        = [&](CosObj field) { return stateOf(Cos.getDictEntry(field, "DV"_atom)) == value; };
    return getType() == "RadioButton"_atom && value != Atom::none && value != "Off"_atom
        && (isDefaultOf(getDict()) || std::ranges::any_of(getNamesakes(), isDefaultOf))
        && !isStateOfAny(getNamesakes(), value) && std::ranges::all_of(widgets, [](CosObj widget) {
               const auto shown = GetDictValueOfType(widget, "AS"_atom, CosKind::name);
               return !shown || Cos.getNameAtom(*shown) == "Off"_atom;
           });
}

void CChkBxBasedField::dropDefaultOfNoButton(Atom value)
{
    const DocFlagsGuard openingIsNoChange{getDocument()};
    std::vector<CosObj> fields = getNamesakes();
    fields.push_back(getDict());
    for (const CosObj field : fields)
        for (const Atom key : {"V"_atom, "DV"_atom})
            if (stateOf(Cos.getDictEntry(field, key)) == value)
                Cos.removeDictEntry(field, key);
}

// Some programs write a value and forget the page: the value counts where it names a state. Others
// tick the page alone, and leave the "Off" that many blank forms have: then what the person sees
// counts, unless the form leaves its looks to the viewer. What somebody has signed stays as it is.
void CChkBxBasedField::takeValueFromPage()
{
    if (move_ || !hasWidgets() || HasXFAForm(getDocument()) || IsSignedPlainForm(getDocument()))
        return;
    takeOnlyState();
    takeStateWithoutLook();
    const Atom value = stateOf(readEntry("V"_atom));
    const std::vector<CosObj> widgets = listWidgetDicts();
    if (isStateOfAny(widgets, value) && isEmptyOnPageAlone(getDict(), widgets)) {
        const DocFlagsGuard openingIsNoChange{getDocument()};
        Cos.removeDictEntry(getDict(), "V"_atom);
        return;
    }
    if (isStateOfAny(widgets, value))
        return showState(widgets, value);
    if (const Atom meant = findStateCalled(widgets, value); meant != Atom::none) {
        const DocFlagsGuard openingIsNoChange{getDocument()};
        Cos.putDictEntry(getDict(), "V"_atom, newState(meant));
        return showState(widgets, meant);
    }
    if (hasDefaultOfNoButton(widgets, value))
        return dropDefaultOfNoButton(value);
    if (value == "Off"_atom && widgets.size() > 1) {
        const DocFlagsGuard openingIsNoChange{getDocument()};
        for (const CosObj widget : findOutdatedTicks(widgets))
            Cos.putDictEntry(widget, "AS"_atom, newState("Off"_atom));
    }
    std::optional<Atom> shown = findShownState();
    if (FormNeedsAppearances(Cos.getObjectDoc(getDict()))) {
        if (value == "Off"_atom)
            return;
        if (const Atom meant = withoutSlash(value);
            shown == "Off"_atom && isStateOfAny(widgets, meant))
            shown = meant;
    }
    if (!shown || *shown == (value == Atom::none ? "Off"_atom : value))
        return;
    if (value == "Off"_atom) // which a script may have written to turn it off
        GetDocScriptState(getDocument(), true)->onByPage.push_back(getFullName().toText());
    const DocFlagsGuard openingIsNoChange{getDocument()};
    StoreFieldValue(
        getDict(), "V"_atom, *shown == "Off"_atom ? Cos.getNullObject() : newState(*shown));
}

// Of LaTeX's radio buttons, each a field of its own, Firefox changes the clicked one alone, or
// its look: the others keep their old value, and all have the default.
void CChkBxBasedField::takeClickedNamesake()
{
    if (getType() != "RadioButton"_atom || IsSignedPlainForm(getDocument()))
        return;
    const Atom value = stateOf(readEntry("V"_atom));
    const auto clicked = std::ranges::find_if(getNamesakes(), [&](CosObj button) {
        const Atom state = GetDrawnOnState(button);
        const auto shown = GetDictValueOfType(button, "AS"_atom, CosKind::name);
        return state != Atom::none && state != value && shown && Cos.getNameAtom(*shown) == state
            && (stateOf(Cos.getDictEntry(button, "V"_atom)) == state
                || stateOf(Cos.getDictEntry(button, "DV"_atom)) == value);
    });
    if (clicked == getNamesakes().end())
        return;
    const DocFlagsGuard openingIsNoChange{getDocument()};
    const Atom state = GetDrawnOnState(*clicked);
    StoreFieldValue(getDict(), "V"_atom, newState(state));
    for (const CosObj widget : listWidgetDicts())
        if (GetDrawnOnState(widget) != state)
            Cos.putDictEntry(widget, "AS"_atom, newState("Off"_atom));
}

// Where one of them is in that state already, it stays the only one: others may be called the same.
// Radio buttons in unison turn on together, and browsers mark one of them alone.
void CChkBxBasedField::showState(const std::vector<CosObj>& widgets, Atom state)
{
    const auto isIn = [&](CosObj widget) {
        const auto shown = GetDictValueOfType(widget, "AS"_atom, CosKind::name);
        return shown && Cos.getNameAtom(*shown) == state && GetDrawnOnState(widget) == state;
    };
    const bool areInUnison = getType() == "RadioButton"_atom && getFlags() & flagRadiosInUnison;
    if (!areInUnison && std::ranges::any_of(widgets, isIn))
        return;
    const DocFlagsGuard openingIsNoChange{getDocument()};
    for (const CosObj widget : widgets)
        Cos.putDictEntry(
            widget, "AS"_atom, newState(GetDrawnOnState(widget) == state ? state : "Off"_atom));
}

// Some programs call the state of a ticked box by another name than its appearance. There is but
// one that they can mean. Most viewers show the box empty: where the form begins with that tick,
// whoever has filled it in there hasn't seen it.
void CChkBxBasedField::takeOnlyState()
{
    const Atom value = stateOf(readEntry("V"_atom));
    if (value == Atom::none || value == "Off"_atom)
        return;
    const std::vector<CosObj> widgets = listWidgetDicts();
    const Atom only = GetDrawnOnState(widgets.front());
    const bool isMeant = std::ranges::all_of(widgets, [&](CosObj widget) {
        const auto state = GetDictValueOfType(widget, "AS"_atom, CosKind::name);
        return state && Cos.getNameAtom(*state) == value && GetDrawnOnState(widget) == only;
    });
    if (!isMeant || only == Atom::none || only == value)
        return;
    const DocFlagsGuard openingIsNoChange{getDocument()};
    const bool isDefault = stateOf(readEntry("DV"_atom)) == value;
    const bool isSeen = !isDefault || !wasFilledIn(getDocument(), getTree().getFormDict());
    if (isDefault)
        Cos.putDictEntry(getDict(), "DV"_atom, newState(only));
    const Atom state = isSeen ? only : "Off"_atom;
    Cos.putDictEntry(getDict(), "V"_atom, newState(state));
    for (const CosObj widget : widgets)
        Cos.putDictEntry(widget, "AS"_atom, newState(state));
}

// Some programs give boxes no look at all, and others tick them by their value alone.
void CChkBxBasedField::takeStateWithoutLook()
{
    const Atom value = stateOf(readEntry("V"_atom)), named = withoutSlash(value),
               state = named == Atom::none ? value : named;
    const std::vector<CosObj> widgets = listWidgetDicts();
    if (getType() != "CheckBox"_atom || widgets.size() != 1 || state == Atom::none
        || state == "Off"_atom || Cos.dictHasKey(widgets.front(), "AP"_atom))
        return;
    const DocFlagsGuard openingIsNoChange{getDocument()};
    Cos.putDictEntry(getDict(), "V"_atom, newState(state));
    Cos.putDictEntry(widgets.front(), "AS"_atom, newState(state));
}

// Changing

bool CChkBxBasedField::setValue(CosObj value, Atom)
{
    if (Cos.getObjectType(value) == CosKind::name && IsHostScriptJapanese())
        return CPDField::setValue(value, "V"_atom);
    return setState(MakeValueString(value, FormString::pdfText), false);
}

bool CChkBxBasedField::changeValue(
    const FormString& exportValue, const std::function<void()>& write)
{
    PDDoc document = getDocument();
    const FieldGuard guard{*this};
    FormsNotificationRecord record;
    record.document = document;
    record.field = this;
    record.value = exportValue.as(FormString::utf16);
    TellOfValue(FormsNotification::FieldValueWillChange, record);
    if (record.result || !guard)
        return false;
    write();
    TellOfValue(FormsNotification::FieldValueDidChange, record);
    RunCalculations(document, guard ? this : nullptr);
    return true;
}

bool CChkBxBasedField::setState(const FormString& value, bool notify)
{
    CosObj present = readEntry("V"_atom);
    const XFANode node = getXFANode(true);
    if (!node) {
        if (meansOff(value))
            return CPDField::setValue(Cos.getNullObject(), "V"_atom);
        // Of the buttons that export the same, the one that is on stays on.
        if (Cos.getObjectType(present) == CosKind::name
            && MakeValueString(resolveValue(present), FormString::pdfText) == value)
            return false;
        return CPDField::setValue(newState(stateForText(value)), "V"_atom);
    }

    CosObj state = newState(stateForText(value));
    if (!value.isEmpty() && CosObjectsEquivalent(state, present))
        return false;
    const auto off
        = IsXFAKindOf(node, classFormField) ? AsXFAField(node)->getOffValue() : std::nullopt;
    const bool turnsOff = value.isEmpty() || (off && NewFormStringFromXQString(*off) == value);
    if (turnsOff) {
        Cos.removeDictEntry(getDict(), "V"_atom);
        return !IsNull(present) && !IsOffState(present);
    }
    const auto write = [&] { Cos.putDictEntry(getDict(), "V"_atom, state); };
    if (notify && !CosObjectsEquivalent(getEntry("V"_atom), state))
        return changeValue(value, write);
    write();
    return true;
}

// Other programs write the default with other capitals than the state that it names.
Atom CChkBxBasedField::defaultState()
{
    const Chosen chosen = findChosen().byDefault;
    const FormString name = StateText(chosen.state);
    if (chosen.widgets.empty() && !meansOff(name))
        for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
            if (const CChkBxBasedWidget* widget = getButton(i);
                widget && StateText(widget->getOnState()).compareNoCase(name) == 0)
                return widget->getOnState();
    return chosen.state;
}

bool CChkBxBasedField::resetToDefault(bool checkPermissions)
{
    PDDoc document = getDocument();
    if (!hasWidgets())
        return CPDField::resetToDefault(checkPermissions);
    if (checkPermissions
        && PDModel.checkDocPermission(document, permissionForm, fillInOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
    if (FindXFAFormOfFields(document))
        return CPDField::resetToDefault(checkPermissions);
    if (IsNameLockedBySignature(document, getFullName()))
        return true;
    const FieldGuard guard{*this};
    CPDField::setValue(newState(defaultState()), "V"_atom);
    if (guard)
        refreshAppearanceStates();
    return true;
}

void CChkBxBasedField::refreshAppearanceStates()
{
    if (ButtonStatesBatch::postpones(*this))
        return;
    forEachTerminal([](CPDField& field) {
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(&field))
            buttons->tellNamesakesOfValue();
    });
    forEachWidget([](CWidget& widget) {
        auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget);
        if (button && !button->getField()->isAppearanceDeferred())
            button->refreshAppearanceState();
    });
}

// The default value

CosObj CChkBxBasedField::getDVKey()
{
    return orXFAOffValue(resolveValue(readEntry("DV"_atom)));
}

FormString CChkBxBasedField::getDVText(FormString::Kind kind)
{
    return MakeValueString(getDVKey(), kind);
}

void CChkBxBasedField::setDVKey(CosObj value)
{
    setDVText(MakeValueString(value, FormString::pdfText));
}

void CChkBxBasedField::setDVFromText(HostText text)
{
    setDVText(FormString::fromText(text));
}

void CChkBxBasedField::setDVText(const FormString& text)
{
    CPDField::setDVKey(newValueObject(text));
}

// Properties

void CChkBxBasedField::getProperties(CAgg& properties)
{
    if (!FindXFAFormOfFields(getDocument()))
        return CPDField::getProperties(properties);
    properties.getEntry("T"_atom) = getFullName();
    properties.getEntry("FT"_atom) = getType();
    if (FormString value = getValueKey(FormString::pdfText); !value.isEmpty())
        properties.getEntry("ValueInCAgg"_atom) = std::move(value);
}

CPDField* CChkBxBasedField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    if (XFAFormOfFields* context = FindXFAFormOfFields(getDocument())) {
        const XFANode node = getXFANode(true);
        const CAgg* entry = properties.find("ValueInCAgg"_atom);
        const FormString value = entry ? CAgg{*entry}.asFormString() : FormString{};
        if (node && context->setFieldValue(*this, node, XQStringFromFormString(value)))
            setState(value, false);
        return guard ? this : nullptr;
    }

    // What the default exports is stored in its place, and may belong to several buttons.
    CosObj former = readEntry("DV"_atom);
    const FormString formerText = getDVText(FormString::pdfText);
    CPDField* result = CPDField::setProperties(properties, widget);
    if (!guard || result != this) // a new field may stand where this one was
        return result;
    if (CosObj stored = readEntry("DV"_atom); !IsNull(stored)) {
        if (!IsNull(former) && MakeValueString(stored, FormString::pdfText) == formerText)
            CPDField::setDVKey(former);
        else
            setDVKey(stored);
    }
    return guard ? this : nullptr;
}

void CChkBxBasedField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = height = fixedFromInt(18);
}
