/*
 * Turns PDF date strings and second counts into host time records, and writes records back as
 * text. Reading takes digit groups from the front of the string and succeeds early when too few
 * characters are left for the next group. The fixed forms are written through pictures as well,
 * except where the host supplies its own date text. Records hold their zone in half hours, while
 * the exported offset is in minutes. The local zone is looked up for the current time whenever it
 * is needed, so results depend on the time zone of the process and on the clock.
 */
#include "forms/util/values/pdf_date.h"

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"
#include "system/clock.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <string>
#include <string_view>

namespace {

// The index is the weekday of a record, with 0 for Sunday, as weekdayOf() counts too.
constexpr UIStringId shortWeekdays[] = {IDS_SHORT_SUN, IDS_SHORT_MON, IDS_SHORT_TUE, IDS_SHORT_WED,
    IDS_SHORT_THU, IDS_SHORT_FRI, IDS_SHORT_SAT};
constexpr UIStringId longWeekdays[] = {IDS_LONG_SUN, IDS_LONG_MON, IDS_LONG_TUE, IDS_LONG_WED,
    IDS_LONG_THU, IDS_LONG_FRI, IDS_LONG_SAT};
// The index is the month less one.
constexpr UIStringId shortMonths[]
    = {IDS_SHORT_JAN, IDS_SHORT_FEB, IDS_SHORT_MAR, IDS_SHORT_APR, IDS_SHORT_MAY, IDS_SHORT_JUN,
        IDS_SHORT_JUL, IDS_SHORT_AUG, IDS_SHORT_SEP, IDS_SHORT_OCT, IDS_SHORT_NOV, IDS_SHORT_DEC};
constexpr UIStringId longMonths[]
    = {IDS_LONG_JAN, IDS_LONG_FEB, IDS_LONG_MAR, IDS_LONG_APR, IDS_LONG_MAY, IDS_LONG_JUN,
        IDS_LONG_JUL, IDS_LONG_AUG, IDS_LONG_SEP, IDS_LONG_OCT, IDS_LONG_NOV, IDS_LONG_DEC};

struct Era {
    UIStringId shortName;
    UIStringId longName;
    int firstDay; // as yyyymmdd
};
// Keep these in ascending order: era() takes the entry before the first one that starts later than
// the date.
constexpr Era eras[] = {
    {IDS_MEIJI_ABBREV, IDS_MEIJI_LONG, 18680908},
    {IDS_TAISHO_ABBREV, IDS_TAISHO_LONG, 19120730},
    {IDS_SHOWA_ABBREV, IDS_SHOWA_LONG, 19261225},
    {IDS_HEISEI_ABBREV, IDS_HEISEI_LONG, 19890108},
};

// In half hours, the unit of a record's zone: 60 minutes give 2, and -210 give -7. The division
// drops a remainder, so 345 minutes give 11.
std::int16_t localZone()
{
    return GetLocalZoneOffset() / 30;
}

// Sakamoto's rule; 0 is Sunday.
int weekdayOf(int year, int month, int day)
{
    constexpr int shifts[] = {0, 3, 2, 5, 0, 3, 5, 1, 4, 6, 2, 4};
    // January and February count with the year before, so that a leap day comes last. For 29
    // February 2024 the sum is 2023 + 505 - 20 + 5 + 3 + 29 = 2545, and 2545 % 7 is 4, a Thursday.
    if (month < 3)
        --year;
    return (year + year / 4 - year / 100 + year / 400 + shifts[month - 1] + day) % 7;
}

// Takes groups of digits from the front of a date string.
class DigitReader {
public:
    explicit DigitReader(std::string_view text)
        : text_(text)
    {
    }

    // Has to be false before read() takes as many digits, because remove_prefix() must not go past
    // the end.
    bool atEnd(std::size_t digits) const { return text_.size() < digits; }
    std::string_view rest() const { return text_; }

    // False when a character is no digit or the number is out of range.
    bool read(std::size_t digits, int first, int last, std::int16_t& value)
    {
        int number = 0;
        for (const char c : text_.substr(0, digits)) {
            if (c < '0' || c > '9')
                return false;
            number = number * 10 + (c - '0');
        }
        text_.remove_prefix(digits);
        // Stored before the range is checked, so a number out of range reaches the record even
        // though the read fails. A character that is no digit leaves the value untouched.
        value = static_cast<std::int16_t>(number);
        return number >= first && number <= last;
    }
    bool skip(char c)
    {
        if (!text_.starts_with(c))
            return false;
        text_.remove_prefix(1);
        return true;
    }

private:
    std::string_view text_;
};

// What follows the seconds. Without room for a whole zone the date is a local one.
bool parseZone(DigitReader text, std::int16_t& zone)
{
    // Set first, so that each early return leaves the local zone behind.
    zone = localZone();
    if (text.skip('Z')) {
        zone = 0;
        return true;
    }
    // A sign, two digits and an apostrophe are the least that a zone takes. A shorter rest such as
    // "+05" is passed over.
    if (text.atEnd(4))
        return true;
    const bool isWest = text.skip('-');
    std::int16_t hours, minutes = 0;
    if ((!isWest && !text.skip('+')) || !text.read(2, 0, 24, hours) || !text.skip('\''))
        return false;
    // Minutes count only with their closing apostrophe: "+05'30'" gives zone 11, but "+05'30" has
    // just two characters left here and gives 10.
    if (!text.atEnd(3) && (!text.read(2, 0, 99, minutes) || !text.skip('\'')))
        return false;
    // Minutes are cut to half hours: "+05'45'" gives 5 * 2 + 45 / 30 = 11.
    zone = hours * 2 + minutes / 30;
    if (isWest)
        zone = -zone;
    return true;
}

std::string zoneText(std::int16_t zone, const char* format)
{
    if (zone == 0)
        return "Z";
    // The sign is printed from the zone itself, so the parts must not be negative: -7 gives 210
    // minutes, written as 3 and 30 behind a "-".
    const int minutes = std::abs(zone * 30);
    return FormatString(format, zone > 0 ? '+' : '-', minutes / 60, minutes % 60);
}

// One run of the same picture letter becomes at most one item.
class PictureWriter {
public:
    // The record and the output are kept by reference and must outlive the writer.
    PictureWriter(const HostTimeRec& record, bool showsHalf, FormString& out)
        : record_(record)
        , showsHalf_(showsHalf)
        , out_(out)
    {
    }

    bool isItem(char32_t letter) const
    {
        // The range is checked before the cast, or U+0179 would lose its upper bits and pass for a
        // "y".
        return letter < 0x80
            && std::string_view("ymdHhMstjZz").find(static_cast<char>(letter))
            != std::string_view::npos;
    }

    // A run whose length has no form for its letter, such as "yyy", writes nothing.
    void write(char letter, int length)
    {
        const HostTimeRec& r = record_;
        switch (letter) {
        case 'y':
            if (length == 4)
                number("%04d", r.year);
            else if (length == 2)
                number("%02d", r.year % 100);
            break;
        case 'm':
            if (length <= 2)
                number(length == 1 ? "%d" : "%02d", r.month);
            else if (length <= 4)
                name(length == 3 ? shortMonths : longMonths, r.month - 1, 12);
            break;
        case 'd':
            if (length <= 2)
                number(length == 1 ? "%d" : "%02d", r.day);
            else if (length <= 4)
                name(length == 3 ? shortWeekdays : longWeekdays, r.dayOfWeek, 7);
            break;
        case 'H':
            // A single "H", "M" or "s" is padded with a blank to two places; a single "h" is not.
            clock("%2d", r.hour, length);
            break;
        case 'h':
            // Without "am" a picture may show how long something took.
            clock("%d",
                r.hour == 0 && showsHalf_ ? 12
                    : r.hour <= 12        ? r.hour
                                          : r.hour - 12,
                length);
            break;
        case 'M':
            clock("%2d", r.minute, length);
            break;
        case 's':
            clock("%2d", r.second, length);
            break;
        case 't':
            if (length <= 2)
                text(std::string(r.hour < 12 ? "am" : "pm").substr(0, length));
            break;
        case 'j':
            era(length);
            break;
        case 'Z':
            // Only "ZZ" writes the local zone; a run of another length stays silent for it.
            if (length == 2 || r.zone != localZone())
                text(zoneText(r.zone, "%c%02d'%02d'"));
            break;
        case 'z':
            text(zoneText(r.zone, "%c%02d%02d"));
            break;
        }
    }

private:
    // Names that only UTF-16 can hold turn the whole result into that.
    void add(const FormString& part)
    {
        if (part.kind() == FormString::utf16)
            out_.append(part);
        else
            out_.appendAsOwnKind(part);
    }
    void text(const std::string& ascii) { add(FormString::plain(ascii)); }
    void number(const char* format, int value) { text(FormatString(format, value)); }
    void clock(const char* format, int value, int length)
    {
        if (length <= 2)
            number(length == 1 ? format : "%02d", value);
    }
    void uiString(UIStringId id) { add(FormString::fromResource(id)); }
    void name(const UIStringId* keys, int index, int count)
    {
        // A record can hold a month or weekday outside the tables. It then gets no name.
        if (index >= 0 && index < count)
            uiString(keys[index]);
    }
    void era(int length)
    {
        // 7 January 1989 becomes 19890107, which is less than 19890108, so the entry before that
        // one applies and the year is 1989 + 1 - 1926 = 64.
        const int date = record_.year * 10000 + record_.month * 100 + record_.day;
        const auto next = std::find_if(
            std::begin(eras), std::end(eras), [&](const Era& era) { return date < era.firstDay; });
        // Before the first era the plain year is written, whatever the length of the run.
        if (next == std::begin(eras))
            return number("%d", record_.year);
        const Era& era = next[-1];
        if (length <= 2)
            uiString(length == 1 ? era.shortName : era.longName);
        const int year = record_.year + 1 - era.firstDay / 10000;
        // Only the form with the long name has a text in place of the number 1.
        if (length == 2 && year == 1)
            uiString(IDS_FIRST_EMPEROR_YEAR);
        else
            number("%d", year);
    }

    const HostTimeRec& record_;
    const bool showsHalf_; // of the day: "am" or "pm"
    FormString& out_;
};

// Whether the picture says "am" or "pm".
bool showsHalfOfDay(const FormString& picture)
{
    char32_t letter;
    for (int cursor = 0; picture.nextChar(letter, cursor);) {
        if (letter == 't')
            return true;
        // An escaped "t" is plain text and must not change how hours are shown.
        if (letter == '\\')
            picture.nextChar(letter, cursor);
    }
    return false;
}

}

std::int16_t GetLocalZoneOffset()
{
    const std::time_t now = os::now();
    std::tm local;
    // tm_gmtoff is in seconds east of UTC, so 3600 gives 60. Where the conversion fails, the
    // offset is 0.
    return localtime_r(&now, &local) ? static_cast<std::int16_t>(local.tm_gmtoff / 60) : 0;
}

HostTimeRec TimeRecFromSeconds(std::int64_t seconds)
{
    HostTimeRec record;
    if (seconds == 0) {
        CoreTool.getCurrentTimeRec(&record);
        return record;
    }
    const std::time_t moment = seconds;
    std::tm local;
    // Fails when the year does not fit into a tm; the record then goes back as it was constructed.
    if (!localtime_r(&moment, &local))
        return record;
    // A tm counts years from 1900 and months from 0.
    record.year = static_cast<std::int16_t>(local.tm_year + 1900);
    record.month = static_cast<std::int16_t>(local.tm_mon + 1);
    record.day = static_cast<std::int16_t>(local.tm_mday);
    record.hour = static_cast<std::int16_t>(local.tm_hour);
    record.minute = static_cast<std::int16_t>(local.tm_min);
    record.second = static_cast<std::int16_t>(local.tm_sec);
    record.dayOfWeek = static_cast<std::int16_t>(local.tm_wday);
    record.zone = localZone();
    return record;
}

bool ParsePDFDate(const char* text, HostTimeRec& record)
{
    // A date that ends before its seconds keeps the zone it gets here, since only parseZone() sets
    // another.
    record = {.month = 1, .day = 1};
    std::string_view rest = text;
    if (rest.starts_with("D:"))
        rest.remove_prefix(2);
    DigitReader date(rest);
    if (date.atEnd(4) || !date.read(4, 0, 9999, record.year))
        return false;
    // The same check stands before each later field: one stray character, as in "2024X", ends the
    // date with success, while two that are no valid number make it fail.
    if (date.atEnd(2))
        return true;
    if (!date.read(2, 1, 12, record.month))
        return false;
    if (date.atEnd(2))
        return true;
    if (!date.read(2, 1, 31, record.day))
        return false;
    // Worked out only once a day has been read. The day is not checked against the month, so 31
    // February gets a weekday too.
    record.dayOfWeek = static_cast<std::int16_t>(weekdayOf(record.year, record.month, record.day));
    if (date.atEnd(2))
        return true;
    if (!date.read(2, 0, 23, record.hour))
        return false;
    if (date.atEnd(2))
        return true;
    if (!date.read(2, 0, 59, record.minute))
        return false;
    if (date.atEnd(2))
        return true;
    return date.read(2, 0, 59, record.second) && parseZone(date, record.zone);
}

FormString FormatDateByPicture(const HostTimeRec& record, const FormString& picture)
{
    FormString out(nullptr, picture.kind());
    // The whole picture is searched beforehand, because an "h" may stand in front of the "tt" that
    // changes it.
    PictureWriter writer(record, showsHalfOfDay(picture), out);
    int cursor = 0;
    char32_t letter;
    bool more = picture.nextChar(letter, cursor);
    while (more) {
        if (!writer.isItem(letter)) {
            // A backslash at the very end has nothing to escape and ends the output.
            if (letter == '\\' && !picture.nextChar(letter, cursor))
                break;
            out.appendChar(letter);
            more = picture.nextChar(letter, cursor);
            continue;
        }
        const char32_t item = letter;
        int length = 0;
        // Stops at the first other letter, which stays in `letter` for the next round: "yyyymm" is
        // written as a "y" of length 4 and an "m" of length 2.
        do
            ++length;
        while ((more = picture.nextChar(letter, cursor)) && letter == item);
        writer.write(static_cast<char>(item), length);
    }
    return out;
}

FormString FormatPDFDateToFormString(const HostTimeRec& record, DateForm form)
{
    const auto byPicture = [&](const char* picture) {
        return FormatDateByPicture(record, FormString::plain(picture));
    };
    const auto display = [](const HostTimeRec& date) {
        CAS::Text text;
        PeluView.formatDateText(&date, text.handle());
        return text.isEmpty() ? FormString() : FormString::fromText(text.handle());
    };
    switch (form) {
    case DateForm::pdf:
        return byPicture("D:yyyymmddHHMMssZ");
    case DateForm::plain:
        return byPicture("yyyy.mm.dd HH:MM:ss Z");
    case DateForm::display: {
        FormString text = display(record);
        // Without a date from the host the result stays null; a zone alone would look like one.
        if (text)
            text.append(byPicture(" Z"));
        return text;
    }
    case DateForm::localDisplay: {
        // Assigned again only after the conversion, so it holds either the date as given or the
        // converted one.
        HostTimeRec local = record;
        if (record.zone != localZone())
            tryHost([&] {
                const CAS::Time time(record);
                ASExtra.convertTimeToLocal(time.handle());
                local = time.getRecord();
            });
        return display(local);
    }
    // Serves pdfWithZone, and values outside the enum as well.
    default:
        return byPicture("D:yyyymmddHHMMssZZ");
    }
}

void FormatPDFDateToText(const HostTimeRec& record, DateForm form, CAS::Text& text)
{
    text = FormatPDFDateToFormString(record, form).toText();
}
