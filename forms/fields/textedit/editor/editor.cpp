/*
 * Ties the engine's editor to the field around it: translates between character indices and stream
 * positions, hands out text and spans, places the caret and readies scratch streams. With a
 * control it has an undo recorder and a speller that call back into both; without one it has
 * neither and draws no caret. Indices from callers that can't be relied on go through the checked
 * form of the range lookup, the others straight to the plain one.
 */
#include "forms/fields/textedit/editor/editor.h"

#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/editor/undo_recorder.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_view.h"

namespace {

// The engine separates lines with a line feed, while the text given out has carriage returns.
CAS::Text withReturns(xqString text)
{
    return NewASTextFromXQString(text.replaceAll("\n", "\r"));
}

std::uint32_t indexOf(const xqTextPosnBase& position)
{
    return static_cast<std::uint32_t>(CharIndexOf(position));
}

}

// The callbacks hold this editor and the control by reference, so neither may be moved or go away
// while recorder and speller are in use.
PeluTextEditor::PeluTextEditor(PeluTextHandler& handler, xqGfxEnv* environment,
    PeluTextEditCtrl& control, bool multiLine, bool rich, bool autoSize)
    : xqTextEditor(&handler.getStream(), environment)
    , handler_(handler)
    , control_(&control)
    , isMultiLine_(multiLine)
    , isRich_(rich)
    , isAutoSize_(autoSize)
    , layoutRect_(handler.getBox())
    , undo_(std::make_unique<TextEditUndoRecorder>(PeluView.getPageViewDoc(control.getPageView()),
          *this, [this](TextEditUndoStep& step, bool isUndo) { applyUndoRecord(step, isUndo); }))
    , spelling_(
          std::make_unique<TextSpelling>(*this, PeluView.getPageViewDoc(control.getPageView()),
              TextSpelling::Marks{[&](const xqTextRange& word) { control.markRange(word); },
                  [&](const xqTextRange& word) { control.redrawRange(word, false); }}))
{
    moveToEdge(true, false, false);
}

// Leaves control, recorder and speller null, which is why the editing methods test control_ before
// they ask or record anything.
PeluTextEditor::PeluTextEditor(PeluTextHandler& handler, bool rich)
    : xqTextEditor(&handler.getStream(), nullptr)
    , handler_(handler)
    , isRich_(rich)
{
}

// Defined here because the unique_ptr members need the complete types of recorder and speller to
// delete them.
PeluTextEditor::~PeluTextEditor() = default;

void PeluTextEditor::notifyChanged(bool flag)
{
    if (control_)
        control_->editorChanged(flag, true);
}

xqGfxScrollingEnv* PeluTextEditor::findScrolling() const
{
    const PeluTextScroller* scroller = control_ ? control_->getScroller() : nullptr;
    return scroller && getCaretEnvironment() ? scroller->findScrollingEnv(*getCaretEnvironment())
                                             : nullptr;
}

// The control turns the caret with the text, so the engine must not.
void PeluTextEditor::updateCaret()
{
    // Stands before the early return, so that a suggestion is settled even when no caret can be
    // drawn.
    takeSuggestionOnceLeft();
    xqGfxEnv* const environment = getCaretEnvironment();
    if (!control_ || !isActive() || !environment || !handler_.getDisplay())
        return;
    environment->hideCaret();
    // With text selected the caret stays hidden, and only its place is passed on.
    if (!selection_.isEmpty())
        return selection_.getFocus().placeCaret(environment, true);

    xqMeasureRect rect;
    selection_.getAnchor().getCaretRect(rect);
    xqMeasurePoint corner = rect.getTopLeft();
    // The rectangle is that of the unscrolled text, so the scroll offset is added before the
    // environment gets the point.
    if (const xqGfxScrollingEnv* scrolling = findScrolling())
        corner += scrolling->getOffset();
    environment->setCaretSize(rect.getWidth(), rect.getHeight());
    environment->setCaretPos(corner);
    selection_.getFocus().placeCaret(environment);
    environment->showCaret();
}

bool PeluTextEditor::moveToEdge(bool wholeText, bool toEnd, bool extend)
{
    return moveToBoundary(wholeText, toEnd, extend, true);
}

xqTextRange PeluTextEditor::rangeOf(std::uint32_t anchor, std::uint32_t focus) const
{
    xqTextStream& stream = *getStream();
    return xqTextRange(&stream, PositionAtCharIndex(stream, anchor).getIndex(),
        PositionAtCharIndex(stream, focus).getIndex());
}

xqTextRange PeluTextEditor::checkedRangeOf(std::uint32_t start, std::uint32_t end) const
{
    // A start of 0x80000000 or more is negative when read as signed, and is refused; that includes
    // atEnd. In a text of 5 characters an end of 5 or atEnd passes, and 6 raises the error.
    if (static_cast<std::int32_t>(start) < 0
        || (end != EditChangeRecord::atEnd && end > getCharCount()))
        raiseHostError(errBadParameter);
    return rangeOf(start, end);
}

void PeluTextEditor::selectRange(std::uint32_t anchor, std::uint32_t focus)
{
    select(rangeOf(anchor, focus));
}

void PeluTextEditor::placeCaretAt(const xqTextPosnBase& position)
{
    xqTextPosnBase place = position;
    // A position in another stream is carried over by its character index. The index alone can't
    // say on which side of a line break the caret stands, so those flags are copied too.
    if (position.getStream() != getStream()) {
        place = PositionAtCharIndex(*getStream(), CharIndexOf(position));
        place.setAffinity(position.hasAffinity());
        place.setLineEndSide(position.isLineEndSide());
        place.setReversed(position.isReversed());
    }
    const xqTextDisplay* display = handler_.getDisplay();
    const auto line = display ? display->locateLine(place) : std::nullopt;
    // Without a layout, or a line for the place, the caret stays where it is.
    if (!line)
        return;
    // Scrolls before the caret moves, since updateCaret reckons with the offset it finds.
    if (const xqGfxScrollingEnv* scrolling = findScrolling()) {
        ScrollToVerticalPosition(
            scrolling->getObject(), static_cast<std::int64_t>(line->line), scrolling->getEnv());
    }
    applyCaretMove(place, false, Atomic::never);
}

void PeluTextEditor::getSelectionIndices(std::uint32_t& start, std::uint32_t& end) const
{
    start = indexOf(selection_.getStart());
    end = indexOf(selection_.getEnd());
}

// Keeps the direction of the selection, which getSelectionIndices loses by putting the lower end
// first.
void PeluTextEditor::getAnchorAndFocus(std::uint32_t& anchor, std::uint32_t& focus) const
{
    anchor = indexOf(selection_.getAnchor());
    focus = indexOf(selection_.getFocus());
}

std::uint32_t PeluTextEditor::getCharCount() const
{
    return indexOf(xqTextPosnBase(getStream(), textEnd));
}

CharAtCaret PeluTextEditor::getCharAtCaret() const
{
    return ReadCharAtCaret(selection_.getStart());
}

CAS::Text PeluTextEditor::getFieldText() const
{
    return withReturns(getStream()->getPlainText(true));
}

void PeluTextEditor::getSelectedText(CAS::Text& text) const
{
    text = withReturns(selection_.getText());
}

CAS::Text PeluTextEditor::getRangeText(std::uint32_t start, std::uint32_t end) const
{
    return withReturns(rangeOf(start, end).getText());
}

CAS::Text PeluTextEditor::getValueAsXML() const
{
    return withReturns(xqString("<?xml version=\"1.0\"?>").append(handler_.getXHTML()));
}

CAgg PeluTextEditor::getValueAsCAgg() const
{
    return StreamToSpans(*getStream());
}

CAgg PeluTextEditor::getRangeAsCAgg(std::uint32_t start, std::uint32_t end) const
{
    xqTextStream copy;
    // The copy gets the field's services before it is filled, as in the other methods here that
    // copy text.
    prepareScratchStream(copy, false);
    return StreamToSpans(rangeOf(start, end).copyToStream(copy), true);
}

xqTextStream& PeluTextEditor::copySelectionToStream(xqTextStream& target) const
{
    prepareScratchStream(target, false);
    return xqTextEditor::copySelectionToStream(target);
}

// Makes a stream treat text as the field's own does. The locale is wanted for text that a client
// has supplied and that is about to be inserted; copies made to show the client go without. It
// comes from the start of the selection, or from the handler's base attributes if there is none.
void PeluTextEditor::prepareScratchStream(xqTextStream& stream, bool applyLocale) const
{
    stream.setServices(getStream()->getServices());
    stream.setLegacy(getStream()->getLegacy());
    if (!applyLocale)
        return;
    const xqTextAttr& atStart = selection_.getStart().getAttrAtOrDefault();
    xqTextAttr locale;
    locale.setLocale((atStart.hasLocale() ? atStart : handler_.getBaseAttr()).getLocale());
    xqTextRange(&stream).setTextAttr(locale);
}

xqFontInstance PeluTextEditor::getFontAt(std::uint32_t index) const
{
    return PositionAtCharIndex(*getStream(), index).getAttrAtOrDefault().getFontInstance();
}

std::vector<HeldContent<ContentFont>> PeluTextEditor::collectSelectionFonts() const
{
    std::vector<HeldContent<ContentFont>> fonts;
    std::set<const xqFontItem*> seen;
    const auto add = [&](const xqTextAttr* attr) {
        // The insertion into the set stands last, so attributes without a font never get there,
        // and a font shared by several runs is looked up once.
        if (!attr || !attr->getFontInstance() || !handler_.getFontService()
            || !seen.insert(attr->getFontInstance().getFontInfo()).second)
            return;
        tryHost([&] {
            if (auto font
                = handler_.getFontService()->getSystemFontForInstance(attr->getFontInstance()))
                fonts.push_back(std::move(font));
        });
    };
    // A bare caret covers no text, so the attributes at its position stand in.
    if (selection_.isEmpty())
        add(selection_.getStart().getAttrAt());
    ForEachLeaf(*getStream(), selection_.getStart().getIndex(), selection_.getEnd().getIndex(),
        [&](const xqTextStrItem& item) { add(item.getStoredAttr()); });
    return fonts;
}
