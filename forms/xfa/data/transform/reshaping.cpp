/*
 * Reshapes data as it is loaded, by rules that are looked up by a node's name. A node first has
 * its whitespace treated, then may be converted or removed if it is empty, and what is left may be
 * moved into new groups around it. The chain of those groups is passed in from node to node, since
 * each one may join the group begun by an earlier one. The last two functions work on the XML tree
 * alone and take levels out of it.
 */
#include "forms/xfa/data/transform/reshaping.h"

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"

namespace {

// The pieces of text that make up the value, in order.
void collectLeaves(XFADataValueImpl& value, std::vector<XFADataValue>& leaves)
{
    // Rich text contributes no pieces, so its whitespace is left alone. Metadata doesn't count as
    // content: a value with nothing else is itself the piece.
    if (value.isRichText())
        return;
    bool hasContent = false;
    for (XFANodeImpl* child : value.children())
        if (auto* inner = castObject<XFADataValueImpl>(child); inner && !inner->isMetadata()) {
            hasContent = true;
            collectLeaves(*inner, leaves);
        }
    if (!hasContent)
        leaves.emplace_back(&value);
}

void rewrite(XFADataValueImpl& value, const xqString& text)
{
    if (text != value.getValue())
        value.setValue(text);
}

void trim(const std::vector<XFADataValue>& leaves, xqString& (xqString::*trimEnd)())
{
    for (const XFADataValue& leaf : leaves) {
        // This is asked before the text is rewritten. A blank piece becomes empty and the next one
        // is trimmed too: from "  " and " a " the leading space goes in both, and the walk ends at
        // the second.
        const bool isBlank = leaf->getXMLNode() && leaf->getXMLNode()->isWhitespaceText();
        rewrite(*leaf, (leaf->getValue().*trimEnd)());
        if (!isBlank)
            return;
    }
}

void normalize(const std::vector<XFADataValue>& leaves)
{
    const xqString& spaces = xqString::getWhitespaceSet();
    // Starting as if after a space keeps one from leading the value. The state passes from piece
    // to piece: "a " and " b  c" become "a " and "b c", while the middle one of "a", "  " and "b"
    // becomes a single space.
    bool followsSpace = true;
    for (const XFADataValue& leaf : leaves) {
        const xqString text = leaf->getValue();
        xqString result = xqString::getEmpty();
        bool needsSpace = !followsSpace && text.spanIn(spaces) > 0;
        for (std::size_t position = 0; const auto word = text.nextToken(spaces, position);)
            result.append(std::exchange(needsSpace, true) ? " " : "").append(*word);
        if (!result.isEmpty()) {
            followsSpace = spaces.containsChar(text.lastChar());
            result.append(followsSpace ? " " : "");
        } else if (needsSpace) {
            // It is all that stands between two words.
            followsSpace = true;
            result = xqString::getSpace();
        }
        rewrite(*leaf, result);
    }
}

void applyWhitespace(XFADataValueImpl& value, XFAWhitespace whitespace)
{
    if (whitespace == XFAWhitespace::preserve)
        return;
    std::vector<XFADataValue> leaves;
    collectLeaves(value, leaves);
    // The pieces are taken in reverse here, since the end of the value is in the last one. Both
    // ends are trimmed before normalize, which would keep a single space at the end.
    if (whitespace != XFAWhitespace::ltrim)
        trim({leaves.rbegin(), leaves.rend()}, &xqString::trimTrailingSpace);
    if (whitespace != XFAWhitespace::rtrim)
        trim(leaves, &xqString::trimLeadingSpace);
    if (whitespace == XFAWhitespace::normalize)
        normalize(leaves);
}

void releaseXML(XFANodeImpl& node)
{
    node.setXMLNode(nullptr);
    for (XFANodeImpl* child : node.children())
        releaseXML(*child);
}

// What stands for the element afterwards; null for nothing.
XFADataNode applyIfEmpty(XFADataNodeImpl& node, XFAIfEmpty ifEmpty)
{
    auto* value = castObject<XFADataValueImpl>(&node);
    // A group directly beneath the model is kept even when it is empty, and so is a node whose
    // rule names the kind that it already has.
    const bool isEmpty = value ? value->getValue().isEmpty() : !node.hasChildren();
    if (!isEmpty || !node.getParent() || (!value && node.getParent() == node.getModel()))
        return &node;
    if (ifEmpty == (value ? XFAIfEmpty::dataValue : XFAIfEmpty::dataGroup))
        return &node;

    // The window must forget the group before it is converted or removed, or the list would keep
    // an entry for it.
    if (auto* group = castObject<XFADataGroupImpl>(&node))
        node.getDataModel()->getDataWindow().removeRecord(*group);
    if (ifEmpty == XFAIfEmpty::dataGroup || ifEmpty == XFAIfEmpty::dataValue) {
        // An attribute can't hold children, so a value that is a property stays a value.
        const bool canBeGroup = node.getXMLElement() && !node.isProperty();
        return !value || canBeGroup ? ConvertDataNodeKind(node) : XFADataNode(&node);
    }
    // The ties to the XML are cut before the removal, so that remove() finds no XML node to act
    // on.
    if (ifEmpty == XFAIfEmpty::ignore)
        releaseXML(node);
    node.remove();
    return nullptr;
}

// The groups that the new path shares with the last one are used again, but never its innermost.
void buildChain(XFADataNodeImpl& node, const std::vector<xqAtom>& path, DataGroupChain& chain)
{
    std::size_t shared = 0;
    // After a/b/c the path a/b/d uses a and b again. The same path a/b twice uses only a again and
    // gets a new b.
    while (
        shared + 1 < std::min(path.size(), chain.path.size()) && path[shared] == chain.path[shared])
        ++shared;
    // The path stays empty until all groups are there, so that a failure in between doesn't leave
    // a path without its groups.
    chain.path.clear();
    chain.groups.resize(shared);
    while (chain.groups.size() < path.size()) {
        const XFANode group = node.requireModel().createNode(
            XFATag::dataGroup, nullptr, path[chain.groups.size()], ""_xa, false);
        if (chain.groups.empty())
            node.getParent()->insertChild(*group, node);
        else
            chain.groups.back()->appendChild(*group);
        chain.groups.push_back(group);
    }
    chain.path = path;
}

void gather(XFADataNodeImpl& node, std::span<const XFADataTransformations::Gathering> rules,
    DataGroupChain& chain)
{
    const XFADataTransformations::Gathering* rule = &rules.front();
    for (const auto& other : rules)
        if (other.groups == chain.path)
            rule = &other;

    std::optional<std::size_t> place;
    bool joins = false;
    const bool goesOn = rule->groups == chain.path;
    // A name may be listed more than once, so the search goes on to a place that is still free.
    // With the members a, b, b the nodes a, b, b share one group, and another a starts the next.
    // The rule must list the node's name, as place is used unchecked below.
    for (std::size_t i = 0; i < rule->members.size() && !joins && (goesOn || !place); ++i)
        if (rule->members[i] == node.getName()) {
            place = i;
            joins = goesOn && i < chain.isUsed.size() && !chain.isUsed[i];
        }
    if (!joins) {
        buildChain(node, rule->groups, chain);
        chain.isUsed.assign(rule->members.size(), false);
    }
    chain.isUsed[*place] = true;
    chain.groups.back()->appendChild(node);
}

bool isLeaf(const xqNodeImpl& element)
{
    // The first child element decides: XHTML is the content of a rich text, so its parent counts
    // as a leaf.
    for (const xqNodeImpl* xml = element.getFirstChild(); xml; xml = xml->getNextSibling())
        if (xml->isElement())
            return IsXHTML(xml);
    return true;
}

}

void ApplyDataTransformations(
    XFADataTransformations& rules, XFADataNodeImpl& loaded, DataGroupChain& chain)
{
    XFADataNode node(&loaded);
    if (node->getName().isEmpty())
        return;
    const XFADataTransformations::Effect& effect = rules.getEffect(node->getName());
    // Whitespace comes first, because trimming can make a value empty, which the next step then
    // sees. That step may replace the node or leave none, so it is checked again before gathering.
    if (auto* value = castObject<XFADataValueImpl>(node.get()); value && effect.whitespace)
        applyWhitespace(*value, *effect.whitespace);
    if (effect.ifEmpty)
        node = applyIfEmpty(*node, *effect.ifEmpty);
    if (node && node->getParent() && !effect.gatherings.empty())
        gather(*node, effect.gatherings, chain);
}

void DissolveDataElement(xqElementImpl& element)
{
    xqElementImpl* parent = asElement(element.getParentNode());
    if (!parent)
        return;
    // The next sibling is fetched before the child moves, as it would have another one afterwards.
    // Text to which no object is attached isn't moved and goes away with the element.
    for (xqNode next = element.getFirstChild(); next;)
        if (const xqNode child = std::exchange(next, next->getNextSibling());
            !child->isText() || child->getAttachedObject())
            parent->insertBefore(child, &element);
    parent->removeChild(&element);
}

void FlattenDataElement(xqElementImpl& record)
{
    for (xqNode xml = record.getFirstChild(); xml;) {
        if (!xml->isElement() || isLeaf(*xml)) {
            xml = xml->getNextSibling();
            continue;
        }
        // The children take the place of the element, right after this sibling. Going on from
        // there visits them as well, so that nested levels dissolve too: r/g/p/q ends as r/q.
        const xqNodeImpl* before = xml->getPreviousSibling();
        DissolveDataElement(*asElement(xml.get()));
        xml = before ? before->getNextSibling() : record.getFirstChild();
    }
}
