/*
 * Copies nodes together with their XML, singly, as whole trees or cut down to chosen nodes.
 * copyAlone makes one node and its element, and copyTree calls it on the way down, adding
 * comments, processing instructions and children. A copy is built straight into the target parent
 * unless that parent lies inside the tree being copied.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/tree/lists.h"

#include <unordered_set>

// Nodes in whole are taken with everything beneath them. Nodes in ancestors merely lead there and
// keep just those children that are in one of the sets.
struct XFANodeImpl::Selection {
    std::unordered_set<const XFATreeImpl*> whole;
    std::unordered_set<const XFATreeImpl*> ancestors;
};

XFANode XFANodeImpl::copyAlone(XFANodeImpl* parent)
{
    XFAModelImpl* model = parent ? parent->getModel() : getModel();
    // Without a schema, as for a generic node, the copy is a plain XFANodeImpl.
    const XFASchema* schema
        = model && getModel() && getTag() != XFATag::node ? model->getSchema() : nullptr;

    // A class may take children of which its grammar knows nothing.
    const bool attachesLater = schema && parent && !parent->getChildRelation(getTag())
        && parent->getPropertyType(getTag()) != XFAPropertyType::invalid;
    const XFANode copy = schema ? schema->createNode(getTag(), model,
                             attachesLater ? nullptr : parent, {.makesXMLNode = false})
                                : makeRef<XFANodeImpl>(XFANodeInit{parent, model});
    if (!copy)
        ThrowEngineError(EngineError::internal);
    // The copy was created without a parent because the parent's grammar has no relation for its
    // tag, so it is linked here by hand, with peers muted.
    if (attachesLater) {
        const PeerNotificationMute mute(*parent);
        parent->checkPlace(*copy);
        parent->attachChild(*copy, nullptr);
    }
    // A copied model needs an application model and an XML document of its own. The source model
    // isn't null here, since a model can come only from the schema branch.
    if (auto* newModel = castObject<XFAModelImpl>(copy.get())) {
        if (!newModel->getAppModel())
            newModel->setAppModel(model->getAppModel());
        newModel->setXMLDocument(model->getXMLDocument());
    }
    if (!xml_)
        return copy;

    // What has no nodes of its own is copied with its element.
    const bool withContent = !hasChildren();
    xqElementImpl* place = parent ? parent->getXMLElement() : nullptr;
    xqDocumentImpl* document = place ? place->getOwnerDocument() : nullptr;
    // With a parent element the XML is imported into that element's document; otherwise it is
    // cloned and held by the copy alone.
    const xqNode xml
        = document ? document->importNode(*xml_, withContent) : xml_->cloneNode(withContent);
    if (document)
        place->appendChild(xml);
    copy->setXMLNode(xml.get());
    return copy;
}

XFANode XFANodeImpl::copyTree(XFANodeImpl* parent, XFADepth depth, const Selection* selection)
{
    const XFANode copy = copyAlone(parent);
    // Without children, copyAlone has already taken the element's content, and going on would copy
    // its comments twice.
    if (depth == XFADepth::deep && hasChildren()) {
        // Comments and processing instructions are copied from the XML directly, ahead of the
        // children's elements.
        if (xqDocumentImpl* document
            = copy->getXMLElement() ? copy->xml_->getOwnerDocument() : nullptr)
            for (xqNodeImpl* xml = xml_->getFirstChild(); xml; xml = xml->getNextSibling())
                if (xml->getNodeType() == XMLNodeType::processingInstruction
                    || xml->getNodeType() == XMLNodeType::comment)
                    copy->xml_->appendChild(document->importNode(*xml, true));
        for (const XFANode& child : children().snapshot()) {
            if (!selection)
                child->clone(copy.get(), XFADepth::deep);
            else if (selection->whole.contains(child.get()))
                child->copyTree(copy.get(), XFADepth::deep, nullptr);
            else if (selection->ancestors.contains(child.get()))
                child->copyTree(copy.get(), XFADepth::deep, selection);
        }
    }
    // Locking waits until the children are in.
    if (isReadOnly())
        copy->lock();
    return copy;
}

XFANode XFANodeImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    if (!parent || (parent != this && !isAncestorOf(*parent)))
        return copyTree(parent, depth, nullptr);
    // The copy would be copied again while it grows.
    const XFANode copy = copyTree(nullptr, depth, nullptr);
    // This path checks the grammar, while growing in place does not.
    parent->appendChildImpl(*copy, XFAValidate::yes);
    return copy;
}

XFANode XFANodeImpl::filterToNodes(const XFATreeListImpl& nodes)
{
    Selection selection;
    for (const XFATree& node : nodes.snapshot()) {
        selection.whole.insert(node.get());
        const XFATreeImpl* ancestor = node->getParent();
        // An ancestor already in the set has had its own ancestors added too, so the climb can
        // stop. For two siblings, the second stops at their shared parent.
        while (ancestor && selection.ancestors.insert(ancestor).second)
            ancestor = ancestor->getParent();
    }
    // If this node is itself listed, the whole tree is copied. If nothing beneath it is listed,
    // the copy has no child nodes.
    return copyTree(nullptr, XFADepth::deep, selection.whole.contains(this) ? nullptr : &selection);
}
