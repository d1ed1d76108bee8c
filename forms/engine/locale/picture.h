#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <cstddef>
#include <optional>
#include <vector>

// Picture clauses: how a form shows a value and reads it back, as in "num{zzz,zz9.99}",
// "date(fr_FR){DD MMMM YYYY}" or "null{'n/a'}|num{9.99}". A picture without a clause, "zz9.99", is
// taken for what its symbols say. Values are in canonical form: "-1234.5", "2024-05-17",
// "10:20:30.123", a date and a time joined by "T", or plain text; a null value differs from an
// empty one.
//
// A locale that the picture names comes before the given one.
class xqPicture {
public:
    struct Result {
        xqString text;
        bool isMatch = false; // an alternative of the picture could be used
    };
    // The value as the first alternative that can shows it; empty when none can. An empty picture
    // leaves the value as it is, without a match. A picture that mixes categories ("num{9}
    // text{X}") raises EngineError::notSupported.
    static Result format(
        const xqLocaleFallbackList& locale, const xqString& value, const xqString& picture);
    // The value that the text stands for; empty when no alternative fits. What a "null" alternative
    // matches gives null, as does a picture with an open quote. Otherwise as format.
    static Result parse(
        const xqLocaleFallbackList& locale, const xqString& text, const xqString& picture);

    // The same for a picture whose category is known, without alternatives and "\u0041" escapes.
    // Nothing when value and picture don't fit.
    using Text = std::optional<xqString>;
    static Text formatNull(
        const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text formatZero(
        const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text formatNum(
        const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text formatText(
        const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale);
    // Times are shown in the machine's zone, or else in GMT.
    static Text formatDate(
        const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text formatTime(const xqString& value, const xqString& picture,
        const xqLocaleFallbackList& locale, bool isLocal = true);

    static Text parseNull(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text parseZero(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text parseNum(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text parseText(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text parseDate(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    static Text parseTime(const xqString& text, const xqString& picture,
        const xqLocaleFallbackList& locale, bool isLocal = true);

    // A picture with a date clause and a time clause, taken apart.
    struct DateTimeParts {
        xqString date;
        xqString time;
        bool isTimeFirst = false;
        // The literals around the two, as a text has them.
        xqString before;
        xqString between;
        xqString after;
    };
    static Text formatDateTime(const xqString& value, const DateTimeParts& parts,
        const xqLocaleFallbackList& locale, bool isLocal = true);
    static Text parseDateTime(const xqString& text, const DateTimeParts& parts,
        const xqLocaleFallbackList& locale, bool isLocal = true);

    // What a picture is for. All are false for a malformed one; an empty picture is a number, date,
    // time and text picture.
    static bool isNull(const xqString& picture);
    static bool isZero(const xqString& picture);
    static bool isNum(const xqString& picture);
    static bool isDate(const xqString& picture);
    static bool isTime(const xqString& picture);
    static bool isText(const xqString& picture);
    static std::optional<DateTimeParts> isDateTime(const xqString& picture);
    static bool isEmptyBodyClause(const xqString& picture); // "num{}", which shows empty values
    static bool isCompound(const xqString& picture); // clauses of several categories

    // The locale that the clauses of a category name, which may be none. Nothing for a picture that
    // has other clauses, more than one locale or a predefined name ("date.short{}").
    static Text getClauseLocale(const xqString& picture, const xqString& category);

    // What stands between the "|"s. Nothing when a quote stays open.
    static std::optional<std::vector<xqString>> splitAlternatives(const xqString& picture);
    static xqString unescape(const xqString& alternative);

    struct Clause {
        xqString category; // with the predefined name, if it has one: "date.short"
        xqString locale; // the one it names, else the given one's name
        xqString body; // of a predefined name, the locale's pattern
        std::size_t end = 0; // behind its "}"
    };
    // The clause that begins there; nothing when there is none or it is malformed.
    static std::optional<Clause> parseClause(
        const xqString& picture, std::size_t start, const xqLocaleFallbackList& locale);
    // The whole picture as one: the last clause's category and locale, and all bodies and literals
    // in one body. The body of a picture of another category than the given one is the picture
    // itself; so plain pictures are used as they are. Nothing when a clause of the category is
    // malformed.
    static std::optional<Clause> resolve(
        const xqString& picture, const xqString& category, const xqLocaleFallbackList& locale);
};

// The place of the radix point among the characters of a numeric picture, in the picture's own
// locale or else the given one. Nothing when it has none, or the picture is for something else.
std::optional<std::int32_t> FindPictureRadix(
    const xqString& picture, const xqLocaleFallbackList& locale);
