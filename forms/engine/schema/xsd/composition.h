#pragma once

#include "forms/engine/schema/model.h"
#include "forms/engine/schema/referenced_documents.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

// By its local name, whatever its prefix. Null when the element has none.
xqAtom GetSchemaAttribute(const xqElementImpl& element, xqAtom localName);
xqASTargetNamespace GetTargetNamespace(const xqElementImpl& element); // may be the empty one
// As the nearest schema or WSDL file around the element declares it; else empty.
xqAtom FindDeclaredNamespace(const xqElementImpl& element, xqAtom prefix);

// A schema with all that it includes and imports, and the global components of them by name.
class XSDComposition {
public:
    XSDComposition(xqElementImpl& schema, const xqASModelImpl::Options& options);

    // The main one first, and each before those that it has brought along.
    const std::vector<xqElement>& getSchemas() const { return schemas_; }
    const std::unordered_set<xqAtom>& getNamespaces() const { return namespaces_; }

    // Both are empty for a prefix that nothing binds. The second asks the schemas' roots alone.
    xqAtom resolvePrefix(xqAtom prefix, const xqElementImpl& context) const;
    xqAtom lookupPrefix(xqAtom prefix) const;
    // A name without a prefix is a built-in type's if it can be, whatever the default namespace.
    xqASTypeCode getBuiltinTypeCode(const xqElementImpl& context, xqAtom name) const;
    // The kind is "element", "complexType" and so on. Null when there is none.
    xqElementImpl* findGlobalComponent(
        const xqElementImpl& context, xqAtom kind, xqAtom name) const;

private:
    struct External {
        xqElement schema; // null when it can't be had
        xqString folder;
    };
    using ComponentKey = std::array<const char*, 3>; // kind, namespace and name

    void collectPrefixes(const xqElementImpl& element);
    void readCompositions(
        xqElementImpl& schema, xqAtom uri, const xqString& folder, std::size_t depth);
    External loadExternalSchema(const xqElementImpl& reference, const xqString& folder);
    xqElement getChameleonCopy(xqElementImpl& schema, xqAtom uri);
    bool linkExternalSchema(xqElementImpl& schema); // false when it is there
    void indexComponents(const xqElementImpl& schema);
    xqElementImpl* lookupGlobalComponent(xqAtom kind, xqAtom uri, xqAtom name) const;

    const xqAtom targetNamespace_;
    std::vector<xqElement> schemas_;
    std::unordered_set<const xqElementImpl*> linked_;
    std::unordered_set<xqAtom> namespaces_;
    std::unordered_map<xqAtom, xqAtom> prefixes_; // the first binding of each
    std::map<ComponentKey, xqElementImpl*> components_;

    ReferencedDocuments references_;
    std::map<std::string, xqDocument> documents_; // by location
    std::map<std::pair<const xqElementImpl*, const char*>, xqElement> chameleons_;
    std::size_t copiedNodes_ = 0;
};
