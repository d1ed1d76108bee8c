/*
 * Takes the person's presses and keys to the edited text, and lets the form's scripts see and
 * alter each change before it is made. The mouse and key handlers deal with links and suggestions
 * first and leave the rest to the base class. A change reaches onTextWillChange, which describes
 * it as an event, fires it and writes the answer back into the change; if onTextStreamChanged has
 * noted an overflow, a second event follows. Scripts may end the edit during an event, so handlers
 * hold the region and check that the edit is still on before they use the widget again.
 */
#include "forms/document/xfa_form/editors/text/text_editor.h"

#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/resources/cursors.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/notifications.h"

// What the person does to a text, and what the form's scripts make of it.

bool XFATextEditor::mouseDown(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // The flag is set by every press, even one that misses the field, but the list opens only when
    // it was set before. So the first press after activate, which clears it, opens nothing.
    if (std::exchange(opensList_, true) && isActiveEditor() && hitTest(at))
        suggestions_.openList();
    const std::shared_ptr<xqTextRegion> held = text_;
    // During an edit a link needs the modifier whatever the tool is; a plain press goes on to the
    // base class as one into the text.
    if (const xqStyleAnchor* const link
        = getManager().isThirdModifierDown() ? findEditedLink(at) : nullptr) {
        const xqString target = link->getHref();
        getManager().openLink(target);
        return true;
    }
    return XFAClientEditor::mouseDown(at, node);
}

bool XFATextEditor::mouseMove(const XFAPagePoint& at, const XFALayoutNode& node)
{
    if (isActiveEditor()) {
        const xqStyleAnchor* const link
            = getTextWidget()->isRichText() ? findEditedLink(at) : nullptr;
        link ? getManager().setToolTip(formatToolTip(link->getHref()), link)
             : getManager().clearToolTip();
    }
    return XFAClientEditor::mouseMove(at, node);
}

bool XFATextEditor::mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    return select(at, node, &xqWidget::onDoubleClick);
}

bool XFATextEditor::mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    return select(at, node, &xqWidget::onTripleClick);
}

bool XFATextEditor::select(const XFAPagePoint& at, const XFALayoutNode& node,
    bool (xqWidget::*press)(const xqMeasurePoint&, WidgetModifiers))
{
    if (!isActiveEditor())
        return false;
    const std::shared_ptr<xqTextRegion> held = text_;
    // A press outside the focused field still goes to the widget, but fires no events.
    const bool isPressed = node == getManager().getFocusLayoutNode() && hitTest(at);
    if (isPressed)
        fireEvent(XFAActivityCode::mouseDown);
    // The scripts of mouseDown may have ended the edit, so it is checked again before the widget
    // is used, and once more after the press, before mouseUp and click are fired. If the edit is
    // gone, the press counts as not taken.
    const bool isTaken
        = isActiveEditor() && (getWidget()->*press)(toWidgetPoint(at), getModifierFlags());
    if (isPressed && isActiveEditor()) {
        fireEvent(XFAActivityCode::mouseUp);
        fireEvent(XFAActivityCode::click);
    }
    return isTaken;
}

bool XFATextEditor::contextClick(const XFAPagePoint& at, const XFALayoutNode&)
{
    return hitTest(at) && selection_.showMenu(at);
}

bool XFATextEditor::adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node)
{
    enum : std::uint32_t { text = 2, arrow = 3, textUpwards = 5, link = 6 };
    const auto show = [](std::uint32_t cursor) {
        PeluView.setCursor(GetCursorByIndex(cursor));
        return true;
    };
    // The widget's children, such as a scroll bar, may hang out of the field, so they are tried
    // before the base class decides whether the pointer is over it. The loop ends at the first
    // index without a child.
    if (const piTextWidget* const box = isActiveEditor() ? getTextWidget() : nullptr) {
        xqMeasurePoint origin;
        for (std::size_t i = 0; const xqWidget* const child = box->getChild(i, &origin); ++i)
            if (child->containsPoint(toWidgetPoint(at) - origin))
                return show(arrow);
    }
    if (!XFAClientEditor::adjustCursor(at, node))
        return false;
    // The same rule for the modifier as in acceptsEvent, so the link cursor shows only where a
    // press would follow the link. The field that has the focus is left out, as a press there goes
    // to mouseDown.
    if (node != getManager().getFocusLayoutNode() && hasLinkText(node) && findLink(node, at.point)
        && (!linksNeedModifier() || getManager().isThirdModifierDown()))
        return show(link);
    // Text turned by 0 or 180 degrees gets the usual cursor, and text turned by 90 or 270 the one
    // for upright lines.
    return show(getDisplayRotation(node).getDegrees() % 180 == 0 ? text : textUpwards);
}

void XFATextEditor::onViewChange(std::uint16_t changes)
{
    if ((changes & pageViewZoomed) && getTextWidget())
        getTextWidget()->placeScrollBar();
    if (changes & pageViewZoomed)
        suggestions_.onZoom();
}

bool XFATextEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    // False only for a tab with the alternate modifier. Plain text leaves that key to others,
    // while rich text takes it like any other key.
    const bool isTyped = key != WidgetKeys::tab || !(modifiers & WidgetModifier::alternate);
    if (!isTyped && !getTextWidget()->isRichText())
        return false;
    if (suggestions_.handleArrow(key, modifiers))
        return true;
    const std::shared_ptr<xqTextRegion> held = text_;
    const bool isReturn = key == WidgetKeys::enter || key == WidgetKeys::returnKey;
    // A single line has no use for Return, so the key ends the edit. It is passed as a keyboard
    // activation, a kind for which deactivate keeps a suggestion in the text.
    if (isReturn && held && !getTextWidget()->isMultiLine()) {
        getManager().setFocus(nullptr, {.kind = xqWidgetActivation::keyboard, .key = key});
        return true;
    }
    // Only keys that enter text may bring a suggestion; otherwise a deletion could have its text
    // filled in again at once. Forward delete has a code above space, so it is excluded by name.
    const bool isText = key >= WidgetKeys::space && key != WidgetKeys::forwardDelete;
    const xqString before = held ? getTextWidget()->getText() : xqString();
    const bool isTaken = XFAClientEditor::keyDown(key, modifiers);
    // Scripts may have ended the edit or begun another, which comparing held with text_ finds out.
    // The text must differ, too: if "r" turns "Be" into "Ber" a completion follows, but not if a
    // script has dropped the letter.
    if (isText && held && held == text_ && getTextWidget()->getText() != before)
        suggestions_.complete();
    return isTaken;
}

void XFATextEditor::onSelectionChanged(xqWidget&)
{
    selection_.noteMove();
}

void XFATextEditor::onFormatStateChanged(xqWidget&)
{
    if (const ViewDoc view = getTextWidget()->getViewDoc())
        NotifyTextSelectionChanged(view);
}

void XFATextEditor::onTextStreamChanged(xqWidget&, xqWidgetTextChange& change)
{
    // Kept until onTextWillChange takes it: describeChange needs it for fullText, and its presence
    // is what brings about the event "full".
    overflow_ = change.getPlainText();
}

XFAEventInfo XFATextEditor::describeChange(const xqWidgetTextChange& change) const
{
    const piTextWidget& widget = *getTextWidget();
    XFAEventInfo event = getManager().newEvent(XFAActivityCode::change, getField());
    const auto [start, end] = change.getSelectionChars();
    event.selStart = static_cast<std::int32_t>(start);
    event.selEnd = static_cast<std::int32_t>(end);
    event.change = change.getPlainText();
    event.prevContentType = event.newContentType
        = widget.isRichText() ? "allowRichText"_xq : "plainTextOnly"_xq;
    event.prevText = event.newText = widget.getText();
    // With "Hallo", a selection from 1 to 2 and the change "e", newText becomes "Hello" while
    // prevText stays "Hallo". A change of another kind leaves both the same.
    if (change.kind == TextChangeKind::text)
        event.newText.replaceCodePoints(event.change, start, end - start);
    event.fullText = event.newText;
    // Here fullText is what the field would hold if it took everything. With "abc", the caret at 3
    // and a pasted "defg" that was cut to "de", newText is "abcde" and fullText "abcdefg".
    if (overflow_ && change.kind == TextChangeKind::text) {
        event.fullText = event.prevText;
        event.fullText.replaceCodePoints(*overflow_, start, end - start);
    }
    return event;
}

// Scripts that count letters hear of it, and can't alter it.
void XFATextEditor::reportUndone(
    const xqString& before, std::size_t start, std::size_t end, const xqString& change)
{
    if (!getField())
        return;
    XFAEventInfo event = getManager().newEvent(XFAActivityCode::change, getField());
    event.selStart = static_cast<std::int32_t>(start);
    event.selEnd = static_cast<std::int32_t>(end);
    event.change = change;
    event.prevContentType = event.newContentType
        = getTextWidget()->isRichText() ? "allowRichText"_xq : "plainTextOnly"_xq;
    // The widget already has the text after the change, so the earlier one must come from the
    // caller.
    event.prevText = before;
    event.newText = event.fullText = getTextWidget()->getText();
    fireEvent(event);
}

// Only what a script has rewritten goes into the change, which also knows of styles and lists.
bool XFATextEditor::onTextWillChange(xqWidget&, xqWidgetTextChange& change)
{
    if (!getField())
        return true;
    const bool isText = change.kind == TextChangeKind::text;
    XFAEventInfo event = describeChange(change);
    XFAFieldImpl* const date = isText ? AsXFAField(getField()) : nullptr;
    if (date && !event.newText.isEmpty() && HoldsXFADateOrTime(*date)
        && SaysXFAText(*date, event.newText))
        return true; // somebody has picked the same day again
    // The script's text replaces the change as plain text, so the pending selection and the marks
    // for lists and styles, which belonged to the old one, go. The suggestions hear of both texts.
    const auto rewrite = [&](const xqString& text) {
        suggestions_.noteRewritten(event.change, text);
        change.pendingSelection.reset();
        change.isListChange = change.isRestyle = false;
        change.setText(text);
    };
    const XFAEventInfo answer = fireEvent(event);
    // An answer equal to an empty event alters nothing, and for a change of styles or lists the
    // answer isn't used at all.
    if (isText && answer != XFAEventInfo()) {
        if (answer.selStart != event.selStart || answer.selEnd != event.selEnd)
            change.setSelectionChars(static_cast<std::size_t>(std::max(0, answer.selEnd)),
                static_cast<std::size_t>(std::max(0, answer.selStart)));
        if (answer.change != event.change)
            BeepForDroppedText(NewASTextFromXQString(event.change).units(),
                NewASTextFromXQString(answer.change).units());
        if (answer.change != event.change)
            rewrite(answer.change);
    }
    // Emptied before "full" is fired, so that a further change made by its scripts doesn't find
    // this overflow again. Only a change that fitted is followed by an offer of suggestions.
    const std::optional<xqString> overflow = std::exchange(overflow_, std::nullopt);
    if (!overflow) {
        suggestions_.offerAfter(change);
        return true;
    }
    // The change in the event is still the one from before the first answer. If the scripts of
    // "full" leave it alone, the comparison below finds no difference, and what those of "change"
    // wrote stands.
    event.name = XFAActivityCode::full;
    event.modifier = event.shift = false;
    event.selStart = event.selEnd = 0;
    if (const XFAEventInfo after = fireEvent(event);
        isText && after != XFAEventInfo() && after.change != event.change)
        rewrite(after.change);
    // A part of a longer text that was pasted stays out of other fields.
    if (const std::u16string key{NewASTextFromXQString(*overflow).units()};
        key.size() != 1 || !change.getPlainText().isEmpty() || !getManager().passKeyOn(key.front()))
        PeluView.beep(0);
    // True on every path: a script stops a change by emptying its text, not through this result.
    return true;
}
