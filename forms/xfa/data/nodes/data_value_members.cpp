/*
 * Turns values from elements into attributes and back, creates and copies them, prepares them for
 * saving and offers them to scripts. A conversion reads the value first, gives the node its new
 * XML and only then drops or fills what remains, so the node itself lives on with its identity.
 * Children made by name become attributes where possible, because the text of an inner element
 * would join the value. Script access goes through small functions that map the null state to the
 * script's null.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

XFAScriptValue getScriptValue(XFADataValueImpl& node)
{
    return node.isNull() ? XFAScriptValue(nullptr) : XFAScriptValue(node.getValue());
}

void setScriptValue(XFADataValueImpl& node, const XFAScriptValue& value)
{
    // Both make the value null instead of storing a text; how the XML shows that depends on the
    // type of null.
    if (value.isNull() || value.isEmpty())
        node.setNull(true);
    else
        node.setValue(value.toString(true));
}

// Needed since a pointer to the member would lose the default for Notify, and the property has
// only one argument to give.
void setNull(XFADataValueImpl& node, bool isNull)
{
    node.setNull(isNull);
}

}

void XFADataValueImpl::setContains(const xqString& contains)
{
    // Checked before the early return, so a wrong word raises the error even if there would be
    // nothing to do.
    if (contains != "data" && contains != "metaData")
        ThrowXFAError(XFAError::malformedValue, {contains, "contains"});
    if (!getXMLNode() || contains == getContains())
        return;
    const XFANode held(this);
    // Done while the XML is still the old one; either conversion replaces it.
    if (XFADataModelImpl* model = getDataModel())
        model->forgetKeys();
    if (isMetadata())
        convertToData();
    else
        convertToMetadata();
}

void XFADataValueImpl::convertToData()
{
    const xqAttr attribute = castObject<xqAttrImpl>(getXMLNode());
    // Null state and value are read while the attribute is still the node's XML. Afterwards they
    // would come from the new, empty element.
    const bool wasNull = isNull();
    const xqString value = getValue();
    xqElementImpl* owner = attribute->getOwnerElement();
    const xqElement element = requireModel().createElementXMLNode(getName(), owner, ""_xa, true);
    if (owner)
        owner->removeAttributeNode(attribute.get());
    setXMLNode(element.get());
    // The owner's text may have been its whole value and now has an element beside it. For "<a
    // b='1'>5</a>" the text "5" needs a node, or a's value would lose it.
    if (auto* parent = castObject<XFADataValueImpl>(getParent()))
        parent->adoptLooseText();
    // A null value is restored without telling the peers, another one with a notification.
    if (wasNull)
        setNull(true, Notify::no);
    else
        setValue(value);
}

void XFADataValueImpl::convertToMetadata()
{
    const xqNode xml = getXMLNode();
    const xqElement owner = asElement(xml->getParentNode());
    // The first reason that holds is reported. An attribute needs an owner and a name, and it
    // can't hold values of its own. Nothing has been changed yet when this throws.
    if (const std::uint16_t reason = !owner ? XFAError::noParentElement
            : hasChildren()                 ? XFAError::valueHasValues
            : getName().isEmpty()           ? XFAError::valueWithoutName
                                            : 0)
        ThrowXFAError(XFAError::notApplicable,
            {"setContains", getClassName().view(), xqString::fromResource(reason)});

    // Formatted here because the attribute is created with its final text and no setValue follows.
    const xqString stored = formatWithPicture(getValue());
    // An element has one attribute of a name.
    if (XFANodeImpl* namesake = ofXMLNode(owner->getAttributeNodeNS(""_xa, getName())))
        namesake->remove();
    // The node moves to the attribute first, so the element removed next is no longer its XML. The
    // local reference keeps that element until then.
    setXMLNode(requireModel().createAttributeXMLNode(getName(), *owner, ""_xa, stored).get());
    owner->removeChild(xml.get());
}

void XFADataValueImpl::setContentType(const xqString& type)
{
    if (!getXMLElement())
        ThrowEngineError(XFAError::contentTypeNeedsElement);
    // An attribute from any version of the data namespace is reused, so that no second one appears
    // beside it.
    if (xqAttrImpl* attribute = FindDataAttribute(getXMLNode(), "contentType"_xa))
        attribute->setNodeValue(type);
    else
        getXMLElement()->setAttributeNS(
            GetXFADataNamespace(), "xfa:contentType"_xa, InternAtom(type));
}

xqString XFADataValueImpl::getHref() const
{
    return getXMLElement() ? xqString(getXMLElement()->getAttribute("href"_xa))
                           : xqString::getEmpty();
}

xqNodeImpl* XFADataValueImpl::findXHTMLRoot() const
{
    xqNodeImpl* xml = getXMLNode();
    // Either the node itself or its first XHTML child. Nothing deeper is searched.
    if (!xml || IsXHTML(xml))
        return xml;
    for (xml = xml->getFirstChild(); xml && !IsXHTML(xml);)
        xml = xml->getNextSibling();
    return xml;
}

// The text of an element inside would be part of the value: what a reference leads to below a value
// is an attribute, such as the currency of an amount.
XFATreeImpl* XFADataValueImpl::createChildByName(bool isLeaf, xqAtom name)
{
    XFADataModelImpl* model = getDataModel();
    xqElementImpl* element = getXMLElement();
    // The usual way is kept for groups, for children that the description knows, and where an
    // attribute of that name exists already or none can be made.
    if (!isLeaf || !model || !element || FindDescriptionOfNewChild(*this, name)
        || element->getAttributeNodeNS(""_xa, name))
        return requireModel().createNode(XFATag::dataValue, this, name, ""_xa, true).get();
    const xqAttr attribute
        = model->createAttributeXMLNode(name, *element, ""_xa, xqString::getEmpty());
    const XFADataNode value = model->newNode(XFATag::dataValue, *attribute, this);
    // Reported by hand. As the child is metadata, it changes neither the text nor the null state
    // of this value.
    noteChildAdded(*value);
    return value.get();
}

XFANode XFADataValueImpl::clone(XFANodeImpl* parent, XFADepth depth)
{
    XFADataModelImpl* model = getDataModel();
    const xqNodeImpl* xml = getXMLNode();
    if (!model || !xml || !xml->getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    // The only text of an element is its value, not a child, so even a shallow copy has to take it
    // along.
    const bool isDeep = depth == XFADepth::deep || getValueNode();
    const xqNode copiedXML = xml->getOwnerDocument()->importNode(*xml, isDeep);
    const auto copy = makeRef<XFADataValueImpl>(XFANodeInit{nullptr, model, copiedXML.get()});
    copy->setTreeName(getNameOverride());
    // The imported XML has no nodes yet. They are built before the copy gets a parent, which
    // therefore receives it complete.
    if (isDeep)
        model->loadContentOf(*copy);
    if (parent)
        parent->appendChild(*copy);
    return copy;
}

bool XFADataValueImpl::isProperty() const
{
    // A value inside a value. The climb that ends the null state of outer values relies on this.
    return getParent() && getParent()->getTag() == XFATag::dataValue;
}

XFAPropertyType XFADataValueImpl::getPropertyType(XFATag tag)
{
    return isMetadata() ? XFAPropertyType::invalid : XFANodeImpl::getPropertyType(tag);
}

void XFADataValueImpl::prepareSave(bool)
{
    if (const xqElementImpl* element = getXMLElement();
        element && !getDescription() && !isMarked()) {
        // Inside a value, a loader takes everything for one.
        const xqNodeImpl* first = SkipToContent(element->getFirstChild());
        // An outer value with nothing but elements inside would be read back as a group:
        // "<a><b>1</b></a>" is declared a "dataValue", while "<a>1</a>" and "<a>x<b>1</b></a>"
        // show by their text what they are.
        const bool looksLikeGroup
            = first && !isProperty() && !isRichText() && !IsXHTML(first) && !HasTextChild(*element);
        declareKind(looksLikeGroup ? "dataValue"_xa : xqAtom());
    }
    for (XFANodeImpl* child : children())
        child->prepareSave(false);
}

const XFAScriptClass& XFADataValueImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince always{10, 9};
    // Built once, at the first call. The empty name leads to the same pair of functions as
    // "value". The setter of "isNull" is written ::setNull because the plain name would find the
    // member here.
    static const XFAScriptClass valueClass{"dataValue", &XFANodeImpl::scriptClass(),
        {
            ofKind(XFAScriptValue::Kind::string,
                property<getScriptValue, setScriptValue>("value", always)),
            ofKind(
                XFAScriptValue::Kind::string, property<getScriptValue, setScriptValue>("", always)),
            property<&XFADataValueImpl::getContains, &XFADataValueImpl::setContains>(
                "contains", always),
            property<&XFADataValueImpl::getContentType, &XFADataValueImpl::setContentType>(
                "contentType", always),
            property<&XFADataValueImpl::isNull, ::setNull>("isNull", always),
        }};
    return valueClass;
}
