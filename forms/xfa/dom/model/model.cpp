/*
 * Implements what the models of packets share: making nodes and their XML, names, script access,
 * collected errors, and taking nodes apart. A node is made through the schema, while its XML comes
 * from a document that is found or created on demand. Events, script handlers, factories and form
 * locales are asked of the app model, so a plain model without one gets null or an empty list. On
 * destruction the model cuts its nodes loose, because they may outlive it.
 */
#include "forms/xfa/dom/model/model.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/model/pending_references.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/security/base/elements.h"

namespace {

void setAliasNode(XFAModelImpl& model, XFANodeImpl& node)
{
    model.setAliasNode(&node);
}

void setContextNode(XFAModelImpl& model, XFANodeImpl& node)
{
    model.setContextNode(&node);
}

// For scripts: an unknown class name gives null, the model's own class raises an error, and a
// missing name or namespace counts as empty.
XFANode createNode(XFAModelImpl& model, const xqString& className, std::optional<xqString> name,
    std::optional<xqString> namespaceURI)
{
    const auto tag = LookupXFATagByText(className);
    if (!tag)
        return nullptr;
    if (className.view() == model.getClassName().view())
        ThrowXFAError(XFAError::cannotBePlaced, {className});
    return model.createNode(*tag, name.value_or(xqString()), namespaceURI.value_or(xqString()));
}

}

XFAModelImpl::XFAModelImpl(
    const XFANodeInit& init, xqAtom name, xqAtom somShortcut, const XFASchema* schema)
    : XFANodeImpl({init.parent, nullptr, init.xml, init.tag})
    , schema_(schema)
    , link_(makeRef<XFAModelLink>())
    , somShortcut_(somShortcut)
    , ownName_(name.isEmpty() ? xqAtom() : name)
    , references_(std::make_unique<XFAPendingReferences>())
{
    link_->model = this;
    setModel(this);
    setIsContainer(true);
    // The app model is looked for at the topmost ancestor; a model built without a parent has none
    // until setAppModel is called.
    XFANodeImpl* top = init.parent;
    while (top && top->getParent())
        top = top->getParent();
    appModel_ = castObject<XFAAppModelImpl>(top);
}

XFAModelImpl::~XFAModelImpl()
{
    // Nodes that someone still holds must not point to a model that is gone.
    for (const XFANode& child : children().snapshot())
        XFAModelImpl::detachNode(*child);
    // Whoever still holds the link sees null from now on.
    link_->model = nullptr;
}

void XFAModelImpl::detachNode(XFANodeImpl& node)
{
    // A nested model keeps its nodes; its own destructor detaches them.
    if (node.isKindOf(classId))
        return;
    const XFANode held(&node);
    // The children go first, even below a node of another model; that node itself is left as it is
    // by the check that follows.
    for (XFANode child = node.getLastChild(); child; child = child->getPreviousSibling())
        detachNode(*child);
    if (node.getModel() != this)
        return;
    node.setModel(nullptr);
    if (auto* user = castObject<XFAProtoableNodeImpl>(&node))
        user->releaseProto();
    node.releaseDispatchers();
    node.unlinkAll();
}

XFAModelImpl* XFAModelImpl::findModelBySOMShortcut(xqAtom shortcut)
{
    // Depth first: this model wins over those below it, and an earlier child's subtree over a
    // later child.
    if (somShortcut_ == shortcut)
        return this;
    for (XFAModelImpl* model : getChildModels())
        if (XFAModelImpl* found = model->findModelBySOMShortcut(shortcut))
            return found;
    return nullptr;
}

std::vector<XFAModelImpl*> XFAModelImpl::getChildModels()
{
    std::vector<XFAModelImpl*> models;
    for (XFANodeImpl* child : children())
        if (auto* model = castObject<XFAModelImpl>(child))
            models.push_back(model);
    return models;
}

XFANodeImpl* XFAModelImpl::getAliasNode()
{
    return alias_ ? alias_.get() : this;
}

void XFAModelImpl::setAliasNode(XFANodeImpl* node)
{
    // The model itself is stored as null, since a counted reference to itself would keep it alive
    // for ever. getAliasNode turns the null back into the model; the context works the same way.
    alias_ = node == this ? nullptr : node;
}

XFANodeImpl* XFAModelImpl::getContextNode()
{
    return context_ ? context_.get() : this;
}

void XFAModelImpl::setContextNode(XFANodeImpl* node)
{
    context_ = node == this ? nullptr : node;
}

void XFAModelImpl::addError(const xqExFull& error)
{
    errors_.push_back(error);
}

std::vector<xqExFull> XFAModelImpl::getErrorList()
{
    return errors_;
}

void XFAModelImpl::clearErrorList()
{
    errors_.clear();
}

std::optional<xqExFull> XFAModelImpl::removeLastError()
{
    if (errors_.empty())
        return std::nullopt;
    std::optional error(errors_.back());
    errors_.pop_back();
    return error;
}

XFANode XFAModelImpl::createNode(
    XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom, bool checksVersion)
{
    if (!schema_)
        ThrowEngineError(EngineError::internal);
    const XFANode node = schema_->createNode(tag, this, parent, {.checksVersion = checksVersion});
    if (node && !name.isEmpty())
        node->setNameQuiet(name);
    return node;
}

XFANode XFAModelImpl::createNode(XFATag tag, const xqString& name, const xqString& namespaceURI)
{
    return createNode(tag, nullptr, InternAtom(name), InternAtom(namespaceURI), true);
}

xqNode XFAModelImpl::createXMLNode(xqAtom namespaceURI, xqAtom name, XFANodeImpl* parent)
{
    xqNodeImpl* place = parent ? parent->getXMLElement() : nullptr;
    // Rich text and lists start as a text too: no element can have their names.
    if (name == "#text"_xa || name == "#xHTML"_xa || name == "#xml"_xa)
        return createTextXMLNode(xqString::getEmpty(), place);
    // The names here and below have fixed namespaces, so they are settled before the packet's own
    // namespace can take over.
    if (name == "dSigData"_xa)
        return createElementXMLNode("Signature"_xa, place, GetDSigNamespace(), false);
    if (name == "EncryptedData"_xa)
        return createElementXMLNode(name, place, GetXEncNamespace(), false);
    // The grammar knows only the newest version's, which the packet may not have.
    if (const xqAtom own = XFANodeImpl::getNS();
        isCompatibleNS(own) && isCompatibleNS(namespaceURI))
        namespaceURI = own;
    // By now the namespace is the packet's own if both were compatible, otherwise still the one
    // asked for.
    return createElementXMLNode(name, place, namespaceURI, false);
}

xqDocumentImpl& XFAModelImpl::documentFor(const xqNodeImpl* parent)
{
    // A child has to belong to its parent's document, so that one comes first. Otherwise the
    // model's document is used, which is settled once: the one that holds its XML, or a new one
    // that later calls get again.
    if (parent && parent->getOwnerDocument())
        return *parent->getOwnerDocument();
    if (!document_)
        document_ = getXMLNode() && getXMLNode()->getOwnerDocument()
            ? xqDocument(getXMLNode()->getOwnerDocument())
            : xqDocumentImpl::create();
    return *document_;
}

xqNode XFAModelImpl::createTextXMLNode(const xqString& text, xqNodeImpl* parent)
{
    const xqNode node = documentFor(parent).createTextNode(text);
    return parent ? parent->appendChild(node) : node;
}

xqElement XFAModelImpl::createElementXMLNode(
    xqAtom name, xqNodeImpl* parent, xqAtom namespaceURI, bool checksName)
{
    xqDocumentImpl& document = documentFor(parent);
    const xqElement element
        = document.createElementNS(namespaceURI, checksName ? name : "element"_xa);
    // Without the check the element is made under a placeholder name and then renamed, so
    // createElementNS never sees the real name.
    if (!checksName)
        element->setName(GetXMLName(namespaceURI, name));
    if (parent)
        parent->appendChild(element);
    return element;
}

xqAttr XFAModelImpl::createAttributeXMLNode(
    xqAtom name, xqElementImpl& owner, xqAtom namespaceURI, const xqString& value)
{
    const xqAttr attribute = documentFor(&owner).createAttributeNS(namespaceURI, name);
    attribute->setNodeValue(value);
    owner.setAttributeNode(attribute);
    return attribute;
}

void XFAModelImpl::newPacketElements(xqElementImpl& parent)
{
    for (const XFAModelFactory& factory : getFactories())
        factory->newPacketElement(parent);
}

XFAEventManager* XFAModelImpl::getEventManager()
{
    return appModel_ ? appModel_->getEventManager() : nullptr;
}

XFAScriptHandler* XFAModelImpl::getScriptHandler(const xqString& language)
{
    return appModel_ ? appModel_->getScriptHandler(language) : nullptr;
}

std::span<const XFAModelFactory> XFAModelImpl::getFactories()
{
    return appModel_ ? appModel_->getFactories() : std::span<const XFAModelFactory>();
}

bool XFAModelImpl::fireReady(bool again)
{
    XFAEventManager* events = getEventManager();
    // Without an event manager isReady_ stays false, so a later call can still fire. After a
    // finished dispatch, only a call with again set repeats it.
    if (!events || (isReady_ && !again))
        return false;
    // A script may drop the last other reference to the model, and isReady_ is still written after
    // it has run.
    const XFAModel held(this);
    const bool hasRun = events->dispatchEvent(events->getEventId("ready"_xq), getAliasNode());
    isReady_ = true;
    return hasRun;
}

XFAList XFAModelImpl::getDeltas(XFANodeImpl&)
{
    return nullptr;
}

XFAObject XFAModelImpl::getDelta(XFANodeImpl&, const xqString&)
{
    return nullptr;
}

const xqString& XFAModelImpl::getAmbientLocale()
{
    // Worked out at the first call and then kept. The system's locale counts only if its name
    // gives a valid id; otherwise the default is taken.
    if (ambientLocale_.isEmpty()) {
        const xqLocaleId system(GetSystemLocaleName().view());
        ambientLocale_ = system ? GetLocaleName(system) : GetDefaultLocaleName();
    }
    return ambientLocale_;
}

xqRef<const xqLocaleSet> XFAModelImpl::getFormLocales()
{
    return appModel_ ? appModel_->getFormLocales() : nullptr;
}

xqRef<const xqLocaleSet> XFAModelImpl::getOwnLocales()
{
    return nullptr;
}

xqAtom XFAModelImpl::getName()
{
    return ownName_ ? ownName_ : XFANodeImpl::getName();
}

void XFAModelImpl::setName(xqAtom name)
{
    ownName_ = name;
    nameChanged();
}

void XFAModelImpl::remove(XFADispatchers dispatchers)
{
    // Only a model that stands under a parent loses its app model, and it does so before the base
    // class removes it.
    if (getParent())
        appModel_ = nullptr;
    XFANodeImpl::remove(dispatchers);
}

XFATreeList XFAModelImpl::resolveNodes(const xqString& expression, const SOMOptions& options)
{
    // detachNode takes the model away from a node, so a context that was cut loose is passed over
    // and the search starts at this model.
    const XFANode start = context_ && context_->getModel() ? context_.get() : this;
    return SOMResolver(options).resolve(*start, expression);
}

XFANode XFAModelImpl::clone(XFANodeImpl*, XFADepth)
{
    ThrowXFAError(XFAError::noSuchMethod, {getClassName().view(), "clone"});
}

const XFAScriptClass& XFAModelImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince always{10, 9};
    // Built at the first call, on top of the node's script class. The leading :: picks the
    // functions at the top of this file, which take references where the members take pointers.
    // The name is given no setter here.
    static const XFAScriptClass modelClass{"model", &XFANodeImpl::scriptClass(),
        {
            property<&XFAModelImpl::getAliasNode, ::setAliasNode>("aliasNode", always),
            property<&XFAModelImpl::getContextNode, ::setContextNode>("context", always),
            property<&XFAModelImpl::getName>("name", always),
        },
        {
            method<::createNode>("createNode", always),
            method<&XFAModelImpl::clearErrorList>("clearErrorList", always),
            method<&XFAModelImpl::isCompatibleNS>("isCompatibleNS", always),
        }};
    return modelClass;
}
