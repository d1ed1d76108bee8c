/*
 * Reads a time of day, either along a picture or in ISO form, into milliseconds from midnight GMT.
 * TimeReader gathers each part in an optional field, so that a part given twice is refused and a
 * missing one differs from zero. Pictures and readISO both go through readRun, the latter with
 * runs it makes itself. The fields are combined last, in getElapsed, which may be called only
 * after a successful read. A reader serves one text, as its fields are not reset.
 */
#include "forms/engine/locale/lc_time.h"
#include "forms/engine/locale/picture_runs.h"
#include "forms/engine/locale/plain_digits.h"
#include "forms/engine/locale/time_names.h"
#include "system/clock.h"

#include <array>
#include <vector>

namespace {

constexpr std::int32_t minuteLength = 60 * 1000;

class TimeReader : public PictureReader {
public:
    TimeReader(const xqString& text, const xqLocaleFallbackList& locale)
        : PictureReader(text, locale, "hkHKMSF"_xq)
    {
    }

    bool read(const xqString& picture)
    {
        // The mark for the half of the day may stand before or after the hour, so the two are
        // joined only when the whole picture has been read.
        return readPicture(picture, GetTimeSymbols(), false) && takeHourOfHalf();
    }
    bool readISO(bool hasColons);
    // Milliseconds since midnight GMT.
    std::int32_t getElapsed() const
    {
        // A time without a zone is taken as local. 14:30 at +05:30 gives 870 - 330 = 540 minutes,
        // which is 09:00 GMT. The hour is used unchecked, since a successful read has set it.
        const std::int32_t minutes
            = *hour_ * 60 + minute_.value_or(0) - offset_.value_or(os::localZone().seconds / 60);
        return minutes * minuteLength + second_.value_or(0) * 1000 + millisecond_.value_or(0);
    }

private:
    using Field = std::optional<std::int32_t>;

    bool readRun(const PictureItem& run) override;
    bool readNumber(Field& field, const PictureItem& run, std::int32_t first, std::int32_t last);
    bool readZone(const PictureItem& run);
    Field readNamedZone();
    Field readOffset(const xqString& separator, bool isFullWidth, Field withoutSign);
    bool takeHourOfHalf();

    Field hour_;
    Field hourOfHalf_; // of the half of the day; noon and midnight are 0
    Field half_; // 1 is the second one
    Field minute_;
    Field second_;
    Field millisecond_;
    Field offset_; // minutes east of GMT
};

bool TimeReader::readRun(const PictureItem& run)
{
    const RunSymbol symbol(run);
    switch (symbol.letter) {
    case 'h':
    case 'k':
    case 'H':
    case 'K': {
        // One hour of either kind is the limit; a second could contradict the first.
        if (hour_ || hourOfHalf_)
            return false;
        const bool isOfHalf = symbol.letter == 'h' || symbol.letter == 'k';
        // The ranges are 1 to 12 for h, 0 to 11 for k, 0 to 23 for H and 1 to 24 for K. The
        // remainder below turns the top value of those that start from one, 12 or 24, into 0.
        const bool isFromOne = symbol.letter == 'h' || symbol.letter == 'K';
        const std::int32_t count = isOfHalf ? 12 : 24;
        Field& hour = isOfHalf ? hourOfHalf_ : hour_;
        if (!readNumber(hour, run, isFromOne, isFromOne ? count : count - 1))
            return false;
        hour = *hour % count;
        return true;
    }
    case 'M':
        return readNumber(minute_, run, 0, 59);
    case 'S':
        return readNumber(second_, run, 0, 59);
    case 'F':
        // Exactly three digits, so the value is in milliseconds without scaling: "050" is 50.
        if (const auto number = readDigits(3, 3, symbol.isFullWidth);
            number && run.count == 3 && !millisecond_) {
            millisecond_ = number->value;
            return true;
        }
        return false;
    case 'z':
        return readZone(run);
    }
    switch (run.character) {
    case 'A': {
        const auto names = GetMeridiemNames(getLocale(), run.count);
        const auto half = names && !half_ ? readName(*names, true) : std::nullopt;
        // The place in the pair is the half itself: 0 before noon, 1 after it.
        if (half)
            half_ = static_cast<std::int32_t>(*half);
        return half.has_value();
    }
    case 'Z':
        return readZone(run);
    case 't':
        return readCharacters('\t', run.count);
    }
    return readCharacters(run.character, 1);
}

bool TimeReader::readNumber(
    Field& field, const PictureItem& run, std::int32_t first, std::int32_t last)
{
    if (field)
        return false;
    field = readShortNumber(run);
    return field && *field >= first && *field <= last;
}

bool TimeReader::readZone(const PictureItem& run)
{
    if (offset_)
        return false;
    const RunSymbol symbol(run);
    const bool isPDFZone = symbol.letter == 'Z'; // which is missing for GMT
    // A single Z takes a zone name, two or three take an offset such as "+05'30'". A single z
    // takes "+0530", two take "+05:30".
    if (isPDFZone && run.count == 1)
        offset_ = readNamedZone();
    else if (run.count > (isPDFZone ? 3 : 2))
        return false;
    else if (readOneOf(isPDFZone ? "Z"_xq : "Zz"_xq, symbol.isFullWidth))
        offset_ = 0;
    else if (isPDFZone)
        offset_ = readOffset("'"_xq, false, 0);
    else
        offset_ = readOffset(run.count == 2 ? ":"_xq : ""_xq, symbol.isFullWidth, std::nullopt);
    return offset_.has_value();
}

TimeReader::Field TimeReader::readNamedZone()
{
    // "GMT" alone is 0, "GMT+02:00" is 120.
    if (readName(std::array{"GMT"_xq}, false))
        return readOffset(":"_xq, false, 0);
    const auto zones = GetZoneNames(getLocale().getName());
    std::vector<xqString> names;
    // All standard names go first, then the daylight-saving ones in the same order, with an empty
    // one where a row has none. The place in the list thus tells both row and kind. With the 11
    // American rows, "PDT" is at 14: 14 % 11 = 3 is the row of -480, and 14 >= 11 adds 60, which
    // makes -420.
    for (const ZoneNames& zone : zones)
        names.push_back(xqString::borrow(zone.standard));
    for (const ZoneNames& zone : zones)
        names.push_back(xqString::borrow(zone.isDaylight ? zone.daylight : ""));
    const auto found = readName(names, false);
    if (!found)
        return std::nullopt;
    const bool isDaylight = *found >= zones.size();
    return zones[*found % zones.size()].offset + (isDaylight ? 60 : 0);
}

// "+05:30", "+0530" or "+05'30'"; the minutes may be missing.
TimeReader::Field TimeReader::readOffset(
    const xqString& separator, bool isFullWidth, Field withoutSign)
{
    const auto sign = readOneOf("+-"_xq, isFullWidth);
    if (!sign)
        return withoutSign;
    constexpr std::int32_t mostHours = 14; // of the islands that see a new day first
    const auto hours = readDigits(2, 2, isFullWidth);
    if (!hours || hours->value > mostHours)
        return std::nullopt;
    std::int32_t offset = hours->value * 60;
    const bool isQuoted = separator == "'";
    // An empty separator leads straight to the minutes. With a colon, "+05" alone is enough and
    // gives 300. The quoted form insists on the quote after the hours and, where minutes follow,
    // on another one behind them.
    if (separator.isEmpty() || readOneOf(separator, isFullWidth)) {
        if (const auto minutes = readDigits(2, 2, isFullWidth)) {
            if (minutes->value > 59 || (isQuoted && !readOneOf(separator, false)))
                return std::nullopt;
            offset += minutes->value;
        }
    } else if (isQuoted) {
        return std::nullopt;
    }
    // The sign covers hours and minutes together: "-03:30" is -(180 + 30) = -210.
    return *sign == '-' ? -offset : offset;
}

bool TimeReader::takeHourOfHalf()
{
    // 3 in the second half gives 1 * 12 + 3 = 15. Without a known half, hour_ stays empty and the
    // reading fails. Beside an hour of the full day, the half has no effect.
    if (hourOfHalf_ && half_)
        hour_ = *half_ * 12 + *hourOfHalf_;
    return hour_.has_value();
}

bool TimeReader::readISO(bool hasColons)
{
    const auto readPart = [&](char32_t symbol, std::size_t count) {
        return readRun({PictureItem::symbol, symbol, count});
    };
    if (!readPart('H', 2))
        return false;
    for (const char32_t part : {'M', 'S'}) {
        // Minutes and seconds may be left out: the end of the text or the start of a zone stops
        // the loop.
        if (isAtEnd() || "Zz+-"_xq.containsCodePoint(getNext()))
            break;
        if ((hasColons && !readCharacters(':', 1)) || !readPart(part, 2))
            return false;
    }
    if (second_ && readCharacters('.', 1)) {
        if (!readPart('F', 3))
            return false;
        while (!isAtEnd() && readOneOf("0123456789"_xq, false)) // finer than a millisecond
            continue;
    }
    // The zone has to be written like the time, as in "14:30+05:30" or "1430+0530". Anything left
    // after it makes the reading fail.
    return isAtEnd() || (readPart('z', hasColons ? 2 : 1) && isAtEnd());
}

}

std::optional<LcTime> LcTime::parse(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    LcTime time(0, locale);
    const auto read = [&](const xqString& text) {
        TimeReader reader(text, time.locale_);
        if (reader.read(picture))
            time.elapsed_ = reader.getElapsed();
        return time.isValid();
    };
    if (read(text))
        return time;
    // The text is tried as it stands first, then with 0 to 9 turned into the locale's digits. It
    // isn't treated as a number, so separators stay as typed for the picture to match.
    const auto typed = FromPlainDigits(text, time.locale_, false);
    return typed && read(*typed) ? std::optional(time) : std::nullopt;
}

std::optional<LcTime> LcTime::parseISO(const xqString& text, const xqLocaleFallbackList& locale)
{
    // A date before the "T" is skipped; without a "T" the whole text is the time.
    const auto separator = text.findChar('T');
    const xqString trimmed = text.substring(separator ? *separator + 1 : 0).trimBlank();
    TimeReader reader(trimmed, xqLocaleFallbackList::getDefault()); // of plain digits
    if (!reader.readISO(trimmed.containsChar(':')))
        return std::nullopt;
    LcTime time(0, locale);
    time.elapsed_ = reader.getElapsed();
    return time;
}
