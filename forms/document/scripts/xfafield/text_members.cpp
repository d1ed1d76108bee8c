/*
 * Lets scripts read and write the text settings of a field: alignment, length limit, comb,
 * scrolling, font and size. Values go straight to the XFA nodes that XFAFieldParts finds, and the
 * table at the end binds getters and setters to their script names. Each setter asks for
 * permission first, converts the value next and looks the field up last. That order matters
 * because converting a value can run the script's own code, which may change the form or close the
 * document. Some members fail when the field is missing, others leave the call unanswered.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <cmath>

namespace {

using enum AESXFAField::Lookup;

// Also fails when the field is missing, because takesText() is false without a widget. Callers may
// therefore dereference the widget unchecked.
XFAFieldParts requireTextEntry(const ScriptCall& call)
{
    XFAFieldParts parts(call);
    if (!parts.takesText())
        call.fail();
    return parts;
}

// Where a missing field is no failure.
XFAFieldParts findTextEntry(const ScriptCall& call)
{
    XFAFieldParts parts(call);
    if (parts && !parts.takesText())
        call.fail();
    return parts;
}

// The permission check stands before the conversion, so a refused script gets that error whatever
// value it passed.
bool requireTruth(const ScriptCall& call)
{
    RequireXFAFieldChange(call);
    return call.toBool();
}

// False where the widget has no such switch.
bool isOn(XFANodeImpl& widget, XFATag tag)
{
    return widget.isValidAttribute(tag) && widget.getFlag(tag);
}

template <XFATag tag> void getSwitch(ScriptCall& call)
{
    call.answer(isOn(*requireTextEntry(call).widget, tag));
}

// A widget kind without this attribute ignores the change in silence: after multiline = true a
// numericEdit still answers false.
template <XFATag tag> void setSwitch(ScriptCall& call)
{
    const bool turnsOn = requireTruth(call);
    if (const XFANode widget = requireTextEntry(call).widget; widget->isValidAttribute(tag))
        widget->setEnum(turnsOn ? XFAFlag::on : XFAFlag::off, tag);
}

// Alignments other than center and right read as "left", even those that setAlignment would not
// accept.
void getAlignment(ScriptCall& call)
{
    if (const XFAFieldParts parts = findTextEntry(call)) {
        const auto side = parts.field->getElement(XFATag::para)->getEnum<XFAHAlign>(XFATag::hAlign);
        call.answer(side == XFAHAlign::center ? "center"
                : side == XFAHAlign::right    ? "right"
                                              : "left");
    }
}

void setAlignment(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const xqString side = ToEngineText(call.value());
    // The comparison is exact, so "Right" fails. It comes before the lookup, so a bad value fails
    // even where the field is missing.
    if (side != "left" && side != "center" && side != "right")
        call.fail();
    if (const XFAFieldParts parts = findTextEntry(call))
        parts.field->getElement(XFATag::para)->setText(side, XFATag::hAlign);
}

// The first test keeps widget kinds that cannot hold a comb from being asked for one.
bool hasComb(XFANodeImpl& widget)
{
    return widget.isValidElement(XFATag::comb) && widget.isPropertySpecified(XFATag::comb);
}

void getCharLimit(ScriptCall& call)
{
    const XFAFieldParts parts = findTextEntry(call);
    if (!parts)
        return;
    // With a comb, the number of cells is the limit and maxChars is not looked at.
    if (hasComb(*parts.widget))
        return call.answer(
            parts.widget->peekElement(XFATag::comb)->getInteger(XFATag::numberOfCells));
    XFANodeImpl* content = PeekXFAChoice(parts.field, XFATag::value);
    call.answer(GetXFATag(content) == XFATag::text ? content->getInteger(XFATag::maxChars) : 0);
}

// Writes to the place getCharLimit reads from. Limit 9 without a comb goes to maxChars; limit 4
// with a comb goes to numberOfCells; once the comb is taken away, the 9 shows again.
void setCharLimit(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const std::int32_t limit = call.toInt();
    if (limit <= 0)
        FailScriptCall(ScriptError::outOfRange);
    const XFAFieldParts parts = requireTextEntry(call);
    // Number and date entries pass requireTextEntry but have no limit here, so the call ends
    // without an error.
    if (!parts.is(XFATag::textEdit) && !parts.is(XFATag::passwordEdit))
        return;
    const xqString text(std::to_string(limit));
    if (hasComb(*parts.widget))
        return parts.widget->getElement(XFATag::comb)->setText(text, XFATag::numberOfCells);
    // Other content would lose its value.
    XFANodeImpl* content = GetXFAChoice(parts.field, XFATag::value);
    if (GetXFATag(content) != XFATag::text)
        call.fail();
    content->setText(text, XFATag::maxChars);
}

void getPassword(ScriptCall& call)
{
    call.answer(requireTextEntry(call).is(XFATag::passwordEdit));
}

void getTextFont(ScriptCall& call)
{
    if (const XFAFieldParts parts{call})
        AnswerEngineText(call, parts.getFont().getText(XFATag::typeface));
}

void setTextFont(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const xqString typeface = ToEngineText(call.value());
    const XFAFieldParts parts{call};
    // Undefined is refused only where there is a field; a missing field makes the call do nothing.
    if (parts && call.type() == ScriptType::undefined)
        call.fail();
    if (parts)
        parts.getFont().setText(typeface, XFATag::typeface);
}

void getTextSize(ScriptCall& call)
{
    if (const XFAFieldParts parts{call, valuedMember})
        call.answer(parts.getFont().getMeasurement(XFATag::size).toUnits(MeasureUnit::point));
}

void setTextSize(ScriptCall& call)
{
    RequireXFAFieldChange(call);
    const double points = ESHFT.toNumber(call.value());
    if (!std::isfinite(points))
        call.fail();
    // Fifteen digits with sign, point, a three-digit exponent and "pt" come to 24 characters, so
    // 32 bytes hold any finite number. 10.5 becomes "10.5pt".
    char size[32];
    std::snprintf(size, sizeof size, "%.15gpt", points);
    if (const XFAFieldParts parts{call})
        parts.getFont().setText(xqString(size), XFATag::size);
}

void getDoNotScroll(ScriptCall& call)
{
    const XFANode widget = requireTextEntry(call).widget;
    const auto isOff = [&](XFATag policy) {
        return widget->getEnum<XFAScrollPolicy>(policy) == XFAScrollPolicy::off;
    };
    // A single-line field is judged by its horizontal policy alone; in a multi-line one, either
    // policy being off is enough.
    call.answer(isOff(XFATag::hScrollPolicy)
        || (isOn(*widget, XFATag::multiLine) && isOff(XFATag::vScrollPolicy)));
}

void setDoNotScroll(ScriptCall& call)
{
    const XFAScrollPolicy policy = requireTruth(call) ? XFAScrollPolicy::off : XFAScrollPolicy::on;
    const XFANode widget = requireTextEntry(call).widget;
    // The vertical policy is touched only while multiLine is on, so a script should set multiline
    // before doNotScroll.
    if (isOn(*widget, XFATag::multiLine))
        widget->setEnum(policy, XFATag::vScrollPolicy);
    widget->setEnum(policy, XFATag::hScrollPolicy);
}

void getComb(ScriptCall& call)
{
    call.answer(hasComb(*requireTextEntry(call).widget));
}

void setComb(ScriptCall& call)
{
    const bool wantsComb = requireTruth(call);
    const XFAFieldParts parts = requireTextEntry(call);
    if (parts.is(XFATag::passwordEdit))
        call.fail();
    XFANodeImpl& widget = *parts.widget;
    // Leaving early keeps an existing comb and its number of cells when a script sets comb to true
    // again.
    if (wantsComb == hasComb(widget))
        return;
    try {
        if (wantsComb)
            widget.setElement(widget.requireModel().createNode(XFATag::comb).get(), XFATag::comb);
        else
            RemoveXFAProperty(widget, XFATag::comb);
        // The border's hand goes with the comb: right while there is one, and cleared along with
        // it.
        widget.getElement(XFATag::border)
            ->setAttribute(
                wantsComb ? XFAAttribute(XFAEnumImpl::of(XFAHand::right)) : nullptr, XFATag::hand);
    } catch (const xqExFull& error) {
        // Engine errors must not reach the script engine as C++ exceptions. The text goes to the
        // console, and the script sees an ordinary failure.
        if (const xqString text = error.getMessageText(); !text.isEmpty())
            ESHFT.printToConsole(text.c_str());
        call.fail();
    }
}

constexpr ScriptMember textMembers[] = {
    Property<getAlignment, setAlignment>("alignment"),
    Property<getCharLimit, setCharLimit>("charLimit"),
    Property<getSwitch<XFATag::multiLine>, setSwitch<XFATag::multiLine>>("multiline"),
    ReadOnly<getPassword>("password"),
    Property<getTextFont, setTextFont>("textFont"),
    Property<getTextSize, setTextSize>("textSize"),
    Property<getDoNotScroll, setDoNotScroll>("doNotScroll"),
    Property<getComb, setComb>("comb"),
    Property<getSwitch<XFATag::allowRichText>, setSwitch<XFATag::allowRichText>>("richText"),
};

}

std::span<const ScriptMember> XFAFieldTextMembers()
{
    return textMembers;
}
