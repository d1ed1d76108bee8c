/*
 * Gives tests of the XML tree a document with a root element, and a short text form of any node to
 * compare. The text is built by recursion through children and attributes, which also checks the
 * links between the nodes, so a tree that reads right but is linked wrongly fails too.
 */
#pragma once

#include "forms/engine/base/testing.h"
#include "forms/engine/xml/document.h"

#include <gtest/gtest.h>
#include <string>

// The tree in short: "<a k=v>text<b/></a>", with [CDATA], {comments} and ?instructions?.
inline std::string describe(const xqNodeImpl& node)
{
    std::string children;
    for (const xqNodeImpl* child = node.getFirstChild(); child; child = child->getNextSibling()) {
        // The previous sibling has to point back at this child; a child without one has to be the
        // parent's first.
        EXPECT_EQ(child->getPreviousSibling() ? child->getPreviousSibling()->getNextSibling()
                                              : node.getFirstChild(),
            child);
        EXPECT_EQ(child->getParentNode(), &node);
        children += describe(*child);
    }
    const std::string value(node.getNodeValue());
    const std::string name(node.getNodeName().view());
    switch (node.getNodeType()) {
    case XMLNodeType::element: {
        std::string tag = "<" + name;
        for (const xqAttr& attribute : asElement(&node)->getAttributes())
            tag += " " + std::string(attribute->getNodeName().view()) + "=" + describe(*attribute);
        // An element whose only child is an empty text is written like one without children.
        return children.empty() ? tag + "/>" : tag + ">" + children + "</" + name + ">";
    }
    case XMLNodeType::cdataSection:
        return "[" + value + "]";
    case XMLNodeType::comment:
        return "{" + value + "}";
    case XMLNodeType::processingInstruction:
        return "?" + name + " " + value + "?";
    default:
        // Attributes end up here too: the caller has written their name.
        return value + children;
    }
}

struct XMLTree : testing::Test {
    // Has to be declared before root, whose initializer already uses it.
    xqDocument document = xqDocument(xqDocumentImpl::create());
    xqElement root = add(*document, "root");

    xqElement make(const char* name) { return document->createElementNS(""_xa, InternAtom(name)); }
    xqElement add(xqNodeImpl& parent, const char* name)
    {
        const xqElement element = make(name);
        parent.appendChild(element);
        return element;
    }
    xqNode addText(xqNodeImpl& parent, const char* text)
    {
        return parent.appendChild(document->createTextNode(text));
    }
};
