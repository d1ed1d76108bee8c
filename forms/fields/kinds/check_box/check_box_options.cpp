/*
 * Keeps what buttons export in the array `Opt`, whose item i belongs to widget i. Reading leads
 * from a text to the state of the first item that matches it; writing sets one item, or fills the
 * gaps with what the widgets export at the moment. The position is the sole link between a text
 * and its widget, so code that removes or moves a widget has to do the same to the array. Copies
 * of a field's keys get an array of their own unless the keys are moved.
 */
#include "forms/fields/kinds/check_box/check_box_base.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"

// What the widgets of check boxes and radio buttons export.

CosObj CChkBxBasedField::getOpt()
{
    return readEntry("Opt"_atom);
}

// An item that isn't a text counts as missing: of [(a) 5] the second gives the null object, so
// callers need to test for nothing but null.
CosObj CChkBxBasedField::getOptString(std::uint32_t index)
{
    CosObj options = getOpt();
    CosObj option = IsArray(options) ? Cos.getArrayItem(options, static_cast<std::int32_t>(index))
                                     : Cos.getNullObject();
    return Cos.getObjectType(option) == CosKind::string ? option : Cos.getNullObject();
}

// The first match wins: with [(a) (b) (a)], "a" gives the state for 0 and not the one for 2.
Atom CChkBxBasedField::findOptIndexState(const FormString& exportValue)
{
    CosObj options = getOpt();
    const std::int32_t count = IsArray(options) ? Cos.getArrayLength(options) : 0;
    for (std::int32_t i = 0; i < count; ++i)
        if (CosObj option = getOptString(i);
            !IsNull(option) && FormString::fromCosObj(option) == exportValue)
            return StateAtomForIndex(i);
    return Atom::none;
}

bool CChkBxBasedField::hasOptText(const CAS::Text& exportValue)
{
    return findOptIndexState(FormString::fromText(exportValue.handle())) != Atom::none;
}

// With [(a) (b) (a)], widget 2 of a check box gets the state for 0 and so turns on together with
// widget 0. A radio button that isn't in unison gets the state for 2 and stays distinct.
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

// Has to run before one item is set in a field without options, as rename() does, or the other
// items would be left without a text. Texts that are there already stay.
void CChkBxBasedField::completeOpt()
{
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* widget = getButton(i); widget && IsNull(getOptString(i)))
            setExportValue(widget->getExportValue(), i);
}

// A negative index stands for all buttons.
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

CChkBxBasedWidget* CChkBxBasedField::getButton(std::uint32_t index)
{
    return static_cast<CChkBxBasedWidget*>(getWidget(index));
}

void CChkBxBasedField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    CPDField::copyKeysTo(destination, move, withName);
    CopyDictEntry(getDict(), "Opt"_atom, destination, move);
    // An array that both refer to would change with either of them.
    if (CosObj options = Cos.getDictEntry(destination, "Opt"_atom);
        !move && IsArray(options) && Cos.isIndirect(options))
        Cos.putDictEntry(
            destination, "Opt"_atom, Cos.copyObject(options, Cos.getObjectDoc(destination), false));
    // A button that leaves the others takes the value along if it is its own.
    if (move || !move_ || move_->from != this || move_->takesAll)
        return;
    // Reached when rename() takes one of several buttons away, whose own dictionary is then the
    // destination.
    for (std::uint32_t i = 0; i < getWidgetCount(); ++i)
        if (CChkBxBasedWidget* button = getButton(i);
            button && button->getAnnotDict() == destination)
            for (const Atom key : {"V"_atom, "DV"_atom})
                if (!button->hasStateOf(key))
                    Cos.removeDictEntry(destination, key);
}

void CChkBxBasedField::removeKeys(bool withName)
{
    CPDField::removeKeys(withName);
    Cos.removeDictEntry(getDict(), "Opt"_atom);
}
