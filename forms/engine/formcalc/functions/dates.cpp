#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/locale/clock_reads.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/engine/locale/plain_digits.h"

// Scripts calculate with days counted from 1 January 1900, which is 1, and with milliseconds since
// midnight GMT, which is 1 as well. 0 is what no date or time gives.
//
// The hours from one time to another are the difference of their numbers. So those of one day in
// the machine's zone run on over midnight GMT: five in the afternoon is past it in California, and
// has a number of more than a day.

namespace {

// One of a locale's pictures, by the style in the first argument.
CalcValue findPicture(ParserImpl& engine, CalcArguments arguments,
    xqString (xqLocaleFallbackList::*find)(std::int32_t) const)
{
    const std::int32_t style = integerArgument(engine, arguments, 0);
    return CalcValue::makeText((localeArgument(engine, arguments, 1).*find)(style));
}

CalcValue numberOf(LcTime time)
{
    constexpr std::int32_t hourLength = 3'600'000;
    constexpr std::int32_t dayLength = 24 * hourLength;
    constexpr std::int32_t workBegins = 6 * hourLength;
    if (!time.isValid())
        return CalcValue::makeNumber(0);
    const std::int32_t inGMT = time.getTimeValue();
    time.setLocalZone();
    const std::int32_t offset = time.getTimeValue() - inGMT;
    const std::int32_t number = inGMT - time.getDayShift() * dayLength;
    // Scripts take a number above 0 for a time that is there. Far in the east, where people are at
    // work before midnight GMT, the day before counts as well.
    return CalcValue::makeNumber(offset > workBegins ? number + dayLength : number);
}

// What is calculated becomes data, and other scripts count on with it: it has the digits 0 to 9,
// unless the script itself names a locale with others.
CalcValue makeWritten(ParserImpl& engine, CalcArguments arguments, const xqString& text)
{
    constexpr std::size_t withLocale = 3;
    return CalcValue::makeText(
        arguments.size() < withLocale ? ToPlainDigits(text, engine.locale()) : text);
}

CalcValue formatTime(ParserImpl& engine, CalcArguments arguments, bool isLocal)
{
    const std::int32_t number = integerArgument(engine, arguments, 0);
    const xqString picture = textArgument(engine, arguments, 1, GetDefaultTimePicture());
    LcTime time(number, localeArgument(engine, arguments, 2));
    if (isLocal)
        time.setLocalZone();
    return makeWritten(engine, arguments, time.format(picture));
}

}

namespace calc_functions {

CalcValue Date(ParserImpl&, CalcArguments)
{
    ++xfaClockReads;
    return CalcValue::makeNumber(LcDate::today().getDayNumber());
}

CalcValue Date2Num(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const xqString picture = textArgument(engine, arguments, 1, GetDefaultDatePicture());
    const auto date = LcDate::parse(text, picture, localeArgument(engine, arguments, 2));
    return CalcValue::makeNumber(date ? date->getDayNumber() : 0);
}

CalcValue DateFmt(ParserImpl& engine, CalcArguments arguments)
{
    return findPicture(engine, arguments, &xqLocaleFallbackList::getDatePattern);
}

CalcValue DateTimeFmt(ParserImpl& engine, CalcArguments arguments)
{
    const std::int32_t style = integerArgument(engine, arguments, 0);
    return CalcValue::makeText(
        localeArgument(engine, arguments, 1).getDateTimePattern(style, DateTimeForm::clauses));
}

CalcValue IsoDate2Num(ParserImpl& engine, CalcArguments arguments)
{
    const auto date = LcDate::parseISO(engine.toText(arguments[0]));
    return CalcValue::makeNumber(date ? date->getDayNumber() : 0);
}

CalcValue IsoTime2Num(ParserImpl& engine, CalcArguments arguments)
{
    return numberOf(LcTime::parseISO(engine.toText(arguments[0])).value_or(LcTime(0)));
}

CalcValue LocalDateFmt(ParserImpl& engine, CalcArguments arguments)
{
    return findPicture(engine, arguments, &xqLocaleFallbackList::getLocalDatePattern);
}

CalcValue LocalTimeFmt(ParserImpl& engine, CalcArguments arguments)
{
    return findPicture(engine, arguments, &xqLocaleFallbackList::getLocalTimePattern);
}

CalcValue Num2Date(ParserImpl& engine, CalcArguments arguments)
{
    const std::int32_t number = integerArgument(engine, arguments, 0);
    const xqString picture = textArgument(engine, arguments, 1, GetDefaultDatePicture());
    const LcDate date(number, localeArgument(engine, arguments, 2));
    return makeWritten(engine, arguments, date.format(picture));
}

CalcValue Num2GMTime(ParserImpl& engine, CalcArguments arguments)
{
    return formatTime(engine, arguments, false);
}

CalcValue Num2Time(ParserImpl& engine, CalcArguments arguments)
{
    return formatTime(engine, arguments, true);
}

CalcValue Time(ParserImpl&, CalcArguments)
{
    ++xfaClockReads;
    return numberOf(LcTime::now());
}

CalcValue Time2Num(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const xqString picture = textArgument(engine, arguments, 1, GetDefaultTimePicture());
    return numberOf(
        LcTime::parse(text, picture, localeArgument(engine, arguments, 2)).value_or(LcTime(0)));
}

CalcValue TimeFmt(ParserImpl& engine, CalcArguments arguments)
{
    return findPicture(engine, arguments, &xqLocaleFallbackList::getTimePattern);
}

}
