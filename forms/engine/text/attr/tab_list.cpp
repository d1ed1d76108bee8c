/*
 * Puts tab stops in order, finds the one that text goes to next and lets copies of a stop share a
 * leader. A list holds its stops by ascending position, no two at the same one; addStop keeps it
 * so, and the binary searches there and in nextStop depend on it. Beyond the last stop, positions
 * are worked out from the interval, and an interval at position 0 means that nothing follows.
 */
#include "forms/engine/text/attr/tab_list.h"

#include <algorithm>
#include <limits>

namespace {

const xqTextTab& builtInInterval()
{
    static const xqTextTab stop({MeasureUnit::inch, 36000}, TabAlignment::after);
    return stop;
}

}

TabAlignment ConvertTabAlignment(TabAlignment alignment, bool rightToLeft, bool toLogical)
{
    using enum TabAlignment;
    // In left-to-right text left becomes after and right becomes before; from right to left it is
    // the other way round. The next branch undoes this for the same direction, and center and
    // decimal pass through unchanged.
    if (toLogical && (alignment == left || alignment == right))
        return (alignment == left) != rightToLeft ? after : before;
    if (!toLogical && (alignment == after || alignment == before))
        return (alignment == after) != rightToLeft ? left : right;
    return alignment;
}

bool xqTextTab::Leader::isVisible() const
{
    return kind == Kind::dots || (kind == Kind::content && !content.isEmpty())
        || (kind == Kind::rule && ruleStyle != RuleStyle::none);
}

bool xqTextTab::Leader::equals(const Leader& other) const
{
    if (kind != other.kind || patternWidth != other.patternWidth || alignment != other.alignment)
        return false;
    if (kind == Kind::rule)
        return ruleStyle == other.ruleStyle && ruleThickness == other.ruleThickness;
    return kind != Kind::content || content.compareNoCase(other.content) == 0;
}

const xqTextTab::Leader& xqTextTab::leaderOrDefault() const
{
    static const Leader none;
    return leader_ ? *leader_ : none;
}

template <class Value> void xqTextTab::setLeaderValue(Value Leader::*member, const Value& value)
{
    if (leaderOrDefault().*member == value)
        return;
    // The old leader may belong to copies of this tab as well, so the change goes into a new one
    // that takes its place when it's ready.
    const auto changed = makeRef<Leader>(leaderOrDefault());
    (*changed).*member = value;
    leader_ = changed;
}

void xqTextTab::setLeaderKind(Leader::Kind kind)
{
    setLeaderValue(&Leader::kind, kind);
}

void xqTextTab::setLeaderAlignment(Leader::Alignment alignment)
{
    setLeaderValue(&Leader::alignment, alignment);
}

void xqTextTab::setLeaderRuleStyle(Leader::RuleStyle style)
{
    setLeaderValue(&Leader::ruleStyle, style);
}

void xqTextTab::setLeaderPatternWidth(const xqTextMeasure& width)
{
    setLeaderValue(&Leader::patternWidth, width);
}

void xqTextTab::setLeaderRuleThickness(const xqTextMeasure& thickness)
{
    setLeaderValue(&Leader::ruleThickness, thickness);
}

void xqTextTab::setLeaderContent(const xqString& content)
{
    if (getLeaderContent().compareNoCase(content) != 0)
        setLeaderValue(&Leader::content, content);
}

bool xqTextTab::equals(const xqTextTab& other) const
{
    // A tab without a leader differs from one that has a leader with default values.
    return alignment_ == other.alignment_ && position_ == other.position_
        && (leader_ == other.leader_
            || (leader_ && other.leader_ && leader_->equals(*other.leader_)));
}

xqTextTabList::xqTextTabList()
    : interval_(builtInInterval())
{
}

void xqTextTabList::addStop(const xqTextTab& stop)
{
    const auto place = std::partition_point(stops_.begin(), stops_.end(),
        [&](const xqTextTab& other) { return other.getPosition() < stop.getPosition(); });
    if (place != stops_.end() && place->getPosition() == stop.getPosition())
        *place = stop;
    else
        stops_.insert(place, stop);
}

void xqTextTabList::clear()
{
    *this = {};
}

const xqTextTab& xqTextTabList::getDefaultStop() const
{
    return hasDefaultStops() ? interval_ : builtInInterval();
}

void xqTextTabList::setDefaultStop(const xqTextTab& stop)
{
    if (stop.getPosition().getValue() > 0)
        interval_ = stop;
}

void xqTextTabList::clearDefaultStop(bool noInterval)
{
    // Position 0 is what hasDefaultStops takes for no interval. Otherwise a set interval stays and
    // a missing one becomes half an inch again.
    if (noInterval)
        interval_.setPosition({});
    else
        interval_ = getDefaultStop();
}

xqTextTab xqTextTabList::nextStop(const xqMeasurement& position) const
{
    const auto stop = std::partition_point(stops_.begin(), stops_.end(),
        [&](const xqTextTab& other) { return other.getPosition() <= position; });
    if (stop != stops_.end())
        return *stop;
    if (!hasDefaultStops())
        return {};

    const xqMeasurement& interval = interval_.getPosition();
    xqMeasurement next = position;
    next.convertTo(interval.getUnit());
    // From 1.2in with an interval of 0.5in this gives 1.0in, then 1.5in; from 1.5in itself, 2.0in.
    // The multiples count from 0, not from the last stop, and are taken in the interval's unit.
    next.floorToMultiple(interval);
    next += interval;
    next.convertTo(position.getUnit());
    return xqTextTab(next, interval_.getAlignment());
}

xqTextTab xqTextTabList::stopAt(std::uint64_t n) const
{
    if (n == 0)
        return {};
    if (n <= stops_.size())
        return stops_[n - 1];
    const xqMeasurement last = stops_.empty() ? xqMeasurement() : stops_.back().getPosition();
    // With one stop at 1.2in and an interval of 0.5in, n = 2 gives further = 0 and so 1.5in, n = 3
    // gives 1 and 2.0in. The limit keeps a huge n from turning negative in the cast.
    const auto further = static_cast<std::int64_t>(
        std::min<std::uint64_t>(n - 1 - stops_.size(), std::numeric_limits<std::int64_t>::max()));
    return xqTextTab(
        nextStop(last).getPosition() + interval_.getPosition() * further, interval_.getAlignment());
}

bool xqTextTabList::hasLeaders(bool includeDefault) const
{
    const auto hasLeader = [](const xqTextTab& stop) {
        return stop.getLeaderKind() != xqTextTab::Leader::Kind::space;
    };
    return std::any_of(stops_.begin(), stops_.end(), hasLeader)
        || (includeDefault && hasDefaultStops() && hasLeader(interval_));
}

const xqTextTabList& GetEmptyTabList()
{
    static const xqTextTabList list;
    return list;
}
