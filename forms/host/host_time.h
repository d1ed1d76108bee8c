#pragma once

#include "pellumo/api/types.h"

#include <string>

struct HostTimeRec;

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
    void getRecord(HostTimeRec& out) const;
    // `form` is one of the host's text forms; records of distributed forms use 2.
    void setFromString(const char* string, std::int32_t form = 2);
    std::string toString(std::int32_t form = 2) const;

private:
    HostTime time_;
};

// The time between two dates.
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
