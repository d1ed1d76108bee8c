/*
 * Makes a schema model for one part of a WSDL message, with a root element named after the message
 * and the part. A part of a built-in type gets a small schema of its own. For others the root is
 * put for a moment into the first schema of the file's types that knows the namespace, and is
 * taken out once the model is made.
 */
#include "forms/document/xfa_services/wsdl/wsdl_model.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/schema/referenced_documents.h"
#include "forms/engine/xml/child_elements.h"

namespace {

// Whether it is the namespace of XML Schema, of any year.
bool IsXMLSchemaNamespace(const xqString& uri)
{
    constexpr std::string_view base = "http://www.w3.org/";
    if (uri.substring(0, base.size()).compareNoCase(base) != 0)
        return false;
    const auto slash = uri.findChar('/', base.size());
    const xqString rest = slash ? uri.substring(*slash + 1) : xqString();
    return rest.substring(0, rest.findChar('/').value_or(xqString::toEnd))
               .compareNoCase("XMLSchema")
        == 0;
}

xqElementImpl& appendElement(xqElementImpl& parent, xqAtom localName, xqAtom prefix = {})
{
    // The new element takes the parent's namespace whatever its prefix: `xs` and "element" give
    // "xs:element".
    const xqAtom name = prefix.isEmpty()
        ? localName
        : InternAtom(std::string(prefix.view()) + ':' + localName.c_str());
    const xqElement child
        = parent.getOwnerDocument()->createElementNS(parent.getNamespaceURI(), name);
    parent.appendChild(child);
    return *child;
}

}

// Null when the file has no types or none of its schemas knows the namespace; the name is set even
// then. A part `body` of the message `GetPrice` gets the root `GetPrice___body`.
xqXSDModel xqWSDLPart::createSchema(xqString& rootName) const
{
    rootName = xqString(parent_->getName()).append("___").append(name_);
    // The element goes before the type when a part has both. With neither, the part is a string.
    const bool isElement = !getAttribute("element"_xa).isEmpty();
    const xqAtom given = getAttribute(isElement ? "element"_xa : "type"_xa);
    const xqAtom reference = given.isEmpty() ? "xsd:string"_xa : given;
    const xqAtom prefix = SplitQName(reference).prefix;
    const xqAtom uri
        = given.isEmpty() ? "http://www.w3.org/2001/XMLSchema"_xa : lookupNamespace(prefix);

    // The reference means there what it means here.
    const auto declareRoot = [&](xqElementImpl& schema) -> xqElementImpl& {
        // The root declares the prefix of the reference anew. If the schema uses that same prefix
        // for its own elements, the root goes without one, as its name would otherwise be in the
        // wrong namespace.
        xqElementImpl& root = appendElement(
            schema, "element"_xa, schema.getPrefix() == prefix ? xqAtom() : schema.getPrefix());
        // There is a prefix whenever there is a namespace, because lookupNamespace() gives an
        // empty one for none. So the name is never a bare "xmlns:".
        if (!uri.isEmpty())
            root.setAttribute(InternAtom("xmlns:" + std::string(prefix.view())), uri);
        root.setAttribute("name"_xa, InternAtom(rootName));
        return root;
    };
    // Such a reference is treated as a type even if it was given as an element.
    if (IsXMLSchemaNamespace(uri)) {
        const xqElement schema = element_->getOwnerDocument()->createElementNS(uri, "schema"_xa);
        declareRoot(*schema).setAttribute("type"_xa, reference);
        return CreateSchemaModel(*schema);
    }

    const xqWSDLNode* types = document_->getDefinitions().findChild(Kind::types);
    if (!types)
        return nullptr;
    const xqString folder = GetFolderOfLocation(document_->getBaseLocation());
    for (const xqElement& schema : GetChildElements(&types->getElement(), "schema"_xa)) {
        // A first load, of the globals only, just asks whether the schema knows the namespace. The
        // full model is made below, once the root is in place.
        if (!CreateSchemaModel(*schema, {.loadsGlobalsOnly = true, .baseLocation = folder})
                 ->isKnownNamespace(uri))
            continue;
        xqElementImpl& root = declareRoot(*schema);
        // The schema belongs to the shared document. The root has to go even if the model throws,
        // but only after the return value is made.
        const AtEnd remove([&] { schema->removeChild(&root); });
        // A global element can't be a reference itself, so it gets a sequence with the reference
        // as its one child. A type is simply named.
        if (isElement)
            appendElement(
                appendElement(appendElement(root, "complexType"_xa), "sequence"_xa), "element"_xa)
                .setAttribute("ref"_xa, reference);
        else
            root.setAttribute("type"_xa, reference);
        return CreateSchemaModel(*schema,
            {.root = InternAtom(rootName), .baseLocation = folder, .importsSiblings = true});
    }
    return nullptr;
}
