/*
 * Fires a change event at the XFA node of a field, with that node as its target; a field without a
 * node fires nothing.
 */
#include "forms/scripts/events/xfa_events.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/events/event_dispatch.h"

void FireXFASignatureChange(piDocumentContext& context, CPDField& field)
{
    const XFANode node = FindXFANodeForField(&context, &field);
    if (!node)
        return;
    XFAEventInfo event;
    event.name = XFAActivityCode::change;
    event.target = node;
    context.events().fireEvent(XFAActivity::change, node, event);
}
