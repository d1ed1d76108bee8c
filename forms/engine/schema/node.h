#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/objects.h"

class xqASModelImpl;
class xqASNodeImpl;
using xqASNode = xqRef<xqASNodeImpl>;

// A node of a model that describes an XML vocabulary, whichever language its schema was written in.
class xqASNodeImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 19467;
    enum class Kind : std::uint32_t {
        elementDeclaration = 1,
        attributeDeclaration = 2,
        notationDeclaration = 3,
        contentModel = 5,
        model = 6,
        annotation = 8,
        identityConstraint = 9,
    };

    xqASNodeImpl(xqASModelImpl* owner, Kind kind)
        : owner_(owner)
        , kind_(kind)
    {
    }
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }
    virtual xqAtom getTypeName() const { return "ASNode"_xa; }
    // A plain node with the same owner, kind and names, unless a class knows better.
    virtual xqASNode clone(bool /* deep */) const { return new xqASNodeImpl(*this); }

    xqASModelImpl* getOwner() const { return owner_; } // not counted
    Kind getKind() const { return kind_; }

    // Of the schema's element that it was read from, not of what it declares.
    xqAtom nodeName;
    xqAtom prefix;
    xqAtom localName;
    xqAtom namespaceURI;

private:
    xqASModelImpl* owner_;
    Kind kind_;
};
