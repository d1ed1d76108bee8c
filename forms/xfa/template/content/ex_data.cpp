/*
 * Reads and writes a value that may be plain text, rich text or a list. Reading goes by the class
 * of the child node, while writing goes by "contentType", so the two must be kept in step. Text
 * from scripts and fields enters by setValueText, lists by setValues, and XML by adoptXMLContent,
 * which loadXML uses too. Changes that take several steps are muted, so that peers don't see the
 * state between them.
 */
#include "forms/xfa/template/content/ex_data.h"

#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/dom/kinds/multi_select_node.h"
#include "forms/xfa/dom/kinds/rich_text_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/template/content/content_members.h"

namespace {

xqString readContent(XFANodeImpl* content, XFAExDataReading how)
{
    if (const auto* rich = castObject<XFARichTextNodeImpl>(content))
        return how.asXML ? rich->getXMLText(how.omitsDeclaration)
                         : rich->getPlainText(XFARichTextNodeImpl::Spaces{how.keepsSpaces});
    if (const auto* list = castObject<XFAXMLMultiSelectNodeImpl>(content))
        return how.asXML ? list->getXMLText(how.omitsDeclaration) : list->getValueText();
    const auto* text = castObject<XFATextNodeImpl>(content);
    // The caller has dealt with null already, so a missing child is read as empty, not as null.
    return text ? text->getValue() : xqString::getEmpty();
}

xqNodeImpl* firstElementIn(const xqNodeImpl& parent)
{
    // Passes over text and comments before the element; null if there is none.
    xqNodeImpl* child = parent.getFirstChild();
    while (child && !child->isElement())
        child = child->getNextSibling();
    return child;
}

// Named after the field, where XML allows that.
xqElement makeListElement(XFANodeImpl& exData)
{
    // The nearest container may be several levels up, since the elements between are no
    // containers.
    XFANodeImpl* container = exData.getParent();
    while (container && !container->isContainer())
        container = container->getParent();
    xqDocumentImpl& document = exData.requireModel().documentFor(exData.getXMLNode());
    try {
        if (container && !container->getName().isEmpty())
            return document.createElementNS(""_xa, container->getName());
    } catch (const xqExFull&) {
    }
    // Used when no container has a name, and when createElementNS has thrown for a name that XML
    // doesn't allow.
    return document.createElementNS(""_xa, "items"_xa);
}

XFANode makeNodeFor(XFANodeImpl& exData, XFATag tag, xqNodeImpl& xml)
{
    XFAModelImpl& model = exData.requireModel();
    // Wraps XML that exists already. The node gets no parent here, so the caller has to append it.
    const XFANode node = model.getSchema()->createNode(tag, &model, nullptr, {false});
    node->setXMLNode(&xml);
    return node;
}

xqString getScriptValue(XFAExDataImpl& exData)
{
    // Scripts get the white space of the markup only under this flag, whereas getValue always
    // keeps it.
    return exData.getValueText(
        {.keepsSpaces = exData.hasCompatibilityFlag(XFACompatibilityFlag::v28Scripting)});
}

}

void CheckRichTextVersion(XFANodeImpl& exData, XFANodeImpl& richText)
{
    // The node must be rich text, as the cast doesn't check it. A version that is too low only
    // brings a warning; the content stays.
    const XFAVersion required = static_cast<XFARichTextNodeImpl&>(richText).getRequiredVersion();
    if (exData.judgeVersion({required, 0}, XFAReport::yes) != XFAVersionVerdict::allowed)
        exData.logError(MakeXFAError(
            XFAError::elementNotInVersion, {"", richText.getClassName().view()}, xfaWarning));
}

xqString XFAExDataImpl::getValueText(XFAExDataReading how)
{
    if (isNull())
        return {};
    const xqString text = readContent(peekOneOfChild(), how);
    // The owner is two levels up, as in a field, its value and this element. Markup is returned
    // uncut, since cutting it could split a tag, and outside a field "maxLength" has no effect.
    const XFANodeImpl* owner = getParent() ? getParent()->getParent() : nullptr;
    if (how.asXML || !owner || owner->getTag() != XFATag::field)
        return text;
    return LimitXFAText(text, getInteger(XFATag::maxLength));
}

std::vector<xqString> XFAExDataImpl::getValues()
{
    if (isNull())
        return {};
    if (const auto* list = castObject<XFAXMLMultiSelectNodeImpl>(peekOneOfChild()))
        return list->getValues();
    return {getValue()};
}

void XFAExDataImpl::setValueText(const xqString& text)
{
    const XFANode held(this);
    const xqString type = getText(XFATag::contentType);
    if (type == "text/xml") {
        std::vector<xqString> lines;
        // "red\nblue" becomes the two values "red" and "blue".
        for (std::size_t position = 0; const auto line = text.nextToken("\n"_xq, position);)
            lines.push_back(*line);
        return setValues(lines);
    }
    // The markup is about to be replaced by plain text, so the type must stop promising it. Other
    // types stay as they are.
    if (type == "text/html" || type.isEmpty())
        setText("text/plain"_xq, XFATag::contentType);
    // The base class keeps only a text child, so a rich text node is removed here.
    setValue(text);
}

void XFAExDataImpl::removeChildren()
{
    while (hasChildren())
        getLastChild()->remove();
}

void XFAExDataImpl::setValues(std::span<const xqString> values)
{
    // Both methods test the same attribute, so the call back to setValueText can't return here: it
    // comes to setValues only for "text/xml".
    if (!holdsList())
        return setValueText(values.empty() ? xqString() : values.front());
    const XFANode held(this);
    if (getModel())
        getModel()->contentWillChange(*this);
    removeNil();
    XFAXMLMultiSelectNode list = castObject<XFAXMLMultiSelectNodeImpl>(getFirstChild());
    if (!list) {
        // Peers don't hear of the moment without children. The mute ends with this block, before
        // the values are set.
        const PeerNotificationMute mute(*this);
        removeChildren();
        const XFANode made = makeNodeFor(*this, XFATag::hashXML, *makeListElement(*this));
        appendChildImpl(*made, XFAValidate::no);
        list = castObject<XFAXMLMultiSelectNodeImpl>(made.get());
    }
    list->setValues(values);
}

bool XFAExDataImpl::isSameValue(XFAContentImpl& other)
{
    auto* exData = castObject<XFAExDataImpl>(&other);
    // Reading as markup makes two rich texts with the same words but other formatting differ, and
    // also keeps "maxLength" from cutting them before they are compared.
    constexpr XFAExDataReading asStored{true, true, true};
    return exData && IsSameXFAText(getValueText(asStored), exData->getValueText(asStored));
}

void XFAExDataImpl::loadXML(xqStreamFile& stream, bool ignoresRoot, XFALoadMode)
{
    const XFANode held(this);
    // Parsed before anything is removed, so that if this throws, the old content is still there.
    const xqElement fragment = ParseXMLFragment(requireModel().documentFor(getXMLNode()), stream);
    removeChildren();
    xqNode content = firstElementIn(*fragment);
    // For <a><b/></a>, this takes b instead of a. If a has no element inside, nothing is adopted
    // and the content stays empty.
    if (content && ignoresRoot)
        content = firstElementIn(*content);
    if (content)
        adoptXMLContent(*content);
}

void XFAExDataImpl::adoptXMLContent(xqNodeImpl& xml, bool keepsDefault)
{
    const XFANode held(this);
    if (getModel())
        getModel()->contentWillChange(*this);
    // Noted before the changes below, which may themselves end the default state.
    const bool staysDefault = keepsDefault && isDefault();
    // Marking it again would not bring back the marks of its ancestors.
    const auto setType = [&](xqAtom type) {
        if (staysDefault)
            setXMLAttribute("contentType"_xa, type);
        else
            setText(type, XFATag::contentType);
    };
    XFATag tag = XFATag::hashText;
    {
        const PeerNotificationMute mute(*this);
        removeNil();
        // The name alone is enough, so a body without the XHTML namespace is rich text too. This
        // comes before the list test and sets the type to "text/html" even where it was
        // "text/xml".
        if (xml.getNamespaceURI().view() == XFANamespace::xhtml || xml.getNodeName() == "body"_xa
            || xml.getNodeName() == "xhtml"_xa) {
            tag = XFATag::hashXHTML;
            setType("text/html"_xa);
        } else if (holdsList())
            tag = XFATag::hashXML;
        else if (getText(XFATag::contentType) == "text/html")
            setType(""_xa);
        // Only a text node can be plain content. Leaving here keeps the old children and sends no
        // notification.
        if (tag == XFATag::hashText && !xml.isText())
            return logError(MakeXFAError(XFAError::elementCannotHold,
                {getClassName().view(), xml.getNodeName().view()}, xfaWarning));

        const XFANode content = makeNodeFor(*this, tag, xml);
        removeChildren();
        // Marked before the append, so that whatever looks at the node on its way in sees a
        // default already.
        if (staysDefault)
            content->makeDefault();
        appendChildImpl(*content, XFAValidate::no);
        if (!staysDefault)
            content->makeNonDefault(XFADepth::deep);
        if (tag == XFATag::hashXHTML && getAppModel()
            && getAppModel()->settings.checksRichTextVersion)
            CheckRichTextVersion(*this, *content);
    }
    // Has to stand after the block, where the mute has ended; this is the one notification for the
    // whole change.
    notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

void XFAExDataImpl::prefixReferences(const xqString& prefix, std::vector<xqAtom>* ids)
{
    // Plain text and lists are left as they are.
    if (auto* rich = castObject<XFARichTextNodeImpl>(peekOneOfChild()))
        rich->qualifyEmbeds(prefix, ids);
}

const XFAScriptClass& XFAExDataImpl::scriptClass()
{
    return GetContentScriptClass<getScriptValue, &XFAExDataImpl::setValueText>("exData");
}
