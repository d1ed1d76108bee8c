#include "forms/engine/text/layout/wrap/wrap_line.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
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
    flags.isRightToLeft = state_.isRightToLeft;
    const bool isInList = state_.isInList();
    const bool isWhole = fetchBlock();
    const auto outgrowsHyphenation = [&] {
        return point.blockAttr && point.blockAttr->getEnum(xqTextAttr::HyphenationLevel) != 0
            && state_.countCharsFromBlockStart() + getCharCount() > xqTextWordBreaker::longestBlock;
    };
    if (!point.startsBlock && (needsTextBefore(point.context) || outgrowsHyphenation())
        && state_.restartAtBlockStart())
        return true;
    if (point.context.isComplex)
        setSimple(false);
    if (needsWidths())
        measureAndShape();
    else
        getContext().getWritingSystemResource().resolveLevels(*this);
    const bool isDone = xqTextBreakState(*this, std::move(point), isInList).breakIntoLines();
    if (!isWhole)
        state_.endShortenedBlock();
    else if (isDone)
        state_.convergeAfterBlock();
    return state_.hasMoreToWrap();
}

// Whether the lines before this text may look different with it, or the text without them.
bool xqTextWrapLine::needsTextBefore(const xqTextWrapPoint::Context& context) const
{
    return !isSimple()
        && (!context.isComplex
            || (context.openBrackets > 0
                && std::ranges::any_of(getContent().classWords,
                    [&](xqCharProps word) { return IsLetterAgainst(flags.isRightToLeft, word); })));
}

bool xqTextWrapLine::fetchBlock()
{
    const xqTextPosnBase from = state_.position;
    xqTextPosnBase end;
    const std::size_t count = from.getStream()->findHardBreak(from, end);
    const bool endsText = end.next() == TextItemKind::end;
    const std::size_t limit = getFrame()->omitsHiddenText() ? state_.getLongestBlock() : textEnd;
    reserveCharacters(std::min(count, limit) + !endsText, false);

    const xqTextAttrRef attr = state_.getMergedAttr(state_.characterAttr.get());
    xqTextDispLineBuilder builder(*this, state_, from, attr.get(), limit);
    from.getStream()->addToDisplay(from, end, builder);
    const bool isWhole = !builder.isFull();
    builder.finish(builder.hasEndedParagraph() || endsText, endsText);
    end.climbTo(state_.position);
    return isWhole;
}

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
