/*
 * Picks, makes and replaces the content below a "value" element. Functions that peek leave the
 * tree as it is, while GetXFAValueContent() creates the elements that it needs. The default kind
 * of content comes from the widget of the owning field or draw, found through its "ui".
 */
#include "forms/xfa/template/content/value.h"

#include "forms/xfa/dom/model/model.h"

namespace {

// The two kinds name their limit differently, so replaceContent() has to translate it: a
// "maxChars" of 20 on text becomes a "maxLength" of 20 on exData.
std::optional<XFATag> limitAttributeOf(const XFANodeImpl* content)
{
    if (content && content->getTag() == XFATag::exData)
        return XFATag::maxLength;
    if (content && content->getTag() == XFATag::text)
        return XFATag::maxChars;
    return std::nullopt;
}

XFANodeImpl* peekChoice(XFANodeImpl& owner, XFATag tag)
{
    XFANodeImpl* property = owner.peekElement(tag);
    return property ? property->peekOneOfChild() : nullptr;
}

}

XFANodeImpl* PeekXFAValueContent(XFANodeImpl& owner)
{
    return peekChoice(owner, XFATag::value);
}

XFANodeImpl& GetXFAValueContent(XFANodeImpl& owner)
{
    return *owner.getElement(XFATag::value)->getOneOfChild();
}

XFANodeImpl* PeekXFAWidget(XFANodeImpl& owner)
{
    return peekChoice(owner, XFATag::ui);
}

XFATag XFAValueImpl::getDefaultChildTag()
{
    XFANodeImpl* owner = getParent();
    // Other owners, such as a caption, have no widget to ask and end up with text.
    XFANodeImpl* widget
        = owner && (owner->getTag() == XFATag::field || owner->getTag() == XFATag::draw)
        ? PeekXFAWidget(*owner)
        : nullptr;
    switch (widget ? widget->getTag() : XFATag::none) {
    case XFATag::choiceList:
        return widget->getEnum<XFAOpen>(XFATag::open) == XFAOpen::multiSelect ? XFATag::exData
                                                                              : XFATag::text;
    case XFATag::dateTimeEdit:
        return XFATag::dateTime;
    case XFATag::imageEdit:
        return XFATag::image;
    case XFATag::numericEdit:
        return XFATag::float_;
    case XFATag::textEdit:
        return widget->getFlag(XFATag::allowRichText) ? XFATag::exData : XFATag::text;
    default:
        return XFATag::text;
    }
}

XFANode XFAValueImpl::createChildNode(XFATag tag, std::size_t occurrence, Attach attach)
{
    const XFANode content = XFAProtoableNodeImpl::createChildNode(tag, occurrence, attach);
    if (content && content->getTag() == XFATag::exData) {
        // The type belongs to making the node, so peers aren't told of it as a change.
        const PeerNotificationMute mute(*content);
        content->setXMLAttribute("contentType"_xa, "text/html"_xa);
    }
    return content;
}

XFANode XFAValueImpl::replaceContent(XFATag tag)
{
    XFANodeImpl* old = peekOneOfChild();
    const XFANode content = requireModel().createNode(tag);
    // The limit is read while the old content is still in place, before setOneOfChild() puts the
    // new one there. It is copied only if it was set and both kinds have one.
    if (const auto from = limitAttributeOf(old), to = limitAttributeOf(content.get()); from && to)
        if (const XFAAttribute limit = old->peekAttribute(*from))
            content->setAttribute(limit, *to);
    setOneOfChild(content.get());
    return content;
}
