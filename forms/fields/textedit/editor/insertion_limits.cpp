/*
 * Cuts an insertion to the maximum length of a field and, where its box doesn't scroll, to what
 * the box can show. The length is worked out by counting, the box by trial: limitInsertion has
 * countFitting search for the largest part that fits, and each try really edits the stream,
 * measures it and puts text and positions back. The operation and its change record are cut
 * together, so both describe the same text.
 */
#include "forms/engine/text/edit/patch.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/operation.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/text/characters.h"

// Cuts the operation and its record to what the field takes. False when that is nothing.
bool PeluTextEditor::limitInsertion(EditChangeRecord& change, Operation& operation)
{
    // A paragraph or a list counts as one character. Deletions and restyling add none, so they
    // pass even in an overfull field.
    std::size_t length = 1;
    if (operation.code == Operation::insertText)
        length = operation.text.countCodePoints();
    else if (operation.code == Operation::insertStream)
        length = CharIndexOf(xqTextPosnBase(operation.stream, textEnd));
    else if (operation.code == Operation::deleteRange || operation.code == Operation::restyleRange)
        length = 0;
    if (length == 0)
        return true;

    std::size_t room = length;
    // A maximum of 0 means no limit. The inner min keeps the unsigned difference from wrapping
    // when more stays than is allowed: with 5 staying and a maximum of 3, room is 0.
    if (const std::size_t most = handler_.getMaxChars()) {
        const std::size_t staying = getCharCount() - (change.end - change.start);
        room = std::min(length, most - std::min(most, staying));
    }
    const bool isFullByLength = room == 0;
    if (!isFullByLength && !handler_.isScrollable())
        room = countFitting(operation, room);
    if (room == length)
        return true;

    // The report comes before the cut, with the change still whole.
    control_->reportFieldFull(change);
    if (operation.code == Operation::insertText) {
        TruncateToChars(operation.text, room);
        setChangeText(change, operation.text);
    } else if (operation.code == Operation::insertStream) {
        TruncateAtCharIndex(*operation.stream, room);
        setChangeText(change, *operation.stream);
    } else if (operation.code == Operation::applyList && isFullByLength) {
        change = {.kind = 0};
    }
    return room > 0;
}

// How many of its first characters, up to that length, the box has room for.
std::size_t PeluTextEditor::countFitting(const Operation& operation, std::size_t length)
{
    const TemporaryScroll scroll(handler_);
    if (fitsOnTrial(operation, length))
        return length;
    std::size_t fitting = 0;
    // `fitting` is known to fit, or is 0 and untried, and `tooMany` is known not to. If 6 of 10
    // fit, the tries are 5, 7 and 6, and the gap of one ends the search.
    for (std::size_t tooMany = length; tooMany - fitting > 1;) {
        const std::size_t middle = (fitting + tooMany) / 2;
        (fitsOnTrial(operation, middle) ? fitting : tooMany) = middle;
    }
    return fitting;
}

bool PeluTextEditor::fitsOnTrial(const Operation& operation, std::size_t length)
{
    xqTextPatch before(*getStream());
    // The positions are taken here, before the trial edits anything, and put back last, because
    // their indices belong to the former text.
    const auto restore = [&, restorePositions = rememberPositions()] {
        before.narrow(*getStream());
        before.swapWith(*getStream());
        restorePositions();
    };
    bool fits = false;
    try {
        insertOnTrial(operation, length);
        if (isLayoutStale())
            handler_.fitFontSize(layoutRect_);
        fits = handler_.textFits();
    } catch (...) {
        // An error, such as the engine's lack of room, must not leave trial text in the field.
        restore();
        throw;
    }
    restore();
    return fits;
}

// Neither the control nor the caret hears of a trial.
void PeluTextEditor::insertOnTrial(const Operation& operation, std::size_t length)
{
    xqTextRange range = selection_;
    if (operation.code == Operation::insertText) {
        xqString text = operation.text;
        TruncateToChars(text, length);
        range.replaceText(text);
    } else if (operation.code == Operation::insertStream) {
        // A copy is cut, since the next try may need more of the operation's stream.
        xqTextStream part;
        prepareScratchStream(part, false);
        TruncateAtCharIndex(part.assign(*operation.stream), length);
        replaceWithStream(range, part);
    } else if (operation.code == Operation::insertParagraph) {
        range.deleteText();
        if (range.getEnd().canInsertParagraph())
            range.getEnd().insertParagraph();
    } else {
        applyListCommand(range, operation.list);
    }
}

// The result holds pointers to the ranges, so it must be called while these still exist.
std::function<void()> PeluTextEditor::rememberPositions()
{
    // Plain positions keep their indexes through edits.
    using Ends = std::pair<xqTextPosnBase, xqTextPosnBase>;
    std::vector<std::pair<xqTextRange*, Ends>> ranges;
    const auto remember = [&](const xqTextRange& range) {
        ranges.emplace_back(
            const_cast<xqTextRange*>(&range), Ends{range.getAnchor(), range.getFocus()});
    };
    remember(selection_);
    spelling_->forEachRange(remember);
    return [ranges = std::move(ranges)] {
        for (const auto& [range, ends] : ranges) {
            range->getAnchor() = ends.first;
            range->getFocus() = ends.second;
        }
    };
}
