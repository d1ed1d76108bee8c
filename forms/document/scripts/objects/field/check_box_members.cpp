#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"

// What check boxes and radio buttons have.

namespace {

constexpr const char* styles[] = {"check", "circle", "cross", "diamond", "square", "star"};

CChkBxBasedField& boxField(const ScriptCall& call)
{
    return FieldOf<CChkBxBasedField>(call);
}

CPDField& radioField(const ScriptCall& call)
{
    return FieldOfType(call, {"RadioButton"_atom});
}

void getStyle(ScriptCall& call)
{
    const int index = WidgetOf<CChkBxBasedWidget>(call).getStyleIndex();
    call.answer(index < 0 ? "" : styles[index]);
}

void setStyle(ScriptCall& call)
{
    RequireChangeAllowed(call);
    boxField(call);
    const auto index = static_cast<int>(IndexOfWord(call, styles, call.toString()));
    ChangeWidgets(call,
        [&](CWidget& widget) { static_cast<CChkBxBasedWidget&>(widget).setStyleIndex(index); });
}

void getExportValues(ScriptCall& call)
{
    std::vector<FormString> values;
    boxField(call).forEachWidget([&](CWidget& widget) {
        if (auto* box = dynamic_cast<CChkBxBasedWidget*>(&widget))
            values.push_back(box->getExportValue());
    });
    call.answer(values);
}

// An empty one leaves its widget as it is.
void changeExportValues(const ScriptCall& call, ScriptObject array)
{
    std::vector<FormString> values = ScriptArrayToTexts(array);
    values.resize(std::min<std::size_t>(values.size(), boxField(call).getWidgetCount()));
    for (int i = 0; i < std::ssize(values) && call.isAlive(); ++i) {
        if (IsUILanguageJapanese())
            values[i].convertTo(FormString::uiEncoding);
        if (!values[i].isEmpty())
            boxField(call).setWidgetExportValue(values[i], i);
    }
    RedrawField(call);
}

void setExportValues(ScriptCall& call)
{
    RequireChangeAllowed(call);
    boxField(call);
    changeExportValues(call, call.toObject());
}

// It fails as the property does.
void setExportValuesByMethod(ScriptCall& call)
{
    ScriptObject array = nullptr;
    call.parse({{"oExport", array, Parameter::required}});
    RequireChangeAllowed(call);
    if (!array || !dynamic_cast<CChkBxBasedField*>(FindFieldOf(call)))
        FailScriptCall(ScriptError::cannotSet);
    call.reportHostErrorsAs(ScriptError::cannotSet);
    changeExportValues(call, array);
}

void setRadiosInUnison(ScriptCall& call)
{
    RequireChangeAllowed(call);
    if (!dynamic_cast<CChkBxBasedField*>(FindFieldOf(call)))
        FailScriptCall(ScriptError::cannotGet);
    call.reportHostErrorsAs(ScriptError::hostError);
    SetFieldFlag<FieldOf<>, flagRadiosInUnison>(call);
    if (call.isAlive())
        boxField(call).normalizeStates();
}

// The widget that a method means, which only the object of a whole field has to be told; null when
// there is no such.
CChkBxBasedWidget* parseBox(const ScriptCall& call, std::optional<Parameter> second = {})
{
    boxField(call);
    std::int32_t index = 0;
    std::vector<Parameter> parameters{
        {"nWidget", index, FindOwnWidgetOf(call) ? Parameter::optional : Parameter::required}};
    if (second)
        parameters.push_back(*second);
    call.parse(parameters);
    CWidget* own = FindOwnWidgetOf(call);
    return dynamic_cast<CChkBxBasedWidget*>(own ? own : boxField(call).getWidget(index));
}

template <bool (*test)(CChkBxBasedWidget&)> void askBox(ScriptCall& call)
{
    CChkBxBasedWidget* box = parseBox(call);
    if (box)
        NoteAskedField(*box->getField());
    call.answer(box && test(*box) ? 1 : 0);
}

void defaultIsChecked(ScriptCall& call)
{
    RequireChangeAllowed(call);
    bool checked = true;
    if (CChkBxBasedWidget* box = parseBox(call, Parameter{"bIsDefaultChecked", checked}))
        box->setDefaultChecked(checked);
}

void checkThisBox(ScriptCall& call)
{
    boxField(call);
    RequireFillingIn(call);
    if (ESHFT.getCurrentContext() && !MaySetValueNow(call))
        FailScriptCall(ScriptError::notPossibleNow);
    bool checked = true;
    if (CChkBxBasedWidget* box = parseBox(call, Parameter{"bCheckIt", checked});
        box && IsWidgetStateCurrentValue(*box) != checked)
        box->toggle();
}

constexpr ScriptMember checkBoxMembers[] = {
    Property<getStyle, setStyle>("style"),
    Property<getExportValues, setExportValues>("exportValues"),
    Property<GetFieldFlag<radioField, flagRadiosInUnison>, setRadiosInUnison>("radiosInUnison"),
    Method<setExportValuesByMethod>("setExportValues"),
    Method<askBox<IsWidgetStateDefaultValue>>("isDefaultChecked"),
    Method<defaultIsChecked>("defaultIsChecked"),
    Method<askBox<IsWidgetStateCurrentValue>>("isBoxChecked"),
    Method<checkThisBox>("checkThisBox"),
};

}

std::span<const ScriptMember> CheckBoxMembers()
{
    return checkBoxMembers;
}
