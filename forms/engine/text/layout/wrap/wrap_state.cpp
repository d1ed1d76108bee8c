/*
 * Decides where a pass of wrapping starts, carries its state from block to block, and notices
 * where it can stop. The constructor turns the display's change into a start line, and chooseStart
 * loads the frame, the height used and the attributes in force there, from the old line's entry or
 * anew at the text's start. Then each block begins with startBlock, and converge compares the
 * place reached with the old line that starts there. finish drops the frames behind unless the
 * pass converged. Line indices include the new lines, so there must be none when a start is
 * chosen.
 */
#include "forms/engine/text/layout/wrap/wrap_state.h"

#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/legacy_bits.h"
#include "forms/engine/text/styles/lists.h"

using Kind = xqTextDisplayChange::Kind;

// A return before chooseStart leaves frame_ null, which hasNothingToDo reports: there is no
// change, or no frame has an open fill.
xqTextWrapState::xqTextWrapState(xqTextDisplay& display, bool incremental,
    std::size_t changedFrameIndex, const xqTextAttr* baseAttr, std::size_t longestBlock)
    : display_(display)
    , stream_(*display.getStream())
    , change_(display.getChange())
    , isIncremental_(incremental)
    , mayKeepLines_(incremental && change_.kind <= Kind::span)
    , changedFrameIndex_(changedFrameIndex)
    , baseAttr_(baseAttr)
    , longestBlock_(longestBlock)
{
    if (change_.kind == Kind::none)
        return;
    if (isIncremental_ && change_.kind < Kind::everything) {
        const std::optional<Place> changed = findChangedLine();
        const xqTextFrame* frame = changed ? stream_.getFrame(changed->frame) : nullptr;
        chooseStart(changed.value_or(Place{}),
            changed && canStartAt(*changed)
                && (frame->isInPieces() || frame->isLineUnaffected(change_, changed->line)));
        return;
    }
    std::size_t first = 0;
    if (!isIncremental_ && stream_.getFrameCount() > 0) {
        while (!stream_.getFrame(first)
            || stream_.getFrame(first)->getFill() != xqTextFrame::Fill::open) {
            if (++first == stream_.getFrameCount())
                return;
        }
    }
    Place place{first, 0};
    chooseStart(stepBack(place) ? place : Place{}, false);
}

xqTextWrapState::~xqTextWrapState() = default;

// The last line that starts before the change.
auto xqTextWrapState::findChangedLine() const -> std::optional<Place>
{
    for (std::size_t index = stream_.getFrameCount(); index-- > 0;) {
        const xqTextFrame* frame = stream_.getFrame(index);
        if (const std::size_t count = frame ? frame->countLinesBefore(change_.index) : 0)
            return Place{index, count - 1};
    }
    return std::nullopt;
}

// Neither the keeps of the lines before a start nor their frames may depend on those behind it.
bool xqTextWrapState::canStartAt(Place place) const
{
    const auto& [line, point] = getEntry(place);
    if (!point.isResumable)
        return false;
    if (!stream_.isDisplayStream()) {
        return place.line > 0 && line->flags.startsParagraph
            && line->flags.keepState == xqTextKeepState::none;
    }
    // With three or more widows, a line before the changed one can be tied as well, and a
    // paragraph that grows by a line has to untie it. So its first line is the only start in it.
    return line->flags.startsParagraph || !point.paragraphAttr
        || point.paragraphAttr->getEnum(xqTextAttr::Widows) <= 2;
}

auto xqTextWrapState::findStartBefore(Place place) const -> Place
{
    const auto entry = [&]() -> const xqTextFrameLine& { return getEntry(place); };
    // The changed word may have begun lines before, and may now be hyphenated elsewhere. Without
    // hyphens, a line that is full of it stays so.
    const auto continuesWord = [&] {
        const xqTextBreakKind kind = entry().line->flags.breakBefore;
        const xqTextAttr* attr = entry().point.blockAttr.get();
        return kind == xqTextBreakKind::hyphenated
            || (kind == xqTextBreakKind::forced
                && (!attr || attr->getEnum(xqTextAttr::HyphenationLevel) != 0));
    };
    while (continuesWord() && stepBack(place)) { }
    // The line before may now have room for this one's first word. Across a mandatory break no
    // word can move up.
    if (!entry().point.startsBlock)
        stepBack(place);
    while (!canStartAt(place)) {
        if (!stepBack(place))
            return {};
    }
    return place;
}

void xqTextWrapState::chooseStart(Place place, bool exact)
{
    if (!exact && (place.frame > 0 || place.line > 0))
        place = findStartBefore(place);
    if (!setFrame(place.frame))
        return;
    setStartLine(place.line);
    if (!isAtTextStart()) {
        resumeAt(frame_->getEntry(place.line));
        return;
    }
    position.attach(&stream_);
    characterAttr = position.getAttrAt(TextLookup::following);
    paragraphAttr_ = nullptr;
    isParagraphStartPending = true;
    resumedPoint_.reset();
}

bool xqTextWrapState::setFrame(std::size_t index)
{
    xqTextFrame* frame = stream_.getOrCreateFrame(index, false);
    if (!frame)
        return false;
    frame_ = frame;
    frameIndex_ = index;
    frameBox_ = frame->prepareLayout(*this);
    isFrameLayoutPending_ = true;
    return true;
}

void xqTextWrapState::setStartLine(std::size_t line)
{
    startLine_ = nextOldLine_ = line;
    y_ = line > 0 ? frame_->getLine(line).getTop() - frame_->getLine(0).getTop() : xqMeasurement();
}

// The next line is to be made of the text of this one, in its place.
void xqTextWrapState::resumeAt(const xqTextFrameLine& entry)
{
    const xqTextDispLine& line = *entry.line;
    line.getStartPosition()->climbTo(position);
    characterAttr = entry.point.characterAttr;
    paragraphAttr_ = entry.point.paragraphAttr;
    isParagraphStartPending = line.flags.startsParagraph;
    isRightToLeft = line.flags.isRightToLeft;
    paragraphLineNumber_ = line.layoutValue;
    resumedPoint_ = entry.point.startsBlock ? std::nullopt : std::optional(entry.point);
    // Where a paragraph starts, this must be the attribute of the one before until
    // readParagraphValues has taken from it the break asked for after it.
    if (Place before{frameIndex_, getLineIndex()}; isParagraphStartPending)
        paragraphAttr_ = stepBack(before) ? getEntry(before).point.paragraphAttr : nullptr;
}

std::size_t xqTextWrapState::countCharsFromBlockStart() const
{
    std::size_t count = 0;
    // Goes back from the line before the start, up to and with the one that starts the block:
    // lines of 10 and 12 characters make 22.
    for (Place place{frameIndex_, getLineIndex()}; stepBack(place);) {
        count += getEntry(place).line->getCharCount();
        if (getEntry(place).point.startsBlock)
            break;
    }
    return count;
}

bool xqTextWrapState::restartAtBlockStart()
{
    // Lines made already would be counted on from the earlier start, so going back is only
    // possible before the first.
    if (!stream_.isDisplayStream() || !newLines_.empty())
        return false;
    Place place{frameIndex_, startLine_};
    while (!getEntry(place).point.startsBlock && stepBack(place)) { }
    chooseStart(place, false);
    return true;
}

bool xqTextWrapState::cutsLine() const
{
    return display_.getLineCutting() != xqTextLineCutting::none;
}

std::optional<std::size_t> xqTextWrapState::findOldStart(std::size_t from, std::size_t to) const
{
    // Without old lines to keep, textEnd lies past the last line and gives nothing. With lines at
    // 0, 4 and 8, the range from 3 to 5 gives 4.
    const std::size_t line = mayKeepLines_ ? frame_->countLinesBefore(from) : textEnd;
    const std::optional<std::size_t> start
        = line < frame_->getLineCount() ? frame_->getLineStart(line) : std::nullopt;
    return start && *start <= to ? start : std::nullopt;
}

void xqTextWrapState::continueLine(const xqTextAttr* blockAttr)
{
    resumedPoint_ = xqTextWrapPoint{.paragraphAttr = paragraphAttr_,
        .blockAttr = blockAttr,
        .characterAttr = characterAttr,
        .isResumable = true};
    converge(position, *resumedPoint_);
}

void xqTextWrapState::restartLine(xqTextLineCutting cutting)
{
    display_.setLineCutting(cutting);
    // Old lines that were cut in another way can't be kept. The new ones are taken out before
    // chooseStart, which would count them and miss the text's start.
    mayKeepLines_ = false;
    for (xqTextFrameLine& entry : std::exchange(newLines_, {}))
        stream_.ensureContext().recycleLine(std::move(entry.line));
    progress_ = Progress::wrapping;
    chooseStart({}, true);
}

xqTextWrapPoint xqTextWrapState::getBlockStartPoint() const
{
    return {.paragraphAttr = paragraphAttr_,
        .characterAttr = characterAttr,
        .startsBlock = true,
        .isResumable = position.getStream() == &stream_};
}

xqTextWrapPoint xqTextWrapState::startBlock()
{
    progress_ = Progress::wrapping;
    // Comes before getBlockStartPoint, which hands out the paragraph's attribute. A resumed point
    // serves for one block only.
    if (std::exchange(isParagraphStartPending, false))
        readParagraphValues();
    const std::optional<xqTextWrapPoint> resumed = std::exchange(resumedPoint_, std::nullopt);
    return resumed ? *resumed : getBlockStartPoint();
}

void xqTextWrapState::readParagraphValues()
{
    // Must be read while the attribute is still that of the paragraph before.
    pendingKeep_ = MapPageBreakClass(paragraphAttr_.get(), xqTextAttr::PageBreakAfter);
    if (const xqTextAttr* attr = position.getAttrAt(TextLookup::following))
        paragraphAttr_ = attr;
    paragraphLineNumber_ = 0;

    // The first to name a direction decides: the paragraph's attribute, or the characters' if it
    // has none, then the stream's override, then the display.
    const xqTextAttr* attr = paragraphAttr_ ? paragraphAttr_.get() : characterAttr.get();
    std::optional<bool> said;
    if (attr)
        said = IsRightToLeftDirection(attr->getEnum(xqTextAttr::ParagraphDirection));
    if (!said)
        said = IsRightToLeftDirection(static_cast<std::uint32_t>(stream_.directionOverride));
    isRightToLeft = said ? *said : display_.isRightToLeft(attr);
}

bool xqTextWrapState::isInList() const
{
    xqTextPosnBase inside(&stream_, position.indexInAncestor(&stream_));
    return inside.descendInto(inside, false, xqStyleListItem::classId);
}

xqTextAttrRef xqTextWrapState::getMergedAttr(const xqTextAttr* attr) const
{
    xqTextAttrRef result;
    xqRef<xqTextAttr> copy;
    // Earlier attributes win and later ones fill their gaps: an override with a weight, over an
    // attribute with a weight and a size, gives the override's weight and that size. Gaps are
    // filled in a copy, so the shared attributes stay as they are.
    for (const xqTextAttr* next :
        {overrideAttr.get(), attr, characterAttr.get(), baseAttr_.get()}) {
        if (!result) {
            result = next;
        } else if (next && next != result.get() && result->lacksAnyOf(*next)) {
            if (!copy)
                result = copy = new xqTextAttr(*result);
            copy->inheritFrom(*next);
        }
    }
    return result;
}

bool xqTextWrapState::converge(const xqTextPosnBase& place, const xqTextWrapPoint& point)
{
    if (!mayKeepLines_ || !point.isResumable || !hasMoreToWrap())
        return false;
    const std::size_t index = place.indexInAncestor(&stream_);
    // With a change that ends at 5, a line at 5 is still wrapped anew, and 6 is the first place to
    // compare.
    if (index <= change_.getEnd())
        return false;
    // Goes only forward until a new start is chosen, so a pass doesn't search the old lines again
    // for each block. A line without a start compares as less and is skipped.
    while (nextOldLine_ < frame_->getLineCount() && frame_->getLineStart(nextOldLine_) < index)
        ++nextOldLine_;
    if (nextOldLine_ == 0 || nextOldLine_ == frame_->getLineCount()
        || frame_->getLineStart(nextOldLine_) != index)
        return false;

    const xqTextDispLine& line = frame_->getLine(nextOldLine_);
    const xqTextWrapPoint& old = frame_->getEntry(nextOldLine_).point;
    const bool startsParagraph = point.startsBlock && isParagraphStartPending;
    if (!old.isResumable || old.startsBlock != point.startsBlock
        || line.flags.startsParagraph != startsParagraph || old.breakBefore != point.breakBefore
        || old.context != point.context || !AttrsEqual(old.blockAttr.get(), point.blockAttr.get())
        || !AttrsEqual(old.characterAttr.get(), point.characterAttr.get()))
        return false;
    // Whether a paragraph's first line begins a page also depends on the paragraph before, which
    // its own entry doesn't tell. So the old and the new one before it must ask for the same.
    if (startsParagraph) {
        const auto asksAfter = [](const xqTextWrapPoint& before) {
            return MapPageBreakClass(before.paragraphAttr.get(), xqTextAttr::PageBreakAfter);
        };
        if (asksAfter(frame_->getEntry(nextOldLine_ - 1).point) != asksAfter(point))
            return false;
    } else if (line.layoutValue != paragraphLineNumber_
        || !AttrsEqual(old.paragraphAttr.get(), point.paragraphAttr.get())) {
        return false;
    }
    // Where frames end, the old lines must also stand where they stood.
    if (!stream_.isDisplayStream()
        && (!startsParagraph || line.flags.keepState != xqTextKeepState::none
            || line.getTop() - frame_->getLine(0).getTop() != y_))
        return false;
    progress_ = Progress::converged;
    return true;
}

void xqTextWrapState::convergeAfterBlock()
{
    converge(position, getBlockStartPoint());
}

void xqTextWrapState::finish()
{
    // The place behind the last new line, taken before the frame is finished. After converging,
    // the old lines go on from here.
    const Place next{frameIndex_, getLineIndex()};
    finishFrame();
    if (progress_ != Progress::converged)
        stream_.truncateFrames(frameIndex_ + 1);
    else if (!stream_.getLegacy().has(WrapLegacy::noPagination))
        refreshKeepsAfter(next);
}
