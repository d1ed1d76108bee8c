/*
 * Walks the glyphs of one line in the order in which they are to be painted. drawBackgrounds has
 * to come first: it gathers the colour spans, fills them, and feeds the decorations, which leave
 * their strokes in a shared list. next then steps through the glyphs, span by span on a
 * caret-capable device with several spans, and works out where a batch has to begin or end and
 * whether the driver's state differs. drawDecorations comes last and cuts the strokes at the same
 * spans, so that each piece takes the text colour that belongs to the background behind it.
 */
#include "forms/engine/text/display/draw/glyph_iterator.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/embed.h"

namespace {

xqTextColours coloursOf(const xqTextAttr* attr)
{
    if (!attr)
        return {};
    return {
        attr->getColour(), attr->getBackgroundColour(), attr->getFlag(xqTextAttr::BackgroundFlag)};
}

const xqTextHighlight* unlessEmpty(const xqTextHighlight* highlight)
{
    return highlight && !highlight->getRange().isEmpty() ? highlight : nullptr;
}

// Fonts may have glyphs for it, which readers of the page would take for the end of a word.
bool isNeverSeen(char32_t c)
{
    return IsDirectionControl(c) || c == 0x200B;
}

bool isWhiteSpace(char32_t c)
{
    return (c >= 0x2000 && c <= 0x200B)
        || std::u32string_view(U" \t\n\r\u00A0\u2029\u3000\uFEFF").find(c)
        != std::u32string_view::npos;
}

}

// Line and request are kept by reference and must outlive the iterator. The request's baseline and
// middle are read only when a glyph is described, so they have to be set before next is called.
xqTextDispGlyphRunIterator::xqTextDispGlyphRunIterator(
    const xqTextDispLine& line, const xqTextDrawRequest& request)
    : line_(line)
    , request_(request)
    , driver_(*request.driver)
    , drawsInPasses_(request.context.env.isCaretCapable())
    , underline_(line, request, segments_)
    , lineThrough_(line, request, segments_)
    , overline_(line, request, segments_)
{
}

void xqTextDispGlyphRunIterator::drawBackgrounds()
{
    const xqTextHighlight* first = unlessEmpty(request_.context.firstHighlight);
    const xqTextHighlight* second = unlessEmpty(request_.context.secondHighlight);
    // A uniform line without highlights needs one span from its left to its right edge, in the
    // paragraph's colours. Otherwise the spans are built up glyph by glyph from the attributes of
    // the characters.
    const bool isPlain = line_.flags.isUniform && !first && !second;
    if (isPlain)
        AddBackgroundSpan(spans_, MeasurementToPoints(line_.getLeft()),
            MeasurementToPoints(line_.getRight()), coloursOf(line_.getParagraphAttr()));
    for (std::size_t glyph = 0; glyph < line_.getGlyphCount(); ++glyph) {
        if (!isPlain)
            CollectCharSpans(line_, glyph, first, second,
                coloursOf(line_.getAttrAt(line_.getFirstCharOfGlyph(glyph))), spans_);
        if (line_.flags.isDecorated)
            feedDecorations(glyph);
    }

    for (const xqTextDispBackgroundSpan& span : spans_) {
        // Cutting to the clip can turn a span inside out: one from 0 to 40 under a clip from 50 to
        // 200 gives 50 and 40, which the test below drops.
        const float x0 = std::max(span.x0, request_.clipX0);
        const float x1 = std::min(span.x1, request_.clipX1);
        if (span.noFill || !(x1 > x0))
            continue;
        xqGfxFillAttr fill;
        fill.setColour(span.background); // which is what drivers fill with
        fill.setBackColour(span.text);
        driver_.setFillAttr(&fill);
        driver_.drawRect(line_.toFrame({PointsToMeasurement(x0), line_.getInkTop(),
            PointsToMeasurement(x1), line_.getInkBottom()}));
    }
}

void xqTextDispGlyphRunIterator::feedDecorations(std::size_t glyph)
{
    const xqGfxIndexSet chars = line_.getCluster(line_.getClusterOfGlyph(glyph)).chars;
    const std::size_t index = chars.first();
    if (chars.size() < 2 && index >= line_.getVisibleEnd())
        return;
    const xqTextDispRun& run = line_.getRunAt(index);
    const xqTextAttr* before = std::exchange(decoratedAttr_, run.getAttr());
    const bool isOtherFont = before != decoratedAttr_
        && (!before || !decoratedAttr_ || before->getFontInstance() != run.getFontInstance());

    // The whole advance, of which a glyph that runs right to left takes only the right part.
    const float right = line_.getGlyphEndX(glyph) + line_.getLeftInPoints();
    xqTextDecoration::Glyph fed{.attr = run.getAttr(),
        .left = right - line_.getGlyph(glyph).getAdvance(),
        .right = right,
        .isVertical = !run.hasHorizontalGlyphs()};
    if (chars.size() == 1) {
        const xqTextEmbed* object = line_.getObjectAt(index);
        fed.isWhiteSpace = isWhiteSpace(line_.getCharacter(index));
        fed.isUndecorated = line_.getMapItems()[line_.getMapItems().findHolding(index)].objectMark
            || (object && object->isKindOf(xqTextDispAlign::classId));
    }
    fed.isUndecorated = fed.isUndecorated || isLeftOut(glyph, fed);

    for (xqTextDecoration* decoration :
        std::initializer_list<xqTextDecoration*>{&underline_, &lineThrough_, &overline_}) {
        if (isOtherFont)
            decoration->flushLineThrough();
        decoration->update(fed);
    }
}

bool xqTextDispGlyphRunIterator::isLeftOut(
    std::size_t glyph, const xqTextDecoration::Glyph& extent) const
{
    if (!request_.selection)
        return extent.left > request_.clipX1 || extent.right < request_.clipX0;
    // The last visible glyph, if it runs left to right, may pass the selection's end a little:
    // with an end of 100, a right edge of 100.4 still counts as inside, while for the glyphs
    // before it anything above 100 is left out.
    const bool mayOverhang = !line_.getGlyph(glyph).isRightToLeft
        && line_.getFirstCharOfGlyph(glyph) + 1 == line_.getVisibleEnd();
    return extent.left < request_.selectionX0
        || extent.right > request_.selectionX1 + (mayOverhang ? selectionOverhang : 0);
}

void xqTextDispGlyphRunIterator::drawDecorations()
{
    if (!line_.flags.isDecorated)
        return;
    underline_.finishLine(false);
    lineThrough_.finishLine(false);
    overline_.finishLine(false);
    auto first = segments_.begin();
    for (const xqTextDispBackgroundSpan& span : spans_) {
        // Segments and spans are both taken to run from left to right, so a segment that ends
        // before this span can't matter to a later one and is passed for good.
        while (first != segments_.end() && first->x1 <= span.x0)
            ++first;
        for (auto segment = first; segment != segments_.end() && segment->x0 < span.x1; ++segment) {
            // A long segment holds first back while shorter ones behind it have ended: with 0 to
            // 100 and 10 to 20, a span from 50 on must still skip the second.
            if (segment->x1 <= span.x0)
                continue;
            xqGfxLineAttr stroke;
            stroke.setColour(span.text);
            stroke.setBackColour(span.background);
            stroke.width = segment->thickness;
            driver_.setLineAttr(&stroke);
            const auto pointAt = [&](float x) {
                return line_.toFrame(xqMeasurePoint{PointsToMeasurement(x), segment->y});
            };
            driver_.drawLine(
                pointAt(std::max(segment->x0, span.x0)), pointAt(std::min(segment->x1, span.x1)));
        }
    }
}

bool xqTextDispGlyphRunIterator::next(xqTextDispGlyphInfo& info)
{
    // Cleared once and not for each glyph tried: if a pass begins at a glyph that is skipped, its
    // startsBatch must reach the next one. isStateChanged is left alone, as its clearing is up to
    // the caller.
    info.startsBatch = info.endsBatch = false;
    do {
        if (!advance(info))
            return false;
    } while (isNeverSeen(line_.getCharacter(info.displayIndex)));
    describe(info);
    return true;
}

bool xqTextDispGlyphRunIterator::advance(xqTextDispGlyphInfo& info)
{
    // With spans from 0 to 50 and 50 to 90, a glyph from 45 to 55 begins in the first, so it is
    // handed out there and noted in resumeGlyph_. The next glyph, at 55, isn't left of 50; the
    // second pass begins and goes back to the noted one. Only the first such glyph is noted, since
    // the new pass runs on from it through the others.
    const bool hasPasses = drawsInPasses_ && spans_.size() > 1;
    while (hasPasses && pass_ + 1 < spans_.size()) {
        if (nextGlyph_ < line_.getGlyphCount()) {
            const auto [left, right] = getGlyphExtent(nextGlyph_);
            if (left < spans_[pass_].x1) {
                if (!resumeGlyph_ && right > spans_[pass_].x1)
                    resumeGlyph_ = nextGlyph_;
                break;
            }
        }
        nextPass();
        info.startsBatch = info.isStateChanged = true;
    }
    if (nextGlyph_ >= line_.getGlyphCount())
        return false;
    info.glyphIndex = nextGlyph_++;
    info.clusterIndex = line_.getClusterOfGlyph(info.glyphIndex);
    info.displayIndex = line_.getFirstCharOfGlyph(info.glyphIndex);
    return true;
}

// Forgets the run and the last index, because the same glyph may come again: its state has to be
// built anew with this span's colours and clip, and it must not pass for the second glyph of its
// own cluster. The first pass has no clip, as one is set only here.
void xqTextDispGlyphRunIterator::nextPass()
{
    const xqTextDispBackgroundSpan& span = spans_[++pass_];
    nextGlyph_ = std::exchange(resumeGlyph_, std::nullopt).value_or(nextGlyph_);
    stateRun_ = nullptr;
    lastDisplayIndex_.reset();
    xqMeasurement right = PointsToMeasurement(span.x1);
    // The last span's clip reaches at least to the frame's content width, so that ink beyond the
    // end of the span isn't cut off there.
    if (pass_ + 1 == spans_.size())
        right = std::max(right, line_.getFrame()->getContentWidth());
    state_.passClip = line_.toFrame(
        {PointsToMeasurement(span.x0), line_.getInkTop(), right, line_.getInkBottom()});
}

std::pair<float, float> xqTextDispGlyphRunIterator::getGlyphExtent(std::size_t glyph) const
{
    const TpxBox ink = line_.getGlyphBounds(glyph, true);
    const float origin = line_.getGlyphOriginX(glyph) + line_.getLeftInPoints();
    return {origin + std::min(ink.x0, 0.f),
        std::max(origin + ink.x1, line_.getGlyphEndX(glyph) + line_.getLeftInPoints())};
}

void xqTextDispGlyphRunIterator::describe(xqTextDispGlyphInfo& info)
{
    const xqTextDispGlyph& glyph = line_.getGlyph(info.glyphIndex);
    const xqTextDispRun& run = line_.getRunAt(info.displayIndex);
    info.glyphId = glyph.id;
    info.character = line_.getGlyphCharacter(info.glyphIndex, run);
    info.baseline
        = (glyph.orientation == xqTextOrientation::vertical ? request_.middle : request_.baseline)
        + ResolveBaselineShift(run.getAttr());

    if (std::exchange(baseline_, info.baseline) != info.baseline)
        info.startsBatch = true;
    if (std::exchange(isRightToLeft_, glyph.isRightToLeft) != glyph.isRightToLeft)
        info.startsBatch = true;
    if (takeState(run, info))
        info.startsBatch = info.isStateChanged = true;

    // The same first character as the glyph before means another glyph of one cluster.
    // lastDisplayIndex_ is empty at the start of a pass and then equals no index.
    if (std::exchange(lastDisplayIndex_, info.displayIndex) == info.displayIndex) {
        const xqFontItem* font = state_.font ? state_.font.getFontInfo() : nullptr;
        if (!info.character || (font && glyph.id != font->getNotdefGlyph()))
            info.startsBatch = true;
        info.endsBatch = true;
    }
    if (driver_.getTextMode() == rangeTextMode && (glyph.isRightToLeft || !info.character))
        info.startsBatch = info.endsBatch = true;
}

// True when the driver must be told.
bool xqTextDispGlyphRunIterator::takeState(
    const xqTextDispRun& run, const xqTextDispGlyphInfo& info)
{
    const bool isByGlyph = info.character == 0;
    if (stateRun_ == &run && isStateByGlyph_ == isByGlyph)
        return false;
    stateRun_ = &run;
    isStateByGlyph_ = isByGlyph;

    const xqTextAttr* attr = run.getAttr();
    xqTextDrawState state{.attr = attr,
        .graphics = attr ? attr->getGfxTextAttr() : xqGfxTextAttr(),
        .font = run.getFontInstance(),
        .letterSpacing = GetLength(attr, xqTextAttr::LetterSpacing),
        .wordSpacing = GetLength(attr, xqTextAttr::WordSpacing),
        .orientation = line_.getGlyph(info.glyphIndex).orientation,
        .passClip = state_.passClip};
    if (drawsInPasses_ && !spans_.empty()) {
        state.graphics.setColour(spans_[pass_].text);
        state.graphics.setBackColour(spans_[pass_].background);
    }
    // The font's own encoding may have no code for the glyph.
    xqFontItem* own = state.font ? state.font.getFontInfo() : nullptr;
    if (xqFontItem* unicode = own && isByGlyph ? own->getFallbackItem() : nullptr)
        state.font = unicode->getScaledFontInstance(state.font.getSize(), true,
            state.font.getHorizontalScale(), state.font.getVerticalScale());

    // Spacing counts only if the driver can set it. The clip isn't compared, because advance
    // reports a new pass by itself. An earlier state without an attribute, such as the first,
    // counts as changed.
    const bool isChanged = !state_.attr || state.font != state_.font
        || coloursOf(attr).noFill != coloursOf(state_.attr).noFill
        || state.graphics != state_.graphics || state.orientation != state_.orientation
        || (state.letterSpacing != state_.letterSpacing && driver_.canSetCharSpacing())
        || (state.wordSpacing != state_.wordSpacing && driver_.canSetAuxSpacing());
    state_ = state;
    return isChanged;
}
