/*
 * Keeps a sorted set of misspelled words in step with a text that is being edited. Around a change
 * the owner calls forget() before and check() after it; short ranges go to the host's speller at
 * once, long ones into a queue from which an idle routine takes one run between blanks at a time.
 * A misspelled word under the caret is held back as the pending word until a timer or
 * flushPendingWord() releases it. The ranges are attached to the edited stream, and the host holds
 * a pointer to this object while a callback is registered.
 */
#include "forms/fields/textedit/editor/text_spelling.h"

#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/editor/speller_text.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"
#include "system/keyboards.h"

namespace {

constexpr std::size_t longestAtOnce = 80; // longer texts are checked while the host is idle
constexpr std::int32_t pendingWordTicks = 180;

bool isCheckingEnabled()
{
    // Asked anew before each check. While it is false the queue stays as it is, and goes on once
    // checking is enabled again.
    return SpellerPrivateHFT && SpellerPrivateHFT.isCheckingEnabled();
}

// One character for each element, so that they can be counted.
CAS::Text textOf(const xqTextRange& range)
{
    xqString text;
    for (xqTextPosnBase walker = range.getStart(); walker.getIndex() < range.getEnd().getIndex();) {
        char32_t character = 0;
        const bool isText = walker.next(0, &character) == TextItemKind::text;
        // An element that isn't text still yields a blank, or the speller's offsets would shift:
        // "ab", an object and "c" become "ab c", with "c" still at index 3.
        text.appendCodePoint(isText && character != U'\uFEFF' ? character : U' ');
    }
    return NewASTextFromXQString(text);
}

}

TextSpelling::TextSpelling(const xqTextEditor& editor, ViewDoc document, Marks marks)
    : editor_(editor)
    , document_(document)
    , marks_(std::move(marks))
{
}

TextSpelling::~TextSpelling()
{
    // The callbacks were registered with this object as their data, so none may outlive it.
    stopChecking();
}

void TextSpelling::start()
{
    stopChecking();
    // Set before recheck(), which queues nothing while this is false.
    isOn_ = true;
    recheck();
}

void TextSpelling::stop()
{
    stopChecking();
    isOn_ = false;
}

void TextSpelling::recheck()
{
    suspects_.clear();
    if (isOn_)
        queue(xqTextRange(editor_.getStream()));
}

void TextSpelling::stopChecking()
{
    dropPendingWord();
    // Has to be looked at before the queue is cleared, as a filled queue is the only sign that the
    // routine is registered.
    if (!pendingChecks_.empty())
        PeluView.unregisterIdleProc(hostCallback<checkWhileIdle>(), this);
    pendingChecks_.clear();
}

bool TextSpelling::isCaretIn(const xqTextRange& word) const
{
    const xqTextRange& selection = editor_.getSelection();
    const std::size_t caret = selection.getFocus().getIndex();
    // Both ends count: for a word from 3 to 7 the caret is in it at 3 and at 7. A selection that
    // isn't empty is no caret.
    return selection.isEmpty() && caret >= word.getStart().getIndex()
        && caret <= word.getEnd().getIndex();
}

const xqTextRange* TextSpelling::findSuspectAround(std::size_t index) const
{
    // The suspect before this one is the last that starts at or before the index. With suspects at
    // 0 to 3 and 5 to 9, index 9 finds the second, and index 4 finds none, as the first ends at 3.
    const auto next = suspects_.upper_bound(index);
    if (next == suspects_.begin() || std::prev(next)->getEnd().getIndex() < index)
        return nullptr;
    return &*std::prev(next);
}

void TextSpelling::forEachRange(const std::function<void(const xqTextRange&)>& visit) const
{
    // Passed even when there is no pending word, so the visitor has to cope with a range without a
    // stream.
    visit(pendingWord_);
    std::ranges::for_each(suspects_, visit);
    std::ranges::for_each(pendingChecks_, visit);
}

void TextSpelling::dropPendingWord()
{
    if (pendingWord_.getStream())
        PeluView.unregisterIdleProc(hostCallback<pendingWordTimer>(), this);
    pendingWord_ = {};
}

void TextSpelling::flushPendingWord()
{
    // Copied, as dropping clears the member. That comes before the mark is added, because
    // isMarked() denies a mark to the word at the caret while a word is pending.
    const xqTextRange word = pendingWord_;
    dropPendingWord();
    if (!word.isEmpty() && hasSuspectAt(word))
        marks_.add(word);
}

void TextSpelling::pendingWordTimer(void* self)
{
    static_cast<TextSpelling*>(self)->flushPendingWord();
}

void TextSpelling::forget(xqTextRange range)
{
    if (suspects_.empty())
        return;
    range.selectWord(); // which runs from blank to blank, so that no other word touches it
    const auto first = suspects_.lower_bound(range.getStart().getIndex());
    const auto last = suspects_.upper_bound(range.getEnd().getIndex());
    // The words are handed over by reference, so they are redrawn before they leave the set.
    std::for_each(first, last, marks_.redraw);
    suspects_.erase(first, last);
}

void TextSpelling::check(xqTextRange range, bool isTyped)
{
    if (!isOn_ || !isCheckingEnabled())
        return;
    range.selectWord();
    // The change may have joined words. What is known in the widened range goes first, or the
    // multiset would hold a word twice.
    forget(range);
    if (range.getLength() > longestAtOnce || os::isInputWaiting())
        return queue(range);

    // There is one pending word and one timer, so the old one ends before the loop can set
    // another.
    dropPendingWord();
    while (const std::optional<xqTextRange> word = findMisspelling(range)) {
        suspects_.insert(*word);
        // The search goes on behind the word, which is never empty, so the loop ends.
        range.setStart(word->getEnd());
        if (isTyped && isCaretIn(*word)) {
            pendingWord_ = *word;
            PeluViewUserInterface.scheduleCallback(
                hostCallback<pendingWordTimer>(), this, pendingWordTicks);
        } else {
            marks_.redraw(*word);
        }
    }
}

// The first one in the range. Nothing after an error of the host, too.
std::optional<xqTextRange> TextSpelling::findMisspelling(const xqTextRange& scan) const
{
    // A long run without blanks is not handed over whole for each of its words.
    constexpr std::size_t margin = 128; // what follows may make a word longer, or an address
    const std::size_t start = scan.getStart().getIndex(), end = scan.getEnd().getIndex();
    // The windows double from 256 characters while they are shorter than the range: for 1000 they
    // are 256 and 512, then the whole. A word counts only if it ends at least 128 before the
    // window does, so in the first by 128.
    for (std::size_t length = 2 * margin; length < end - start; length *= 2) {
        const auto word = askSpeller(xqTextRange(editor_.getStream(), start, start + length));
        if (word && word->getEnd().getIndex() + margin <= start + length)
            return word;
    }
    return askSpeller(scan);
}

std::optional<xqTextRange> TextSpelling::askSpeller(const xqTextRange& scan) const
{
    std::optional<xqTextRange> word;
    if (scan.isEmpty())
        return word;
    tryHost([&] {
        const CAS::Text text = textOf(scan);
        // The speller counts in UTF-16 units, the stream in elements. A character outside the
        // basic plane is two units but one element, so both ends are converted below.
        std::int32_t start = 0, end = static_cast<std::int32_t>(text.utf16Length());
        if (Spell.findMisspelledWord(document_, SpellerTextOf(text).c_str(), &start, &end) != 0)
            return;
        const std::size_t first = scan.getStart().getIndex();
        word.emplace(editor_.getStream(), first + CharIndexOfUnit(text.units(), start),
            first + CharIndexOfUnit(text.units(), end));
        word->getEnd().setLineEndSide(true);
    });
    // An empty word would keep the callers' loops at the same place for ever.
    return word && !word->isEmpty() ? word : std::nullopt;
}

void TextSpelling::queue(const xqTextRange& range)
{
    // Registered with the first entry only; whoever empties the queue unregisters it.
    if (pendingChecks_.empty())
        PeluView.registerIdleProc(hostCallback<checkWhileIdle>(), this, 0);
    // Typing in a long run without blanks would queue it once for each key.
    if (xqTextRange joined;
        !pendingChecks_.empty() && pendingChecks_.back().unionWith(range, joined))
        pendingChecks_.back() = joined;
    else
        pendingChecks_.push_back(range);
}

// Takes what stands up to the next blank from the front of the range, whatever the host answers.
std::vector<xqTextRange> TextSpelling::checkNextWord(xqTextRange& pending) const
{
    xqTextPosnBase place = pending.getStart();
    xqTextRange scan(editor_.getStream(), place.getIndex(), place.getIndex());
    while (!scan.selectWord() && place.getIndex() < pending.getEnd().getIndex()) {
        place.next();
        scan.setSpan(editor_.getStream(), place.getIndex(), place.getIndex());
    }
    // The front moves on before the speller is asked. For "ab teh" the first call scans 0 to 2 and
    // leaves 3 to 6; the second scans 3 to 6, and the minimum keeps the start at 6, so the range
    // is empty.
    pending.setStartIndex(std::min(scan.getEnd().getIndex() + 1, pending.getEnd().getIndex()));

    std::vector<xqTextRange> words;
    while (const std::optional<xqTextRange> word = findMisspelling(scan)) {
        words.push_back(*word);
        scan.setStart(word->getEnd());
    }
    return words;
}

void TextSpelling::checkWhileIdle(void* data)
{
    auto& spelling = *static_cast<TextSpelling*>(data);
    // The front entry needs no test for an empty queue, as the routine is registered only while
    // there is one.
    if (!isCheckingEnabled() || os::isInputWaiting())
        return;
    const std::vector<xqTextRange> words = spelling.checkNextWord(spelling.pendingChecks_.front());
    if (spelling.pendingChecks_.front().isEmpty())
        spelling.pendingChecks_.pop_front();
    if (spelling.pendingChecks_.empty())
        PeluView.unregisterIdleProc(hostCallback<checkWhileIdle>(), data);
    for (const xqTextRange& word : words) {
        // A range may be queued after some of its words were found, so those already known by
        // their start are left out.
        if (!spelling.hasSuspectAt(word))
            spelling.marks_.add(*spelling.suspects_.insert(word));
    }
}

void ForEachLineOf(const xqTextRange& range, const std::function<void(LinePiece)>& visit)
{
    const std::size_t end = range.getEnd().getIndex();
    for (xqTextPosnBase from{range.getStream(), range.getStart().getIndex()};
         from.getIndex() < end;) {
        xqTextPosnBase to = from;
        // Without a next line, beyond the range or without progress the piece runs to the end, so
        // the loop always finishes. With lines starting at 0, 5 and 10, the range 2 to 12 gives 2
        // to 5, 5 to 10 and 10 to 12.
        if (!to.moveToNextLineStart() || to.getIndex() > end || to.getIndex() <= from.getIndex())
            to.setIndex(end);
        to.setLineEndSide(true);
        // The piece refers to these locals, so the visitor must copy what it wants to keep.
        visit({from, to});
        from.setIndex(to.getIndex());
    }
}
