/*
 * Runs the scripts of a form in the engine of its document and brings their results back as XFA
 * values. A run passes the loading check, the monitor and XFAScriptRun, then works inside a script
 * context with an event, and with the wrapper of the context node as its scope. Once that context
 * is closed, data changes are applied to the form.
 */
#include "forms/document/xfa_scripts/javascript/escript_handler.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_scripts/events/script_events.h"
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/engine/locale/clock_reads.h"
#include "forms/host/script_engine/clock_reads.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"

#include <algorithm>
#include <optional>

piEScriptHandler::piEScriptHandler(piDocumentContext& form)
    : form_(form)
    , appModel_(*form.getAppModel())
{
}

std::unique_ptr<XFAScriptHandler> piEScriptHandler::clone() const
{
    // The copy works on the same form and app model, as both are held by reference.
    return std::make_unique<piEScriptHandler>(*this);
}

XFAScriptValue piEScriptHandler::execute(
    const xqString& script, const xqString&, XFAActivityCode activity)
{
    if (form_.isLoadingWithoutScripts)
        return {};
    const XFANode node = appModel_.getContextNode();
    XFAScriptMonitor::ScriptId id = XFAScriptMonitor::noScript;
    if (getMonitor()) {
        id = getMonitor()->scriptStarting(*this, script, *node, activity);
        getMonitor()->scriptRunning(id);
    }
    // This may refuse. The refusal is then the result, and neither the engine nor applyDataChanges
    // is reached.
    const XFAScriptRun run(form_, true);
    if (!run)
        return run.refusal(activity);

    XFAScriptValue result;
    {
        const StScriptContext context(form_.getDocument());
        const ScriptObject event = NewHostScriptEvent(form_, activity);
        const xqString label = activity == XFAActivityCode::none
            ? xqString::getEmpty()
            : MakeXFAScriptLabel(*node, getActivityName(activity));
        ESHFT.setProperty(event, ESHFT.newStringValue(context.get(), true, "fileName"),
            ESHFT.newStringValue(context.get(), true, label.c_str()));
        const ScriptObject scope
            = GetXFAScriptObject(context.get(), *node, appModel_, XFAWrapperUse::run);
        // Has to stand while the script runs: name lookups fall back on it when the script removes
        // its own node.
        const XFARunningScope running(scope, *node);
        const ScriptValue value = ESHFT.newUndefinedValue(context.get(), true);
        const bool isCalculation
            = activity == XFAActivityCode::calculate || form_.loading().isFollowingEntries;
        // Just the reads of this run are added: 7 before and 9 after make 2, even if the script
        // fails.
        const std::int32_t clockReads = isCalculation ? CountClockReads(context.get()) : 0;
        std::optional<CalculationClock> clock;
        if (isCalculation)
            clock.emplace(context.get());
        if (ESHFT.runScript(form_.getDocument(), scope, NewFormStringFromXQString(script).data(),
                event, value, true, true)) {
            result = ConvertScriptValueToXFA(value);
            if (result.getKind() == XFAScriptValue::Kind::pointer)
                result = {}; // its object ends with the context's bracket
            if (getMonitor())
                getMonitor()->scriptEnded(id, result);
        }
        if (isCalculation)
            xfaClockReads += CountClockReads(context.get()) - clockReads;
    }
    // Waits for the block above to end, so the clock, the running scope and the context are gone
    // by then.
    form_.applyDataChanges(true);
    return result;
}

void piEScriptHandler::nodeRemoved(XFANodeImpl& node)
{
    ForgetScriptObjectsOfSubtree(node, appModel_);
}

xqString MakeXFAScriptLabel(XFANodeImpl& node, const xqString& activity)
{
    std::string path(node.getSOMExpression(GetXFAFormModel(node.getAppModel())).view());
    // Steps of the path are parted by colons too, so "form[0].total[0]" becomes
    // "form[0]:total[0]".
    std::ranges::replace(path, '.', ':');
    return xqString("XFA:" + path + ":" + activity.c_str());
}
