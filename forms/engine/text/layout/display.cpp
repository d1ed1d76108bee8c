/*
 * Turns reports of edits into as little new layout as they allow. A report translates its place
 * into the bound stream and records it in change_, and update then compares the settings with the
 * former ones, decides between partial and complete wrapping, runs wrap and clears the change.
 * Suspensions put that off and let changes gather, while locks drop the reports. Frames that take
 * overflowing text get a pass of their own afterwards.
 */
#include "forms/engine/text/layout/display.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/wrap_line.h"
#include "forms/engine/text/unicode/break_finder.h"

using Kind = xqTextDisplayChange::Kind;

std::optional<std::size_t> IndexInOuterStream(
    const xqTextStream& outer, const xqTextStream* stream, std::size_t index)
{
    xqTextPosnBase place;
    if (!stream || !stream->indexInAncestor(&outer, place, index))
        return std::nullopt;
    return place.getIndex();
}

xqTextDisplay::xqTextDisplay(xqTextScroller* scroller, xqGfxEnv* environment)
    : connection_(scroller)
    , environment_(environment)
{
}

xqTextDisplay::~xqTextDisplay()
{
    unbind();
}

void xqTextDisplay::bind(xqTextSparseStream& stream, bool noLayout, const xqTextAttr* attr)
{
    // unbind clears environment_, which the new binding still needs.
    xqGfxEnv* const environment = environment_;
    unbind();
    environment_ = environment;
    stream_ = &stream;
    connection_.setDisplay(this);
    stream.setDisplay(this);
    if (!noLayout)
        layoutAll(attr);
}

void xqTextDisplay::unbind()
{
    if (stream_) {
        // The frames point at this display.
        for (std::size_t i = 0; i < stream_->getFrameCount(); ++i) {
            if (xqTextFrame* frame = stream_->getFrame(i, true))
                frame->deleteLines();
        }
        stream_->setDisplay(nullptr);
        connection_.setDisplay(nullptr);
    }
    stream_ = nullptr;
    environment_ = nullptr;
    // With lineCount_ at 0 the next update is a complete layout, and an endSuspension that is
    // still to come finds no suspension and does nothing.
    suspensions_ = locks_ = lineCount_ = 0;
    isFontSubstituted = false;
    breakFinder_.reset();
}

void xqTextDisplay::detach(xqTextStream& stream)
{
    if (&stream != stream_) {
        stream.setDisplay(nullptr);
        requestRewrap();
    } else if (stream_->ownDisplay_.get() == this) {
        // This destroys the display itself, so none of its members may be touched afterwards.
        stream_->ownDisplay_.reset();
    } else {
        unbind();
    }
}

xqTextContext& xqTextDisplay::getContext() const
{
    return stream_->ensureContext();
}

const xqTextLegacy& xqTextDisplay::getLegacy() const
{
    return stream_->getLegacy();
}

// The length also shows insertions and deletions whose reports were dropped under a lock.
bool xqTextDisplay::isUpToDate() const
{
    return change_.kind == Kind::none && laidOutLength_ == stream_->getCharCount();
}

bool xqTextDisplay::textInserted(const xqTextStream& stream, std::size_t index, std::size_t count)
{
    return report(Kind::insertion, stream, index, count);
}

bool xqTextDisplay::textDeleted(const xqTextStream& stream, std::size_t index, std::size_t count)
{
    return report(Kind::deletion, stream, index, count);
}

bool xqTextDisplay::spanChanged(const xqTextStream& stream, std::size_t index, std::size_t count)
{
    return report(Kind::span, stream, index, count);
}

bool xqTextDisplay::pointChanged(const xqTextStream& stream, std::size_t index)
{
    return report(Kind::point, stream, index, 0);
}

bool xqTextDisplay::report(
    Kind kind, const xqTextStream& stream, std::size_t index, std::size_t count)
{
    if (locks_ > 0)
        return true;
    // Lines are redone by places in the bound stream. A field takes up one element there, so five
    // characters typed into a field at place 3 become a span of 1 at 3. The count of a span may
    // exceed the stream and is cut to its length.
    const std::optional<std::size_t> place = IndexInOuterStream(*stream_, &stream, index);
    // While edits are suspended, the lines' positions don't follow their text.
    if (!place || (kind < Kind::span && stream_->areEditsSuspended()))
        change_.kind = Kind::everything;
    else if (!stream.isSameOrNestedIn(stream_))
        change_.mergeSpan(&stream, *place, 1); // the field that it happened in
    else if (kind == Kind::span)
        change_.mergeSpan(&stream, *place, std::min(count, stream_->getCharCount()));
    else
        change_.set(kind, &stream, *place, count);
    return update();
}

bool xqTextDisplay::requestRewrap()
{
    if (locks_ == 0)
        change_.kind = Kind::everything;
    return update();
}

void xqTextDisplay::requestPlacement()
{
    if (locks_ == 0)
        change_.needsPlacement = true;
    update();
}

void xqTextDisplay::layoutAll(const xqTextAttr* attr)
{
    baseAttr_ = attr ? new xqTextAttr(*attr) : nullptr;
    change_.kind = Kind::everything;
    update(false);
}

bool xqTextDisplay::endSuspension(bool noFlush)
{
    // Going from 2 suspensions to 1 answers true without layout. Going from 1 to 0 runs update,
    // unless noFlush leaves change_ waiting for the next one.
    return suspensions_ == 0 || --suspensions_ > 0 || noFlush || update();
}

void xqTextDisplay::lock(bool begin)
{
    if (begin)
        ++locks_;
    else if (locks_ > 0)
        --locks_;
}

bool xqTextDisplay::update(bool incremental, std::size_t fromFrame, bool noOverflowPass)
{
    // change_ is left as it is, so the first update that gets past here finds what was gathered.
    if (suspensions_ > 0 || locks_ > 0 || !stream_)
        return true;
    incremental &= lineCount_ > 0;
    const Settings former = std::exchange(settings_, readSettings());
    // Must come after settings_ is replaced, because mayCutLine asks isComb and isVertical, which
    // read it.
    const bool couldCutLine = std::exchange(mayCutLine_, mayCutLine());
    const xqTextFrame* first = stream_->getFrame(0);
    // Where the first frame's width may vary between two limits, an edit in one line can change
    // the width that the others wrap to.
    const bool widthFollowsText = !mayCutLine_ && first && first->getMinWidth().getValue() >= 0
        && first->getMinWidth() != first->getMaxWidth();
    // A frame that has grown may show what was hidden.
    const bool onlyPlaces
        = change_.kind == Kind::none && change_.needsPlacement && !omitsHiddenText_;
    // Partial wrapping builds on the former lines. It is given up when there are none, when they
    // stop short of the text's end or when what they were made with has changed.
    if (lineCount_ == 0 || settings_ != former
        || (!onlyPlaces && (widthFollowsText || !holdsAllText_)) || couldCutLine != mayCutLine_)
        change_.kind = Kind::everything;
    if (change_.kind >= Kind::everything)
        lineCutting_ = mayCutLine_ ? xqTextLineCutting::oneWay : xqTextLineCutting::none;

    const bool fits = wrap(incremental, fromFrame);
    // Not before wrap, which still reads the change.
    change_.clear();
    laidOutLength_ = stream_->getCharCount();
    updateScrollRanges();
    // The overflow pass calls update again with this flag set, so it can't start another one.
    if (!noOverflowPass)
        fillOverflowingFrames();
    return fits;
}

auto xqTextDisplay::readSettings() -> Settings
{
    const xqTextAttr& attr
        = xqTextPosnBase(stream_).getAttrAtOrDefault(TextLookup::noDescend | TextLookup::following);
    isFontSubstituted = attr.getFontInstance() && !attr.getSubstitutedTypeface().isEmpty();

    const xqTextLocaleInfo locale = getContext().getLocaleInfo(attr.getLocale());
    // The first source that isn't neutral decides: the stream's override, then the paragraph, then
    // the run. Where that yields no direction, the locale's is used.
    auto direction = static_cast<std::uint32_t>(stream_->directionOverride);
    for (const auto id : {xqTextAttr::ParagraphDirection, xqTextAttr::RunDirection}) {
        if (direction == xqTextAttr::neutral)
            direction = attr.getEnum(id);
    }
    return {.locale = locale.id,
        .isRightToLeft = IsRightToLeftDirection(direction).value_or(locale.isRightToLeft),
        .isCJK = locale.isCJK,
        .isThai = locale.isThai,
        .digitsMode = 1,
        .glyphProgression = attr.getEnum(xqTextAttr::GlyphProgression),
        .verticalAlign
        = attr.hasVerticalAlign() ? attr.getVerticalAlign() : xqTextAttr::VerticalAlign::top,
        .isComb = attr.hasHorizontalAlign()
            && attr.getHorizontalAlign() >= xqTextAttr::HorizontalAlign::combLeft,
        .legacy = getLegacy()};
}

bool xqTextDisplay::mayCutLine() const
{
    // The width must not depend on the text: a minimum of 100 with a maximum of 300 rules cutting
    // out, while a maximum of 100 or a negative one doesn't.
    const xqTextFrame* frame = stream_->getFrame(0);
    return frame && frame->getCutsLongLine() && frame->getNoWrap() && !frame->omitsHiddenText()
        && frame->getLineCharCount() == 0 && !isComb() && !isVertical()
        && frame->getMinWidth().getValue() >= 0
        && (frame->getMaxWidth().getValue() < 0 || frame->getMaxWidth() == frame->getMinWidth())
        && stream_->getCharCount() > longestPiece;
}

bool xqTextDisplay::wrap(bool incremental, std::size_t fromFrame)
{
    // What a frame that is loaded on the way reports is wrapped with the rest.
    lock(true);
    // Runs on leaving by an exception too. A lock left behind would drop later reports, and
    // lineCount_ has to match the lines that the frames then hold.
    const AtEnd end([&] {
        lock(false);
        lineCount_ = 0;
        for (std::size_t i = 0; i < stream_->getFrameCount(); ++i) {
            if (const xqTextFrame* frame = stream_->getFrame(i))
                lineCount_ += frame->countShownLines();
        }
    });

    std::optional<xqTextWrapState> pass;
    // Each try starts over with a fresh state and blocks four times as long, until the pass asks
    // for no longer ones. Only the last try is finished.
    for (std::size_t longestBlock = usuallyVisibleCharacters;; longestBlock *= 4) {
        pass.emplace(*this, incremental, fromFrame, baseAttr_.get(), longestBlock);
        if (pass->hasNothingToDo())
            break;
        holdsAllText_ = false; // nor does it after an error
        while (xqTextWrapLine(*pass).wrapNextBlock()) { }
        if (!pass->needsLongerBlocks())
            break;
    }
    xqTextWrapState& state = *pass;
    if (!state.hasNothingToDo()) {
        state.finish();
        omitsHiddenText_ = state.omitsHiddenText();
        holdsAllText_ = state.hasPlacedAllText();
        if (!holdsAllText_)
            stream_->markFinalLine(true);
    }
    // Also reached when there was nothing to wrap, which is how a request for placement alone is
    // carried out.
    for (std::size_t i = 0; change_.needsPlacement && i < stream_->getFrameCount(); ++i) {
        if (xqTextFrame* frame = stream_->getFrame(i))
            frame->relayout(state);
    }
    return state.fits;
}

void xqTextDisplay::fillOverflowingFrames()
{
    for (std::size_t i = 0; i < stream_->getFrameCount(); ++i) {
        xqTextFrame* frame = stream_->getFrame(i);
        if (!frame || frame->getFill() != xqTextFrame::Fill::overflowing)
            continue;
        xqTextPosnBase end;
        stream_->getNextFrameStart(i, end);
        // A start behind the end would make the unsigned length below wrap round to a huge one.
        const std::size_t start = std::min(frame->getStartPosition().getIndex(), end.getIndex());
        change_.set(Kind::overflow, stream_, start, end.getIndex() - start);
        update(true, i, true);
    }
}

void xqTextDisplay::updateScrollRanges()
{
    if (const xqTextFrame* frame = stream_->getFrame(0))
        connection_.setScrollRanges(frame->countShownLines(), frame->getRect());
}

bool xqTextDisplay::isRightToLeft(const xqTextAttr* attr) const
{
    if (!attr)
        return settings_.isRightToLeft;
    // A run direction in the attribute goes before that of its locale.
    if (const auto said = IsRightToLeftDirection(attr->getEnum(xqTextAttr::RunDirection)))
        return *said;
    return getContext().getLocaleInfo(attr->getLocale()).isRightToLeft;
}

bool xqTextDisplay::isCJK(const xqTextAttr* attr) const
{
    return attr ? getContext().getLocaleInfo(attr->getLocale()).isCJK : settings_.isCJK;
}

bool xqTextDisplay::isThai(const xqTextAttr* attr) const
{
    return attr ? getContext().getLocaleInfo(attr->getLocale()).isThai : settings_.isThai;
}

std::uint32_t xqTextDisplay::getDigitsMode(const xqTextAttr* attr) const
{
    // A mode of 0 counts as unset, in the attribute as well as without one, and gives way to the
    // display's own.
    const std::uint32_t mode = attr ? attr->getEnum(xqTextAttr::Digits) : 0;
    return mode != 0 ? mode : settings_.digitsMode;
}

xqTextBreakFinder& xqTextDisplay::getBreakFinder()
{
    return CreateBreakFinder(settings_.locale, breakFinder_, &getLegacy());
}
