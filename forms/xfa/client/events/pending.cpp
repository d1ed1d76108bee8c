/*
 * Answers for a form's events and checks with fixed results: a pointer event hands its record back
 * unchanged, no event counts as handled or cancelled, and prePrint and preSubmit answer true.
 */
#include "forms/xfa/client/events/event_dispatch.h"
#include "forms/xfa/client/events/host_checks.h"
#include "forms/xfa/client/events/validation_messages.h"

XFAEventInfo XFAEventDispatch::firePointerEvent(
    XFAActivity, const XFANode&, const XFAEventInfo& event)
{
    return event;
}
void XFAEventDispatch::updatePointerAfterRender() { }
bool XFAEventDispatch::fireEnterEvent(const XFANode&, bool)
{
    return false;
}
void XFAEventDispatch::fireExitEvent(const XFANode&) { }
bool XFAEventDispatch::isActionCancelled(xqAtom) const
{
    return false;
}
void XFAEventDispatch::recalculateWithScriptTests()
{
    recalculate();
}
void XFAEventDispatch::reportModelErrors() { }

// Gives null, so a caller must test the result before using it.
std::unique_ptr<XFAValidateService> NewXFAValidation(piDocumentContext&, XFATests)
{
    return nullptr;
}

void XFAHostChecks::scanValidationTriggers() { }
bool XFAHostChecks::prePrint()
{
    return true;
}
bool XFAHostChecks::preSubmit(bool)
{
    return true;
}
void XFAHostChecks::postSubmit(bool) { }
