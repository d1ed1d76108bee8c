/*
 * Models the connection set packet and runs the web service connections in it. The factory keeps
 * proxies as patterns and gives every model it creates copies of them. A request to execute, from
 * a script or by name, goes through the model to the first of its proxies that handles web
 * services, and is false without one. The rest deals with loading, version changes, copies and the
 * constraints of a schema.
 */
#include "forms/xfa/config/connections/connection_set.h"

#include "forms/engine/base/words.h"
#include "forms/xfa/config/connections/effective_policy.h"
#include "forms/xfa/dom/events/dispatcher_map.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/script/script_class.h"

// The function at the end maps a form version to the packet's own version: 30 gives 28, 27 gives
// 24, and 25 gives 21.
const XFAPacketKind XFAConnectionSetModelImpl::kind{XFATag::connectionSet,
    XFANamespace::connectionSetBase, "2.8", 28, GetXFAConnectionSetSchema,
    [](XFAVersion version) -> XFAVersion { return version >= 28 ? 28
                                               : version >= 26  ? 24
                                                                : 21; }};

// The owner is set on the copy; the proxy passed in stays without one and can be bound to other
// models too.
void XFAConnectionSetModelImpl::bindProxy(const XFAConnectionSetProxy& proxy)
{
    proxies_.emplace_back(proxy.clone())->owner_ = this;
}

// Both tag and name must match, so an XML connection called \"b\" doesn't hide a web service of
// that name.
XFANodeImpl* XFAConnectionSetModelImpl::findConnection(const xqString& name, XFATag tag)
{
    for (XFANodeImpl* connection : children())
        if (connection->getTag() == tag && name == connection->getName().view())
            return connection;
    return nullptr;
}

bool XFAConnectionSetModelImpl::executeByName(const xqString& name, bool remerges)
{
    XFANodeImpl* connection = findConnection(name, XFATag::wsdlConnection);
    return connection && executeConnection(*connection, remerges);
}

bool XFAConnectionSetModelImpl::executeConnection(
    XFANodeImpl& connection, bool remerges, xqExFull* refusal)
{
    const XFANode held[] = {this, &connection}; // scripts run meanwhile
    // The proxy is chosen for web services whatever the tag of the connection passed in. The first
    // that handles them decides alone: when it fails, no later one is tried.
    for (const auto& proxy : proxies_)
        if (proxy->handlesClass(XFATag::wsdlConnection)) {
            const bool isDone = proxy->execute(connection, remerges);
            // Copied after success as well, so the caller's object doesn't keep an older refusal.
            if (refusal)
                *refusal = proxy->refusal;
            return isDone;
        }
    return false;
}

XFANodeImpl* XFAConnectionSetModelImpl::loadElement(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    // Null keeps elements of the policy namespace out of the node tree; the policy reader finds
    // them in the XML.
    return xml.getNamespaceURI().view() == wsPolicyNamespace
        ? nullptr
        : XFAModelImpl::loadElement(parent, xml, creator);
}

bool XFAConnectionSetModelImpl::checkVersionCompliance(ReferenceMapper& target)
{
    mapReferences(target, [](XFANodeImpl& element, const xqString& text) {
        return element.getTag() == XFATag::uri
            || (element.getTag() == XFATag::wsdlAddress && xqFileId(text).isLocal());
    });
    return XFAModelImpl::checkVersionCompliance(target);
}

bool XFAWSDLConnectionImpl::execute(bool remerges)
{
    auto* model = castObject<XFAConnectionSetModelImpl>(getModel());
    return model && model->executeConnection(*this, remerges);
}

XFANode XFAWSDLConnectionImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    const XFANode copy = XFAProtoableNodeImpl::clone(parent, depth);
    // Asking with false makes no map for a connection that nobody listens to. The copy's map is
    // made only when there is something to borrow.
    if (const XFADispatcherMap* dispatchers = getDispatcherMap(false))
        copy->getDispatcherMap(true)->borrowFrom(*dispatchers);
    return copy;
}

const XFAScriptClass& XFAWSDLConnectionImpl::scriptClass()
{
    static const XFAScriptClass connectionClass{"wsdlConnection", &XFANodeImpl::scriptClass(), {},
        {XFAScript::method<&XFAWSDLConnectionImpl::execute>("execute", {21, 63})}};
    return connectionClass;
}

bool XFAXSDConnectionImpl::isInteractive()
{
    // Only the first instruction is read, and its last \"constraints=\" word wins:
    // \"constraints=nonInteractive constraints=\" is interactive again. Without an instruction or
    // such a word the answer is true.
    const std::vector<xqString> instructions = getPIData("filteredConnection"_xa);
    bool isInteractive = true;
    if (!instructions.empty())
        for (const xqString& word : SplitIntoWords(instructions.front()))
            if (word.view().starts_with("constraints="))
                isInteractive = word != "constraints=nonInteractive";
    return isInteractive;
}

void XFAConnectionSetModelFactoryImpl::addProxy(const XFAConnectionSetProxy& proxy)
{
    proxies_.push_back(proxy.clone());
}

XFAModel XFAConnectionSetModelFactoryImpl::createModel(
    XFAAppModelImpl& appModel, xqElementImpl& packet)
{
    const auto model = makeRef<Model>(XFANodeInit{&appModel, nullptr, &packet});
    // Copies of the factory's copies, so no two models share a proxy, its owner or its refusal.
    for (const auto& proxy : proxies_)
        model->bindProxy(*proxy);
    return model;
}

xqRef<XFAConnectionSetModelFactoryImpl> NewXFAConnectionSetModelFactory()
{
    return makeRef<XFAConnectionSetModelFactoryImpl>();
}

XFAConnectionSetModelImpl* GetXFAConnectionSetModel(XFAAppModelImpl& appModel, XFACreate create)
{
    return GetXFAPacketModel<XFAConnectionSetModelFactoryImpl>(
        appModel, create, XFAAmongSeveral::last);
}
