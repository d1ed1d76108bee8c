/*
 * Fills the room of a tab by repeating one unit, either a stroke or the laid-out lines of the
 * leader's own text. DrawLeader picks the class for it; setup then asks that class through prepare
 * for the unit and pitch and places the first unit, and drawAll walks along the room and has
 * drawUnitAt draw the units that touch the clip. Positions count from the end at which the line
 * starts, the right one in a line that runs right to left, and are turned into x values only for
 * drawing.
 */
#include "forms/engine/text/display/draw/leaders.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/driver.h"
#include "forms/engine/text/display/draw/background_spans.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/line/stream_places.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"

namespace {

using Align = xqTextAttr::HorizontalAlign;
using Leader = xqTextTab::Leader;

constexpr std::int64_t mostUnits = 10'000; // for one tab

// Repeats a unit along the room of a tab. Lengths are in thousandths of a point.
class xqTextLeaderFill {
public:
    xqTextLeaderFill(const xqTextDispLine& line, const xqTextDrawRequest& request,
        std::size_t glyph, const xqTextDispTab& tab)
        : line_(line)
        , request_(request)
        , driver_(*request.driver)
        , index_(line.getFirstCharOfGlyph(glyph))
        , attr_(*line.getAttrAt(index_))
        , tab_(tab)
        , leader_(*tab.stop->getLeader())
        , length_(
              ToMillipoints(tab.overflowWidth.getValue() >= 0 ? tab.overflowWidth : tab.getWidth()))
    {
        // Of a tab that is cut short, the part is left at which the line comes to it.
        const std::int64_t end
            = PointsToMeasurement(line.getGlyphEndX(glyph) + line.getLeftInPoints()).getValue();
        // start_ is the left edge of the room. With a glyph that ends at 200,000 and is 60,000
        // wide, and a length of 50,000, it is 140,000; in a line that runs right to left it is
        // 150,000.
        start_ = end
            - (line.flags.isRightToLeft
                    ? length_
                    : PointsToMeasurement(line.getGlyph(glyph).getAdvance()).getValue());
    }
    virtual ~xqTextLeaderFill() = default;

    // False when not even one unit fits.
    bool setup()
    {
        if (length_ <= 0)
            return false;
        pitch_ = ToMillipoints(attr_.resolveMeasure(leader_.patternWidth));
        if (!prepare())
            return false;
        // Units must not overlap, so the pitch is at least one unit; drawAll also divides by it.
        pitch_ = std::max(pitch_, unit_);
        if (pitch_ <= 0 || unit_ <= 0)
            return false;
        // Moves the first unit on to a multiple of the pitch from the page's edge. With a pitch of
        // 5,000 and an offset of 12,000 the cursor becomes 3,000, and the unit lies at 15,000. The
        // second remainder turns a full pitch into 0.
        if (leader_.alignment == Leader::Alignment::page && !isSolid_)
            cursor_ = (pitch_ - getOffsetFromEdge() % pitch_) % pitch_;
        if (cursor_ + unit_ > length_)
            return false;

        // The unit is aligned within its pitch, not within the tab: with a pitch of 5,000 and a
        // unit of 2,000, centring adds 1,500 and alignment to the line's end adds 3,000.
        const Align alignment = getAlignment();
        if (alignment == Align::center || alignment == Align::combCenter)
            cursor_ += (pitch_ - unit_) / 2;
        else if (line_.flags.isRightToLeft
                ? alignment == Align::left || alignment == Align::combLeft
                : alignment == Align::right || alignment == Align::combRight)
            cursor_ += pitch_ - unit_;
        return true;
    }

    void drawAll()
    {
        // The clip's range, as the cursor counts.
        const bool isReversed = line_.flags.isRightToLeft;
        const std::int64_t x0 = ToMillipoints(request_.clip.x0()) - start_;
        const std::int64_t x1 = ToMillipoints(request_.clip.x1()) - start_;
        // In a reversed line the cursor counts from the right, so the ends change places: in a
        // length of 10,000, a clip from 2,000 to 4,000 becomes 6,000 to 8,000.
        const std::int64_t from = isReversed ? length_ - x1 : x0;
        const std::int64_t to = isReversed ? length_ - x0 : x1;

        // One unit is drawn at least: setup found room for it before alignment moved the cursor,
        // so the difference may since have fallen below zero.
        const std::int64_t count
            = std::max<std::int64_t>((length_ - unit_ - cursor_) / pitch_, 0) + 1;
        const std::int64_t hidden = from - (cursor_ + unit_);
        // Rounds up to the first unit whose end reaches the clip. For a clip from 12,000, with the
        // cursor at 0, a unit of 2,000 and a pitch of 5,000, hidden is 10,000 and the walk begins
        // at unit 2, which ends at 12,000.
        const std::int64_t first = hidden > 0 ? (hidden + pitch_ - 1) / pitch_ : 0;
        for (std::int64_t i = first; i < std::min(count, first + mostUnits); ++i) {
            const std::int64_t cursor = cursor_ + i * pitch_;
            if (cursor > to)
                break;
            drawUnitAt(
                FromMillipoints(start_ + (isReversed ? length_ - (cursor + unit_) : cursor)));
        }
    }

protected:
    virtual Align getAlignment() const { return attr_.getHorizontalAlign(); }
    // Sets the unit, and may change the pitch. False when there is no pattern.
    virtual bool prepare() = 0;
    virtual void drawUnitAt(const xqMeasurement& x) = 0;

    const xqTextDispLine& line_;
    const xqTextDrawRequest& request_;
    xqGfxDriver& driver_;
    const std::size_t index_;
    const xqTextAttr& attr_;
    const xqTextDispTab& tab_;
    const Leader& leader_;
    const std::int64_t length_;
    std::int64_t unit_ = 0;
    std::int64_t pitch_ = 0;
    bool isSolid_ = false;

private:
    // The distance of the leader's first unit from the edge of the page at which its line starts,
    // so that the leaders of different lines and frames line up.
    std::int64_t getOffsetFromEdge() const
    {
        const bool isReversed = line_.flags.isRightToLeft;
        const xqMeasurePoint start = driver_.rotatePoint(driver_.getOrigin()
            + line_.toFrame(
                xqMeasurePoint{FromMillipoints(start_ + (isReversed ? length_ : 0)), {}}));
        const xqMeasureRect page = driver_.getClipRect();
        // Angles count against the clock, and rotated lines run downwards.
        const int quarters = (driver_.getRotation().getDegrees() + 45) / 90
            + (line_.flags.isRotated ? 3 : 0) + (isReversed ? 2 : 0);
        // Distances from the left, bottom, right and top edge, picked by the quarter turns that
        // the line's direction makes: on an unrotated driver 0 for text from left to right, 2 for
        // right to left, 3 for a rotated line.
        const xqMeasurement offsets[]
            = {start.x - page.x0(), page.y1() - start.y, page.x1() - start.x, start.y - page.y0()};
        return ToMillipoints(offsets[quarters % 4]);
    }

    std::int64_t start_ = 0;
    std::int64_t cursor_ = 0;
};

class xqTextLeaderRule final : public xqTextLeaderFill {
public:
    using xqTextLeaderFill::xqTextLeaderFill;

private:
    bool prepare() override
    {
        const std::int64_t thickness = ToMillipoints(attr_.resolveMeasure(leader_.ruleThickness));
        if (thickness < 1)
            return false;
        stroke_.setColour(attr_.getColour());
        stroke_.setBackColour(attr_.getColour());
        stroke_.width = FromMillipoints(thickness);
        stroke_.lineStyleB = 0;

        switch (leader_.ruleStyle) {
        case Leader::RuleStyle::solid:
            unit_ = pitch_ = length_;
            isSolid_ = true;
            return true;
        case Leader::RuleStyle::dotted:
            unit_ = thickness;
            pitch_ = std::max(pitch_, 2 * thickness);
            return true;
        case Leader::RuleStyle::dashed:
            // Without a pattern width, a dash is four times the thickness and a gap twice: 500
            // gives a dash of 2,000 in every 3,000. The unit is worked out first, while pitch_
            // still shows whether a width was given.
            unit_ = pitch_ ? ScaleMeasurement(FromMillipoints(pitch_), 0.666667).getValue()
                           : 4 * thickness;
            pitch_ = pitch_ ? pitch_ : 6 * thickness;
            return true;
        default:
            return false;
        }
    }

    void drawUnitAt(const xqMeasurement& x) override
    {
        if (driver_.getLineAttr() != &stroke_)
            driver_.setLineAttr(&stroke_);
        const xqMeasurement y = line_.getBaseline(true);
        driver_.drawLine(line_.toFrame(xqMeasurePoint{x, y}),
            line_.toFrame(xqMeasurePoint{x + FromMillipoints(unit_), y}));
    }

    xqGfxLineAttr stroke_;
};

class xqTextLeaderContent final : public xqTextLeaderFill {
public:
    using xqTextLeaderFill::xqTextLeaderFill;

private:
    Align getAlignment() const override
    {
        const xqTextAttr* own
            = xqTextPosnBase(tab_.getLeaderRegion()).getAttrAt(TextLookup::following);
        return own && own->hasHorizontalAlign() ? own->getHorizontalAlign()
                                                : xqTextLeaderFill::getAlignment();
    }

    bool prepare() override
    {
        xqTextRegion* region = tab_.getLeaderRegion();
        frame_ = region && region->getDisplay() ? region->getFrame(0) : nullptr;
        if (!frame_ || frame_->getLineCount() == 0)
            return false;
        const xqTextDispLine& first = frame_->getLine(0);
        unit_ = PointsToMeasurement(first.getFullWidth()).getValue();
        // Puts the baseline of the leader's first line on that of the tab's line.
        top_ = line_.getBaseline(true) - first.getBaseline(false);

        // The leader of a selected tab is selected as a whole.
        const xqTextDispPosnItem& item
            = line_.getMapItems()[line_.getMapItems().findHolding(index_)];
        if (const xqTextHighlight* highlight
            = FindHighlight(request_.context.firstHighlight, request_.context.secondHighlight,
                {item.getStream(), line_.getStreamIndex(item, index_)}))
            highlight_.emplace(
                highlight->getTextColour(), highlight->getBackgroundColour(), region);

        // Finds the tab's place in the text that the driver knows: items of 5 and 3 characters
        // before its own and an offset of 2 give 10.
        for (const xqTextDispPosnItem& before : line_.getMapItems()) {
            if (&before == &item)
                break;
            textIndex_ += CountStreamChars(before);
        }
        textIndex_ += index_ - item.start;
        return unit_ > 0;
    }

    void drawUnitAt(const xqMeasurement& x) override
    {
        const xqTextDispLine& first = frame_->getLine(0);
        const xqMeasurePoint offset{x - first.getLeft(), top_};
        xqTextDrawRequest content({request_.context.env, highlight_ ? &*highlight_ : nullptr,
            nullptr, request_.context.whiteSpaceMode});
        content.driver = &driver_;
        content.leaderTextIndex = textIndex_;
        content.setClip(OffsetRectBack(request_.clip, offset));

        driver_.pushOrigin(true, line_.toFrame(offset) - frame_->getOrigin());
        const AtEnd pop([&] { driver_.popOrigin(); });
        for (std::size_t i = 0; i < frame_->getLineCount(); ++i)
            DrawLine(frame_->getLine(i), content);
    }

    const xqTextFrame* frame_ = nullptr;
    xqMeasurement top_;
    std::optional<xqTextHighlight> highlight_;
    std::size_t textIndex_ = 0;
};

// setup can't be part of the base constructor, since prepare is still pure virtual there.
void fill(xqTextLeaderFill&& leader)
{
    if (leader.setup())
        leader.drawAll();
}

}

void DrawLeader(const xqTextDispLine& line, const xqTextDrawRequest& request, std::size_t glyph,
    const xqTextDispTab& tab)
{
    // These tests must come first: the constructor dereferences the tab's stop, its leader and the
    // attribute without testing them.
    if (!tab.hasVisibleLeader() || line.getLegacy().has(LineLegacy::noLeaders)
        || !line.getAttrAt(line.getFirstCharOfGlyph(glyph)))
        return;
    if (tab.stop->getLeaderKind() == Leader::Kind::rule)
        fill(xqTextLeaderRule(line, request, glyph, tab));
    else
        fill(xqTextLeaderContent(line, request, glyph, tab));
}
