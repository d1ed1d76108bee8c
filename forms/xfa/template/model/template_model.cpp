/*
 * Creates template models and gives them their identity: namespace, version, script methods and
 * the check of global bindings. GetXFATemplateModel finds the application model's template or has
 * a factory make it, and the factory hands its colour resolver to each model it creates. The
 * version is taken from the namespace or, failing that, from the creator code that loading has
 * stored, so it is meaningful only once a packet has begun to load.
 */
#include "forms/xfa/template/model/template_model.h"

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/template/grammar/template_schema.h"

namespace {

class XFATemplateModelFactoryImpl final : public XFAModelFactoryImpl {
public:
    XFA_CLASS_ID(31747, XFAModelFactoryImpl)

    XFATemplateModelFactoryImpl()
        : XFAModelFactoryImpl(XFATag::template_, "template"_xa, "$template"_xa)
    {
    }

    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override
    {
        const auto model = makeRef<XFATemplateModelImpl>(XFANodeInit{&appModel, nullptr, &packet});
        // Replaces the resolver that the constructor made, so that the models of one factory enter
        // their colours in one table.
        model->setResolver(resolver_);
        return model;
    }

    xqElement newPacketElement(xqElementImpl& parent) override
    {
        const xqElement packet = parent.getOwnerDocument()->createElementNS(
            GetXFATemplateNamespaceURI(), getPacketName());
        // Attached before it is returned, so the caller gets an element that already has its place
        // in the document.
        parent.appendChild(packet);
        return packet;
    }

private:
    XFATemplateResolver resolver_ = makeRef<XFATemplateResolverImpl>();
};

XFANode createNode(XFAModelImpl& model, const xqString& className, std::optional<xqString> name)
{
    // An unknown class name gives the script null, while "template" throws, since a template can't
    // stand inside itself.
    const auto tag = LookupXFATagByText(className);
    if (tag == XFATag::template_)
        ThrowXFAError(XFAError::cannotBePlaced, {className});
    return tag ? model.createNode(*tag, name.value_or(xqString())) : nullptr;
}

// Scripts call these on a form, and may be run against a template.
template <class... Arguments> void doNothing(XFAModelImpl&, Arguments...) { }

}

XFAModelFactory CreateXFATemplateModelFactory()
{
    return makeRef<XFATemplateModelFactoryImpl>();
}

XFATemplateModelImpl* GetXFATemplateModel(XFAAppModelImpl* appModel, bool creates)
{
    if (!appModel)
        return nullptr;
    XFAModelImpl* model = appModel->findModel(XFATag::template_);
    if (!model && creates) {
        // The factory is a temporary and is gone after this line. The model keeps its resolver
        // through a reference of its own.
        model = appModel->ensureModel(*CreateXFATemplateModelFactory());
        appModel->notifyPeers(XFANotification::childAdded, "template"_xq, model);
    }
    return castObject<XFATemplateModelImpl>(model);
}

XFATemplateModelImpl::XFATemplateModelImpl(const XFANodeInit& init)
    : XFAModelImpl({init.parent, nullptr, init.xml, XFATag::template_}, "template"_xa,
        "$template"_xa, &GetTemplateSchema())
    , resolver_(makeRef<XFATemplateResolverImpl>())
{
}

xqAtom XFATemplateModelImpl::getBaseNS()
{
    static const xqAtom base = InternAtom(XFANamespace::templateBase);
    return base;
}

xqAtom XFATemplateModelImpl::getCurrentNS()
{
    return GetXFATemplateNamespaceURI();
}

XFAVersion XFATemplateModelImpl::getVersionFromNS(const xqString& namespaceURI)
{
    // A version in the namespace wins over the creator code. Without either, as in a model that no
    // packet was loaded into, the answer is 21.
    if (const XFAVersion version = XFAModelImpl::getVersionFromNS(namespaceURI))
        return version;
    // Each of these tools wrote one version, and didn't always say so.
    switch (creatorCode_) {
    case 53:
    case 54:
        return 22;
    case 55:
    case 56:
    case 154:
        return 24;
    case 57:
    case 58:
        return 25;
    default:
        return 21;
    }
}

// Every save of a changed template comes here, mostly with the namespace that it has.
void XFATemplateModelImpl::setNamespace(xqAtom namespaceURI)
{
    // Compared before the base class stores the new namespace, as afterwards the two would be
    // equal. Zero makes the flags be worked out again when next asked for; an unchanged namespace
    // keeps them.
    if (namespaceURI != XFANodeImpl::getNS())
        flagsVersion_ = 0;
    if (xqElementImpl* packet = getXMLElement())
        documentFor(packet).setIdAttributeForNamespace(namespaceURI, "id"_xa);
    XFAModelImpl::setNamespace(namespaceURI);
}

bool XFATemplateModelImpl::checkGlobalBinding(XFANodeImpl& container)
{
    // The names are collected when prototypes are resolved, so before that every container passes.
    // Afterwards, if one field "a" is bound globally, a second "a" without such a bind fails,
    // while a name that nobody bound globally passes.
    if (!globalNames_.contains(container.getName()))
        return true;
    XFANodeImpl* bind = container.peekElement(XFATag::bind);
    return bind && bind->getEnum<XFAMatch>(XFATag::match) == XFAMatch::global;
}

const XFAScriptClass& XFATemplateModelImpl::scriptClass()
{
    using namespace XFAScript;
    using enum XFAScriptValue::Kind;
    // Built at the first call and shared by all templates. The empty methods still declare their
    // arguments and the kind of their result, so that a script written for a form runs on without
    // an error.
    static const XFAScriptClass templateClass{"template", &XFAModelImpl::scriptClass(), {},
        {
            method<::createNode>("createNode", {21, 9}),
            method<doNothing<bool>>("recalculate", {21, 9}),
            method<doNothing<>>("remerge", {21, 9}),
            ofKind(object, method<doNothing<xqObjImpl*>>("formNodes", {21, 9})),
            method<doNothing<>>("execCalculate", {21}),
            method<doNothing<>>("execValidate", {21}),
            method<doNothing<>>("execInitialize", {21}),
            ofKind(string, method<doNothing<>>("metaData", {26, 9})),
        }};
    return templateClass;
}
