/*
 * Finds misspelled words and keeps them in suspects_, from which they are marked. checkSpelling
 * handles a short range at once and leaves the rest to pendingChecks_, which spellIdleRoutine
 * works off one stretch between blanks at a time. A misspelling at the caret waits in pendingWord_
 * until its timer runs, so that a word is not marked while it is being typed. Both ways ask the
 * host through findMisspelling and askSpeller.
 */
#include "forms/fields/base/in_place_edit.h"
#include "forms/host/tables/host_callback.h"
#include "forms/ui/textedit/control/edit_control.h"
#include "forms/ui/textedit/editor/editor.h"
#include "forms/ui/textedit/editor/speller_text.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"
#include "system/keyboards.h"

namespace {

// A range of exactly 80 elements is still checked at once.
constexpr std::size_t longestAtOnce = 80; // longer texts are checked while the host is idle
constexpr std::int32_t pendingWordTicks = 180;

bool isCheckingEnabled()
{
    return SpellerPrivateHFT && SpellerPrivateHFT.isCheckingEnabled();
}

// One character for each element, so that they can be counted.
CAS::Text textOf(const xqTextRange& range)
{
    xqString text;
    for (xqTextPosnBase walker = range.getStart(); walker.getIndex() < range.getEnd().getIndex();) {
        char32_t character = 0;
        // Whatever is not text, and U+FEFF too, becomes a blank instead of being left out. A
        // character's index in the string plus the start of the range is thus its index in the
        // stream.
        const bool isText = walker.next(0, &character) == TextItemKind::text;
        text.appendCodePoint(isText && character != U'\uFEFF' ? character : U' ');
    }
    return NewASTextFromXQString(text);
}

}

void PeluTextEditor::setSpellAsYouType(bool on)
{
    if (!control_)
        return;
    // Queue and timer are cleared before the switch, so that resetSpelling starts from nothing
    // and, when turned off, leaves nothing running.
    stopSpelling();
    spellAsYouType_ = on;
    resetSpelling();
}

void PeluTextEditor::resetSpelling()
{
    suspects_.clear();
    if (spellAsYouType_)
        queueCheck(xqTextRange(getStream()));
}

void PeluTextEditor::stopSpelling()
{
    dropPendingWord();
    // The idle procedure is registered just while the queue holds something, so this must be asked
    // before the queue is cleared.
    if (!pendingChecks_.empty())
        PeluView.unregisterIdleProc(hostCallback<spellIdleRoutine>(), this);
    pendingChecks_.clear();
}

bool PeluTextEditor::hasSuspectAt(const xqTextRange& word) const
{
    return suspects_.contains(word);
}

bool PeluTextEditor::caretInWord(const xqTextRange& word) const
{
    const std::size_t caret = selection_.getFocus().getIndex();
    // Both ends count: in a word from 3 to 7 the caret at 7 is still inside, as it is after typing
    // the last letter.
    return selection_.isEmpty() && caret >= word.getStart().getIndex()
        && caret <= word.getEnd().getIndex();
}

void PeluTextEditor::dropPendingWord()
{
    // A pending word with a stream means that its timer is set.
    if (pendingWord_.getStream())
        PeluView.unregisterIdleProc(hostCallback<pendingWordTimer>(), this);
    pendingWord_ = {};
}

void PeluTextEditor::flushPendingWord()
{
    // Copied first, because dropPendingWord empties the member.
    const xqTextRange word = pendingWord_;
    dropPendingWord();
    // The word may have been corrected, and so removed from the suspects, since it was set aside.
    if (!word.isEmpty() && hasSuspectAt(word))
        control_->markRange(word);
}

void PeluTextEditor::pendingWordTimer(void* editor)
{
    static_cast<PeluTextEditor*>(editor)->flushPendingWord();
}

void PeluTextEditor::removeSuspectsIn(xqTextRange range)
{
    if (suspects_.empty())
        return;
    range.selectWord(); // which runs from blank to blank, so that no other word touches it
    const auto first = suspects_.lower_bound(range.getStart().getIndex());
    const auto last = suspects_.upper_bound(range.getEnd().getIndex());
    // Redrawing comes before the erase, which destroys the ranges that this loop reads.
    std::for_each(
        first, last, [&](const xqTextRange& word) { control_->redrawRange(word, false); });
    suspects_.erase(first, last);
}

void PeluTextEditor::checkSpelling(xqTextRange range, bool isTyped)
{
    if (!spellAsYouType_ || !isCheckingEnabled())
        return;
    range.selectWord();
    // Old findings go even when the check itself is put off, so no mark stays on a word that has
    // changed.
    removeSuspectsIn(range);
    if (range.getLength() > longestAtOnce || os::isInputWaiting())
        return queueCheck(range);

    dropPendingWord();
    while (const std::optional<xqTextRange> word = findMisspelling(range)) {
        suspects_.insert(*word);
        // Each round starts behind the last finding, and findings are never empty, so the loop
        // comes to an end.
        range.setStart(word->getEnd());
        if (isTyped && caretInWord(*word)) {
            pendingWord_ = *word;
            PeluViewUserInterface.scheduleCallback(
                hostCallback<pendingWordTimer>(), this, pendingWordTicks);
        } else {
            control_->redrawRange(*word, false);
        }
    }
}

// The first one in the range. Nothing after an error of the host, too.
std::optional<xqTextRange> PeluTextEditor::findMisspelling(const xqTextRange& scan) const
{
    // A long run without blanks is not handed over whole for each of its words.
    constexpr std::size_t margin = 128; // what follows may make a word longer, or an address
    const std::size_t start = scan.getStart().getIndex(), end = scan.getEnd().getIndex();
    // With 1000 elements the first 256 are asked about, then the first 512, then all. A finding
    // counts only if it ends at least 128 before the cut, since one nearer to it might be a word
    // cut in two.
    for (std::size_t length = 2 * margin; length < end - start; length *= 2) {
        const auto word = askSpeller(xqTextRange(getStream(), start, start + length));
        if (word && word->getEnd().getIndex() + margin <= start + length)
            return word;
    }
    return askSpeller(scan);
}

std::optional<xqTextRange> PeluTextEditor::askSpeller(const xqTextRange& scan) const
{
    std::optional<xqTextRange> word;
    if (scan.isEmpty())
        return word;
    tryHost([&] {
        const CAS::Text text = textOf(scan);
        std::int32_t start = 0, end = static_cast<std::int32_t>(text.utf16Length());
        const ViewDoc view = PeluView.getPageViewDoc(control_->getPageView());
        // The host answers 0 for a finding and gives it in units of UTF-16. A surrogate pair is
        // two units but one element, hence the conversion before the start of the scan is added.
        if (Spell.findMisspelledWord(view, SpellerTextOf(text).c_str(), &start, &end) != 0)
            return;
        const std::size_t first = scan.getStart().getIndex();
        word.emplace(getStream(), first + CharIndexOfUnit(text.units(), start),
            first + CharIndexOfUnit(text.units(), end));
        word->getEnd().setLineEndSide(true);
    });
    // An empty finding is turned into none, as the loops of the callers would not advance past it.
    return word && !word->isEmpty() ? word : std::nullopt;
}

void PeluTextEditor::queueCheck(const xqTextRange& range)
{
    // Registered with the first entry only; stopSpelling and the idle routine withdraw it when the
    // queue is empty.
    if (pendingChecks_.empty())
        PeluView.registerIdleProc(hostCallback<spellIdleRoutine>(), this, 0);
    // Typing in a long run without blanks would queue it once for each key.
    if (xqTextRange joined;
        !pendingChecks_.empty() && pendingChecks_.back().unionWith(range, joined))
        pendingChecks_.back() = joined;
    else
        pendingChecks_.push_back(range);
}

// Takes what stands up to the next blank from the front of the range, whatever the host answers.
std::vector<xqTextRange> PeluTextEditor::checkNextWord(xqTextRange& pending) const
{
    xqTextPosnBase place = pending.getStart();
    xqTextRange scan(getStream(), place.getIndex(), place.getIndex());
    // Steps over places without a word, at most to the end of the pending range.
    while (!scan.selectWord() && place.getIndex() < pending.getEnd().getIndex()) {
        place.next();
        scan.setSpan(getStream(), place.getIndex(), place.getIndex());
    }
    // Skips the blank as well: of 0 to 20 with a word up to 5, 6 to 20 remains. At the end the
    // range becomes empty, which tells the idle routine to drop it.
    pending.setStartIndex(std::min(scan.getEnd().getIndex() + 1, pending.getEnd().getIndex()));

    std::vector<xqTextRange> words;
    while (const std::optional<xqTextRange> word = findMisspelling(scan)) {
        words.push_back(*word);
        scan.setStart(word->getEnd());
    }
    return words;
}

void PeluTextEditor::spellIdleRoutine(void* data)
{
    auto& editor = *static_cast<PeluTextEditor*>(data);
    if (!isCheckingEnabled() || os::isInputWaiting())
        return;
    // front() is valid because this routine is registered only while the queue has an entry.
    // Returning early above leaves the entry for the next call.
    const std::vector<xqTextRange> words = editor.checkNextWord(editor.pendingChecks_.front());
    if (editor.pendingChecks_.front().isEmpty())
        editor.pendingChecks_.pop_front();
    if (editor.pendingChecks_.empty())
        PeluView.unregisterIdleProc(hostCallback<spellIdleRoutine>(), data);
    for (const xqTextRange& word : words) {
        // A word already among the suspects is neither entered nor marked a second time.
        if (!editor.hasSuspectAt(word))
            editor.control_->markRange(*editor.suspects_.insert(word));
    }
}
