/*
 * Gives a radio button the name of its on state, its tooltip, its default style and its behaviour
 * when clicked. In an XFA form the tooltip is the text to be spoken, sought first at the button
 * and then at its group; elsewhere the base class supplies it.
 */
#include "forms/fields/radio_button/radio_field.h"

#include "forms/fields/check_box/state_names.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/dom/tags.h"

#include <optional>

namespace {

// Where the text that is spoken for a node comes from first.
enum SpeakPriority : XFAEnumValue {
    speakCustom = 0x5E0000,
    speakToolTip = 0x5E0001,
    speakCaption = 0x5E0002,
    speakName = 0x5E0003,
};

std::optional<XFAEnumValue> getSpeakPriority(const XFANode& node)
{
    const XFANode speak
        = node.peekElement(XFATags::assist, 0, true).peekElement(XFATags::speak, 0, true);
    // Without a value, the callers leave the node's own texts aside.
    if (speak.getAttribute(XFATags::disable) == "0")
        return speak.getEnum(XFATags::priority);
    return std::nullopt;
}

xqString getAssistText(const XFANode& node, XFAEnumValue priority)
{
    const XFANode assist = node.peekElement(XFATags::assist);
    xqString text;
    if (priority == speakCustom)
        text = assist.peekElement(XFATags::speak).getText();
    // A custom text that is empty falls back to the tooltip. For the caption and the name the
    // result stays empty, and the caller has to find them.
    if (text.isEmpty() && (priority == speakCustom || priority == speakToolTip))
        text = assist.peekElement(XFATags::toolTip).getText();
    return text;
}

xqString getSpokenText(const XFANode& button, bool withGroup)
{
    xqString text;
    if (const auto priority = getSpeakPriority(button)) {
        text = getAssistText(button, *priority);
        // Must be settled before the fallbacks below fill in the text. It tells a text that the
        // form asks for from a mere substitute, which still lets the group have its say.
        const bool isAskedFor
            = !text.isEmpty() || *priority == speakCaption || *priority == speakName;
        // A button set to its tooltip but without one takes its caption, say "Large", or else its
        // name. If the group's tooltip is "Size", the result is "Size. Large", or "Size" without
        // `withGroup`.
        if (text.isEmpty() && *priority != speakName)
            text = button.peekElement(XFATags::caption)
                       .peekElement(XFATags::value)
                       .getOneOfChild(true)
                       .getText();
        if (text.isEmpty())
            text = button.getName();
        if (isAskedFor)
            return text;
    }

    const XFANode group = button.getParent();
    const auto priority = getSpeakPriority(group);
    // Only the group's custom text or tooltip counts here, not its caption or name.
    xqString groupText = priority ? getAssistText(group, *priority) : xqString{};
    if (groupText.isEmpty())
        return text;
    return withGroup ? groupText.append(". ").append(text) : groupText;
}

}

CRadioWidget::CRadioWidget(CRadioField& field, PDAnnot annotation, std::uint32_t index)
    : CChkBxBasedWidget(annotation, index)
    , field_(field)
{
    onState_ = findOnState();
}

void CRadioWidget::takeNewName()
{
    const FormString name = field_.nameNewButton();
    // A name that can't serve as a state is kept as the export value of this widget instead, and
    // the field says which state stands for it.
    if (CanNameState(name)) {
        onState_ = StateFromText(name);
    } else {
        field_.setExportValue(name, getIndex());
        onState_ = field_.onStateForWidget(getIndex(), name);
    }
}

FormString CRadioWidget::getTooltip(FormString::Kind kind, bool withGroup)
{
    piDocumentContext* context = FindDocumentContext(getDocument());
    const XFANode node = context ? FindXFANodeForAnnot(context, getAnnot()) : XFANode{};
    // Outside an XFA form, or for a widget that has no node there, the base class answers.
    if (!node)
        return CChkBxBasedWidget::getTooltip(kind, withGroup);
    return CloneFormStringAs(NewFormStringFromXQString(getSpokenText(node, withGroup)), kind);
}

char CRadioWidget::getStyleChar()
{
    const char style = CChkBxBasedWidget::getStyleChar();
    return style ? style : 'l';
}

int CRadioWidget::getStyleIndex()
{
    const int index = CChkBxBasedWidget::getStyleIndex();
    return index < 0 ? 1 : index;
}

void CRadioWidget::toggle()
{
    // The button that is on stays on when it is toggled; the base class is asked only for one that
    // is off.
    if (!IsWidgetStateCurrentValue(*this))
        CChkBxBasedWidget::toggle();
}
