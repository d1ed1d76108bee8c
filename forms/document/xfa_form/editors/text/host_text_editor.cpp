#include "forms/document/xfa_form/editors/text/host_text_editor.h"

#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/editors/text/text_procedures.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::uint32_t firstShifted = 12, shift = 2;

}

TextChangeKind KindOfTextAttribute(TextAttributeId id)
{
    const auto code = static_cast<std::uint32_t>(id);
    if (id == TextAttributeId::paragraphDirection)
        return TextChangeKind::paragraphDirection;
    return TextChangeKind{
        code >= firstShifted && id <= TextAttributeId::runDirection ? code - shift : code};
}

EditChangeRecord DescribeWidgetTextChange(const xqWidgetTextChange& change)
{
    const auto [start, end] = change.getSelectionChars();
    EditChangeRecord record{
        .start = static_cast<std::uint32_t>(start), .end = static_cast<std::uint32_t>(end)};
    if (change.kind == TextChangeKind::text) {
        if (!change.text.isEmpty())
            record.change = OwnedText{NewASTextFromXQString(change.getPlainText()).release()};
        return record;
    }
    const auto kind = static_cast<std::uint32_t>(change.kind);
    record.kind = static_cast<std::uint8_t>(kind < firstShifted ? kind : kind + shift);
    return record;
}

piWidgetTextEditor::piWidgetTextEditor(piTextWidget& widget)
    : xqWidgetTextEditor(widget)
{
}

piWidgetTextEditor::~piWidgetTextEditor() = default;

void piWidgetTextEditor::onAttach()
{
    changeCount_ = 0;
    hasCaretMoved = true;
    auto& widget = static_cast<piTextWidget&>(getWidget());
    const ViewDoc view = widget.getViewDoc();
    undo_ = std::make_unique<TextEditUndoRecorder>(view, *this,
        [this](TextEditUndoStep& step, bool isUndo) { applyUndoRecord(step, isUndo); });
    const auto redraw = [&](const xqTextRange&) { widget.invalidateRect(widget.getExtent()); };
    spelling_ = std::make_unique<TextSpelling>(*this, view, TextSpelling::Marks{redraw, redraw});
}

void piWidgetTextEditor::onDetach()
{
    spelling_.reset();
    step_.reset();
    suggestion_.reset();
    undo_.reset();
}

void piWidgetTextEditor::onChangeProposed(xqWidgetTextChange& change)
{
    if (spelling_)
        spelling_->forget(change.range);
}

void piWidgetTextEditor::onChangeApplied(xqWidgetTextChange& change)
{
    if (spelling_)
        spelling_->check(change.range, true);
    if (piTextProcedures* const reader = static_cast<piTextWidget&>(getWidget()).getProcedures())
        reader->noteChange(change.range);
}

void piWidgetTextEditor::onChangeAccepted(xqWidgetTextChange& change)
{
    if (!undo_)
        return;
    EditChangeRecord record = DescribeWidgetTextChange(change);
    if (getWidget().isRichText() && change.kind == TextChangeKind::text && !change.text.isEmpty())
        record.richChange = StreamToSpans(change.text, true);
    selectedBefore_ = {
        CountCharsBefore(getSelection().getAnchor()), CountCharsBefore(getSelection().getFocus())};
    step_ = undo_->beginStep(record);
}

void piWidgetTextEditor::onChangeCommitted(bool isCaretUntouched)
{
    if (!step_ || !undo_)
        return;
    undo_->endStep(*step_);
    changeCount_ += undo_->commitStep(std::move(step_), isCaretUntouched);
}

void piWidgetTextEditor::onChangeFailed(bool reverts)
{
    PeluView.beep(0);
    std::unique_ptr<TextEditUndoStep> step = std::move(step_);
    if (!step || !undo_ || !undo_->endStep(*step))
        return;
    if (!reverts) { // what stays must be counted, or it would never be stored
        changeCount_ += undo_->commitStep(std::move(step), false);
        return;
    }
    swapText(*step);
    select(CharRange(getStream(), selectedBefore_.first, selectedBefore_.second));
}

void piWidgetTextEditor::changeRecorded(std::uint8_t kind, const std::function<void()>& change)
{
    if (!undo_)
        return;
    const auto placeOf = [](const xqTextPosnBase& position) {
        return static_cast<std::uint32_t>(CountCharsBefore(position));
    };
    std::unique_ptr<TextEditUndoStep> step = undo_->beginStep({.kind = kind,
        .start = placeOf(getSelection().getStart()),
        .end = placeOf(getSelection().getEnd())});
    change();
    if (undo_->endStep(*step))
        changeCount_ += undo_->commitStep(std::move(step), false);
    hasCaretMoved = true;
}

std::vector<TextEditUndoStep> piWidgetTextEditor::getPlainSteps() const
{
    return undo_ ? undo_->getPlainSteps() : std::vector<TextEditUndoStep>{};
}

void piWidgetTextEditor::takePlainSteps(std::vector<TextEditUndoStep> steps)
{
    for (TextEditUndoStep& step : steps)
        if (undo_)
            changeCount_
                += undo_->commitStep(std::make_unique<TextEditUndoStep>(std::move(step)), false);
    hasCaretMoved = true;
}

void piWidgetTextEditor::suggest(const xqString& rest)
{
    dropSuggestion();
    if (!undo_)
        return;
    const auto start = static_cast<std::uint32_t>(getCharCount());
    std::unique_ptr<TextEditUndoStep> step = undo_->beginStep({.start = start, .end = start});
    try {
        const xqTextRegionDisplayGuard guard(getTextRegion());
        select(CharRange(getStream(), start, start));
        xqTextEditor::insertText(rest, true);
        fitText(true);
    } catch (const xqExFull&) {
        if (undo_->endStep(*step))
            swapText(*step);
        select(CharRange(getStream(), start, start));
        return fitText(false);
    }
    if (undo_->endStep(*step))
        suggestion_ = std::move(step);
    tellReader(start);
}

bool piWidgetTextEditor::dropSuggestion()
{
    const std::unique_ptr<TextEditUndoStep> step = std::move(suggestion_);
    if (!step)
        return false;
    swapText(*step);
    select(CharRange(getStream(), step->start, step->start));
    refresh(false);
    fitText(false);
    tellReader(step->start);
    return true;
}

xqString piWidgetTextEditor::getSuggestion() const
{
    return suggestion_ ? CharRange(getStream(), suggestion_->start, suggestion_->newEnd).getText()
                       : xqString();
}

void piWidgetTextEditor::tellReader(std::uint32_t start)
{
    if (piTextProcedures* const reader = static_cast<piTextWidget&>(getWidget()).getProcedures())
        reader->noteChange(CharRange(getStream(), start, getCharCount()));
}

void piWidgetTextEditor::insertText(const xqString& text, bool keepSelected)
{
    dropSuggestion();
    xqWidgetTextEditor::insertText(text, keepSelected);
}

void piWidgetTextEditor::insertStream(const xqTextStream& stream, bool keepSelected)
{
    dropSuggestion();
    xqWidgetTextEditor::insertStream(stream, keepSelected);
}

void piWidgetTextEditor::insertParagraph()
{
    dropSuggestion();
    xqWidgetTextEditor::insertParagraph();
}

void piWidgetTextEditor::deleteSelection()
{
    if (!dropSuggestion())
        xqWidgetTextEditor::deleteSelection();
}

void piWidgetTextEditor::updateCaret()
{
    if (suggestion_ && undo_
        && (CountCharsBefore(getSelection().getStart()) != suggestion_->start
            || CountCharsBefore(getSelection().getEnd()) != suggestion_->newEnd))
        changeCount_ += undo_->commitStep(std::move(suggestion_), false);
    xqWidgetTextEditor::updateCaret();
}

void piWidgetTextEditor::swapText(TextEditUndoStep& step)
{
    const xqTextRegionDisplayGuard guard(getTextRegion());
    step.swapWith(*getStream(), *spelling_);
}

void piWidgetTextEditor::applyUndoRecord(TextEditUndoStep& step, bool isUndo)
{
    if (!getStream())
        return;
    auto& widget = static_cast<piTextWidget&>(getWidget());
    xqString before;
    const std::size_t start = step.start, oldEnd = isUndo ? step.newEnd : step.end,
                      newEnd = isUndo ? step.end : step.newEnd;
    widget.changeText([&] {
        dropSuggestion();
        before = widget.getText();
        changeCount_ += isUndo ? -1 : 1;
        hasCaretMoved = true; // typing goes on with a record of its own
        swapText(step);
        // What takes the place of something else is selected.
        const std::uint32_t end = isUndo ? step.end : step.newEnd;
        const bool replacesNothing = (isUndo ? step.newEnd : step.end) == step.start;
        select(CharRange(getStream(), replacesNothing ? end : step.start, end));
        refresh(true);
        fitText(false);
    });
    if (const auto tell = widget.onUndone) {
        xqString change = widget.getText();
        change.replaceCodePoints("", newEnd, change.countCodePoints() - newEnd);
        tell(before, start, oldEnd, change.replaceCodePoints("", 0, start));
    }
}
