/*
 * Lets the viewer's edit commands, context menu and spelling tools work on the text of one field
 * while it is edited. Many questions are handed straight to the widget. Calls that change the text
 * first take a hold, which keeps the display, the form and this context alive until they return.
 * Lists, indents, formatting and spelling need the text box inside the widget, and do nothing or
 * answer false when there is none. When the selection is lost, the manager is asked to drop the
 * focus.
 */
#include "forms/document/xfa_form/editors/text/text_context.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/text/host_text_editor.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/fields/textedit/commands/context_menu.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/services/pasteboard.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/util/strings/engine_strings.h"

using Context = piWidgetInteractiveContext;

// Lives on the stack for the length of a call. Its members go in reverse order, so the context is
// released first, then the form, and the display last.
struct Context::Held {
    std::shared_ptr<piXFADisplay> display;
    xqRef<piDocumentContext> form;
    std::shared_ptr<Context> context;
};

Context::piWidgetInteractiveContext(
    XFAClientEditor& editor, xqTextWidgetBase& widget, std::shared_ptr<xqTextRegion> text)
    : editor_(editor)
    , widget_(widget)
    , text_(std::move(text))
{
}

piXFADisplay& Context::getDisplay() const
{
    return editor_.getManager().getDisplay();
}

// The context and the display must already be owned by a shared_ptr, or shared_from_this throws.
// The result has to be stored in a local variable, as a discarded one would release everything at
// once.
auto Context::hold() -> Held
{
    piXFADisplay& display = getDisplay();
    return {display.shared_from_this(), xqRef<piDocumentContext>(&display.getForm()),
        shared_from_this()};
}

piTextWidget* Context::getTextBox() const
{
    return FindTextBox(&widget_);
}

bool Context::handleKey(std::u16string_view characters, std::int16_t modifiers)
{
    const Held held = hold();
    // A single UTF-16 unit goes the way of a pressed key. A tab is refused, and false tells the
    // caller that it wasn't used.
    if (characters.size() == 1)
        return characters[0] != WidgetKeys::tab
            && editor_.getManager().keyDown(characters[0], static_cast<WidgetModifiers>(modifiers));
    // Anything longer, such as "ab", is inserted in one piece, and the modifiers play no part.
    CAS::Text text;
    text.setFromUnicode(std::u16string(characters));
    widget_.insertText(xqString{text.utf8()});
    return true;
}

void Context::showContextMenu(std::int32_t x, std::int32_t y)
{
    const Held held = hold();
    if (const PageView pageView = getDisplay().getPageView())
        TextEditContextMenu(*this).popUp(pageView, x, y);
}

// An edit whose script is running goes on without the selection.
void Context::selectionLost()
{
    // Dropping the focus may release the last other reference to this context, so the hold comes
    // first.
    const Held held = hold();
    isLost = true;
    // While isClosing is set the editor is already giving the selection up, and the manager isn't
    // asked again. An editor that isn't active only gets the mark above.
    if (!isClosing && editor_.isActiveEditor())
        editor_.getManager().setFocus(nullptr, activationByProgram);
}

// What the person may do

bool Context::canCut()
{
    return widget_.canCut();
}

bool Context::canCopy()
{
    return widget_.canCopy();
}

bool Context::canPaste()
{
    return widget_.canPaste();
}

bool Context::canClear()
{
    return widget_.canClear();
}

bool Context::canSelectAll()
{
    return widget_.canSelectAll();
}

bool Context::isEditable()
{
    return widget_.isEditable();
}

bool Context::allowsRichText()
{
    return widget_.isRichText();
}

bool Context::hidesLookUp()
{
    const piTextWidget* const box = getTextBox();
    return box && box->isSecret;
}

bool Context::allowsTextDirection()
{
    return allowsRichText() && PeluView.getBoolPref("Intl", "RTLUI", false);
}

bool Context::allowsNativeDigits()
{
    return allowsRichText() && PeluView.getBoolPref("Intl", "DigitsUI", false);
}

bool Context::allowsLinks()
{
    // A template at version 27 has no links, one at 28 has.
    constexpr XFAVersion firstWithLinks = 28;
    return getDisplay().getForm().getTemplateVersion() >= firstWithLinks;
}

// The text

void Context::cut()
{
    const Held held = hold();
    widget_.cut();
}

void Context::copy()
{
    widget_.copy();
}

void Context::paste()
{
    const Held held = hold();
    widget_.paste();
}

void Context::clear()
{
    const Held held = hold();
    widget_.clear();
}

void Context::selectAll()
{
    widget_.selectAll();
}

void Context::replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end)
{
    const Held held = hold();
    // The insertion replaces what is selected, so selecting the range first makes it a
    // replacement. With start equal to end, text is only added.
    widget_.setSelection(start, end);
    widget_.insertText(xqString{text.utf8()});
}

CAS::Text Context::getText()
{
    return NewASTextFromXQString(widget_.getText());
}

void Context::setText(const CAS::Text& text)
{
    const Held held = hold();
    widget_.setText(xqString{text.utf8()});
}

std::uint32_t Context::getCharCount()
{
    return static_cast<std::uint32_t>(widget_.getCharCount());
}

void Context::refreshAfterUndo()
{
    widget_.invalidateRect(widget_.getExtent());
}

CAS::Text Context::getSelectedText()
{
    return NewASTextFromXQString(widget_.getSelectedText());
}

void Context::replaceSelectedText(const CAS::Text& text)
{
    const Held held = hold();
    widget_.insertText(xqString{text.utf8()});
}

CharAtCaret Context::getCharAtCaret()
{
    return ReadCharAtCaret(widget_.getSelection().getStart());
}

void Context::replaceCharAtCaret(const CAS::Text& text)
{
    const Held held = hold();
    // The ends are kept as character counts because the insertion below moves the selection.
    // Anchor and focus stay apart so that a selection made backwards, say anchor 5 and focus 2,
    // comes back in the same direction.
    const std::size_t anchor = CountCharsBefore(widget_.getSelection().getAnchor());
    const std::size_t focus = CountCharsBefore(widget_.getSelection().getFocus());
    const std::size_t start = std::min(anchor, focus);
    // In that example characters 2 to 3 are replaced, or 2 to 4 when a variation selector follows,
    // which would otherwise be left behind without its character. The character is read before the
    // selection changes.
    widget_.setSelection(start, start + (getCharAtCaret().variationSelector ? 2 : 1));
    widget_.insertText(xqString{text.utf8()});
    widget_.setSelection(anchor, focus);
}

// Its look

bool Context::getAttribute(TextAttributeId id, TextAttributeValue& value)
{
    // Cleared first, so that a caller who gets false finds nothing left from an earlier question.
    value = {};
    return allowsRichText() && ReadRangeAttribute(widget_.getSelection(), id, value);
}

void Context::setAttribute(TextAttributeId id, const TextAttributeValue& value)
{
    using enum TextAttributeId;
    piTextWidget* const box = getTextBox();
    if (!box || !allowsRichText())
        return;
    const Held held = hold();
    // Lists and indents have commands of their own in the box. The other attributes are written
    // into an xqTextAttr below.
    if (id == bulletedList || id == numberedList) {
        const auto& [format, kind, start, continues, force] = value.list;
        return box->applyListFormat(xqTextEditor::makeListCommand(
            id == bulletedList ? StyleKind::unorderedList : StyleKind::orderedList,
            static_cast<ListFormat>(format), start, continues, force));
    }
    if (id == decreaseIndent || id == increaseIndent)
        return box->changeIndent(id == increaseIndent);
    xqTextAttr attr;
    if (WriteTextAttribute(attr, id, value, box->getSelection()))
        box->setSelectionAttr(KindOfTextAttribute(id), attr);
}

void Context::clearFormatting()
{
    const Held held = hold();
    if (piTextWidget* const box = allowsRichText() ? getTextBox() : nullptr)
        box->changeText([&] { box->normalizeEditorText(); });
}

CAS::Text Context::getSelectionFontName()
{
    xqTextAttr attr;
    widget_.getSelectionAttr(attr);
    return attr.hasTypeface() ? NewASTextFromXQString(attr.getTypeface()) : CAS::Text();
}

// Links

CAS::Text Context::getLinkAddress()
{
    return allowsRichText() ? NewASTextFromXQString(widget_.getLinkTarget())
                            : CAS::Text::own(nullptr);
}

void Context::setLinkAddress(const CAS::Text& address)
{
    const Held held = hold();
    widget_.makeLink(xqString{address.utf8()});
}

void Context::selectLink()
{
    widget_.expandSelectionToItems();
}

void Context::copyLink()
{
    // Without an address the pasteboard keeps what it had.
    if (const CAS::Text address = getLinkAddress(); !address.isEmpty())
        WritePasteboardString(address);
}

void Context::removeLink()
{
    const Held held = hold();
    widget_.removeLink();
}

// Its spelling

bool Context::isSpellCheckOn()
{
    const piTextWidget* const box = getTextBox();
    return box && box->getSpelling() && box->getSpelling()->isOn();
}

void Context::refreshSpelling()
{
    if (isSpellCheckOn())
        getTextBox()->getSpelling()->recheck();
    // Repaints even when checking is off, so that marks drawn earlier don't stay on the page.
    refreshAfterUndo();
}

// True only when the word is marked as misspelled, though word, start and end are filled for a
// correct word too. When no word is found, word is empty and start and end are untouched.
bool Context::getMisspelledWordAt(
    std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start, std::uint32_t& end)
{
    word = {};
    piXFADisplay& display = getDisplay();
    const PageView pageView = display.getPageView();
    const piTextWidget* const box = getTextBox();
    if (!pageView || !box || !box->getSpelling())
        return false;
    // The point goes from device pixels to form coordinates and then into those of the widget, in
    // which the content rectangle is measured. getWordAtPoint takes it relative to the corner of
    // that rectangle.
    const xqMeasurePoint point
        = editor_.pageToWidgetPoint(display.devicePointToXFA(pageView, {x, y}));
    xqString text;
    xqTextRange range;
    const xqMeasureRect content = box->getContentRect();
    if (!content.containsPoint(point)) { // the keyboard asks for the word at the caret
        const xqTextPosn& caret = widget_.getSelection().getStart();
        range = xqTextRange{caret.getStream(), caret.getIndex(), caret.getIndex()};
        range.selectWord();
    } else if (!box->getWordAtPoint(point - content.getTopLeft(), text, range)) {
        return false;
    }
    // Punctuation may stand between the blanks too, and several words.
    const TextSpelling& spelling = *box->getSpelling();
    // A suspect around the start of the range takes its place, so the caller gets exactly the
    // stretch that was marked. An empty range without a suspect means there is no word here.
    if (const xqTextRange* const suspect = spelling.findSuspectAround(range.getStart().getIndex()))
        range = *suspect;
    else if (range.isEmpty())
        return false;
    word = NewASTextFromXQString(range.getText());
    // Counted in characters, as replaceRange takes them, so a correction can use both numbers
    // unchanged.
    start = static_cast<std::uint32_t>(CountCharsBefore(range.getStart()));
    end = static_cast<std::uint32_t>(CountCharsBefore(range.getEnd()));
    return spelling.hasSuspectAt(range);
}
