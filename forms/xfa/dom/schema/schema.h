#pragma once

#include "forms/xfa/dom/schema/grammar.h"

#include <memory>
#include <vector>

struct XFAAttributeInfo {
    XFATag tag;
    XFASince since;
    XFAAttribute defaultValue;
};

struct XFAChildRelnInfo {
    XFATag tag;
    XFASince since;
    XFAChildReln relation;
};

// The grammar of one element.
class XFANodeSchema {
public:
    static const XFANodeSchema& getEmpty();

    // Null when the element has no such thing.
    const XFAAttributeInfo* findAttribute(XFATag tag) const
    {
        return find(attributes_, attributePlaces_, tag);
    }
    const XFAChildRelnInfo* findChild(XFATag tag) const
    {
        return find(children_, childPlaces_, tag);
    }
    // In the order of the tags.
    std::span<const XFAAttributeInfo> attributes() const { return attributes_; }
    std::span<const XFAChildRelnInfo> children() const { return children_; }

    // In place of what was declared for the tag before.
    void setAttribute(XFAAttributeInfo attribute);
    void addChild(XFAChildRelnInfo child);

private:
    using Places = std::vector<std::uint8_t>; // by tag: the place in the list, from 1

    template <class Info>
    static const Info* find(const std::vector<Info>& list, const Places& places, XFATag tag)
    {
        const auto number = static_cast<std::size_t>(tag);
        return number < places.size() && places[number] ? &list[places[number] - 1] : nullptr;
    }

    std::vector<XFAAttributeInfo> attributes_;
    std::vector<XFAChildRelnInfo> children_;
    Places attributePlaces_;
    Places childPlaces_;
};

struct XFACreateOptions {
    bool makesXMLNode = true;
    bool checksVersion = false; // of the element under its parent
};

// The grammar of a kind of model. Each kind has one for the life of the process, in a static
// variable of the function that gives it.
class XFASchema {
public:
    struct Range {
        std::size_t elementMin = 0;
        std::size_t elementMax = 421;
        std::size_t attributeMax = tagCount - 1;
    };
    enum class ProtoChildren : bool { no, yes };

    // A packet's: it has the elements that all packets share, and every child of an element may
    // stand in "proto" too.
    explicit XFASchema(xqAtom namespaceURI);
    XFASchema(xqAtom namespaceURI, Range range, ProtoChildren protoChildren);
    virtual ~XFASchema();
    XFASchema(const XFASchema&) = delete;

    void addRows(std::span<const XFAGrammar::Row> rows);
    void copyElements(const XFASchema& source);
    // Answers for the tags outside this one's range. Such children are never those of "proto".
    void setBaseSchema(const XFASchema* base) { base_ = base; }

    xqAtom getNamespace() const { return namespace_; }
    const XFASchema* findCoveringSchema(XFATag tag) const; // this one, its base, or null
    const XFANodeSchema& getNodeSchema(XFATag element) const; // the empty one for an unknown tag

    // Both raise XFAError::propertyNotFound for an attribute that the element lacks.
    virtual XFAAttribute newAttribute(XFATag attribute, const xqString& text, XFATag element) const;
    virtual XFAAttribute getDefaultAttribute(XFATag attribute, XFATag element) const;
    XFAAttribute newAttributeByName(xqAtom attribute, const xqString& text, xqAtom element) const;
    XFAAttribute getDefaultAttributeByName(xqAtom attribute, xqAtom element) const;

    virtual std::optional<XFATag> lookupElementTag(xqAtom namespaceURI, xqAtom name) const;
    virtual std::optional<XFATag> lookupAttributeTag(xqAtom namespaceURI, xqAtom name) const;
    std::optional<XFATag> getTagForXMLNode(const xqNodeImpl& xml) const; // "#text" for texts
    virtual xqAtom getTagAtom(XFATag tag) const;

    // Raises XFAError::unknownElement for an unknown element and cannotContain for one that the
    // parent doesn't take. Null when its factory makes none.
    xqRef<XFANodeImpl> createNode(XFATag element, XFAModelImpl* model, XFANodeImpl* parent,
        XFACreateOptions options = {}) const;

private:
    struct Element {
        XFAElementFactory factory = nullptr;
        xqClassId classId = 0;
        XFANodeSchema nodeSchema;
    };
    const Element* findElement(XFATag tag) const;
    Element& ensureElement(XFATag tag);
    const XFASchema& requireCoveringSchema(XFATag tag) const; // or XFAError::unknownElement

    xqAtom namespace_;
    Range range_;
    ProtoChildren protoChildren_;
    std::vector<std::unique_ptr<Element>> elements_; // from the range's first on
    const XFASchema* base_ = nullptr;
};

// The child is about to be used: logs or raises XFAError::elementNotInVersion where the model's
// version doesn't allow it.
void CheckChildRelationVersion(
    XFAModelImpl& model, const XFANodeImpl& parent, const XFAChildRelnInfo& child);
