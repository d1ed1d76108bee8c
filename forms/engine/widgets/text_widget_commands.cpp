/*
 * Turns what an owner asks, given in character indexes, into ranges on the widget's text stream
 * and passes them to the editor. Edits run inside whileBusy or whileWatched, while the lookups
 * read the stream directly and change nothing. The word, line and paragraph lookups start from an
 * empty range at an index and let it grow. Changes the editor reports go on to the widget's
 * listeners.
 */
#include "forms/engine/text/model/edit.h"
#include "forms/engine/widgets/text_widget.h"

// What its owner can ask of it.

namespace {

xqString withCarriageReturns(xqString text)
{
    // One character replaces one, so "a\nb" becomes "a\rb" and indexes into the result still match
    // the text.
    return text.replaceAll("\n", "\r");
}

}

void xqTextWidget::cut()
{
    // The copy has to come first, since clearing takes away the selected text it reads.
    copy();
    clear();
}

bool xqTextWidget::canSelectAll() const
{
    // False for an empty text too, as 0 isn't less than 0.
    return CountChars(getSelection()) < getCharCount();
}

xqString xqTextWidget::getSelectedText() const
{
    return withCarriageReturns(getEditor().getSelectedText());
}

xqString xqTextWidget::getText() const
{
    return withCarriageReturns(xqTextRange(getTextStream()).getText());
}

void xqTextWidget::copySelectionToStream(xqTextStream& target) const
{
    getEditor().copySelectionToStream(target);
}

void xqTextWidget::setSelection(std::size_t anchor, std::size_t focus)
{
    whileBusy([&] { getEditor().select(CharRange(getTextStream(), anchor, focus)); });
}

void xqTextWidget::setText(const xqString& text)
{
    // Selecting everything first makes the insertion replace the old text.
    whileWatched([&] {
        editor_->selectAll();
        xqString kept = text;
        // A limit of 0 means none. With a limit of 10, "a text that is too long" is cut to "a text
        // tha" before the editor gets it.
        if (const std::size_t limit = editor_->getMaxChars(); limit > 0)
            kept.replaceCodePoints("", limit, xqString::toEnd);
        editor_->insertText(kept);
    });
}

void xqTextWidget::insertText(const xqString& text)
{
    if (isEditable())
        whileWatched([&] { editor_->insertText(text); });
}

void xqTextWidget::setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr)
{
    if (isEditable())
        whileBusy([&] { getEditor().applyAttrChange(kind, attr); });
}

void xqTextWidget::normalizeEditorText()
{
    whileBusy([&] { getEditor().normalizeText(); });
}

void xqTextWidget::applyListFormat(const xqTextEditor::ListCommand& command)
{
    whileBusy([&] { getEditor().applyListFormat(command); });
}

void xqTextWidget::notifyTextStreamChanged(xqWidgetTextChange& change)
{
    broadcast(&xqWidgetListener::onTextStreamChanged, change);
}

bool xqTextWidget::notifyTextWillChange(xqWidgetTextChange& change)
{
    return broadcastTextWillChange(change);
}

bool xqTextWidget::getWordAtPoint(
    const xqMeasurePoint& point, xqString& word, xqTextRange& range) const
{
    // The conversion works in place, so it needs a copy of the caller's point.
    xqMeasurePoint inText = point;
    getEditor().toTextCoords(getEnvironment(), inText);
    xqTextPosnBase hit(getTextStream());
    if (!hit.setFromPoint(inText))
        return false;
    // An empty range at the hit, which selectWord widens. Both results are written only after it
    // succeeds, so the caller's variables keep their values when this returns false.
    xqTextRange found(getTextStream(), hit.getIndex(), hit.getIndex());
    if (!found.selectWord())
        return false;
    word = found.getText();
    range = found;
    return true;
}

xqTextRange xqTextWidget::getCaretAt(std::size_t index) const
{
    return CharRange(getTextStream(), index, index);
}

xqTextPosn xqTextWidget::getPositionAt(std::size_t index) const
{
    return CharPositionAt(getTextStream(), index);
}

xqTextRange xqTextWidget::getWordRangeAt(std::size_t index) const
{
    xqTextRange range = getCaretAt(index);
    // Whether a word was found isn't reported, unlike in getWordAtPoint.
    range.selectWord();
    return range;
}

xqTextRange xqTextWidget::getLineRangeAt(std::size_t index) const
{
    xqTextRange range = getCaretAt(index);
    range.selectLine();
    return range;
}

xqTextRange xqTextWidget::getParagraphRangeAt(std::size_t index) const
{
    xqTextRange range = getCaretAt(index);
    range.selectParagraph();
    return range;
}

xqString xqTextWidget::getLinkTarget() const
{
    const xqStyleAnchor* const link = isRichText() ? FindAnchorForRange(getSelection()) : nullptr;
    return link ? link->getHref() : xqString();
}

void xqTextWidget::expandSelectionToItems()
{
    if (isRichText())
        whileBusy([&] { getEditor().expandToAtomic(); });
}

void xqTextWidget::makeLink(const xqString& target)
{
    if (!isRichText() || !getTextStream())
        return;
    // The ends are kept as character counts because the steps below widen the selection and
    // replace the text under it.
    const std::size_t anchor = CountCharsBefore(getSelection().getAnchor());
    const std::size_t focus = CountCharsBefore(getSelection().getFocus());
    whileBusy([&] {
        // This and setSelection enter whileBusy again, so it has to bear nesting.
        expandSelectionToItems();
        xqTextStream linked;
        TakeTextSettings(linked, *getTextStream());
        copySelectionToStream(linked);
        const xqRef link = createAnchorStyle();
        link->setStyleSheet(getTextStream()->getStyleSheet());
        link->setHref(target);
        // The anchor goes around the whole copy, which then takes the place of the selection it
        // came from.
        linked.wrapInStyle(0, textEnd, *link);
        editor_->restyleSelection(linked);
        // Puts back the selection as it was before it was widened to whole items.
        setSelection(anchor, focus);
        invalidateRect(getRect());
    });
}

void xqTextWidget::removeLink()
{
    const xqStyleAnchor* const link = isRichText() ? FindAnchorForRange(getSelection()) : nullptr;
    if (!link)
        return;
    // For a link on "two" in "one two", start is 4 and the span runs from 4 to 7.
    const std::size_t start = TextEdit::outermost(*link, 0).getIndex();
    const xqTextRange span(getTextStream(), start, start + link->getCharCount());
    // Else it would still look like a link.
    const xqTextAttr& before
        = start > 0 ? span.getStart().getAttrAtOrDefault() : GetScratchTextAttr(true);
    // Only the colour and the underline are given. A link at index 0 has no text before it to take
    // the colour from, so the scratch attributes supply it.
    xqTextAttr look;
    look.setColour(before.getColour());
    look.setUnderline(TextLineCode::none);
    xqTextStream plain;
    TakeTextSettings(plain, *getTextStream());
    // The link is read while it still stands in the text, before the restyling below replaces it.
    link->copySpanTo(plain, 0, textEnd);
    plain.setTextAttr(0, textEnd, look);
    whileBusy([&] {
        editor_->select(span);
        editor_->restyleSelection(plain);
    });
}
