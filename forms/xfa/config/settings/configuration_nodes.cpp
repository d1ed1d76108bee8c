#include "forms/xfa/config/settings/configuration_nodes.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

constexpr XFASince always{10, 9};

XFATag tagOfNewChild(XFANodeImpl& parent, bool isLeaf, xqAtom name)
{
    if (const auto tag = LookupXFATagByName(name); tag && parent.checkChildAllowed(*tag))
        return *tag;
    return isLeaf ? XFATag::configurationValue : XFATag::configurationKey;
}

XFATextNodeImpl* onlyText(XFANodeImpl& value)
{
    return value.getChildCount() == 1 ? castObject<XFATextNodeImpl>(value.getFirstChild())
                                      : nullptr;
}

XFATag ownerTagOf(const XFANodeImpl& value)
{
    return value.getParent() ? value.getParent()->getTag() : XFATag::hashText;
}

const XFASchema& schemaOf(const XFANodeImpl& value)
{
    const XFASchema* schema = value.findElementSchema();
    if (!schema)
        ThrowEngineError(EngineError::internal);
    return *schema;
}

std::optional<XFAScriptValue> getXMLProperty(XFAObjectImpl& object, xqAtom name)
{
    if (const xqAttrImpl* attribute = static_cast<XFANodeImpl&>(object).getXMLAttributeNode(name))
        return attribute->getNodeValue();
    return std::nullopt;
}

bool setXMLProperty(XFAObjectImpl& object, xqAtom name, const XFAScriptValue& value)
{
    static_cast<XFANodeImpl&>(object).setXMLAttribute(name, InternAtom(value.getString()));
    return true;
}

void setValueText(XFAConfigurationValueImpl& value, const xqString& text)
{
    value.setValue(XFAStringImpl::fromText(text));
}

void setUriText(XFAConfigurationUriImpl& uri, const xqString& text)
{
    setValueText(uri, text);
    uri.setBasePath({});
}

}

XFANodeImpl* CreateConfigurationChild(XFANodeImpl& parent, bool isLeaf, xqAtom name)
{
    return parent.requireModel()
        .createNode(tagOfNewChild(parent, isLeaf, name), &parent, name, parent.getNS(), true)
        .get();
}

XFAConfigurationValueImpl* FindXFASetting(XFANodeImpl& from, const xqString& expression)
{
    return castObject<XFAConfigurationValueImpl>(
        from.resolveNode(expression, {.peekOnly = true, .nodesOnly = true}).get());
}

xqAtom XFAConfigurationElementImpl::getName()
{
    if (const xqAttrImpl* name = getXMLAttributeNode("name"_xa);
        name && !name->getValueAtom().isEmpty())
        return name->getValueAtom();
    return getXMLElement() ? getXMLElement()->getLocalName() : getClassName();
}

bool XFAConfigurationElementImpl::canCreateChildByName(bool isLeaf, xqAtom name)
{
    return checkChildAllowed(tagOfNewChild(*this, isLeaf, name));
}

XFATreeImpl* XFAConfigurationElementImpl::createChildByName(bool isLeaf, xqAtom name)
{
    return CreateConfigurationChild(*this, isLeaf, name);
}

bool XFAConfigurationElementImpl::isValidAttribute(
    XFATag tag, XFAReport report, const XFAAttributeImpl* value)
{
    return IsGenericConfigurationTag(getTag()) || XFANodeImpl::isValidAttribute(tag, report, value);
}

std::optional<XFADynamicProperty> XFAConfigurationElementImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool specifiedOnly)
{
    if (!IsGenericConfigurationTag(getTag()))
        return XFANodeImpl::getDynamicProperty(name, by, specifiedOnly);
    if (auto child = XFATreeImpl::getDynamicProperty(name, by, specifiedOnly))
        return child;
    if (!getXMLAttributeNode(name))
        return std::nullopt;
    return XFADynamicProperty{.get = getXMLProperty,
        .set = isReadOnly() ? nullptr : setXMLProperty,
        .isWritable = !isReadOnly(),
        .type = XFAScriptValue::Kind::string};
}

XFAConfigurationKeyImpl::XFAConfigurationKeyImpl(const XFANodeInit& init)
    : XFAConfigurationElementImpl(init)
{
    setIsContainer(true);
}

XFAAttribute XFAConfigurationValueImpl::getValue()
{
    bool usedDefault = false;
    return getValueAndDefaultFlag(usedDefault);
}

XFAAttribute XFAConfigurationValueImpl::getValueAndDefaultFlag(bool& usedDefault)
{
    const XFATextNodeImpl* text = onlyText(*this);
    usedDefault = !text;
    return text ? schemaOf(*this).newAttribute(getTag(), text->getValue(), ownerTagOf(*this))
                : getDefaultValue();
}

XFAAttribute XFAConfigurationValueImpl::getDefaultValue()
{
    return schemaOf(*this).getDefaultAttribute(getTag(), ownerTagOf(*this));
}

void XFAConfigurationValueImpl::setValue(const XFAAttribute& value)
{
    const XFANode held(this);
    const xqString given = GetXFAObjectString(value.get());
    XFATextNode text = onlyText(*this);
    if (!text) {
        if (!getChildRelation(XFATag::hashText) && given.isEmpty())
            return;
        text = castObject<XFATextNodeImpl>(
            requireModel().createNode(XFATag::hashText, this, ""_xa, ""_xa, true).get());
    }
    text->setValue(given);
    makeNonDefault();
}

const XFAScriptClass& XFAConfigurationValueImpl::scriptClass()
{
    const auto value
        = XFAScript::property<&XFAConfigurationValueImpl::getValueString, setValueText>;
    static const XFAScriptClass valueClass{"configurationValue", &XFANodeImpl::scriptClass(),
        {value("value", always, IsScriptAccessAllowed), value("", always, IsScriptAccessAllowed)}};
    return valueClass;
}

void XFAConfigurationUriImpl::setXMLNode(xqNodeImpl* xml)
{
    XFAConfigurationValueImpl::setXMLNode(xml);
    loadedName_.clear();
    for (const xqNodeImpl* child = xml ? xml->getFirstChild() : nullptr; child;
         child = child->getNextSibling())
        if (child->isText())
            loadedName_.append(child->getNodeValue());
}

xqString XFAConfigurationUriImpl::getBasePath() const
{
    if (basePath_)
        return *basePath_;
    xqFileId file(loadedName_);
    file.resolveFullName();
    return file.getDevicePath();
}

void XFAConfigurationUriImpl::copyBasePath(const XFAConfigurationUriImpl& other)
{
    loadedName_ = other.loadedName_;
    basePath_ = other.basePath_;
}

// Asking whether an address exists would let any script send what it likes to any server.
xqString XFAConfigurationUriImpl::getFileName()
{
    const xqString name = getValueString();
    if (!xqFileId(name).isLocal())
        return name;
    const xqString base = getBasePath();
    if (!xqFileId(base).isLocal())
        return xqFileId::inFolder(name, base).getName();
    const auto file = XFAUriPath{.firstPath = base}.resolve(name);
    return file ? file->getName() : name;
}

XFANode XFAConfigurationUriImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    const XFANode copy = XFAConfigurationValueImpl::clone(parent, depth);
    if (auto* uri = castObject<XFAConfigurationUriImpl>(copy.get()))
        uri->copyBasePath(*this);
    return copy;
}

const XFAScriptClass& XFAConfigurationUriImpl::scriptClass()
{
    const auto value = XFAScript::property<&XFAConfigurationValueImpl::getValueString, setUriText>;
    static const XFAScriptClass uriClass{"configurationUri", &XFANodeImpl::scriptClass(),
        {value("value", always, IsScriptAccessAllowed), value("", always, IsScriptAccessAllowed),
            XFAScript::property<&XFAConfigurationUriImpl::getFileName>("file", always)}};
    return uriClass;
}
