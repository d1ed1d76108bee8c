/*
 * Turns a loaded schema model into one line of text, so that a test can compare a whole tree with
 * a literal. describeModel starts at the root's content model, describeNode walks down from there
 * and calls itself for nested groups and element content, and describeType and describeBounds add
 * the suffixes. schemaOf serves the other end and wraps declarations in a schema element ready to
 * be parsed.
 */
#pragma once

#include "forms/engine/schema/xsd/xsd_model.h"

#include <string>

// In short: "a:45@id:36!(b?:1{x y}, (c*:5 | d:0))", with the codes of the types. "!" is required.
inline std::string describeType(const xqASPrimitiveType& type)
{
    if (!type)
        return "";
    std::string values;
    // values stays empty without an enumeration, and then no brace is opened or closed. Code 21
    // with a and b gives ":21{a b}".
    for (const xqAtom value : type->enumeration)
        values += (values.empty() ? "{" : " ") + std::string(value.view());
    return ":" + std::to_string(static_cast<int>(type->getTypeCode())) + values
        + (values.empty() ? "" : "}");
}

inline std::string describeBounds(std::uint32_t least, std::uint32_t most)
{
    // The four common pairs get a sign: 1 to 1 nothing, 0 to 1 "?", 1 to unbounded "+", 0 to
    // unbounded "*". Others are spelled out, as 2 to 5 in "[2,5]".
    if (least <= 1 && (most == 1 || most == xqASUnbounded))
        return most == 1 ? (least ? "" : "?") : least ? "+" : "*";
    return "[" + std::to_string(least) + "," + std::to_string(most) + "]";
}

inline std::string describeNode(xqASNodeImpl& node)
{
    using ListKind = xqASChildrenImpl::ListKind;
    std::string text;
    if (const auto* content = castObject<xqASChildrenImpl>(&node)) {
        const char* between = content->listKind == ListKind::choice ? " | "
            : content->listKind == ListKind::all                    ? " & "
                                                                    : ", ";
        for (const xqASNode& item : content->items)
            text += (text.empty() ? "" : between) + describeNode(*item);
        return "(" + text + ")" + describeBounds(content->minOccurs, content->maxOccurs);
    }
    const auto* element = castObject<xqASElementDeclarationImpl>(&node);
    // What is neither a group nor an element, such as an annotation or a notation, shows only its
    // local name.
    if (!element)
        return "#" + std::string(node.localName.view());
    text = element->getName().c_str()
        + describeBounds(element->minOccurs.value_or(1), element->maxOccurs.value_or(1))
        + describeType(element->dataType);
    for (const xqASAttributeDeclaration& attribute : element->attributeDeclarations)
        text += "@" + std::string(attribute->name.view()) + describeType(attribute->dataType)
            + (attribute->use == xqASAttributeDeclarationImpl::Use::required ? "!" : "");
    return element->getContentModel() ? text + describeNode(*element->getContentModel()) : text;
}

// Its global declarations.
inline std::string describeModel(const xqASModelImpl& model)
{
    xqASChildrenImpl* globals = model.getRootElementDeclaration()->getContentModel();
    const std::string text = globals ? describeNode(*globals) : "()";
    // Cuts off the outer parentheses. This relies on the globals occurring exactly once, as a sign
    // for their bounds would follow the closing one.
    return text.substr(1, text.size() - 2);
}

inline std::string schemaOf(const std::string& content, const std::string& uri = "urn:t")
{
    // The default namespace is that of XML Schema, so tests can write its elements and built-in
    // types without a prefix.
    return "<schema xmlns='http://www.w3.org/2001/XMLSchema' "
           "xmlns:xs='http://www.w3.org/2001/XMLSchema' xmlns:t='urn:t' xmlns:u='urn:u'"
        + (uri.empty() ? "" : " targetNamespace='" + uri + "'") + ">" + content + "</schema>";
}
