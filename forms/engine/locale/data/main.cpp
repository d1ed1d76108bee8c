// Writes locale_records.inc: the data of ICU's locales in the symbols of picture clauses, without
// what a locale has from its parents. The build doesn't run it, as texts that were written once
// must be readable after an update of ICU, too. It was made with ICU 72:
//
//     g++ -std=c++20 -I. forms/engine/locale/data/main.cpp -o /tmp/locale_records \
//         $(pkg-config --cflags --libs icu-i18n icu-uc)
//     /tmp/locale_records >forms/engine/locale/data/locale_records.inc

#include "forms/engine/locale/locale_data.h"

#include <unicode/decimfmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/locid.h>
#include <unicode/smpdtfmt.h>
#include <unicode/ucurr.h>
#include <unicode/ustream.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

namespace {

using Record = LocaleRecord<std::string>;

// Records that are taken as they stand: for these locales Table::add doesn't ask ICU. "root" must
// be one of them, because makeSparse first adds the parent, and the parent of "root" is "root"
// again.
constexpr LcDataRecord fixedRecords[] = {
#include "forms/engine/locale/data/fixed_records.inc"
};

// Only the names are read here, to know which locales to write.
struct IdRecord {
    const char* name;
    const char* codePage;
};
constexpr IdRecord ids[] = {
#include "forms/engine/locale/data/locale_ids.inc"
};

// Where countries put the currency and how many decimals it has. Languages and countries that
// aren't here use the pattern of their parents.
constexpr std::pair<const char*, std::string_view> currencyPatterns[] = {
    {"z,zz9.99 $",
        " az_Cyrl_AZ az_Latn_AZ be_BY bg_BG bs_BA ca_ES cs_CZ da_DK de_BE de_LU el_GR es_ES et_EE "
        "eu_ES "
        "fi_FI fr_BE fr_CA fr_CH fr_FR fr_LU he_IL hr_HR hu_HU hy_AM it_IT kk_KZ lt_LT lv_LV mk_MK "
        "nn_NO no_NO_NY pl_PL pt_PT ro_RO ru_RU ru_UA sh_BA sh_CS sk_SK sl_SI sr_CS sr_Cyrl_CS "
        "sr_Latn_CS sv_FI sv_SE uk_UA "},
    {"z,zz9 $", " is_IS sq_AL vi_VN "},
    {"z,zz9.99$", " km_KH "},
    {"$z,zz9.99",
        " es_BO es_CR es_DO es_EC es_GT es_HN es_MX es_NI es_PA es_PR es_SV es_US es_VE id_ID "
        "ms_MY "
        "th_TH tl_PH tr_TR zh_CN zh_HK zh_SG zh_TW "},
    {"$z,zz9", " es_CL ko_KR lo_LA "},
    {"$ z,zz9", " es_PY fa_IR "},
    {"$Sz,zz9.99", " de_CH it_CH "},
    {"$z,zz,zz9.99", " en_IN hi_IN "},
    {"$ z,zz9s", " ar_IQ ar_LB ar_SY ar_YE "},
    {"$ z,zz9.999s", " ar_BH ar_JO ar_KW ar_LY ar_OM ar_TN "},
};
constexpr std::pair<const char*, std::string_view> percentPatterns[] = {
    {"z,zz,zz9%", " en_IN hi "},
    {"%z,zz9", " tr "},
    {"% z,zz9", " eu "},
};

// Countries that write amounts with points between groups, where ICU has blanks for other numbers.
constexpr std::string_view withPointsInAmounts = " de_AT pt_PT ";

template <std::size_t size>
std::string patternOf(
    const std::pair<const char*, std::string_view> (&patterns)[size], const std::string& locale)
{
    // The blanks around the name make it match whole entries only: " hi " isn't found in " en_IN
    // hi_IN ". So each list must begin and end with a blank. No match gives an empty pattern,
    // which stands for that of the parents.
    for (const auto& [pattern, locales] : patterns)
        if (locales.find(" " + locale + " ") != locales.npos)
            return pattern;
    return {};
}

// Ends the program, so that no half-made table is taken for a good one. ICU's functions do nothing
// when they are given an error that has already happened, so one check after several calls is
// enough. Warnings, such as that a locale fell back to its parent, don't count as failures.
void check(UErrorCode error)
{
    if (U_FAILURE(error)) {
        std::cerr << u_errorName(error) << '\n';
        std::exit(1);
    }
}

std::string toUTF8(const icu::UnicodeString& text)
{
    std::string result;
    text.toUTF8String(result);
    return result;
}

icu::UnicodeString cleaned(icu::UnicodeString text)
{
    // Marks of writing direction are invisible and would otherwise end up in names, number symbols
    // and the literals of pictures.
    for (const char16_t mark : {u'\u200E', u'\u200F', u'\u061C'})
        text.findAndReplace(icu::UnicodeString(mark), {});
    return text;
}

std::string name(icu::UnicodeString text)
{
    text = cleaned(text);
    // Names get plain blanks, unlike number symbols, which keep a no-break one.
    return toUTF8(text.findAndReplace(u'\u00A0', u' ').findAndReplace(u'\u202F', u' '));
}

std::string numberSymbol(
    const icu::DecimalFormatSymbols& symbols, icu::DecimalFormatSymbols::ENumberFormatSymbol symbol)
{
    icu::UnicodeString text = cleaned(symbols.getConstSymbol(symbol));
    // A narrow no-break blank between groups becomes the usual no-break blank, and a curly
    // apostrophe the straight one.
    return toUTF8(text.findAndReplace(u'\u202F', u'\u00A0').findAndReplace(u'\u2019', u'\''));
}

// A literal needs quotes unless pictures take all of it for punctuation.
std::string literal(const icu::UnicodeString& text)
{
    const std::string bytes = toUTF8(text);
    // Empty text also ends here and stays empty, without quotes. picture relies on that where two
    // runs of letters meet or a pattern begins or ends with one.
    if (bytes.find_first_not_of(" ,-./:()") == bytes.npos)
        return bytes;
    return "'" + bytes + "'";
}

// The run of a pattern letter as a picture has it; nothing for eras, which pictures don't need.
std::string symbolRun(char16_t letter, int length)
{
    switch (letter) {
    case 'y':
        // A single y is the full year in ICU, so that every length but two gives four digits.
        return length == 2 ? "YY" : "YYYY";
    case 'M':
    case 'L':
        return std::string(length, 'M');
    case 'd':
        return std::string(length, 'D');
    case 'E':
    case 'c':
        return length == 4 ? "EEEE" : "EEE";
    case 'h':
    case 'H':
        return std::string(length, static_cast<char>(letter));
    case 'k':
        // ICU counts hours from 1 to 24 with k and from 0 to 11 with K. Pictures have these two
        // letters the other way round.
        return std::string(length, 'K');
    case 'K':
        return std::string(length, 'k');
    case 'm':
        // Minutes get the letter of months. The two can't be confused, as dates and times are made
        // into separate pictures.
        return std::string(length, 'M');
    case 's':
        return std::string(length, 'S');
    case 'a':
    case 'b':
    case 'B':
        return "A";
    case 'z':
        return "Z";
    case 'G':
        return {};
    }
    // A letter that isn't known stops the run, rather than leaving a gap in a picture that nobody
    // would notice.
    std::cerr << "unknown pattern letter " << static_cast<char>(letter) << '\n';
    std::exit(1);
}

// Translates a date or time pattern of ICU, collecting literal text until the next run of letters.
// "d 'de' MMMM" becomes "D' de 'MMMM": the blanks join the quoted word in one literal. "d. MMMM y"
// becomes "D. MMMM YYYY", as a point and a blank need no quotes.
std::string picture(const std::unique_ptr<icu::DateFormat>& format)
{
    icu::UnicodeString pattern;
    dynamic_cast<const icu::SimpleDateFormat&>(*format).toPattern(pattern);
    pattern = cleaned(pattern).findAndReplace(u'\u202F', u' ').findAndReplace(u'\u00A0', u' ');
    // The era goes together with one blank, which would otherwise stay as a literal. The special
    // blanks must have become plain ones before this, or they wouldn't match.
    pattern.findAndReplace("G ", "").findAndReplace(" G", "");

    std::string result;
    icu::UnicodeString text; // the literal so far
    bool isQuoted = false;
    for (int i = 0; i < pattern.length(); ++i) {
        // Two quotes are one quote of the text, within a quoted part and outside, and must be
        // looked for before a single one. Characters above "z" are literals and never reach
        // isalpha, which takes only small values. Looking one further at the end is allowed:
        // UnicodeString gives U+FFFF there, which equals neither a quote nor a letter.
        const char16_t c = pattern[i];
        if (c == '\'' && pattern[i + 1] == '\'')
            text += pattern[++i];
        else if (c == '\'')
            isQuoted = !isQuoted;
        else if (isQuoted || c > 'z' || !std::isalpha(c))
            text += c;
        else {
            const int start = i;
            while (pattern[i + 1] == c)
                ++i;
            result += literal(text) + symbolRun(c, i + 1 - start);
            text.remove();
        }
    }
    // Text after the last run is still waiting here.
    return result + literal(text);
}

std::string numericPicture(const icu::Locale& locale)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::NumberFormat> format(
        icu::NumberFormat::createInstance(locale, error));
    check(error);
    icu::UnicodeString pattern;
    dynamic_cast<const icu::DecimalFormat&>(*format).toPattern(pattern);
    // The longest pattern must go first, because "#,##,##0" ends in "#,##0" and would become
    // "#,#z,zz9". What is left are optional decimals: "#,##0.###" ends up as "z,zz9.zzz".
    return toUTF8(pattern.findAndReplace("#,##,##0", "z,zz,zz9")
                      .findAndReplace("#,##0", "z,zz9")
                      .findAndReplace("#", "z"));
}

template <std::size_t size>
void takeNames(
    std::array<std::string, size>& names, const icu::UnicodeString* source, bool isWeek = false)
{
    // The size is that of the record's field, not the count that ICU reports, so the source must
    // have at least as many names.
    for (std::size_t i = 0; i < size; ++i)
        names[i] = name(source[i + isWeek]); // the week begins at 1
}

// All that ICU knows of a locale, inherited or not.
Record readICU(const std::string& localeName)
{
    const icu::Locale locale(localeName.c_str());
    // Pictures count Gregorian years.
    const icu::Locale gregorian((localeName + "@calendar=gregorian").c_str());
    UErrorCode error = U_ZERO_ERROR;
    Record record;

    const icu::DateFormatSymbols dates(gregorian, error);
    int count = 0;
    takeNames(record.monthNames, dates.getMonths(count));
    takeNames(record.monthAbbrs, dates.getShortMonths(count));
    takeNames(record.dayNames, dates.getWeekdays(count), true);
    takeNames(record.dayAbbrs, dates.getShortWeekdays(count), true);
    takeNames(record.meridiemNames, dates.getAmPmStrings(count));
    takeNames(record.eraNames, dates.getEras(count));
    // The place of a style is its index in the patterns of the record, and makeSparse compares
    // patterns index by index.
    constexpr icu::DateFormat::EStyle styles[] = {icu::DateFormat::kFull, icu::DateFormat::kLong,
        icu::DateFormat::kMedium, icu::DateFormat::kShort};
    for (std::size_t i = 0; i < 4; ++i) {
        record.datePatterns[i] = picture(std::unique_ptr<icu::DateFormat>(
            icu::DateFormat::createDateInstance(styles[i], gregorian)));
        record.timePatterns[i] = picture(std::unique_ptr<icu::DateFormat>(
            icu::DateFormat::createTimeInstance(styles[i], gregorian)));
    }

    using Symbols = icu::DecimalFormatSymbols;
    const Symbols numbers(locale, error);
    // This covers the symbols of dates, too, as they were given the same error variable.
    check(error);
    // The order is decimal point, group separator, percent sign, minus sign and zero. The minus is
    // the ASCII one whatever ICU has.
    record.numberSymbols = {numberSymbol(numbers, Symbols::kDecimalSeparatorSymbol),
        numberSymbol(numbers, Symbols::kGroupingSeparatorSymbol),
        numberSymbol(numbers, Symbols::kPercentSymbol), "-",
        numberSymbol(numbers, Symbols::kZeroDigitSymbol)};
    if (withPointsInAmounts.find(" " + localeName + " ") != std::string_view::npos)
        record.numberSymbols[1] = ".";
    // ICU gives only this pattern. makeSparse sets those for currency and percent at 1 and 2 from
    // the tables above.
    record.numberPatterns[0] = numericPicture(locale);

    char16_t code[4] = {};
    // This fails for a locale without a country, which is expected, so the error isn't checked.
    // The call has to come after the last check for that reason.
    ucurr_forLocale(localeName.c_str(), code, 4, &error);
    if (U_FAILURE(error)) // a language
        record.currency = {"¤", "XXX"};
    else
        record.currency = {name(numbers.getConstSymbol(Symbols::kCurrencySymbol)), toUTF8(code)};
    return record;
}

// Calls the function with the name of each field and the field of each record.
template <class Function, class... Records> void eachField(Function function, Records&... records)
{
    // The order must be that in which LocaleRecord declares the fields, since write makes
    // designated initializers of them, for which C++ demands it. A field left out here would be
    // neither compared, inherited nor written.
    function("monthNames", records.monthNames...);
    function("monthAbbrs", records.monthAbbrs...);
    function("dayNames", records.dayNames...);
    function("dayAbbrs", records.dayAbbrs...);
    function("meridiemNames", records.meridiemNames...);
    function("eraNames", records.eraNames...);
    function("datePatterns", records.datePatterns...);
    function("timePatterns", records.timePatterns...);
    function("numberPatterns", records.numberPatterns...);
    function("patternLetters", records.patternLetters...);
    function("numberSymbols", records.numberSymbols...);
    function("currency", records.currency...);
}

std::string parentOf(const std::string& locale)
{
    // Cuts off one part at a time: az_Cyrl_AZ, az_Cyrl, az, root. "root" is its own parent, so
    // whoever climbs up must stop there.
    const std::size_t separator = locale.rfind('_');
    return separator == locale.npos ? "root" : locale.substr(0, separator);
}

// Collects the records by locale, each without what it inherits; an empty text means that the
// parent's is to be used. Being a map, it writes them sorted by name, whatever the order in which
// they were added.
class Table {
public:
    void add(const std::string& locale)
    {
        // Parents are asked for again by each of their children.
        if (records_.contains(locale))
            return;
        Record record;
        const auto fixed = std::ranges::find(fixedRecords, locale, &LcDataRecord::name);
        if (fixed != std::end(fixedRecords))
            eachField(
                [](const char*, auto& to, const auto& from) {
                    // A null text becomes an empty one, so that resolve fills it from the parent.
                    // write turns it back into nullptr.
                    std::ranges::transform(
                        from, to.begin(), [](const char* text) { return text ? text : ""; });
                },
                record, fixed->texts);
        else
            record = makeSparse(locale);
        records_[locale] = record;
    }

    void write(std::ostream& out) const
    {
        out << "// Written by main.cpp.\n";
        for (const auto& [locale, record] : records_) {
            out << "{\"" << locale << "\", {";
            const char* separator = "";
            eachField(
                [&](const char* field, const auto& texts) {
                    // Empty texts at the end are left out, as the rest of an array is null anyway.
                    // Those between others must be written to keep the index of what follows. A
                    // field without texts is left out altogether.
                    std::size_t count = texts.size();
                    while (count && texts[count - 1].empty())
                        --count;
                    if (!count)
                        return;
                    out << separator << '.' << field << " = {";
                    for (std::size_t i = 0; i < count; ++i)
                        out << (i ? ", " : "") << (texts[i].empty() ? "nullptr" : quoted(texts[i]));
                    out << '}';
                    separator = ", ";
                },
                record);
            out << "}},\n";
        }
    }

private:
    // What the locale has otherwise than its parents. Where ICU sees no difference to the parent
    // there is none here either, though the parent's text may be an older one. Names and symbols
    // belong together, each pattern stands alone.
    Record makeSparse(const std::string& locale)
    {
        const std::string parent = parentOf(locale);
        // resolve needs the parent's record in the table, so this can't come later.
        add(parent);
        const Record inherited = resolve(parent);
        // Directly below "root" there is nothing of ICU to compare with, and only texts equal to
        // the fixed root record are dropped.
        const Record icuParent = parent == "root" ? Record{} : readICU(parent);
        Record record = readICU(locale);
        record.numberPatterns[1]
            = parent == "root" ? "$ z,zz9.99" : patternOf(currencyPatterns, locale);
        record.numberPatterns[2] = patternOf(percentPatterns, locale);
        eachField(
            [&](std::string_view field, auto& texts, const auto& ofParent,
                const auto& ofICUParent) {
                // Say the parent has X and B here but A and B in ICU, and the locale has A and C.
                // Dropping A as unchanged would mix the parent's X with the new C, so once one
                // name differs, A is kept as well. A pattern in the place of A would be dropped.
                const bool isWhole = !field.ends_with("Patterns") && texts != ofICUParent;
                for (std::size_t i = 0; i < texts.size(); ++i)
                    if (texts[i] == ofParent[i] || (texts[i] == ofICUParent[i] && !isWhole))
                        texts[i].clear();
            },
            record, inherited, icuParent);
        return record;
    }

    Record resolve(const std::string& locale)
    {
        // Throws if the locale hasn't been added.
        Record result = records_.at(locale);
        // The recursion ends at "root". eachField takes its records by reference and can't take a
        // temporary one, so the parent's is held by a pointer that lives until the call is over.
        if (locale != "root")
            eachField(
                [](const char*, auto& texts, const auto& inherited) {
                    for (std::size_t i = 0; i < texts.size(); ++i)
                        if (texts[i].empty())
                            texts[i] = inherited[i];
                },
                result, std::as_const(*std::make_unique<Record>(resolve(parentOf(locale)))));
        return result;
    }

    // With the characters escaped that nobody would see.
    static std::string quoted(const std::string& text)
    {
        std::string result = "\"";
        const icu::UnicodeString characters = icu::UnicodeString::fromUTF8(text);
        for (int i = 0; i < characters.length(); ++i) {
            const char16_t c = characters[i];
            char escape[8];
            // A backslash, "u", four digits and the final zero take seven of the eight bytes.
            std::snprintf(escape, sizeof escape, "\\u%04x", c);
            const bool isVisible = c != 0xA0 && (c < 0x2000 || c > 0x200F);
            result += isVisible ? toUTF8(icu::UnicodeString(c)) : escape;
        }
        return result + '"';
    }

    std::map<std::string, Record> records_;
};

}

int main()
{
    const std::set<std::string_view> withoutData{"x", "ro_MD", "ru_MD"};
    Table table;
    // The root comes first, since every language is compared with it.
    table.add("root");
    table.add("en_US_POSIX");
    for (const IdRecord& id : ids)
        if (!withoutData.contains(id.name))
            table.add(id.name);
    table.write(std::cout);
}
