#pragma once

#include "forms/xfa/dom/names/tags.h"
#include "forms/xfa/dom/values/attribute.h"

#include <limits>

class XFAModelImpl;
class XFANodeImpl;
class xqNodeImpl;

// A grammar is a list of rows: an element, then its attributes and children, then the next element.
//
//     using namespace XFAGrammar;
//     using enum XFATag;
//     constexpr Row rows[] = {
//         element<XFAFieldImpl>(field, nameIdUse),
//             attribute(locale, {21, 5}),
//             attribute(access, XFAAccess::open, {21, 7}),
//             attribute(x, measure("0"), {21, 7}),
//             child(border, single, {21, 3}),
//             child(items, upTo(2), {21, 7}),
//         genericNode(margin, 31823, idUse),
//     };

// How often a child may occur.
struct XFAChildReln {
    enum class Kind : std::uint32_t { single = 1, zeroOrMore = 2, oneOrMore = 3, oneOf = 4 };
    static constexpr std::size_t unbounded = std::numeric_limits<std::size_t>::max();

    Kind kind = Kind::single;
    std::size_t max = 1;

    constexpr XFAChildReln() = default;
    constexpr XFAChildReln(Kind kind, std::size_t max)
        : kind(kind)
        , max(max == 1 && (kind == Kind::zeroOrMore || kind == Kind::oneOrMore) ? unbounded : max)
    {
    }

    constexpr XFAPropertyType getPropertyType() const
    {
        if (max == unbounded)
            return XFAPropertyType::child;
        return kind == Kind::oneOf ? XFAPropertyType::oneOf : XFAPropertyType::element;
    }
};

// What every node is made of. Constructors hand it to their base as it is.
struct XFANodeInit {
    XFANodeImpl* parent = nullptr; // takes the node as its last child, and tells nobody
    XFAModelImpl* model = nullptr;
    xqNodeImpl* xml = nullptr;
    XFATag tag = XFATag::node;
    xqClassId classId = 0; // for classes that serve many elements
};

// The node, which nobody holds yet unless it has a parent; or null when it can't stand there.
using XFAElementFactory = XFANodeImpl* (*)(const XFANodeInit& init);

XFANodeImpl* CreateXFAGenericNode(const XFANodeInit& init);
XFANodeImpl* CreateXFAGenericText(const XFANodeInit& init);

namespace XFAGrammar {

// The default of an attribute, which also tells its type.
struct Default {
    XFAAttribute (*fromText)(const xqString& text) = nullptr; // none: enumerated
    const char* text = "";
    XFAEnumValue enumValue = 0;

    constexpr Default(
        const char* text = "", XFAAttribute (*fromText)(const xqString&) = XFAStringImpl::fromText)
        : fromText(fromText)
        , text(text)
    {
    }
    constexpr Default(XFAEnumeration auto value)
        : enumValue(valueOf(value))
    {
    }
};
constexpr Default integral(const char* text)
{
    return {text, XFAIntImpl::fromText};
}
constexpr Default real(const char* text)
{
    return {text, XFADoubleImpl::fromText};
}
constexpr Default measure(const char* text)
{
    return {text, XFAMeasurementImpl::fromText};
}

inline constexpr XFAChildReln single;
inline constexpr XFAChildReln zeroOrMore{XFAChildReln::Kind::zeroOrMore, 1};
inline constexpr XFAChildReln oneOf{XFAChildReln::Kind::oneOf, 1};
constexpr XFAChildReln upTo(std::size_t max)
{
    return {XFAChildReln::Kind::zeroOrMore, max};
}

// Which of "name", "id", "use" and "usehref" an element has.
enum CommonAttributes { noCommonAttributes, idUse, nameIdUse };

struct Row {
    enum class Kind { element, attribute, child } kind;
    XFATag tag;
    XFAElementFactory factory = nullptr;
    xqClassId classId = 0;
    CommonAttributes common = noCommonAttributes;
    Default defaultValue{};
    XFAChildReln relation{};
    XFASince since{};
};

// An element that is there already keeps its attributes and children, and without a factory its
// own.
constexpr Row element(XFATag tag, XFAElementFactory factory = nullptr, xqClassId classId = 0,
    CommonAttributes common = noCommonAttributes)
{
    return {Row::Kind::element, tag, factory, classId, common};
}
template <class Node>
constexpr Row element(XFATag tag, CommonAttributes common = noCommonAttributes)
{
    return element(
        tag, [](const XFANodeInit& init) -> XFANodeImpl* { return new Node(init); }, Node::classId,
        common);
}
constexpr Row genericNode(
    XFATag tag, xqClassId classId, CommonAttributes common = noCommonAttributes)
{
    return element(tag, CreateXFAGenericNode, classId, common);
}
constexpr Row genericText(
    XFATag tag, xqClassId classId, CommonAttributes common = noCommonAttributes)
{
    return element(tag, CreateXFAGenericText, classId, common);
}
constexpr Row attribute(XFATag tag, Default defaultValue, XFASince since)
{
    return {.kind = Row::Kind::attribute, .tag = tag, .defaultValue = defaultValue, .since = since};
}
constexpr Row attribute(XFATag tag, XFASince since) // a string, empty by default
{
    return attribute(tag, Default{}, since);
}
constexpr Row child(XFATag tag, XFAChildReln relation, XFASince since)
{
    return {.kind = Row::Kind::child, .tag = tag, .relation = relation, .since = since};
}

}
