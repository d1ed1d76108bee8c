/*
 * Reads, writes and compares the dates of XMP. parse() moves a Reader over the text from left to
 * right and fills only the fields that are given, format() writes these back, and compare() turns
 * both sides into instants first. Malformed text ends in an XMP_Error.
 */
#include "forms/xfa/xmp/toolkit/date_time.h"

#include "forms/engine/base/dates.h"
#include "forms/xfa/xmp/toolkit/error.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

// Holds what is left of the text; whatever is read is cut off at the front.
class Reader {
public:
    explicit Reader(std::string_view text)
        : text_{text}
    {
    }

    [[noreturn]] static void fail() { throw XMP_Error{XMP_Error::badValue, "Invalid date"}; }
    bool isAtEnd() const { return text_.empty(); }
    bool isAtDigit() const { return !isAtEnd() && isASCIIDigit(text_[0]); }
    bool take(char c)
    {
        const bool isThere = text_.starts_with(c);
        // The bool serves as the length: 1 when the character is there, 0 otherwise.
        text_.remove_prefix(isThere);
        return isThere;
    }
    // A digit without a separator also starts a field, which admits the short form "20240229".
    // Once a separator is taken, number() insists on digits, so "2024-" fails.
    bool hasField(char separator) { return take(separator) || isAtDigit(); }
    std::int32_t number(int digits, std::int32_t low, std::int32_t high)
    {
        std::int32_t value = 0;
        for (; digits > 0 && isAtDigit(); --digits, text_.remove_prefix(1))
            value = value * 10 + (text_[0] - '0');
        // Digits left over mean that the field was too short.
        if (digits > 0 || value < low || value > high)
            fail();
        return value;
    }

private:
    std::string_view text_;
};

void readTime(Reader& reader, XMPDateTime& time)
{
    time.hasTime = true;
    time.hour = reader.number(2, 0, 23);
    if (reader.hasField(':'))
        time.minute = reader.number(2, 0, 59);
    // 60 allows for a leap second.
    if (reader.hasField(':'))
        time.second = reader.number(2, 0, 60);
    if (reader.take('.')) {
        // ".25" adds 200,000,000 and 50,000,000 nanoseconds. After the ninth digit the unit is 0,
        // so further digits are read but add nothing.
        for (std::int32_t unit = 100'000'000; reader.isAtDigit(); unit /= 10)
            time.nanosecond += unit * reader.number(1, 0, 9);
    }
    if (reader.take('Z')) {
        time.zone = 0;
    } else if (const int sign = reader.take('+') ? 1 : reader.take('-') ? -1 : 0) {
        const std::int32_t hours = reader.number(2, 0, 23);
        // The sign covers hours and minutes: "-05:30" gives -(300 + 30) = -330.
        time.zone = sign * (60 * hours + (reader.hasField(':') ? reader.number(2, 0, 59) : 0));
    }
}

std::pair<std::int64_t, std::int32_t> instantOf(const XMPDateTime& time)
{
    using namespace std::chrono;
    // An absent month or day is 0 and counts as 1, as the calendar has no 0 there.
    const sys_days day = year{time.year} / std::max(time.month, 1) / std::max(time.day, 1);
    // Minutes may go below zero: 00:59:59 at +01:00 has 59 - 60 = -1 and ends up at 23:59:59 on
    // the day before.
    const seconds instant = day.time_since_epoch() + hours{time.hour}
        + minutes{time.minute - time.zone.value_or(0)} + seconds{time.second};
    return {instant.count(), time.nanosecond};
}

}

XMPDateTime XMPDateTime::parse(std::string_view text)
{
    Reader reader{text};
    XMPDateTime result;
    if (!text.starts_with('T')) {
        result.hasDate = true;
        result.year = reader.number(4, 0, 9999);
        if (reader.hasField('-'))
            result.month = reader.number(2, 1, 12);
        if (reader.hasField('-'))
            result.day = reader.number(2, 1, GetMonthLength(result.year, result.month));
    }
    // A time needs a full date or none at all. In "2024-05T10" the "T" stays unread, and the check
    // for leftovers fails.
    if ((!result.hasDate || result.day) && reader.take('T'))
        readTime(reader, result);
    if (!reader.isAtEnd())
        Reader::fail();
    return result;
}

XMPDateTime XMPDateTime::nowInUTC()
{
    const std::time_t now = std::time(nullptr);
    std::tm fields{};
    gmtime_r(&now, &fields);
    // tm_year counts from 1900 and tm_mon from 0. The values must stand in the order of the
    // struct's fields.
    return {fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday, true, true, fields.tm_hour,
        fields.tm_min, fields.tm_sec, 0, 0};
}

std::string XMPDateTime::format() const
{
    std::string text;
    const auto add = [&](const char* before, int width, std::int32_t value) {
        char digits[16];
        std::snprintf(digits, sizeof digits, "%0*d", width, value);
        text.append(before).append(digits);
    };
    if (hasDate || !hasTime)
        add("", 4, year);
    if (month)
        add("-", 2, month);
    if (day)
        add("-", 2, day);
    if (!hasTime)
        return text;
    // Minutes and seconds are written even if they weren't given: "T10:20" becomes "T10:20:00".
    add("T", 2, hour);
    add(":", 2, minute);
    add(":", 2, second);
    if (nanosecond) {
        add(".", 9, nanosecond);
        // 250,000,000 is first ".250000000" and then ".25". As the number isn't 0, a digit remains
        // after the point.
        text.erase(text.find_last_not_of('0') + 1);
    }
    // Not true for an absent zone, so such a time gets no suffix.
    if (zone == 0) {
        text += 'Z';
    } else if (zone) {
        // -330 gives "-05:30"; the sign is written apart, so both parts use the absolute value.
        add(*zone < 0 ? "-" : "+", 2, std::abs(*zone) / 60);
        add(":", 2, std::abs(*zone) % 60);
    }
    return text;
}

int XMPDateTime::compare(const XMPDateTime& other) const
{
    const auto own = instantOf(*this), others = instantOf(other);
    return own < others ? -1 : own > others;
}
