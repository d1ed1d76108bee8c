/*
 * Moves a pen along a line and works out how wide its tabs and align fillers must be. The pen
 * counts from the line's start, stops and align positions from the frame's edge, and startX_
 * converts between them. stepOverTab puts the pen at the stop, measureAlignedText adds up the text
 * that follows, and settle makes room_ less that text the width. A line begins with resetLine and
 * needs settle at its end, or a tab still being aligned keeps a width of zero.
 */
#include "forms/engine/text/layout/wrap/tab_tracker.h"

#include "forms/engine/text/display/line/line_base.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/wrap/legacy_bits.h"

// objectIndex_ and passed_ are left alone, so the next line goes on behind the fillers already
// taken; only rewindTo goes back.
void xqTextTabTracker::resetLine(float startX, float textWidth)
{
    forgetAlignedText();
    x = alignmentX = fixedTabWidths = 0;
    startX_ = startX;
    textWidth_ = textWidth;
}

void xqTextTabTracker::forgetAlignedText()
{
    room_ = accumulated_ = pendingSpace_ = carriedWidth = decimalWidth_ = 0;
    aligningTab_ = nullptr;
}

// x already stands at the stop, and centred text has half its width behind it: 40 points at a stop
// of 100 reach 120.
float xqTextTabTracker::getReach() const
{
    return aligningTab_ && alignment_ == TabAlignment::center ? x + accumulated_ / 2 : x;
}

bool xqTextTabTracker::isMarkerBehindPen(const xqTextWrapCluster& cluster) const
{
    const xqTextDispFiller* filler = line_.getFillerAt(cluster.start);
    if (!filler || !filler->isKindOf(xqTextDispAlign::classId))
        return false;
    const auto& marker = static_cast<const xqTextDispAlign&>(*filler);
    return marker.getMode() == xqTextDispAlign::Mode::endAt
        && marker.getAlignPosition() < startX_ + x;
}

// Popping from the back leaves objectIndex_ as it was before the earliest tab undone: with tabs at
// 3, 8 and 12, rewindTo(8) restores 12 and 8 and keeps 3. The pen isn't moved back.
void xqTextTabTracker::rewindTo(std::size_t index)
{
    for (; !passed_.empty() && passed_.back().character >= index; passed_.pop_back()) {
        line_.setCharacter(passed_.back().character, '\t', layoutSpaceProperties);
        objectIndex_ = passed_.back().object;
    }
}

// Every tab character has one, among the other objects.
xqTextDispFiller* xqTextTabTracker::takeFiller(std::size_t index)
{
    // Noted before the search moves objectIndex_, so that a second step after rewindTo finds the
    // same filler.
    passed_.push_back({index, objectIndex_});
    for (const auto& objects = line_.getContent().objects; objectIndex_ < objects.size();) {
        xqTextEmbed& object = objects[objectIndex_++]->getObject();
        if (object.isKindOf(xqTextDispTab::classId) || object.isKindOf(xqTextDispAlign::classId))
            return &static_cast<xqTextDispFiller&>(object);
    }
    return nullptr;
}

auto xqTextTabTracker::stepOverTab(std::size_t index) -> Step
{
    // The text behind the previous tab ends here, and its width must be set before this tab takes
    // over room_ and accumulated_.
    settle();
    xqTextDispFiller* filler = takeFiller(index);
    if (!filler)
        return Step::plain;
    decimal_ = Decimal::none;
    filler->setWidth({});
    line_.setCharacter(index, objectCharacter, layoutSpaceProperties);
    if (filler->isKindOf(xqTextDispAlign::classId)) {
        align(static_cast<xqTextDispAlign&>(*filler));
        return Step::positioned;
    }

    auto& tab = static_cast<xqTextDispTab&>(*filler);
    Step result = Step::positioned;
    if (!findStop(tab, index)) {
        line_.setCharacter(index, ' ', layoutSpaceProperties);
        result = fillWithoutStop(tab);
    } else {
        const float stop = MeasurementToPoints(tab.stop->getPosition()) - startX_;
        const float gap = stop - std::exchange(x, stop);
        alignment_ = ConvertTabAlignment(tab.stop->getAlignment(), line_.flags.isRightToLeft, true);
        if (alignment_ == TabAlignment::after) {
            tab.setWidth(PointsToMeasurement(gap));
            fixedTabWidths += gap;
            carriedWidth = gap;
        } else {
            aligningTab_ = &tab;
            room_ = gap;
            if (alignment_ == TabAlignment::decimal && line_.flags.isRightToLeft)
                decimal_ = Decimal::beforePoint;
        }
    }
    const xqTextAttr* attr = line_.getAttrAt(index);
    // Relies on the order of Step: mayBreak and endsLine come after positioned and get no leader.
    if (attr && result <= Step::positioned && !line_.getLegacy().has(WrapLegacy::noPagination))
        tab.prepareLeader(
            line_.getContext(), *attr, line_.getDisplay().getEnvironment(), line_.flags.isRotated);
    return result;
}

void xqTextTabTracker::align(xqTextDispAlign& filler)
{
    const float position = filler.getAlignPosition() - startX_;
    const float gap = position - std::exchange(x, position);
    if (filler.getMode() == xqTextDispAlign::Mode::startAt) {
        filler.setWidth(PointsToMeasurement(gap));
        alignmentX = position;
        // stepOverTab has already settled the width of the filler before the marker, so it can be
        // let go.
        pendingAlignment_ = nullptr;
    } else {
        pendingAlignment_ = &filler;
        room_ = gap;
    }
}

// Gives the tab its stop; false when that is of no use.
bool xqTextTabTracker::findStop(xqTextDispTab& tab, std::size_t index)
{
    const xqTextAttr* attr = line_.getAttrAt(index);
    // In whole steps, the pen may stand a little before the stop that it is at.
    constexpr xqMeasurement step(MeasureUnit::point, 1);
    tab.stop
        = attr ? attr->getTabs().nextStop(PointsToMeasurement(x + startX_) + step) : xqTextTab();
    tab.overflowWidth = {MeasureUnit::inch, -1};
    if (tab.stop->getPosition().getValue() <= 0)
        return false;
    if (!isBounded_)
        return true;
    // With textWidth_ 200, startX_ 0, the pen at 180 and a stop at 216, the stop is 36 points too
    // far. strictLineEnd refuses it, as it does a stop exactly at the end; otherwise it is kept
    // with an overflowWidth of 20.
    const std::int64_t roomBehind = ToMillipoints(PointsToMeasurement(textWidth_ + startX_))
        - ToMillipoints(tab.stop->getPosition());
    if (roomBehind < 1 && line_.getLegacy().has(WrapLegacy::strictLineEnd))
        return false;
    if (roomBehind < 0)
        tab.overflowWidth = PointsToMeasurement(textWidth_ - x);
    return true;
}

// The tab keeps its zero width when it ends the line or may break it; only a bounded line without
// strictLineEnd is filled up to its end.
auto xqTextTabTracker::fillWithoutStop(xqTextDispTab& tab) -> Step
{
    if (line_.getLegacy().has(WrapLegacy::strictLineEnd))
        return Step::endsLine;
    if (!isBounded_)
        return Step::mayBreak;
    tab.setWidth(PointsToMeasurement(textWidth_ - std::exchange(x, textWidth_)));
    return Step::plain;
}

void xqTextTabTracker::measureAlignedText(const xqTextWrapCluster& cluster)
{
    if (aligningTab_ && alignment_ == TabAlignment::decimal && measureNumber(cluster))
        return;
    // Spaces count only once more text follows, so trailing ones don't push the text away from the
    // stop.
    if (cluster.breakClass == xqLineBreakClass::SP) {
        pendingSpace_ += cluster.width;
        return;
    }
    accumulated_ += std::exchange(pendingSpace_, 0) + cluster.width;
    const float beforeStop = alignment_ == TabAlignment::center ? accumulated_ / 2 : accumulated_;
    // With the tab at 50 and the stop at 80, room_ is 30. Text of 35 that should end at the stop
    // gives x = 80 + 35 - 30 = 85, just behind a tab of no width.
    if (aligningTab_ && beforeStop > room_) {
        // The text has overtaken the stop, and runs on from where the tab is.
        x += accumulated_ - room_;
        alignmentX = fixedTabWidths = 0;
        forgetAlignedText();
    }
}

// False when the cluster counts as text before the stop.
bool xqTextTabTracker::measureNumber(const xqTextWrapCluster& cluster)
{
    // From left to right, the point itself starts at the stop. From right to left, the fraction
    // lies next to the tab: for 12.50 with digits 6 wide and a point of 3, decimalWidth_ gets 12
    // and accumulated_ 15, so a room_ of 40 leaves a tab of 25 and the pen ends 12 past the stop.
    const xqTextAttr* attr = line_.getAttrAt(cluster.start);
    const bool isDigit = cluster.breakClass == xqLineBreakClass::NU;
    if (cluster.character == (attr ? attr->getDecimalChar() : '.')) {
        if (decimal_ == Decimal::beforePoint) {
            decimal_ = Decimal::afterPoint;
            return false;
        }
        accumulated_ += std::exchange(pendingSpace_, 0);
    } else if (decimal_ == Decimal::beforePoint) {
        // Digits wait in decimalWidth_ until a point follows; any other character turns them into
        // text before the stop.
        if (isDigit)
            decimalWidth_ += cluster.width;
        else
            accumulated_ += std::exchange(decimalWidth_, 0);
        return isDigit;
    } else if (decimal_ == Decimal::none || isDigit) {
        return false;
    }
    settle();
    x += cluster.width;
    return true;
}

// Centred text of 40 with a room_ of 50 puts 20 before the stop: the tab gets 30, and the pen ends
// 20 past the stop.
void xqTextTabTracker::settle()
{
    if (aligningTab_) {
        if (alignment_ == TabAlignment::center) {
            accumulated_ /= 2;
            x += accumulated_ + pendingSpace_;
        } else {
            x += decimalWidth_ + (decimal_ == Decimal::afterPoint ? 0 : pendingSpace_);
        }
        aligningTab_->setWidth(PointsToMeasurement(room_ - accumulated_));
    } else if (pendingAlignment_) {
        pendingAlignment_->setWidth(PointsToMeasurement(room_ - accumulated_));
    }
    forgetAlignedText();
}
