/*
 * Runs the font engine's substitution or positioning over part of a strike buffer and carries out
 * the edits it calls back for. `applyLayout` sets up the state, then the engine names glyphs by
 * their index in the run, and the callbacks add `first_` to reach the buffer. `count_` follows the
 * run as it grows and shrinks. Feature ranges keep the positions from before the call, so slots
 * remember the origin of each glyph once the run may have changed.
 */
#include "forms/engine/shaping/glue/layout_context.h"

#include "pellumo/api/framework_error.h"

#include <numeric>

namespace shaping {

using Edit = LayoutObserver::Edit;

Result OMRATipoxaContext::applyLayout(
    TpxFont font, StrikeBuffer& strikes, int first, int& count, const LayoutRequest& request)
{
    // Borrowed for this call: the callbacks may be used just while `LayOut` runs.
    request_ = &request;
    strikes_ = &strikes;
    first_ = first;
    count_ = count;
    error_ = Result::success;
    slots_.resize(0);
    takeFeatures(request);

    const bool substitutes = request.flags & LayoutRequest::substitution;
    if (!substitutes)
        strikes.clearOffsets(first, count);
    try {
        giveClasses(font);
        const bool hasFeatures = engine_.LayOut(font,
            {substitutes ? TpxLayoutStage::substitution : TpxLayoutStage::positioning,
                request.script, request.language, tags_, count},
            *this);
        // For other kinds, a font without the wanted features is a success that changed nothing.
        if (!hasFeatures && request.kind == LayoutRequest::Kind::probe)
            error_ = Result::notDone;
    } catch (const NEF_T_NMT::CNEFError&) {
        error_ = Result::failure;
    }
    if (!substitutes)
        strikes.settleAdvances(first, count_);
    strikes.closeGap();
    // Also after a failure: the edits before it were made.
    count = count_;
    return error_;
}

// Lists the features and, if some range covers just part of the run, builds the table that
// `isInRange` reads. Tags without a range come first in `tags_`, then one entry for each range, so
// range k has the feature index `request.tags.size() + k`.
void OMRATipoxaContext::takeFeatures(const LayoutRequest& request)
{
    tags_.assign(request.tags.begin(), request.tags.end());
    reaches_.clear();
    bool allCoverRun = true;
    for (const FeatureRange& range : request.ranges) {
        tags_.push_back(range.tag);
        allCoverRun = allCoverRun && range.first <= first_ && range.last >= first_ + count_ - 1;
    }
    if (allCoverRun || count_ <= 0)
        return;

    rowTags_.clear();
    rowStarts_.clear();
    // Equal tags share a row, so several ranges of one tag are found through any of their feature
    // indices. Two "liga" ranges over 6 glyphs both get row start 0.
    for (const Tag tag : tags_) {
        const std::size_t row = std::ranges::find(rowTags_, tag) - rowTags_.begin();
        if (row == rowTags_.size())
            rowTags_.push_back(tag);
        rowStarts_.push_back(row * count_);
    }
    reaches_.assign(rowTags_.size() * count_, -1);
    std::size_t feature = request.tags.size();
    for (const FeatureRange& range : request.ranges) {
        int* const row = &reaches_[rowStarts_[feature++]];
        // The column counts from the start of the run, but the stored end is a position in the
        // buffer. A range that begins before the run is entered at column 0; one that begins
        // behind it is left out.
        if (const int start = std::max(range.first, first_) - first_; start < count_)
            row[start] = std::max(row[start], range.last);
    }
    // Carries the furthest end to the right. With a run of 6 from position 2 and ranges 0 to 4 and
    // 6 to 7, the row goes from 4 -1 -1 -1 7 -1 to 4 4 4 4 7 7.
    for (auto row = reaches_.begin(); row != reaches_.end(); row += count_)
        std::partial_sum(row, row + count_, row, std::ranges::max);
}

// Asks for the classes in batches that fit on the stack: 600 glyphs go as 256, 256 and 88. It also
// clears the substitution state an earlier call may have left.
void OMRATipoxaContext::giveClasses(TpxFont font)
{
    constexpr int batch = 256;
    GlyphID glyphs[batch];
    TpxGlyphClassValue classes[batch];
    for (int start = first_; start < first_ + count_; start += batch) {
        const int count = std::min(batch, first_ + count_ - start);
        for (int i = 0; i < count; ++i)
            glyphs[i] = strikes_->at(start + i).glyph;
        const bool known = engine_.GetGlyphClasses(font, glyphs, count, classes);
        for (int i = 0; i < count; ++i) {
            FenlixStrike& strike = strikes_->at(start + i);
            strike.glyphClass = known ? classes[i] : TpxGlyphClassValue::none;
            strike.substState = SubstState::untouched;
        }
    }
}

bool OMRATipoxaContext::require(bool condition)
{
    // The failure is just noted. Later edits with good indices are still made, and `applyLayout`
    // returns the error at the end.
    if (!condition)
        error_ = Result::notDone;
    return condition;
}

bool OMRATipoxaContext::isMark(int index) const
{
    return strikes_->at(first_ + index).glyphClass == TpxGlyphClassValue::mark;
}

// Makes the list when first needed, so a run with nothing but single substitutions does without
// it. An edit that changes the number of glyphs must call this before it touches `count_`, because
// the origins are filled in on the assumption that no glyph has moved yet.
OMRATipoxaContext::Slot& OMRATipoxaContext::slot(int index)
{
    if (slots_.getCount() == 0) {
        for (int i = 0; i < count_; ++i)
            slots_.append().origin = first_ + i;
    }
    return slots_.at(index);
}

int OMRATipoxaContext::originOf(int index) const
{
    return slots_.getCount() > 0 ? slots_.at(index).origin : first_ + index;
}

void OMRATipoxaContext::glyphRemoved(int index)
{
    slots_.remove(index, 1);
    --count_;
}

void OMRATipoxaContext::notify(int index, Edit edit, int count, int marks)
{
    if (request_->observer)
        request_->observer->glyphEdited(first_ + index, edit, count, marks);
}

std::uint32_t OMRATipoxaContext::glyph(int index)
{
    return holds(index) ? strikes_->at(first_ + index).glyph : noGlyph;
}

void OMRATipoxaContext::substitute(int index, std::uint32_t glyph)
{
    if (!require(holds(index)))
        return;
    // Without a list every glyph counts as one component already.
    if (slots_.getCount() > 0)
        slot(index).components = 1;
    strikes_->substitute(first_ + index, glyph);
    notify(index, Edit::substituted, 1, 0);
}

void OMRATipoxaContext::substituteMultiple(int index, std::span<const std::uint32_t> glyphs)
{
    const int count = static_cast<int>(glyphs.size());
    // Reported to the observer as a substitution, not as a multiplication.
    if (count == 1)
        return substitute(index, glyphs[0]);
    if (!require(holds(index)))
        return;
    slot(index).components = count;
    if (count == 0) {
        strikes_->removeRange(first_ + index, 1);
        glyphRemoved(index);
    } else {
        strikes_->multiply(first_ + index, glyphs);
        // The added glyphs take the origin of the one they came from, so feature ranges treat them
        // alike. A glyph from position 5 that becomes three leaves three slots with origin 5 and
        // components 3, 1 and 1, and `count_` grows by 2.
        slots_.insert(index + 1, count - 1, {originOf(index)});
        count_ += count - 1;
    }
    notify(index, Edit::multiplied, count, 0);
}

// Merges the glyphs from `start` up to but not including `end` into the first of them.
void OMRATipoxaContext::ligate(int start, int end, std::uint32_t glyph)
{
    if (!require(holds(start) && start < end && end <= count_))
        return;
    const int count = end - start;
    if (count == 1)
        return substitute(start, glyph);
    slot(start).components = count;
    const int marks = *strikes_->ligate(first_ + start, glyph, count);
    // From the back, so that the indices still to be removed stay right.
    for (int index = end - 1; index > start; --index)
        glyphRemoved(index);
    notify(start, Edit::firstComponent, count, marks);
    // Later components are reported at the places they had before the merge. For glyphs 4 to 6 the
    // observer hears of 4 with count 3, of 5 with 0, and of 6 with 3 again, which marks the end.
    for (int index = start + 1; index < end - 1; ++index)
        notify(index, Edit::laterComponent, 0, 0);
    notify(end - 1, Edit::laterComponent, count, marks);
}

void OMRATipoxaContext::ligateListed(std::span<const int> indices, std::uint32_t glyph)
{
    // The indices must strictly rise, so {2, 4, 4} is refused; that is also why checking the first
    // and last is enough to bound them all.
    if (!require(!indices.empty() && holds(indices.front()) && holds(indices.back())
            && std::ranges::adjacent_find(indices, std::greater_equal()) == indices.end()))
        return;
    const int count = static_cast<int>(indices.size());
    if (count == 1)
        return substitute(indices[0], glyph);
    slot(indices[0]).components = count;
    // Glyphs between the listed ones stay: with {1, 3}, glyph 2 is kept and the run gets one
    // shorter.
    const int marks = *strikes_->ligateIndexed(first_, indices, glyph);
    notify(indices[0], Edit::firstComponent, count, marks);
    for (int k = 1; k < count; ++k)
        notify(indices[k], Edit::laterComponent, k == count - 1 ? count : 0, marks);
    for (int k = count - 1; k > 0; --k)
        glyphRemoved(indices[k]);
}

// Despite its name this gives the observer's ligature component, not the class that `giveClasses`
// stored; 0 without an observer.
int OMRATipoxaContext::glyphClass(int index)
{
    if (error_ != Result::success || !holds(index) || !request_->observer)
        return 0;
    return request_->observer->ligatureComponentOf(first_ + index);
}

int OMRATipoxaContext::components(int index)
{
    // A bad index is no error here, unlike in the edits. A good one makes the slot list.
    return holds(index) ? slot(index).components : 1;
}

void OMRATipoxaContext::setComponents(int index, int count)
{
    if (require(holds(index)))
        slot(index).components = count;
}

int OMRATipoxaContext::featureValue(int index, int featureIndex)
{
    if (error_ != Result::success || !holds(index) || featureIndex < 0
        || featureIndex >= std::ssize(tags_))
        return 1;
    const int origin = originOf(index);
    // The first range with this tag that holds the glyph's origin decides, and the answer is at
    // least 1.
    for (const FeatureRange& range : request_->ranges) {
        if (range.tag == tags_[featureIndex] && range.first <= origin && origin <= range.last)
            return std::max(range.value, 1);
    }
    return 1;
}

void OMRATipoxaContext::adjust(int index, TpxLayoutPoint placement, TpxLayoutPoint advance)
{
    if (!require(holds(index)))
        return;
    // A font may class as a letter what Unicode calls a mark, such as Malayalam's U.
    const bool isAnyMark = isMark(index) || strikes_->at(first_ + index).isMark();
    // The vertical advance is not passed on.
    strikes_->adjustPosition(first_ + index, request_->flags & LayoutRequest::rightToLeft,
        isAnyMark, {placement.x, placement.y}, advance.x);
}

void OMRATipoxaContext::attach(int staying, int moving, bool cursive, bool apply,
    TpxLayoutPoint stayingAnchor, TpxLayoutPoint movingAnchor)
{
    if (!require(holds(staying) && holds(moving)))
        return;
    // An observer that returns true has taken over the join, and the strikes stay as they are. It
    // gets the distance between the anchors: (500, 100) and (20, 40) give 480 and 60.
    if (cursive && apply && request_->observer
        && request_->observer->joinGlyphs(first_ + staying, first_ + moving,
            stayingAnchor.x - movingAnchor.x, stayingAnchor.y - movingAnchor.y))
        return;
    strikes_->attach(first_ + staying, isMark(staying), first_ + moving, cursive, apply,
        {stayingAnchor.x, stayingAnchor.y}, {movingAnchor.x, movingAnchor.y});
}

bool OMRATipoxaContext::isInRange(int first, int last, std::span<const int> featureIndices)
{
    if (error_ != Result::success || !holds(first) || !holds(last))
        return false;
    if (reaches_.empty() || featureIndices.empty())
        return true;
    // One range must reach from the first glyph to the last. With the row 4 4 4 4 7 7 of a run
    // from position 2, origins 4 and 5 fail, as 4 is less than 5, while 6 and 7 pass.
    return std::ranges::any_of(featureIndices, [&](int feature) {
        return feature >= 0 && feature < std::ssize(tags_)
            && reaches_[rowStarts_[feature] + (originOf(first) - first_)] >= originOf(last);
    });
}

}
