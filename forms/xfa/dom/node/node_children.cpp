/*
 * Keeps the tree of nodes and the XML beneath it in step while children are added, moved, replaced
 * and removed. Appending and inserting check the place and, on request, the grammar, then meet in
 * placeChild, which unlinks the child from its old parent, brings it into this document and model,
 * places its XML and links the node last. Removal unlinks the XML before the node and then lets
 * the parent decide whether it still counts as default. Listeners can run in between and change
 * the tree, so nodes are held by reference and parents are checked again after such steps.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"

#include <unordered_map>

namespace {

XFANodeImpl& requireNode(XFATreeImpl& tree)
{
    auto* node = castObject<XFANodeImpl>(&tree);
    if (!node)
        ThrowEngineError(XFAError::wrongArgumentType);
    return *node;
}

xqAttrImpl* asAttribute(xqNodeImpl* xml)
{
    return xml && xml->getNodeType() == XMLNodeType::attribute ? static_cast<xqAttrImpl*>(xml)
                                                               : nullptr;
}

using XMLCopies = std::unordered_map<const xqNodeImpl*, xqNode>;

// A deep copy that leaves out of a saved file what the original does.
void importXML(xqDocumentImpl& document, xqNodeImpl& root, XMLCopies& copies)
{
    // Records which copy belongs to which original and carries the two flags over. The map also
    // holds a reference to the copy.
    const auto pair = [&](const xqNodeImpl& from, xqNodeImpl& to) {
        if (from.isExcluded())
            to.setExcluded(true, false);
        if (from.isMarked())
            to.setMarked(true, false);
        copies.emplace(&from, &to);
    };
    const xqNode copy = document.importNode(root, true);
    // Both walks advance together, which works because a deep copy has the same shape as its
    // original. Attributes aren't met on this walk, so they are paired by index.
    for (xqNodeImpl *from = &root, *to = copy.get(); from;
         from = from->getNextInTree(&root), to = to->getNextInTree(copy.get())) {
        pair(*from, *to);
        if (const xqElementImpl* element = asElement(from))
            for (std::size_t i = 0; i < element->getAttributes().size(); ++i)
                pair(*element->getAttributes()[i], *asElement(to)->getAttributes()[i]);
    }
}

// Data may have a node's XML stand outside that of its parent; such XML is copied by itself.
void takeCopies(
    XFANodeImpl& node, xqDocumentImpl& document, XMLCopies& copies, std::vector<xqNode>& originals)
{
    if (xqNodeImpl* xml = node.getXMLNode()) {
        originals.emplace_back(xml); // so that no new node gets its address
        // XML inside an element that was copied for an ancestor is in the map already; what is
        // missing stands elsewhere and needs its own import.
        if (!copies.contains(xml)) {
            importXML(document, *xml, copies);
            // The parent was switched to its copy before its children were visited, so this
            // appends to the new element and not to the old one.
            if (node.getParent() && node.getParent()->getXMLElement())
                node.getParent()->getXMLElement()->appendChild(copies.at(xml));
        }
        node.setXMLNode(copies.at(xml).get());
    }
    for (XFANodeImpl* child : node.children())
        takeCopies(*child, document, copies, originals);
}

}

// A message id of zero turns a refusal into a plain false, so callers can ask without an
// exception. Otherwise this throws, with the messages of the cause added.
bool XFANodeImpl::refuseChild(XFATag tag, std::uint16_t messageId, const xqExFull* cause) const
{
    if (!messageId)
        return false;
    xqExFull error = MakeXFAError(messageId, {getClassName().view(), getTagName(tag).view()});
    if (cause)
        error.appendMessages(*cause, true);
    throw error;
}

bool XFANodeImpl::checkChildVersion(XFATag tag, std::uint16_t messageId)
{
    const XFAChildRelnInfo* child = getNodeSchema().findChild(tag);
    if (!child)
        return refuseChild(tag, messageId, nullptr);
    XFAModelImpl& model = requireModel();
    const XFAVersionVerdict verdict = model.judgeVersion(child->since, XFAReport::yes);
    if (verdict == XFAVersionVerdict::allowed)
        return true;
    const xqExFull tooNew = MakeXFAError(
        XFAError::elementNotInVersion, {getTagName(tag).view(), getClassName().view()}, xfaWarning);
    // While loading, a child that is too new is refused even if the verdict isn't fatal. Later it
    // is accepted, with a warning added to the model.
    if (verdict == XFAVersionVerdict::fatal || model.isLoading())
        return refuseChild(tag, messageId, &tooNew);
    model.addError(tooNew);
    return true;
}

bool XFANodeImpl::checkChildAllowed(XFATag tag, std::uint16_t messageId)
{
    // A generic node or one without a model gets false but no exception. Appending and inserting
    // ignore the result and rely on the throw, so such parents still take the child.
    if (getTag() == XFATag::node || !getModel() || !checkChildVersion(tag, messageId))
        return false;
    const XFAChildReln::Kind kind = getChildRelation(tag)->kind;
    if (kind == XFAChildReln::Kind::single && getChildByTag(tag, 0))
        return refuseChild(tag, messageId, nullptr);
    // The limit is for the whole group: a child of one tag also blocks those of the other tags in
    // it.
    if (kind == XFAChildReln::Kind::oneOf && findOwnOneOfChild()) {
        const xqExFull taken = MakeXFAError(XFAError::limitReached, {getTagName(tag).view()});
        return refuseChild(tag, messageId, &taken);
    }
    return true;
}

void XFANodeImpl::appendChild(XFATreeImpl& child, XFAValidate validate)
{
    appendChildImpl(requireNode(child), validate);
}

void XFANodeImpl::insertChild(XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate)
{
    insertChildImpl(requireNode(child), requireNode(before), validate);
}

void XFANodeImpl::appendChildImpl(XFANodeImpl& child, XFAValidate validate)
{
    checkPlace(child);
    if (validate == XFAValidate::yes)
        checkChildAllowed(child.getTag(), XFAError::cannotContain);
    // Nobody is told anything while a model loads, and muting would cost each node its links.
    const bool isLoading = getModel() && getModel()->isLoading();
    // A child that is default or has no XML is attached without telling peers.
    const PeerNotificationMute mute(*this, !isLoading && (child.isDefault() || !child.xml_));
    placeChild(child, nullptr);
}

void XFANodeImpl::insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate)
{
    checkPlace(child);
    // The child is taken out of its old place before it is put in, so it can't serve as its own
    // landmark.
    if (&child == &before)
        ThrowXFAError(XFAError::cannotBePlaced, {child.getName().view()});
    if (before.getParent() != this)
        ThrowEngineError(EngineError::notAChild);
    if (validate == XFAValidate::yes)
        checkChildAllowed(child.getTag(), XFAError::cannotInsert);
    placeChild(child, &before);
}

// The XML comes first, so that who hears of the new child finds both trees in step.
void XFANodeImpl::placeChild(XFANodeImpl& child, XFANodeImpl* before)
{
    // Removing the child may release its old parent's reference, and listeners may release the
    // others.
    const XFANode held[] = {this, &child, before};
    if (!child.isDefault(XFAInherit::yes))
        makeNonDefault();
    if (child.getParent()) {
        // The child is only moving, so its dispatchers stay with it.
        child.remove(XFADispatchers::keep);
        // Listeners who heard of the removal may have moved things.
        if (child.getParent() || (before && before->getParent() != this))
            ThrowEngineError(EngineError::notAChild);
        // The first check was made before listeners ran, and they may have rearranged the
        // ancestors since.
        checkPlace(child);
    }

    xqDocumentImpl* document = xml_ ? xml_->getOwnerDocument() : nullptr;
    // XML belongs to one document, so a child from another gets copies made for this one before it
    // is placed.
    if (document && child.xml_ && child.xml_->getOwnerDocument() != document)
        child.moveToDocument(*document);
    // A child that is itself a model keeps its own; other children take over this node's model,
    // down through their descendants.
    if (child.getModel() != getModel() && !child.isKindOf(XFAModelImpl::classId))
        child.setModelDeep(getModel());
    // When the XML is an attribute, the requested position is dropped and the node goes to the
    // end.
    if (child.xml_ && child.xml_->getOwnerDocument() == document
        && !placeChildXML(*child.xml_, before))
        before = nullptr;
    attachChild(child, before);
    if (child.xml_ && !child.isDefault())
        child.keepEarlierOccurrences();
}

// False for an attribute, which has no place among the others.
bool XFANodeImpl::placeChildXML(xqNodeImpl& xml, XFANodeImpl* before)
{
    if (xqAttrImpl* attribute = asAttribute(&xml)) {
        if (xqElementImpl* element = getXMLElement())
            element->setAttributeNode(attribute);
        return false;
    }
    // The children's XML may stand in an element that has no node.
    const XFANodeImpl* neighbour = before ? before : getLastChild();
    xqNodeImpl* beside = neighbour ? neighbour->xml_.get() : nullptr;
    // The neighbour's XML parent wins over this node's own element, so that siblings stay together
    // in a wrapper element.
    xqNodeImpl* parent = beside && beside->getParentNode() ? beside->getParentNode() : xml_.get();
    if (!parent || !parent->isElement())
        return true;
    if (!before)
        parent->appendChild(&xml);
    else if (xqNodeImpl* next
             = beside && beside->getParentNode() ? beside : parent->getFirstChild();
             next != &xml)
        parent->insertBefore(&xml, next);
    return true;
}

void XFANodeImpl::moveToDocument(xqDocumentImpl& document)
{
    // Both containers must outlive the whole walk. The map's keys are bare addresses, and
    // originals keeps the old XML alive so that those addresses stay unique.
    XMLCopies copies;
    std::vector<xqNode> originals;
    takeCopies(*this, document, copies, originals);
}

void XFANodeImpl::setModelDeep(XFAModelImpl* model)
{
    setModel(model);
    for (XFANodeImpl* child : children())
        child->setModelDeep(model);
}

// Unlinks the node and tells the parent. Without a parent, detach throws, so the last line doesn't
// meet a null parent.
void XFANodeImpl::remove(XFADispatchers dispatchers)
{
    const XFANode held(this);
    const XFANode parent(getParent());
    const DocumentChangeGuard guard(*this, isDefault());
    detach(dispatchers);
    parent->noteChildRemoved(*this);
}

// Does the unlinking alone and leaves the parent's default state as it is; remove adds that part.
void XFANodeImpl::detach(XFADispatchers dispatchers)
{
    if (!getParent())
        ThrowEngineError(EngineError::notAChild);
    const XFANode held(this);
    if (dispatchers == XFADispatchers::release)
        releaseDispatchers();
    // An attribute hangs on an owner element and has no parent node, so it needs its own way out.
    if (xqAttrImpl* attribute = asAttribute(xml_.get()); attribute && attribute->getOwnerElement())
        attribute->getOwnerElement()->removeAttributeNode(attribute);
    else if (xml_ && xml_->getParentNode())
        xml_->getParentNode()->removeChild(xml_.get());
    detachFromParent();
}

void XFANodeImpl::noteChildRemoved(XFANodeImpl& child)
{
    // Losing a child that was purely default changes nothing worth saving, so the parent may stay
    // default.
    if (!child.isDefault(XFAInherit::yes))
        makeNonDefault();
}

void XFANodeImpl::replaceWith(XFANodeImpl& other)
{
    if (!getParent())
        return;
    const XFANode held[] = {this, &other};
    // The new node goes in while the old one still marks the position. Validation is off because a
    // place for a single child would count as taken until the old node has left.
    getParent()->insertChildImpl(other, *this, XFAValidate::no);
    other.makeNonDefault();
    // Listeners to the insertion may have removed this node already, and removing it twice would
    // throw.
    if (getParent())
        remove();
}
