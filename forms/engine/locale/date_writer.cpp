/*
 * Writes a date as text by a picture. Only valid dates reach the writer, which splits the picture
 * into runs, settles whether years are those of ISO weeks, and then writes one run after another.
 * An era run chooses the era for the years after it, so a year that stands before it is still
 * Gregorian. A run whose length has no meaning for its symbol yields no value instead of text.
 */
#include "forms/engine/locale/date_eras.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/picture_runs.h"

#include <algorithm>

namespace {

class DateWriter {
public:
    explicit DateWriter(const LcDate& date)
        : date_(date)
        , locale_(date.getLocale())
        , name_(locale_.getName())
    {
    }

    xqString write(const xqString& picture)
    {
        const auto items = ReadPictureItems(picture, GetDateSymbols());
        if (!items)
            return xqString::getEmpty();
        // Has to be known before the first run is written, as the year may stand before the week.
        isWeekYear_ = asksForISOWeek(*items);
        return WritePicture(*items, [this](const PictureItem& run) { return writeRun(run); });
    }

private:
    static bool asksForISOWeek(std::span<const PictureItem> picture);
    WrittenRun writeRun(const PictureItem& run);
    WrittenRun writeEra(const PictureItem& run);
    WrittenRun writeYear(const PictureItem& run) const;
    std::int32_t getYear() const;
    std::size_t getYearWidth(std::size_t count, std::int32_t year) const;

    const LcDate& date_;
    const xqLocaleFallbackList& locale_;
    std::string_view name_;
    bool isWeekYear_ = false; // years are those of the ISO weeks
    const Era* era_ = nullptr; // by which years are counted from here on
};

// Around New Year the week can belong to another year than the day: 1 January 2021 lies in week 53
// of 2020, so a picture with WW writes 2020. Only the first W run is looked at.
bool DateWriter::asksForISOWeek(std::span<const PictureItem> picture)
{
    const auto week = std::ranges::find_if(picture, [](const PictureItem& item) {
        return item.kind == PictureItem::symbol && RunSymbol(item).letter == 'W';
    });
    return week != picture.end() && week->count == 2;
}

WrittenRun DateWriter::writeRun(const PictureItem& run)
{
    const RunSymbol symbol(run);
    const std::size_t count = run.count;
    const DigitSet digits{locale_.getZeroDigit(), symbol.isFullWidth};
    const auto writeDigits = [&](std::int32_t value, std::size_t expectedCount) {
        return count == expectedCount ? WrittenRun(FormatDigitsPadded(value, count, digits))
                                      : std::nullopt;
    };
    // Day 1 is 1 January 1900, a Monday, and 1 % 7 = 1.
    const std::int32_t weekday = date_.getDayNumber() % 7; // from Sunday, which is 0
    switch (symbol.letter) {
    case 'D':
        return WriteShortNumber(date_.getDay(), run, locale_);
    case 'J':
        if (count == 1)
            return FormatDigits(date_.getDayOfYear(), 3, digits);
        return writeDigits(date_.getDayOfYear(), 3);
    case 'M': {
        const auto month = static_cast<std::size_t>(date_.getMonth() - 1);
        if (!symbol.isFullWidth && count == 3)
            return locale_.getMonthAbbr(month);
        if (!symbol.isFullWidth && count == 4)
            return locale_.getMonthName(month);
        return WriteShortNumber(date_.getMonth(), run, locale_);
    }
    case 'E':
        if (count == 3)
            return locale_.getDayAbbr(static_cast<std::size_t>(weekday));
        if (count == 4)
            return locale_.getDayName(static_cast<std::size_t>(weekday));
        return writeDigits(weekday + 1, 1);
    case 'e':
        // Here Monday is 1 and Sunday 7, whereas a single E writes Sunday as 1.
        return writeDigits(weekday == 0 ? 7 : weekday, 1);
    case 'w':
        return writeDigits(date_.getWeekOfMonth(), 1);
    case 'W':
        return writeDigits(date_.getISOWeek(), 2);
    case 'Y':
        return writeYear(run);
    case 'g':
        return writeEra(run);
    }
    if (run.character == 'G') {
        // Years after a G are Gregorian again, even if an era run came earlier.
        era_ = nullptr;
        return count == 1 ? WrittenRun(locale_.getEraName(1)) : std::nullopt;
    }
    // Tabs are repeated for the length of the run, while another character is written once however
    // long its run is, just as the reader expects it.
    if (run.character == 't')
        return xqString().fill(count, '\t');
    return xqString().appendCodePoint(run.character);
}

WrittenRun DateWriter::writeEra(const PictureItem& run)
{
    const bool isFullWidth = RunSymbol(run).isFullWidth;
    const auto nameIndex = FindEraNameIndex(name_, run.count, isFullWidth);
    if (!nameIndex)
        return std::nullopt;
    const auto eras = GetEraTable(name_);
    // An era without names is chosen like the others, though its empty name writes nothing: this
    // is the case for zh_HK from day 18171 on.
    era_ = eras.empty() ? nullptr : &FindEra(eras, date_.getDayNumber());
    return ToFullWidthText(
        era_ ? xqString::borrow(era_->names[*nameIndex]) : locale_.getEraName(1), isFullWidth);
}

std::int32_t DateWriter::getYear() const
{
    const std::int32_t year = isWeekYear_ ? date_.getISOWeekYear() : date_.getYear();
    if (!era_)
        return year;
    // The year 2024 in the era from 2019 is 1 + 2024 - 2019 = 6. The Thai table starts in January
    // 1900, still in 2442, so 2024 gives 2566 here and 2567 with the 1 added below. January 1940
    // stays 2482, but June 1940 becomes 2483.
    const std::int32_t ofEra = era_->firstYear + year - LcDate(era_->firstDay).getYear();
    // Until the short year 2483, Thai years began in April.
    const bool isAfterNewYear = ofEra >= 2483 || date_.getMonth() >= 4;
    return name_.starts_with("th") && isAfterNewYear ? ofEra + 1 : ofEra;
}

// Eras have shorter years than the picture provides for, or longer ones.
std::size_t DateWriter::getYearWidth(std::size_t count, std::int32_t year) const
{
    if (!era_)
        return count;
    if (name_.starts_with("ja"))
        return std::min<std::size_t>(count, 2);
    if (name_.starts_with("ko"))
        return 4;
    // The year sets the width once it has two digits, so 113 takes 3 whatever the picture says.
    // Year 5 takes 1 for Y and 2 for YY or YYYY.
    if (name_ == "zh_TW")
        return year > 999 ? 4 : year > 99 ? 3 : year > 9 ? 2 : std::min<std::size_t>(count, 2);
    // Years this low occur only in the named eras. From day 18171 on they are Gregorian and keep
    // the picture's width.
    if (name_.starts_with("zh") && year <= 99)
        return std::min<std::size_t>(count, 2);
    return count;
}

WrittenRun DateWriter::writeYear(const PictureItem& run) const
{
    const std::int32_t year = getYear();
    const bool isFullWidth = RunSymbol(run).isFullWidth;
    if (isFullWidth && (run.count == 3 || run.count == 5)) {
        const auto* numerals = FindNumeralTable(name_);
        if (!numerals)
            return std::nullopt;
        const xqString text
            = FormatIdeographicNumber(year, numerals, GetYearNumeralForm(name_, run.count, era_));
        return text == "一" ? "元"_xq : text; // the first year of an era
    }
    if (run.count != 1 && run.count != 2 && run.count != 4)
        return std::nullopt;
    // These years have more digits than getYearWidth provides, 2 for Japanese and 4 for Korean, so
    // no text is given for them.
    if (era_
        && ((name_.starts_with("ja") && year > 99) || (name_.starts_with("ko") && year > 9999)))
        return std::nullopt;
    const DigitSet digits{locale_.getZeroDigit(), isFullWidth};
    const std::size_t width = getYearWidth(run.count, year);
    return width == 1 ? FormatDigits(year % 1000, 2, digits)
                      : FormatDigitsPadded(year, width, digits);
}

}

// The result is empty both for an invalid date and for a picture that can't be split into runs.
xqString LcDate::format(const xqString& picture) const
{
    return isValid() ? DateWriter(*this).write(picture) : xqString::getEmpty();
}
