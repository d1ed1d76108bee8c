/*
 * Supplies a field creator that creates nothing: it keeps nothing of the document context it is
 * given, and createField answers every request with false and leaves the string passed by
 * reference unchanged.
 */
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/field_creator.h"
#include "forms/xfa/client/form_nodes.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/script/javascript/escript_handler.h"
#include "forms/xfa/services/net/host_protocol.h"

XFAFieldCreator::XFAFieldCreator(piDocumentContext&) { }
bool XFAFieldCreator::createField(
    std::int32_t, const FixedRect&, const char*, xqString&, const Submit&)
{
    return false;
}
