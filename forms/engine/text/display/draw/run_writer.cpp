/*
 * Turns the glyphs of one line into as few driver calls as their places, states and styles permit.
 * For each glyph it settles first whether the pending batch must be written, then notes which
 * source text the glyph stands for, stores its code and predicts where the driver's pen will be; a
 * later glyph that misses the prediction starts a new batch. Driver state is set only when a batch
 * is written and the state is marked dirty. finish comes last: it writes what is pending, drops
 * the clip and ends the open styles.
 */
#include "forms/engine/text/display/draw/run_writer.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/driver.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/styles/nested_stream.h"

#include <cmath>

namespace {

// The styles around a stream and the stream itself, from the outermost.
std::vector<const xqTextNestedStream*> collectStyleChain(const xqTextStream* stream)
{
    std::vector<const xqTextNestedStream*> chain;
    for (; stream; stream = stream->getParentStream()) {
        // The walk goes outwards, so each style is put in at the front; streams of other kinds are
        // passed over. A null stream gives an empty chain.
        if (stream->isKindOf(xqTextNestedStream::classId))
            chain.insert(chain.begin(), static_cast<const xqTextNestedStream*>(stream));
    }
    return chain;
}

}

std::vector<std::size_t> FindTextStarts(const xqTextDispLine& line)
{
    // Items of 3, 1 and 4 source characters give 0, 3, 4, 8. There is one entry more than items,
    // so entry i + 1 is the end of item i.
    std::vector<std::size_t> starts{0};
    for (const xqTextDispPosnItem& item : line.getMapItems())
        starts.push_back(starts.back() + CountStreamChars(item));
    return starts;
}

void xqTextDispClipGuard::push(const xqMeasureRect& rect)
{
    // The earlier clip goes first, so a new one replaces it and the driver's stack is at most one
    // level deeper through this guard.
    pop();
    driver_.pushClipRect(true, rect);
    isPushed_ = true;
}

void xqTextDispClipGuard::pop()
{
    // The flag is cleared before the driver is called, so the destructor does nothing after an
    // explicit pop.
    if (std::exchange(isPushed_, false))
        driver_.popClipRect();
}

xqTextDispRunWriter::xqTextDispRunWriter(
    const xqTextDispLine& line, const xqTextDrawRequest& request)
    : line_(line)
    , request_(request)
    , driver_(*request.driver)
    , textMode_(driver_.getTextMode())
    , clip_(driver_)
    , clusters_(line.getContext().getClusterList())
{
    // The list is the line context's and is shared; entries from an earlier use would go to the
    // driver with the first batch.
    clusters_.clear();
    if (line.flags.hasUnevenMap)
        textStarts_ = FindTextStarts(line);
}

xqTextDispRunWriter::~xqTextDispRunWriter()
{
    try {
        // Without codes, flush returns at once, so glyphs still pending here are dropped and
        // finish only removes the clip and ends the styles.
        codes_.clear();
        finish();
    } catch (...) {
        // Only after another error, which is on its way.
    }
}

void xqTextDispRunWriter::finish()
{
    yieldDriver();
    // The empty chain of a null leaf ends each open style. The glyphs were written just before,
    // while their styles were still open.
    trackStyles(nullptr);
}

void xqTextDispRunWriter::yieldDriver()
{
    flush();
    clip_.pop();
    // Whoever draws next may set another font or colour, so the next batch must set its state
    // again even if its first glyph reports no change.
    isStateDirty_ = true;
}

void xqTextDispRunWriter::addGlyph(
    const xqTextDrawState& state, xqTextDispGlyphInfo& info, float x, float y)
{
    // A character of zero marks a glyph that is written by its id. A batch holds ids or
    // characters, not both, because flush picks one driver call for all its codes.
    if (isByGlyph_ != (info.character == 0)) {
        flush();
        isByGlyph_ = !isByGlyph_;
    }
    prepareGlyph(state, info, x, y);
    // The code is appended only after its text is recorded: recordCluster takes the size of the
    // batch as the glyph's index, and recordRange takes an empty batch as a sign to start afresh.
    const TextRange range = findTextRange(info);
    if (textMode_ == clusterTextMode)
        recordCluster(info, range);
    else
        recordRange(range);
    codes_.push_back(isByGlyph_ ? info.glyphId : info.character);
    advancePen(info, x, y);
}

void xqTextDispRunWriter::prepareGlyph(
    const xqTextDrawState& state, xqTextDispGlyphInfo& info, float x, float y)
{
    if (driver_.hasContentHandler() && !request_.leaderTextIndex) {
        const auto& items = line_.getMapItems();
        const xqTextDispPosnItem& item = items[items.findHolding(info.displayIndex)];
        trackStyles(item.getStream());
        // The mark of a list's item is no part of its text.
        if (std::exchange(isMark_, item.objectMark) != item.objectMark)
            flush();
    }
    constexpr float tolerance = 0.001f;
    if (info.isStateChanged
        || (pen_
            && (std::abs(x - pen_->first) > tolerance || std::abs(y - pen_->second) > tolerance)))
        flush();
    // State, origin and direction are those of the first glyph in a batch; later ones have just
    // been found to fit.
    if (!codes_.empty())
        return;
    // The exchange stands first so that the glyph's flag is cleared even when the state is dirty
    // already.
    if (std::exchange(info.isStateChanged, false) || isStateDirty_) {
        state_ = state;
        isStateDirty_ = true;
    }
    originX_ = x;
    originY_ = y;
    isRightToLeft_ = line_.getGlyph(info.glyphIndex).isRightToLeft;
}

xqTextDispRunWriter::TextRange xqTextDispRunWriter::findTextRange(const xqTextDispGlyphInfo& info)
{
    // All glyphs of a leader stand for the same single character and so share a cluster.
    if (request_.leaderTextIndex)
        return {*request_.leaderTextIndex, 1, true};
    const std::size_t count = line_.getCluster(info.clusterIndex).chars.size();
    if (!line_.flags.hasUnevenMap)
        return {info.displayIndex, count};

    const auto& items = line_.getMapItems();
    const std::size_t held = items.findHolding(info.displayIndex);
    if (held == items.size())
        ThrowEngineError(EngineError::internal);
    const xqTextDispPosnItem& item = items[held];
    // Remembers the item for the next glyph and tells whether the glyph before was in it too.
    const bool isSameItem = std::exchange(lastItem_, held) == held;
    if (item.objectMark)
        return {textStarts_[held], 0, isSameItem};
    // An item shown with another number of characters than its source has can't be matched one by
    // one, so each of its glyphs stands for the whole item, and they share a cluster.
    if (item.streamLength != 0 && item.streamLength != item.count)
        return {textStarts_[held], item.streamLength, isSameItem};
    // With an item that starts at display index 7 and source index 12, a glyph at 9 starts at 12 +
    // 9 - 7 = 14.
    return {textStarts_[held] + info.displayIndex - item.start, count};
}

void xqTextDispRunWriter::recordCluster(const xqTextDispGlyphInfo& info, const TextRange& range)
{
    // A cluster stays open while either the line's cluster index or the source item stays the
    // same. Its characters are those of its first glyph.
    if (lastCluster_ != info.clusterIndex && !range.continuesCluster)
        closeCluster();
    if (openCluster_.glyphs.isEmpty())
        openCluster_.chars = {range.start, range.count};
    openCluster_.glyphs.add(codes_.size());
    lastCluster_ = info.clusterIndex;
}

void xqTextDispRunWriter::recordRange(const TextRange& range)
{
    if (codes_.empty()) {
        text_ = range;
        return;
    }
    // The smallest range around both: 2 characters from 4 and 1 from 2 give 4 characters from 2.
    // The end must be taken before the start moves.
    const std::size_t end = std::max(text_.start + text_.count, range.start + range.count);
    text_.start = std::min(text_.start, range.start);
    text_.count = end - text_.start;
}

void xqTextDispRunWriter::advancePen(const xqTextDispGlyphInfo& info, float x, float y)
{
    pen_.reset();
    if (!state_.font)
        return;
    const bool horizontal = state_.orientation != xqTextOrientation::vertical;
    float advance = GetFontAdvance(line_, state_.font, codes_.back(), horizontal, isByGlyph_);
    if (advance < 0)
        return;
    // Spacing counts only if the driver adds it by itself. Otherwise the next glyph lies off the
    // predicted pen and gets its own batch.
    if (driver_.canSetCharSpacing())
        advance += MeasurementToPoints(state_.letterSpacing);
    if (driver_.canSetAuxSpacing() && line_.isSpace(info.displayIndex))
        advance += MeasurementToPoints(state_.wordSpacing);
    pen_ = {x + advance, y};
}

void xqTextDispRunWriter::flush()
{
    if (codes_.empty())
        return;
    if (beginBatch()) {
        if (isByGlyph_) {
            driver_.drawChars(codes_);
        } else {
            xqString text;
            for (const char32_t character : codes_)
                text.appendCodePoint(character);
            driver_.drawText(text);
        }
    }
    // Also emptied when nothing could be seen, as cluster glyphs are counted from the start of
    // their batch.
    codes_.clear();
    clusters_.clear();
}

bool xqTextDispRunWriter::beginBatch()
{
    // Comes before the visibility check, so that a hidden batch can't leave an open cluster to the
    // next one.
    closeCluster();
    if (!applyState())
        return false;
    driver_.moveTo(line_.toFrame(
        xqMeasurePoint{PointsToMeasurement(originX_), PointsToMeasurement(originY_)}));
    if (textMode_ == clusterTextMode)
        driver_.setRunClusters(clusters_, isRightToLeft_);
    else if (textMode_ == rangeTextMode)
        driver_.setRunStyle(
            static_cast<std::int64_t>(text_.start), static_cast<std::int64_t>(text_.count));
    return true;
}

// False when nothing could be seen.
bool xqTextDispRunWriter::applyState()
{
    // Leaves the state dirty, so the next visible batch still sets it.
    if (state_.passClip && state_.passClip->isEmpty())
        return false;
    if (!std::exchange(isStateDirty_, false))
        return true;
    driver_.setTextAttr(&state_.graphics);
    driver_.setDrawOptions(static_cast<std::int32_t>(state_.orientation));
    if (state_.attr) {
        driver_.setFontInstance(state_.font);
        driver_.setMode(state_.attr->getFlag(xqTextAttr::BackgroundFlag));
        driver_.setCharSpacing(state_.letterSpacing);
        driver_.setAuxSpacing(state_.wordSpacing);
    }
    if (state_.passClip)
        clip_.push(*state_.passClip);
    return true;
}

void xqTextDispRunWriter::closeCluster()
{
    if (!openCluster_.glyphs.isEmpty())
        clusters_.push_back(std::exchange(openCluster_, {}));
    lastCluster_.reset();
}

void xqTextDispRunWriter::trackStyles(const xqTextStream* leaf)
{
    if (leaf == styleLeaf_)
        return;
    const auto before = collectStyleChain(std::exchange(styleLeaf_, leaf));
    const auto after = collectStyleChain(leaf);
    // The common outer styles stay open. From A, B, C to A, D this ends C and B, innermost first,
    // and begins D. Pending glyphs are written before, inside their old styles.
    const auto [ended, begun] = std::ranges::mismatch(before, after);
    if (ended != before.end() || begun != after.end())
        flush();
    for (auto style = before.end(); style != ended;) {
        if (!(*--style)->isNeutral())
            driver_.endStyle(**style);
    }
    for (auto style = begun; style != after.end(); ++style) {
        if (!(*style)->isNeutral())
            driver_.beginStyle(**style);
    }
}
