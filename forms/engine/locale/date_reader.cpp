/*
 * Turns text into a date by following a picture, and reads ISO dates without one. The reader
 * gathers fields such as year, month and week run by run, refuses several combinations that
 * exclude each other, and works out the day number only after the whole picture has been read. An
 * era counts for the years that come after it, so the order of the runs matters. A result of 0
 * stands for failure, upon which parse tries once more with the text that FromPlainDigits makes of
 * it.
 */
#include "forms/engine/locale/date_eras.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/picture_runs.h"
#include "forms/engine/locale/plain_digits.h"

#include <array>
#include <charconv>
#include <string_view>
#include <vector>

namespace {

constexpr std::int32_t dayNumberYear = 1900; // from which day numbers count years

class DateReader : public PictureReader {
public:
    DateReader(const xqString& text, const xqLocaleFallbackList& locale)
        : PictureReader(text, locale, "DJMEeYWw"_xq)
        , name_(getLocale().getName())
        , eras_(GetEraTable(name_))
    {
    }

    // The day number; 0 when the text or the picture doesn't fit, or no day is given.
    std::int32_t read(const xqString& picture, std::int32_t centurySplit)
    {
        return readPicture(picture, GetDateSymbols(), true) && isSufficient()
            ? findDay(centurySplit)
            : 0;
    }

private:
    using Field = std::optional<std::int32_t>;

    bool readRun(const PictureItem& run) override;
    Field readNameNumber(
        std::size_t nameCount, xqString (xqLocaleFallbackList::*getName)(std::size_t) const);
    bool readMonth(const PictureItem& run);
    bool readWeekday(const PictureItem& run);
    bool readEra(const PictureItem& run);
    bool readYear(const PictureItem& run);
    Field readNumber(std::size_t least, std::size_t most, bool isFullWidth)
    {
        const auto number = readDigits(least, most, isFullWidth);
        return number ? Field(number->value) : std::nullopt;
    }

    // findDay and findDayInYear dereference the year and the month without checking and rely on
    // this: where neither a day of the year nor an ISO week is set, the month is.
    bool isSufficient() const { return year_ && (dayOfYear_ || isoWeek_ || month_); }
    std::int32_t findDay(std::int32_t centurySplit) const;
    std::int32_t findThaiDay(std::int32_t centurySplit) const;
    std::int32_t findDayInYear(std::int32_t year) const;

    // Must stay declared before eras_, which is initialised from it.
    std::string_view name_;
    std::span<const Era> eras_;
    Field weekday_; // Sunday is 1
    Field day_;
    Field dayOfYear_;
    Field month_;
    Field weekOfMonth_;
    Field isoWeek_;
    Field year_;
    bool isShortYear_ = false;
    const Era* yearEra_ = nullptr; // by which the year is counted
    const Era* era_ = nullptr; // by which years are counted from here on
    bool hasCommonEra_ = false;
    bool hasEra_ = false;
};

// Numbers and names can be given only once each, and a day of the year goes with neither a month
// nor a day of the month. False means that the run doesn't fit.
bool DateReader::readRun(const PictureItem& run)
{
    const RunSymbol symbol(run);
    const std::size_t count = run.count;
    switch (symbol.letter) {
    case 'D':
        if (day_ || dayOfYear_)
            return false;
        // Such a run succeeds with day_ still empty, so a date by month falls on the 1st unless
        // another run gives the day.
        if (count > (symbol.isFullWidth ? 4 : 2))
            return true; // stands for nothing
        return (day_ = readShortNumber(run)).has_value();
    case 'J':
        if (dayOfYear_ || day_ || month_ || (count != 1 && count != 3))
            return false;
        return (dayOfYear_ = readNumber(count, 3, symbol.isFullWidth)).has_value();
    case 'M':
        return !month_ && !dayOfYear_ && readMonth(run);
    case 'E':
    case 'e':
        return !weekday_ && readWeekday(run);
    case 'w':
        if (weekOfMonth_ || isoWeek_ || dayOfYear_ || day_ || count != 1)
            return false;
        return (weekOfMonth_ = readNumber(1, 2, symbol.isFullWidth)).has_value();
    case 'W':
        if (isoWeek_ || weekOfMonth_ || dayOfYear_ || day_ || month_ || count != 2)
            return false;
        return (isoWeek_ = readNumber(2, 2, symbol.isFullWidth)).has_value();
    case 'Y':
        return !year_ && readYear(run);
    case 'g':
        return readEra(run);
    }
    if (run.character == 'G')
        return count == 1 && readEra(run);
    return run.character == 't' ? readCharacters('\t', count) : readCharacters(run.character, 1);
}

// The number of the name that stands there, counted from 1.
DateReader::Field DateReader::readNameNumber(
    std::size_t nameCount, xqString (xqLocaleFallbackList::*getName)(std::size_t) const)
{
    std::vector<xqString> names;
    for (std::size_t i = 0; i < nameCount; ++i)
        names.push_back((getLocale().*getName)(i));
    const auto index = readName(names, true);
    return index ? Field(static_cast<std::int32_t>(*index) + 1) : std::nullopt;
}

bool DateReader::readMonth(const PictureItem& run)
{
    if (RunSymbol(run).isFullWidth || run.count < 3)
        month_ = readShortNumber(run);
    else if (run.count == 3)
        month_ = readNameNumber(12, &xqLocaleFallbackList::getMonthAbbr);
    else if (run.count == 4)
        month_ = readNameNumber(12, &xqLocaleFallbackList::getMonthName);
    return month_.has_value();
}

bool DateReader::readWeekday(const PictureItem& run)
{
    const RunSymbol symbol(run);
    if (run.count == 1) {
        weekday_ = readNumber(1, 2, symbol.isFullWidth);
        // With e the week starts on Monday, so its 1 becomes 1 % 7 + 1 = 2 and its 7 becomes 1,
        // the numbers that E uses.
        if (weekday_ && symbol.letter == 'e')
            weekday_ = *weekday_ % 7 + 1;
        return weekday_ && *weekday_ >= 1 && *weekday_ <= 7;
    }
    if (symbol.letter == 'E' && run.count == 3)
        weekday_ = readNameNumber(7, &xqLocaleFallbackList::getDayAbbr);
    else if (symbol.letter == 'E' && run.count == 4)
        weekday_ = readNameNumber(7, &xqLocaleFallbackList::getDayName);
    return weekday_.has_value();
}

bool DateReader::readEra(const PictureItem& run)
{
    const RunSymbol symbol(run);
    const auto nameIndex = FindEraNameIndex(name_, run.count, symbol.isFullWidth);
    if (!nameIndex)
        return false;
    if (symbol.letter == 'G' || eras_.empty()) {
        // No date lies before the common era.
        const std::array<xqString, 2> names{getLocale().getEraName(0), getLocale().getEraName(1)};
        if (hasCommonEra_ || readName(names, true, symbol.isFullWidth) != 1)
            return false;
        hasCommonEra_ = true;
        era_ = nullptr;
        return true;
    }

    if (hasEra_)
        return false;
    hasEra_ = true;
    std::vector<xqString> names;
    for (const Era& era : eras_)
        names.push_back(xqString::borrow(era.names[*nameIndex]));
    if (const auto found = readName(names, false, symbol.isFullWidth))
        era_ = &eras_[*found];
    else if (!eras_.back().isNamed())
        era_ = &eras_.back();
    return era_ != nullptr;
}

bool DateReader::readYear(const PictureItem& run)
{
    const bool isFullWidth = RunSymbol(run).isFullWidth;
    // Kept apart from era_, because an era run after the year changes era_ but must not change how
    // this year is counted.
    yearEra_ = era_;
    if (isFullWidth && run.count > 5)
        return true; // stands for nothing
    // Numerals leave isShortYear_ false, so outside an era a year below 100 is counted from 1900,
    // whatever the century split.
    if (isFullWidth && (run.count == 3 || run.count == 5)) {
        if (readCharacters(U'元', 1))
            year_ = 1;
        else
            year_ = readNumerals(4, GetYearNumeralForm(name_, run.count, era_));
        return year_.has_value();
    }
    if (run.count != 1 && run.count != 2 && run.count != 4)
        return false;
    const bool isShort = run.count <= 2;
    // A short run takes at least as many digits as it has letters: a single Y reads 1 or 2 without
    // an era, but up to 3 in the last era of zh_TW, where year 113 has to fit. A long run needs
    // exactly 4 digits without an era and takes 1 to 4 with one.
    const std::size_t least = isShort ? run.count : era_ ? 1 : 4;
    const std::size_t most = !isShort ? 4 : era_ ? era_->shortYearDigits : 2;
    const auto year = readDigits(least, most, isFullWidth);
    if (!year)
        return false;
    year_ = year->value;
    // More than two digits are a whole year even in a short run, so 113 or 4357 gets no century
    // added.
    isShortYear_ = isShort && year->length <= 2;
    return true;
}

// With a split of 30, 29 becomes 2029 and 30 becomes 1930. A split of 0 puts all short years after
// 2000.
std::int32_t placeInCentury(std::int32_t year, std::int32_t split)
{
    return year + (split == 0 || year < split ? 2000 : 1900);
}

std::int32_t DateReader::findDay(std::int32_t centurySplit) const
{
    if (!yearEra_ || !yearEra_->isNamed()) {
        if (isShortYear_)
            return findDayInYear(placeInCentury(*year_, centurySplit));
        return findDayInYear(*year_ < 100 ? dayNumberYear + *year_ : *year_);
    }
    if (name_.starts_with("th"))
        return findThaiDay(centurySplit);

    const Era& era = *yearEra_;
    // Restores the hundreds that a short Korean year lacks: 57 becomes 4257, and 4257 + 1900 -
    // 4233 is 1924. Eras that begin with a year below 100 get 0 here, so year 3 of the era from
    // 2019 is 3 + 2019 - 1 = 2021.
    const std::int32_t centuries = isShortYear_ ? era.firstYear / 100 * 100 : 0;
    const std::int32_t day
        = findDayInYear(*year_ + centuries + LcDate(era.firstDay).getYear() - era.firstYear);
    // The year alone can reach past its era: in year 64 of the era from day 9855, 7 January is day
    // 32514 and fits, while 8 January is endDay and gives 0.
    return day >= era.firstDay && (era.endDay == 0 || day < era.endDay) ? day : 0;
}

std::int32_t DateReader::findThaiDay(std::int32_t centurySplit) const
{
    constexpr std::int32_t toThai = 543;
    std::int32_t year = *year_ - toThai;
    // A short 67 becomes (67 + 100 - 43) % 100 = 24 before its century is chosen. The added 100
    // keeps years below 43 from turning negative.
    if (isShortYear_)
        year = placeInCentury((*year_ + 100 - toThai % 100) % 100, centurySplit);
    // Until 1940 the year began in April: its January is that of the next Gregorian year.
    if (year < 1940) {
        // The later year is tried first and kept only for January to March: Thai 2482 gives 1939,
        // so its January lies in 1940 and its June in 1939.
        const std::int32_t nextYear = findDayInYear(year + 1);
        if (nextYear > 0 && LcDate(nextYear).getMonth() < 4)
            return nextYear;
    }
    return findDayInYear(year);
}

// The order of the checks decides which fields count when several are set. Gaps are filled with
// Monday in an ISO week, Sunday in a week of the month and the 1st in a month. A weekday beside a
// plain day is read, but not compared with the date.
std::int32_t DateReader::findDayInYear(std::int32_t year) const
{
    year -= dayNumberYear;
    if (dayOfYear_)
        return DayNumberFromYearDay(*dayOfYear_, year);
    if (isoWeek_) {
        constexpr std::int32_t monday = 2;
        // Converts from Sunday as 1 to Monday as 1: 2 gives (2 + 5) % 7 + 1 = 1, and 1 gives 7.
        return DayNumberFromISOWeek((weekday_.value_or(monday) + 5) % 7 + 1, *isoWeek_, year);
    }
    if (weekOfMonth_)
        return DayNumberFromMonthWeek(weekday_.value_or(1), *weekOfMonth_, *month_, year);
    return DayNumberFromYMD(day_.value_or(1), *month_, year);
}

}

std::optional<LcDate> LcDate::parse(const xqString& text, const xqString& picture,
    const xqLocaleFallbackList& locale, std::int32_t centurySplit)
{
    const xqLocaleFallbackList own = locale.forValues();
    std::int32_t day = DateReader(text, own).read(picture, centurySplit);
    // The second try needs a reader of its own, as the fields of the failed one stay set.
    if (day == 0)
        if (const auto typed = FromPlainDigits(text, own, false))
            day = DateReader(*typed, own).read(picture, centurySplit);
    return day > 0 ? std::optional(LcDate(day, own)) : std::nullopt;
}

// Reads what stands before a T, with or without hyphens: 2024, 202403 and 2024-03-15 fit, and a
// month or day left out is 1. A hyphen anywhere makes hyphens necessary between all fields, so
// 2024-0315 fails, as does 2024-3 for its single digit.
std::optional<LcDate> LcDate::parseISO(const xqString& text, const xqLocaleFallbackList& locale)
{
    const xqString trimmed
        = text.substring(0, text.findChar('T').value_or(xqString::toEnd)).trimBlank();
    std::string_view rest = trimmed;
    const bool hasHyphens = trimmed.containsChar('-');
    std::array<std::int32_t, 3> fields{0, 1, 1}; // year, month, day
    for (std::size_t i = 0; i < fields.size() && !rest.empty(); ++i) {
        if (i > 0 && hasHyphens) {
            if (rest.front() != '-')
                return std::nullopt;
            rest.remove_prefix(1);
        }
        const std::size_t length = i == 0 ? 4 : 2;
        const std::string_view digits = rest.substr(0, length);
        if (digits.size() < length || digits.find_first_not_of("0123456789") != digits.npos)
            return std::nullopt;
        std::from_chars(digits.data(), digits.data() + length, fields[i]);
        rest.remove_prefix(length);
    }
    const LcDate date(DayNumberFromYMD(fields[2], fields[1], fields[0] - dayNumberYear), locale);
    return rest.empty() && date.isValid() ? std::optional(date) : std::nullopt;
}
