// Reads XML as an answer of a web service, as a WSDL file with its schemas, as a schema and as a
// policy. resources/test-forms/services/shop.wsdl is a seed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/engine/schema forms/engine/schema/xsd
// Needs: forms/host/files/file.cpp forms/host/files/path.cpp system
// Needs: forms/xfa/config/connections/effective_policy.cpp forms/xfa/dom/names
// Needs: forms/document/net/http_message.cpp forms/document/xfa_services/soap/soap_model.cpp
// Needs: forms/document/xfa_services/wsdl/wsdl_model.cpp
// Needs: forms/document/xfa_services/wsdl/part_schema.cpp forms/package/utf8_text.cpp

#include "forms/document/xfa_services/soap/soap_model.h"
#include "forms/document/xfa_services/wsdl/wsdl_model.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/schema/referenced_documents.h"
#include "forms/xfa/config/connections/effective_policy.h"
#include "fuzz/engine.h"

namespace {

using Kind = xqWSDLNode::Kind;

void readAnswer(xqStreamFile& stream)
{
    const auto answer = xqSOAPModel::load(stream);
    xqMemoryStreamFile content;
    if (answer && answer->getBody())
        answer->getBody().writeContent(content);
    if (answer && answer->getFault())
        answer->getFault().getFaultString();
}

void readWSDL(xqStreamFile& stream)
{
    const auto document = xqWSDLDocument::load(stream, {});
    if (!document)
        return;
    const xqWSDLNode& definitions = document->getDefinitions();
    for (const xqWSDLNode* binding : definitions.getChildrenOfKind(Kind::binding))
        for (const xqWSDLNode* node : binding->getChildrenOfKind(Kind::bindingOperation)) {
            const auto& bound = static_cast<const xqWSDLBindingOperation&>(*node);
            bound.getStyleAndUse();
            if (bound.isHTTPTransport() && bound.getOperation())
                bound.getOperation()->getInputMessage();
        }
    xqString root;
    for (const xqWSDLNode* message : definitions.getChildrenOfKind(Kind::message))
        for (const xqWSDLNode* part : message->getChildrenOfKind(Kind::part))
            static_cast<const xqWSDLPart*>(part)->createSchema(root);
}

void readSchemaAndPolicy(xqStreamFile& stream)
{
    const xqDocument document = LoadSelfContainedXML(stream);
    xqElementImpl* root = document ? document->getDocumentElement() : nullptr;
    if (!root)
        return;
    ReadEffectivePolicy(*root);
    CreateSchemaModel(*root, {.maxResolvedNodes = 5000});
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    for (const auto read : {readAnswer, readWSDL, readSchemaAndPolicy})
        feedEngine(bytes, size, [read](std::string_view text) {
            xqFixedMemoryStreamFile stream(text);
            read(stream);
        });
    return 0;
}
