/*
 * Keeps two kinds of containers up to date while objects come and go: one strings them into lines,
 * the other leaves them where they are. Adding an object updates the content's size at once, and
 * the base class fits that size to the set range whenever it is asked for. The flow container
 * stores with each object the state it found, so the last one can be taken away without measuring
 * the rest. Its objects get their places only in layout, which sets each line at its beginning and
 * then lets align shift it. Items and placings share their indexes and have to grow and shrink
 * together.
 */
#include "forms/xfa/layout/flow/containers.h"

#include <algorithm>

void LayoutContainer::setWidthRange(const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    minWidth_ = minimum;
    maxWidth_ = maximum;
}

void LayoutContainer::setHeightRange(const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    minHeight_ = minimum;
    maxHeight_ = maximum;
}

bool LayoutContainer::isWidthFlexible() const
{
    // With a minimum of 3 and a maximum of 5 the width can vary; with 5 and 5, or 6 and 5, it
    // can't.
    return maxWidth_.getValue() < 0 || minWidth_ < maxWidth_;
}

bool LayoutContainer::isHeightFlexible() const
{
    return maxHeight_.getValue() < 0 || minHeight_ < maxHeight_;
}

static xqMeasurement within(const xqMeasurement& length, bool isFlexible,
    const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    // A range that isn't flexible has a maximum of at least 0, so the value for "none" is never
    // returned. For a range from 2 to 5, a length of 7 gives 5, 4 stays 4, and 1 gives 2.
    if (!isFlexible || (maximum.getValue() >= 0 && length > maximum))
        return maximum;
    return std::max(length, minimum);
}

xqMeasurement LayoutContainer::getWidth() const
{
    return within(getExtent().x1(), isWidthFlexible(), minWidth_, maxWidth_);
}

xqMeasurement LayoutContainer::getHeight() const
{
    return within(getExtent().y1(), isHeightFlexible(), minHeight_, maxHeight_);
}

namespace {

using enum XFAHAlign;

bool isJustified(XFAHAlign align)
{
    return align == justify || align == justifyAll;
}

// Whether an object can't stand behind the one before in a line from left to right: there, what is
// at the left comes first, then the centre, then what is at the right.
bool breaksBetween(XFAHAlign before, XFAHAlign next, FlowContainer::Mode mode)
{
    // The two justified kinds don't mix with each other either, as align treats a line as
    // justified by its first object alone.
    if (isJustified(before) || isJustified(next))
        return before != next;
    // Right to left the order is mirrored: right has rank 0 and left has 2, so left may follow
    // right there but not in the other direction.
    const auto rank = [&](XFAHAlign align) {
        const int place = align == left ? 0 : align == center ? 1 : 2;
        return mode == FlowContainer::Mode::rightToLeft ? 2 - place : place;
    };
    return rank(next) < rank(before);
}

void moveAcross(LayoutObj& object, const xqMeasurement& x)
{
    object.setPosition(object.getPosition() + xqMeasurePoint{x, {}});
}

}

xqMeasureRect FlowContainer::getExtent() const
{
    return {{}, {}, width_, height_};
}

void FlowContainer::addAligned(
    std::unique_ptr<LayoutObj> object, std::optional<XFAHAlign> alignment)
{
    // Null adds nothing, so a removeLast after it would take the object before.
    if (!object)
        return;
    if (alignment == radix)
        alignment.reset();
    const xqMeasurement width = object->getWidth(), height = object->getHeight();
    bool hasNewLine = lines_.empty() || mode == Mode::topToBottom;
    if (!hasNewLine && wraps) {
        const Line& line = lines_.back();
        // A width that reaches the maximum exactly still fits: at 10, a line of 6 takes 4 more,
        // but not 5. Comparing with the last object is enough, since ranks never fall within such
        // a line.
        hasNewLine = line.count != 0
            && ((maxWidth_.getValue() >= 0 && line.width + width > maxWidth_)
                || (alignsRuns
                    && breaksBetween(placings_.back().alignment.value_or(defaultHAlign),
                        alignment.value_or(defaultHAlign), mode)));
    }
    // Must come before lines_ and the sizes change, as removeLast restores exactly these values.
    placings_.push_back(
        {alignment, hasNewLine ? Line{} : lines_.back(), width_, height_, hasNewLine});
    if (hasNewLine)
        lines_.push_back({.first = items_.size()});
    Line& line = lines_.back();
    // The line may become higher, so its old height comes off the total first: 10 in all with a
    // line of 3 becomes 7, and 12 once an object of height 5 has joined.
    if (!hasNewLine)
        height_ -= line.height;
    ++line.count;
    line.width += width;
    line.height = std::max(line.height, height);
    width_ = std::max(width_, line.width);
    height_ += line.height;
    items_.push_back(std::move(object));
}

std::unique_ptr<LayoutObj> FlowContainer::removeLast()
{
    // This refers into placings_, so it is used up before the entry is popped.
    const Placing& placing = placings_.back();
    if (placing.hasNewLine)
        lines_.pop_back();
    else
        lines_.back() = placing.lineBefore;
    width_ = placing.widthBefore;
    height_ = placing.heightBefore;
    placings_.pop_back();
    std::unique_ptr<LayoutObj> object = std::move(items_.back());
    items_.pop_back();
    return object;
}

void FlowContainer::clear()
{
    items_.clear();
    lines_.clear();
    placings_.clear();
    width_ = height_ = {};
}

void FlowContainer::layout()
{
    const xqMeasurement width = getWidth();
    const xqMeasurement spare = getHeight() - height_;
    xqMeasurement y = vAlign == XFAVAlign::bottom ? spare
        : vAlign == XFAVAlign::middle             ? spare / 2
                                                  : xqMeasurement();
    for (std::size_t index = 0; index < lines_.size(); ++index) {
        const Line& line = lines_[index];
        // From the side on which the line begins.
        xqMeasurement x = mode == Mode::rightToLeft ? line.width : xqMeasurement();
        // Positions are left edges, so right to left the width comes off first: widths 2 and 3 in
        // a line of 5 stand at 3 and 0.
        for (std::size_t i = line.first; i < line.first + line.count; ++i) {
            const xqMeasurement own = items_[i]->getWidth();
            if (mode == Mode::rightToLeft)
                x -= own;
            items_[i]->setPosition({x, y});
            if (mode != Mode::rightToLeft)
                x += own;
        }
        align(index, width);
        y += line.height;
    }
}

void FlowContainer::align(std::size_t index, const xqMeasurement& width)
{
    const Line& line = lines_[index];
    const xqMeasurement spare = width - line.width;
    if (spare.getValue() == 0)
        return;
    const auto alignmentOf
        = [&](std::size_t i) { return placings_[i].alignment.value_or(defaultHAlign); };
    const XFAHAlign ofLine = alignmentOf(line.first);
    if (mode != Mode::topToBottom && isJustified(ofLine)) {
        // Such a line stays as layout put it: it is too wide, has no gap, or is the last one,
        // which only justifyAll stretches.
        if (spare.getValue() < 0 || line.count < 2
            || (ofLine == justify && index + 1 == lines_.size()))
            return;
        const xqMeasurement gap = spare / static_cast<std::int64_t>(line.count - 1);
        for (std::size_t i = 0; i < line.count; ++i) {
            // Right to left the first object stands rightmost and moves by all gaps: three objects
            // move by 2, 1 and 0 gaps.
            const std::size_t gaps = mode == Mode::rightToLeft ? line.count - 1 - i : i;
            moveAcross(*items_[line.first + i], gap * static_cast<std::int64_t>(gaps));
        }
        return;
    }
    for (std::size_t i = line.first; i < line.first + line.count; ++i) {
        const XFAHAlign own = alignsRuns ? alignmentOf(i) : ofLine;
        if (own == center)
            moveAcross(*items_[i], spare / 2);
        else if (own == right)
            moveAcross(*items_[i], spare);
    }
}

void PositionContainer::add(std::unique_ptr<LayoutObj> object)
{
    if (!object)
        return;
    const xqMeasurePoint at = object->getPosition();
    const xqMeasureRect place(at, {at.x + object->getWidth(), at.y + object->getHeight()});
    // The first object replaces the extent, since a union with the empty one could draw in the
    // origin.
    if (items_.empty())
        extent_ = place;
    else
        extent_.unionWith(place);
    items_.push_back(std::move(object));
}

std::unique_ptr<LayoutObj> PositionContainer::removeLast()
{
    // Another object may reach the same edge, so the extent can't be reduced by subtraction and is
    // measured anew.
    std::unique_ptr<LayoutObj> object = std::move(items_.back());
    items_.pop_back();
    layout();
    return object;
}

void PositionContainer::clear()
{
    items_.clear();
    extent_ = {};
}

void PositionContainer::layout()
{
    extent_ = {};
    // The exchange empties items_ first, so that add starts a new extent; order and positions
    // stay.
    for (auto& object : std::exchange(items_, {}))
        add(std::move(object));
}
