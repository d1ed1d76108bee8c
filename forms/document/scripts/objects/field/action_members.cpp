#include "forms/document/pageview/annot_focus.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/script_record.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

// The focus and the actions of any field.

namespace {

constexpr const char* triggerNames[triggerCount] = {"MouseUp", "MouseDown", "MouseEnter",
    "MouseExit", "OnFocus", "OnBlur", "Keystroke", "Validate", "Calculate", "Format"};

// The widget gets it when the script is over.
void setFocus(ScriptCall& call)
{
    if (ESHFT.getArrayLength(call.arguments()) != 0)
        FailScriptCall(ScriptError::refusedArgument);
    const ViewDoc view = call.view();
    if (!FindWidgetOf(call) || !IsSelectOrHandToolActive())
        return;
    if (PeluView.getActiveViewDoc() != view)
        PeluView.selectWindow(PeluView.getViewDocWindow(view));
    ScheduleShowAnnot(call.view(), WidgetOf(call).getAnnot());
}

void setAction(ScriptCall& call)
{
    if (!PreparesEmptyField(call))
        RequireChangeAllowed(call);
    const char* name = "";
    FormString text;
    call.parse({{"cTrigger", name, Parameter::required}, {"cScript", text, Parameter::required}});
    const auto trigger = static_cast<int>(IndexOfWord(call, triggerNames, name));
    const CAS::Text script = text.toText();
    if (trigger >= firstFieldTrigger)
        SetFieldScriptText(&FieldOf(call), TriggerAtom(trigger), script);
    else if (CWidget* widget = FindOwnWidgetOf(call))
        widget->setTriggerAction(trigger, script);
    else if (FieldOf(call).hasWidgets())
        FieldOf(call).forEachWidget([&](CWidget& one) { one.setTriggerAction(trigger, script); });
    if (call.isAlive())
        ESHFT.notifyActionsChanged(call.document());
}

// The triggers of the mouse go by their names, all others by their keys.
Atom triggerOf(const char* name)
{
    for (int trigger = triggerMouseUp; trigger <= triggerExit; ++trigger)
        if (std::string_view{name} == triggerNames[trigger])
            return TriggerAtom(trigger);
    return Core.atomFromString(name);
}

void doAction(ScriptCall& call)
{
    if (!call.findPageView())
        call.fail();
    if (!FindWidgetOf(call))
        return;
    const char* name = "";
    call.parse({{"cActionEvent", name, Parameter::required}});
    const PDAction action = GetAnnotTriggerAction(WidgetOf(call).getAnnot(), triggerOf(name));
    if (const ViewDoc view = call.view(); PDModel.isActionValid(action))
        tryHost([&] { PeluView.performAction(view, action); });
}

constexpr ScriptMember members[] = {
    Method<setFocus>("setFocus"),
    Method<setAction>("setAction"),
    Method<doAction>("doAction"),
};

}

std::span<const ScriptMember> FieldActionMembers()
{
    return members;
}
