/*
 * Answers what a field's widget and content mean for its size and for its state as a button.
 * Whether a button is on isn't stored apart: isOn() compares the field's value with the text of an
 * item, and setOn() writes such a text as the value. Items are found by position through
 * getCheckButtonValue().
 */
#include "forms/xfa/template/fields/field.h"

#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"

namespace {

// A value can be equal to one of these; a picture says nothing of the state of a button.
bool isStateKind(XFATag item)
{
    using enum XFATag;
    constexpr XFATag kinds[] = {text, integer, decimal, float_, boolean, date, time, dateTime};
    return std::ranges::count(kinds, item) > 0;
}

}

bool XFAFieldImpl::isProperty() const
{
    return getParent() && getParent()->isKindOf(XFAExclGroupImpl::classId);
}

bool XFAFieldImpl::canGrowWidth()
{
    XFANodeImpl* widget = PeekXFAWidget(*this);
    switch (widget ? widget->getTag() : XFATag::none) {
    case XFATag::barcode:
    case XFATag::choiceList:
        return false;
    case XFATag::exObject:
        return widget->getText(XFATag::classId) == xfaSWFPlayerClassId
            && !hasCompatibilityFlag(XFACompatibilityFlag::v32Layout);
    default:
        const XFANodeImpl* content = PeekXFAValueContent(*this);
        // Without content nothing forbids growing; an arc or a rectangle does.
        return !content
            || (content->getTag() != XFATag::arc && content->getTag() != XFATag::rectangle);
    }
}

bool XFAFieldImpl::isWidthGrowable()
{
    return XFAContainerImpl::isWidthGrowable() || isChoiceWithout(XFATag::w);
}

bool XFAFieldImpl::isHeightGrowable()
{
    return XFAContainerImpl::isHeightGrowable() || isChoiceWithout(XFATag::h);
}

// A drop-down or list keeps its size whatever is chosen. But where nobody has stated one, it has
// room for its value and its items.
bool XFAFieldImpl::isChoiceWithout(XFATag size)
{
    return GetXFATag(PeekXFAWidget(*this)) == XFATag::choiceList && !isPropertySpecified(size);
}

void XFAFieldImpl::setNull(bool isNull, bool notifies)
{
    // A field without content has nothing to clear, and going on would create a "value" just for
    // that.
    if (isNull && !PeekXFAValueContent(*this))
        return;
    if (auto* content = castObject<XFAContentImpl>(&GetXFAValueContent(*this)))
        content->setNull(isNull, {.notifies = notifies});
}

std::optional<xqString> XFAFieldImpl::getCheckButtonValue(std::size_t which)
{
    XFANodeImpl* widget = PeekXFAWidget(*this);
    if (GetXFATag(widget) != XFATag::checkButton)
        return std::nullopt;
    const XFANodeImpl* items = peekElement(XFATag::items);
    if (!isProperty() && (!items || !items->hasChildren())) {
        // These stand in when a button outside an exclusion group has no items. The array is
        // indexed unchecked, so which must be below 3.
        constexpr const char* unnamed[] = {"1", "0", "2"};
        return unnamed[which];
    }
    for (XFANodeImpl* item = items ? items->getFirstChild() : nullptr; item;
         item = item->getNextSibling())
        if (isStateKind(item->getTag()) && which-- == 0)
            return ConcatStrings(
                xqString::getEmpty(), static_cast<XFAContentImpl*>(item)->getValue());
    return std::nullopt;
}

bool XFAFieldImpl::isOn()
{
    const auto onValue = getOnValue();
    if (!onValue)
        return !isNull();
    if (onValue->isEmpty() && GetXFATag(getParent()) == XFATag::exclGroup)
        return false; // or no other button could be chosen
    const xqString value = getItemValue();
    // The value may be stored in another form than the item, so its formatted text may match as
    // well. An empty value is compared only as it is.
    return value == *onValue || (!value.isEmpty() && getFormattedValue() == *onValue);
}

void XFAFieldImpl::setOn(bool isOn)
{
    // A button without an off value is turned off by clearing it; without an on value, turning it
    // on does nothing.
    if (const auto value = isOn ? getOnValue() : getOffValue())
        setRawValue(*value);
    else if (!isOn)
        setNull(true);
}

XFANodeImpl* XFAFieldImpl::findParentSubform()
{
    XFANodeImpl* nearest = nullptr;
    for (XFANodeImpl* ancestor = getParent(); ancestor; ancestor = ancestor->getParent()) {
        if (ancestor->getTag() != XFATag::subform)
            continue;
        // A subform with scope "none" wins over nearer ones. If it holds another subform with the
        // field inside, the outer one is returned; the nearest serves only when no ancestor has
        // that scope.
        if (ancestor->getEnum<XFAScope>(XFATag::scope) == XFAScope::none)
            return ancestor;
        if (!nearest)
            nearest = ancestor;
    }
    return nearest;
}
