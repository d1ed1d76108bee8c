/*
 * Posts text to the server at the context's serverURL, and on refresh merges the form and asks for
 * a new layout.
 */
#include "forms/document/xfa_services/submit/server_exchange.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/net/http_message.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/form/model/form_model.h"

std::unique_ptr<XFAServerExchange> piServerExchange::clone() const
{
    return std::make_unique<piServerExchange>(context_);
}

bool piServerExchange::isBlocked()
{
    // A closed document blocks and one without a view doesn't; otherwise any view state but zero
    // does.
    if (!context_.getDocument())
        return true;
    const ViewDoc view = PeluView.findViewDoc(context_.getDocument());
    return view && PeluView.getViewDocState(view);
}

xqString piServerExchange::exchange(const xqString& request)
{
    const xqString address = context_.serverURL;
    if (address.isEmpty())
        ThrowXFAError(EngineError::serverUnreachable, {address});
    // Must live until the answer is here, as the request goes out on behalf of the document.
    const piProtocol::ActingFor acting(GetHostProtocol(), context_.getDocument());
    return SendTextRequest(GetHostProtocol(), address, {}, request, "text/xml"_xq, "UTF-8"_xq);
}

void piServerExchange::refresh()
{
    const xqRef held(&context_);
    if (const XFAFormModel form = GetXFAFormModel(context_.getAppModel()))
        form->remerge();
    context_.rendering().requestRelayout(true, true);
}
