/*
 * Holds a time as milliseconds from midnight GMT and writes it by a picture. The zone offset is
 * added when a field is asked for, so the stored time stays the same when setLocalZone changes the
 * zone; call that before format to get local fields. format splits the picture into runs and hands
 * them to formatRun, which takes clock fields from getClockField and leaves zones to formatZone. A
 * run that can't be written comes back as nullopt.
 */
#include "forms/engine/locale/lc_time.h"

#include "forms/engine/locale/picture_runs.h"
#include "forms/engine/locale/time_names.h"
#include "system/clock.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr std::int32_t secondLength = 1000;
constexpr std::int32_t minuteLength = 60 * secondLength;
constexpr std::int32_t hourLength = 60 * minuteLength;
constexpr std::int32_t dayLength = 24 * hourLength;

}

LcTime::LcTime(std::int64_t timeNumber, const xqLocaleFallbackList& locale)
    : locale_(locale.forValues())
{
    // Number 1 is midnight, and a remainder of 0 means no time. The remainder keeps its sign: -5
    // is stored as -6, which getClockField shows as 23:59:59.994.
    if (const auto number = static_cast<std::int32_t>(timeNumber % dayLength))
        elapsed_ = number - 1;
}

LcTime LcTime::now(const xqLocaleFallbackList& locale)
{
    constexpr std::int64_t secondsPerDay = dayLength / secondLength;
    return LcTime(os::now() % secondsPerDay * secondLength + 1, locale);
}

void LcTime::setLocalZone()
{
    const os::ZoneOffset zone = os::localZone();
    // Odd seconds are dropped, since zones are written in hours and minutes.
    zoneOffset_ = zone.seconds / 60 * minuteLength;
    isDaylight_ = zone.isDaylight;
}

LcTime LcTime::withLocale(const xqLocaleFallbackList& locale) const
{
    LcTime time = *this;
    time.locale_ = locale.forValues();
    return time;
}

std::int32_t LcTime::getTimeValue() const
{
    return isValid() ? getShown() + 1 : 0;
}

std::int32_t LcTime::getDayShift() const
{
    // Division rounds towards zero, so a negative remainder takes off one more day: 00:30 GMT
    // shown five hours west is -4.5 hours, and 0 - 1 = -1.
    return isValid() ? getShown() / dayLength - (getShown() % dayLength < 0) : 0;
}

std::int32_t LcTime::getClockField(std::int32_t unit, std::int32_t count) const
{
    // The extra day lifts a negative remainder above zero and falls out again with the last %:
    // -4.5 hours become 19.5, hour 19, while 10 hours become 34, again hour 10.
    return isValid() ? (getShown() % dayLength + dayLength) / unit % count : -1;
}

std::int32_t LcTime::getHour() const
{
    return getClockField(hourLength, 24);
}
std::int32_t LcTime::getMinute() const
{
    return getClockField(minuteLength, 60);
}
std::int32_t LcTime::getSecond() const
{
    return getClockField(secondLength, 60);
}
std::int32_t LcTime::getMillisecond() const
{
    return getClockField(1, secondLength);
}

xqString LcTime::format(const xqString& picture) const
{
    const auto items = ReadPictureItems(picture, GetTimeSymbols());
    if (!isValid() || !items)
        return xqString::getEmpty();
    return WritePicture(*items, [this](const PictureItem& run) { return formatRun(run); });
}

std::optional<xqString> LcTime::formatRun(const PictureItem& run) const
{
    const RunSymbol symbol(run);
    const auto writeNumber
        = [&](std::int32_t value) { return WriteShortNumber(value, run, locale_); };
    const std::int32_t hour = getHour();
    switch (symbol.letter) {
    case 'h':
        // h runs from 1 to 12, k from 0 to 11, H from 0 to 23 and K from 1 to 24.
        return writeNumber(hour % 12 == 0 ? 12 : hour % 12);
    case 'k':
        return writeNumber(hour % 12);
    case 'H':
        return writeNumber(hour);
    case 'K':
        return writeNumber(hour == 0 ? 24 : hour);
    case 'M':
        return writeNumber(getMinute());
    case 'S':
        return writeNumber(getSecond());
    case 'F':
        // Any other count than three refuses the picture, and format gives an empty text.
        if (run.count != 3)
            return std::nullopt;
        return FormatDigitsPadded(
            getMillisecond(), 3, {locale_.getZeroDigit(), symbol.isFullWidth});
    case 'z':
        return formatZone(run);
    }
    switch (run.character) {
    case 'A': {
        const auto names = GetMeridiemNames(locale_, run.count);
        return names ? WrittenRun((*names)[hour < 12 ? 0 : 1]) : std::nullopt;
    }
    case 'Z':
        return formatZone(run);
    case 't':
        return xqString().fill(run.count, '\t');
    }
    // A letter without a meaning here is written once, however long its run: "xx" gives "x".
    return xqString().appendCodePoint(run.character);
}

std::optional<xqString> LcTime::formatZone(const PictureItem& run) const
{
    const RunSymbol symbol(run);
    const bool isNamed = symbol.letter == 'Z' && run.count == 1; // else it is a mere offset
    const bool isPDFZone = symbol.letter == 'Z' && !isNamed; // +05'30'
    if (run.count > (symbol.letter == 'Z' ? 3 : 2))
        return std::nullopt;
    if (zoneOffset_ == 0) {
        // Without an offset, Z gives "GMT", ZZ nothing, and z, zz and ZZZ give "Z".
        const xqString text = isNamed ? "GMT"_xq : isPDFZone && run.count == 2 ? ""_xq : "Z"_xq;
        return ToFullWidthText(text, symbol.isFullWidth);
    }
    // Without a name for the zone the offset follows "GMT", as in GMT+05:30.
    if (isNamed)
        if (xqString name = getZoneName(); !name.isEmpty())
            return name;

    const DigitSet digits{locale_.getZeroDigit(), symbol.isFullWidth};
    const std::int32_t minutes = std::abs(zoneOffset_) / minuteLength;
    // For an offset of 5:30, z gives +0530, zz +05:30, and ZZ and ZZZ +05'30'.
    const bool hasColon = isNamed || (!isPDFZone && run.count == 2);
    xqString text = isNamed ? "GMT"_xq : xqString::getEmpty();
    text.append(zoneOffset_ < 0 ? "-" : "+").append(FormatDigitsPadded(minutes / 60, 2, digits));
    text.append(hasColon ? ":" : isPDFZone ? "'" : "");
    text.append(FormatDigitsPadded(minutes % 60, 2, digits)).append(isPDFZone ? "'" : "");
    return ToFullWidthText(text, symbol.isFullWidth);
}

xqString LcTime::getZoneName() const
{
    // Names are looked up by standard offset, so the daylight hour comes off first: -240 in a New
    // York summer becomes -300.
    const std::int32_t standardOffset = zoneOffset_ / minuteLength - (isDaylight_ ? 60 : 0);
    const auto zones = GetZoneNames(locale_.getName());
    const auto zone = std::ranges::find_if(zones, [&](const ZoneNames& names) {
        return names.offset == standardOffset && names.isDaylight == isDaylight_;
    });
    if (zone == zones.end() || zone->standard.empty())
        return xqString::getEmpty();
    return xqString::borrow(zone->daylight.empty() ? zone->standard : zone->daylight);
}

const xqString& GetTimeSymbols()
{
    static const xqString symbols = "hkHKMSFAZzt"_xq;
    return symbols;
}

const xqString& GetDefaultTimePicture()
{
    static const xqString picture = "h:MM:SS A"_xq;
    return picture;
}

const xqString& GetISOTimePicture()
{
    static const xqString picture = "HH:MM:SS.FFFzz"_xq;
    return picture;
}
