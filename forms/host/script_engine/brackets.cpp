/*
 * Ties script engine calls to scopes. One class enters a context and leaves it again; the other
 * fills in an event's type and name, and at its end clears any pending exception.
 */
#include "forms/host/script_engine/brackets.h"

#include "forms/host/tables/atoms.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/eshft.h"

StScriptContext::StScriptContext(ScriptContext context)
    : context_(context)
{
    ESHFT.enterContext(context_);
}

StScriptContext::StScriptContext(PDDoc document)
    : StScriptContext(
        document ? ESHFT.getObjectContext(ESHFT.getDocObject(document)) : ESHFT.getWorkContext())
{
}

StScriptContext::~StScriptContext()
{
    ESHFT.exitContext(context_);
}

StExecEvent::StExecEvent(ScriptContext context, Atom type)
    : context_(context)
{
    const ScriptObject event = ESHFT.newScopeObject(context, 0);
    const auto cabinet = static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
    // The cabinet is filled before the event object it comes from is released.
    ASExtra.putCabAtom(cabinet, "asType", type);
    ASExtra.putCabAtom(cabinet, "asName", "Exec"_atom);
    ESHFT.releaseScopeObject(event);
}

StExecEvent::~StExecEvent()
{
    ESHFT.clearPendingException();
}
