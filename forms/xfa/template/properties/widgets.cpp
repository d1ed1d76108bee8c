/*
 * Supplies defaults for a field's or draw's widgets that depend on what surrounds them. A ui
 * without a child looks at the content of its parent's value, and a textEdit looks past the ui at
 * the element that owns it. Whatever these rules don't settle goes to the base class.
 */
#include "forms/xfa/template/properties/widgets.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/template/content/value.h"

XFATag GetXFAWidgetFor(XFATag content)
{
    using enum XFATag;
    switch (content) {
    case date:
    case dateTime:
    case time:
        return dateTimeEdit;
    case decimal:
    case float_:
    case integer:
        return numericEdit;
    case boolean:
        return checkButton;
    case text:
        return textEdit;
    case image:
        return imageEdit;
    default:
        return defaultUi;
    }
}

XFATag XFAUIImpl::getDefaultChildTag()
{
    using enum XFATag;
    // A parent that has no value element as a property offers nothing to choose by.
    if (!getParent() || getParent()->getPropertyType(value) != XFAPropertyType::element)
        return defaultUi;
    return GetXFAWidgetFor(
        getParent()->peekElementOrDefault(value)->peekOneOfChildOrDefault()->getTag());
}

// An empty multiLine counts as left out, so it gets the default that depends on the owner.
XFAAttribute XFATextEditImpl::createAttributeValue(XFATag tag, const xqString& text)
{
    return tag == XFATag::multiLine && text.isEmpty()
        ? getDefaultAttribute(tag)
        : XFAProtoableNodeImpl::createAttributeValue(tag, text);
}

XFAAttribute XFATextEditImpl::getDefaultAttribute(XFATag tag)
{
    XFANodeImpl* owner = getParent() ? getParent()->getParent() : nullptr;
    const XFATag kind = owner ? owner->getTag() : XFATag::none;
    // Comes before the look at the content, so a field has one line even with an exData; for
    // multiLine the exData below matters in a draw alone.
    if (tag == XFATag::multiLine && kind == XFATag::field)
        return XFAEnumImpl::fromBoolean(false);
    if ((tag == XFATag::multiLine || tag == XFATag::allowRichText)
        && (kind == XFATag::field || kind == XFATag::draw)
        && owner->isPropertySpecified(XFATag::value))
        if (const XFANodeImpl* content = PeekXFAValueContent(*owner);
            content && content->getTag() == XFATag::exData)
            return XFAEnumImpl::fromBoolean(true);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

XFAAttribute XFAButtonImpl::getDefaultAttribute(XFATag tag)
{
    // Holds for version 2.5 alone; versions before and after it take the base class's default.
    if (tag == XFATag::highlight && requireModel().getVersion() == 25)
        return XFAEnumImpl::of(XFAHighlight::push);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}
