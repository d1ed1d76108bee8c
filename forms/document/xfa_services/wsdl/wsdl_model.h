#pragma once

#include "forms/engine/schema/xsd/xsd_model.h"

#include <map>
#include <memory>
#include <set>
#include <unordered_map>

class xqStreamFile;
class xqWSDLDocument;

// A node of a document of WSDL 1.1, which owns it.
class xqWSDLNode {
public:
    enum class Kind {
        definitions = 2,
        types,
        message,
        part,
        operation,
        portType,
        binding,
        bindingOperation,
        service,
        input,
        output,
        fault,
        port,
        // The elements of the SOAP binding.
        soapBinding,
        soapOperation,
        soapBody,
        soapFault,
        soapHeader,
        soapHeaderDefault,
        soapAddress,
    };
    virtual ~xqWSDLNode() = default;

    Kind getKind() const { return kind_; }
    const xqString& getName() const { return name_; } // an input or output always has one
    xqAtom getTargetNamespace() const { return targetNamespace_; }
    const xqElementImpl& getElement() const { return *element_; }
    xqAtom getAttribute(xqAtom name) const { return element_->getAttribute(name); }
    xqAtom lookupNamespace(xqAtom prefix) const; // empty when nothing declares it

    std::vector<const xqWSDLNode*> getChildrenOfKind(Kind kind) const;
    // Both give null when there is none. Case counts only where it tells two apart. A name is of
    // any namespace that the document knows, and an empty one finds the first of the kind.
    const xqWSDLNode* findChild(Kind kind, const xqString& qualifiedName = {}) const;
    const xqWSDLNode* findChildNS(Kind kind, const xqString& name, const xqString& uri) const;

protected:
    friend class xqWSDLDocument;

    xqWSDLNode* findNamed(Kind kind, const xqString& name) const;

    const xqWSDLDocument* document_ = nullptr;
    const xqWSDLNode* parent_ = nullptr;
    xqElement element_;
    Kind kind_{};
    xqString name_;
    xqAtom targetNamespace_;
    std::vector<std::unique_ptr<xqWSDLNode>> children_;
    // The first of each kind and name: as it is written, in lower case, and under no name.
    std::map<std::pair<Kind, std::string>, xqWSDLNode*> byName_, byLowerName_;
};

class xqWSDLPart final : public xqWSDLNode {
public:
    // A model whose only global element has the part's content, and is named "message___part".
    // Null when the document has no schema for the part's namespace.
    xqXSDModel createSchema(xqString& rootName) const;
};

class xqWSDLBindingOperation;

class xqWSDLOperation final : public xqWSDLNode {
public:
    enum class Transmission { none = 1, oneWay, requestResponse, solicitResponse, notification };

    Transmission getTransmission() const;
    // Empty, and null, for one that it doesn't have.
    xqString getInputName() const { return getMessageName(Kind::input); }
    xqString getOutputName() const { return getMessageName(Kind::output); }
    const xqWSDLNode* getInputMessage() const { return getMessage(Kind::input); }
    const xqWSDLNode* getOutputMessage() const { return getMessage(Kind::output); }

    std::vector<const xqWSDLBindingOperation*> bindingOperations;

private:
    xqString getMessageName(Kind direction) const;
    const xqWSDLNode* getMessage(Kind direction) const;
};

class xqWSDLBindingOperation final : public xqWSDLNode {
public:
    // Each may be null. A port type of an imported document isn't found.
    const xqWSDLOperation* getOperation() const { return operation_; }
    const xqWSDLNode* getSOAPOperation() const { return findChild(Kind::soapOperation); }
    const xqWSDLNode* getSOAPBinding() const { return parent_->findChild(Kind::soapBinding); }
    const xqWSDLNode* getInputBody() const { return getBody(Kind::input); }
    const xqWSDLNode* getOutputBody() const { return getBody(Kind::output); }

    struct StyleAndUse {
        bool isDocument, isInputLiteral, isOutputLiteral;
    };
    StyleAndUse getStyleAndUse() const;
    bool isHTTPTransport() const;

private:
    friend class xqWSDLDocument;
    const xqWSDLNode* getBody(Kind direction) const;

    const xqWSDLOperation* operation_ = nullptr;
};

// The attribute of a node that may be null; else empty.
inline xqAtom GetWSDLAttribute(const xqWSDLNode* node, xqAtom name)
{
    return node ? node->getAttribute(name) : ""_xa;
}

class xqWSDLDocument {
public:
    // Null for what is no XML, or has no definitions. An import that may be read and can't raises.
    static std::unique_ptr<xqWSDLDocument> load(xqStreamFile& stream, const xqString& location);

    const xqWSDLNode& getDefinitions() const { return *definitions_; }
    const xqString& getBaseLocation() const { return location_; }

    struct ResolvedName {
        xqString localName, namespaceURI;
    };
    // Nothing for a namespace that is neither the document's nor an imported one.
    std::optional<ResolvedName> resolveQName(const xqString& name, const xqWSDLNode& context) const;

private:
    struct Scope;

    std::unique_ptr<xqWSDLNode> parse(xqElementImpl& element, xqWSDLNode::Kind kind,
        const xqWSDLNode* parent, const Scope& scope);
    void processImport(const xqElementImpl& element, const Scope& scope);
    void linkBindings();

    xqString location_;
    std::vector<xqDocument> documents_;
    std::unique_ptr<xqWSDLNode> definitions_;
    // In lower case: each location with its namespace, and the first definitions of a namespace.
    std::set<std::pair<std::string, std::string>> imported_;
    std::unordered_map<std::string, std::unique_ptr<xqWSDLNode>> imports_;
};
