/*
 * Compares two trees of XFA nodes and tells a listener, if there is one, where they differ.
 * CompareXFANodes deals with null and with a packet on the second side, then hands over to
 * compareWith, which runs a Comparison for two nodes of the same class. That goes through
 * attributes, properties, other children and processing instructions, and calls compareWith again
 * for each pair of nodes it finds. Without a listener the walk ends at the first difference; with
 * one it goes on to the end. The functions at the end make the paths and XML texts for the
 * reports.
 */
#include "forms/xfa/dom/compare/comparison.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/security/xml/xml_serializer.h"

#include <map>

namespace {

// Each step answers whether the comparison goes on.
class Comparison {
public:
    // The container is that of the first tree: first itself if it is one, or else what the caller
    // passed. It is handed down to nested comparisons, so that a report names the nearest
    // container.
    Comparison(XFANodeImpl& first, XFANodeImpl& second, XFANodeImpl* container,
        CompareListener* listener, std::uint32_t flags)
        : first_(first)
        , second_(second)
        , container_(first.isContainer() ? &first : container)
        , listener_(listener)
        , flags_(flags)
    {
    }

    // With a listener no step returns false, so the answer has to come from isEqual_; without one,
    // the first false ends the chain.
    bool run()
    {
        return compareAttributes() && compareProperties() && compareChildren()
            && compareInstructions() && isEqual_;
    }

private:
    // Records a result and answers whether to go on. After a difference that is so only if there
    // is a listener, which is why callers that get past note(false) use listener_ without a check.
    bool note(bool isEqual)
    {
        isEqual_ = isEqual_ && isEqual;
        return isEqual_ || listener_;
    }

    bool compareAttributes()
    {
        for (const XFAAttributeInfo& attribute : first_.getNodeSchema().attributes()) {
            // A difference in override alone is passed over for the value of a field without a
            // calculation.
            if (first_.isAttributeEquivalent(second_, attribute.tag)
                || (attribute.tag == XFATag::override && !replacesCalculation()))
                continue;
            if (!note(false))
                return false;
            listener_->propertyDiffers(container_, GetRelativePropertyPath(&first_, attribute.tag),
                first_.getText(attribute.tag), flags_);
        }
        return true;
    }

    // Whatever a person types counts as an override.
    bool replacesCalculation() const
    {
        XFANodeImpl* field = first_.getTag() == XFATag::value ? first_.getParent() : nullptr;
        return !field || field->getTag() != XFATag::field || field->peekElement(XFATag::calculate);
    }

    // Either may be null, and two nulls are equal. What only the first tree has is reported with
    // its XML at the path of its parent; what only the second has, at its own path with an empty
    // value.
    bool comparePair(const XFANode& a, const XFANode& b)
    {
        if (a && b)
            return note(a->compareWith(*b, container_, listener_, flags_));
        if (listener_ && (a || b))
            listener_->propertyDiffers(container_, GetRelativePropertyPath(a ? &first_ : b.get()),
                a ? GetXFANodeXMLText(*a) : xqString::getEmpty(), flags_);
        return note(!a && !b);
    }

    bool compareProperties()
    {
        bool hasChoice = false;
        for (const XFAChildRelnInfo& child : first_.getNodeSchema().children()) {
            const XFAPropertyType type = child.relation.getPropertyType();
            hasChoice |= type == XFAPropertyType::oneOf;
            // Goes on while either side has an element at this index. The side that lacks it is
            // asked for its default, so an element that is written out but says the same as the
            // default makes no difference.
            for (std::size_t i = 0; type == XFAPropertyType::element && i < child.relation.max;
                 ++i) {
                if (!first_.peekElement(child.tag, i) && !second_.peekElement(child.tag, i))
                    break;
                if (!comparePair(first_.peekElementOrDefault(child.tag, i),
                        second_.peekElementOrDefault(child.tag, i)))
                    return false;
            }
        }
        // All the oneOf entries of the schema stand for a single choice, so it is compared once,
        // after the loop.
        return !hasChoice || comparePair(first_.getOneOfChild(), second_.getOneOfChild());
    }

    // Gathers the children that compareProperties doesn't cover: ordinary ones, those the schema
    // doesn't allow here, and any oneOf child after the first. The first is left out because the
    // choice has been compared already. Both parents are of one class, so the schema of first_
    // serves for either.
    std::vector<XFANode> otherChildrenOf(const XFANodeImpl& parent)
    {
        std::vector<XFANode> others;
        bool hasMetOneOf = false;
        for (XFANodeImpl* child : parent.children()) {
            const XFAPropertyType type = first_.getPropertyType(child->getTag());
            if (type == XFAPropertyType::child || type == XFAPropertyType::invalid
                || (type == XFAPropertyType::oneOf && std::exchange(hasMetOneOf, true)))
                others.emplace_back(child);
        }
        return others;
    }

    bool compareChildren()
    {
        const std::vector<XFANode> a = otherChildrenOf(first_);
        const std::vector<XFANode> b = otherChildrenOf(second_);
        // Different counts are a difference in themselves. Without a listener this ends the
        // comparison, so align runs only when there is someone to tell.
        if (!note(a.size() == b.size()))
            return false;
        const std::vector<Pair> pairs = a.size() == b.size() ? pairByPlace(a, b) : align(a, b);
        for (const auto& [own, other] : pairs) {
            if (own && other && !note(own->compareWith(*other, container_, listener_, flags_)))
                return false;
            // Pairs with a null come only from align, and so listener_ is set here.
            if (!own || !other)
                listener_->nodeUnmatched(container_, own ? *own : *other, flags_);
        }
        return true;
    }

    using Pair = std::pair<XFANode, XFANode>;

    static std::vector<Pair> pairByPlace(
        const std::vector<XFANode>& a, const std::vector<XFANode>& b)
    {
        std::vector<Pair> pairs;
        for (std::size_t i = 0; i < a.size(); ++i)
            pairs.emplace_back(a[i], b[i]);
        return pairs;
    }

    // One side has more: a new row, for instance, must not make strangers of all that follow it.
    static std::vector<Pair> align(const std::vector<XFANode>& a, const std::vector<XFANode>& b)
    {
        // Nodes are matched by class and name alone; whether their contents agree is found out
        // later, by compareWith.
        const auto keyOf = [](const XFANode& node) {
            return std::pair(node->getClassName().view(), node->getName().view());
        };
        // Counts, for each key, the nodes of b from other onwards. Every step that moves other
        // must lower the count of the node it passes, or the loop below could run past the end of
        // b.
        std::map<std::pair<std::string_view, std::string_view>, std::size_t> left;
        for (const XFANode& node : b)
            ++left[keyOf(node)];
        std::vector<Pair> pairs;
        auto other = b.begin();
        // Matches greedily and in order. With row, total against row, row, total, the rows pair
        // up, then total skips the second row, which becomes a pair with null, and meets the other
        // total. A changed order costs matches: for p, q against q, p, p, the first p skips q, so
        // q is left unmatched on both sides.
        for (const XFANode& node : a) {
            const auto key = keyOf(node);
            const bool isThere = left[key] > 0;
            while (isThere && keyOf(*other) != key) {
                --left[keyOf(*other)];
                pairs.emplace_back(nullptr, *other++);
            }
            if (isThere)
                --left[key];
            pairs.emplace_back(node, isThere ? *other++ : nullptr);
        }
        // What b has after the last match is unmatched too.
        for (; other != b.end(); ++other)
            pairs.emplace_back(nullptr, *other);
        return pairs;
    }

    bool compareInstructions()
    {
        const std::vector<xqString> a = first_.listPIs();
        const std::vector<xqString> b = second_.listPIs();
        // Instructions are paired by place and compared without regard to case. One inserted at
        // the front therefore makes those after it differ as well, unless they happen to be alike.
        for (std::size_t i = 0; i < std::max(a.size(), b.size()); ++i) {
            if (i < a.size() && i < b.size() && a[i].compareNoCase(b[i]) == 0)
                continue;
            if (!note(false))
                return false;
            // The path ends in the first word only: an instruction "note a b" gives ".<?note ...
            // ?>". The value has the whole text, or is empty if only the second node has the
            // instruction.
            const std::string_view text = i < a.size() ? a[i] : b[i];
            listener_->propertyDiffers(container_,
                GetRelativePropertyPath(&first_)
                    .append(".<?")
                    .append(text.substr(0, text.find(' ')))
                    .append(" ... ?>"),
                i < a.size() ? xqString("<?").append(text).append("?>") : xqString::getEmpty(),
                flags_);
        }
        return true;
    }

    XFANodeImpl& first_;
    XFANodeImpl& second_;
    XFANodeImpl* container_;
    CompareListener* listener_;
    std::uint32_t flags_;
    bool isEqual_ = true;
};

}

// Nodes of different classes aren't looked into. A container is reported as unmatched, anything
// else as a property at the path of its parent, with its XML as the value. In both cases only this
// node is reported, not the other.
bool XFANodeImpl::compareWith(
    XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener, std::uint32_t flags)
{
    if (getClassName() == other.getClassName())
        return Comparison(*this, other, container, listener, flags).run();
    if (listener && isContainer())
        listener->nodeUnmatched(container, *this, flags);
    else if (listener)
        listener->propertyDiffers(
            container, GetRelativePropertyPath(getParent()), GetXFANodeXMLText(*this), flags);
    return false;
}

bool XFANodeImpl::isAttributeEquivalent(XFANodeImpl& other, XFATag tag)
{
    // These three never count as a difference, whatever they say.
    if (tag == XFATag::use || tag == XFATag::usehref || tag == XFATag::checksum)
        return true;
    const xqAttrImpl* own = getXMLAttributeNode(getTagName(tag), XFAInherit::yes);
    const xqAttrImpl* others = other.getXMLAttributeNode(getTagName(tag), XFAInherit::yes);
    if (!own && !others)
        return true;
    // If only one side has the attribute, getText stands in for the other, so that
    // presence='visible' equals no presence at all. Other than for href, case is ignored.
    const xqString a = own ? own->getNodeValue() : getText(tag);
    const xqString b = others ? others->getNodeValue() : other.getText(tag);
    // The address of an image is its value.
    return tag == XFATag::href ? a.view() == b.view() : a.compareNoCase(b) == 0;
}

// Decides whether a differing text is the value of its container or just a property. It is a value
// in a dataGroup or dataValue, or below a value element; but a caption holds a value element too,
// and its text is a property. The walk stops at the container, so elements further out have no
// say.
void XFANodeImpl::reportTextDifference(
    XFANodeImpl* container, const xqString& value, CompareListener& listener, std::uint32_t flags)
{
    bool isValue = getTag() == XFATag::dataGroup || getTag() == XFATag::dataValue;
    bool isCaption = false;
    for (const XFANodeImpl* node = this; node && !node->isContainer(); node = node->getParent()) {
        isValue |= node->getTag() == XFATag::value;
        isCaption |= node->getTag() == XFATag::caption;
    }
    if (isValue && !isCaption)
        listener.valueDiffers(container, value, flags);
    else
        listener.propertyDiffers(container, GetRelativePropertyPath(getParent()), value, flags);
}

bool CompareXFANodes(
    XFANodeImpl* first, XFANodeImpl* second, CompareListener* listener, std::uint32_t flags)
{
    if (!first || !second) {
        if (XFANodeImpl* present = first ? first : second; present && listener)
            listener->nodeUnmatched(present->getParent(), *present, flags);
        // At least one is null here, so they are equal only if both are.
        return first == second;
    }
    // If only the second is a packet, the raw XML is compared; in all other cases the compareWith
    // of the first decides.
    if (!first->isKindOf(XFAPacketImpl::classId) && second->isKindOf(XFAPacketImpl::classId))
        return CompareRawXMLContent(*first, *second, nullptr, listener, flags);
    return first->compareWith(*second, nullptr, listener, flags);
}

// Compares the canonical forms exactly, so the order of attributes doesn't matter but the case of
// letters does. There is at most one report, with the whole text of the first, since no single
// place is known.
bool CompareRawXMLContent(XFANodeImpl& first, XFANodeImpl& second, XFANodeImpl* container,
    CompareListener* listener, std::uint32_t flags)
{
    const xqString text = GetCanonicalXMLText(first);
    if (text.view() == GetCanonicalXMLText(second).view())
        return true;
    if (listener)
        listener->propertyDiffers(container, GetXFATagString(XFATag::hashXML), text, flags);
    return false;
}

xqString GetRelativePropertyPath(XFANodeImpl* node, std::optional<XFATag> attribute)
{
    xqString path
        = node && attribute ? xqString(node->getTagName(*attribute)) : xqString::getEmpty();
    // Built from the inside out, each step going in front: thickness, then edge[1].thickness, then
    // border.edge[1].thickness. A container gives no step, so for one the path is empty or just
    // the attribute.
    for (; node && !node->isContainer(); node = node->getParent()) {
        xqString step = node->getClassName();
        const XFAChildReln* relation
            = node->getParent() ? node->getParent()->getChildRelation(node->getTag()) : nullptr;
        // Only elements that may occur several times, up to a fixed limit, get an index.
        if (relation && relation->max > 1 && relation->max != XFAChildReln::unbounded)
            step.appendChar('[')
                .append(xqString().assignUnsignedLong(node->getIndex(XFABy::className)))
                .appendChar(']');
        path = path.isEmpty() ? step : step.appendChar('.').append(path);
    }
    return path;
}

xqString GetXFANodeXMLText(XFANodeImpl& node)
{
    if (!node.getXMLNode())
        return xqString::getEmpty();
    const DocumentChangeGuard guard(node);
    // The namespaces are taken off a copy, so the node's own XML keeps them.
    const xqNode copy = node.getXMLNode()->cloneNode(true);
    XFAModelImpl* model = node.getModel();
    // exData itself is treated like the rest, but the walk doesn't go into it, so its contents
    // keep their namespaces.
    for (xqNodeImpl* xml = copy.get(); xml;
         xml = xml->getNextInTree(copy.get(), xml->getLocalName() != "exData"_xa))
        if (xml->isElement() && model && model->isCompatibleNS(xml->getNamespaceURI()))
            SetNamespaceURI(*xml, ""_xa, {.dropsPrefix = true});
    return GetCompactXMLText(copy.get(), true);
}

xqString GetCanonicalXMLText(const XFANodeImpl& node)
{
    return xqString(std::string_view(
        XMLSerializer(node.getXMLNode()).serializeToBuffer(CanonicalMethod::exclusive)));
}

xqString GetCompactXMLText(xqNodeImpl* xml, bool omitsDeclaration)
{
    if (!xml || !xml->getOwnerDocument())
        return xqString::getEmpty();
    xqMemoryStreamFile stream;
    // A carriage return is escaped because an XML parser would otherwise read it back as a line
    // feed.
    SaveXML(*xml->getOwnerDocument(), stream, xml,
        {.format = xqXMLSaveOptions::Format::compact,
            .escapes = {"\r", 127, 255},
            .hasDeclaration = !omitsDeclaration,
            .writesMarked = true});
    return xqString(stream.getData());
}
