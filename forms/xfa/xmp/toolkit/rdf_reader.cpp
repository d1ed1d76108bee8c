/*
 * Turns RDF/XML into the nodes that XMPMetadata holds. parse loads the XML, looks for the rdf:RDF
 * element and gives its children to readDescription, which files their members by namespace and
 * name. Nested values go through readNode, readValue, readResource and readStructure, which call
 * one another down the tree. The last three return false when an element doesn't fit the model;
 * readNode then drops the half-filled node and keeps the element itself as foreign, so they
 * needn't undo anything.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"

namespace {

constexpr int maxDepth = 100; // what lies deeper is kept without being understood

bool isIn(const xqNodeImpl& node, std::string_view ns)
{
    return node.getNamespaceURI().view() == ns;
}

bool isRDF(const xqNodeImpl& node, std::string_view name)
{
    return isIn(node, XMPNamespace::rdf) && node.getLocalName().view() == name;
}

// Unprefixed attributes and those of xml: and rdf: are syntax rather than data, except rdf:value,
// which may stand as an attribute for the value of a qualified property.
bool isProperty(const xqAttrImpl& attribute)
{
    return attribute.getName()->isPrefixed() && !attribute.isNamespaceDeclaration()
        && !isIn(attribute, XMPNamespace::xml)
        && (!isIn(attribute, XMPNamespace::rdf) || isRDF(attribute, "value"));
}

XMPNode simpleNode(const xqAttrImpl& attribute)
{
    return {attribute.getName(), 0, attribute.getValueAtom()};
}

// White space between elements is mere layout; other text beside child elements is mixed content,
// which callers refuse.
bool hasText(const xqElementImpl& element)
{
    return GetChildText(&element).find_first_not_of(" \t\r\n") != std::string::npos;
}

XMPNode readNode(xqElementImpl& element, int depth);

void readMembers(const xqElementImpl& element, std::vector<XMPNode>& members, int depth)
{
    for (const xqAttr& attribute : element.getAttributes()) {
        if (isProperty(*attribute))
            members.push_back(simpleNode(*attribute));
    }
    // Only elements add depth, since an attribute can't nest.
    for (const xqElement& child : GetChildElements(&element))
        members.push_back(readNode(*child, depth + 1));
}

// A structure with the field rdf:value is that value, and the other fields qualify it.
bool readStructure(const xqElementImpl& element, XMPNode& node, int depth)
{
    std::vector<XMPNode> fields;
    readMembers(element, fields, depth);
    const XMPNode* value = FindXMPNode(fields, XMPNamespace::rdf, "value");
    if (!value) {
        node.options = xmpStruct;
        node.children = std::move(fields);
        return !hasText(element);
    }
    // A foreign value can't be merged into this node, so the whole element has to become foreign.
    if (value->foreign)
        return false;
    for (XMPNode& field : fields) {
        // Compared by address, so that just the field found above gives the value; a further
        // rdf:value lands among the qualifiers.
        if (&field != value) {
            node.qualifiers.push_back(std::move(field));
            continue;
        }
        node.options = field.options;
        node.value = field.value;
        node.children = std::move(field.children);
        // Added to those already there, such as an xml:lang that readValue took from the outer
        // element.
        std::ranges::move(field.qualifiers, std::back_inserter(node.qualifiers));
    }
    return !hasText(element);
}

// Reads the one element inside a property: an rdf:Description is a structure, the three containers
// are arrays, and anything else fails. A Description may carry property attributes, but rdf:about
// or any attribute on a container makes it fail, since the node has no place for it.
bool readResource(const xqElementImpl& resource, XMPNode& node, int depth)
{
    const bool isDescription = isRDF(resource, "Description");
    for (const xqAttr& attribute : resource.getAttributes()) {
        if (!attribute->isNamespaceDeclaration() && !(isDescription && isProperty(*attribute)))
            return false;
    }
    if (isDescription)
        return readStructure(resource, node, depth);
    node.options = isRDF(resource, "Bag") ? xmpArray
        : isRDF(resource, "Seq")          ? xmpArray | xmpOrdered
        : isRDF(resource, "Alt")          ? xmpArray | xmpOrdered | xmpAlternative
                                          : 0;
    if (!node.options || hasText(resource))
        return false;
    readMembers(resource, node.children, depth);
    if (node.options & xmpAlternative)
        PutDefaultLanguageFirst(node);
    return std::ranges::all_of(
        GetChildElements(&resource), [](const xqElement& item) { return isRDF(*item, "li"); });
}

// False for what XMP has no form for.
bool readValue(const xqElementImpl& element, XMPNode& node, int depth)
{
    bool isStructure = false, hasFields = false;
    for (const xqAttr& attribute : element.getAttributes()) {
        if (attribute->getNodeName() == "xml:lang"_xa) {
            // The language is a qualifier in every form of value, so it doesn't count as a field.
            node.qualifiers.push_back(simpleNode(*attribute));
        } else if (isRDF(*attribute, "parseType") && attribute->getValueAtom() == "Resource"_xa) {
            isStructure = true;
        } else if (isRDF(*attribute, "resource")) {
            node.options = xmpURI;
            node.value = attribute->getValueAtom();
        } else if (isProperty(*attribute)) {
            hasFields = true;
        } else if (!attribute->isNamespaceDeclaration()) {
            // For example rdf:datatype or parseType 'Literal', which would be lost if the element
            // were read as plain text.
            return false;
        }
    }
    const std::vector<xqElement> children = GetChildElements(&element);
    if (node.options & xmpURI) {
        // Beside rdf:resource, property attributes qualify the URI. Child elements are gathered
        // here too, but the next line then rejects the element.
        readMembers(element, node.qualifiers, depth);
        return children.empty() && !isStructure && !hasText(element);
    }
    // <u:a u:b='1'/> is a structure with the field u:b, just as if it were written with parseType
    // 'Resource'.
    if (isStructure || (hasFields && children.empty()))
        return readStructure(element, node, depth);
    if (children.empty()) {
        node.value = xqString{GetChildText(&element)};
        return true;
    }
    return children.size() == 1 && !hasFields && !hasText(element)
        && readResource(*children[0], node, depth);
}

XMPNode readNode(xqElementImpl& element, int depth)
{
    XMPNode node{element.getName()};
    // Top-level property elements have depth 1, so 99 nested levels become nodes and the element
    // at depth 100 is kept whole. The limit also bounds the recursion of these functions.
    if (depth < maxDepth && !element.getNamespaceURI().isEmpty() && readValue(element, node, depth))
        return node;
    return {element.getName(), 0, xqString{GetChildText(&element)}, {}, {}, &element};
}

xqDocument load(std::string_view packet)
{
    try {
        xqFixedMemoryStreamFile stream{packet};
        return LoadXML(stream, {.refusesReferences = true});
    } catch (const xqExFull&) {
        throw XMP_Error{XMP_Error::badXML, "The packet is not well-formed XML"};
    }
}

}

void XMPMetadata::parse(std::string_view packet)
{
    // Loaded before the old contents are cleared, so a malformed packet throws and leaves them as
    // they were.
    const xqDocument document = load(packet);
    *this = {};
    const xqNodeImpl* rdf = document.get();
    // Searches in document order, so it doesn't matter which elements enclose rdf:RDF.
    while (rdf && !(rdf->isElement() && isRDF(*rdf, "RDF")))
        rdf = rdf->getNextInTree(document.get());
    for (const xqElement& description : GetChildElements(rdf))
        readDescription(*description);
}

void XMPMetadata::readDescription(xqElementImpl& description)
{
    xqAtom about = ""_xa;
    bool isOwn = isRDF(description, "Description");
    for (const xqAttr& attribute : description.getAttributes()) {
        if (isRDF(*attribute, "about") || attribute->getNodeName() == "about"_xa)
            about = attribute->getValueAtom();
        else if (isRDF(*attribute, "nodeID") || isRDF(*attribute, "ID"))
            isOwn = false;
    }
    // An empty about matches whatever is known. After about 'a', a description with about '' is
    // still read, while one with 'b' is kept whole among the others.
    if (!isOwn || (!about.isEmpty() && !about_.isEmpty() && about != about_)) {
        others_.emplace_back(&description);
        return;
    }
    if (!about.isEmpty())
        about_ = about;
    std::vector<XMPNode> properties;
    readMembers(description, properties, 0);
    for (XMPNode& property : properties) {
        // The views refer to the name's atoms and not to the property, so the key outlives the
        // move below.
        const Key key{property.name->namespaceURI.view(), property.name->localName.view()};
        properties_.emplace(key, std::move(property));
    }
}
