/*
 * Runs the root node under which the models of a form stand, together with its event manager,
 * pseudo models, script handlers and model factories. Packets come in through newDocument,
 * loadPacket, mergePacket or ensureModel, and the first three meet in loadPackets, which passes
 * each packet element to loadNode. Saving, error lists, version checks and script collection are
 * handed on to the child models. Names such as "template" are resolved through shortcuts, first
 * among the pseudo models and then among the models.
 */
#include "forms/xfa/dom/model/app_model.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/script/script_texts.h"
#include "forms/xfa/dom/storage/forward_load.h"
#include "forms/xfa/dom/storage/packet.h"

namespace {

const XFASchema& appSchema()
{
    // Made on first use and shared by all app models.
    static const XFASchema schema(InternAtom(XFANamespace::xdp));
    return schema;
}

// `xfa.host` is "$host", and `xfa.template` is "$template".
std::optional<XFAScriptValue> resolveModelShortcut(XFAObjectImpl& object, xqAtom name)
{
    auto& appModel = static_cast<XFAAppModelImpl&>(object);
    // "xfa" would lead to "$xfa", the shortcut of this very object, so it is turned away along
    // with the empty name.
    const xqAtom shortcut = name.isEmpty() || name == "xfa"_xa
        ? xqAtom()
        : FindAtom(std::string("$").append(name.view()));
    if (!shortcut)
        return std::nullopt;
    // A pseudo model wins over a model with the same shortcut.
    if (XFAPseudoModelImpl* pseudoModel = appModel.getPseudoModel(shortcut))
        return pseudoModel;
    if (XFAModelImpl* model = appModel.findModelBySOMShortcut(shortcut))
        return model->getAliasNode();
    return std::nullopt;
}

void listShortcuts(XFAModelImpl& model, std::vector<xqString>& names)
{
    // Goes down through nested models. A shortcut that is empty or a single character has no name
    // to list; "$template" is listed as "template".
    if (const std::string_view shortcut = model.getSOMShortcut().view(); shortcut.size() > 1)
        names.emplace_back(shortcut.substr(1));
    for (XFAModelImpl* child : model.getChildModels())
        listShortcuts(*child, names);
}

// The tag is a template argument because the script class table takes a separate function for each
// property.
template <XFATag tag> xqString getStamp(XFAAppModelImpl& appModel)
{
    return appModel.getText(tag);
}

template <XFATag tag> void setStamp(XFAAppModelImpl& appModel, const xqString& text)
{
    appModel.setText(text, tag);
}

// The only attributes that setAttribute lets through.
bool isStamp(XFATag tag)
{
    return tag == XFATag::timeStamp || tag == XFATag::uuid;
}

}

XFAAppModelImpl::XFAAppModelImpl()
    : XFAModelImpl({.tag = XFATag::xfa}, "xfa"_xa, "$xfa"_xa, &appSchema())
    , events_(std::make_unique<XFAEventManager>(*this))
{
    // The app model is its own app model, so code that asks a node for it works on the root too.
    setAppModel(this);
    addPseudoModel("$event"_xa, makeRef<XFAEventPseudoModelImpl>(*this));
}

XFAAppModelImpl::~XFAAppModelImpl()
{
    // Scripts, events and pseudo models go first, while the child models still know their app
    // model. A child that someone else holds can outlive this object, so its pointer back is
    // cleared.
    ForgetScriptTexts(*this);
    events_->reset();
    pseudoModels_.clear();
    for (XFAModelImpl* model : getChildModels())
        model->setAppModel(nullptr);
    setAppModel(nullptr);
}

void XFAAppModelImpl::addFactory(const XFAModelFactory& factory)
{
    // One factory for each packet name: a later one replaces the earlier and goes to the end of
    // the list.
    std::erase_if(factories_, [&](const XFAModelFactory& old) {
        return old->getPacketName() == factory->getPacketName();
    });
    factories_.push_back(factory);
}

void XFAAppModelImpl::addScriptHandler(const XFAScriptHandler& handler)
{
    // The list keeps its own clone. It is made before the erase, so that the handler given may
    // even be the one about to be replaced.
    std::unique_ptr<XFAScriptHandler> copy = handler.clone();
    std::erase_if(
        handlers_, [&](const auto& old) { return old->getLanguage() == copy->getLanguage(); });
    handlers_.push_back(std::move(copy));
}

XFAScriptHandler* XFAAppModelImpl::getScriptHandler(const xqString& language)
{
    for (const auto& handler : handlers_)
        if (handler->getLanguage().view() == language.view())
            return handler.get();
    return nullptr;
}

void XFAAppModelImpl::announceRemoval(XFANodeImpl& node)
{
    for (const auto& handler : handlers_)
        handler->nodeRemoved(node);
}

void XFAAppModelImpl::addPseudoModel(xqAtom shortcut, const XFAPseudoModel& pseudoModel)
{
    // Nothing is replaced here. With a shortcut added twice, getPseudoModel finds the first, and
    // removePseudoModel removes both.
    pseudoModels_.push_back({shortcut, pseudoModel});
}

void XFAAppModelImpl::removePseudoModel(xqAtom shortcut)
{
    std::erase_if(
        pseudoModels_, [&](const NamedPseudoModel& named) { return named.shortcut == shortcut; });
}

XFAPseudoModelImpl* XFAAppModelImpl::getPseudoModel(xqAtom shortcut)
{
    const auto found = std::ranges::find(pseudoModels_, shortcut, &NamedPseudoModel::shortcut);
    return found != pseudoModels_.end() ? found->object.get() : nullptr;
}

void XFAAppModelImpl::releasePseudoModelDispatchers()
{
    for (const NamedPseudoModel& named : pseudoModels_)
        if (XFADispatcherMap* dispatchers = named.object->getDispatcherMap(false))
            dispatchers->clear();
}

XFAForwardLoad* XFAAppModelImpl::getForwardLoad(const xqDocumentImpl* document) const
{
    // Loads are told apart by the identity of their document; null means that none is under way
    // for it.
    for (const auto& load : forwardLoads_)
        if (load->loader.getDocument() == document)
            return load.get();
    return nullptr;
}

void XFAAppModelImpl::addForwardLoad(std::unique_ptr<XFAForwardLoad> load)
{
    forwardLoads_.push_back(std::move(load));
}

void XFAAppModelImpl::newDocument()
{
    // Each removal shortens the list, so the first child is taken anew until none is left.
    while (hasChildren())
        getFirstChild()->remove();
    events_->reset();
    const xqElement root = NewXFARootElement(*this);
    setXMLNode(root.get());
    // The new packets are made as XML first and then loaded in the same way as packets that were
    // read.
    newPacketElements(*root);
    loadPackets(*root, {});
}

XFAModelImpl* XFAAppModelImpl::ensureModel(XFAModelFactoryImpl& factory)
{
    // Loads the packet only when its model is missing, so repeated calls give the same model. The
    // root element has to exist before the factory can put a packet element into it.
    if (XFAModelImpl* model = factory.findModel(*this))
        return model;
    if (!getXMLNode())
        setXMLNode(NewXFARootElement(*this).get());
    factory.loadModel(*this, *factory.newPacketElement(*getXMLElement()), {});
    return factory.findModel(*this);
}

void XFAAppModelImpl::loadPackets(xqElementImpl& root, const XFACreatorInfo& creator)
{
    const Loading loading(*this);
    // A root that is not the XFA element is itself the only packet.
    if (!IsXFARootElement(root))
        return loadNode(*this, root, creator);
    // The next sibling is taken before the packet is loaded, so the walk goes on even if loading
    // moves the packet. Text and comments between packets are passed over.
    for (xqNode next = root.getFirstChild(); next;)
        if (const xqNode packet = std::exchange(next, next->getNextSibling()); packet->isElement())
            loadNode(*this, *packet, creator);
}

void XFAAppModelImpl::loadPacket(xqElementImpl& root, const XFACreatorInfo& creator)
{
    setXMLDocument(root.getOwnerDocument());
    // A packet that comes alone has no XFA root, so an "xfa" element is made to be the node's XML.
    // The packet itself is still loaded from `root`.
    setXMLNode(
        IsXFARootElement(root) ? &root : getXMLDocument()->createElementNS(""_xa, "xfa"_xa).get());
    loadPackets(root, creator);
}

void XFAAppModelImpl::mergePacket(xqElementImpl& root, const XFACreatorInfo& creator)
{
    // Keeps the element alive once it is taken out of the document below.
    const xqElement held(&root);
    // Only a root that hangs directly in this model's document is taken out, and never the element
    // that the app model itself stands for.
    if (xqDocumentImpl* document = getXMLDocument();
        document && root.getParentNode() == document && &root != getXMLNode())
        document->removeChild(&root);
    if (IsXFARootElement(root)) {
        const Loading loading(*this);
        // A stamp that the merged root lacks leaves the present one as it is.
        for (const XFATag tag : {XFATag::uuid, XFATag::timeStamp})
            if (const xqAttrImpl* stamp = root.getAttributeNodeNS(""_xa, GetXFATagAtom(tag)))
                setText(stamp->getNodeValue(), tag);
    }
    loadPackets(root, creator);
}

XFANode XFAAppModelImpl::createNode(
    XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI, bool)
{
    // Packets are the only nodes made here; models come from their factories.
    if (tag != XFATag::packet)
        ThrowXFAError(XFAError::unknownElement, {getTagName(tag).view()});
    // One that stands nowhere is not to be saved either.
    const xqElement element
        = createElementXMLNode(name, parent ? getXMLElement() : nullptr, namespaceURI, true);
    return makeRef<XFAPacketImpl>(XFANodeInit{parent, this, element.get()});
}

void XFAAppModelImpl::placeModel(XFAModelImpl& model, XFATreeImpl* before)
{
    // The model may lose its old parent on the way, so a reference holds it until it has its new
    // place.
    const XFAModel held(&model);
    checkPlace(model);
    // `before` must be a child of this node, and a model can't be put before itself.
    if (before && (before->getParent() != this || before == &model))
        ThrowEngineError(EngineError::notAChild);
    // Its XML stays in the document that it is saved with.
    if (before)
        XFATreeImpl::insertChild(model, *before);
    else
        XFATreeImpl::appendChild(model);
    // Set only after the model has its place, so a failed check above leaves its app model
    // unchanged.
    model.setAppModel(this);
}

void XFAAppModelImpl::appendChild(XFATreeImpl& child, XFAValidate validate)
{
    // Models take the path that leaves their XML where it is; other nodes are placed in the usual
    // way.
    if (auto* model = castObject<XFAModelImpl>(&child))
        placeModel(*model, nullptr);
    else
        XFAModelImpl::appendChild(child, validate);
}

void XFAAppModelImpl::insertChild(XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate)
{
    if (auto* model = castObject<XFAModelImpl>(&child))
        placeModel(*model, &before);
    else
        XFAModelImpl::insertChild(child, before, validate);
}

bool XFAAppModelImpl::checkChildAllowed(XFATag tag, std::uint16_t messageId)
{
    // These two are allowed here whatever the base class says.
    return tag == XFATag::EncryptedData || tag == XFATag::packet
        || XFAModelImpl::checkChildAllowed(tag, messageId);
}

XFAPropertyType XFAAppModelImpl::getPropertyType(XFATag tag)
{
    // A child that is present counts as a child even if the base class would say otherwise.
    return getChildByTag(tag, 0) ? XFAPropertyType::child : XFAModelImpl::getPropertyType(tag);
}

XFAAttribute XFAAppModelImpl::readAttribute(XFATag tag, XFARead read, XFACheck)
{
    const xqAttrImpl* attribute = getXMLAttributeNode(getTagName(tag));
    // Peeking tells a missing attribute from an empty one; other reads get an empty string for
    // both.
    if (!attribute && read == XFARead::peek)
        return nullptr;
    return XFAStringImpl::fromText(attribute ? attribute->getNodeValue() : xqString::getEmpty());
}

void XFAAppModelImpl::setAttribute(const XFAAttribute& value, XFATag tag)
{
    if (!isStamp(tag))
        ThrowXFAError(
            XFAError::propertyNotSettable, {getClassName().view(), getTagName(tag).view()});
    // Null removes the attribute instead of leaving it empty.
    if (value)
        setXMLAttribute(getTagName(tag), InternAtom(value->toString()));
    else
        removeXMLAttribute(getTagName(tag));
}

xqAtom XFAAppModelImpl::getNS()
{
    // Calls the plain node's version by name, passing over XFAModelImpl.
    return XFANodeImpl::getNS();
}

xqAtom XFAAppModelImpl::getBaseNS()
{
    return appSchema().getNamespace();
}

xqAtom XFAAppModelImpl::getCurrentNS()
{
    return getBaseNS();
}

void XFAAppModelImpl::prepareSave(bool forScript)
{
    for (XFAModelImpl* model : getChildModels())
        model->prepareSave(forScript);
}

void XFAAppModelImpl::postSave()
{
    for (XFAModelImpl* model : getChildModels())
        model->postSave();
}

std::vector<xqExFull> XFAAppModelImpl::getErrorList()
{
    // Own errors come first, then those of the models in child order.
    std::vector<xqExFull> errors = XFAModelImpl::getErrorList();
    for (XFAModelImpl* model : getChildModels())
        std::ranges::copy(model->getErrorList(), std::back_inserter(errors));
    return errors;
}

void XFAAppModelImpl::clearErrorList()
{
    XFAModelImpl::clearErrorList();
    for (XFAModelImpl* model : getChildModels())
        model->clearErrorList();
}

bool XFAAppModelImpl::fireReady(bool again)
{
    bool hasRun = false;
    // Ready scripts can add or remove children, so a snapshot is walked, whose references also
    // keep the nodes alive.
    for (const XFANode& child : children().snapshot())
        if (auto* model = castObject<XFAModelImpl>(child.get()))
            hasRun |= model->fireReady(again);
    return hasRun;
}

bool XFAAppModelImpl::checkVersionCompliance(ReferenceMapper& target)
{
    bool complies = true;
    for (XFAModelImpl* model : getChildModels())
        complies &= model->checkVersionCompliance(target);
    return complies;
}

void XFAAppModelImpl::collectScripts(XFAListImpl& scripts, const xqString& filter)
{
    for (XFAModelImpl* model : getChildModels())
        model->collectScripts(scripts, filter);
}

XFAModelImpl* XFAAppModelImpl::findModel(XFATag tag)
{
    // Looks at the first child with that tag only, and gives null if it is missing or is no model.
    return castObject<XFAModelImpl>(getChildByTag(tag, 0));
}

bool XFAAppModelImpl::isCompatibilityFlagSet(XFACompatibilityFlag flag)
{
    // For v30Scripting a form whose merge does not consume data overrides the template and answers
    // false. In other cases the template decides, and without one the flag is not set.
    if (XFAModelImpl* form
        = flag == XFACompatibilityFlag::v30Scripting ? findModel(XFATag::form) : nullptr;
        form && !form->mergeConsumesData())
        return false;
    XFAModelImpl* design = findModel(XFATag::template_);
    return design && design->isCompatibilityFlagSet(flag);
}

xqRef<const xqLocaleSet> XFAAppModelImpl::getFormLocales()
{
    XFAModelImpl* locales = findModel(XFATag::localeSet);
    return locales ? locales->getOwnLocales() : nullptr;
}

std::optional<XFADynamicProperty> XFAAppModelImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool specifiedOnly)
{
    // The result is only tested here. The getter resolves the name again when it is read, so it
    // follows models that come or go in between.
    if (by == XFABy::name && resolveModelShortcut(*this, name))
        return XFADynamicProperty{.get = resolveModelShortcut};
    return XFAModelImpl::getDynamicProperty(name, by, specifiedOnly);
}

void XFAAppModelImpl::listDynamicProperties(std::vector<xqString>& names, DynamicNames which)
{
    if (which != DynamicNames::children)
        return;
    for (const NamedPseudoModel& named : pseudoModels_)
        if (named.shortcut.view().size() > 1)
            names.emplace_back(named.shortcut.view().substr(1));
    listShortcuts(*this, names);
    XFAModelImpl::listDynamicProperties(names, which);
}

const XFAScriptClass& XFAAppModelImpl::scriptClass()
{
    using namespace XFAScript;
    static const XFAScriptClass xfaClass{"xfa", &XFAModelImpl::scriptClass(),
        {
            property<&XFAModelImpl::getContextNode>("this", {10, 9}),
            property<getStamp<XFATag::uuid>, setStamp<XFATag::uuid>>("uuid", {21, 9}),
            property<getStamp<XFATag::timeStamp>, setStamp<XFATag::timeStamp>>(
                "timeStamp", {21, 9}),
        }};
    return xfaClass;
}
