/*
 * Works on the text between two positions, an anchor and a focus, either of which may lie first.
 * Which one is the start is worked out from their indexes at each request, so functions that move
 * both ends take their references first and call `normalise` last. The selecting functions move
 * the positions themselves, while attribute, markup and most editing calls turn the ends into
 * indexes or a length and leave the work to the stream. Without a stream those calls do nothing or
 * give a default result.
 */
#include "forms/engine/text/model/range.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/items.h"
#include "forms/engine/text/unicode/char_properties.h"

namespace {

bool isCombiningNext(const xqTextPosnBase& position)
{
    char32_t c = 0;
    return position.peekNext(0, &c) == TextItemKind::text
        && (IsCombining(GetCharProperties(c)) || IsVariationSelectorSupplement(c));
}

// The start and the end of the cluster that the position lies in, or the position itself twice.
std::pair<std::size_t, std::size_t> clusterAround(xqTextPosnBase position)
{
    // One cluster back and one forward again ends beyond the index only when the index was inside
    // a cluster. With a cluster from 4 to 7, index 5 goes to 4 and then to 7, which gives 4 and 7;
    // index 7 comes back to 7 and is returned twice.
    const std::size_t index = position.getIndex();
    if (position.prevCluster() == TextItemKind::end)
        return {index, index};
    const std::size_t start = position.getIndex();
    position.nextCluster();
    return position.getIndex() > index ? std::pair(start, position.getIndex())
                                       : std::pair(index, index);
}

}

void xqTextRange::setSpan(xqTextStream* stream, std::size_t anchor, std::size_t focus)
{
    anchor_.attachAt(stream, anchor);
    focus_.attachAt(stream, focus);
    normalise();
}

void xqTextRange::normalise()
{
    // The order comes from the indexes, so this has to run after they change. Where both ends
    // meet, the anchor counts as the start and the focus as the end.
    getStart().setAffinity(true);
    getEnd().setAffinity(false);
}

bool xqTextRange::isEqual(const xqTextRange& other) const
{
    // Direction counts: a range from 2 to 5 differs from one from 5 to 2.
    return anchor_.isAt(other.anchor_) && focus_.isAt(other.focus_);
}

xqTextPosn& xqTextRange::getPosn(End end)
{
    return end == End::focus ? focus_
        : end == End::start  ? getStart()
        : end == End::end    ? getEnd()
                             : anchor_;
}

void xqTextRange::setPosn(End end, const xqTextPosnBase& position)
{
    getPosn(end).moveTo(position);
    normalise();
}

void xqTextRange::setPosnIndex(End end, std::size_t index)
{
    // An end may be moved past the other, and the two then swap roles: the start of 2 to 5, set to
    // 9, gives 5 to 9.
    getPosn(end).setIndex(index);
    normalise();
}

bool xqTextRange::unionWith(const xqTextRange& other, xqTextRange& out) const
{
    if (!getStream() || getStream() != other.getStream())
        return false;
    // The list form of minmax returns values. The form with two arguments would return references
    // to temporaries that are gone after this statement.
    const auto [firstStart, lastStart]
        = std::minmax({getStart().getIndex(), other.getStart().getIndex()});
    const auto [firstEnd, lastEnd] = std::minmax({getEnd().getIndex(), other.getEnd().getIndex()});
    // A gap is filled as well: 0 to 3 and 5 to 8 set `out` to 0 to 8, but the result is false,
    // since 5 is above 3.
    out.setSpan(getStream(), firstStart, lastEnd);
    return lastStart <= firstEnd;
}

std::size_t xqTextRange::countItemsOfKind(TextItemKind kind) const
{
    std::size_t count = 0;
    for (xqTextPosnBase walker = getStart(); walker.getIndex() < getEnd().getIndex();) {
        const TextItemKind passed = walker.next();
        if (passed == TextItemKind::end)
            break;
        // An element whose step ends beyond the range does not count.
        count += passed == kind && walker.getIndex() <= getEnd().getIndex();
    }
    return count;
}

xqString xqTextRange::getText(bool fieldsAsText) const
{
    return getStream()
        ? getStream()->getTextOf(getStart().getIndex(), getEnd().getIndex(), fieldsAsText)
        : xqString::getEmpty();
}

xqTextStream& xqTextRange::copyToStream(xqTextStream& target) const
{
    if (getStream())
        getStream()->copySpanTo(target, getStart().getIndex(), getEnd().getIndex());
    return target;
}

void xqTextRange::writeMarkup(
    xqTextMarkupBase& writer, const xqTextAttr* baseAttr, bool relative, bool fieldsAsText) const
{
    if (getStream()) {
        getStream()->writeSpan(
            getStart().getIndex(), getEnd().getIndex(), writer, baseAttr, relative, fieldsAsText);
    }
}

void xqTextRange::deleteText(bool raw)
{
    getStart().deleteForward(getLength(), raw);
    // Once both ends meet, the anchor is the start even if it was the end before, so the
    // affinities are set again.
    normalise();
}

void xqTextRange::replaceText(const xqString& text, bool raw)
{
    if (getStream())
        getStream()->replaceText(getStart(), getLength(), text, raw);
}

void xqTextRange::replaceWithChar(char32_t character, bool raw)
{
    // Values above 0x10FFFF are no code points and go in as U+FFFD.
    replaceText(xqString().appendCodePoint(character > 0x10FFFF ? 0xFFFD : character), raw);
}

void xqTextRange::replaceWithStream(const xqTextStream& source, bool raw)
{
    if (getStream())
        getStream()->replaceWithStream(getStart(), getLength(), source, raw);
    normalise();
}

void xqTextRange::replaceWithMarkup(xqMarkupIn& reader)
{
    deleteText();
    if (getStream())
        getStream()->insertMarkupAt(getStart(), reader);
}

void xqTextRange::getTextAttr(xqTextAttr& out) const
{
    if (getStream())
        getStream()->getTextAttr(getStart().getIndex(), getEnd().getIndex(), out);
    else
        out = GetScratchTextAttr(false);
}

void xqTextRange::setTextAttr(const xqTextAttr& attr, bool exact)
{
    if (getStream())
        getStream()->setTextAttr(getStart().getIndex(), getEnd().getIndex(), attr, exact);
}

bool xqTextRange::wrapInStyle(
    const xqTextNestedStream& style, bool directly, const xqTextAttr* attr)
{
    return getStream()
        && getStream()->wrapInStyle(
            getStart().getIndex(), getEnd().getIndex(), style, directly, attr);
}

bool xqTextRange::indent(const xqMeasurement* step, bool outdent)
{
    return getStream()
        && getStream()->indentRange(getStart().getIndex(), getEnd().getIndex(), step, outdent);
}

bool xqTextRange::increaseIndent(const xqMeasurement* step)
{
    return indent(step, false);
}

bool xqTextRange::decreaseIndent(const xqMeasurement* step)
{
    return indent(step, true);
}

bool xqTextRange::selectWord(bool useBreaks, bool tabCheck)
{
    if (tabCheck && isEmpty()) {
        xqTextPosnBase other = focus_;
        char32_t character = 0;
        if (focus_.isLineEndSide())
            other.prevCluster(0, false, &character);
        else
            other.nextCluster(0, false, &character);
        if (character == U'\t') {
            // The tab may lie on either side: with the caret at 6 and the tab before it, `other`
            // is at 5 and the span is 5 to 6.
            const auto [start, end] = std::minmax({other.getIndex(), focus_.getIndex()});
            setSpan(getStream(), start, end);
            return true;
        }
    }
    xqTextPosn &start = getStart(), &end = getEnd();
    start.expandToWordStart(useBreaks);
    end.expandToWordEnd(useBreaks);
    normalise();
    return !isEmpty();
}

bool xqTextRange::selectLine()
{
    xqTextPosn &start = getStart(), &end = getEnd();
    if (!start.moveToLineStart())
        return false;
    end.moveToNextLineStart();
    normalise();
    return true;
}

bool xqTextRange::selectParagraph()
{
    xqTextPosn &start = getStart(), &end = getEnd();
    // A range that already ends behind a paragraph mark stays there, or it would take in the next
    // paragraph too. An empty one there stands at the start of that next paragraph, and so moves
    // on.
    if (isEmpty() || end.peekPrev() != TextItemKind::paragraph)
        end.nextParagraph();
    start.findParagraphStart();
    normalise();
    return getStream();
}

void xqTextRange::expandToAtomic(int mode)
{
    if (mode != 0 && isEmpty())
        return;
    xqTextPosn &start = getStart(), &end = getEnd();
    xqTextPosnBase inStart, inEnd;
    start.findAtomicStream(inStart);
    // An end right before a link has nothing of it.
    if (end.findAtomicStream(inEnd) && inEnd.getIndex() == 0 && !isEmpty())
        inEnd.reset();
    // Both streams are null when neither end is in a link, so that case returns here as well.
    if (mode == 2 && inStart.getStream() == inEnd.getStream())
        return;
    // The position found is one inside the link, so its index is turned into one of the range's
    // own stream before the start takes it.
    if (inStart && (inStart.moveToLineStart() || inStart.moveToStart()))
        start.setIndex(inStart.indexInAncestor(getStream()));
    if (inEnd && (inEnd.moveToLineEnd() || inEnd.moveToEnd()))
        end.setIndex(inEnd.indexInAncestor(getStream()));
    normalise();
}

bool xqTextRange::extendForDelete(bool forward, bool byDisplay, bool combiningMode)
{
    if (isEmpty() && forward)
        focus_.nextCluster(0, byDisplay);
    else if (isEmpty())
        focus_.prevCluster(0, byDisplay);
    if (isEmpty())
        return false;

    // Taken only now, since a backward step has put the focus before the anchor and so made it the
    // start.
    xqTextPosn &start = getStart(), &end = getEnd();
    const std::size_t count = start.adjustDeleteCount(getLength());
    end.setIndex(start.getIndex() + count);
    if (combiningMode) {
        // A mark goes together with its base: in e, U+0301, x, a range from 1 to 2 is made to
        // start at 0.
        while (isCombiningNext(start) && start.peekPrev() == TextItemKind::text)
            start.prev();
        while (isCombiningNext(end))
            end.next();
    } else {
        start.setIndex(clusterAround(start).first);
        end.setIndex(clusterAround(end).second);
    }
    normalise();
    return true;
}

bool xqTextRange::getSelectionRects(std::vector<xqMeasureRect>& rects) const
{
    const xqTextDisplay* display = getStream() ? getStream()->getDisplay() : nullptr;
    return display && display->getSelectionRects(*this, rects);
}

xqTextPosn xqTextRange::posnAtChars(std::ptrdiff_t count) const
{
    // Counted from the start, whichever way the selection was made.
    return getStart().offsetByChars(count);
}

xqTextRange xqTextRange::subRangeByChars(std::ptrdiff_t start, std::ptrdiff_t length) const
{
    return getStart().spanByChars(start, length);
}
