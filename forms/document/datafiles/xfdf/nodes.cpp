/*
 * Searches the nodes of XFDF and of PDF objects, and turns them into XML text and back, for both
 * directions of the conversion.
 */
#include "forms/document/datafiles/xfdf/nodes.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"

xqString GetXFDFElementText(const xqNodeImpl& node)
{
    return xqString().append(std::string_view{GetChildText(&node)});
}

bool HasPDFAncestor(const xqNodeImpl& node, xqAtom localName)
{
    // The search starts at the parent, so the node itself does not count, and it ends at the first
    // parent that is no element.
    for (auto* above = asElement(node.getParentNode()); above;
         above = asElement(above->getParentNode())) {
        if (above->getLocalName() == localName)
            return true;
    }
    return false;
}

xqElementImpl* FindPDFChild(const xqNodeImpl* node, xqAtom kind, xqAtom key)
{
    xqElementImpl* child = FirstChildElementNamed(node, kind);
    // An entry without a KEY has an empty one here, so only an empty key finds it.
    while (child && GetPDFKey(*child) != key)
        child = NextSiblingElementNamed(*child, kind);
    return child;
}

xqString SerializeXFDFNode(const xqNodeImpl* node)
{
    if (!node)
        return xqString::getEmpty();
    xqMemoryStreamFile stream;
    SaveXML(*GetDocumentOf(*node), stream, node,
        {.format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false});
    return xqString{stream.getData()};
}

xqElement ParseXFDFElement(xqDocumentImpl& document, std::string_view xml)
{
    xqFixedMemoryStreamFile stream{xml};
    const xqElement container = ParseXMLFragment(document, stream, {.refusesReferences = true});
    const xqElement root = GetChildElements(container.get()).at(0);
    // The container only wraps what was parsed. Taking the root out leaves it without a parent,
    // ready to be put into a tree.
    container->removeChild(root.get());
    return root;
}

std::string_view SkipXMLDeclaration(std::string_view text)
{
    const std::size_t start = text.find_first_not_of(" \t\r\n");
    // The space belongs to the test: without it, an xml-stylesheet instruction would pass for a
    // declaration.
    if (start == text.npos || !text.substr(start).starts_with("<?xml "))
        return text;
    const std::size_t end = text.find("?>");
    // The result is a view into the given text, which must outlive it. A declaration that is never
    // closed leaves the text whole.
    return end == text.npos ? text : text.substr(end + 2);
}

void XFDFNesting::fail()
{
    // The depth is checked before the converter is called, so the step too far makes nothing.
    ThrowEngineText("The form data is nested more than 250 levels deep.");
}
