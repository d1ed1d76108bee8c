/*
 * Moves a position by clusters, words, paragraphs and lines, and widens a deletion so that it
 * splits no combining sequence. Word steps run either on small state tables and the blanks in the
 * text, or on word breaks read through the stream iterator; both classify what they pass by way of
 * stepCluster(). Line moves ask the stream's display for a place and answer false without one.
 */
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/items.h"
#include "forms/engine/text/model/stream.h"
#include "forms/engine/text/model/stream_iterator.h"

namespace {

enum WordClass { space, letter, other, nothing };

TextItemKind passCluster(
    xqTextPosnBase& position, bool forward, bool byDisplay, char32_t* character)
{
    return forward ? position.nextCluster(0, byDisplay, character)
                   : position.prevCluster(0, byDisplay, character);
}

bool isBlank(char32_t c)
{
    // Punctuation and no-break spaces aren't in the list, so they count as letters, and "don't,"
    // is one word.
    return std::u32string_view(U"\t\n\f\r \u2029").find(c) != std::u32string_view::npos;
}

// The class of the cluster that it passes; here `other` is an object.
WordClass passAndClassify(xqTextPosnBase& position, bool forward, bool byDisplay)
{
    char32_t c = 0;
    const TextItemKind kind = passCluster(position, forward, byDisplay, &c);
    if (kind == TextItemKind::end)
        return nothing;
    if (kind == TextItemKind::paragraph || isBlank(c))
        return space;
    return kind == TextItemKind::text ? letter : other;
}

// Going on, it passes a word or an object and the blanks after it; going back, the blanks first
// and then the word. In "ab cd", from 0 it passes a, b and the blank, steps back from c and ends
// at 3; from 5 it passes d and c and steps back from the blank to 3.
bool moveByWord(xqTextPosnBase& position, bool forward, bool byDisplay)
{
    // The next state for each state and class.
    constexpr int stop = 3, stepBack = 4, inGap = 5;
    // State 2 is inside letters and 1 right behind an object. Rows 3 and 4 are empty because the
    // loop ends in those states.
    constexpr int onward[][3] = {{inGap, 2, 1}, {inGap, stepBack, stepBack}, {inGap, 2, stepBack},
        {}, {}, {inGap, stepBack, stepBack}};
    constexpr int backward[][3] = {{1, 2, stop}, {1, 2, stop}, {stepBack, 2, stepBack}};

    const std::size_t start = position.getIndex();
    // Steps in the order of the display could go round for ever.
    std::size_t stepsLeft = position ? position.getStream()->getCharCount() + 1 : 0;
    for (int state = 0; state != stop && state != stepBack && stepsLeft > 0; --stepsLeft) {
        const xqTextPosnBase before = position;
        const WordClass passed = passAndClassify(position, forward, byDisplay);
        if (passed == nothing)
            break;
        state = (forward ? onward : backward)[state][passed];
        if (state == stepBack)
            position.moveTo(before);
    }
    return position.getIndex() != start;
}

// Passes the letters of the item beside it. A word may be as long as the text.
bool passLetters(xqTextPosnBase& position, bool forward)
{
    const std::size_t index = position.getIndex();
    if (!forward && index == 0)
        return false;
    std::size_t offset = forward ? index : index - 1;
    const xqTextStrItem& item = position.getStream()->findItem(offset);
    if (!item.is(TextItemKind::text))
        return false;
    const std::u32string_view text = static_cast<const xqTextStrText&>(item).getText();
    if (forward) {
        const auto from = text.begin() + static_cast<std::ptrdiff_t>(offset);
        position.setIndex(index + (std::find_if(from, text.end(), isBlank) - from));
    } else {
        // This reverse iterator starts at the character at offset. In an item "ab cd" at the start
        // of the stream, index 5 gives offset 4, d and c are passed, and the index becomes 3.
        const auto from = text.rend() - static_cast<std::ptrdiff_t>(offset + 1);
        position.setIndex(index - (std::find_if(from, text.rend(), isBlank) - from));
    }
    return position.getIndex() != index;
}

// Skips the letters of one item at a time, then looks at one cluster with a copy, as the word may
// go on in the next item. A blank or the end of the text leaves the position where the letters
// ended.
bool expandToWordEdge(xqTextPosnBase& position, bool forward)
{
    const std::size_t start = position.getIndex();
    for (bool isFirst = true;; isFirst = false) {
        if (position.getStream() && passLetters(position, forward))
            isFirst = false;
        xqTextPosnBase walker = position;
        const WordClass passed = passAndClassify(walker, forward, false);
        // An object right next to it is a word of its own.
        if (passed == letter || (passed == other && isFirst))
            position.moveTo(walker);
        if (passed != letter)
            return position.getIndex() != start;
    }
}

// Goes from one word boundary to the next until the class of what lies beyond changes. Expanding
// stops at any change; otherwise blanks are passed too, after the word going on and before it
// going back. In "ab cd" it stops at 3, both from 0 and from 5. Here `other` takes in punctuation.
bool moveByBreaks(xqTextPosnBase& position, bool forward, bool expands)
{
    xqTextStreamIterator characters(position, forward);
    const auto classAt = [&](std::size_t index) {
        xqCharProps properties = 0;
        if (!characters.next(index, properties))
            return nothing;
        if (IsSpaceClass(properties))
            return space;
        const xqWordClass wordClass = WordClassOf(properties);
        return wordClass == xqWordClass::Any || wordClass == xqWordClass::MidLetter
                || wordClass == xqWordClass::MidNum
            ? other
            : letter;
    };

    const std::size_t start = position.getIndex();
    WordClass last = classAt(start);
    if (last == nothing || (expands && last != letter))
        return false;
    xqTextWordBreakIterator words(characters);
    for (std::size_t boundary; (boundary = words.next()) != xqTextBreakIterator::endMark;) {
        position.setIndex(boundary);
        const WordClass next = classAt(boundary);
        if (next == nothing || (next != last && (expands || (forward ? next : last) != space)))
            break;
        last = next;
    }
    return position.getIndex() != start;
}

bool isCombining(TextItemKind kind, char32_t c)
{
    return kind == TextItemKind::text && IsCombining(GetCharProperties(c));
}

}

// The index says where to read and comes back at the far side of the cluster, so the caller can go
// on from it. At the end of the text the answer is false, but the properties are set all the same.
bool xqTextStreamIterator::next(std::size_t& index, xqCharProps& properties)
{
    position_.setIndex(index);
    char32_t character = 0;
    const bool isRead
        = passCluster(position_, isForward_, isByDisplay_, &character) != TextItemKind::end;
    index = position_.getIndex();
    properties = isRead ? GetCharProperties(character) : layoutSpaceProperties;
    return isRead;
}

// Without the display's order, a cluster is an element together with the variation selector after
// it, and `character` gets the base: going back over both, from 2 to 0, c is first the selector
// and then the character before it.
TextItemKind xqTextPosnBase::stepCluster(
    bool forward, unsigned flags, bool byDisplay, char32_t* character)
{
    if (!stream_)
        return TextItemKind::end;
    // Peeking is dropped, as the second step, which joins a selector to its base, must start from
    // where the first one ended.
    flags &= ~TextStep::peek;
    const xqTextDisplay* display = stream_->getDisplay();
    const auto isSelectorNext = [&] {
        char32_t following = 0;
        return peekNext(flags, &following) == TextItemKind::text
            && IsVariationSelectorSupplement(following);
    };

    char32_t c = 0;
    TextItemKind kind = TextItemKind::end;
    if (byDisplay && display) {
        const xqTextPosnBase start = *this;
        // Goes on while it would rest between a character and its selector. The count and the
        // comparison with the start keep steps in display order from circling.
        for (std::size_t left = stream_->getCharCount() + 1; left > 0; --left) {
            xqTextPosnBase next = *this;
            char32_t passed = 0;
            if (!display->stepCluster(*this, forward, next, &passed) || !moveToPlaceOf(next))
                break;
            c = c ? c : passed;
            kind = c == objectCharacter   ? TextItemKind::embed
                : c == paragraphSeparator ? TextItemKind::paragraph
                                          : TextItemKind::text;
            if (!isSelectorNext() || isAt(start))
                break;
        }
    } else {
        kind = stream_->step(*this, forward, flags, &c);
        const bool mayBeComposed
            = forward ? c >= 0x3040 && c <= 0x30FF : c == 0x3099 || c == 0x309A;
        // The display may show several elements as one cluster, so the position goes on to the
        // cluster's edge, but only while the layout is up to date.
        if (mayBeComposed && display && display->isUpToDate() && !(flags & TextStep::noSnap)) {
            xqTextPosnBase snapped = *this;
            display->snapToCluster(snapped, forward);
            moveToPlaceOf(snapped);
        }
        if (kind == TextItemKind::text && forward && isSelectorNext())
            next(flags);
        else if (!forward && IsVariationSelectorSupplement(c)
            && peekPrev(flags) == TextItemKind::text)
            prev(flags, &c);
        else if (kind != TextItemKind::end && c == 0)
            c = objectCharacter;
    }
    if (character)
        *character = c;
    return kind;
}

TextItemKind xqTextPosnBase::nextCluster(unsigned flags, bool byDisplay, char32_t* character)
{
    return stepCluster(true, flags, byDisplay, character);
}

TextItemKind xqTextPosnBase::prevCluster(unsigned flags, bool byDisplay, char32_t* character)
{
    return stepCluster(false, flags, byDisplay, character);
}

bool xqTextPosnBase::nextWord(bool byDisplay, bool useBreaks)
{
    return useBreaks ? moveByBreaks(*this, true, false) : moveByWord(*this, true, byDisplay);
}

bool xqTextPosnBase::prevWord(bool byDisplay, bool useBreaks)
{
    return useBreaks ? moveByBreaks(*this, false, false) : moveByWord(*this, false, byDisplay);
}

bool xqTextPosnBase::expandToWordStart(bool useBreaks)
{
    return useBreaks ? moveByBreaks(*this, false, true) : expandToWordEdge(*this, false);
}

bool xqTextPosnBase::expandToWordEnd(bool useBreaks)
{
    return useBreaks ? moveByBreaks(*this, true, true) : expandToWordEdge(*this, true);
}

bool xqTextPosnBase::moveToStart(bool visual)
{
    const std::size_t start = getIndex();
    setIndex(0);
    if (visual)
        moveToLineStart(true);
    return getIndex() != start;
}

bool xqTextPosnBase::moveToEnd(bool visual)
{
    const std::size_t start = getIndex();
    setIndex(textEnd);
    if (visual)
        moveToLineEnd(true);
    return getIndex() != start;
}

bool xqTextPosnBase::nextParagraph(unsigned flags)
{
    return stream_ && stream_->searchForward(*this, TextItemKind::paragraph, flags);
}

// From inside a paragraph it goes to its start, and from a start to that of the one before: in
// "ab¶cd" from 5 to 3, and from 3 over the mark to 0. If it only peeked at the mark, it would find
// 3 again.
bool xqTextPosnBase::prevParagraph(unsigned flags)
{
    if (prev(flags & ~TextStep::peek) == TextItemKind::end)
        return false;
    findParagraphStart();
    return true;
}

bool xqTextPosnBase::findParagraphStart()
{
    const std::size_t start = getIndex();
    if (stream_ && stream_->searchBackward(*this, TextItemKind::paragraph, 0))
        next();
    return getIndex() != start;
}

bool xqTextPosnBase::moveToLineEdge(bool atEnd, bool visual)
{
    const xqTextDisplay* display = stream_ ? stream_->getDisplay() : nullptr;
    xqTextPosnBase edge = *this;
    return display && display->getLineEdge(*this, atEnd, visual, edge) && moveToPlaceOf(edge);
}

bool xqTextPosnBase::moveToLineStart(bool visual)
{
    return moveToLineEdge(false, visual);
}

bool xqTextPosnBase::moveToLineEnd(bool visual)
{
    return moveToLineEdge(true, visual);
}

bool xqTextPosnBase::moveLine(bool up)
{
    const xqTextDisplay* display = stream_ ? stream_->getDisplay() : nullptr;
    std::optional<xqMeasurement> goal = goalX_;
    xqTextPosnBase reached = *this;
    const bool hasMoved
        = display && display->moveLine(*this, up, goal, reached) && moveToPlaceOf(reached);
    // Written last, so that nothing the move does to goalX_ counts. It lets a caret that passes
    // through a short line go back to its old column.
    goalX_ = goal;
    return hasMoved;
}

bool xqTextPosnBase::moveLineUp()
{
    return moveLine(true);
}

bool xqTextPosnBase::moveLineDown()
{
    return moveLine(false);
}

bool xqTextPosnBase::moveToNextLineStart()
{
    if (!stream_ || !stream_->getDisplay())
        return false;
    return moveLineDown() ? moveToLineStart() : moveToEnd();
}

bool xqTextPosnBase::isAtLineStart(bool firstOnly) const
{
    const xqTextDisplay* display = stream_ && !stream_->isBusy() ? stream_->getDisplay() : nullptr;
    return display && display->isAtLineStart(*this, true, firstOnly);
}

std::size_t xqTextPosnBase::adjustDeleteCount(std::size_t count)
{
    if (!stream_ || count == 0)
        return 0;
    const std::size_t start = getIndex();
    xqTextPosnBase end = *this;
    // The sum can't overflow: with textEnd as the count it becomes textEnd, which setIndex() cuts
    // to the text.
    end.setIndex(start + std::min(count, textEnd - start));

    xqTextPosnBase base = end;
    char32_t c = 0;
    TextItemKind kind = TextItemKind::end;
    while (base.getIndex() > start && (kind = base.peekPrev(0, &c), isCombining(kind, c)))
        base.prevCluster();
    // A cluster that began before the start goes as a whole, so the position moves back to it.
    if (base.getIndex() < start) {
        setIndex(base.getIndex());
    } else if (base.getIndex() > start && kind == TextItemKind::text) {
        // The base goes, so its marks behind the end go too: of e, U+0301 and x, one element from
        // 0 becomes two. From 1 only the mark goes, as `base` has then come back to the start and
        // e stays.
        while (kind = end.peekNext(0, &c), isCombining(kind, c))
            end.next();
    }
    return end.getIndex() - getIndex();
}
