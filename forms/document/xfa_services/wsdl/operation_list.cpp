/*
 * Reads a WSDL file from a stream and reports its SOAP operations to a callback. The model of the
 * file is walked from services to ports, from there to the binding that a port names, and on to
 * the operations of that binding. For each operation that is linked to a port type and goes over
 * HTTP, describe() fills a record. Its texts and cabs belong to local objects there, so the
 * handles are good only while the callback runs.
 */
#include "forms/document/xfa_services/wsdl/operation_list.h"

#include "forms/document/xfa_services/wsdl/wsdl_model.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/host/values/cab.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_support.h"

namespace {

using Kind = xqWSDLNode::Kind;

// The stream is closed on both ways out: an exception first unwinds the body, and so runs `close`,
// before the handler turns it into null.
std::unique_ptr<xqWSDLDocument> readDocument(ByteStream stream)
try {
    const AtEnd close([&] { PeluSupport.closeStream(stream); });
    std::string bytes;
    char chunk[8192];
    while (const std::uint32_t count = PeluSupport.readStream(chunk, 1, sizeof chunk, stream))
        bytes.append(chunk, count);
    xqFixedMemoryStreamFile text(bytes);
    return xqWSDLDocument::load(text, {});
} catch (const xqException&) {
    return nullptr;
}

CAS::Text textOf(const xqString& string)
{
    CAS::Text text = NewASTextFromXQString(string);
    text.ensure();
    return text;
}

// Owns what the record lends.
class MessageInfo {
public:
    // Without a message the body is disregarded too, so the record gets an empty namespace and
    // name and no parts.
    MessageInfo(const xqWSDLNode* message, const xqWSDLNode* body)
        : bodyNamespace_(textOf(GetWSDLAttribute(message ? body : nullptr, "namespace"_xa)))
        , name_(textOf(message ? message->getName() : xqString()))
    {
        if (!message)
            return;
        // The keys are the positions in the message: two parts `a` and `b` become "0" with the
        // NAME `a` and "1" with the NAME `b`.
        std::size_t index = 0;
        for (const xqWSDLNode* part : message->getChildrenOfKind(Kind::part)) {
            CAS::Cab entry;
            entry.putString("NAME", part->getName().c_str());
            parts_.putCab(std::to_string(index++).c_str(), std::move(entry));
        }
    }

    // Lends handles that this object keeps, so it has to outlive the record.
    WSDLOperationInfo::Message toRecord(bool isLiteral) const
    {
        return {isLiteral ? WSDLOperationInfo::literal : WSDLOperationInfo::encoded,
            bodyNamespace_.handle(), name_.handle(), unused_.handle(), parts_.handle()};
    }

private:
    CAS::Text bodyNamespace_, name_;
    CAS::Cab unused_ = CAS::Cab::create(), parts_ = CAS::Cab::create();
};

// The operation must be linked already, which the caller checks. Names come from the port type,
// while the style, the SOAP action and the bodies come from the binding.
template <class Callback>
bool describe(const xqWSDLBindingOperation& bound, xqAtom endpoint, Callback callback)
{
    const xqWSDLOperation& operation = *bound.getOperation();
    const auto manner = bound.getStyleAndUse();
    const CAS::Text uri = textOf(operation.getTargetNamespace()),
                    name = textOf(operation.getName()),
                    order = textOf(operation.getAttribute("parameterOrder"_xa));
    // Both have to live until the callback returns, since the record has only their handles.
    const MessageInfo input(operation.getInputMessage(), bound.getInputBody()),
        output(operation.getOutputMessage(), bound.getOutputBody());
    return callback(WSDLOperationInfo{.endpoint = endpoint.c_str(),
        .soapAction = GetWSDLAttribute(bound.getSOAPOperation(), "soapAction"_xa).c_str(),
        .style = manner.isDocument ? WSDLOperationInfo::document : WSDLOperationInfo::rpc,
        .namespaceURI = uri.handle(),
        .name = name.handle(),
        .parameterOrder = order.handle(),
        .input = input.toRecord(manner.isInputLiteral),
        .output = output.toRecord(manner.isOutputLiteral)});
}

// Null when the prefix of the name has no known namespace. Only the bindings of the main file are
// searched, and only if the name is in that file's target namespace.
const xqWSDLNode* findBinding(const xqWSDLDocument& document, const xqWSDLNode& port)
{
    const auto name = document.resolveQName(port.getAttribute("binding"_xa), port);
    return name
        ? document.getDefinitions().findChildNS(Kind::binding, name->localName, name->namespaceURI)
        : nullptr;
}

}

bool XFAEnumWSDLOperations(
    ByteStream stream, bool (*callback)(const WSDLOperationInfo*, void*), void* clientData)
{
    const auto document = stream ? readDocument(stream) : nullptr;
    // The callback is checked after the reading, because it is readDocument() that closes the
    // stream.
    if (!document || !callback)
        return false;
    bool answer = false;
    for (const xqWSDLNode* service : document->getDefinitions().getChildrenOfKind(Kind::service)) {
        for (const xqWSDLNode* port : service->getChildrenOfKind(Kind::port)) {
            const xqAtom endpoint
                = GetWSDLAttribute(port->findChild(Kind::soapAddress), "location"_xa);
            const xqWSDLNode* binding
                = endpoint.isEmpty() ? nullptr : findBinding(*document, *port);
            // A port without a SOAP address or a binding is passed over and leaves the answer as
            // it was.
            if (!binding)
                continue;
            for (const xqWSDLNode* node : binding->getChildrenOfKind(Kind::bindingOperation)) {
                // The cast holds because createNode() makes this class for each node of that kind.
                const auto& bound = static_cast<const xqWSDLBindingOperation&>(*node);
                // An operation is null when linkBindings() found no port type for the binding, or
                // no operation of that name in it.
                if (!bound.isHTTPTransport() || !bound.getOperation())
                    continue;
                answer = describe(bound, endpoint,
                    [&](const WSDLOperationInfo& info) { return callback(&info, clientData); });
                // Leaves the innermost loop only. If the callback ends the first port with false
                // and then accepts the operations of a second, the answer is true.
                if (!answer)
                    break;
            }
        }
    }
    return answer;
}
