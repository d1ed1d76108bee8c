/*
 * Implements texts that live in a single frame and differ in the limits this frame sets: a region
 * grows between two sizes, a block has one size, a label has none. Each constructor installs its
 * frame through setFrame, and the setters write into that frame afterwards. A setter asks the
 * display for work only if the value really changed: a rewrap where lines may break differently, a
 * placement where they only need to be arranged anew. Without a display nothing is requested.
 */
#include "forms/engine/text/layout/display_streams.h"

#include "forms/engine/text/layout/display.h"

#include <algorithm>

namespace {

constexpr xqMeasurement oneInch{MeasureUnit::inch, 72000};
constexpr xqMeasurement noLimit{MeasureUnit::inch, -1};

class xqTextFrameRegion final : public xqTextFrameDisp {
public:
    // The fixed size is kept apart from the limits, so setting it leaves them as they were. Its
    // getter gives zero when it is unset, which only hasFixedWidth or hasFixedHeight can tell from
    // a real zero.
    struct Axis {
        xqMeasurement minimum = oneInch;
        xqMeasurement maximum = oneInch;
        std::optional<xqMeasurement> fixed;
    };

    xqMeasurement getMinWidth() const override { return width.minimum; }
    xqMeasurement getMinHeight() const override { return height.minimum; }
    xqMeasurement getMaxWidth() const override { return width.maximum; }
    xqMeasurement getMaxHeight() const override { return height.maximum; }
    xqMeasurement getFixedWidth() const override { return width.fixed.value_or(xqMeasurement()); }
    xqMeasurement getFixedHeight() const override { return height.fixed.value_or(xqMeasurement()); }
    bool hasFixedWidth() const override { return width.fixed.has_value(); }
    bool hasFixedHeight() const override { return height.fixed.has_value(); }
    bool getOverflowCheck() const override { return refusesOverflow; }
    bool getClipToMaxHeight() const override { return true; }

    void copySizeSettings(const xqTextFrameRegion& other)
    {
        width = other.width;
        height = other.height;
        refusesOverflow = other.refusesOverflow;
    }

    Axis width;
    Axis height;
    bool refusesOverflow = true;
};

// Smallest and largest size are the same value, so the frame can neither grow nor shrink with its
// text.
class xqTextFrameBlock final : public xqTextFrameDisp {
public:
    xqMeasurement getMinWidth() const override { return width; }
    xqMeasurement getMinHeight() const override { return height; }
    xqMeasurement getMaxWidth() const override { return width; }
    xqMeasurement getMaxHeight() const override { return height; }
    bool getOverflowCheck() const override { return refusesOverflow; }

    xqMeasurement width = oneInch;
    xqMeasurement height = oneInch;
    bool refusesOverflow = false;
};

class xqTextFrameLabel final : public xqTextFrameDisp {
public:
    xqMeasurement getMinWidth() const override { return noLimit; }
    xqMeasurement getMinHeight() const override { return noLimit; }
    xqMeasurement getMaxWidth() const override { return noLimit; }
    xqMeasurement getMaxHeight() const override { return noLimit; }
};

// Sizes come from files. Below this, sums of them can't overflow.
xqMeasurement clamped(const xqMeasurement& size)
{
    // At 2^44 steps, about half a million such sizes (2^19) fit into a signed 64-bit sum. The
    // bound counts in the size's own unit, which is kept.
    constexpr std::int64_t mostSteps = std::int64_t{1} << 44;
    return {size.getUnit(), std::clamp(size.getValue(), -mostSteps, mostSteps)};
}

// Whether the setting was another.
template <class Setting, class Value> bool change(Setting& setting, const Value& value)
{
    // An unset optional differs from every value, so fixing a size for the first time counts as a
    // change even if the size is zero.
    if (setting == value)
        return false;
    setting = value;
    return true;
}

// Whether the layout must follow: not when the limit shrinks and the frame still fits.
bool changeMaximum(xqMeasurement& maximum, const xqMeasurement& value, const xqMeasurement& used)
{
    // With 2 inches in use, going from 5 to 3, or from no limit to 3, needs no layout, but going
    // to 1 does. Lifting the limit isn't shrinking, so it always needs one.
    const bool shrinks = value.getValue() >= 0 && (maximum.getValue() < 0 || value <= maximum);
    // change() stands first so that the new limit is stored even when no layout follows.
    return change(maximum, value) && (!shrinks || value < used);
}

}

void xqTextDispStr::setFrame(xqRef<xqTextFrameDisp> frame)
{
    // The stream and this member share one frame: the member gives typed access to the settings,
    // the stream lays text out in it. The copy must precede the move.
    frame_ = frame;
    insertFrame(getFrameCount(), std::move(frame));
}

void xqTextDispStr::requestRewrap()
{
    if (xqTextDisplay* display = getDisplay())
        display->requestRewrap();
}

void xqTextDispStr::requestPlacement()
{
    if (xqTextDisplay* display = getDisplay())
        display->requestPlacement();
}

void xqTextDispStr::setLineCharCount(std::size_t count)
{
    if (change(frame_->lineCharCount, count))
        requestRewrap();
}

void xqTextDispStr::setNoWrap(bool noWrap)
{
    if (change(frame_->noWrap, noWrap))
        requestRewrap();
}

void xqTextDispStr::setHiddenTextOmitted(bool isOmitted)
{
    // Only switching it off needs work, to make the lines that were left out. Lines that exist may
    // stay when it is switched on.
    if (change(frame_->isHiddenTextOmitted, isOmitted) && !isOmitted)
        requestPlacement();
}

void xqTextDispStr::setCutsLongLine(bool cuts)
{
    if (change(frame_->cutsLongLine, cuts))
        requestRewrap();
}

bool xqTextDispStr::renderInto(xqTextLayout& layout, bool characterMode, const xqTextPosnBase* from,
    const xqTextPosnBase* to, xqTextScroller* scroller, xqGfxEnv* environment)
{
    return createDisplay(scroller, environment).renderLines(layout, characterMode, from, to);
}

xqTextRegion::xqTextRegion()
{
    setFrame(new xqTextFrameRegion);
}

xqTextRegion::xqTextRegion(const xqTextRegion& source, xqGfxAttrPool* pool)
    : xqTextDispStr(source, pool)
{
    setFrame(new xqTextFrameRegion);
    // The copy has a frame of its own, so later size changes in one text don't reach the other.
    frameAs<xqTextFrameRegion>().copySizeSettings(source.frameAs<xqTextFrameRegion>());
}

xqTextRegion::xqTextRegion(const xqString& text)
    : xqTextDispStr(text)
{
    setFrame(new xqTextFrameRegion);
}

// The sizes come first: the new text must not be refused by the old ones.
xqTextRegion& xqTextRegion::operator=(const xqTextRegion& other)
{
    if (this == &other)
        return *this;
    frameAs<xqTextFrameRegion>().copySizeSettings(other.frameAs<xqTextFrameRegion>());
    assign(other);
    // The sizes were written past the setters, so nobody else has asked for the layout.
    requestRewrap();
    return *this;
}

void xqTextRegion::setMinWidth(const xqMeasurement& width)
{
    // While a fixed width is set the minimum has no effect on the layout, so it is only stored.
    if (change(frameAs<xqTextFrameRegion>().width.minimum, clamped(width)) && !hasFixedWidth())
        requestPlacement();
}

void xqTextRegion::setMinHeight(const xqMeasurement& height)
{
    if (change(frameAs<xqTextFrameRegion>().height.minimum, clamped(height)) && !hasFixedHeight())
        requestPlacement();
}

void xqTextRegion::setWidth(const xqMeasurement& width)
{
    xqMeasurement& maximum = frameAs<xqTextFrameRegion>().width.maximum;
    // Text can need more width than its frame has. With a frame of 2 inches, 3 needed and a new
    // limit of 2.5, the lines must be wrapped again, though the frame itself would fit.
    if (changeMaximum(
            maximum, clamped(width), std::max(getFrameRect().getWidth(), getNeededWidth())))
        requestRewrap();
}

void xqTextRegion::setHeight(const xqMeasurement& height)
{
    xqMeasurement& maximum = frameAs<xqTextFrameRegion>().height.maximum;
    // The height doesn't decide where lines break, so a placement is enough.
    if (changeMaximum(maximum, clamped(height), getFrameRect().getHeight()))
        requestPlacement();
}

void xqTextRegion::setFixedWidth(const xqMeasurement& width)
{
    if (change(frameAs<xqTextFrameRegion>().width.fixed, clamped(width)))
        requestPlacement();
}

void xqTextRegion::setFixedHeight(const xqMeasurement& height)
{
    if (change(frameAs<xqTextFrameRegion>().height.fixed, clamped(height)))
        requestPlacement();
}

void xqTextRegion::setFixedSize(const xqMeasurement& width, const xqMeasurement& height)
{
    auto& frame = frameAs<xqTextFrameRegion>();
    // Done in a statement of its own: inside the condition, || would skip the second change once
    // the first had succeeded. Both sizes are stored before the single request.
    const bool isOfOtherWidth = change(frame.width.fixed, clamped(width));
    if (change(frame.height.fixed, clamped(height)) || isOfOtherWidth)
        requestPlacement();
}

void xqTextRegion::setOverflowCheck(bool refusesOverflow)
{
    // Only stored; the present layout isn't touched.
    frameAs<xqTextFrameRegion>().refusesOverflow = refusesOverflow;
}

xqTextBlock::xqTextBlock()
{
    setFrame(new xqTextFrameBlock);
}

void xqTextBlock::setWidth(const xqMeasurement& width)
{
    if (change(frameAs<xqTextFrameBlock>().width, clamped(width)))
        requestRewrap();
}

void xqTextBlock::setHeight(const xqMeasurement& height)
{
    if (change(frameAs<xqTextFrameBlock>().height, clamped(height)))
        requestRewrap();
}

void xqTextBlock::setOverflowCheck(bool refusesOverflow)
{
    frameAs<xqTextFrameBlock>().refusesOverflow = refusesOverflow;
}

xqTextLabel::xqTextLabel()
{
    setFrame(new xqTextFrameLabel);
}

xqTextLabel::xqTextLabel(const xqTextLabel& source)
    : xqTextDispStr(source, nullptr)
{
    // The label shares the source's context, but gets a frame of its own with default settings.
    setContext(source.getContext());
    setFrame(new xqTextFrameLabel);
}

xqTextLabel& xqTextLabel::operator=(const xqTextLabel& other)
{
    assign(other);
    // This writes directly into the frame, bypassing the setters, so the rewrap has to be
    // requested here.
    frameAs<xqTextFrameDisp>().copySettings(other.frameAs<xqTextFrameDisp>());
    requestRewrap();
    return *this;
}
