/*
 * Walks two pieces of XML in step and reports where they differ, in terms of the data nodes that
 * the XML belongs to. Comparison holds the positions still to visit on a stack of its own instead
 * of recursing, so deep data doesn't use up the call stack. With a listener the walk goes on to
 * the end; without one it takes up no further pair once a difference is known.
 */
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/compare/comparison.h"

namespace {

// Climbs to the nearest XML that has a node. The flag is true if that is the XML itself or the
// element right around a text; for an element without a node inside a group it gives the group and
// false.
CompareListener::DataSide sideOf(const xqNodeImpl* xml)
{
    for (const xqNodeImpl* above = xml; above; above = above->getParentNode())
        if (XFANodeImpl* node = XFANodeImpl::ofXMLNode(above))
            return {node, above == xml || (xml->isText() && above == xml->getParentNode())};
    return {};
}

const xqNodeImpl* skipEmptyTexts(const xqNodeImpl* xml)
{
    while (xml && xml->isText() && xml->getNodeValue().isEmpty())
        xml = xml->getNextSibling();
    return xml;
}

const xqAttrImpl* findNamesake(const xqElementImpl& element, const xqAttrImpl& attribute)
{
    const xqAttrImpl* found
        = element.getAttributeNodeNS(attribute.getNamespaceURI(), attribute.getLocalName());
    return found && !found->isNamespaceDeclaration() ? found : nullptr;
}

class Comparison {
public:
    Comparison(CompareListener* listener, std::uint32_t flags)
        : listener_(listener)
        , flags_(flags)
    {
    }

    bool run(const xqNodeImpl* first, const xqNodeImpl* second)
    {
        compareAlone(first, second);
        while (!next_.empty() && (listener_ || isEqual_)) {
            const auto [a, b] = std::move(next_.back());
            next_.pop_back();
            if (!a && !b)
                continue;
            // The siblings go on the stack before compareAlone adds the children, so children are
            // visited first. A side that has run out stays null: with two children against three,
            // the third is reported against nothing.
            next_.emplace_back(a ? skipEmptyTexts(a->getNextSibling()) : nullptr,
                b ? skipEmptyTexts(b->getNextSibling()) : nullptr);
            compareAlone(a.get(), b.get());
        }
        return isEqual_;
    }

private:
    void compareAlone(const xqNodeImpl* a, const xqNodeImpl* b)
    {
        if (!a && !b)
            return;
        // Nodes of different name or kind are reported as one pair, and their contents aren't
        // compared.
        if (!a || !b || a->getLocalName() != b->getLocalName()
            || a->getNamespaceURI() != b->getNamespaceURI() || a->isElement() != b->isElement())
            return report(a, b);
        if (!a->isElement()) {
            if (a->getNodeValue() != b->getNodeValue())
                report(a, b);
            return;
        }
        next_.emplace_back(skipEmptyTexts(a->getFirstChild()), skipEmptyTexts(b->getFirstChild()));
        // Attributes are matched by name, whatever their order. This loop reports those that are
        // missing or different in the second element, the next one only those that the first
        // lacks, so a changed value is reported once.
        for (const xqAttr& own : std::vector(asElement(a)->getAttributes()))
            if (const xqAttrImpl* other = findNamesake(*asElement(b), *own);
                !own->isNamespaceDeclaration()
                && (!other || other->getValueAtom() != own->getValueAtom()))
                report(own.get(), other);
        for (const xqAttr& other : std::vector(asElement(b)->getAttributes()))
            if (!other->isNamespaceDeclaration() && !findNamesake(*asElement(a), *other))
                report(nullptr, other.get());
    }

    void report(const xqNodeImpl* a, const xqNodeImpl* b)
    {
        isEqual_ = false;
        if (!listener_)
            return;
        const CompareListener::DataSide first = sideOf(a);
        listener_->dataDifference(first, sideOf(b),
            first.node ? GetXFANodeXMLText(*first.node) : xqString::getEmpty(), flags_);
    }

    CompareListener* listener_;
    std::uint32_t flags_;
    bool isEqual_ = true;
    // Where to go on, at each level.
    std::vector<std::pair<xqRef<const xqNodeImpl>, xqRef<const xqNodeImpl>>> next_;
};

}

bool CompareDataXML(const xqNodeImpl* first, const xqNodeImpl* second, CompareListener* listener,
    std::uint32_t flags)
{
    return Comparison(listener, flags).run(first, second);
}
