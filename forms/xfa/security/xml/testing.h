/*
 * Turns text into a document and back for tests and finds nodes by XPath, so that a test can
 * compare texts before and after a change to the tree.
 */
#pragma once

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xpath.h"

inline xqDocument parse(std::string_view text)
{
    xqFixedMemoryStreamFile stream(text);
    return LoadXML(stream);
}

inline std::string save(xqDocumentImpl& document)
{
    xqMemoryStreamFile stream;
    SaveXML(document, stream, nullptr,
        {.format = xqXMLSaveOptions::Format::compact, .writesKept = true});
    return std::string(stream.getData());
}

inline std::vector<xqNode> selectAll(const xqDocument& document, const std::string& expression)
{
    return document->getXPathEvaluator().evaluate(xqString(expression), *document)->getNodes();
}

// The first element of that local name.
inline xqElement named(const xqDocument& document, const std::string& name)
{
    // The name must hold no apostrophe, as it goes into the expression unescaped. If nothing is
    // found, at(0) throws.
    return asElement(selectAll(document, "//*[local-name()='" + name + "']").at(0).get());
}
