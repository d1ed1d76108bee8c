#pragma once

#include <compare>
#include <cstdint>
#include <ctime>

// A duration in clock fields, none of them bounded.
struct ClockFields {
    std::int64_t hours = 0;
    std::int64_t minutes = 0;
    std::int64_t seconds = 0;
    std::int64_t milliseconds = 0;

    friend bool operator==(const ClockFields&, const ClockFields&) = default;
};

// A time within one day, to the millisecond.
class xqTimeOfDay {
public:
    constexpr xqTimeOfDay() = default;
    // Fields out of range raise EngineError::invalidHour (hours) to invalidMillisecond
    // (milliseconds).
    explicit xqTimeOfDay(const ClockFields& fields);
    static xqTimeOfDay now(bool isLocal = true); // in whole seconds
    static xqTimeOfDay fromTime(std::time_t time, bool isLocal);

    ClockFields getFields() const;
    // HHMMSSmmm, the digits of the clock.
    std::int64_t getValue() const { return value_; }
    friend auto operator<=>(xqTimeOfDay, xqTimeOfDay) = default;

    // Back by a duration; returns how many days that went back.
    std::int64_t subtract(const ClockFields& duration);
    // The time between both, whichever is later: compare them to know.
    ClockFields difference(xqTimeOfDay other) const;

private:
    std::int64_t value_ = 0;
};
