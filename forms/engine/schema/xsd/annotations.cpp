/*
 * Reads the annotation elements of an XML Schema into xqASAnnotationImpl. readAnnotation goes
 * through the appinfo and documentation children, and readAnnotationContent sorts what they hold
 * into titles, descriptions, associations, primary keys and plain content. Which of these is
 * recognised depends on the element that the annotation belongs to. Elements are stored as
 * serialized XML, so associations and keys are first given the namespace declarations that their
 * values need. The reader's step count bounds the work, and content beyond it is left out.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/schema/xsd/xsd_reader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/vocabularies.h"

namespace {

using ContentKind = xqASAnnotationImpl::ContentKind;
using PropertyKind = xqASAnnotationImpl::PropertyKind;

xqString SerializeNodeAsXML(const xqElementImpl& element)
{
    xqMemoryStreamFile stream;
    SaveXML(*element.getOwnerDocument(), stream, &element,
        {.format = xqXMLSaveOptions::Format::indented, .hasDeclaration = false});
    return stream.getText().trimBlank();
}

xqString GetFirstChildText(const xqElementImpl& element)
{
    // Only the very first child counts: where a comment or an element comes before the text, the
    // result is empty.
    const xqNodeImpl* child = element.getFirstChild();
    return child && child->isText() ? child->getNodeValue() : xqString();
}

// So that its XML can be understood by itself.
void DeclareAssociationPrefixes(const xqElementImpl& context, xqElementImpl& element)
{
    // Prefixes inside attribute values are plain text to a serializer, which can't know that they
    // need declaring. They are therefore collected from these three lists here.
    for (const xqAtom name : {"target"_xa, "key"_xa, "primaryKey"_xa}) {
        const xqString list
            = element.getAttributeValueNS(InternAtom(dataDescriptionNamespace), name);
        for (std::size_t position = 0; auto item = list.nextToken(","_xq, position);) {
            item->trimBlank();
            // A leading "@" is skipped, since the comparison counts as 1 in substr: "@p:id" gives
            // the prefix "p". The blanks must be gone by then, or the "@" wouldn't be at the
            // start.
            const xqAtom prefix
                = SplitQName(InternAtom(item->view().substr(item->view().starts_with('@')))).prefix;
            const xqAtom declaration = InternAtom("xmlns:" + std::string(prefix.view()));
            // Names without a prefix need no declaration, and a prefix that makes no valid
            // attribute name is passed over. The namespace is looked up from the context, because
            // the element itself is detached from the ancestors that declare it.
            if (!prefix.isEmpty() && IsValidXMLName(declaration, false))
                element.setAttribute(declaration, FindDeclaredNamespace(context, prefix));
        }
    }
}

xqString describePrimaryKey(const xqElementImpl& appInfo, const xqAttrImpl& key)
{
    // A primary key is a mere attribute, so an element of the same name and namespace is made to
    // carry it, and can be serialized like the other contents.
    const xqElement element
        = appInfo.getOwnerDocument()->createElementNS(key.getNamespaceURI(), key.getNodeName());
    element->setAttributeNS(key.getNamespaceURI(), key.getNodeName(), key.getValueAtom());
    DeclareAssociationPrefixes(appInfo, *element);
    return SerializeNodeAsXML(*element);
}

xqString describeAssociation(const xqElementImpl& association)
{
    // Declarations are added to a copy, so that the schema's own document stays unchanged.
    const xqNode copy = association.cloneNode(true);
    DeclareAssociationPrefixes(association, *asElement(copy.get()));
    return SerializeNodeAsXML(*asElement(copy.get()));
}

}

xqElementImpl* XSDReader::findAnnotationElement(const xqElementImpl& element)
{
    for (const xqElement& child : childrenOf(element))
        if (child->getNamespaceURI() == element.getNamespaceURI())
            return child->getLocalName() == "annotation"_xa ? child.get() : nullptr;
    return nullptr;
}

void XSDReader::readAnnotation(xqASAnnotation& annotation, xqElementImpl& source)
{
    // Created on first use; a later call for the same declaration appends to what is there.
    if (!annotation)
        annotation = create<xqASAnnotationImpl>(source);
    for (const xqElement& child : childrenOf(source))
        if (child->getLocalName() == "appinfo"_xa || child->getLocalName() == "documentation"_xa)
            readAnnotationContent(*annotation, *child, source.getParentNode()->getLocalName());
}

void XSDReader::readAnnotationContent(
    xqASAnnotationImpl& annotation, xqElementImpl& content, xqAtom of)
{
    const bool isAppInfo = content.getLocalName() == "appinfo"_xa;
    const ContentKind plain = isAppInfo ? ContentKind::appInfo : ContentKind::documentation;
    const xqAtom description = InternAtom(dataDescriptionNamespace);
    // Long texts cost steps in proportion to their length. Once takeSteps refuses, the text is
    // dropped without an error.
    const auto add = [&](ContentKind kind, const xqString& text) {
        if (takeSteps(text.length() / sizeof(xqAtom)))
            annotation.addContent(kind, text);
    };
    // A primary key is recognised only in the appinfo of a complex type. takeSteps stands last so
    // that steps are spent only when the other conditions hold.
    if (const xqAttrImpl* key = content.getAttributeNodeNS(description, "primaryKey"_xa); key
        && isAppInfo && of == "complexType"_xa && key->getNamespaceURI() == description
        && !key->getValueAtom().isEmpty() && takeSteps(1))
        add(ContentKind::primaryKey, describePrimaryKey(content, *key));

    // Mixed content is split by child: "a<b/>c" gives three entries, in document order.
    for (xqNodeImpl* child = content.getFirstChild(); child && takeSteps(1);
         child = child->getNextSibling()) {
        if (child->isText() && !child->isWhitespaceText())
            add(plain, child->getNodeValue());
        const xqElementImpl* element = asElement(child);
        if (!element)
            continue;
        // Outside appinfo the namespace is left null, so that a Dublin Core title or an
        // association inside documentation is stored as plain XML.
        const xqAtom uri = isAppInfo ? element->getNamespaceURI() : xqAtom();
        const xqAtom name = element->getLocalName();
        if (uri.view() == dublinCoreNamespace && (name == "title"_xa || name == "description"_xa)) {
            // A title or description without leading text is dropped; it doesn't fall back to
            // plain content.
            if (const xqString text = GetFirstChildText(*element); !text.isEmpty())
                annotation.addProperty(
                    name == "title"_xa ? PropertyKind::title : PropertyKind::description, text);
        } else if (uri == description && name == "association"_xa
            && (of == "sequence"_xa || of == "choice"_xa || of == "all"_xa)) {
            add(ContentKind::association, describeAssociation(*element));
        } else {
            // Takes in associations on anything but a sequence, choice or all, too.
            add(plain, SerializeNodeAsXML(*element));
        }
    }
}
