#pragma once

#include "forms/engine/schema/annotation.h"
#include "forms/engine/schema/data_types.h"
#include "forms/engine/xml/element.h"

inline constexpr std::uint32_t xqASUnbounded = 0xFFFFFFFF;

// A default value, or the only one allowed.
struct xqASValueConstraint {
    enum class Kind : std::uint32_t { none, byDefault, fixed };

    Kind kind = Kind::none;
    xqString text;
};

// The namespace of the schema that declares something, and the prefix which that gives it.
struct xqASTargetNamespace {
    xqAtom uri, prefix;
};

class xqASAttributeDeclarationImpl final : public xqASClass<19457, xqASNodeImpl> {
public:
    enum class Use : std::uint32_t { unset, optional, prohibited, required };

    explicit xqASAttributeDeclarationImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::attributeDeclaration)
    {
    }
    xqAtom getTypeName() const override { return "ASAttributeDeclaration"_xa; }
    xqASNode clone(bool deep) const override; // its names, type and value

    xqAtom name;
    bool isQualified = false;
    xqASTargetNamespace targetNamespace;
    xqASPrimitiveType dataType; // may be null
    xqASValueConstraint valueConstraint;
    Use use = Use::unset;
    xqASAnnotation annotation;
    bool isXFAReference = false; // to one of XFA's own attributes, which no schema declares
};

using xqASAttributeDeclaration = xqRef<xqASAttributeDeclarationImpl>;

class xqASNotationDeclarationImpl final : public xqASClass<19469, xqASNodeImpl> {
public:
    explicit xqASNotationDeclarationImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::notationDeclaration)
    {
    }
    xqAtom getTypeName() const override { return "ASNotationDeclaration"_xa; }

    xqAtom name;
    xqString systemId, publicId;
};

// Its paths are as the schema has them, and so is the name of the key that it refers to.
class xqASIdentityConstraintImpl final : public xqASClass<19476, xqASNodeImpl> {
public:
    enum class ConstraintKind : std::uint32_t { unique, key, keyref };

    explicit xqASIdentityConstraintImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::identityConstraint)
    {
    }
    xqAtom getTypeName() const override { return "ASIdentityConstraint"_xa; }
    xqASNode clone(bool) const override { return new xqASIdentityConstraintImpl(*this); }

    xqAtom name;
    xqASTargetNamespace targetNamespace;
    ConstraintKind constraintKind = ConstraintKind::unique;
    xqString refer, selector;
    std::vector<xqString> fields;
};

using xqASIdentityConstraint = xqRef<xqASIdentityConstraintImpl>;

// A content model.
class xqASChildrenImpl final : public xqASClass<19458, xqASNodeImpl> {
public:
    enum class ListKind : std::uint32_t { unset, sequence, choice, all };

    explicit xqASChildrenImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::contentModel)
    {
    }
    xqAtom getTypeName() const override { return "ASChildren"_xa; }
    xqASNode clone(bool deep) const override; // a deep one has the same items, another none

    ListKind listKind = ListKind::unset;
    std::uint32_t minOccurs = 1, maxOccurs = 1;
    std::vector<xqASNode> items; // elements, content models, notations and annotations
};

using xqASChildren = xqRef<xqASChildrenImpl>;

class xqASElementDeclarationImpl final : public xqASClass<19461, xqASNodeImpl> {
public:
    enum class ContentType : std::uint32_t {
        unknown,
        empty,
        any,
        elements, // one at least is an item of the content model itself
        otherItems,
    };

    explicit xqASElementDeclarationImpl(xqASModelImpl* owner)
        : xqASClass(owner, Kind::elementDeclaration)
    {
    }
    xqAtom getTypeName() const override { return "ASElementDeclaration"_xa; }
    // Its names, bounds, type and value; a deep one has the content and the attributes, too.
    xqASNode clone(bool deep) const override;

    xqAtom getName() const { return name_; }
    void setName(xqAtom name); // SchemaError::invalidElementName for what is no name in XML

    xqASChildrenImpl* getContentModel() const { return contentModel_.get(); } // may be null
    // Both are false, and change nothing, while it is declared empty.
    bool setContentModel(xqASChildren content);
    bool addContentItem(xqASNode item);
    ContentType computeContentType() const;
    bool isTextOnly() const { return contentType < ContentType::elements; }

    ContentType contentType = ContentType::empty;
    xqASPrimitiveType dataType; // may be null
    bool isQualified = false, isMixed = false, isNillable = false, isAbstract = false;
    xqASTargetNamespace targetNamespace;
    std::vector<xqASAttributeDeclaration> attributeDeclarations;
    std::optional<std::uint32_t> minOccurs, maxOccurs; // where the schema gives them
    xqASValueConstraint valueConstraint;
    xqASAnnotation annotation;
    xqElement definingNode; // the global element, or the named complex type
    std::vector<xqASIdentityConstraint> identityConstraints;
    bool isKeptByRestriction = false;

private:
    xqAtom name_;
    xqASChildren contentModel_;
};

using xqASElementDeclaration = xqRef<xqASElementDeclarationImpl>;
