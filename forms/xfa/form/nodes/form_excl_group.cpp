/*
 * Keeps a group of mutually exclusive fields and the data bound to it in agreement. A single data
 * value is loaded through setRawValue and saved from getItemValue, while a group bound to
 * something else leaves the values with its members. A change inside a member arrives at
 * notifyPeers, which turns the other members off before the base class passes the event on.
 */
#include "forms/xfa/form/nodes/form_excl_group.h"

#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/template/fields/field.h"

XFAFormExclGroupImpl::XFAFormExclGroupImpl(const XFANodeInit& init)
    : XFAExclGroupImpl(init)
    , XFADataBinding(static_cast<XFANodeImpl&>(*this))
{
}

bool XFAFormExclGroupImpl::isNull()
{
    // A data group is no data value, so the cast gives null and the members decide.
    auto* value = castObject<XFADataValueImpl>(getBoundData());
    return value ? value->isNull() : isValueNull();
}

bool XFAFormExclGroupImpl::isValueNull()
{
    return std::ranges::all_of(
        getMembers(), [](const XFAField& member) { return member->isNull(); });
}

bool XFAFormExclGroupImpl::hasOwnValue() const
{
    return castObject<XFADataValueImpl>(getBoundData()) || getEncryptedBinding();
}

bool XFAFormExclGroupImpl::isSelected(XFAFieldImpl& member)
{
    // Without a value of the group's own the object itself is compared, so of two members that
    // share an on value just one counts as selected.
    return hasOwnValue() ? member.isOn() : getSelectedMember() == &member;
}

void XFAFormExclGroupImpl::select(XFAFieldImpl& member)
{
    // A member without an on value sets the group to the empty text.
    if (hasOwnValue())
        setRawValue(member.getOnValue().value_or(xqString::getEmpty()));
    else
        turnOn(&member);
}

void XFAFormExclGroupImpl::execEvent(const xqString& activity)
{
    if (XFAFormModelImpl* form = XFAFormModelImpl::of(this))
        form->executeEvent(activity, this);
}

bool XFAFormExclGroupImpl::validate()
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(this);
    return !form || form->isValid(this, XFADepth::deep);
}

void XFAFormExclGroupImpl::loadValueFromData(XFADataNodeImpl& data, bool)
{
    if (auto* value = castObject<XFADataValueImpl>(&data))
        setRawValue(value->getValue());
}

void XFAFormExclGroupImpl::saveValueToData(XFADataNodeImpl& data)
{
    auto* value = castObject<XFADataValueImpl>(&data);
    // Members that are all off are saved as null, not as an empty text. Data of another kind is
    // left alone.
    if (value && isValueNull())
        value->setNull(true);
    else if (value)
        value->setValue(getItemValue());
}

void XFAFormExclGroupImpl::turnOthersOff(XFANodeImpl& content)
{
    // The text of a caption or an item says nothing of who is on.
    const XFANodeImpl* value = content.getParent();
    // In a caption the value's parent is the caption, not a field, so this ends with null.
    auto* field = value && value->getTag() == XFATag::value
        ? castObject<XFAFieldImpl>(value->getParent())
        : nullptr;
    const auto onValue = field ? field->getOnValue() : std::nullopt;
    if (!onValue || !field->isOn())
        return;
    // Turning on a member for "1" turns off one for "2", but another one for "1" stays on, and one
    // without an on value is skipped.
    for (const XFAField& member : getMembers())
        if (const auto other = member->getOnValue(); other && *other != *onValue)
            member->setOn(false);
}

void XFAFormExclGroupImpl::notifyPeers(
    std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (!getModel() || getModel()->isLoading())
        return;
    // Scripts or peers may drop the last other reference to the group while this runs.
    const XFANode held(this);
    noteValidateChange(object);
    // Two whose off value is their on value would turn each other off for ever.
    if (auto* content = castObject<XFANodeImpl>(object); content && content->isContentNode()
        && event == XFANotification::childValueChanged && !isExcluding_) {
        const Scoped excluding(isExcluding_, true);
        turnOthersOff(*content);
    }
    XFAExclGroupImpl::notifyPeers(event, argument, object);
}
