/*
 * Keeps the data of a form as a tree of nodes beside its XML, together with the window that tracks
 * the records. Nodes come in two ways: the loader calls newNode for XML that exists, while
 * createNode makes the XML too and follows the data description. Changes are reported through the
 * note methods, which keep the keys, the descriptions and the window in step with the tree.
 * GetXFADataModel is the way in: it finds the application's model or makes an empty one.
 */
#include "forms/xfa/data/model/data_model.h"

#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/data/model/data_loader.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

namespace {

class XFADataSchema final : public XFASchema {
public:
    XFADataSchema()
        : XFASchema(GetXFADataNamespace())
    {
        using namespace XFAGrammar;
        using enum XFATag;
        // Groups hold groups and values, and a value may hold values but no group. The model
        // itself takes no value directly, so loose data needs a group around it.
        static constexpr Row rows[] = {
            // clang-format off
            element<XFADataValueImpl>(dataValue),
                child(dataValue, zeroOrMore, {10, 63}),
                child(dSigData, zeroOrMore, {10, 63}),
                child(EncryptedData, zeroOrMore, {33, 63}),
            element<XFADataGroupImpl>(dataGroup),
                child(dataValue, zeroOrMore, {10, 63}),
                child(dataGroup, zeroOrMore, {10, 63}),
                child(dSigData, zeroOrMore, {10, 63}),
                child(EncryptedData, zeroOrMore, {33, 63}),
            element(dataModel),
                child(dSigData, zeroOrMore, {10, 63}),
                child(EncryptedData, zeroOrMore, {33, 63}),
                child(dataGroup, zeroOrMore, {10, 63}),
            element(dSigData),
                child(dSigData, zeroOrMore, {10, 63}),
            element(EncryptedData, XFAEncryptedDataImpl::create, XFAEncryptedDataImpl::classId),
                child(EncryptedData, zeroOrMore, {33, 63}),
            // clang-format on
        };
        addRows(rows);
    }
};

const XFASchema& dataSchema()
{
    // Built on first use and shared by the models, which are given its address.
    static const XFADataSchema schema;
    return schema;
}

// A new element stands where those beside it do, or else where the one around it does: whoever
// reads the data would miss it outside of their namespace.
xqElement createElementIn(xqNodeImpl* place, xqDocumentImpl& document, xqAtom name)
{
    // Below "p:order" without children, a new "item" becomes "p:item" in the same namespace. If
    // the first fitting child there has no namespace, the new element has none either. Below
    // "xfa:data" it also has none, because the data namespace is for the wrappers and not for the
    // content.
    const xqNodeImpl* model = place;
    if (place && !place->getPrefix().isEmpty())
        for (const xqNodeImpl* child = place->getFirstChild(); child;
             child = child->getNextSibling())
            if (child->isElement()
                && (child->getNamespaceURI().isEmpty()
                    || child->getNamespaceURI() == place->getNamespaceURI())) {
                model = child;
                break;
            }
    if (!model || !model->isElement() || IsDataNamespace(model->getNamespaceURI()))
        return document.createElementNS(""_xa, name);
    const std::string_view prefix = model->getPrefix().view();
    return document.createElementNS(model->getNamespaceURI(),
        prefix.empty() ? name : InternAtom(std::string(prefix) + ":" + std::string(name.view())));
}

XFADataWindowImpl* getDataWindow(XFADataModelImpl& model)
{
    return &model.getDataWindow();
}

}

XFADataModelImpl::XFADataModelImpl(XFAAppModelImpl& appModel, xqElementImpl& element)
    : XFAModelImpl(
        {&appModel, nullptr, &element, XFATag::dataModel}, "datasets"_xa, "$data"_xa, &dataSchema())
    , window_(makeRef<XFADataWindowImpl>())
{
    setXMLDocument(element.getOwnerDocument());
    // These make the window and the current record reachable by name from the application model.
    // detach() has to take both away again.
    appModel.addPseudoModel("$dataWindow"_xa, makeRef<XFADataWindowPseudoModelImpl>(*window_));
    appModel.addPseudoModel("$record"_xa, makeRef<XFARecordPseudoModelImpl>(*window_));
}

XFADataModelImpl::~XFADataModelImpl()
{
    // The window is counted by reference and may outlive the model, so it has to be told that the
    // model is gone.
    window_->detach();
}

void XFADataModelImpl::detach(XFADispatchers dispatchers)
{
    // The parser of a forward load is the application model's.
    loader_.reset();
    // Done before the base class detaches, while the parent can still be asked for.
    if (auto* appModel = castObject<XFAAppModelImpl>(getParent())) {
        appModel->removePseudoModel("$dataWindow"_xa);
        appModel->removePseudoModel("$record"_xa);
    }
    XFAModelImpl::detach(dispatchers);
}

XFADataGroupImpl* XFADataModelImpl::getDataRoot()
{
    // Several children may be called "data", and one of them can belong to another namespace. The
    // first group in the data namespace is the root.
    for (std::size_t i = 0; XFANodeImpl* child = getChildByName("data"_xa, i); ++i)
        if (auto* group = castObject<XFADataGroupImpl>(child);
            group && IsDataNamespace(group->getNS()))
            return group;
    return nullptr;
}

XFANodeImpl* XFADataModelImpl::findDataDescription(xqAtom name)
{
    // An exact name wins wherever it stands, and the first description without a name is the
    // fallback. With one nameless and one called "a", asking for "a" gives the second and asking
    // for "b" the first. Without a nameless one, "b" gives null.
    XFANodeImpl* nameless = nullptr;
    for (XFANodeImpl* child : children()) {
        if (!IsDataDescriptionRoot(*child))
            continue;
        const xqAtom own = GetDescriptionAttribute(child->getXMLNode(), "name"_xa);
        if (own == name)
            return child;
        if (own.isEmpty() && !nameless)
            nameless = child;
    }
    return nameless;
}

void XFADataModelImpl::clearData()
{
    // The loader goes first, since its stack may still hold nodes of the data that is removed
    // here.
    loader_.reset();
    // Repeats because there may be more than one root: once the first is removed, getDataRoot
    // finds the next.
    while (const XFANode root = getDataRoot()) {
        root->rebuildXMLTree(); // or a bare file's XML would stay in its document
        root->remove();
    }
    setAliasNode(nullptr);
    window_->forget();
}

bool XFADataModelImpl::isExcludedNamespace(xqAtom namespaceURI) const
{
    const std::string_view name = namespaceURI.view();
    // Data without a namespace is not excluded, whatever the settings list.
    return !name.empty()
        && (name == XFANamespace::xmlPackage || name == XFANamespace::xfdfTransition
            || name == "http://www.w3.org/XML/1998/namespace"
            || name.starts_with(XFANamespace::packageBase)
            || std::ranges::count(settings.excludedNamespaces, namespaceURI) > 0);
}

xqAtom XFADataModelImpl::getRenamedName(xqAtom name) const
{
    const xqAtom renamed
        = settings.transformations ? settings.transformations->getEffect(name).rename : xqAtom();
    // A name without a rule gives the empty name and not a null atom.
    return renamed ? renamed : ""_xa;
}

void XFADataModelImpl::noteAdded(XFANodeImpl& node)
{
    keys_.noteChange(node);
    // The window is told about groups alone, as a value cannot be a record.
    if (auto* group = castObject<XFADataGroupImpl>(&node))
        window_->nodeChanged(*group);
}

void XFADataModelImpl::noteLeaving(XFANodeImpl& node)
{
    keys_.noteChange(node);
    if (auto* group = castObject<XFADataGroupImpl>(&node))
        window_->nodeLeaves(*group);
}

void XFADataModelImpl::noteLoadedInto(XFADataGroupImpl& group)
{
    keys_.noteChange(group);
    // The descriptions are applied before the window hears of the new content, so that it meets
    // nodes already described.
    ApplyDataDescriptions(group);
    window_->noteLoadedInto(group);
}

void XFADataModelImpl::clearNullState()
{
    // Does for the whole model what noteLoadedInto does for one group, in the same order:
    // descriptions first, then the window.
    rebuildXMLTree(); // or a bare file's XML would be saved in place of what was loaded
    applyDataDescriptions();
    window_->noteLoadedInto(*this);
}

void XFADataModelImpl::applyDataDescriptions()
{
    // The keys are dropped even when there is no root and so nothing to describe.
    keys_.clear();
    if (const XFADataGroup root = getDataRoot())
        ApplyDataDescriptions(*root);
}

XFADataNode XFADataModelImpl::newNode(XFATag tag, xqNodeImpl& xml, XFANodeImpl* parent)
{
    // Makes the node for existing XML and leaves that XML where it is. Any tag other than
    // dataValue gives a group, so the caller has to check the tag.
    if (tag == XFATag::dataValue)
        return makeRef<XFADataValueImpl>(XFANodeInit{parent, this, &xml});
    return makeRef<XFADataGroupImpl>(XFANodeInit{parent, this, &xml});
}

XFANode XFADataModelImpl::createNode(
    XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI, bool)
{
    if (tag != XFATag::dataGroup && tag != XFATag::dataValue)
        ThrowXFAError(XFAError::unknownElement, {getTagName(tag).view()});
    // Checked before anything is made or prepared, so a refusal leaves the tree as it was.
    if (parent)
        parent->checkChildAllowed(tag, XFAError::cannotContain);
    XFADataNodeImpl* data = XFADataNodeImpl::of(parent);
    xqNodeImpl* place = data ? data->prepareForChild() : parent ? parent->getXMLNode() : nullptr;
    // A value without a name is a plain text node. It is not matched with a description and does
    // not start as null.
    const bool isText = tag == XFATag::dataValue && name.isEmpty();
    XFADataNodeImpl* description
        = data && !isText ? FindDescriptionOfNewChild(*data, name) : nullptr;
    // The description may overrule the wanted kind: asking for a group where it has a value gives
    // a value, provided that the parent may hold one.
    if (description && convertsToDescription() && data->checkChildAllowed(description->getTag()))
        tag = description->getTag();

    xqDocumentImpl& document = documentFor(place);
    const xqNode xml = isText    ? xqNode(document.createTextNode(xqString::getEmpty()))
        : namespaceURI.isEmpty() ? xqNode(createElementIn(place, document, name))
                                 : xqNode(document.createElementNS(namespaceURI, name));
    // The order counts: the node is made, its XML put in place, and then the description is
    // applied and the parent told. Whoever is notified finds the node complete.
    const XFADataNode node = newNode(tag, *xml, parent);
    if (place)
        place->appendChild(xml);
    if (description)
        node->describeNewest(*description);
    // A new value starts as null, not as an empty string, and nobody is notified of it because the
    // node has not been announced yet.
    if (auto* value = castObject<XFADataValueImpl>(node.get()); value && !isText)
        value->setNull(true, XFADataValueImpl::Notify::no);
    // A data parent reports the new child itself, and the model does so for its top level. A node
    // made without a parent is reported by nobody here.
    if (data)
        data->noteChildAdded(*node);
    else if (parent == this)
        noteTopChildAdded(*node);
    return node;
}

XFATreeImpl* XFADataModelImpl::createChildByName(bool, xqAtom name)
{
    // The namespace is passed on because getDataRoot accepts a group only in the data namespace. A
    // child called "data" can then become the root at once.
    return createNode(XFATag::dataGroup, this, name, XFANodeImpl::getNS(), true).get();
}

void XFADataModelImpl::noteTopChildAdded(XFANodeImpl& child)
{
    // The keys are dropped for any new top child, but the window is moved only if the child is now
    // the root. A second "data" behind the first changes nothing for it. The window needs its new
    // element before it is reset.
    keys_.clear();
    if (&child != getDataRoot())
        return;
    setAliasNode(&child);
    window_->setDataElement(*child.getXMLElement());
    window_->reset();
}

void XFADataModelImpl::appendChildImpl(XFANodeImpl& child, XFAValidate validate)
{
    // Keeps the child alive through the base call, as it is still needed afterwards.
    const XFANode held(&child);
    XFAModelImpl::appendChildImpl(child, validate);
    noteTopChildAdded(child);
}

void XFADataModelImpl::insertChildImpl(
    XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate)
{
    const XFANode held(&child);
    XFAModelImpl::insertChildImpl(child, before, validate);
    noteTopChildAdded(child);
}

XFANodeImpl* XFADataModelImpl::getNodeById(xqAtom id)
{
    // The lookup goes through the XML document and back to the node. Without a document or an id
    // the answer is null.
    return getXMLDocument() && id ? ofXMLNode(getXMLDocument()->getElementById(id)) : nullptr;
}

xqAtom XFADataModelImpl::getBaseNS()
{
    return InternAtom(XFANamespace::dataBase);
}

xqAtom XFADataModelImpl::getCurrentNS()
{
    return GetXFADataNamespace();
}

bool XFADataModelImpl::isCompatibleNS(xqAtom namespaceURI)
{
    return IsDataNamespace(namespaceURI);
}

// Data has one version, whatever the form's is.
XFAVersionVerdict XFADataModelImpl::judgeVersion(const XFASince& since, XFAReport)
{
    const XFAAppModelImpl* appModel = getAppModel();
    // Everything is allowed without an application model, without a target version, when the
    // target supports the feature, or when the output may be raised to fit. What is left is fatal
    // or merely refused, as the settings say.
    if (!appModel || appModel->settings.targetVersion == 0
        || isVersionSupported(since.version, appModel->settings.targetVersion)
        || appModel->settings.outputBelow == XFAOutputBelow::update)
        return XFAVersionVerdict::allowed;
    return appModel->settings.outputBelow == XFAOutputBelow::error ? XFAVersionVerdict::fatal
                                                                   : XFAVersionVerdict::refused;
}

const XFAScriptClass& XFADataModelImpl::scriptClass()
{
    // The leading "::" is needed: inside the class, the plain name would mean the member function
    // and not the helper above that takes the model.
    static const XFAScriptClass modelClass{"dataModel", &XFAModelImpl::scriptClass(),
        {XFAScript::property<::getDataWindow>("dataWindow", {10, 9})}};
    return modelClass;
}

XFADataModelImpl* GetXFADataModel(XFAAppModelImpl& appModel, XFADataModelCreation creation)
{
    const auto find
        = [&] { return castObject<XFADataModelImpl>(appModel.findModel(XFATag::dataModel)); };
    // With creation "none", a missing model gives null and nothing is changed.
    if (find() || creation == XFADataModelCreation::none)
        return find();

    xqRef<XFADataModelFactoryImpl> factory;
    // The first data factory registered with the application is used, so the options set on it
    // count. A new one with default options is the fallback.
    for (const XFAModelFactory& one : appModel.getFactories())
        if (!factory)
            factory = castObject<XFADataModelFactoryImpl>(one.get());
    if (!factory)
        factory = makeRef<XFADataModelFactoryImpl>();
    // The packet needs an element to stand in, so an application without XML gets its root first.
    // For the other kind of creation the packet goes into a document of its own.
    if (creation == XFADataModelCreation::inApplicationDocument && !appModel.getXMLNode())
        appModel.setXMLNode(NewXFARootElement(appModel).get());
    const xqNode parent = creation == XFADataModelCreation::inApplicationDocument
        ? xqNode(appModel.getXMLNode())
        : xqNode(xqDocumentImpl::create());
    const xqElement packet = factory->newPacketIn(*parent);
    factory->createModel(appModel, *packet)->loadPacket(*packet, {});
    // The peers are told after loading, so they find a model that is ready. It is looked up again
    // through the application, as at the start.
    appModel.notifyPeers(XFANotification::childAdded, "dataModel"_xq, find());
    return find();
}
