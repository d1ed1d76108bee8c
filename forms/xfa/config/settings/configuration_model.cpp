#include "forms/xfa/config/settings/configuration_model.h"

#include "forms/xfa/config/settings/configuration_schema.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

const XFAPacketKind XFAConfigurationModelImpl::kind{XFATag::config, XFANamespace::configBase, "3.0",
    33, XFAConfigurationSchema::get, [](XFAVersion version) -> XFAVersion {
        return version >= 28 ? std::min(version, 30u) : version >= 26 ? 26 : 10;
    }};

XFANode XFAConfigurationModelImpl::createNode(
    XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI, bool checksVersion)
{
    if (IsGenericConfigurationTag(tag)) {
        xqElementImpl* place = parent ? parent->getXMLElement() : nullptr;
        const xqElement element = documentFor(place).createElementNS(getNS(), name);
        const XFANode node = getSchema()->createNode(tag, this, parent, {.makesXMLNode = false});
        if (place)
            place->appendChild(element);
        node->setXMLNode(element.get());
        return node;
    }
    const XFANode node = XFAModelImpl::createNode(tag, parent, name, namespaceURI, checksVersion);
    if (auto* value = castObject<XFAConfigurationValueImpl>(parent);
        value && value->getParent() && tag == XFATag::hashText)
        node->getXMLNode()->setNodeValue(value->getDefaultValue()->toString());
    return node;
}

XFATreeImpl* XFAConfigurationModelImpl::createChildByName(bool isLeaf, xqAtom name)
{
    return CreateConfigurationChild(*this, isLeaf, name);
}

// Configurations named no version before 2.6.
bool XFAConfigurationModelImpl::isVersionSupported(XFAVersion version, XFAVersion available)
{
    return version <= std::max(available, 25u);
}

bool XFAConfigurationModelImpl::checkVersionCompliance(ReferenceMapper& target)
{
    mapReferences(target, [](XFANodeImpl& element, const xqString&) {
        const XFANodeImpl* parent = element.getParent();
        return element.getTag() == XFATag::uri && parent
            && (parent->getTag() == XFATag::xsl || parent->getTag() == XFATag::outputXSL);
    });
    return XFAModelImpl::checkVersionCompliance(target);
}

XFAModel XFAConfigurationModelFactoryImpl::createModel(
    XFAAppModelImpl& appModel, xqElementImpl& packet)
{
    const auto model = makeRef<Model>(XFANodeInit{&appModel, nullptr, &packet});
    model->doFixups = doFixups_;
    return model;
}

void XFAConfigurationModelFactoryImpl::setOptions(
    const xqString& name, const xqString& value, bool isFixed)
{
    const auto underscore = name.findChar('_');
    if (underscore && name.substring(0, *underscore) != getPacketName().view())
        ThrowXFAError(XFAError::invalidOptionPrefix, {name});
    if (name.substring(underscore ? *underscore + 1 : 0) == "doFixups")
        doFixups_ = value == "1";
    else
        XFAModelFactoryImpl::setOptions(name, value, isFixed);
}

xqRef<XFAConfigurationModelFactoryImpl> NewXFAConfigurationModelFactory()
{
    return makeRef<XFAConfigurationModelFactoryImpl>();
}

XFAConfigurationModelImpl* GetXFAConfigurationModel(XFAAppModelImpl& appModel, XFACreate create)
{
    return GetXFAPacketModel<XFAConfigurationModelFactoryImpl>(
        appModel, create, XFAAmongSeveral::first);
}
