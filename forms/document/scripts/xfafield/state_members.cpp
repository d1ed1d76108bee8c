/*
 * Scripts read and set how a field is shown, turned and marked, and whether the person may or must
 * fill it in. The form keeps visibility as one DisplayState, but scripts see it as the separate
 * properties hidden and print, so Showing splits the state into a screen half and a paper half and
 * joins them again. General properties do nothing when the call yields no field, whereas those of
 * one kind of widget go through requireComboBox or requireWidgetWith, which fail the call. Setters
 * run RequireXFAFieldChange before they read the script's value.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/properties/rotate.h"
#include "forms/xfa/template/queries/display_state.h"

#include <cmath>

namespace {

using enum AESXFAField::Lookup;

// Screen and paper

struct Showing {
    explicit Showing(DisplayState state)
        : onScreen(state == DisplayState::visible || state == DisplayState::shownOnly)
        , onPaper(state == DisplayState::visible || state == DisplayState::printedOnly)
    {
    }
    // Inverse of the constructor: each of the four pairs of halves has its own state, so changing
    // one half never loses the other.
    DisplayState state() const
    {
        if (onScreen)
            return onPaper ? DisplayState::visible : DisplayState::shownOnly;
        return onPaper ? DisplayState::printedOnly : DisplayState::hidden;
    }

    bool onScreen;
    bool onPaper;
};

// The first argument picks the half and the second flips it: hidden reads onScreen inverted, so a
// field in state shownOnly has onScreen true and answers false.
template <bool Showing::*half, bool isInverse> void getHalf(ScriptCall& call)
{
    if (const XFAField field = XFAFieldParts(call, valuedMember).field)
        call.answer(Showing(GetDisplayState(field)).*half != isInverse);
}

template <bool Showing::*half, bool isInverse> void setHalf(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    // Undoes the flip of getHalf: hidden = true becomes shows = false.
    const bool shows = call.toBool() != isInverse;
    const XFAField field = XFAFieldParts(call).field;
    if (!field)
        return;
    // The exchange stores the new half and returns the old one, so the state is written only when
    // it differs. Setting hidden on a visible field clears the screen half alone and gives
    // printedOnly; print must be set to false as well to reach DisplayState::hidden.
    if (Showing showing(GetDisplayState(field)); std::exchange(showing.*half, shows) != shows)
        SetDisplayState(*field, showing.state());
}

// What is only printed counts as visible.
void getDisplay(ScriptCall& call)
{
    if (const XFAField field = XFAFieldParts(call, valuedMember).field) {
        const DisplayState state = GetDisplayState(field);
        // The enum's numbers go out to scripts here and come back in setDisplay, so renumbering
        // DisplayState would change what scripts see.
        call.answer(state == DisplayState::printedOnly ? 0 : static_cast<std::int32_t>(state));
    }
}

void setDisplay(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const std::int32_t code = call.toInt();
    // This takes printedOnly to be the highest value of the enum; a state added after it would be
    // refused. The range must be checked before the cast below.
    if (code < 0 || code > static_cast<std::int32_t>(DisplayState::printedOnly))
        FailScriptCall(ScriptError::outOfRange);
    if (const XFAField field = XFAFieldParts(call).field)
        SetDisplayState(*field, static_cast<DisplayState>(code));
}

void getRotation(ScriptCall& call)
{
    if (const XFAField field = XFAFieldParts(call, valuedMember).field) {
        const XFAAttribute rotation = field->getAttribute(XFATag::rotate);
        // The fraction is dropped, not rounded: 89.6 answers 89.
        call.answer(std::trunc(
            static_cast<const XFARotateImpl&>(*rotation).getAngle().getDegreesFraction()));
    }
}

void setRotation(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    // A string such as "90" is refused here, even if there is no field to turn.
    if (call.type() != ScriptType::number)
        FailScriptCall(ScriptError::wrongType);
    // Set before the field is looked up and the number converted, so that it covers errors from
    // both.
    call.reportHostErrorsAs(ScriptError::cannotGet);
    const XFAField field = XFAFieldParts(call).field;
    const std::int32_t angle = call.toInt();
    // Leaves 0, 90, 180 and 270; 45 and 360 are refused. Without a field the angle is not judged
    // and nothing happens.
    if (field && (angle < 0 || angle > 270 || angle % 90 != 0))
        FailScriptCall(ScriptError::cannotGet);
    if (field)
        field->setText(xqString(std::to_string(angle)), XFATag::rotate);
}

// What the person may do. A radio button also has that of its group.

bool forbidsChanges(XFANodeImpl* node)
{
    // Null, as for a field without a group, and nodes that are no containers count as open.
    auto* container = castObject<XFAContainerImpl>(node);
    const XFAAccess access = container ? container->getEffectiveAccess() : XFAAccess::open;
    return access == XFAAccess::protected_ || access == XFAAccess::readOnly;
}

void getReadOnly(ScriptCall& call)
{
    if (const XFAFieldParts parts{call, valuedMember})
        call.answer(forbidsChanges(parts.field.get()) || forbidsChanges(parts.getGroup()));
}

void setReadOnly(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const XFAAccess access = call.toBool() ? XFAAccess::readOnly : XFAAccess::open;
    // Only the field's own access is written. A radio button whose group forbids changes still
    // answers true after this is set to false.
    if (const XFAField field = XFAFieldParts(call).field)
        field->setEnum(access, XFATag::access);
}

bool needsValue(XFANodeImpl* node)
{
    // A node without validate needs no value, and neither does one whose nullTest is at a level
    // other than error.
    XFANodeImpl* tests = PeekXFAPath(node, {XFATag::validate});
    return tests && tests->getEnum<XFATestLevel>(XFATag::nullTest) == XFATestLevel::error;
}

void getRequired(ScriptCall& call)
{
    const XFAFieldParts parts{call, valuedMember};
    // Buttons hold no value to require, so both reading and setting fail for them.
    if (parts.is(XFATag::button))
        call.fail();
    if (parts)
        call.answer(needsValue(parts.field.get()) || needsValue(parts.getGroup()));
}

void setRequired(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const XFATestLevel level = call.toBool() ? XFATestLevel::error : XFATestLevel::disabled;
    const XFAFieldParts parts{call};
    if (parts.is(XFATag::button))
        call.fail();
    // As with readonly, the group keeps its own test, and getRequired goes on counting it.
    if (parts)
        parts.field->getElement(XFATag::validate)->setEnum(level, XFATag::nullTest);
}

// Properties of one kind of widget each

XFANode requireComboBox(const ScriptCall& call)
{
    const XFAFieldParts parts(call);
    // A combo box is a choice list that is not a list box.
    if (!parts.is(XFATag::choiceList) || parts.isListBox())
        call.fail();
    return parts.widget;
}

void getEditable(ScriptCall& call)
{
    call.answer(requireComboBox(call)->getFlag(XFATag::textEntry));
}

void setEditable(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const XFAFlag flag = call.toBool() ? XFAFlag::on : XFAFlag::off;
    requireComboBox(call)->setEnum(flag, XFATag::textEntry);
}

// The widget itself is asked whether it knows the attribute, which spares a list of widget kinds
// here. A call without a field fails too.
XFANode requireWidgetWith(const ScriptCall& call, XFATag attribute)
{
    const XFAFieldParts parts(call);
    if (!parts || !parts.widget->isValidAttribute(attribute))
        call.fail();
    return parts.widget;
}

void getHighlight(ScriptCall& call)
{
    const xqString mode = requireWidgetWith(call, XFATag::highlight)->getText(XFATag::highlight);
    // Only this mode has a different name in scripts; the others pass through as the form spells
    // them.
    call.answer(mode == "inverted" ? "invert" : mode.c_str());
}

void setHighlight(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const xqString name = ToEngineText(call.value());
    // A name other than these three becomes push without an error, unlike setStyle, which refuses
    // unknown marks.
    const XFAHighlight mode = name == "invert" ? XFAHighlight::inverted
        : name == "none"                       ? XFAHighlight::none
        : name == "outline"                    ? XFAHighlight::outline
                                               : XFAHighlight::push;
    requireWidgetWith(call, XFATag::highlight)->setEnum(mode, XFATag::highlight);
}

void getStyle(ScriptCall& call)
{
    const xqString mark = requireWidgetWith(call, XFATag::mark)->getText(XFATag::mark);
    // A mark left at "default" is reported as a circle, since scripts have no name for it.
    call.answer(mark == "default" ? "circle" : mark.c_str());
}

void setStyle(ScriptCall& call)
{
    constexpr std::string_view marks[] = {"check", "circle", "cross", "diamond", "square", "star"};
    RequireXFAFieldChange(call);
    const xqString mark = ToEngineText(call.value());
    // The match is exact, so "Check" fails, and so does "default", which the form may hold but a
    // script cannot set.
    if (std::ranges::count(marks, mark.view()) == 0)
        call.fail();
    requireWidgetWith(call, XFATag::mark)->setText(mark, XFATag::mark);
}

// The flags make hidden the inverse of the screen half, while print follows the paper half
// directly.
constexpr ScriptMember stateMembers[] = {
    Property<getEditable, setEditable>("editable"),
    Property<getHalf<&Showing::onScreen, true>, setHalf<&Showing::onScreen, true>>("hidden"),
    Property<getRotation, setRotation>("rotation"),
    Property<getHighlight, setHighlight>("highlight"),
    Property<getHalf<&Showing::onPaper, false>, setHalf<&Showing::onPaper, false>>("print"),
    Property<getReadOnly, setReadOnly>("readonly"),
    Property<getRequired, setRequired>("required"),
    Property<getStyle, setStyle>("style"),
    Property<getDisplay, setDisplay>("display"),
};

}

std::span<const ScriptMember> XFAFieldStateMembers()
{
    return stateMembers;
}
