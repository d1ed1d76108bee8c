#include "forms/document/xfa_services/soap/execute_service.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/dig_sig_priv.h"

namespace {

using Phase = XFAWSDLConnectionSetProxy::Phase;

void FireExecuteEvent(XFAWSDLConnectionSetProxy& proxy, Phase phase, const xqSOAPModel* message,
    piDocumentContext& context)
{
    auto* current = dynamic_cast<XFAEventPseudoModelImpl*>(
        context.getAppModel()->getPseudoModel("$event"_xa));
    XFAEventInfo event = current ? current->getEventInfo() : XFAEventInfo{};
    const bool isAfter = phase == Phase::afterCall;
    if (isAfter && message && message->getFault()) {
        event.soapFaultCode = message->getFault().getFaultCode();
        event.soapFaultString = message->getFault().getFaultString();
    }
    const bool hadDocument = context.getDocument();
    context.events().fireEvent(isAfter ? XFAActivity::postExecute : XFAActivity::preExecute,
        proxy.getCurrentConnection(), event);
    if (!isAfter && hadDocument && !context.getDocument())
        // A script has closed it, and its leave is gone with it.
        ThrowEngineError(EngineError::internal);
}

}

std::unique_ptr<XFAExecuteService> piExecute::clone() const
{
    return std::make_unique<piExecute>(context_);
}

void piExecute::execute(const xqString& name, XFARunAt, XFAExecuteType type)
{
    const xqRef held(&context_);
    const XFAConnectionSetModel connections = GetXFAConnectionSetModel(*context_.getAppModel());
    if (!connections)
        return;
    const bool remerges = type == XFAExecuteType::remerge;
    const PDDoc document = context_.getDocument();
    for (const XFANode& connection : connections->children().snapshot()) {
        if (connection->getTag() != XFATag::wsdlConnection
            || connection->getName().view() != name.view())
            continue;
        connections->executeConnection(*connection, remerges);
        if (context_.getDocument() != document)
            return; // a script has closed it
        if (remerges)
            context_.fields().syncFields(XFAFieldSync::exchange);
    }
}

piXFAWSDLConnectionSetProxy::piXFAWSDLConnectionSetProxy(piDocumentContext& context)
    : XFAWSDLConnectionSetProxy(
        [&context](XFAWSDLConnectionSetProxy& proxy, Phase phase, const xqSOAPModel* message) {
            FireExecuteEvent(proxy, phase, message, context);
        })
    , context_(context)
{
}

std::unique_ptr<XFAConnectionSetProxy> piXFAWSDLConnectionSetProxy::clone() const
{
    return std::make_unique<piXFAWSDLConnectionSetProxy>(context_);
}

bool piXFAWSDLConnectionSetProxy::execute(XFANodeImpl& connection, bool remerges)
{
    const xqRef held(&context_);
    const PDDoc document = context_.getDocument();
    const piProtocol::ActingFor acting(GetHostProtocol(), document);
    if (document && DigSigPrivHFT && DigSigPrivHFT.blocksDocumentActivity(document))
        return false;
    return XFAWSDLConnectionSetProxy::execute(connection, remerges);
}
