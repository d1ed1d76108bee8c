#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace CAS {

// Owns a date and time of the host.
class Time {
public:
    Time(); // the host's zero date
    explicit Time(const HostTimeRec& source);
    Time(Time&& other) noexcept;
    Time& operator=(Time&& other) noexcept;
    ~Time();

    HostTime handle() const { return time_; }
    void setToNow();
    HostTimeRec getRecord() const;
    // Form 2 is a PDF date, which the forms code stores everywhere.
    void setFromString(const char* string, std::int16_t form = 2);
    std::string toString(std::int16_t form = 2) const;

private:
    HostTime time_;
};

// The time from b to a.
class TimeSpan {
public:
    static TimeSpan between(const Time& a, const Time& b);
    TimeSpan(TimeSpan&& other) noexcept;
    TimeSpan& operator=(TimeSpan&& other) noexcept;
    ~TimeSpan();

    std::int32_t getValue() const; // in seconds

private:
    TimeSpan();

    HostTimeSpan span_;
};

}
