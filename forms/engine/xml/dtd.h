#pragma once

#include "forms/engine/xml/document.h"

#include <unordered_map>
#include <vector>

// What a document type definition declares. It validates nothing, but names the attributes that
// hold identifiers.

class xqDTDNodeImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30227;

    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqAtom getDeclarationName() const { return name_; }

protected:
    explicit xqDTDNodeImpl(xqAtom name)
        : name_(name)
    {
    }

private:
    xqAtom name_;
};

class xqDTDAttlistImpl final : public xqDTDNodeImpl {
public:
    static constexpr xqClassId classId = 30229;

    xqDTDAttlistImpl(xqAtom name, xqAtom type, xqAtom defaultValue, bool isRequired)
        : xqDTDNodeImpl(name)
        , type(type)
        , defaultValue(defaultValue)
        , isRequired(isRequired)
    {
    }
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqDTDNodeImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    const xqAtom type; // "CDATA", "ID", an enumeration and so on
    const xqAtom defaultValue; // the empty atom for none
    const bool isRequired;
};

// The numbers are Expat's.
enum class DTDContentType : std::uint8_t { empty = 1, any, mixed, name, choice, sequence };
enum class DTDQuantifier : std::uint8_t { none, optional, zeroOrMore, oneOrMore };

// An element, or a particle of a content model. Particles that aren't of the type name have the
// empty one.
class xqDTDElementImpl final : public xqDTDNodeImpl {
public:
    static constexpr xqClassId classId = 30228;

    xqDTDElementImpl(xqAtom name, DTDContentType contentType, DTDQuantifier quantifier)
        : xqDTDNodeImpl(name)
        , contentType(contentType)
        , quantifier(quantifier)
    {
    }
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || xqDTDNodeImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    xqDTDElementImpl& addParticle(
        xqAtom name, DTDContentType contentType, DTDQuantifier quantifier);

    DTDContentType contentType;
    DTDQuantifier quantifier;
    std::vector<xqRef<xqDTDElementImpl>> particles;
    std::vector<xqRef<xqDTDAttlistImpl>> attributes;
};

class xqDTDSchemaImpl final : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30226;

    explicit xqDTDSchemaImpl(xqDocumentImpl& document)
        : document_(document)
    {
    }
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqDTDElementImpl& declareElement(
        xqAtom name, DTDContentType contentType, DTDQuantifier quantifier);
    // May come before its element's declaration. One of the type "ID" holds the element's
    // identifier.
    void declareAttribute(xqAtom elementName, xqAtom attributeName, xqAtom type,
        xqAtom defaultValue, bool isRequired);
    const std::vector<xqRef<xqDTDElementImpl>>& getElements() const { return elements_; }

    // The ids of the external subset; null until one is read.
    void setExternalIds(const xqString& systemId, const xqString& publicId);
    const xqString& getSystemId() const { return systemId_; }
    const xqString& getPublicId() const { return publicId_; }

private:
    struct Declared {
        xqDTDElementImpl* element;
        bool isPending; // only its attributes were declared so far
    };

    xqDocumentImpl& document_;
    std::vector<xqRef<xqDTDElementImpl>> elements_;
    std::unordered_map<xqAtom, Declared> byName_; // the first of each name
    xqString systemId_;
    xqString publicId_;
};
