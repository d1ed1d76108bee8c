/*
 * Builds, reads and posts SOAP messages. Both build and load make a document, in which the
 * constructor looks up the Header, Body and Fault once; the accessors then return these elements
 * of the tree that the model holds. post writes the message, sends it, and reads the answer
 * through load. A failed request whose answer holds a Fault is returned like any other answer, so
 * callers must look at getFault as well.
 */
#include "forms/document/xfa_services/soap/soap_model.h"

#include "forms/document/net/http_message.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/schema/referenced_documents.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/names/errors.h"

#include <algorithm>

namespace {

// A null node stands for the whole document, as save uses it.
void writeIndented(xqDocumentImpl& document, xqStreamFile& stream, const xqNodeImpl* node)
{
    SaveXML(document, stream, node, {.format = xqXMLSaveOptions::Format::indented});
}

// Takes the first text node among the direct children and no more: "ab", a comment and "cd" give
// "ab".
xqString GetFirstTextValue(const xqNodeImpl& element)
{
    for (xqNodeImpl* child = element.getFirstChild(); child; child = child->getNextSibling())
        if (child->isText())
            return child->getNodeValue();
    return xqString::getEmpty();
}

xqString getChildText(const xqElementImpl& fault, xqAtom name)
{
    const xqElementImpl* child = FirstChildElementNamed(&fault, name);
    return child ? GetFirstTextValue(*child) : xqString::getEmpty();
}

xqElement createEnvelope(xqDocumentImpl& document)
{
    const xqElement envelope
        = document.createElementNS(InternAtom(soapEnvelopeNamespace), "soap:Envelope"_xa);
    document.appendChild(envelope);
    // Declared on the root, so that these prefixes hold in both sections.
    for (const auto& [name, value] : {std::pair{"xmlns:SOAP-ENV", soapEnvelopeNamespace},
             {"xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance"},
             {"xmlns:xsd", "http://www.w3.org/2001/XMLSchema"},
             {"xmlns:SOAP-ENC", "http://schemas.xmlsoap.org/soap/encoding/"}})
        envelope->setAttribute(InternAtom(name), InternAtom(value));
    return envelope;
}

void addSection(xqElementImpl& envelope, xqAtom name, xqStreamFile& text)
{
    xqDocumentImpl& document = *envelope.getOwnerDocument();
    // Parsing comes before any change to the envelope, so a malformed text leaves no half-made
    // section.
    const xqElement fragment = ParseXMLFragment(document, text, {.refusesReferences = true});
    const std::vector<xqElement> content = GetChildElements(fragment.get());
    // For the Body, a text that starts with a Body element is taken whole, while <add/> is wrapped
    // in a new Body. Only the local name is compared, so the section may come in another
    // namespace.
    if (!content.empty() && content[0]->getLocalName() == name) {
        envelope.appendChild(content[0]);
        return;
    }
    const xqNode section
        = envelope.appendChild(document.createElementNS(envelope.getNamespaceURI(), name));
    if (!content.empty())
        section->appendChild(content[0]);
}

// If several records have that id, the last one counts; without any, the text is empty.
xqString textOfRecord(const xqExFull& error, std::uint16_t id)
{
    error.resolveMessageTexts();
    xqString text;
    for (std::size_t i = 0; i < error.getMessageCount(); ++i)
        if (error.getMessageId(i) == id)
            text = error.getMessage(i).text;
    return text;
}

std::optional<xqSOAPModel> readAnswer(std::string_view bytes)
{
    xqFixedMemoryStreamFile stream(bytes);
    const std::optional<xqSOAPModel> answer = xqSOAPModel::load(stream);
    // XML without a SOAP Body, such as an HTML page, is no answer.
    return answer && answer->getBody() ? answer : std::nullopt;
}

}

bool xqSOAPNode::writeContent(xqStreamFile& stream) const
{
    for (const xqElement& child : GetChildElements(element.get())) {
        // Elements of the envelope's own namespace are passed over, except a Fault, which is
        // content worth writing.
        if (child->getNamespaceURI().view() == soapEnvelopeNamespace
            && child->getLocalName() != "Fault"_xa)
            continue;
        writeIndented(*element->getOwnerDocument(), stream, child.get());
        return true;
    }
    return false;
}

xqString xqSOAPFault::getFaultCode() const
{
    return getChildText(*element, "faultcode"_xa);
}

xqString xqSOAPFault::getFaultString() const
{
    return getChildText(*element, "faultstring"_xa);
}

xqSOAPModel::xqSOAPModel(xqDocument document)
    : document_(std::move(document))
{
    const xqElementImpl* envelope = document_->getDocumentElement();
    // For another root the three parts stay empty, but the model exists; readAnswer relies on that
    // to tell the two apart.
    if (!envelope || envelope->getLocalName() != "Envelope"_xa)
        return;
    for (const xqElement& section : GetChildElements(envelope)) {
        if (section->getLocalName() == "Header"_xa)
            header_.element = section;
        if (section->getLocalName() != "Body"_xa)
            continue;
        body_.element = section;
        // Only a direct child of the Body counts as the Fault.
        for (const xqElement& child : GetChildElements(section.get()))
            if (child->getLocalName() == "Fault"_xa)
                fault_.element = child;
    }
}

std::optional<xqSOAPModel> xqSOAPModel::load(xqStreamFile& stream)
{
    const xqDocument document = LoadSelfContainedXML(stream);
    return document ? std::optional(xqSOAPModel(document)) : std::nullopt;
}

xqSOAPModel xqSOAPModel::build(xqStreamFile* header, xqStreamFile* body)
{
    const xqDocument document = xqDocumentImpl::create();
    const xqElement envelope = createEnvelope(*document);
    try {
        if (header)
            addSection(*envelope, "Header"_xa, *header);
        if (body)
            addSection(*envelope, "Body"_xa, *body);
    } catch (const xqExFull& error) {
        // Both texts share this try, so a malformed header also leaves out the body text. Errors
        // of other kinds pass through.
        if (error.getFirstMessageId() != XMLError::malformed)
            throw;
    }
    // A call without values has one, too.
    if (!FirstChildElementNamed(envelope.get(), "Body"_xa))
        envelope->appendChild(document->createElementNS(envelope->getNamespaceURI(), "Body"_xa));
    return xqSOAPModel(document);
}

void xqSOAPModel::save(xqStreamFile& stream) const
{
    writeIndented(*document_, stream, nullptr);
}

std::optional<xqSOAPModel> xqSOAPModel::post(
    const xqString& url, const xqString& givenAction, xqString* errorText) const
{
    // A copy, as it is trimmed in place: " urn:add" with a line break behind it becomes "urn:add",
    // while a break in the middle is refused. Bytes are compared unsigned, or those of a letter
    // such as é would count as below the blank.
    xqString action = givenAction;
    if (std::ranges::any_of(
            action.trimBlank().view(), [](unsigned char c) { return c < ' ' || c == 0x7F; }))
        ThrowXFAError(EngineError::serverUnreachable, {url}); // it would add lines to the header
    xqMemoryStreamFile text;
    save(text);
    HttpMessage message;
    message.reset(HttpMessage::Kind::bytes);
    message.appendBody(text.getData(), "text/xml"_xq, "utf-8"_xq);
    message.appendHeader("SOAPAction: \"" + std::string(action.view()) + '"');
    try {
        message.send(url);
    } catch (const xqExFull& error) {
        // The body of a failed request travels in the error's requestFailed record. Leading space
        // is removed because an XML declaration must stand at the very start.
        const auto answer
            = readAnswer(textOfRecord(error, EngineError::requestFailed).trimLeadingSpace());
        // Without a Fault the failure itself matters, so the first error goes on to the caller.
        if (!answer || !answer->getFault())
            throw;
        if (errorText)
            *errorText = textOfRecord(error, EngineError::serverUnreachable);
        return answer;
    }
    const auto answer = readAnswer(message.getResponse().body);
    // Lets the caller show what came instead, for example the plain text "Sorry".
    if (!answer && errorText)
        *errorText = xqString(message.getResponse().body);
    return answer;
}
