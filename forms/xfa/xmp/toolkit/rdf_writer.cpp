/*
 * Writes the nodes of XMPMetadata back as RDF/XML. serialize builds a new document with a
 * description for each namespace, and writeNode and writeValue call each other to fill it from the
 * tree. Names get their registered prefixes on the way, whatever the packet used. Foreign
 * elements, and descriptions of other things, are copied in unchanged. The document is then saved
 * as text without an XML declaration.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"

namespace {

// Under its registered prefix, or else that of the packet it came from.
const XMLName* nameToWrite(const XMLName& name)
{
    const xqAtom prefix = FindXMPPrefix(name.namespaceURI);
    // A namespace without a registration keeps the packet's prefix; "ns" serves a name that has
    // neither.
    if (!prefix && name.isPrefixed())
        return &name;
    return GetXMLName(name.namespaceURI,
        InternAtom(std::string{prefix ? prefix.view() : "ns"} + ':' + name.localName.c_str()));
}

const XMLName* rdfName(xqAtom qualifiedName)
{
    return GetXMLName(InternAtom(XMPNamespace::rdf), qualifiedName);
}

xqElementImpl& append(xqNodeImpl& parent, const XMLName* name)
{
    return parent.getOwnerDocument()->createElementIn(parent, name);
}

void appendForeign(xqElementImpl& parent, const xqElementImpl& foreign)
{
    // Imported as a deep copy, because the original belongs to the document it was parsed from and
    // must be there for the next call. Its layout is kept, since indenting could alter mixed text.
    parent.appendChild(parent.getOwnerDocument()->importNode(foreign, true))->setKeepLayout(true);
}

void writeNode(const XMPNode& node, xqElementImpl& parent);

void writeValue(const XMPNode& node, xqElementImpl& element)
{
    // The items of an array go into the container element, but the fields of a structure go
    // straight into the property.
    xqElementImpl* holder = &element;
    if (node.options & xmpArray)
        holder = &append(element,
            rdfName(node.options & xmpAlternative ? "rdf:Alt"_xa
                    : node.options & xmpOrdered   ? "rdf:Seq"_xa
                                                  : "rdf:Bag"_xa));
    else if (node.options & xmpStruct)
        element.addAttribute(rdfName("rdf:parseType"_xa), "Resource"_xa);
    else if (node.options & xmpURI)
        element.addAttribute(rdfName("rdf:resource"_xa), InternAtom(node.value));
    else
        AppendText(element, node.value);
    for (const XMPNode& child : node.children)
        writeNode(child, *holder);
}

void writeNode(const XMPNode& node, xqElementImpl& parent)
{
    if (node.foreign)
        return appendForeign(parent, *node.foreign);
    xqElementImpl& element = append(parent, nameToWrite(*node.name));
    const XMPNode* language = FindXMPNode(node.qualifiers, XMPNamespace::xml, "lang");
    if (language)
        element.addAttribute(language->name, InternAtom(language->value));
    // With no qualifier but the language, the short form is enough: xml:lang fits on the element
    // as an attribute.
    if (node.qualifiers.size() == (language ? 1 : 0))
        return writeValue(node, element);
    // Other qualifiers need the long form: the value moves into rdf:value and each qualifier
    // becomes its sibling. This is the shape that readStructure takes apart again.
    element.addAttribute(rdfName("rdf:parseType"_xa), "Resource"_xa);
    writeValue(node, append(element, rdfName("rdf:value"_xa)));
    for (const XMPNode& qualifier : node.qualifiers) {
        if (&qualifier != language)
            writeNode(qualifier, element);
    }
}

}

xqString XMPMetadata::serialize() const
{
    const xqDocument document = xqDocumentImpl::create();
    xqElementImpl& rdf
        = append(AppendElement(*document, InternAtom(XMPNamespace::meta), "x:xmpmeta"_xa),
            rdfName("rdf:RDF"_xa));
    const auto describe = [&]() -> xqElementImpl& {
        xqElementImpl& description = append(rdf, rdfName("rdf:Description"_xa));
        description.addAttribute(rdfName("rdf:about"_xa), about_);
        return description;
    };
    // One description a namespace, which it declares.
    xqElementImpl* description = properties_.empty() ? &describe() : nullptr;
    xqAtom current;
    for (const auto& entry : properties_) {
        const XMLName& name = *nameToWrite(*entry.second.name);
        // The map is sorted by namespace, so a change of namespace happens once for each, and
        // properties of one namespace share a description.
        if (std::exchange(current, name.namespaceURI) != name.namespaceURI) {
            description = &describe();
            // The xml prefix is bound by definition and may not be redeclared as an ordinary one,
            // and rdf is already in use on the elements around.
            if (!current.isEmpty() && name.prefix != "rdf"_xa && name.prefix != "xml"_xa)
                description->addAttribute(
                    GetXMLName(""_xa, InternAtom(std::string{"xmlns:"} + name.prefix.c_str())),
                    current);
        }
        writeNode(entry.second, *description);
    }
    for (const xqElement& other : others_)
        appendForeign(rdf, *other);

    xqMemoryStreamFile stream;
    // Line breaks are wanted but no indentation, which keeps the packet small.
    SaveXML(*document, stream, nullptr,
        {.format = xqXMLSaveOptions::Format::indented, .indentation = 0, .hasDeclaration = false});
    return xqString{stream.getData()}.appendChar('\n');
}
