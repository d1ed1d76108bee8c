/*
 * Manages references to prototypes and removes from the XML what merely repeats a default. Loading
 * puts nodes with use or usehref into two queues and enters prototypes by their id; resolveProtos
 * then empties the queues, usehref first. Pruning is separate from this and works from the leaves
 * upwards, sparing nodes that have a prototype.
 */
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/model/pending_references.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

// Prototypes that each use the one before twice double the tree at every level.
constexpr std::size_t mostInheritedNodes = 2'000'000;

void enqueue(XFAPendingReferences::Queue& queue, XFANodeImpl& node)
{
    // The set tells what is waiting and prevents double entries, while the list keeps the order
    // and holds the nodes alive.
    if (queue.waiting.insert(&node).second)
        queue.order.emplace_back(&node);
}

void resolve(XFAPendingReferences::Queue& queue, XFAProtoableNodeImpl::Reference which)
{
    // Resolving a node may queue further ones, so this runs until the queue is empty, not over a
    // fixed range.
    while (!queue.order.empty()) {
        const XFANode node = std::move(queue.order.front());
        queue.order.pop_front();
        // removeUseNode takes a node out of the set alone; its entry in the list is recognised
        // here and skipped. Nodes that have lost their model are skipped too.
        if (auto* user = castObject<XFAProtoableNodeImpl>(node.get());
            queue.waiting.erase(node.get()) && user && user->getModel())
            user->resolveReference(which);
    }
}

}

void XFAModelImpl::resolveProtos(bool forcesUseHref)
{
    const XFAModel held(this);
    // A nested call goes on with the outer call's count, so the limit holds for the whole run.
    // Only the outermost call starts at 0 and clears the count at the end.
    const auto madeBefore
        = std::exchange(references_->nodesMade, references_->nodesMade.value_or(0));
    try {
        // References that may not be resolved now stay in their queue for a later call.
        if (forcesUseHref || !appModel_ || appModel_->settings.resolvesUseHref)
            resolve(references_->usehref, XFAProtoableNodeImpl::Reference::usehref);
        if (!appModel_ || !appModel_->settings.holdsUseBack)
            resolve(references_->use, XFAProtoableNodeImpl::Reference::use);
    } catch (...) {
        references_->nodesMade = madeBefore;
        throw;
    }
    if (!madeBefore)
        references_->nodesMade.reset();
}

void XFAModelImpl::countProtoNode()
{
    // Counts only while resolveProtos is running. With doubling, a level of 2^21 = 2,097,152 nodes
    // is over the limit by itself.
    if (references_->nodesMade && ++*references_->nodesMade > mostInheritedNodes)
        throw xqExMemory();
}

void XFAModelImpl::addUseNode(XFANodeImpl& node)
{
    enqueue(references_->use, node);
}

void XFAModelImpl::addUseHrefNode(XFANodeImpl& node)
{
    enqueue(references_->usehref, node);
}

void XFAModelImpl::removeUseNode(XFANodeImpl& node)
{
    references_->use.waiting.erase(&node);
    references_->usehref.waiting.erase(&node);
}

void XFAModelImpl::addIdNode(XFANodeImpl& node)
{
    if (const xqAttrImpl* id = node.getXMLAttributeNode("id"_xa))
        references_->protosById.emplace(id->getValueAtom(), &node);
}

XFANodeImpl* XFAModelImpl::findIdNode(const xqString& id)
{
    const auto found = references_->protosById.find(FindAtom(id));
    XFANodeImpl* node = found != references_->protosById.end() ? found->second.get() : nullptr;
    // An entry can be out of date, so a node that has since lost its parent or changed its id
    // counts as not found.
    return node && node->getParent() && node->getID().view() == id.view() ? node : nullptr;
}

XFANodeImpl* XFAModelImpl::getNodeById(xqAtom id)
{
    return document_ && id ? ofXMLNode(document_->getElementByIdNS(XFANodeImpl::getNS(), id))
                           : nullptr;
}

void XFAModelImpl::pruneDefaults(XFANodeImpl& node)
{
    const XFANode held(&node);
    const auto* protoable = castObject<XFAProtoableNodeImpl>(&node);
    // A default written out on such a node may hide another value of its prototype, so the whole
    // subtree is left alone, as are rich text and foreign XML.
    if ((protoable && (protoable->hasProto() || protoable->isFragmentReference()))
        || node.getTag() == XFATag::hashXHTML || node.getTag() == XFATag::hashXML)
        return;
    // Works on a copy because children may disappear meanwhile. They go first, since a node can
    // only be dropped once it has none left.
    const std::vector<XFANode> all = node.children().snapshot();
    for (auto child = all.rbegin(); child != all.rend(); ++child)
        pruneDefaults(**child);

    bool keptAttribute = false;
    xqElementImpl* element = node.getXMLElement();
    // Copied, as removing an attribute changes the element's own list.
    const std::vector<xqAttr> attributes
        = element ? element->getAttributes() : std::vector<xqAttr>();
    for (const xqAttr& attribute : attributes) {
        const bool isPlain = schema_ && attribute->getPrefix().isEmpty();
        const auto tag = isPlain
            ? schema_->lookupAttributeTag(element->getNamespaceURI(), attribute->getLocalName())
            : std::nullopt;
        if (tag && isDefaultAttributeValue(node, *tag, attribute->getNodeValue()))
            element->removeAttributeNode(attribute.get());
        else
            keptAttribute = true;
    }

    XFANodeImpl* parent = node.getParent();
    if (!parent)
        return;
    if (keptAttribute || node.hasChildren())
        return pruneNode(node, keptAttribute, node.hasChildren());
    const XFAChildReln* relation = parent->getChildRelation(node.getTag());
    if (!relation)
        return;
    // An empty node is dropped only if its absence means the same: a single child, a border's
    // corner, or the default one of several choices. Children that may be repeated stay, because
    // their number matters.
    const bool isOneOf = relation->kind == XFAChildReln::Kind::oneOf;
    if (isOneOf && parent->getTag() == XFATag::ui) {
        // The kind of widget stays in the document.
        if (node.isDefault() && node.getTag() != XFATag::defaultUi)
            node.makeNonDefault();
    } else if (relation->kind == XFAChildReln::Kind::single
        || (parent->getTag() == XFATag::border && node.getTag() == XFATag::corner)
        || (isOneOf && element && parent->getDefaultChildTag() == node.getTag()))
        pruneNode(node, false, false);
}

bool XFAModelImpl::isDefaultAttributeValue(XFANodeImpl& node, XFATag tag, const xqString& text)
{
    if (tag == XFATag::activity || tag == XFATag::commitOn || tag == XFATag::highlight
        || tag == XFATag::xmlns || !node.isValidAttribute(tag))
        return false;
    const auto isDefaultOf = [&](XFANodeImpl& owner, const xqString& value) {
        try {
            // Both sides are compared as parsed values and without regard to case, so another
            // spelling of the default is recognised as well.
            return owner.createAttributeValue(tag, value)
                       ->toString()
                       .compareNoCase(owner.getDefaultAttribute(tag)->toString())
                == 0;
        } catch (const xqExFull&) {
            return false; // what is no value at all
        }
    };
    if (!isDefaultOf(node, text))
        return false;
    // A caption's typeface overrules its field's.
    XFANodeImpl* grandparent
        = tag == XFATag::typeface && node.getParent() ? node.getParent()->getParent() : nullptr;
    // For the typeface of a font in a caption this finds the font of the field around it. If that
    // one names a typeface other than the default, the caption's default must stay, or the field's
    // would take its place.
    XFANodeImpl* above = grandparent ? grandparent->getChildByTag(node.getTag(), 0) : nullptr;
    const xqString overruled = above ? above->getText(tag) : xqString();
    return overruled.isEmpty() || isDefaultOf(*above, overruled);
}
