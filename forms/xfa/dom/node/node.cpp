#include "forms/xfa/dom/node/node.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/node/node_extras.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

xqAtom tagNameIn(const XFAModelImpl* model, XFATag tag)
{
    return model && model->getSchema() ? model->getSchema()->getTagAtom(tag) : GetXFATagAtom(tag);
}

// Loading pairs an element's children with its prototype's namesakes in their order, and appends
// the rest. A form's nodes are not loaded that way.
void keepEarlierInheritedSiblings(XFANodeImpl& node)
{
    auto* parent = castObject<XFAProtoableNodeImpl>(node.getParent());
    if (!parent || !parent->hasProto() || parent->getProto()->getModel() != parent->getModel())
        return;
    std::vector<XFANodeImpl*> inherited;
    for (XFANodeImpl* sibling = node.getPreviousSibling(); sibling;
         sibling = sibling->getPreviousSibling()) {
        if (parent->getPropertyType(sibling->getTag()) != XFAPropertyType::child)
            continue;
        if (!sibling->isDefault())
            break;
        inherited.push_back(sibling);
    }
    // From the first on, so that none has any left before it.
    for (auto sibling = inherited.rbegin(); sibling != inherited.rend(); ++sibling)
        (*sibling)->makeNonDefault();
}

}

XFANodeImpl::XFANodeImpl(const XFANodeInit& init)
    : XFATreeImpl(init.parent, tagNameIn(init.model, init.tag), init.tag)
    , xml_(init.xml)
    , model_(init.model ? init.model->getLink() : nullptr)
{
    if (xml_)
        xml_->setAttachedObject(this, false);
}

XFANodeImpl::~XFANodeImpl()
{
    extras_.reset();
    releaseXMLNode();
}

XFANodeExtras& XFANodeImpl::ensureExtras()
{
    if (!extras_)
        extras_ = std::make_unique<XFANodeExtras>();
    return *extras_;
}

XFAModelImpl& XFANodeImpl::requireModel() const
{
    if (!getModel())
        ThrowEngineError(EngineError::internal);
    return *getModel();
}

void XFANodeImpl::setModel(XFAModelImpl* model)
{
    model_ = model ? model->getLink() : nullptr;
    nodeSchema_ = nullptr;
}

XFAAppModelImpl* XFANodeImpl::getAppModel() const
{
    return getModel() ? getModel()->getAppModel() : nullptr;
}

bool XFANodeImpl::hasCompatibilityFlag(XFACompatibilityFlag flag) const
{
    XFAAppModelImpl* appModel = getAppModel();
    return appModel && appModel->isCompatibilityFlagSet(flag);
}

const XFANodeSchema& XFANodeImpl::getNodeSchema() const
{
    if (!nodeSchema_) {
        if (!getModel() || !getModel()->getSchema())
            return XFANodeSchema::getEmpty();
        nodeSchema_ = &getModel()->getSchema()->getNodeSchema(getTag());
    }
    return *nodeSchema_;
}

const XFASchema* XFANodeImpl::findElementSchema() const
{
    const XFASchema* schema = requireModel().getSchema();
    return schema ? schema->findCoveringSchema(getTag()) : nullptr;
}

const XFAChildReln* XFANodeImpl::getChildRelation(XFATag tag) const
{
    const XFAChildRelnInfo* child = getNodeSchema().findChild(tag);
    return child ? &child->relation : nullptr;
}

xqAtom XFANodeImpl::getTagName(XFATag tag) const
{
    return tagNameIn(getModel(), tag);
}

void XFANodeImpl::setIsContainer(bool isContainer)
{
    isContainer_ = isContainer;
    nameChanged();
}

xqString XFANodeImpl::resolveLocaleName()
{
    for (XFANodeImpl* node = this; node; node = node->getParent()) {
        if (!node->isPropertySpecified(XFATag::locale))
            continue;
        const XFAAttribute locale = node->peekAttribute(XFATag::locale);
        if (!locale || locale->isEmpty())
            continue;
        if (locale->toString().view() == "ambient")
            break;
        return locale->toString();
    }
    return requireModel().getAmbientLocale();
}

xqLocaleFallbackList XFANodeImpl::resolveLocale()
{
    return {resolveLocaleName(), requireModel().getFormLocales()};
}

bool XFANodeImpl::isDefault(XFAInherit)
{
    return xml_ && xml_->isExcluded();
}

void XFANodeImpl::makeDefault()
{
    if (xml_)
        xml_->setExcluded(true, false);
}

// A file tells occurrences apart by their order alone: a second edge can't be saved without a
// first.
void XFANodeImpl::keepEarlierOccurrences()
{
    const XFAChildReln* relation = getParent() ? getParent()->getChildRelation(getTag()) : nullptr;
    if (!relation || relation->max == 1)
        return;
    if (relation->max == XFAChildReln::unbounded)
        return keepEarlierInheritedSiblings(*this);
    for (XFANodeImpl* sibling = getPreviousSibling(); sibling;
         sibling = sibling->getPreviousSibling())
        if (sibling->getTag() == getTag() && sibling->isDefault())
            sibling->makeNonDefault();
}

void XFANodeImpl::makeNonDefault(XFADepth depth)
{
    if (!xml_)
        return;
    if (xml_->isExcluded()) {
        XFAModelImpl& model = requireModel();
        if (!model.getAppModel())
            return;
        if (const auto* record
            = getParent() ? getParent()->getNodeSchema().findChild(getTag()) : nullptr)
            CheckChildRelationVersion(model, *getParent(), *record);
        std::vector<XFANodeImpl*> defaults; // the XML clears the marks of the ancestors too
        for (XFANodeImpl* node = this; node && node->XFANodeImpl::isDefault();
             node = node->getParent())
            defaults.push_back(node);
        xml_->setExcluded(false, depth == XFADepth::deep);
        for (XFANodeImpl* node : defaults)
            node->keepEarlierOccurrences();
    }
    if (!getModel() || !getModel()->isLoading())
        xml_->markDirty();
    if (xml_->isKeepMark()) {
        xml_->setKeepMark(false, false);
        xml_->setMarked(false, false);
    }
}

void XFANodeImpl::lock(bool records)
{
    if (isReadOnly())
        return;
    // No grammar of a packet needs to know the attribute.
    if (records && getXMLElement())
        setXMLAttribute("lock"_xa, "1"_xa);
    XFATreeImpl::lock(records);
}

void XFANodeImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (getModel() && getModel()->isLoading())
        return;
    const XFANode held(this);
    XFATreeImpl::notifyPeers(event, argument, object);
    notifyParent(event, argument, object);
}

void XFANodeImpl::notifyParent(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    using namespace XFANotification;
    XFANodeImpl* parent = getParent();
    if (!parent || !isProperty() || isMuted())
        return;
    if (event == attributeChanged)
        parent->notifyPeers(childAttributeChanged, argument, this);
    else if (event == valueChanged)
        parent->notifyPeers(childValueChanged, argument, this);
    else if (event == childAdded || event == childRemoved)
        parent->notifyPeers(event - childAdded + descendantAdded, argument, object);
    else if (event >= protoAttributeChanged && event <= protoChildRemoved)
        parent->notifyPeers(
            event - protoAttributeChanged + protoChildAttributeChanged, argument, object);
    else if ((event >= childAttributeChanged && event <= descendantRemoved)
        || (event >= protoChildAttributeChanged && event <= protoDescendantRemoved))
        parent->notifyPeers(event, argument, object);
}

void XFANodeImpl::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (event != XFANotification::parentChanged)
        makeNonDefault();
    XFATreeImpl::peerNotify(source, event, argument, object);
}

XFAVersionVerdict XFANodeImpl::judgeVersion(const XFASince& since, XFAReport report)
{
    return getModel() ? getModel()->judgeVersion(since, report) : XFAVersionVerdict::refused;
}

void XFANodeImpl::logError(const xqExFull& error)
{
    if (getModel())
        getModel()->addError(error);
}

void XFANodeImpl::markSubtreeDependencies(XFADependencyTracker* tracker)
{
    if (!tracker || getTag() == XFATag::variables)
        return;
    tracker->hasRead(*this);
    for (XFANodeImpl* child : children())
        child->markSubtreeDependencies(tracker);
}

XFADispatcherMap* XFANodeImpl::getDispatcherMap(bool create)
{
    if (create && !ensureExtras().dispatchers)
        extras_->dispatchers = std::make_unique<XFADispatcherMap>();
    return extras_ ? extras_->dispatchers.get() : nullptr;
}

void XFANodeImpl::releaseDispatchers()
{
    if (XFADispatcherMap* dispatchers = getDispatcherMap(false))
        dispatchers->clear();
}

DocumentChangeGuard::DocumentChangeGuard(const XFANodeImpl& node, bool pauses)
{
    xqDocumentImpl* document
        = pauses && node.getXMLNode() ? node.getXMLNode()->getOwnerDocument() : nullptr;
    if (!document || !document->isTrackingChanges())
        return;
    document->setTrackingChanges(false);
    document_ = document;
}

DocumentChangeGuard::~DocumentChangeGuard()
{
    if (document_)
        static_cast<xqDocumentImpl&>(*document_).setTrackingChanges(true);
}
