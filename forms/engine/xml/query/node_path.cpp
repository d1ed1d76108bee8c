/*
 * Writes an XPath expression that leads to a given node, either from the document or relative to a
 * context node. BuildPath() climbs from the context to the nearest ancestor that contains the
 * node, then has stepTo() write one step for each level between. The prefixes it needs are
 * gathered in the caller's map by prefixFor(), so that the map can serve to resolve the path
 * later.
 */
#include "forms/engine/xml/query/document_order.h"
#include "forms/engine/xml/query/xpath.h"

#include <algorithm>

namespace {

// "a" to "z", then "aa".
std::string successor(std::string prefix)
{
    // Counts like an odometer from the last letter: "az" turns its z into a and carries, giving
    // "ba"; "zz" runs out of letters and becomes "aaa".
    for (auto letter = prefix.rbegin(); letter != prefix.rend(); ++letter) {
        if (*letter < 'z') {
            ++*letter;
            return prefix;
        }
        *letter = 'a';
    }
    return prefix + 'a';
}

const std::string& prefixFor(const xqNodeImpl& element, XPathPrefixes& prefixes)
{
    // A new entry starts with an empty text. That is why isTaken() can't mistake it for a prefix
    // in use, as it is asked about non-empty ones only.
    const auto [known, isNew] = prefixes.try_emplace(element.getNamespaceURI());
    if (!isNew)
        return known->second;
    std::string prefix(element.getPrefix().view());
    // One prefix may stand for several namespaces in a document, but not in a path.
    const auto isTaken = [&] {
        return std::ranges::any_of(
            prefixes, [&](const auto& entry) { return entry.second == prefix; });
    };
    if (prefix.empty() || isTaken()) {
        // If "p" already stands for another namespace, this one gets "a", or "b" if "a" is taken
        // too, and so on.
        for (prefix = "a"; isTaken();)
            prefix = successor(prefix);
    }
    return known->second = prefix;
}

// As a step's node test sees it: prefixes don't count, and CDATA is text.
bool isNamesake(const xqNodeImpl& a, const xqNodeImpl& b)
{
    if (a.isText())
        return b.isText();
    if (a.isElement())
        return b.isElement() && a.getLocalName() == b.getLocalName()
            && a.getNamespaceURI().view() == b.getNamespaceURI().view();
    return a.getNodeType() == b.getNodeType() && a.getNodeName() == b.getNodeName();
}

std::string stepTo(const xqNodeImpl& node, XPathPrefixes& prefixes, NodeCounts counts)
{
    std::string step = "/";
    switch (node.getNodeType()) {
    case XMLNodeType::element:
        if (node.getNamespaceURI().isEmpty()) {
            step += node.getNodeName().view();
        } else {
            const std::string& prefix = prefixFor(node, prefixes);
            step.append(prefix)
                .append(prefix.empty() ? "" : ":")
                .append(node.getLocalName().view());
        }
        break;
    case XMLNodeType::attribute:
        // An attribute's name is unique in its element, so the step needs no position.
        return step.append("@").append(node.getNodeName().view());
    case XMLNodeType::text:
    case XMLNodeType::cdataSection:
        step += "text()";
        break;
    case XMLNodeType::processingInstruction:
        step.append("processing-instruction(\"").append(node.getNodeName().view()).append("\")");
        break;
    case XMLNodeType::comment:
        step += "comment()";
        break;
    default:
        return step;
    }
    // Positions start at 1 and count the earlier siblings the same step would match: the second of
    // two elements named a is "/a[2]", whatever stands between. The caller's filter, if given, can
    // leave siblings out of the count.
    std::size_t position = 1;
    for (const xqNodeImpl* before = node.getPreviousSibling(); before;
         before = before->getPreviousSibling())
        position += isNamesake(node, *before) && (!counts || counts(*before));
    return step + "[" + std::to_string(position) + "]";
}

}

xqString BuildPath(
    const xqNodeImpl& node, XPathPrefixes& prefixes, const xqNodeImpl* context, NodeCounts counts)
{
    std::string upwards;
    const xqNodeImpl* stop = context;
    // From r/a to r/b, a doesn't contain the node, so ".." is written and r becomes the stop; with
    // the step the result is "../b[1]".
    while (stop && !IsAtOrBelow(&node, *stop)) {
        upwards += upwards.empty() ? ".." : "/..";
        stop = GetXPathParent(*stop);
    }
    // Without a context or a common ancestor, the ".." steps lead nowhere and the path starts at
    // the top.
    if (!stop)
        upwards.clear();

    std::vector<std::string> steps;
    for (const xqNodeImpl* step = &node;
         step && step != stop && step->getNodeType() != XMLNodeType::document;
         step = GetXPathParent(*step))
        steps.push_back(stepTo(*step, prefixes, counts));
    // The steps were collected from the node upwards and are joined backwards. Each brings its own
    // leading slash.
    for (auto step = steps.rbegin(); step != steps.rend(); ++step)
        upwards += *step;
    return xqString(upwards);
}
