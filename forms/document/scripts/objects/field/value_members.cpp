/*
 * Lets scripts read and set a field's value, and its name, type, page, rectangle, tooltip and
 * place in the calculation order. Reads go through valueTextOf, which prefers the values of a
 * running EntryTrial to the stored ones. setValue writes into that trial if there is one;
 * otherwise it checks the permissions, stores one or several values by the kind of field, shows
 * the result and only then reports a refusal. Since storing a value can end the field's life, the
 * code asks isAlive or a WidgetGuard before it goes on.
 */
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/strings/number_suffix.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

// What a field holds, what it is called and where it lies.

namespace {

// Without reading thousands of items, which a calculation would do for each row.
bool hasValueOfItem(CChoiceBasedField& list)
{
    // An item is either a text or a pair of value and shown text, so for a pair the first element
    // is compared. With the items (1, Red) and (2, Blue), a V of 2 matches the second, while Blue
    // matches none and is left to GetValueOfItem.
    const CosObj value = list.getEntry("V"_atom), items = list.getOptArray();
    for (std::int32_t i = 0; IsArray(items) && i < Cos.getArrayLength(items); ++i) {
        const CosObj item = Cos.getArrayItem(items, i);
        if (CosObjectsEquivalent(IsArray(item) ? Cos.getArrayItem(item, 0) : item, value))
            return true;
    }
    return false;
}

// Other programs store what a list shows for an item, which no script looks for.
FormString valueOfItem(CPDField& field, const FormString& stored)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    return !list || stored.isEmpty() || hasValueOfItem(*list)
        ? stored
        : FormString::fromText(GetValueOfItem(*list, stored.toText()).handle());
}

FormString valueTextOf(CPDField& field)
{
    // During a trial a script must see what an earlier script set, though the field itself hasn't
    // changed. Fields the trial doesn't know fall through to their stored value.
    if (const EntryTrial* const trial = EntryTrial::getCurrent())
        if (const auto set = trial->values.find(&field); set != trial->values.end())
            return set->second;
    return field.getType() == "Tx"_atom && field.getFlags() & flagRichText
        ? GetPlainValueText(field, FormString::utf16)
        : valueOfItem(field, field.getValueKey(FormString::utf16));
}

// Null clears a value, instead of spelling itself out.
FormString newValueText(const ScriptCall& call)
{
    return call.type() == ScriptType::null ? FormString::plain("") : call.toText();
}

// Null for a field that takes any text.
CChoiceBasedField* asClosedChoice(CPDField& field)
{
    return field.getFlags() & flagEdit ? nullptr : dynamic_cast<CChoiceBasedField*>(&field);
}

// Gives the positions commitSelection takes, and nothing when the key is no item. The whole option
// list is built for each call.
std::vector<std::uint32_t> findItem(CChoiceBasedField& field, const FormString& key)
{
    return FindOptions(field.buildOptionList(FormString::pdfText).options, {key});
}

void getValue(ScriptCall& call)
{
    CPDField* field = FindFieldOf(call);
    if (!field)
        return;
    NoteAskedField(*field);
    // Scripts ask by it whether somebody has signed. Those of barcodes put it among the entries.
    if (field->getType() == "Sig"_atom && IsCalculatingBarcode())
        return call.answer(FormString::plain(""));
    // Several selected items are answered as an array of texts. A single one goes on to
    // NewValueForScripts like the value of any other field.
    if (field->getType() == "ListBox"_atom)
        if (const CosObj items = field->getEntry("V"_atom);
            IsArray(items) && Cos.getArrayLength(items) > 1) {
            std::vector<FormString> values = ValueStringsFromObject(items, FormString::utf16);
            // V is an array here and so equals no item, which means each text that isn't empty is
            // looked up by GetValueOfItem.
            for (FormString& value : values)
                value = valueOfItem(*field, value);
            return call.answer(values);
        }
    call.answer(NewValueForScripts(call.context(), *field, valueTextOf(*field)));
}

// False when none of the texts is an item.
bool setSeveralValues(const ScriptCall& call)
{
    const std::vector<FormString> texts = ScriptArrayToTexts(call.toObject());
    // SetGivenTexts returns the texts it could not use. One refused out of three still counts as
    // success; three out of three doesn't.
    return SetGivenTexts(FieldOf(call), texts).size() < texts.size();
}

// Scripts that turn buttons off by a word of their own go on. The person learns why that does
// nothing.
void setButtons(CChkBxBasedField& buttons, const FormString& text)
{
    if (!SetGivenTexts(buttons, {text}).empty()) {
        const std::string name = buttons.getFullName().toText().utf8();
        ESHFT.printToConsole(
            (name + " does not take '" + text.toText().utf8() + "', and keeps its value").c_str());
    }
}

// A text is cut to the field's length. A number would be another one then: it is rounded, and keeps
// its whole digits. Amounts with groups and a currency, and dates, are read by the field's own
// script.
void fitLength(CTextField& field, bool isNumber, FormString& text)
{
    const std::size_t most = field.getMaxLen();
    // A limit of 0 means there is none.
    if (most == 0 || static_cast<std::size_t>(text.charCount()) <= most)
        return;
    const TypedFormat format = GetTypedFormat(field);
    const std::optional<double> number = readNumericText(text.toText().utf8());
    // What can't be rounded is cut only in a plain text field. With another format it stays whole,
    // as a cut date or amount would no longer be readable for the field's script.
    if (!number || !(isNumber || format == TypedFormat::number)) {
        if (format == TypedFormat::text)
            text.keepChars(static_cast<int>(most));
        return;
    }
    std::string rounded;
    // Tries ever fewer decimals until the text fits. With a limit of 5, 3.14159 gives 3.14159,
    // then 3.1416, then 3.142, which is kept. With a limit of 4, 123456 never fits and stays
    // 123456. More decimals than the limit could not fit anyway, and 20 bounds the work.
    for (auto decimals = static_cast<int>(std::min<std::size_t>(most, 20)); decimals >= 0;
         --decimals) {
        rounded = FormatString("%.*f", decimals, *number);
        // Zeros go only behind a point, or 100 would shrink to 1. The point itself goes next if
        // nothing follows it.
        if (rounded.find('.') != rounded.npos)
            rounded.erase(rounded.find_last_not_of('0') + 1);
        if (rounded.ends_with('.'))
            rounded.pop_back();
        if (rounded.size() <= most)
            break;
    }
    // A tiny negative number can round away to -0: with a limit of 5, -0.00001 does so at four
    // decimals.
    text = FormString::plain(rounded == "-0" ? "0" : rounded.c_str());
}

// False for a text that is none of the field's items.
bool setOneValue(const ScriptCall& call)
{
    FormString text = newValueText(call);
    CPDField& field = FieldOf(call);
    // A closed list takes nothing but its items, so an unknown text changes nothing and makes
    // setValue fail.
    if (CChoiceBasedField* choice = asClosedChoice(field)) {
        const std::vector<std::uint32_t> item = findItem(*choice, text);
        if (!item.empty())
            choice->commitSelection(item);
        return !item.empty();
    }
    // A refused text has been reported on the console by then, so true is returned and the script
    // runs on.
    if (auto* buttons = dynamic_cast<CChkBxBasedField*>(&field)) {
        setButtons(*buttons, text);
        return true;
    }
    if (auto* textField = dynamic_cast<CTextField*>(&field))
        fitLength(*textField, call.type() == ScriptType::number, text);
    field.setValueText(text);
    return true;
}

void setValue(ScriptCall& call)
{
    // Without a field, or when the calculation doesn't count, the assignment is passed over
    // without an error.
    if (!FindFieldOf(call) || !DoesCalculationCount())
        return;
    // The trial only notes the text, and a later one for the same field replaces it. Returning
    // here keeps the field, its appearance and the permission checks out of it.
    if (EntryTrial* const trial = EntryTrial::getCurrent()) {
        const FormString text = newValueText(call);
        trial->values.insert_or_assign(&FieldOf(call), text);
        return;
    }
    RequireFillingIn(call);
    if (ESHFT.getCurrentContext() && !MaySetValueNow(call))
        call.fail();

    bool isAccepted = true;
    // An array with one element takes the other way, as a single text.
    if (call.type() == ScriptType::object && FieldOf(call).getFlags() & flagMultiSelect
        && ESHFT.getArrayLength(call.toObject()) > 1)
        isAccepted = setSeveralValues(call);
    else
        isAccepted = setOneValue(call);
    // The field is shown again even after a refusal, which is why the failure waits until below.
    if (call.isAlive())
        ShowFieldValue(FieldOf(call));
    if (!isAccepted)
        call.fail();
}

void getValueAsString(ScriptCall& call)
{
    CPDField* field = FindFieldOf(call);
    if (!field)
        return;
    NoteAskedField(*field);
    call.answer(valueTextOf(*field));
}

void getDefaultValue(ScriptCall& call)
{
    if (CPDField* field = FindFieldOf(call))
        call.answer(
            NewValueForScripts(call.context(), *field, field->getDVText(FormString::utf16)));
}

void setDefaultValue(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const FormString text = newValueText(call);
    CPDField& field = FieldOf(call);
    // Checked before anything is stored, so a default that is no item leaves the old one in place.
    if (CChoiceBasedField* choice = asClosedChoice(field);
        choice && findItem(*choice, text).empty())
        call.fail();
    field.setDVText(text);
}

void getName(ScriptCall& call)
{
    FormString name = FieldOf(call).getFullName();
    // An object for one widget carries its index in the name: the widget with index 1 of "Total"
    // is "Total.1". An object for the whole field gets the plain name.
    if (const CWidget* widget = FindOwnWidgetOf(call))
        AppendNumberSuffix(name, static_cast<std::int32_t>(widget->getIndex()), '.');
    call.answer(name);
}

void getType(ScriptCall& call)
{
    call.answer(FieldOf(call).getScriptTypeName());
}

void getIsSivornField(ScriptCall& call)
{
    call.answer(IsSivornField(FieldOf(call).getDict()));
}

void getPage(ScriptCall& call)
{
    CPDField& field = FieldOf(call);
    // One widget is answered as a single number, several as an array in widget order, and a field
    // without widgets as an empty array.
    if (FindOwnWidgetOf(call) || field.getWidgetCount() == 1)
        return call.answer(WidgetOf(call).getPageIndex());
    std::vector<double> pages;
    if (field.hasWidgets())
        field.forEachWidget([&](CWidget& widget) { pages.push_back(widget.getPageIndex()); });
    call.answer(pages);
}

// To the page as it is shown.
FixedMatrix pageMatrixOf(const CWidget& widget)
{
    const HeldPage page
        = HeldPage::own(PDModel.acquirePage(widget.getDocument(), widget.getPageIndex()));
    return PDModel.getPageDefaultMatrix(page.get());
}

void getRect(ScriptCall& call)
{
    const CWidget& widget = WidgetOf(call);
    const auto [left, top, right, bottom]
        = Mapped(PDModel.getAnnotRect(widget.getAnnot()), pageMatrixOf(widget));
    // Fixed numbers have 16 bits of fraction, so 4718592 / 65536 is 72 points. Dividing by a
    // double keeps the fraction.
    constexpr double one = fixedOne;
    call.answer(std::vector{left / one, top / one, right / one, bottom / one});
}

void setRect(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const auto rect = ScriptArrayToRect(call.toObject());
    if (!rect)
        call.fail();
    CWidget& widget = WidgetOf(call);
    FixedMatrix matrix = pageMatrixOf(widget);
    // getRect maps from the annotation's space to the shown page, so the way back needs the
    // inverse.
    PeluSupport.invertMatrix(&matrix, &matrix);
    const FixedRect box = Mapped(*rect, matrix);
    // An unchanged box ends here, without touching the widget or drawing a barcode anew.
    if (box == PDModel.getAnnotRect(widget.getAnnot()))
        return;
    const WidgetGuard guard{widget};
    widget.setRect(box);
    // A symbol that is stretched over another box doesn't scan.
    if (guard && widget.getField()->getType() == "Barcode"_atom)
        widget.regenerateAppearance();
}

CPDField& fieldWithValue(const ScriptCall& call)
{
    // Push buttons hold no value, so "required" makes no sense for them and is refused.
    if (FieldOf(call).getType() == "Button"_atom)
        call.fail();
    return FieldOf(call);
}

void invalidateWidgets(const ScriptCall& call)
{
    // Runs after "readonly" has changed. Without a page view nothing is on screen to repaint.
    if (const PageView pageView = call.isAlive() ? call.findPageView() : nullptr)
        FieldOf(call).forEachWidget(
            [&](CWidget& widget) { InvalidateAnnot(pageView, widget.getAnnot()); });
}

void getUserName(ScriptCall& call)
{
    CWidget* widget = FindOwnWidgetOf(call);
    call.answer(widget ? widget->getTooltip(FormString::utf16)
                       : FieldOf(call).getTooltip(FormString::utf16));
}

void getSubmitName(ScriptCall& call)
{
    call.answer(FieldOf(call).getMappingName(FormString::utf16));
}

template <void (CPDField::*set)(const FormString&)> void setText(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const FormString text = call.toText();
    (FieldOf(call).*set)(text);
}

void getCalcOrderIndex(ScriptCall& call)
{
    const CalcOrderList& order = GetCalcOrderList(FieldOf(call).getDocument());
    call.answer(order.indexOfName(FieldOf(call).getFullName()));
}

// The field comes to stand in front of the one that has this place now.
void setCalcOrderIndex(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const std::int32_t place = call.toInt();
    CalcOrderList& order = GetCalcOrderList(FieldOf(call).getDocument());
    const std::int32_t present = order.indexOfName(FieldOf(call).getFullName());
    // A field that isn't in the order is not added by this, and its own place needs no move.
    if (present < 0 || place < 0 || place == present)
        return;
    order.insertField(place, &FieldOf(call));
    // The field is in the list twice now, and its old entry has moved up by one if the new one
    // went in before it. In A B C D, moving D from 3 to 1 gives A D B C D, and 4 is removed.
    // Moving A from 0 to 2 gives A B A C D, and 0 is removed, which leaves B A C D.
    order.removeAt(present > place ? present + 1 : present);
}

void getDelay(ScriptCall& call)
{
    call.answer(FieldOf(call).isAppearanceDeferred());
}

void setDelay(ScriptCall& call)
{
    FieldOf(call).setAppearanceDeferred(call.toBool());
}

void getDoc(ScriptCall& call)
{
    call.answer(ESHFT.getDocObject(FieldOf(call).getDocument()));
}

void getArray(ScriptCall& call)
{
    if (ESHFT.getArrayLength(call.arguments()) != 0)
        FailScriptCall(ScriptError::refusedArgument);
    const ScriptObject array = NewScriptArray(call.context(), {});
    // A call without a field answers the empty array; a negative result means the fields could not
    // be added.
    if (CPDField* field = FindFieldOf(call);
        field && AppendTerminalFieldObjects(call.context(), call.object(), field, array, 0) < 0)
        call.fail();
    call.answer(array);
}

// "required" goes through fieldWithValue to leave out push buttons, while "readonly" takes any
// field and repaints its widgets.
constexpr ScriptMember valueMembers[] = {
    Property<getValue, setValue>("value"),
    ReadOnly<getValueAsString>("valueAsString"),
    Property<getDefaultValue, setDefaultValue>("defaultValue"),
    ReadOnly<getName>("name"),
    ReadOnly<getType>("type"),
    ReadOnly<getIsSivornField>("isSivornField"),
    ReadOnly<getPage>("page"),
    Property<getRect, setRect>("rect"),
    FlagProperty<fieldWithValue, flagRequired>("required"),
    FlagProperty<FieldOf<>, flagReadOnly, invalidateWidgets>("readonly"),
    Property<getUserName, setText<&CPDField::setTooltip>>("userName"),
    Property<getSubmitName, setText<&CPDField::setMappingName>>("submitName"),
    Property<getCalcOrderIndex, setCalcOrderIndex>("calcOrderIndex"),
    Property<getDelay, setDelay>("delay"),
    ReadOnly<getDoc>("doc"),
    Method<getArray>("getArray"),
};

}

std::span<const ScriptMember> FieldValueMembers()
{
    return valueMembers;
}
