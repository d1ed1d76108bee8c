#pragma once

#include "forms/engine/locale/locale_data.h"
#include "forms/engine/locale/locale_id.h"

#include <cstdint>
#include <optional>
#include <vector>

enum class NumberStyle : std::int32_t { integer, decimal, currency, percent }; // others are decimal

struct NumberPictureOptions {
    bool hasGroups = false;
    bool padsFraction = false; // with zeros, up to the precision
    bool keepsRadix = false; // also for a precision of 0
    bool keepsFraction = false; // as the locale's pattern has it
    std::optional<std::uint8_t> precision; // by default that of the locale's pattern
    bool isExactPrecision = false; // else a high one gives way to the digits before it
    std::uint8_t digitCount = 18; // at most, before and after the radix point
};

// How a date-time pattern holds its date and its time.
enum class DateTimeForm {
    plain, // "MMM D, YYYY h:MM:SS A"
    clauses, // "date{MMM D, YYYY} time{h:MM:SS A}"
};

// A locale with all that is known of it: the data that the form defines and that the engine has, of
// the locale itself, then of its parents ("de_CH", "de", "root"). It is made for any name at all,
// as "root" has everything. Making one costs some look-ups; copying it costs nothing, and its texts
// are shared, not copied.
//
// Whatever formats or reads values takes one of these, made of the name alone or, where a form is
// at hand, of XFANode::resolveLocale, which knows the form's own locales.
class xqLocaleFallbackList {
public:
    xqLocaleFallbackList() // of the empty name, which for values means the user's own locale
        : xqLocaleFallbackList(xqString())
    {
    }
    xqLocaleFallbackList(const xqString& name, xqRef<const xqLocaleSet> formLocales = {});
    xqLocaleFallbackList(const char* name)
        : xqLocaleFallbackList(xqString(name))
    {
    }
    static const xqLocaleFallbackList& getDefault(); // "en_US"

    // Another locale of the same form, as a picture clause names one.
    xqLocaleFallbackList withName(const xqString& name) const;
    // The one by which numbers, dates and times are written and read: the user's own for an empty
    // name and "en_US" for an unknown one.
    xqLocaleFallbackList forValues() const;

    const xqString& getName() const { return chain_->name; } // normalised; null when it was
    // The id of the name as a whole; 0 when it is empty or unknown.
    xqLocaleId getId() const { return chain_->id; }

    // Empty for an index out of range.
    xqString getMonthName(std::size_t month) const; // 0 is January
    xqString getMonthAbbr(std::size_t month) const;
    xqString getDayName(std::size_t day) const; // 0 is Sunday
    xqString getDayAbbr(std::size_t day) const;
    xqString getMeridiemName(std::size_t index) const; // AM, PM
    xqString getEraName(std::size_t index) const; // before and in the common era

    // Pictures. Of the styles 1 is short, 2 medium, 3 long and 4 full; any other is medium.
    xqString getDatePattern(std::int32_t style) const;
    xqString getTimePattern(std::int32_t style) const;
    xqString getDateTimePattern(std::int32_t style, DateTimeForm form) const;
    // Written in the letters that users of the locale know: "tt.MM.jjjj". Not for formatting.
    xqString getLocalDatePattern(std::int32_t style) const;
    xqString getLocalTimePattern(std::int32_t style) const;

    xqString getNumberPattern(std::size_t index) const; // decimal, currency, percent
    // The picture of a number style, wide enough for any number of the digits.
    xqString getNumberPicture(NumberStyle style, const NumberPictureOptions& options) const;

    xqString getDecimalSymbol() const;
    xqString getGroupingSymbol() const;
    xqString getPercentSymbol() const;
    xqString getMinusSymbol() const;
    xqString getPlusSymbol() const { return "+"_xq; }
    char32_t getZeroDigit() const; // the other nine follow it
    xqString getCurrencySymbol() const;
    xqString getCurrencyCode() const; // ISO 4217
    // The characters behind the first decimal symbol of a number; 0 without one.
    std::size_t countFractionDigits(const xqString& number) const;

    // In order of preference.
    std::vector<xqString> getTypefaces() const;

private:
    struct Entry { // one of both
        std::shared_ptr<const LcRuntimeDataRecord> ofForm;
        const LcDataRecord* builtin = nullptr;
    };
    struct Chain : xqObjImpl {
        xqString name;
        xqLocaleId id;
        xqRef<const xqLocaleSet> formLocales;
        std::vector<Entry> entries;
    };
    template <class Field> xqString find(Field field, std::size_t index = 0) const;
    xqString getPatternLetters() const;

    xqRef<const Chain> chain_;
};
