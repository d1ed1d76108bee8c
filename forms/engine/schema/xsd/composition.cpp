/*
 * Gathers a schema and what it includes or imports into one ordered list, and indexes their named
 * top-level components by kind, namespace and name. The constructor does the loading:
 * readCompositions follows the references depth first, loadExternalSchema fetches each target, and
 * linkExternalSchema registers it once with its prefixes and components. The lookups are const and
 * only read the finished tables. For prefixes and components alike the first entry stays, so the
 * order of linking decides clashes.
 */
#include "forms/engine/schema/xsd/composition.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/child_elements.h"

namespace {

// A schema without a namespace is copied for each namespace that includes it.
constexpr std::size_t maxCopiedNodes = 1000000;

xqAtom orEmpty(xqAtom atom)
{
    return atom ? atom : ""_xa;
}

const xqElementImpl* parentOf(const xqElementImpl& element)
{
    return asElement(element.getParentNode());
}

xqAtom prefixOf(const xqAttrImpl& declaration)
{
    return declaration.getNodeName() == "xmlns"_xa ? ""_xa : declaration.getLocalName();
}

// Climbs from the element and returns the first declaration that passes the test. Only schema and
// definitions elements are looked at; declarations on elements in between, such as a complexType,
// are passed over.
template <class Test> const xqAttrImpl* findDeclaration(const xqElementImpl& start, Test test)
{
    for (const xqElementImpl* element = &start; element; element = parentOf(*element)) {
        if (element->getLocalName() != "schema"_xa && element->getLocalName() != "definitions"_xa)
            continue;
        for (const xqAttr& attribute : element->getAttributes())
            if (attribute->isNamespaceDeclaration() && test(*attribute))
                return attribute.get();
    }
    return nullptr;
}

xqAtom targetNamespaceAt(const xqElementImpl& start)
{
    for (const xqElementImpl* element = &start; element; element = parentOf(*element))
        if (element->getLocalName() == "schema"_xa)
            if (const xqAtom uri = GetSchemaAttribute(*element, "targetNamespace"_xa))
                return uri;
    return ""_xa;
}

xqElementImpl* findSchemaById(const xqElementImpl& reference, std::string_view id)
{
    const xqDocumentImpl* document = reference.getOwnerDocument();
    for (const xqElement& child : GetChildElements(document->getDocumentElement()))
        if (child->getAttribute("id"_xa).view() == id)
            return child->getLocalName() == "schema"_xa ? child.get() : nullptr;
    return nullptr;
}

}

xqAtom GetSchemaAttribute(const xqElementImpl& element, xqAtom localName)
{
    // Without the second test, xmlns:name="..." would pass for the attribute "name", as its local
    // name is the same.
    for (const xqAttr& attribute : element.getAttributes())
        if (attribute->getLocalName() == localName && !attribute->isNamespaceDeclaration())
            return attribute->getValueAtom();
    return {};
}

xqASTargetNamespace GetTargetNamespace(const xqElementImpl& element)
{
    const xqAtom uri = targetNamespaceAt(element);
    const xqAttrImpl* declaration = findDeclaration(
        element, [&](const xqAttrImpl& each) { return each.getValueAtom() == uri; });
    return {uri, declaration ? prefixOf(*declaration) : ""_xa};
}

xqAtom FindDeclaredNamespace(const xqElementImpl& element, xqAtom prefix)
{
    const xqAttrImpl* declaration = findDeclaration(
        element, [&](const xqAttrImpl& each) { return each.getLocalName() == prefix; });
    return declaration ? declaration->getValueAtom() : ""_xa;
}

XSDComposition::XSDComposition(xqElementImpl& schema, const xqASModelImpl::Options& options)
    : targetNamespace_(orEmpty(GetSchemaAttribute(schema, "targetNamespace"_xa)))
    , namespaces_{targetNamespace_}
{
    // The nearest ancestor is pushed first, so popping from the back collects the outermost first.
    // As collectPrefixes keeps the first binding, an outer one wins over an inner one in
    // prefixes_.
    std::vector<const xqElementImpl*> ancestors;
    for (const xqElementImpl* parent = parentOf(schema); parent; parent = parentOf(*parent))
        ancestors.push_back(parent);
    for (; !ancestors.empty(); ancestors.pop_back())
        collectPrefixes(*ancestors.back());
    linkExternalSchema(schema);
    readCompositions(schema, targetNamespace_, options.baseLocation, 0);
    // Siblings come last, so their components only fill names that are still free.
    if (options.importsSiblings)
        for (const xqElement& sibling : GetChildElements(
                 schema.getParentNode(), schema.getLocalName(), schema.getNamespaceURI()))
            indexComponents(*sibling);
}

void XSDComposition::collectPrefixes(const xqElementImpl& element)
{
    for (const xqAttr& attribute : element.getAttributes())
        if (attribute->isNamespaceDeclaration()
            && attribute->getValueAtom() != element.getNamespaceURI())
            prefixes_.try_emplace(prefixOf(*attribute), attribute->getValueAtom());
}

bool XSDComposition::linkExternalSchema(xqElementImpl& schema)
{
    // This set ends circular includes: for a schema that is already in, readCompositions gets
    // false and doesn't go into it again.
    if (!linked_.insert(&schema).second)
        return false;
    schemas_.emplace_back(&schema);
    collectPrefixes(schema);
    indexComponents(schema);
    return true;
}

void XSDComposition::indexComponents(const xqElementImpl& schema)
{
    const xqAtom uri = targetNamespaceAt(schema);
    // The key holds character pointers, and the map compares those, not the text. This relies on
    // atoms of equal text sharing one pointer; a key built from an ordinary string would not be
    // found.
    for (const xqElement& child : GetChildElements(&schema))
        if (const xqAtom name = GetSchemaAttribute(*child, "name"_xa); !name.isEmpty())
            components_.try_emplace(
                {child->getLocalName().c_str(), uri.c_str(), name.c_str()}, child.get());
}

void XSDComposition::readCompositions(
    xqElementImpl& schema, xqAtom uri, const xqString& folder, std::size_t depth)
{
    if (depth == maxReferenceDepth)
        return;
    for (const xqElement& reference : GetChildElements(&schema)) {
        const xqAtom kind = reference->getLocalName();
        if (kind == "redefine"_xa || kind == "annotation"_xa)
            continue;
        const bool imports = kind == "import"_xa;
        // References stand at the head of a schema, so the first child of another kind ends the
        // search.
        if (!imports && kind != "include"_xa)
            return;
        const xqAtom wanted
            = imports ? orEmpty(GetSchemaAttribute(*reference, "namespace"_xa)) : uri;
        if (imports && (wanted == targetNamespace_ || wanted == uri))
            continue;
        External external = loadExternalSchema(*reference, folder);
        if (!external.schema)
            continue;
        // The schema must have the namespace that is wanted. Say one of urn:a includes a file:
        // with urn:a it is taken as it is, without a namespace it is copied into urn:a, and with
        // urn:b it is dropped. An import gets no copy, so a mismatch drops it.
        if (const xqAtom own = orEmpty(GetSchemaAttribute(*external.schema, "targetNamespace"_xa));
            own != wanted)
            external.schema
                = !imports && own.isEmpty() ? getChameleonCopy(*external.schema, uri) : nullptr;
        if (!external.schema || !linkExternalSchema(*external.schema))
            continue;
        readCompositions(*external.schema, wanted, external.folder, depth + 1);
        if (!wanted.isEmpty())
            namespaces_.insert(wanted);
    }
}

XSDComposition::External XSDComposition::loadExternalSchema(
    const xqElementImpl& reference, const xqString& folder)
{
    const xqString given = GetSchemaAttribute(reference, "schemaLocation"_xa);
    if (given.isEmpty())
        return {};
    // "#types" names a schema in the same document, so the folder stays. If none is found, the
    // text is resolved like any other location.
    if (given.view().starts_with('#'))
        if (xqElementImpl* schema = findSchemaById(reference, given.view().substr(1)))
            return {schema, folder};
    const xqString location = ResolveLocation(given, folder);
    // The slot exists before the load. If that throws xqExFull, it stays null and a later
    // reference tries again. Once filled it is reused, so the same nodes come back and linked_ can
    // recognise them.
    xqDocument& document = documents_[std::string(location.view())];
    try {
        if (!document)
            document = references_.load(location, folder);
    } catch (const xqExFull&) {
        // The schema is read without it.
    }
    return {FirstChildElementNamed(document.get(), "schema"_xa), GetFolderOfLocation(location)};
}

xqElement XSDComposition::getChameleonCopy(xqElementImpl& schema, xqAtom uri)
{
    // There is one copy for each schema and namespace, so a second include gets the same node and
    // linkExternalSchema turns it down. The limit is tested before counting: at 999,990 a schema
    // that counts 50 is still copied, which makes 1,000,040, and the next new one gets null.
    xqElement& copy = chameleons_[{&schema, uri.c_str()}];
    if (copy || copiedNodes_ > maxCopiedNodes)
        return copy;
    for (const xqNodeImpl* node = &schema; node; node = node->getNextInTree(&schema))
        copiedNodes_ += 1 + (node->isElement() ? asElement(node)->getAttributes().size() : 0);
    copy = asElement(schema.cloneNode(true).get());
    copy->setAttribute("targetNamespace"_xa, uri);
    return copy;
}

xqAtom XSDComposition::resolvePrefix(xqAtom prefix, const xqElementImpl& context) const
{
    if (prefix.isEmpty())
        return ""_xa;
    for (const xqElementImpl* element = &context; element; element = parentOf(*element))
        if (const xqAttrImpl* declaration = element->getNamespaceDeclaration(prefix))
            return declaration->getValueAtom();
    // Helps where the climb finds no binding, as in an included schema that uses a prefix bound
    // only in the main one.
    return lookupPrefix(prefix);
}

xqAtom XSDComposition::lookupPrefix(xqAtom prefix) const
{
    const auto binding = prefixes_.find(prefix);
    return binding == prefixes_.end() ? ""_xa : binding->second;
}

xqASTypeCode XSDComposition::getBuiltinTypeCode(const xqElementImpl& context, xqAtom name) const
{
    const auto [prefix, localName] = SplitQName(name);
    // In an xs:element, both "string" and "xs:string" pass without a lookup. Another prefix passes
    // only if it is bound to the element's own namespace.
    return !prefix || prefix == context.getPrefix()
            || resolvePrefix(prefix, context) == context.getNamespaceURI()
        ? BuiltinTypeCodeOfName(localName)
        : xqASTypeCode::unknown;
}

xqElementImpl* XSDComposition::findGlobalComponent(
    const xqElementImpl& context, xqAtom kind, xqAtom name) const
{
    const auto [prefix, localName] = SplitQName(name);
    xqElementImpl* found = lookupGlobalComponent(kind, resolvePrefix(prefix, context), localName);
    // Without a prefix, "Address" is first sought in no namespace, then in the target namespace
    // around the context. With a prefix there is no second try.
    return found || prefix ? found : lookupGlobalComponent(kind, targetNamespaceAt(context), name);
}

xqElementImpl* XSDComposition::lookupGlobalComponent(xqAtom kind, xqAtom uri, xqAtom name) const
{
    const auto component = components_.find({kind.c_str(), uri.c_str(), name.c_str()});
    return component == components_.end() ? nullptr : component->second;
}
