#pragma once

#include "forms/engine/schema/xsd/composition.h"

// Turns the XML of a schema into declarations. There are no objects for complex types and groups:
// each is read anew into every element that has it, and so all the work is counted.
class XSDReader {
public:
    XSDReader(xqASModelImpl& model, const XSDComposition& composition);

    xqASElementDeclaration loadSchema();

private:
    using Element = xqASElementDeclarationImpl;

    static constexpr std::size_t maxDepth = 200;
    static constexpr std::size_t maxSteps = 10000000; // elements seen, items and bytes copied

    // While an element of the schema is read. False where that would lead back into it, too deep,
    // or beyond the limit for what it counts as.
    class Visit {
    public:
        enum Kind { declaration, typeOrGroup };

        Visit(XSDReader& reader, const xqElementImpl& element, Kind kind);
        ~Visit();
        Visit(const Visit&) = delete;
        explicit operator bool() const { return element_; }

    private:
        XSDReader& reader_;
        const xqElementImpl* element_ = nullptr;
    };
    bool isBeingRead(const xqElementImpl& element) const { return visited_.contains(&element); }
    bool isLimitPassed() const { return counts_[Visit::declaration] > options_.maxResolvedNodes; }
    bool takeSteps(std::size_t count) { return (steps_ += count) <= maxSteps; }
    std::vector<xqElement> childrenOf(const xqElementImpl& element); // none without steps left
    xqElementImpl* findChild(const xqElementImpl& element, xqAtom localName);
    // The global component of that kind which the attribute names; may be null.
    xqElementImpl* follow(const xqElementImpl& element, xqAtom attribute, xqAtom kind) const;

    template <class Node> xqRef<Node> create(const xqElementImpl& source)
    {
        const auto node = makeRef<Node>(&model_);
        node->nodeName = source.getNodeName();
        node->prefix = source.getPrefix();
        node->localName = source.getLocalName();
        node->namespaceURI = source.getNamespaceURI();
        return node;
    }
    static std::uint32_t readNumber(xqAtom text, std::uint32_t otherwise);
    static bool readForm(const xqElementImpl& source, bool byDefault);
    static void readValueConstraint(const xqElementImpl& source, xqASValueConstraint& value);

    // elements.cpp
    void readGlobalDeclarations(const xqElementImpl& schema, xqASChildrenImpl& globals);
    void readGlobalElement(xqElementImpl& source, xqASChildrenImpl& globals);
    void noteElementRead(xqElementImpl& source);
    // Into a new declaration unless one is given. Null where it isn't read.
    xqASElementDeclaration readElementDeclaration(
        xqElementImpl& source, xqASElementDeclaration given = nullptr, bool restricts = false);
    bool readElementChildren(xqElementImpl& source, Element& element); // whether one is a type
    bool readElementType(xqElementImpl& source, Element& element);
    xqASNode readNotation(const xqElementImpl& source);
    xqASIdentityConstraint readIdentityConstraint(const xqElementImpl& source);

    // annotations.cpp
    void readAnnotation(xqASAnnotation& annotation, xqElementImpl& source); // makes one if null
    void readAnnotationContent(xqASAnnotationImpl& annotation, xqElementImpl& content, xqAtom of);
    xqElementImpl* findAnnotationElement(const xqElementImpl& element);

    // simple_types.cpp
    // Null unless the attribute names one: a built-in type, or any simple one.
    xqASPrimitiveType readBuiltinType(const xqElementImpl& source, xqAtom attribute) const;
    xqASPrimitiveType readNamedSimpleType(const xqElementImpl& source, xqAtom attribute);
    xqASPrimitiveType readSimpleType(const xqElementImpl& source);
    xqASPrimitiveType readUnion(const xqElementImpl& source);
    void readFacets(const xqElementImpl& restriction, xqASPrimitiveTypeImpl& type);

    // attributes.cpp
    xqASAttributeDeclaration readAttributeDeclaration(
        const xqElementImpl& source, xqASAttributeDeclaration given = nullptr);
    void readAttributeGroup(const xqElementImpl& source, Element& element, bool restricts);
    // Reads an "attribute" or an "attributeGroup", and passes over other elements.
    void readAttributeUse(const xqElementImpl& source, Element& element, bool restricts);
    xqASAttributeDeclaration findInheritedAttribute(Element& element, const xqElementImpl& source);

    // model_groups.cpp
    // What is given is restricted.
    xqASChildren readModelGroup(const xqElementImpl& source, xqASChildren inherited = nullptr);
    xqASChildren readGroup(const xqElementImpl& source);
    // Reads a "group" or a model group, and passes over other elements.
    void readParticle(const xqElementImpl& source, Element& element, bool restricts);
    Element* findElementInContent(xqAtom name, const xqASChildrenImpl& content);
    void pruneRestrictedContent(xqASChildrenImpl& content);

    // complex_types.cpp
    void readComplexType(const xqElementImpl& source, Element& element);
    bool readDerivedContent(const xqElementImpl& source, Element& element);
    bool readSimpleContentRestriction(const xqElementImpl& restriction, Element& element);
    bool readSimpleContentExtension(const xqElementImpl& extension, Element& element);

    xqASModelImpl& model_;
    const xqASModelImpl::Options& options_;
    const XSDComposition& composition_;
    const bool qualifiesElements_, qualifiesAttributes_;

    std::unordered_set<const xqElementImpl*> visited_; // those being read
    std::int64_t counts_[2] = {};
    std::size_t steps_ = 0;
    // With a root, the members of a substitution group are read once its head is referred to.
    std::unordered_map<const xqElementImpl*, std::vector<xqElement>> pendingMembers_;
    std::vector<xqElement> elementsRead_;
    std::unordered_set<const xqElementImpl*> isElementRead_;
};
