/*
 * Finds a font size at which a region's text fits a box, by setting a size, laying the text out
 * and measuring again. AutoSizeFont hands over to SizeSearch, which halves an interval for several
 * lines and works by proportion for one. The size set last is the result, so each way out of a
 * search must leave the wanted one in the region. The other functions mostly prepare scratch
 * regions, where texts and sizes can be tried without touching the source.
 */
#include "forms/engine/widgets/editing/auto_font_size.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/editing/text_change.h"

#include <cmath>

namespace {

constexpr int mostPasses = 32;
constexpr double combShare = 0.7; // of a cell's width

double inPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

xqTextAttr attrOf(const xqTextRegion& region)
{
    xqTextAttr attr;
    region.getTextAttr(0, region.getCharCount(), attr);
    return attr;
}

void setFontSize(xqTextRegion& region, const xqMeasurement& size, bool exact)
{
    xqTextAttr attr;
    attr.setSize(size);
    region.setTextAttr(0, textEnd, attr, exact);
}

// All in points.
class SizeSearch {
public:
    // The far edges of the box serve as its width and height, which holds only for a box that
    // begins at the origin.
    SizeSearch(xqTextRegion& region, const xqMeasureRect& box, double least, double most)
        : region_(region)
        , display_(region.createDisplay())
        , boxWidth_(inPoints(box.x1()))
        , boxHeight_(inPoints(box.y1()))
        , least_(least)
        , most_(most)
    {
        // An automatic font has no size yet, and mixed ones have none in common.
        size_ = inPoints(attrOf(region).getSize());
        if (size_ <= 0)
            set(least);
        attr_ = attrOf(region);
        // The line gap grows with the font, so it is kept per point: a gap of 2 at size 10 gives
        // 0.2, which adds 3 at size 15.
        if (const xqFontInstance& font = attr_.getFontInstance())
            allowance_ = inPoints(font.getDefaultLineGap()) / size_;
    }

    void fitLines();
    void fitOneLine();

private:
    struct Extent {
        double width, height;
    };

    void set(double size)
    {
        size_ = size;
        setFontSize(region_, xqMeasurement::of(size, MeasureUnit::point), true);
    }
    // False when it had to be brought within the limits.
    bool setWithinLimits(double size)
    {
        set(std::max(std::min(size, most_), least_));
        return size_ == size;
    }
    bool isTooHigh() const
    {
        return inPoints(display_.getTextRect(false).getHeight()) + allowance_ * size_ > boxHeight_;
    }
    Extent measureLine() const;
    bool fits(const Extent& line) const
    {
        return line.width <= boxWidth_ && line.height <= boxHeight_;
    }
    double estimateRatio(const Extent& line, double step) const;

    xqTextRegion& region_;
    const xqTextDisplay& display_;
    const double boxWidth_, boxHeight_, least_;
    double most_;
    double size_ = 0;
    xqTextAttr attr_;
    double allowance_ = 0; // for each point of the size
};

void SizeSearch::fitLines()
{
    constexpr double step = 0.5;
    const double first = size_;
    // There is nothing to search when the text is at the most and not too high, or at the least
    // and still too high.
    if (first == (isTooHigh() ? least_ : most_))
        return;
    most_ = std::max(std::min(most_, boxHeight_), least_);
    if (first != least_) {
        set(least_);
        if (isTooHigh())
            return;
    }
    set(most_);
    if (!isTooHigh())
        return;

    // With limits of 4 and 12 the first trial is 8.25. The interval of 8.5 is halved until it is
    // narrower than 0.5, which takes at most five passes.
    double fitting = least_, tooLarge = most_ + step;
    for (int pass = 1;; ++pass) {
        set((fitting + tooLarge) / 2);
        const xqMeasureRect text = display_.getTextRect(false);
        const bool isTooLarge = inPoints(text.x1()) > boxWidth_ || isTooHigh();
        (isTooLarge ? tooLarge : fitting) = size_;
        // The size tried last may be the one that was too large, so the best that fitted is set
        // again.
        if (pass == mostPasses || tooLarge - fitting < step)
            return set(fitting);
        if (!isTooLarge && inPoints(text.y1()) + step > boxHeight_)
            return;
    }
}

auto SizeSearch::measureLine() const -> Extent
{
    const xqMeasureRect text = MeasureTextExtent(
        display_, attr_.getHorizontalAlign() != xqTextAttr::HorizontalAlign::right);
    // A line at the bottom ends there whatever its size.
    const bool isAtBottom = attr_.getVerticalAlign() == xqTextAttr::VerticalAlign::bottom;
    return {inPoints(text.getWidth()),
        inPoints(isAtBottom ? text.getHeight() : text.y1()) + allowance_ * size_ / 2};
}

double SizeSearch::estimateRatio(const Extent& line, double step) const
{
    const auto fills
        = [&](double length, double room) { return length <= room && length >= room - step; };
    // A height of 0 would be divided by below. Otherwise, a line that fills the box to within a
    // step needs no change.
    if (line.height <= 0
        || (fills(line.height, boxHeight_) && (line.width <= 0 || fills(line.width, boxWidth_))))
        return 1;
    const double byHeight = boxHeight_ / line.height;
    return line.width > 0 ? std::min(byHeight, boxWidth_ / line.width) : byHeight;
}

// Estimates by proportion, then steps.
void SizeSearch::fitOneLine()
{
    constexpr double step = 0.02;
    // A comb caps the size by its cells: 10 cells in a width of 100 allow 0.7 * 100 / 10 = 7
    // points.
    if (const std::size_t cells = region_.getLineCharCount())
        most_
            = std::max(std::min(most_, combShare * boxWidth_ / static_cast<double>(cells)), least_);

    for (int pass = 0; pass < mostPasses; ++pass) {
        const double size = size_ * estimateRatio(measureLine(), step);
        // A ratio of 1 at the outset leaves the size as it was, so repeated calls don't make it
        // drift.
        if (pass == 0 && size == size_ && size <= most_)
            return;
        if (pass > 0 && std::abs(size - size_) < step)
            break;
        if (!setWithinLimits(size))
            return;
    }

    // Proportion only comes near, as a line needn't grow evenly with its font. Small steps then go
    // down until the line fits or the least size is reached, or else up until it no longer fits.
    if (!fits(measureLine())) {
        while (setWithinLimits(size_ - step) && !fits(measureLine())) { }
        return;
    }
    while (fits(measureLine())) {
        if (!setWithinLimits(size_ + step))
            return;
    }
    set(size_ - step);
    // With the last step taken back, the line may still be too wide, and then one more is taken.
    if (measureLine().width > boxWidth_)
        set(size_ - step);
}

}

void AutoSizeFont(xqTextRegion* region, const xqMeasureRect& box, bool isMultiLine,
    xqMeasurement minimum, xqMeasurement maximum)
{
    if (!region)
        return;
    // Sizes on trial may be too large for the region, which must not refuse the text meanwhile.
    const xqTextRegionDisplayGuard guard(region);
    SizeSearch search(*region, box, minimum.getValue() > 0 ? inPoints(minimum) : 4,
        maximum.getValue() > 0 ? inPoints(maximum)
            : isMultiLine      ? 12
                               : 144);
    isMultiLine ? search.fitLines() : search.fitOneLine();
}

void SetRegionFontSize(xqTextRegion* region, const xqMeasurement& size)
{
    if (region)
        setFontSize(*region, size, false);
}

xqMeasureRect MeasureTextExtent(const xqTextDisplay& display, bool ink)
{
    xqMeasureRect rect = display.getTextRect(false);
    if (ink) {
        const xqMeasureRect inked = display.getTextRect(true);
        rect.setHorizontalRange(inked.x0(), inked.x1());
    }
    return rect;
}

void CopyTextRegion(xqTextRegion& scratch, const xqTextRegion& source)
{
    scratch.setContext(source.getContext());
    TakeTextSettings(scratch, source);
    scratch = source;
    // Since a copy refuses nothing, whoever needs to know whether its text has room must measure
    // it, as tryChange does.
    scratch.setOverflowCheck(false);
    scratch.setLineCharCount(source.getLineCharCount());
    scratch.setNoWrap(source.getFrame(0)->getNoWrap());
    scratch.directionOverride = source.directionOverride;
}

void PrepareMeasureRegion(xqTextRegion& scratch, const xqTextRegion& source)
{
    constexpr xqMeasurement unlimited{MeasureUnit::inch, -1};
    CopyTextRegion(scratch, source);
    scratch.setHeight(unlimited);
    scratch.setWidth(unlimited);
    scratch.setNoWrap(true);
    xqTextAttr corner;
    corner.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    corner.setHorizontalAlign(xqTextAttr::HorizontalAlign::left);
    scratch.setTextAttr(0, textEnd, corner);
}

xqMeasurement MeasureTextWidth(xqTextRegion& scratch, const xqString& text)
{
    scratch.setText(text);
    return scratch.createDisplay().getTextRect(false).getWidth();
}

xqString FindWidestText(const xqTextRegion& region, std::span<const xqString> texts)
{
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, region);
    xqString widest = xqString::getEmpty();
    xqMeasurement most;
    for (const xqString& text : texts) {
        if (const xqMeasurement width = MeasureTextWidth(scratch, text); width > most) {
            most = width;
            widest = text;
        }
    }
    return widest;
}

xqMeasurement FitChoiceFontSize(
    const xqTextRegion* region, const xqMeasureRect& box, const xqString& widest)
{
    const xqMeasurement size = std::min(box.getHeight(), largestChoiceFontSize);
    if (!region || widest.isEmpty())
        return size;
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, *region);
    scratch.setText(widest);
    // The search starts from the size it finds in the region, so the upper bound goes in as the
    // first guess.
    SetRegionFontSize(&scratch, size);
    AutoSizeFont(&scratch, box, false, {}, largestChoiceFontSize);
    return attrOf(scratch).getSize();
}
