/*
 * Turns the text into lines block by block: wrapNextBlock reads one block, or one piece where
 * lines are cut, into this scratch line, measures it and has xqTextBreakState cut lines from it.
 * Where to read and with which attributes comes from the shared xqTextWrapState, whose position
 * every fetch moves on, so what concerns the block's start is asked before. A call may also just
 * set the state back to an earlier place and answer true, which leaves the wrapping to the next
 * call.
 */
#include "forms/engine/text/layout/wrap/wrap_line.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/display/line/substitute_attr.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/line_breaker.h"
#include "forms/engine/text/model/stream.h"

#include <algorithm>

xqTextWrapLine::xqTextWrapLine(xqTextWrapState& state)
    : xqTextDispLineBase(state.getFrame())
    , state_(state)
{
    flags.startsText = state.isAtTextStart();
    flags.startsParagraph = state.isParagraphStartPending;
    flags.isRotated = state.getDisplay().isVertical();
    flags.isRightToLeft = state.isRightToLeft;
    displayOptions = state.getDisplay().optionWord;
}

bool xqTextWrapLine::wrapNextBlock()
{
    xqTextWrapPoint point = state_.startBlock();
    // startBlock may have begun a paragraph of another direction than the constructor saw.
    flags.isRightToLeft = state_.isRightToLeft;
    if (state_.cutsLine())
        return wrapPiece(std::move(point));
    // Asked before the fetch, which moves the position past this block.
    const bool isInList = state_.isInList();
    const bool isWhole = fetchBlock();
    // Counts the whole block: a pass that resumed inside it adds the characters that the old lines
    // before it show.
    const auto outgrowsHyphenation = [&] {
        return point.blockAttr && point.blockAttr->getEnum(xqTextAttr::HyphenationLevel) != 0
            && state_.countCharsFromBlockStart() + getCharCount() > xqTextWordBreaker::longestBlock;
    };
    if (!point.startsBlock && (needsTextBefore(point.context) || outgrowsHyphenation())
        && state_.restartAtBlockStart())
        return true;
    if (point.context.isComplex)
        setSimple(false);
    measureBlock();
    const bool isDone = xqTextBreakState(*this, std::move(point), isInList).breakIntoLines();
    // Only a block that was read whole and broken to its end lets the old lines take over behind
    // it.
    if (!isWhole)
        state_.endShortenedBlock();
    else if (isDone)
        state_.convergeAfterBlock();
    return state_.hasMoreToWrap();
}

bool xqTextWrapLine::wrapPiece(xqTextWrapPoint point)
{
    const xqTextPieceEnd end = FindPieceEnd(state_);
    // The pass begins again at the text's start, so this is settled before anything is fetched.
    if (end.cutting != state_.getDisplay().getLineCutting()) {
        state_.restartLine(end.cutting);
        return true;
    }
    xqTextStream& stream = state_.getStream();
    const bool endsText = end.index == stream.getCharCount();
    fetch(xqTextPosnBase(&stream, end.index), end.index - state_.position.getIndex(), endsText);
    flags.isPiece = !flags.startsText || !endsText;
    if (!endsText)
        flags.paragraphEnd = xqTextParagraphEnd::none;

    // The first piece names the block's attribute and later ones pass it on. It is taken here
    // because the point is moved away below.
    const xqTextAttrRef blockAttr = point.startsBlock ? getOwnAttrAt(0) : point.blockAttr.get();
    measureBlock();
    xqTextBreakState(*this, std::move(point), false).breakIntoLines();
    if (!endsText)
        state_.continueLine(blockAttr.get());
    return state_.hasMoreToWrap();
}

// Whether the lines before this text may look different with it, or the text without them.
bool xqTextWrapLine::needsTextBefore(const xqTextWrapPoint::Context& context) const
{
    // A bracket opened in an earlier line takes its direction partly from the letters inside it,
    // so one against the paragraph's may change how that line looks.
    return !isSimple()
        && (!context.isComplex
            || (context.openBrackets > 0
                && std::ranges::any_of(getContent().classWords,
                    [&](xqCharProps word) { return IsLetterAgainst(flags.isRightToLeft, word); })));
}

bool xqTextWrapLine::fetchBlock()
{
    xqTextPosnBase end;
    const std::size_t count = state_.position.getStream()->findHardBreak(state_.position, end);
    // The count leaves out the break itself: two letters and their break are fetched as three
    // characters, two letters at the text's end as two.
    const bool endsText = end.next() == TextItemKind::end;
    return fetch(end, count + !endsText, endsText,
        getFrame()->omitsHiddenText() ? state_.getLongestBlock() : textEnd);
}

bool xqTextWrapLine::fetch(xqTextPosnBase end, std::size_t count, bool endsText, std::size_t limit)
{
    const xqTextPosnBase from = state_.position;
    reserveCharacters(std::min(count, limit), false);

    const xqTextAttrRef attr = state_.getMergedAttr(state_.characterAttr.get());
    xqTextDispLineBuilder builder(*this, state_, from, attr.get(), limit);
    from.getStream()->addToDisplay(from, end, builder);
    const bool isWhole = !builder.isFull();
    builder.finish(builder.hasEndedParagraph() || endsText, endsText);
    end.climbTo(state_.position);
    return isWhole;
}

const xqTextAttr* xqTextWrapLine::getOwnAttrAt(std::size_t index) const
{
    const xqTextAttr* attr = getAttrAt(index);
    const auto* substitute = dynamic_cast<const xqTextSubstituteAttr*>(attr);
    return substitute ? substitute->getOwn().get() : attr;
}

void xqTextWrapLine::measureBlock()
{
    if (needsWidths())
        measureAndShape();
    else
        getContext().getWritingSystemResource().resolveLevels(*this);
}

// A width of 0 still bounds the line; only a negative one means that there is no limit.
bool xqTextWrapLine::isBounded() const
{
    return !getFrame()->getNoWrap() && getFrame()->getMaxLineSize().getValue() >= 0;
}

// Simple text gives them to its line, which shapes other text itself.
bool xqTextWrapLine::needsWidths() const
{
    return isSimple() || isBounded() || !getContent().objects.empty()
        || getFrame()->getLineCharCount() > 0;
}

void xqTextWrapLine::measureAndShape()
{
    measure();
    if (!isSimple())
        getContext().getWritingSystemResource().measureLine(*this);
}
