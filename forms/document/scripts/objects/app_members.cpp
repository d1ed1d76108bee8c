/*
 * Gives scripts the form members of the app object: the calculation switch, the version, the
 * highlighting and focus preferences, and an export of form data to one file. A table binds names
 * to getters, setters and methods, which take their input from a ScriptCall and answer through it.
 * The setters of preferences choose by the caller how long a change lasts, and redraw a view to
 * show it. The calculation switch is no preference but a flag in memory, which other code reaches
 * through GetAppCalculate and SetAppCalculate.
 */
#include "forms/document/formdata/spreadsheet/export_writers.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/files/file.h"
#include "forms/host/files/replacement.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/script_engine/script_values.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

namespace {

// Starts as true in each run of the program, as it is not stored anywhere here.
bool appCalculates = true;

void redraw(ViewDoc view)
{
    if (const PageView pageView = view ? PeluView.getPageView(view) : nullptr) {
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
    }
}

// Null when the running script has no target, the target has no document, or the document has no
// view; callers have to allow for that.
ViewDoc findViewOfTarget()
{
    const ScriptObject target = ESHFT.getCurrentTargetObject();
    const PDDoc document = target ? ESHFT.getObjectDoc(target) : nullptr;
    return document ? PeluView.findViewDoc(document) : nullptr;
}

void getCalculate(ScriptCall& call)
{
    call.answer(GetAppCalculate());
}

void setCalculate(ScriptCall& call)
{
    SetAppCalculate(call.toBool());
}

void getFormsVersion(ScriptCall& call)
{
    call.answer(11.022);
}

template <FormsPreference id> void getPreference(ScriptCall& call)
{
    call.answer(GetFormsBoolPreference(id));
}

// What a form sets is not for all others that the person will ever open.
PreferenceLasts lastingOf(const ScriptCall& call)
{
    return call.isFromBatchOrConsole() ? PreferenceLasts::forGood : PreferenceLasts::forThisRun;
}

void setFocusRect(ScriptCall& call)
{
    // Comes before the calls that may raise a host error, so that theirs are reported this way.
    call.reportHostErrorsAs(ScriptError::cannotGet);
    SetFormsBoolPreference(FormsPreference::FocusRect, call.toBool(), lastingOf(call));
    redraw(call.findView());
}

void setRuntimeHighlight(ScriptCall& call)
{
    const bool on = call.toBool();
    // Read before the preference is changed below; without it a redraw could not be spared when
    // nothing changes.
    const bool wasOn = GetFormsBoolPreference(FormsPreference::RuntimeHighlight);
    const ViewDoc view = findViewOfTarget();
    // The form in the view has colours of its own, which are set along with the preference, so
    // that the redraw already shows them. Without a view or such a state only the preference
    // changes.
    if (FormInWorkflow* state = view ? GetFormInWorkflow(view) : nullptr) {
        state->colours.setRuntimeHighlight(on);
        state->colours.setRequiredHighlight(on);
        if (on != wasOn)
            redraw(view);
    }
    SetFormsBoolPreference(FormsPreference::RuntimeHighlight, on, lastingOf(call));
}

constexpr auto highlightColor = FormsColorPreference::RuntimeBGIdleColor;

void getRuntimeHighlightColor(ScriptCall& call)
{
    if (const ScriptValue color
        = ColorSpecToScriptColor(call.context(), GetFormsColorPreference(highlightColor)))
        call.answer(color);
}

void setRuntimeHighlightColor(ScriptCall& call)
{
    const auto color = ScriptColorToColorSpec(call.value());
    // fail must not return, since the colour is read through the optional right after it.
    if (!color)
        call.fail();
    // Setting the same colour again neither stores nor redraws anything.
    if (*color == GetFormsColorPreference(highlightColor))
        return;
    SetFormsColorPreference(highlightColor, *color, lastingOf(call));
    redraw(findViewOfTarget());
}

CAS::Path pathOf(const FormString& text)
{
    CAS::Path path;
    path.fromText(text.toText().handle(), CAS::PathSyntax::deviceIndependent);
    return path;
}

void exportFiles(ScriptCall& call)
{
    // It reads any form and overwrites any file.
    call.requireBatchOrConsole();
    FormString outputName;
    ScriptValue inputNames = nullptr;
    bool toXML = false;
    call.parse({{"cOutFile", outputName, Parameter::required},
        {"aInputFiles", inputNames, Parameter::required}, {"bToXML", toXML}});
    // The names are read from an array, which is an object to the engine, so a single file name
    // given as a string is refused.
    if (outputName.isEmpty() || ESHFT.getValueType(inputNames) != ScriptType::object)
        FailScriptCall(ScriptError::refusedArgument);

    std::vector<CAS::Path> inputs;
    for (const FormString& name : ScriptArrayToTexts(ESHFT.toObject(inputNames, true)))
        inputs.push_back(pathOf(name));
    const CAS::Path path = pathOf(outputName);
    // The output must not be one of the forms it is made from, as it would take the place of its
    // own source.
    if (IsAmongInputs(path, inputs))
        FailScriptCall(ScriptError::refusedArgument);
    // The data is written to the path of the draft, and commit comes last, so an export that
    // throws on the way never reaches it.
    CAS::Replacement draft{path};
    CAS::File output;
    output.open(draft.path(), fileOpenWrite | fileOpenCreate);
    ExportFormDataFiles(output, path, inputs, nullptr, toXML);
    draft.commit();
}

constexpr ScriptMember members[] = {
    Property<getCalculate, setCalculate>("calculate"),
    ReadOnly<getFormsVersion>("formsVersion"),
    Property<getPreference<FormsPreference::FocusRect>, setFocusRect>("focusRect"),
    Property<getPreference<FormsPreference::RuntimeHighlight>, setRuntimeHighlight>(
        "runtimeHighlight"),
    Property<getRuntimeHighlightColor, setRuntimeHighlightColor>("runtimeHighlightColor"),
    Method<exportFiles>("exportFiles"),
};

}

void RegisterAppFormsMembers(ScriptContext, ScriptObject app)
{
    DefineScriptMembers(app, members);
}

bool GetAppCalculate()
{
    return appCalculates;
}

// Only sets the flag; unlike ToggleAppCalculation it does not calculate anything when switched on.
void SetAppCalculate(bool calculate)
{
    appCalculates = calculate;
}
