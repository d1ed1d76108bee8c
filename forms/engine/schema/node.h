#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/objects.h"

class xqASModelImpl;
class xqASNodeImpl;
using xqASNode = xqRef<xqASNodeImpl>;

// Gives a class its id.
template <xqClassId id, class Base> class xqASClass : public Base {
public:
    static constexpr xqClassId classId = id;

    using Base::Base;
    bool isKindOf(xqClassId other) const override { return other == id || Base::isKindOf(other); }
    xqClassId getClassId() const override { return id; }
};

// A node of a model that describes an XML vocabulary, whichever language its schema was written in.
class xqASNodeImpl : public xqASClass<19467, xqObjImpl> {
public:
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
    virtual xqAtom getTypeName() const { return "ASNode"_xa; }
    // A plain node with the same owner, kind and names, unless a class knows better.
    virtual xqASNode clone(bool /* deep */) const { return new xqASNodeImpl(*this); }

    xqASModelImpl* getOwner() const { return owner_; } // not counted
    Kind getKind() const { return kind_; }

    // The name of the schema's element that it was read from, not of what it declares.
    xqAtom nodeName;
    xqAtom prefix;
    xqAtom localName;
    xqAtom namespaceURI;

protected:
    void copyNodeNames(const xqASNodeImpl& other)
    {
        nodeName = other.nodeName;
        prefix = other.prefix;
        localName = other.localName;
        namespaceURI = other.namespaceURI;
    }

private:
    xqASModelImpl* owner_;
    Kind kind_;
};
