/*
 * Runs a form's scripts within the host's script engine. XFAScriptRun decides whether a script may
 * run and brackets it between beginForeignScript and endForeignScript; if it didn't begin, refusal
 * gives the value to use instead of a result. StHostScriptScope sees to it that there is an event
 * of this form, which NewHostScriptEvent makes to suit the current activity. The depth of nesting
 * is counted over the runs of all forms together.
 */
#include "forms/document/xfa_scripts/events/script_events.h"

#include "forms/document/scripts/field_scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/running_script.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"

namespace {

// With 64 runs open, the next one isn't begun and only leaves a line on the console.
constexpr int deepestScript = 64;
int scriptDepth = 0;

// The key that ties an event to its form: NewHostScriptEvent stores the form's address under it,
// and StHostScriptScope compares that with its own form.
constexpr char formOfEvent[] = "xfacontext";

// The type and name under which the host's event presents an activity. Several activities may
// share one, as change and full are both a field's Keystroke, and whatever isn't listed becomes
// External and Exec.
ScriptCaller hostEventOf(XFAActivityCode activity)
{
    using enum XFAActivityCode;
    switch (activity) {
    case calculate:
        return {"Field"_atom, "Calculate"_atom};
    case validate:
        return {"Field"_atom, "Validate"_atom};
    case initialize:
        return {"Field"_atom, "Init"_atom};
    case preSave:
    case preExecute:
    case preSign:
        return {"Doc"_atom, "Will Save"_atom};
    case postSave:
        return {"Doc"_atom, "Did Save"_atom};
    case prePrint:
        return {"Doc"_atom, "Will Print"_atom};
    case postPrint:
        return {"Doc"_atom, "Did Print"_atom};
    case ready:
    case docReady:
    case postExecute:
    case preOpen:
    case postSign:
    case postSubmit:
    case postOpen:
        return {"Doc"_atom, "Open"_atom};
    case docClose:
        return {"Doc"_atom, "Close"_atom};
    case preSubmit:
        return {"Field"_atom, "Will Save"_atom};
    case enter:
        return {"Field"_atom, "Focus"_atom};
    case exit:
        return {"Field"_atom, "Blur"_atom};
    case mouseEnter:
        return {"Field"_atom, "Mouse Enter"_atom};
    case mouseExit:
        return {"Field"_atom, "Mouse Exit"_atom};
    case change:
    case full:
        return {"Field"_atom, "Keystroke"_atom};
    case click:
    case mouseUp:
        return {"Field"_atom, "Mouse Up"_atom};
    case mouseDown:
        return {"Field"_atom, "Mouse Down"_atom};
    default:
        return {"External"_atom, "Exec"_atom};
    }
}

// Throws while StHostScriptScope's members are still being set up, so its body can count on a
// document, and its destructor doesn't run for a form without one.
PDDoc requireDocument(const piDocumentContext& form)
{
    if (!form.getDocument())
        ThrowEngineError(XFAError::cancelled);
    return form.getDocument();
}

}

// The caller has to release the object that it gets. The form needs a document here, which
// StHostScriptScope checks beforehand.
ScriptObject NewHostScriptEvent(piDocumentContext& form, XFAActivityCode activity)
{
    const ScriptObject doc = ESHFT.getDocObject(form.getDocument());
    const ScriptObject event = ESHFT.newScopeObject(ESHFT.getObjectContext(doc), 0);
    ESHFT.setContextEvent(event, doc);
    ESHFT.setPrivateData(event, formOfEvent, &form);
    const auto cabinet = static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
    const auto [type, name] = hostEventOf(activity);
    ASExtra.putCabAtom(cabinet, "asType", type);
    ASExtra.putCabAtom(cabinet, "asName", name);
    return event;
}

StHostScriptScope::StHostScriptScope(piDocumentContext& form)
    : form_(&form)
    , context_(requireDocument(form))
{
    // Within an event of the same form, a nested scope makes no second one and leaves hasEvent_
    // alone.
    if (ESHFT.getPrivateData(ESHFT.getCurrentContext(), formOfEvent) == &form)
        return;
    ESHFT.releaseScopeObject(NewHostScriptEvent(form, form.events().getCurrentActivity()));
    hasEvent_ = true;
}

StHostScriptScope::~StHostScriptScope()
{
    // Only the scope that made the event drops a pending exception; a nested one leaves it for the
    // outer scope.
    if (hasEvent_)
        ESHFT.clearPendingException();
}

// A form that its author has certified for good says the same as on the day when he did, so it
// writes the texts between its fields as it did then. All else is closed to its scripts.
static bool writesCertifiedTexts(PDDoc document)
{
    return IsXFAFormOpeningScript() && document && CoreTool.isDocCertified(document);
}

XFAScriptRun::XFAScriptRun(piDocumentContext& form, bool isWanted)
    : form_(&form)
{
    const PDDoc document = form.getDocument();
    // Any of these leaves document_ unset, which marks a run that didn't begin. The engine's table
    // is tested before it is asked anything, and without DigSigPrivHFT nothing counts as
    // suppressed.
    if (!isWanted || !(form.scriptsPermitted() || writesCertifiedTexts(document)) || !ESHFT
        || !ESHFT.isEngineEnabled() || (DigSigPrivHFT && DigSigPrivHFT.suppressesScripts(document)))
        return;
    if (scriptDepth >= deepestScript)
        ESHFT.printToConsole("scripts are nested too deeply");
    else if (ESHFT.beginForeignScript(document)) {
        // Set only once the engine has agreed, so the destructor lowers the depth and ends the
        // script just for runs that began.
        document_ = document;
        ++scriptDepth;
    }
}

XFAScriptRun::~XFAScriptRun()
{
    if (!document_)
        return;
    --scriptDepth;
    ESHFT.endForeignScript(form_->getDocument());
}

// Whoever presses a button is to hear why nothing happens.
static void tellWhyNothingRuns(PDDoc document)
{
    // Without a certification the general message will do. With one, the text depends on whether
    // it can be removed, and without DigSigPrivHFT it counts as final.
    if (!CoreTool.isDocCertified(document))
        return ShowHostErrorAlert(errNotPermitted);
    const bool isOwn = DigSigPrivHFT && DigSigPrivHFT.canRemoveCertification(document);
    CAVAlert{PeluView.findViewDoc(document)}.run(CAVAlert::warning, AlertRecord::ok,
        MakeUIStringTextByKey(isOwn ? "$$$/Forms/Certified/Own" : "$$$/Forms/Certified/Final")
            .handle());
}

XFAScriptValue XFAScriptRun::refusal(XFAActivityCode activity) const
{
    // Only a click is answered with an alert, and only when the form's scripts aren't permitted; a
    // run refused for its depth, say, brings none.
    if (activity == XFAActivityCode::click && form_->getDocument() && !form_->scriptsPermitted())
        tellWhyNothingRuns(form_->getDocument());
    // A validation that can't run counts as passed, so it doesn't reject the value. Any other
    // activity gets the error as its value; it isn't thrown.
    if (activity == XFAActivityCode::validate)
        return true;
    return xqExFull(XFAError::cancelled);
}

bool RunScriptFromXQString(PDDoc document, const xqString& script, char** result)
{
    // The converted string is a temporary that lives until the call has returned, so its data
    // stays valid while the script runs.
    return ExecuteInternalScript(document, NewFormStringFromXQString(script).data(), result);
}
