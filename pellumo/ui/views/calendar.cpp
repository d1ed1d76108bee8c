/*
 * A calendar control that holds one chosen day and, beside it, the rest of the last date it was
 * shown. Changes of the day go through move, which mends days that do not exist and keeps to the
 * range from firstDay to lastDay. Moving tells nobody; the listener hears of a day when it is
 * picked, with a key or by setting a value. The table at the end gives plug-ins the same calendar
 * through view handles.
 */
#include "pellumo/ui/views/calendar.h"

#include "pellumo/api/keys.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <cstdio>

// The two macros are the arguments of the include below and have to be defined before it.
#define PELU_TABLE_TYPE DateTimeViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/DateTimeViewProcs.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

using std::chrono::days;
using std::chrono::months;
using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr year_month_day firstDay{
    std::chrono::year{1900}, std::chrono::January, std::chrono::day{1}};
constexpr year_month_day lastDay{
    std::chrono::year{9999}, std::chrono::December, std::chrono::day{31}};

// Checks nothing: 31 April comes out as a value whose ok() is false, and isShowable is there to
// find that out.
year_month_day dayOf(int year, int month, int day)
{
    return {std::chrono::year{year}, std::chrono::month{static_cast<unsigned>(month)},
        std::chrono::day{static_cast<unsigned>(day)}};
}

bool isShowable(const year_month_day& day)
{
    return day.ok() && day >= firstDay && day <= lastDay;
}

}

// Starts on the current day of the system clock, which counts in UTC.
Calendar::Calendar()
    : Control("calendar")
    , day_(std::chrono::floor<days>(std::chrono::system_clock::now()))
{
    label = u"Calendar";
}

void Calendar::show(const HostTimeRec& date)
{
    const year_month_day day = dayOf(date.year, date.month, date.day);
    // A date that does not exist or is out of range leaves the day and the kept time as they were.
    if (!isShowable(day))
        return;
    time_ = date;
    move(day);
}

HostTimeRec Calendar::date() const
{
    // Starts from the record that show was given, so the time of day comes back as it went in, and
    // then replaces what depends on the day.
    HostTimeRec date = time_;
    date.year = static_cast<std::int16_t>(static_cast<int>(day_.year()));
    date.month = static_cast<std::int16_t>(static_cast<unsigned>(day_.month()));
    date.day = static_cast<std::int16_t>(static_cast<unsigned>(day_.day()));
    // Counts from Sunday as 0 to Saturday as 6.
    date.dayOfWeek = static_cast<std::int16_t>(std::chrono::weekday{day_}.c_encoding());
    return date;
}

void Calendar::move(year_month_day day)
{
    // Steps by months keep the number of the day: one month on from 2031-01-31 is 2031-02-31,
    // which becomes 2031-02-28 here.
    if (!day.ok()) // of a month that has fewer days
        day = day.year() / day.month() / std::chrono::last;
    day_ = std::clamp(day, firstDay, lastDay);
    invalidate();
}

void Calendar::pick()
{
    // The listener may destroy the calendar; this keeps the object alive until the call is over.
    const auto held = shared_from_this();
    view::callOut([&] { listener(datePicked); });
}

std::string Calendar::value()
{
    char text[32];
    std::snprintf(text, sizeof text, "%04d-%02u-%02u", static_cast<int>(day_.year()),
        static_cast<unsigned>(day_.month()), static_cast<unsigned>(day_.day()));
    return text;
}

void Calendar::set(const std::string& value)
{
    int year = 0, month = 0, day = 0, end = 0;
    // The length and %n together allow nothing but the full form: "2031-1-05" is too short, and in
    // "2031-01-5x" reading ends before the last character. Month and day must be above 0 because
    // dayOf casts them to unsigned.
    const bool isRead = value.size() == std::string_view{"2031-01-05"}.size()
        && std::sscanf(value.c_str(), "%4d-%2d-%2d%n", &year, &month, &day, &end) == 3
        && static_cast<std::size_t>(end) == value.size() && month > 0 && day > 0;
    const year_month_day wanted = isRead ? dayOf(year, month, day) : year_month_day{};
    if (!isRead || !isShowable(wanted))
        refuse("has no day '" + escapeBreaks(value) + "', but those from 1900-01-01 on");
    move(wanted);
    pick();
}

bool Calendar::pressKey(char16_t key, std::int32_t)
{
    // Days are counted on sys_days, which runs on over the ends of months and years: a day after
    // 2031-01-31 is 2031-02-01. Months are added to day_ itself, and move mends the result.
    const sys_days day{day_};
    switch (key) {
    case leftKey:
        move(day - days{1});
        return true;
    case rightKey:
        move(day + days{1});
        return true;
    case upKey:
        move(day - days{7});
        return true;
    case downKey:
        move(day + days{7});
        return true;
    case pageUpKey:
        move(day_ - months{1});
        return true;
    case pageDownKey:
        move(day_ + months{1});
        return true;
    case spaceKey:
    case returnKey:
    case enterKey:
        pick();
        return true;
    default:
        // Tells the caller that the key was not for the calendar.
        return false;
    }
}

void installCalendarTable()
{
    TableBuilder<DateTimeViewProcsTable> table{1};
    const auto& procs = DateTimeViewProcs;
    table.set(procs.setDate, [](HostView view, const HostTimeRec& date) {
        with<Calendar>(view, [&](Calendar& calendar) { calendar.show(date); });
    });
    table.set(procs.getDate, [](HostView view, HostTimeRec* date) {
        *date = with<Calendar>(view, [](Calendar& calendar) { return calendar.date(); });
    });
    table.set(procs.create, [](HostView parent, std::int32_t, ItemId id) -> HostView {
        return createView<Calendar>(parent, id);
    });
    table.set(procs.setNotifyProc, [](HostView view, DateTimeNotifyProc proc, void* clientData) {
        with<Calendar>(view, [&](Calendar& calendar) { calendar.listener = {proc, clientData}; });
    });
    table.set(procs.keyDown, [](HostView view, std::int32_t key, std::int32_t modifiers) {
        with<Calendar>(view,
            [&](Calendar& calendar) { calendar.pressKey(static_cast<char16_t>(key), modifiers); });
    });
}

}
