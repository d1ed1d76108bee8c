/*
 * Ties host times and time spans to C++ objects that destroy them. Each object holds one handle; a
 * move hands it on and leaves null behind, which the destructors skip. The other methods pass the
 * handle to the host unchecked, so a moved-from object should only be assigned to or destroyed.
 */
#include "forms/host/values/host_time.h"

#include "forms/host/values/host_memory.h"
#include "pellumo/api/as_extra.h"

#include <utility>

namespace CAS {

Time::Time()
    : time_(ASExtra.newTime())
{
}

Time::Time(const HostTimeRec& source)
    : Time()
{
    ASExtra.setTime(time_, &source);
}

Time::Time(Time&& other) noexcept
    : time_(std::exchange(other.time_, nullptr))
{
}

// The old handle goes to the other object, which destroys it at its own end.
Time& Time::operator=(Time&& other) noexcept
{
    std::swap(time_, other.time_);
    return *this;
}

Time::~Time()
{
    if (time_)
        ASExtra.destroyTime(time_);
}

void Time::setToNow()
{
    ASExtra.setTimeToNow(time_);
}

HostTimeRec Time::getRecord() const
{
    HostTimeRec record;
    ASExtra.getTimeRecord(time_, &record);
    return record;
}

void Time::setFromString(const char* string, std::int16_t form)
{
    ASExtra.setTimeFromString(time_, string, form);
}

std::string Time::toString(std::int16_t form) const
{
    // The host allocated this string for the caller, so it is freed here after the copy; null
    // becomes an empty string.
    const HostMemory<char> string{ASExtra.getTimeString(time_, form)};
    return string ? string.get() : "";
}

TimeSpan::TimeSpan()
    : span_(ASExtra.newTimeSpan())
{
}

TimeSpan TimeSpan::between(const Time& a, const Time& b)
{
    TimeSpan span;
    ASExtra.getTimeDifference(a.handle(), b.handle(), span.span_);
    return span;
}

TimeSpan::TimeSpan(TimeSpan&& other) noexcept
    : span_(std::exchange(other.span_, nullptr))
{
}

TimeSpan& TimeSpan::operator=(TimeSpan&& other) noexcept
{
    std::swap(span_, other.span_);
    return *this;
}

TimeSpan::~TimeSpan()
{
    if (span_)
        ASExtra.destroyTimeSpan(span_);
}

std::int32_t TimeSpan::getValue() const
{
    return ASExtra.getTimeSpanValue(span_, nullptr);
}

}
