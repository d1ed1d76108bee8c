/*
 * Gives a group of fields a single value by turning its members on and off. Reading finds the
 * selected member and asks it; writing goes through all members, sets each one's state and then
 * sends one notification for the group. Scripts reach the same methods through small adapters,
 * which choose between text and typed values by a compatibility flag. The free functions at the
 * end let callers treat a field and a group alike.
 */
#include "forms/xfa/template/containers/excl_group.h"

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/template/containers/shortcuts.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"

namespace {

bool hasTextValues(const XFAExclGroupImpl& group)
{
    return group.hasCompatibilityFlag(XFACompatibilityFlag::v29Scripting);
}

// A member whose value is a line takes no text, and one with a boolean only some. The others have
// theirs all the same.
template <class Change> void sparingMisfits(Change change)
{
    try {
        change();
    } catch (const xqExFull& error) {
        if (error.getFirstMessageId() != XFAError::notApplicable)
            throw;
    }
}

// With v29Scripting a script sees text, so a group with nothing on reads as an empty string;
// without the flag it reads as null.
XFAScriptValue getScriptValue(XFAExclGroupImpl& group)
{
    return hasTextValues(group) ? XFAScriptValue(group.getRawValueText()) : group.getRawValue();
}

void setScriptValue(XFAExclGroupImpl& group, const XFAScriptValue& value)
{
    group.setRawValue(
        hasTextValues(group) ? XFAScript::textOf(value) : XFAScript::AnyText(value).text);
}

XFATreeList listMembers(XFAExclGroupImpl& group)
{
    return XFATreeListImpl::of(group.findChildren("field"_xa, XFABy::className));
}

XFAFieldImpl* selectedMember(XFAExclGroupImpl& group, std::optional<xqString> expression)
{
    if (expression)
        group.setSelectedMember(*expression);
    return group.getSelectedMember();
}

// Selecting changes two fields, the one that goes off and the one that comes on, so both must be
// accessible. A mere query passes at once. An expression that names nothing, or something outside
// the group, has no second field to check.
bool checkSelectedMemberAccess(XFAExclGroupImpl& group, std::optional<xqString> expression)
{
    if (!expression)
        return true;
    const XFAFieldImpl* selected = group.getSelectedMember();
    if (!group.checkAncestorPerms() || (selected && !selected->isSubtreeAccessible()))
        return false;
    const XFATree named = group.resolveNode(*expression, {.peekOnly = true});
    return !named || named->getParent() != &group || named->isSubtreeAccessible();
}

}

// The references keep the members alive, and the list stays the same, even if a change to one of
// them alters the children during a caller's loop.
std::vector<XFAField> XFAExclGroupImpl::getMembers()
{
    std::vector<XFAField> members;
    for (XFANodeImpl* child : children())
        if (auto* field = castObject<XFAFieldImpl>(child))
            members.emplace_back(field);
    return members;
}

// Without v34Rendering a member with a value goes before one that is null. If A is on but null and
// B is on with a value, B is the answer; with the flag it is A. If all that are on are null, the
// first of them is returned.
XFAFieldImpl* XFAExclGroupImpl::getSelectedMember()
{
    const bool takesNull = hasCompatibilityFlag(XFACompatibilityFlag::v34Rendering);
    XFAFieldImpl* firstOn = nullptr;
    for (const XFAField& member : getMembers()) {
        if (!member->isOn())
            continue;
        if (takesNull || !member->isNull())
            return member.get();
        if (!firstOn)
            firstOn = member.get();
    }
    return firstOn;
}

void XFAExclGroupImpl::setSelectedMember(const xqString& expression)
{
    const XFATree named = resolveNode(expression);
    // A name that leads nowhere or to no field gives null here, and a field of another group
    // equals none of the members: either way all go off.
    turnOn(castObject<XFAFieldImpl>(named.get()));
}

void XFAExclGroupImpl::turnOn(XFAFieldImpl* selected)
{
    const XFANode held(this);
    for (const XFAField& member : getMembers())
        sparingMisfits([&] { member->setOn(member.get() == selected); });
    // Sent once after the loop, when all members have their new state.
    notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

XFAScriptValue XFAExclGroupImpl::getRawValue()
{
    // A null group gives null without asking a member. The text variants below don't make this
    // test and go by the selected member alone.
    XFAFieldImpl* selected = isNull() ? nullptr : getSelectedMember();
    return selected ? selected->getRawValue() : XFAScriptValue(nullptr);
}

xqString XFAExclGroupImpl::getRawValueText()
{
    XFAFieldImpl* selected = getSelectedMember();
    return selected ? selected->getRawValueText() : xqString::getEmpty();
}

xqString XFAExclGroupImpl::getItemValue()
{
    XFAFieldImpl* selected = getSelectedMember();
    return selected ? selected->getItemValue() : xqString::getEmpty();
}

xqString XFAExclGroupImpl::getFormattedValue()
{
    XFAFieldImpl* selected = getSelectedMember();
    return selected ? selected->getFormattedValue() : xqString::getEmpty();
}

// With the on values "1" and "2", the text "2" turns the first member off and the second on. The
// text "9" turns both off, and then goes to the first member that has no on value, if there is
// one. This needs the whole loop first, since a later member may still match.
void XFAExclGroupImpl::setRawValue(const xqString& text)
{
    const XFANode held(this);
    bool isTaken = false;
    XFAField takesAnything;
    for (const XFAField& member : getMembers()) {
        const auto onValue = member->getOnValue();
        // Compares by way of the member's own content, so what counts as alike can depend on its
        // kind of value.
        const bool isOn
            = onValue && HoldsXFATextsAlike(PeekXFAValueContent(*member), *onValue, text);
        sparingMisfits([&] { member->setOn(isOn); });
        // Set even if the member refused to be turned on, so the text isn't handed to another one
        // instead.
        isTaken |= isOn;
        if (!onValue && !takesAnything)
            takesAnything = member;
    }
    if (!isTaken && takesAnything)
        sparingMisfits([&] { takesAnything->setRawValue(text); });
    notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

xqString GetXFARawValueText(XFANodeImpl& node)
{
    if (auto* group = castObject<XFAExclGroupImpl>(&node))
        return group->getRawValueText();
    auto* field = castObject<XFAFieldImpl>(&node);
    return field ? field->getRawValueText() : xqString();
}

void SetXFARawValue(XFANodeImpl& node, const xqString& text)
{
    if (auto* group = castObject<XFAExclGroupImpl>(&node))
        group->setRawValue(text);
    else if (auto* field = castObject<XFAFieldImpl>(&node))
        field->setRawValue(text);
}

const XFAScriptClass& XFAExclGroupImpl::scriptClass()
{
    using namespace XFAScript;
    using namespace XFAShortcuts;
    static const XFAScriptClass groupClass{"exclGroup", &XFANodeImpl::scriptClass(),
        withSharedProperties({
            property<getScriptValue, setScriptValue>("rawValue", {21}),
            // So that FormCalc can compare and assign a group by its name, as it does a field.
            property<getScriptValue, setScriptValue>("", {21, 9}),
            property<listMembers>("members", {21}),
            property<getNullTest, setNullTest>("mandatory", {21}),
            property<getMessage<XFATag::nullTest>, setMessage<XFATag::nullTest>>(
                "mandatoryMessage", {21}),
        }),
        withSharedMethods({
            method<selectedMember, checkSelectedMemberAccess>("selectedMember", {21}),
        })};
    return groupClass;
}
