#pragma once

#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/storage/services.h"

// An element of the configuration. One whose name the grammar doesn't know is generic: it has the
// tag configurationKey or configurationValue, and any attribute.
class XFAConfigurationElementImpl : public XFANodeImpl {
public:
    XFA_CLASS_ID(32004, XFANodeImpl)

    using XFANodeImpl::XFANodeImpl;

    xqAtom getName() override; // without a "name", its element's
    bool canCreateChildByName(bool isLeaf, xqAtom name) override;
    XFATreeImpl* createChildByName(bool isLeaf, xqAtom name) override;
    bool isValidAttribute(XFATag tag, XFAReport report = XFAReport::no,
        const XFAAttributeImpl* value = nullptr) override;
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
};

// Holds other elements.
class XFAConfigurationKeyImpl final : public XFAConfigurationElementImpl {
public:
    XFA_CLASS_ID(32001, XFAConfigurationElementImpl)

    explicit XFAConfigurationKeyImpl(const XFANodeInit& init);
};

// A setting. Its type and its default depend on the element that it stands in.
class XFAConfigurationValueImpl : public XFAConfigurationElementImpl {
public:
    XFA_CLASS_ID(32002, XFAConfigurationElementImpl)

    using XFAConfigurationElementImpl::XFAConfigurationElementImpl;

    // A string, an integer or a keyword; the default where it has no text. Raises
    // XFAError::propertyNotFound when it stands nowhere, and malformedValue or invalidValue for a
    // bad text that was set after loading.
    XFAAttribute getValue();
    XFAAttribute getValueAndDefaultFlag(bool& usedDefault);
    xqString getValueString() { return getValue()->toString(); }
    XFAAttribute getDefaultValue();
    void setValue(const XFAAttribute& value);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

// `uri`: names a file, which is not opened here.
class XFAConfigurationUriImpl final : public XFAConfigurationValueImpl {
public:
    XFA_CLASS_ID(32005, XFAConfigurationValueImpl)

    using XFAConfigurationValueImpl::XFAConfigurationValueImpl;

    // Where a relative name is looked for first: the folder of the name that was loaded.
    xqString getBasePath() const;
    void setBasePath(const xqString& path) { basePath_ = path; }
    void copyBasePath(const XFAConfigurationUriImpl& other);
    xqString getFileName(); // of the file that is found; else the value as it is

    void setXMLNode(xqNodeImpl* xml) override;
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString loadedName_;
    std::optional<xqString> basePath_; // one that was set
};

using XFAConfigurationElement = xqRef<XFAConfigurationElementImpl>;
using XFAConfigurationValue = xqRef<XFAConfigurationValueImpl>;
using XFAConfigurationUri = xqRef<XFAConfigurationUriImpl>;

constexpr bool IsGenericConfigurationTag(XFATag tag)
{
    return tag == XFATag::configurationKey || tag == XFATag::configurationValue;
}

// The element of that name where the parent takes it, else a generic one.
XFANodeImpl* CreateConfigurationChild(XFANodeImpl& parent, bool isLeaf, xqAtom name);

// The setting that an expression such as "present.pdf.version" names from there. Null when the
// packet doesn't hold it: nothing is made.
XFAConfigurationValueImpl* FindXFASetting(XFANodeImpl& from, const xqString& expression);
