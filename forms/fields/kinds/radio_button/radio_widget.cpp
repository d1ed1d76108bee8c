/*
 * Implements the single radio button: its on state, its tooltip, its default style and its
 * reaction to a click. The on state is read from the appearance, or made from a name that the
 * field hands out. In an XFA form the tooltip comes from the nodes of the button and its parent,
 * in one version for the pointer and another to be spoken; elsewhere the base class supplies it.
 */
#include "forms/fields/kinds/radio_button/radio_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"

#include <optional>

namespace {

// No value means that speaking is disabled for the node. A node without a speak element counts as
// custom.
std::optional<XFASpeakPriority> getSpeakPriority(const XFANode& node)
{
    XFANodeImpl* speak = PeekXFAPath(node, {XFATag::assist, XFATag::speak});
    if (!speak)
        return XFASpeakPriority::custom;
    if (!speak->getFlag(XFATag::disable))
        return speak->getEnum<XFASpeakPriority>(XFATag::priority);
    return std::nullopt;
}

xqString getAssistText(const XFANode& node, XFASpeakPriority priority)
{
    const XFANode assist = PeekXFAPath(node, {XFATag::assist});
    xqString text;
    // Custom tries the speak text first and the tool tip second. For caption and name the result
    // stays empty, and the caller finds the words.
    if (priority == XFASpeakPriority::custom)
        text = PeekXFAText(assist, {XFATag::speak});
    if (text.isEmpty()
        && (priority == XFASpeakPriority::custom || priority == XFASpeakPriority::toolTip))
        text = PeekXFAText(assist, {XFATag::toolTip});
    return text;
}

// The tip at the pointer: the button's own, or else the group's.
xqString getTipText(const XFANode& button)
{
    xqString text;
    if (const auto priority = getSpeakPriority(button)) {
        text = getAssistText(button, *priority);
        // Notes whether the text is one the form asks for or a mere fallback. Take a button with
        // custom priority, no assist text and the caption "Red": the caption is a fallback, so a
        // group tip "Pick a colour" wins over it, and "Red" shows only if the group has no tip.
        const bool isAskedFor = !text.isEmpty() || *priority == XFASpeakPriority::caption
            || *priority == XFASpeakPriority::name;
        if (text.isEmpty() && *priority != XFASpeakPriority::name)
            text
                = PeekXFAText(PeekXFAChoice(PeekXFAPath(button, {XFATag::caption}), XFATag::value));
        if (text.isEmpty())
            text = button->getName();
        if (isAskedFor)
            return text;
    }

    const XFANode group = button->getParent();
    const auto priority = getSpeakPriority(group);
    const xqString groupText = priority ? getAssistText(group, *priority) : xqString{};
    return groupText.isEmpty() ? text : groupText;
}

// For who can't see: the group's question, and the button's answer. Without words for these, it is
// what the form calls them, as with other fields.
xqString getSpokenText(const XFANode& button)
{
    const XFANode group = button->getParent();
    const bool isInGroup = GetXFATag(group) == XFATag::exclGroup;
    xqString question = isInGroup ? GetSpokenFieldName(group) : xqString();
    xqString answer = GetSpokenFieldName(button);
    // These substitutes are for buttons in a group only. The group's name stands in for the
    // question only when the button has no words of its own either.
    if (answer.isEmpty() && isInGroup) {
        answer = PeekXFAText(button, {XFATag::items, XFATag::text});
        if (question.isEmpty())
            question = xqString(group->getName());
    }
    return JoinSpokenTexts(question, answer);
}

}

CRadioWidget::CRadioWidget(CRadioField& field, PDAnnot annotation, std::uint32_t index)
    : CChkBxBasedWidget(annotation, index)
    , field_(field)
{
    // If this finds nothing, CRadioField::createWidget calls takeNewName once the widget is in its
    // slot.
    onState_ = findOnState();
}

void CRadioWidget::takeNewName()
{
    const FormString name = field_.nameNewButton();
    if (CanNameState(name)) {
        onState_ = StateFromText(name);
    } else {
        // A name that can't be a state is kept as the export value instead, and the field then
        // supplies a state for it.
        field_.setExportValue(name, getIndex());
        onState_ = field_.onStateForWidget(getIndex(), name);
    }
}

FormString CRadioWidget::getTooltip(FormString::Kind kind, bool withGroup)
{
    XFAFormOfFields* context = FindXFAFormOfFields(getDocument());
    const XFANode node = context ? context->findNode(getAnnot()) : XFANode{};
    if (!node)
        return CChkBxBasedWidget::getTooltip(kind, withGroup);
    return NewFormStringFromXQString(withGroup ? getSpokenText(node) : getTipText(node)).as(kind);
}

char CRadioWidget::getStyleChar()
{
    const char style = CChkBxBasedWidget::getStyleChar();
    // The fallback also makes the button round, since isRound asks for this character.
    return style ? style : 'l';
}

int CRadioWidget::getStyleIndex()
{
    const int index = CChkBxBasedWidget::getStyleIndex();
    return index < 0 ? 1 : index;
}

void CRadioWidget::toggle()
{
    // Clicking the chosen button stops here, so it neither goes off nor announces a change.
    if (!IsWidgetStateCurrentValue(*this))
        CChkBxBasedWidget::toggle();
}
