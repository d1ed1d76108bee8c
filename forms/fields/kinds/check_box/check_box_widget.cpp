/*
 * Ties the on state of a button widget, the name in `onState_`, to the states drawn in its
 * appearance dictionary, to its export value and to the field's `V` and `DV`. Whether a widget is
 * on is worked out from the field's entry, which `hasStateOf` turns into a state name and compares
 * with `onState_`. A new export value chooses a new `onState_`, after which the field normalizes
 * the states of its widgets. Several calls into the field can delete the widget, so a guard is
 * asked after them before a member is touched again.
 */
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string_view>

namespace {

// By style index: check, circle, cross, diamond, square, star.
constexpr std::string_view styleChars = "4l8unH";

// The name of the first state other than "Off".
Atom firstOnState(CosObj states)
{
    // Stays none when `states` is no dictionary or holds nothing but "Off". With the keys Off, Yes
    // and No, the callback skips the first, stores Yes and ends the enumeration by returning
    // false.
    Atom state = Atom::none;
    if (IsDict(states))
        Cos.enumerateEntries(states, hostCallback<[](CosObj key, CosObj, void* found) {
            const Atom name = Cos.getNameAtom(key);
            if (name == "Off"_atom)
                return true;
            *static_cast<Atom*>(found) = name;
            return false;
        }>(),
            &state);
    return state;
}

}

// Works on the bare dictionary, so it can be asked before there is a widget object. Only the
// normal appearance `N` counts.
Atom GetDrawnOnState(CosObj widget)
{
    const CosObj appearances = Cos.getDictEntry(widget, "AP"_atom);
    return IsDict(appearances) ? firstOnState(Cos.getDictEntry(appearances, "N"_atom)) : Atom::none;
}

bool IsWidgetStateCurrentValue(CChkBxBasedWidget& widget)
{
    return widget.hasStateOf("V"_atom);
}

bool IsWidgetStateDefaultValue(CChkBxBasedWidget& widget)
{
    return widget.hasStateOf("DV"_atom);
}

bool CChkBxBasedWidget::hasStateOf(Atom key)
{
    // None is ruled out first: otherwise a field without a state and a widget without one would
    // compare equal, and the widget would count as chosen.
    const Atom state = getButtonField()->stateOf(getButtonField()->readEntry(key));
    return state != Atom::none && state == onState_;
}

// Properties

void CChkBxBasedWidget::getProperties(CAgg& properties, std::uint64_t forSubclasses)
{
    CButtonBasedWidget::getProperties(properties, forSubclasses);
    if (HasXFAForm(getDocument()))
        return;
    properties.getEntry("Style"_atom) = std::int32_t{getStyleChar()};
    const FormString exportValue = getExportValue();
    // The state's name goes along only when it is neither a number nor the text of the export
    // value. With the state "Ja" and the value "Yes" it does; with the state "2" it doesn't, since
    // a number is merely a place in `Opt`.
    if (!IndexOfState(onState_) && StateText(onState_) != exportValue)
        properties.getEntry("OnState"_atom) = onState_;
    properties.getEntry("ExportValue"_atom) = exportValue;
}

void CChkBxBasedWidget::setProperties(const CAgg& properties)
{
    const WidgetGuard guard{*this};
    CButtonBasedWidget::setProperties(properties);
    if (!HasXFAForm(getDocument())) {
        if (const CAgg* style = properties.find("Style"_atom))
            setStyleChar(static_cast<char>(CAgg{*style}.asInt()));
        if (const CAgg* value = properties.find("ExportValue"_atom); value && guard) {
            const FormString text = CAgg{*value}.asFormString();
            const CAgg* state = properties.find("OnState"_atom);
            const Atom name = state ? CAgg{*state}.asAtom() : Atom::none;
            // With the same text and no new name, a field with foreign state names is left as it
            // is. Any other field gets even an equal value set again, which takes it through
            // `normalizeStates`.
            if (text != getExportValue() || (name != Atom::none && name != onState_)
                || !getButtonField()->hasForeignStateNames())
                setExportValue(text, name);
        }
    }
    // Needed without a new export value too, as the properties set above may have changed the
    // field's value.
    if (guard)
        getButtonField()->refreshAppearanceStates();
}

// Puts together "question: answer" for a button of a group. The field's tooltip is the question
// and the readable export value the answer, until a `TU` of the widget's own replaces one of them
// or the whole. With the tooltip "Size" and the export value "L", one of several buttons gives
// "Size: L", an only one "Size".
FormString CChkBxBasedWidget::getTooltip(FormString::Kind kind, bool withGroup)
{
    if (!withGroup)
        return getField()->getTooltip(kind);
    const CosObj parent = Cos.getDictEntry(getAnnotDict(), "Parent"_atom);
    const std::vector<CosObj> siblings = IsDict(parent)
        ? GetArrayItems(Cos.getDictEntry(parent, "Kids"_atom))
        : std::vector<CosObj>{};
    FormString tooltip = getField()->getTooltip(FormString::utf16);
    FormString answer = ReadableState(getExportValue());
    // Other programs may have named each button: by its answer, or by the question that all have.
    if (const auto own = GetDictValueOfType(getAnnotDict(), "TU"_atom, CosKind::string);
        own && getAnnotDict() != getField()->getDict()) {
        const FormString ownText = FormString::fromCosObj(*own);
        // A text that all the kids carry names the group. It takes at least two of them to tell,
        // since an only child's text may as well be its own.
        const bool isOfAll = siblings.size() > 1 && std::ranges::all_of(siblings, [&](CosObj each) {
            const auto name = GetDictValueOfType(each, "TU"_atom, CosKind::string);
            return name && FormString::fromCosObj(*name) == ownText;
        });
        // Beside the field's tooltip "Size", a `TU` of "Size: large" already contains the question
        // and is returned whole, while "large" becomes the answer and gives "Size: large".
        const bool isWhole = tooltip.isEmpty() || ownText.units().starts_with(tooltip.units());
        if (HasXFAForm(getDocument()) || (isWhole && !isOfAll))
            return ownText.as(kind);
        if (isOfAll)
            tooltip = ownText.as(FormString::utf16);
        else
            answer = ownText;
    }
    // Without a question, the answer isn't shown on its own either.
    if (tooltip.isEmpty())
        return tooltip.storedAs(kind);
    if (!HasXFAForm(getDocument()) && siblings.size() > 1)
        tooltip.appendCString(": ").append(answer);
    return tooltip.storedAs(kind);
}

Atom CChkBxBasedWidget::getHighlightMode()
{
    return "T"_atom;
}

// The mode that is asked for is ignored. As the getter answers "T" whatever the dictionary holds,
// the entry is just removed.
void CChkBxBasedWidget::setHighlightMode(Atom)
{
    Cos.removeDictEntry(getAnnotDict(), "H"_atom);
}

void CChkBxBasedWidget::getTextAttributes(TextAttributes& attributes)
{
    CButtonBasedWidget::getTextAttributes(attributes);
    attributes.font = "ZapfDingbats"_atom;
    attributes.fontResource = MapFontNameAlias(attributes.font);
}

void CChkBxBasedWidget::setTextAttributes(const TextAttributes& attributes, std::uint32_t mask)
{
    // The mark is a character of ZapfDingbats, so in another font a check would come out as the
    // digit 4. `maskFont` is added to have the font set even when the caller changes only the size
    // or color.
    TextAttributes ofMark = attributes;
    ofMark.font = "ZapfDingbats"_atom;
    ofMark.fontResource = MapFontNameAlias(ofMark.font);
    CButtonBasedWidget::setTextAttributes(ofMark, mask | maskFont);
}

// The mark

char CChkBxBasedWidget::getStyleChar()
{
    return static_cast<char>(getMKString("CA"_atom, FormString::pdfText).charAt(0));
}

void CChkBxBasedWidget::setStyleChar(char style)
{
    setMKString("CA"_atom, FormString::plain(std::string_view{&style, 1}));
}

// Gives -1 for a character that is none of the styles; "u" is at 3, the diamond.
int CChkBxBasedWidget::getStyleIndex()
{
    const std::size_t index = styleChars.find(getStyleChar());
    return index == styleChars.npos ? -1 : static_cast<int>(index);
}

void CChkBxBasedWidget::setStyleIndex(int index)
{
    // An index out of range, such as the -1 of `getStyleIndex`, becomes 0, the check.
    const bool isStyle = index >= 0 && static_cast<std::size_t>(index) < styleChars.size();
    setStyleChar(styleChars[isStyle ? index : 0]);
}

// The state

FormString CChkBxBasedWidget::getExportValue()
{
    // The `Opt` entry goes before the name, which may be nothing but that entry's number.
    CosObj option = getButtonField()->getOptString(getIndex());
    return IsNull(option) ? StateText(onState_) : FormString::fromCosObj(option);
}

void CChkBxBasedWidget::setExportValue(const FormString& value, Atom stateName)
{
    CChkBxBasedField& field = *getButtonField();
    // Noted before any state gets another name, because the field's value may match no widget
    // afterwards. `normalizeStates` needs it at the end.
    const auto chosen = field.findChosen();
    // While the field is normalizing, foreign names are out of the question, and the states get
    // the field's usual ones.
    const bool isForeign
        = !field.normalizing_ && (stateName != Atom::none || field.hasForeignStateNames());
    const Atom foreign
        = isForeign ? field.foreignStateFor(getIndex(), value, stateName) : Atom::none;
    if (foreign != Atom::none) {
        const WidgetGuard guard{*this};
        // A foreign name doesn't tell the export value, so that goes to the field under this
        // widget's index. Both calls can delete the widget, hence the two checks before `onState_`
        // is set.
        field.completeOpt();
        if (guard)
            field.setExportValue(value.as(FormString::pdfText), getIndex());
        if (!guard)
            return;
        onState_ = foreign;
    } else if (!IsArray(field.getOpt()) && CanNameState(value)) {
        // Without an `Opt` array, a text such as "Yes" can serve as the state's name itself. An
        // empty text or "Off" can't, and takes the branch below.
        onState_ = field.stateForText(value);
    } else {
        const WidgetGuard guard{*this};
        const FormString stored = value.as(FormString::pdfText);
        // The value must be with the field before the state is asked for, as `onStateForWidget`
        // goes by the same index and text.
        field.setExportValue(stored, getIndex());
        if (!guard)
            return;
        onState_ = field.onStateForWidget(getIndex(), stored);
    }
    field.normalizeStates(chosen);
}

Atom CChkBxBasedWidget::findAppearanceState()
{
    return firstOnState(CWidget::getAppearanceEntry("N"_atom, Atom::none));
}

Atom CChkBxBasedWidget::findOnState()
{
    const Atom drawn = findAppearanceState(), present = getAppearanceState();
    // A state that is drawn wins. A widget with no drawn on state but the appearance state "Yes"
    // still answers "Yes"; with "Off" it answers none.
    return drawn == Atom::none && present != "Off"_atom ? present : drawn;
}

void CChkBxBasedWidget::renameAppearanceStates()
{
    const Atom former = findAppearanceState();
    // Nothing moves when there is no drawn state, when it has the right name already, or when
    // there is no new name to give.
    if (former == Atom::none || former == onState_ || onState_ == Atom::none)
        return;

    CosObj appearances = GetOwnDictEntry(getAnnotDict(), "AP"_atom);
    for (const Atom key : {"N"_atom, "R"_atom, "D"_atom}) {
        CosObj states = GetOwnDictEntry(appearances, key);
        if (!IsDict(states) || !Cos.dictHasKey(states, former))
            continue;
        // Fetched before the former key goes, since it can't be looked up afterwards.
        CosObj appearance = Cos.getDictEntry(states, former);
        Cos.removeDictEntry(states, former);
        Cos.putDictEntry(states, onState_, appearance);
    }
    // The appearance state may still have the former name, which no longer leads to an entry.
    refreshAppearanceState();
}

void CChkBxBasedWidget::refreshAppearanceState()
{
    const Atom state = IsWidgetStateCurrentValue(*this) ? onState_ : "Off"_atom;
    // The appearance dictionaries are touched only when the state really changes.
    if (state != getAppearanceState())
        takeStatesIn();
    setAppearanceState(state);
}

void CChkBxBasedWidget::takeStatesIn()
{
    const CosObj appearances = GetOwnDictEntry(getAnnotDict(), "AP"_atom);
    if (IsDict(appearances))
        for (const Atom key : {"N"_atom, "R"_atom, "D"_atom})
            GetOwnDictEntry(appearances, key);
}

void CChkBxBasedWidget::setDefaultChecked(bool checked)
{
    CChkBxBasedField& field = *getButtonField();
    // Naming the base class goes past any override in the button field, which would get an object
    // here that is already a state.
    field.CPDField::setDVKey(field.newState(checked ? onState_ : Atom::none));
}

CChkBxBasedWidget::TriState CChkBxBasedWidget::getTriState()
{
    return IsWidgetStateCurrentValue(*this) ? TriState::on : TriState::off;
}

void CChkBxBasedWidget::toggle()
{
    CChkBxBasedField& field = *getButtonField();
    const FieldGuard guard{field};
    // A chosen widget is switched off by taking the value away. Otherwise `changeValue` gets the
    // export value, along with the step that writes the state into `V`. That state object is made
    // before the call, so it has the name that `onState_` had then.
    const bool changed = IsWidgetStateCurrentValue(*this)
        ? field.CPDField::setValue(Cos.getNullObject(), "V"_atom)
        : field.changeValue(getExportValue(), [&, state = field.newState(onState_)] {
              Cos.putDictEntry(field.getDict(), "V"_atom, state);
          });
    // Changing the value can delete the field, so it is drawn only if it is still there.
    if (changed && guard)
        ShowFieldValue(field);
}
