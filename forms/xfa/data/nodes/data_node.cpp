/*
 * Carries what groups and values of data share: a tree of nodes kept in step with XML that may be
 * nested differently. A child that comes is checked, its XML place is readied and metadata of the
 * same name is cleared away before the base class links it; the model hears of it last. A child
 * that leaves is announced while it is still linked. Along the way a cache of children by
 * description is updated, or dropped when its count no longer fits. Conversion between the two
 * kinds hands XML and children to a new node without moving the XML.
 */
#include "forms/xfa/data/nodes/data_node.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <deque>
#include <unordered_map>

namespace {

constexpr std::size_t longestWalk = 32;

struct BoundRow {
    std::deque<XFADataNodeImpl*> nodes;
    std::size_t used = 0; // none before it is a placeholder

    XFADataNodeImpl::Bound find(std::optional<std::size_t> index)
    {
        // The position only moves forward and is kept between calls, so filling a row of
        // placeholders one after another doesn't start from the front each time.
        while (!index && used < nodes.size() && !nodes[used]->isPlaceholder())
            ++used;
        if (nodes.empty())
            return {};
        // Of four nodes with the first two filled, no index gives the third. Index 7 gives the
        // fourth, and the count of 4 tells the caller that there is no such place.
        return {nodes.size(), nodes[std::min(index.value_or(used), nodes.size() - 1)]};
    }

    bool takeOffEnd(const XFADataNodeImpl& node)
    {
        if (nodes.empty() || (nodes.front() != &node && nodes.back() != &node))
            return false;
        // Taking the first node shifts the others down by one, and the position with them: 2
        // becomes 1, while 0 stays. Taking the last can only leave the position past the end, as
        // when 4 of 4 becomes 3.
        if (nodes.front() == &node) {
            nodes.pop_front();
            used -= used > 0;
        } else {
            nodes.pop_back();
            used = std::min(used, nodes.size());
        }
        return true;
    }
};

// Without its XML a node moves in the tree of nodes alone.
void moveNodeAlone(XFANodeImpl& node, XFANodeImpl& parent)
{
    // With its XML taken off, the node is appended like one that has none, so the document isn't
    // touched. The reference keeps it alive while it changes parents.
    const XFANode held(&node);
    const xqNode xml = node.getXMLNode();
    node.setXMLNode(nullptr);
    parent.appendChild(node, XFAValidate::no);
    node.setXMLNode(xml.get());
}

// An element has one attribute of a name: metadata displaces the other, with its node.
void removeNamesakes(const xqElement& element, XFANodeImpl& node)
{
    const xqAttr own = castObject<xqAttrImpl>(node.getXMLNode());
    if (!element || !own)
        return;
    // The list is a copy because removals change the original, and the owner is checked again
    // since an earlier removal may have taken this attribute along.
    for (const xqAttr& other : std::vector(element->getAttributes())) {
        if (other == own || other->getOwnerElement() != element.get()
            || other->getLocalName() != own->getLocalName()
            || other->getNamespaceURI() != own->getNamespaceURI())
            continue;
        // An attribute with a node in the tree goes by way of that node. One without is removed
        // only if the new attribute is already on the element, as after a renaming.
        if (XFANodeImpl* namesake = XFANodeImpl::ofXMLNode(other.get());
            namesake && namesake->getParent())
            namesake->remove();
        else if (own->getOwnerElement() == element.get())
            element->removeAttributeNode(other.get());
    }
}

}

// Void when a child has come that it doesn't know of, and dropped when one leaves from the middle
// of its row. The merge moves every child to the end, but takes each from an end of its row.
struct XFADataNodeImpl::BoundRows {
    std::unordered_map<const XFADataNodeImpl*, BoundRow> byDescription;
    std::size_t childCount = 0;

    void add(XFANodeImpl& child)
    {
        if (XFADataNodeImpl* node = of(&child); node && node->description_)
            byDescription[node->description_.get()].nodes.push_back(node);
        // Children of other kinds or without a description count too, so that comparing with the
        // parent's child count shows whether one was missed.
        ++childCount;
    }

    bool take(const XFADataNodeImpl& child)
    {
        --childCount;
        return !child.description_ || byDescription[child.description_.get()].takeOffEnd(child);
    }
};

XFADataNodeImpl::XFADataNodeImpl(const XFANodeInit& init, XFATag tag)
    : XFANodeImpl({init.parent, init.model, init.xml, tag})
{
    setIsContainer(true);
}

XFADataNodeImpl::~XFADataNodeImpl() = default;

XFADataNodeImpl* XFADataNodeImpl::of(XFATreeImpl* tree)
{
    return tree && (tree->getTag() == XFATag::dataGroup || tree->getTag() == XFATag::dataValue)
        ? static_cast<XFADataNodeImpl*>(tree)
        : nullptr;
}

XFADataModelImpl* XFADataNodeImpl::getDataModel() const
{
    return castObject<XFADataModelImpl>(getModel());
}

void XFADataNodeImpl::setDescription(XFADataNodeImpl& description)
{
    // The parent's cache is sorted by description, so this node would now stand in the wrong row.
    description_ = &description;
    if (XFADataNodeImpl* parent = of(getParent()))
        parent->boundRows_.reset();
}

void XFADataNodeImpl::setPlaceholder(bool isPlaceholder)
{
    // Only becoming a placeholder breaks the rule that none stands before the position in its row.
    // The other way needs nothing, as the next search steps over the node.
    if (XFADataNodeImpl* parent = of(getParent()); parent && isPlaceholder && !isPlaceholder_)
        parent->boundRows_.reset();
    isPlaceholder_ = isPlaceholder;
}

std::optional<XFANullType> XFADataNodeImpl::getDescribedNullType() const
{
    // The walk goes up through the description's own ancestors, not through those of the data, and
    // the nearest statement wins.
    for (XFADataNodeImpl* node = getDescription(); node; node = of(node->getParent()))
        if (const xqAtom type = GetDescriptionAttribute(node->getXMLNode(), "nullType"_xa);
            !type.isEmpty())
            return XFANullType{
                XFAEnumImpl::fromName(enumTypeOf(valueOf(XFANullType::empty)), type)->getValue()};
    return std::nullopt;
}

XFADataNodeImpl::Bound XFADataNodeImpl::findBoundChildren(
    const XFADataNodeImpl& description, std::optional<std::size_t> index)
{
    if (getChildCount() <= longestWalk) {
        Bound bound;
        bool isFound = false;
        for (XFANodeImpl* child : children()) {
            XFADataNodeImpl* node = of(child);
            if (!node || node->description_ != &description)
                continue;
            // Until the wanted child is found the latest match is kept, which leaves the last one
            // if none fits. For index 1 of three, the second is kept and the third only counted.
            if (!isFound)
                bound.node = node;
            isFound |= index ? bound.count == *index : node->isPlaceholder_;
            ++bound.count;
        }
        return bound;
    }
    // A different count means that children came or went without the cache being told, so it is
    // built anew from all of them.
    if (!boundRows_ || boundRows_->childCount != getChildCount()) {
        boundRows_ = std::make_unique<BoundRows>();
        for (XFANodeImpl* child : children())
            boundRows_->add(*child);
    }
    return boundRows_->byDescription[&description].find(index);
}

void XFADataNodeImpl::noteNewestChild(XFANodeImpl& child)
{
    // The cache must know all children but this one; otherwise it is left as it is, and the next
    // search sees that the count doesn't fit.
    if (boundRows_ && boundRows_->childCount + 1 == getChildCount() && child.getParent() == this)
        boundRows_->add(child);
}

std::uint64_t XFADataNodeImpl::assignDocumentOrder(std::uint64_t number)
{
    // Numbers go to the node before its children: starting at 5, a group with two values gets 5,
    // the values 6 and 7, and the caller gets 8 back.
    documentOrder_ = number++;
    for (XFANodeImpl* child : children())
        if (XFADataNodeImpl* node = of(child))
            number = node->assignDocumentOrder(number);
    return number;
}

xqAtom XFADataNodeImpl::getName()
{
    if (nameOverride_)
        return nameOverride_;
    const xqNodeImpl* xml = getXMLNode();
    return xml && !xml->isText() ? xml->getLocalName() : ""_xa;
}

void XFADataNodeImpl::setTreeName(xqAtom name)
{
    nameOverride_ = name;
    nameChanged();
}

void XFADataNodeImpl::renameXML(xqAtom name)
{
    const XFANode held(this);
    const xqNode xml = getXMLNode();
    if (!xml || xml->isText())
        ThrowEngineError(EngineError::internal);
    // Keys may have been built from the old name, so they are dropped before it changes.
    if (XFADataModelImpl* model = getDataModel())
        model->forgetKeys();
    xml->setNodeName(name);
    nameChanged();
    // Metadata may now have the name of another attribute on the same element, which then has to
    // go.
    if (const auto* attribute = castObject<xqAttrImpl>(xml.get()))
        removeNamesakes(attribute->getOwnerElement(), *this);
}

void XFADataNodeImpl::declareKind(xqAtom kind)
{
    xqElementImpl* element = getXMLElement();
    xqAttrImpl* declared = FindDataAttribute(element, "dataNode"_xa);
    if (!element || (!declared && !kind))
        return;
    // A declaration in the namespace of data descriptions is left alone, and one that already says
    // the right thing causes no change to the document.
    if (declared
        && (declared->getNamespaceURI() == GetDataDescriptionNamespace()
            || declared->getValueAtom() == kind))
        return;
    const DocumentChangeGuard guard(*this);
    if (declared)
        element->removeAttributeNode(declared);
    if (kind)
        element->setAttributeNS(GetXFADataNamespace(), "xfa:dataNode"_xa, kind);
}

bool XFADataNodeImpl::canCreateChildByName(bool isLeaf, xqAtom name)
{
    return CanCreateDataChild(*this, isLeaf, name);
}

bool XFADataNodeImpl::checkChildAllowed(XFATag tag, std::uint16_t messageId)
{
    const xqNodeImpl* xml = getXMLNode();
    // Metadata takes no children. A group accepts values and groups, a value only values, besides
    // the two kinds of signature and encryption nodes. Without a message the answer is just given
    // back; with one, a refusal throws.
    if ((!xml || xml->isElement())
        && (tag == XFATag::dataValue || tag == XFATag::dSigData || tag == XFATag::EncryptedData
            || tag == getTag()))
        return true;
    if (messageId)
        ThrowXFAError(messageId, {getClassName().view(), getTagName(tag).view()});
    return false;
}

xqElementImpl* XFADataNodeImpl::prepareForChild()
{
    // New XML follows that of the last child. If this stands in an element that is no data, as
    // <a/> does in <group><wrap><a/></wrap></group>, the next one goes into <wrap> too.
    const xqNodeImpl* last = getLastChild() ? getLastChild()->getXMLNode() : nullptr;
    xqElementImpl* around = last ? asElement(last->getParentNode()) : nullptr;
    return around ? around : getXMLElement();
}

void XFADataNodeImpl::noteChildAdded(XFANodeImpl& child)
{
    if (!child.getNextSibling())
        noteNewestChild(child);
    // A group that holds something is not null any more. A value knows that itself.
    const xqNodeImpl* xml = child.getXMLNode();
    // While loading, the attribute stays as the file states it. Metadata doesn't lift it either,
    // since only an element counts as content.
    xqElementImpl* group = getTag() == XFATag::dataGroup ? getXMLElement() : nullptr;
    if (xqAttrImpl* nil = group && xml && xml->isElement() && !getModel()->isLoading()
            ? group->getNilAttribute()
            : nullptr)
        group->removeAttributeNode(nil);
    if (XFADataModelImpl* model = getDataModel())
        model->noteAdded(child);
}

void XFADataNodeImpl::appendChildImpl(XFANodeImpl& child, XFAValidate validate)
{
    const XFANode held[] = {this, &child};
    checkPlace(child);
    if (validate == XFAValidate::yes)
        checkChildAllowed(child.getTag(), XFAError::cannotContain);
    // This comes before the namesakes are removed and the child is linked, because a group may
    // rebuild the XML tree here.
    if (child.getXMLNode())
        prepareForChild();
    removeNamesakes(getXMLElement(), child);
    XFANodeImpl::appendChildImpl(child, XFAValidate::no);
    // Linking can set off other code, so the child is announced only if it is still here.
    if (child.getParent() == this)
        noteChildAdded(child);
}

void XFADataNodeImpl::insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate)
{
    const XFANode held[] = {this, &child, &before};
    checkPlace(child);
    if (validate == XFAValidate::yes)
        checkChildAllowed(child.getTag(), XFAError::cannotInsert);
    if (child.getXMLNode())
        prepareForChild();
    if (before.getParent() != this)
        ThrowEngineError(EngineError::notAChild);
    removeNamesakes(getXMLElement(), child);
    // Removing namesakes may have taken out the very node to insert before: metadata "x" put
    // before another "x" displaces it. Then the child goes to the end instead.
    if (before.getParent() == this)
        XFANodeImpl::insertChildImpl(child, before, XFAValidate::no);
    else
        XFANodeImpl::appendChildImpl(child, XFAValidate::no);
    if (child.getParent() == this)
        noteChildAdded(child);
}

void XFADataNodeImpl::detach(XFADispatchers dispatchers)
{
    const XFANode held(this);
    // Held here because the node may no longer lead to its model once it is detached, and the
    // alias is looked after only then.
    const xqRef model(getDataModel());
    // The model is told while the node still has its parent, and so its place among the records.
    if (model && getParent())
        model->noteLeaving(*this);
    // Who hears of the removal may ask for the others at once.
    if (XFADataNodeImpl* parent = of(getParent()); parent && parent->boundRows_
        && (parent->boundRows_->childCount != parent->getChildCount()
            || !parent->boundRows_->take(*this)))
        parent->boundRows_.reset();
    XFANodeImpl::detach(dispatchers);
    if (model && model->getAliasNode() == this)
        model->setAliasNode(model->getDataRoot());
}

void XFADataNodeImpl::noteChildRemoved(XFANodeImpl& child)
{
    // By now the cache has already let go of a data node in detach. Children of other kinds don't
    // pass through there, so their leaving drops it.
    if (!of(&child) || (boundRows_ && boundRows_->childCount != getChildCount()))
        boundRows_.reset();
    XFANodeImpl::noteChildRemoved(child);
}

void XFADataNodeImpl::writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options)
{
    const DataXMLGathering gathering(*this, DataXMLGathering::Lasts::whileThisLives);
    XFANodeImpl::writeXML(stream, options);
}

bool XFADataNodeImpl::compareWith(
    XFANodeImpl& other, XFANodeImpl*, CompareListener* listener, std::uint32_t flags)
{
    // The comparison sees only XML, so on both sides the XML of nodes further down has to be
    // gathered first, for as long as it runs.
    const DataXMLGathering own(*this, DataXMLGathering::Lasts::whileThisLives);
    const DataXMLGathering others(other, DataXMLGathering::Lasts::whileThisLives);
    return CompareDataXML(getXMLNode(), other.getXMLNode(), listener, flags);
}

XFADataNode ConvertDataNodeKind(XFADataNodeImpl& node)
{
    const XFANode held(&node);
    XFAModelImpl& model = node.requireModel();
    // The data says what it did before: nobody is told, and nothing counts as changed.
    const XFAModelImpl::Loading loading(model);
    const bool toValue = node.getTag() == XFATag::dataGroup;
    const XFADataNode converted = toValue
        ? XFADataNode(makeRef<XFADataValueImpl>(XFANodeInit{nullptr, &model}))
        : XFADataNode(makeRef<XFADataGroupImpl>(XFANodeInit{nullptr, &model}));
    converted->setTreeName(node.getNameOverride());
    // This has to come before the XML and children are taken away, while the node is still what
    // the model knows. Its counterpart follows once the new node is complete.
    if (XFADataModelImpl* data = node.getDataModel())
        data->noteLeaving(node);

    const xqNode xml = node.getXMLNode();
    node.setXMLNode(nullptr);
    // The first child is taken until none is left. A value can't hold groups, so each group below
    // is converted as well, which puts its replacement in the same place before it is moved.
    while (XFANode child = node.getFirstChild()) {
        if (toValue && child->getTag() == XFATag::dataGroup)
            child = ConvertDataNodeKind(*XFADataNodeImpl::of(child.get()));
        moveNodeAlone(*child, *converted);
    }
    if (XFANodeImpl* parent = node.getParent()) {
        // The new node goes in before the old one leaves, which keeps the place among the
        // siblings. Neither has XML at this point, so the element stays where it is in the
        // document and is handed over afterwards.
        parent->insertChild(*converted, node, XFAValidate::no);
        node.remove();
    }
    converted->setXMLNode(xml.get());
    if (XFADataModelImpl* data = converted->getDataModel())
        data->noteAdded(*converted);
    return converted;
}
