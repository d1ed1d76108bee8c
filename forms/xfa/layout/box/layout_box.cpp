/*
 * Holds an object's geometry upright and turns it by quarter turns only where values come in or go
 * out. A layout reads the settings, then the size attributes, then prepares and places, and later
 * size changes fix the ranges and place again. Settings are shared between boxes, so a change to
 * the margins is made on a copy that then replaces the pointer.
 */
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/template/containers/container.h"

// Insets that overlap shrink to a line halfway between them. A side from 0 to 10 with insets 8 and
// 6 gives start 8 and end 4, so both ends become 6.
xqMeasureRect XFAInsets::inset(const xqMeasureRect& rect) const
{
    const auto between = [](const xqMeasurement& from, const xqMeasurement& to,
                             const xqMeasurement& first, const xqMeasurement& second) {
        const xqMeasurement start = from + first;
        const xqMeasurement end = to - second;
        return start <= end ? std::pair(start, end)
                            : std::pair((start + end) / 2, (start + end) / 2);
    };
    const auto [x0, x1] = between(rect.x0(), rect.x1(), left, right);
    const auto [y0, y1] = between(rect.y0(), rect.y1(), top, bottom);
    return {x0, y0, x1, y1};
}

XFAInsets XFAInsets::turned(std::int32_t degrees) const
{
    switch (degrees) {
    // The sides move as in `turn`: at 90 degrees the upright top becomes the left side, and the
    // right side becomes the top.
    case 90:
        return {top, right, bottom, left};
    case 180:
        return {right, bottom, left, top};
    case 270:
        return {bottom, left, top, right};
    default:
        return *this;
    }
}

const XFABoxSettings& XFABoxModelLayoutImpl::settings() const
{
    // One default object serves each box that has no settings, so the getters work before the
    // first layout and after a reset.
    static const xqRef<const XFABoxSettings> none = new XFABoxSettings;
    return settings_ ? *settings_ : *none;
}

std::int32_t XFABoxModelLayoutImpl::getTurn() const
{
    const std::int32_t degrees = settings().degrees;
    // Other angles leave the geometry upright: 45 gives 0 here, while `getRotation` still tells
    // 45.
    return degrees % 90 == 0 ? degrees : 0;
}

// Uses the upright width_ and height_, so these must be final before a rectangle is turned. In a
// box 100 wide, the rectangle 10,5 to 30,15 turned by 90 becomes 5,70 to 15,90.
xqMeasureRect XFABoxModelLayoutImpl::turn(const xqMeasureRect& upright) const
{
    switch (getTurn()) {
    case 90:
        return {upright.y0(), width_ - upright.x1(), upright.y1(), width_ - upright.x0()};
    case 180:
        return {width_ - upright.x1(), height_ - upright.y1(), width_ - upright.x0(),
            height_ - upright.y0()};
    case 270:
        return {height_ - upright.y1(), upright.x0(), height_ - upright.y0(), upright.x1()};
    default:
        return upright;
    }
}

bool HasXFABox(const XFANodeImpl& formNode)
{
    switch (formNode.getTag()) {
    case XFATag::draw:
    case XFATag::field:
    case XFATag::subform:
    case XFATag::area:
    case XFATag::contentArea:
    case XFATag::pageArea:
    case XFATag::exclGroup:
        return true;
    default:
        return false;
    }
}

void XFABoxModelLayoutImpl::layout(XFANodeImpl& formNode)
{
    if (!HasXFABox(formNode))
        return;
    // The node is set first because `readSizeAttributes` takes it from here, not as an argument.
    formNode_ = &formNode;
    settings_ = ReadXFABoxSettings(formNode);
    readSizeAttributes();
    prepare();
    place();
}

void XFABoxModelLayoutImpl::relayout()
{
    const XFANode formNode = formNode_;
    resetLayout();
    // Before the first layout there is no node, and only the reset happens.
    if (formNode)
        layout(*formNode);
}

void XFABoxModelLayoutImpl::readSizeAttributes()
{
    auto* container = castObject<XFAContainerImpl>(formNode_.get());
    // A node that is no container can't grow. The test also guards the two calls below, which are
    // skipped when canGrow is false.
    const bool canGrow = readsGrowability() && container;
    widthRange_ = ReadXFASizeRange(*formNode_, true, canGrow && container->isWidthGrowable());
    heightRange_ = ReadXFASizeRange(*formNode_, false, canGrow && container->isHeightGrowable());
    // The size starts at the minimum, and `place` may then change it within the range.
    width_ = widthRange_.minimum;
    height_ = heightRange_.minimum;
}

void XFABoxModelLayoutImpl::resetLayout()
{
    // The node is kept, which lets `relayout` start again from it.
    settings_ = nullptr;
    width_ = height_ = {};
    widthRange_ = heightRange_ = {};
}

xqMeasureRect XFABoxModelLayoutImpl::getInflatedExtent() const
{
    const xqMeasurement& by = settings().edgeInflation;
    xqMeasureRect extent(-by, -by, getWidth() + by, getHeight() + by);
    // At an odd angle the text turns, and its box stays upright.
    if (getRotation() % 90 != 0)
        for (xqMeasureRect text : {getContentExtent(), getCaptionExtent()}) {
            // Each rectangle is turned about its own top left corner, and the extent grows to hold
            // what then sticks out of the box.
            text.rotate(text.getTopLeft(), xqAngle(getRotation()));
            extent.unionWith(text);
        }
    return extent;
}

xqMeasureRect XFABoxModelLayoutImpl::getMarginExtent() const
{
    return turn(settings().borderMargin.inset(getFrame()));
}

// From the corner that is at the top left now to the one that was, before the turn: text is drawn
// from there, in the direction of its turn.
xqMeasurePoint XFABoxModelLayoutImpl::originOf(const xqMeasureRect& upright) const
{
    // These are upright measures: at 90 and 270 degrees the turned rectangle has them swapped. A
    // content 20 wide and 10 high gives 0,-20 at 90 degrees and -10,0 at 270.
    const xqMeasurement width = upright.getWidth(), height = upright.getHeight();
    switch (getTurn()) {
    case 90:
        return {{}, -width};
    case 180:
        return {-width, -height};
    case 270:
        return {-height, {}};
    default:
        return {};
    }
}

xqMeasurePoint XFABoxModelLayoutImpl::getContentOrigin() const
{
    return originOf(getContentRect());
}

xqMeasurePoint XFABoxModelLayoutImpl::getCaptionOrigin() const
{
    return originOf(getCaptionRect());
}

void XFABoxModelLayoutImpl::clearMargins(bool atTop, bool atBottom)
{
    // Other boxes may hold the same settings, so the sides are cleared in a copy. The two border
    // margins keep theirs.
    auto own = makeRef<XFABoxSettings>(settings());
    for (XFAInsets* insets : {&own->margin, &own->widgetMargin, &own->captionMargin}) {
        if (atTop)
            insets->top = {};
        if (atBottom)
            insets->bottom = {};
    }
    settings_ = own;
}

// Scales the margins as they are now, so calls add up: twice by 0.5 leaves a quarter, unless
// `restoreSettings` comes between.
void XFABoxModelLayoutImpl::scaleWidgetMargin(double factor)
{
    auto own = makeRef<XFABoxSettings>(settings());
    // Kept for the caption's test below, which needs the values from before the scaling.
    const XFAInsets before = own->widgetMargin;
    own->widgetMargin.top = ScaleMeasurement(before.top, factor);
    own->widgetMargin.bottom = ScaleMeasurement(before.bottom, factor);
    // A caption beside the widget stays in line with its text.
    XFAInsets& caption = own->captionMargin;
    if (caption.top == before.top && caption.bottom == before.bottom) {
        caption.top = own->widgetMargin.top;
        caption.bottom = own->widgetMargin.bottom;
    }
    settings_ = ShareXFABoxSettings(own);
}

// Reads the node again, which undoes `clearMargins` and `scaleWidgetMargin`.
void XFABoxModelLayoutImpl::restoreSettings()
{
    if (formNode_)
        settings_ = ReadXFABoxSettings(*formNode_);
}

// Size and ranges are not taken over. The settings are shared with the upper piece until one of
// the two replaces its own.
void XFABoxModelLayoutImpl::adoptPiece(const XFABoxModelLayoutImpl& upper)
{
    formNode_ = upper.formNode_;
    settings_ = upper.settings_;
}

XFABoxModel XFABoxModelLayoutImpl::split(const xqMeasurement&, bool)
{
    return {};
}

xqMeasurement XFASizeRange::clamp(const xqMeasurement& length) const
{
    // A range from 10 to 30 turns 5 into 10 and 50 into 30; without a bound, 50 stays.
    const xqMeasurement least = std::max(length, minimum);
    return isUnbounded ? least : std::min(least, maximum);
}

XFASizeRange XFASizeRange::lessen(const xqMeasurement& by) const
{
    // The copy keeps both flags. A range from 20 to 50 lessened by 30 goes from 0 to 20, and an
    // unbounded one stays so whatever its maximum becomes.
    XFASizeRange rest = *this;
    rest.minimum = std::max(xqMeasurement(), minimum - by);
    rest.maximum = std::max(xqMeasurement(), maximum - by);
    return rest;
}

void XFASizeRange::set(const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    isUnbounded = maximum.getValue() < 0;
    // A maximum not above the minimum makes the side fixed at the minimum: 20 and 15 give 20 for
    // both.
    isGrowable = isUnbounded || minimum < maximum;
    this->minimum = minimum;
    this->maximum = isGrowable ? maximum : minimum;
}

void XFABoxModelLayoutImpl::setSize(const xqMeasurement& width, const xqMeasurement& height)
{
    // The caller gives the size as seen. For a box turned by 90, 40 by 100 becomes 100 by 40
    // upright.
    if (isQuarterTurned())
        resize(height, width);
    else
        resize(width, height);
}

void XFABoxModelLayoutImpl::setWidth(const xqMeasurement& width)
{
    if (isQuarterTurned())
        resizeHeight(width);
    else
        resizeWidth(width);
}

// Unlike `setSize`, this takes the upright size, leaves the ranges alone and does not place.
void XFABoxModelLayoutImpl::setContentSize(const xqMeasurement& width, const xqMeasurement& height)
{
    const XFABoxSettings& own = settings();
    width_ = width + own.margin.getWidth() + own.widgetMargin.getWidth();
    height_ = height + own.margin.getHeight() + own.widgetMargin.getHeight();
}

void XFABoxModelLayoutImpl::resize(const xqMeasurement& width, const xqMeasurement& height)
{
    width_ = width;
    height_ = height;
    // The ranges are fixed before placing, since `place` works within them. From then on neither
    // side is growable.
    widthRange_.fix(width);
    heightRange_.fix(height);
    place();
}

void XFABoxModelLayoutImpl::resizeWidth(const xqMeasurement& width)
{
    width_ = width;
    // Only this range is fixed, so a growable height may still follow from the new width.
    widthRange_.fix(width);
    place();
}

void XFABoxModelLayoutImpl::resizeHeight(const xqMeasurement& height)
{
    height_ = height;
    heightRange_.fix(height);
    place();
}

xqMeasureRect XFABoxModelLayoutImpl::getContentRect() const
{
    return settings().widgetMargin.inset(settings().margin.inset(getFrame()));
}
