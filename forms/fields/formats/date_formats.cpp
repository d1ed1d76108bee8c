/*
 * Reads dates and times that people type and turns them into time records, PDF dates or shown
 * text. The date picture comes from the field's format script. With it, parseDate refuses a text
 * whose year may stand at either end, has the document's AFParseDateEx read the rest, and then
 * refuses a whole date whose year wasn't typed. ParseFieldDateTime and ParseFieldDateToPDFDate
 * build on that, while IsDayWithYear and the time readers need neither field nor scripts. Errors
 * thrown in the script calls are caught here: the caller gets no date, or the date text as it was.
 */
#include "forms/fields/formats/date_formats.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/pdf_date.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <vector>

namespace {

constexpr const char* digits = "0123456789";

// Gives each run of digits in order: "05.7.2025" becomes "05", "7" and "2025". They stay strings
// because callers look at their length.
std::vector<std::string> numbersIn(std::string_view text)
{
    std::vector<std::string> numbers;
    for (std::size_t start = 0, end = 0; (start = text.find_first_of(digits, end)) != text.npos;) {
        end = std::min(text.find_first_not_of(digits, start), text.size());
        numbers.emplace_back(text.substr(start, end - start));
    }
    return numbers;
}

// Who types "5.7." means the year in which he does so: read later, it would become another one. In
// "7/5 3pm", there is none either.
bool namesYear(const std::string& text, const HostTimeRec& date)
{
    // Six digits or more in a row are taken for a whole date, as in "050725", and so for a year
    // too.
    constexpr std::size_t shortestDate = std::size("ddmmyy") - 1;
    const std::vector<std::string> numbers = numbersIn(text);
    if (std::ranges::any_of(text, [](unsigned char c) { return c >= 0x80; }))
        return numbers.size() >= 2; // a month's name, or years of an emperor
    const auto isYear = [&](const std::string& number) {
        return number.size() >= 2
            && (ParseInt(number) == date.year || ParseInt(number) == date.year % 100);
    };
    // A year counts only beside another number that is the day; addresses are compared so that one
    // number can't be both. Read as 5 July 2025, "5.7.25" passes with 25 and 5. Read as 25 July
    // 2025, "25.7." fails, as 7 isn't the day.
    for (const std::string& year : numbers)
        if (year.size() >= shortestDate
            || (isYear(year) && std::ranges::any_of(numbers, [&](const std::string& day) {
                   return &day != &year && ParseInt(day) == date.day;
               })))
            return true;
    return false;
}

// Tells whether a text could begin or end with its year although the picture puts the year first.
// With "yyyy-mm-dd", "31/12/25" is such a text; "31/12/45" isn't, as 45 can't be a day. Equal ends
// mean the same date either way, and dates with dots are let through.
bool hasYearAtEitherEnd(const std::string& text, std::string_view picture)
{
    int first = 0, month = 0, last = 0, end = 0;
    char mark = 0, sameMark = 0;
    constexpr int days = 31, months = 12;
    // %n isn't among the 5 conversions counted. It gives the length read, so "31/12/2025" fails:
    // only 8 of its 10 characters are used.
    return picture.find_first_of("ymd") == picture.find('y')
        && std::sscanf(
               text.c_str(), "%2d%c%2d%c%2d%n", &first, &mark, &month, &sameMark, &last, &end)
        == 5
        && static_cast<std::size_t>(end) == text.size() && mark == sameMark && mark != '.'
        && first != last && first >= 1 && first <= days && month <= months && last <= days;
}

std::optional<HostTimeRec> parseDate(
    PDDoc document, const CAS::Text& text, const CAS::Text& picture)
try {
    if (!ESHFT.isEngineEnabled() || hasYearAtEitherEnd(text.utf8(), picture.utf8()))
        return {};
    const StScriptContext bracket{document};
    const CES::Context context{bracket.get()};
    // The document may have put its own function there, which gets no rights of the caller's event.
    const CES::Val date
        = CES::GetDocObject(document)
              .prop("AFParseDateEx")
              .call2(CES::Val::fromText(context, text.handle()),
                  CES::Val::fromText(context, picture.handle()), CES::CallMode::asExternalEvent);
    HostTimeRec time;
    const std::u16string_view shown = picture.units();
    // Only a picture with both day and year demands a typed year; for "mm/yyyy" the script's
    // answer stands.
    const bool isWhole = shown.find(u'd') != shown.npos && shown.find(u'y') != shown.npos;
    return ScriptDateToTimeRec(date.handle(), time) && (!isWhole || namesYear(text.utf8(), time))
        ? std::optional{time}
        : std::nullopt;
} catch (const CES::Val&) {
    return {};
}

// "5.7.2025", "5. 7. 2025" or "5/7/25"
bool isDayInNumbers(const std::string& text)
{
    int first = 0, second = 0, end = 0;
    // The buffer holds four digits and the final zero, so its size and the width in the pattern
    // belong together.
    char mark = 0, sameMark = 0, year[5] = "";
    std::string date = text;
    std::erase(date, ' ');
    // Where spaces were taken out, the year needs four digits: "5. 7. 2025" passes, "5. 7. 25"
    // doesn't.
    return std::sscanf(
               date.c_str(), "%4d%c%4d%c%4[0-9]%n", &first, &mark, &second, &sameMark, year, &end)
        == 5
        && static_cast<std::size_t>(end) == date.size() && mark == sameMark
        && std::string_view{"./-"}.find(mark) != std::string_view::npos
        && (date == text || std::string_view{year}.size() == 4);
}

// A day alone stands for its noon, which no change of the clocks moves to another day.
std::string withTimeOfDay(std::string date)
{
    // Ten characters: "D:20250705" becomes "D:2025070512", while a longer date keeps its own time.
    constexpr std::size_t dayAlone = std::size("D:yyyymmdd") - 1;
    return date.size() == dayAlone ? date + "12" : date;
}

// Numbers that are too large are cut, 25:70 to 23:59. The date in the record is left alone.
void setClock(HostTimeRec& time, const std::array<std::int32_t, 3>& numbers)
{
    time.hour = static_cast<std::int16_t>(std::min(numbers[0], 23));
    time.minute = static_cast<std::int16_t>(std::min(numbers[1], 59));
    time.second = static_cast<std::int16_t>(std::min(numbers[2], 59));
}

}

std::optional<CAS::Text> GetFieldDatePicture(CPDField& field)
{
    return ParseDatePicture(LoadFieldScripts(&field).format);
}

bool ShowsWholeDates(CPDField& field)
{
    const auto picture = GetFieldDatePicture(field);
    return picture && picture->units().find_first_of(u"dD") != std::u16string_view::npos
        && picture->units().find_first_of(u"yY") != std::u16string_view::npos;
}

// This is the test by which parseDate refuses a text, so ParseFieldDateTime fails wherever this is
// true.
bool HasOpenYear(CPDField& field, const CAS::Text& date)
{
    const auto picture = GetFieldDatePicture(field);
    return picture && hasYearAtEitherEnd(date.utf8(), picture->utf8());
}

bool ParseFieldDateTime(CPDField& field, const CAS::Text& text, HostTimeRec& time)
{
    const auto picture = GetFieldDatePicture(field);
    if (!picture || text.isEmpty())
        return false;
    // The field isn't used after this call, whose scripts may delete it.
    const auto parsed = parseDate(field.getDocument(), text, *picture);
    // Without a result, the record gets its own value back and so stays unchanged.
    time = parsed.value_or(time);
    return parsed.has_value();
}

bool IsDayWithYear(const CAS::Text& text)
{
    std::string date = text.utf8();
    // For blank text, npos + 1 is 0 and everything is erased.
    date.erase(date.find_last_not_of(' ') + 1);
    date.erase(0, date.find_first_not_of(' '));
    if (isDayInNumbers(date))
        return true;
    // "July 5, 2025": what is no month's name is no date.
    const std::vector<std::string> numbers = numbersIn(date);
    const auto isBetween = [](char c) {
        return std::string_view{"0123456789 .,-/"}.find(c) != std::string_view::npos;
    };
    // Just one stretch of other characters may stand among the numbers. In "July 5, 2025" that is
    // "July", and only digits, spaces and a comma follow; "July 5, 2025 pm" fails at the p.
    const auto start = std::ranges::find_if_not(date, isBetween);
    return numbers.size() == 2 && (numbers[0].size() == 4 || numbers[1].size() == 4)
        && start != date.end()
        && std::all_of(std::find_if(start, date.end(), isBetween), date.end(), isBetween);
}

FormString ParseFieldDateToPDFDate(CPDField& field, const FormString& value)
{
    const auto picture = GetFieldDatePicture(field);
    if (!picture)
        return {};
    const auto time = parseDate(field.getDocument(), value.toText(), *picture);
    if (!time)
        return {};
    const std::string shown = picture->utf8();
    std::string canonical = "D:yyyymmdd";
    // A capital M stands for minutes and a small one for months: "yyyy-mm-dd HH:MM" gives
    // "D:yyyymmddHHMM", and a picture without hours gives the day alone.
    if (shown.find_first_of("Hh") != shown.npos)
        canonical += shown.find('M') != shown.npos ? "HHMM" : "HH";
    return FormatDateByPicture(*time, FormString::plain(canonical));
}

CAS::Text FormatPDFDateByScript(const CAS::Text& date, const CAS::Text& script)
try {
    if (!ESHFT.isEngineEnabled())
        return date;
    // There is no field or document to take a context from, so the engine's work context serves.
    const StScriptContext bracket{ESHFT.getWorkContext()};
    const CES::Context context{bracket.get()};
    const CES::Val moment = CES::Val::fromContext(context);
    // The text must become a script date first, as printd formats one; if it can't, it is returned
    // as it came.
    if (!PDFDateToScriptDate(moment.handle(), withTimeOfDay(date.utf8())))
        return date;
    const CAS::Text picture = ParseDatePicture(script).value_or(CAS::Text{});
    return *CES::GetGlobalObject(context)
                .prop("util")
                .prop("printd")
                .call2(CES::Val::fromText(context, picture.handle()), moment)
                .toText();
} catch (const CES::Val&) {
    return date;
}

bool ParseCompactTimeText(const CAS::Text& text, HostTimeRec& time)
{
    const std::string pairs = text.utf8();
    // Only full pairs of digits pass: "0730" gives 7, 30 and 0 for the missing seconds, while
    // "730" is refused for its odd length.
    if (pairs.empty() || pairs.size() > 6 || pairs.size() % 2
        || pairs.find_first_not_of(digits) != pairs.npos)
        return false;
    std::array<std::int32_t, 3> numbers{};
    for (std::size_t i = 0; 2 * i < pairs.size(); ++i)
        numbers[i] = ParseInt(pairs.substr(2 * i, 2));
    // Checked before setClock, which would cut the numbers instead; on false, the record is
    // unchanged.
    if (numbers[0] > 23 || numbers[1] > 59 || numbers[2] > 59)
        return false;
    setClock(time, numbers);
    return true;
}

bool ParseTimeText(const CAS::Text& text, HostTimeRec& time)
{
    if (ParseCompactTimeText(text, time))
        return true;
    const std::string words = text.utf8();
    std::array<std::int32_t, 3> numbers{};
    std::size_t end = 0;
    // Numbers that aren't found stay 0, so a text without digits sets midnight.
    for (std::int32_t& number : numbers) {
        const std::size_t start = words.find_first_of(digits, end);
        if (start == words.npos)
            break;
        end = words.find_first_not_of(digits, start);
        number = ParseInt(words.substr(start, end - start));
    }
    setClock(time, numbers);

    // "7:05 pm" becomes 19:05, while 12 pm stays 12 and hours from 13 on are kept. The a of "12:30
    // am" is looked for after the last number read, and makes it 0:30.
    const bool isAfternoon = words.find_first_of("pP") != words.npos;
    if (isAfternoon && time.hour >= 1 && time.hour <= 11)
        time.hour += 12;
    else if (!isAfternoon && time.hour == 12 && words.find_first_of("aA", end) != words.npos)
        time.hour = 0;
    return true;
}
