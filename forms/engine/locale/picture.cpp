/*
 * Turns canonical values into text and back by the alternatives of a picture, tried from left to
 * right until one fits. findAlternatives splits, unescapes and classifies a picture and remembers
 * the outcome; format and parse then choose a method by the Kind of each alternative. These
 * methods get body and locale from resolveBody and leave the reading and writing to the LcNumber,
 * LcText, LcDate and LcTime classes. An empty optional from them means that the next alternative
 * is tried, while one that holds an empty or null string is a match.
 */
#include "forms/engine/locale/picture.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/locale/lc_date_time.h"
#include "forms/engine/locale/lc_number.h"
#include "forms/engine/locale/lc_text.h"
#include "forms/engine/locale/picture_items.h"
#include "forms/engine/locale/picture_memory.h"

// Values by picture clauses.

namespace {

using Text = xqPicture::Text;

struct Kind {
    enum { number, null, zero, dateTime, date, time, text, compound, none } category;
    xqPicture::DateTimeParts parts; // of a date and time
};

Kind classify(const xqString& picture)
{
    // The order decides where several tests hold. Quoted text alone, such as "'n/a'", passes as a
    // number, a date, a time and a text, and is taken for a number.
    if (xqPicture::isNum(picture))
        return {Kind::number};
    if (xqPicture::isNull(picture))
        return {Kind::null};
    if (xqPicture::isZero(picture))
        return {Kind::zero};
    if (auto parts = xqPicture::isDateTime(picture))
        return {Kind::dateTime, std::move(*parts)};
    if (xqPicture::isDate(picture))
        return {Kind::date};
    if (xqPicture::isTime(picture))
        return {Kind::time};
    if (xqPicture::isText(picture))
        return {Kind::text};
    // Asked last, because isCompound doesn't compare the categories of the clauses: it holds for
    // "date{DD}" too.
    return {xqPicture::isCompound(picture) ? Kind::compound : Kind::none};
}

struct Alternative {
    xqString picture; // without escapes
    Kind kind;
};
using Alternatives = std::optional<std::vector<Alternative>>;

// Nothing when a quote stays open.
std::shared_ptr<const Alternatives> findAlternatives(const xqString& picture)
{
    // An optional with an empty list, not an empty optional: parse then gives an empty text, where
    // for an open quote it gives null.
    if (picture.length() > maxPictureLength)
        return std::make_shared<const Alternatives>(std::in_place);
    // One memory serves all locales, for neither splitting nor classifying depends on one.
    static PictureMemory<Alternatives> memory;
    return memory.get(picture, [](const xqString& picture) {
        const auto texts = xqPicture::splitAlternatives(picture);
        if (!texts)
            return Alternatives();
        Alternatives alternatives(std::in_place);
        for (const xqString& text : *texts) {
            const xqString alternative = xqPicture::unescape(text);
            alternatives->push_back({alternative, classify(alternative)});
        }
        return alternatives;
    });
}

// The cases that call this have no break and rely on its not returning.
[[noreturn]] void refuseCompound(const char* operation)
{
    ThrowEngineMessage(xqMessage::collecting(EngineError::notSupported).addParam(operation));
}

// An empty text from a formatter counts as a failure, so that the next alternative gets its turn.
Text unlessEmpty(xqString text)
{
    return text.isEmpty() ? Text() : Text(std::move(text));
}

// What a picture of a known category says, and the locale that it says it in.
struct Body {
    xqString picture;
    xqLocaleFallbackList locale;
};
std::optional<Body> resolveBody(
    const xqString& picture, const xqString& category, const xqLocaleFallbackList& locale)
{
    auto clause = xqPicture::resolve(picture, category, locale);
    if (!clause)
        return std::nullopt;
    return Body{std::move(clause->body),
        clause->locale == locale.getName() ? locale : locale.withName(clause->locale)};
}

Text formatNumber(const xqString& value, const Body& body)
{
    return unlessEmpty(LcNumber(value, body.locale).format(body.picture).text);
}

std::optional<LcNumber> parseNumber(const xqString& text, const xqString& picture,
    const xqString& category, const xqLocaleFallbackList& locale)
{
    // The category decides only how resolve treats a malformed clause; the body is read as a
    // numeric picture even for "null" and "zero".
    const auto body = resolveBody(picture, category, locale);
    return body ? LcNumber::parse(text, body->picture, body->locale) : std::nullopt;
}

xqString writeCanonical(const LcDate& date)
{
    // Made anew from the day number, so that the locale in which the text was read has no say in
    // the canonical form.
    return LcDate(date.getDayNumber()).format(GetISODatePicture());
}

// Whole, in plain digits: scripts read it by one picture, whatever the time.
xqString writeCanonical(const LcTime& time)
{
    const xqString picture = time.getMillisecond() > 0 ? "HH:MM:SS.FFF"_xq : "HH:MM:SS"_xq;
    return time.withLocale(xqLocaleFallbackList::getDefault()).format(picture);
}

std::optional<LcDate> readDate(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "date"_xq, locale);
    return body ? LcDate::parse(text, body->picture, body->locale) : std::nullopt;
}

std::optional<LcTime> readTime(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale, bool isLocal)
{
    const auto body = resolveBody(picture, "time"_xq, locale);
    auto time = body ? LcTime::parse(text, body->picture, body->locale) : std::nullopt;
    if (time && isLocal)
        time->setLocalZone();
    return time;
}

}

// Null and empty values are settled before the other categories count. With
// "null{'n/a'}|num{9.99}" a null value goes to the first alternative, while "5" gets nothing from
// it and moves on to the second. An empty value is matched only by a clause with an empty body,
// such as "num{}".
xqPicture::Result xqPicture::format(
    const xqLocaleFallbackList& locale, const xqString& value, const xqString& picture)
{
    if (picture.isEmpty())
        return {value};
    const auto formatBy = [&](const xqString& alternative, const Kind& kind) -> Text {
        if (value.isNull())
            return kind.category == Kind::null ? formatNull(value, alternative, locale) : Text();
        if (value.isEmpty())
            return isEmptyBodyClause(alternative) ? Text(xqString::getEmpty()) : Text();
        switch (kind.category) {
        case Kind::number:
            return formatNum(value, alternative, locale);
        case Kind::zero:
            return formatZero(value, alternative, locale);
        case Kind::dateTime:
            return formatDateTime(value, kind.parts, locale);
        case Kind::date:
            return formatDate(value, alternative, locale);
        case Kind::time:
            return formatTime(value, alternative, locale);
        case Kind::text:
            return formatText(value, alternative, locale);
        case Kind::compound:
            refuseCompound("xqPicture::formatCompound");
        case Kind::null:
        case Kind::none:
            break;
        }
        return {};
    };
    if (const auto alternatives = findAlternatives(picture); *alternatives)
        for (const Alternative& alternative : **alternatives)
            if (Text text = formatBy(alternative.picture, alternative.kind))
                return {std::move(*text), true};
    return {xqString::getEmpty()};
}

// An empty text is not settled beforehand as in format, but goes to the alternatives like any
// other. A match may hold null: the optional is then set and its string is null, which ends the
// search with isMatch true.
xqPicture::Result xqPicture::parse(
    const xqLocaleFallbackList& locale, const xqString& text, const xqString& picture)
{
    if (picture.isEmpty() || text.isNull())
        return {text};
    const auto parseBy = [&](const xqString& alternative, const Kind& kind) -> Text {
        switch (kind.category) {
        case Kind::number:
            return parseNum(text, alternative, locale);
        case Kind::null:
            return parseNull(text, alternative, locale);
        case Kind::zero:
            return parseZero(text, alternative, locale);
        case Kind::dateTime:
            return parseDateTime(text, kind.parts, locale);
        case Kind::date:
            return parseDate(text, alternative, locale);
        case Kind::time:
            return parseTime(text, alternative, locale);
        case Kind::text:
            return parseText(text, alternative, locale);
        case Kind::compound:
            refuseCompound("xqPicture::parseCompound");
        case Kind::none:
            break;
        }
        return {};
    };
    const auto alternatives = findAlternatives(picture);
    if (!*alternatives)
        return {};
    for (const Alternative& alternative : **alternatives)
        if (Text value = parseBy(alternative.picture, alternative.kind))
            return {std::move(*value), true};
    return {xqString::getEmpty()};
}

// Null has no number to format, so zero is formatted in its place and the literals of the body can
// appear. "null{}" matches too, with an empty text.
Text xqPicture::formatNull(
    const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "null"_xq, locale);
    if (!value.isNull() || !body)
        return {};
    return body->picture.isEmpty() ? xqString::getEmpty()
                                   : formatNumber(xqString::getZero(), *body);
}

// The value is compared as text, so a zero spelled otherwise than getZero() is no match; parseZero
// compares the number instead. An empty body gives an empty text that still counts as a match.
Text xqPicture::formatZero(
    const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "zero"_xq, locale);
    if (value != xqString::getZero() || !body)
        return {};
    return body->picture.isEmpty() ? xqString::getEmpty() : formatNumber(value, *body);
}

Text xqPicture::formatNum(
    const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "num"_xq, locale);
    return body && !value.isNull() ? formatNumber(value, *body) : Text();
}

Text xqPicture::formatText(
    const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "text"_xq, locale);
    return body ? unlessEmpty(LcText(value).format(body->picture)) : Text();
}

Text xqPicture::formatDate(
    const xqString& value, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "date"_xq, locale);
    if (!body)
        return {};
    // A time behind the date may move it to the day before or after.
    return unlessEmpty(
        LcDateTime::fromISO(value, body->locale, body->locale).date.format(body->picture));
}

Text xqPicture::formatTime(const xqString& value, const xqString& picture,
    const xqLocaleFallbackList& locale, bool isLocal)
{
    const auto body = resolveBody(picture, "time"_xq, locale);
    auto time = body ? LcTime::parseISO(value, body->locale) : std::nullopt;
    if (!time)
        return {};
    if (isLocal)
        time->setLocalZone();
    return unlessEmpty(time->format(body->picture));
}

// Each half is resolved by itself, as its clause may name its own locale. Both must be read and
// both must give text, for half a result would count as a match and keep later alternatives from
// being tried.
Text xqPicture::formatDateTime(const xqString& value, const DateTimeParts& parts,
    const xqLocaleFallbackList& locale, bool isLocal)
{
    const auto dateBody = resolveBody(parts.date, "date"_xq, locale);
    const auto timeBody = resolveBody(parts.time, "time"_xq, locale);
    if (!dateBody || !timeBody)
        return {};
    std::optional<LcDate> date;
    std::optional<LcTime> time;
    // The canonical "2024-05-17T10:20:30" is cut at the first "T". A value with a space instead is
    // read by the short patterns of the given locale; one with neither leaves both halves empty
    // and fails below.
    if (const auto separator = value.findChar('T')) {
        date = LcDate::parseISO(value.substring(0, *separator), dateBody->locale);
        time = LcTime::parseISO(value.substring(*separator + 1), timeBody->locale);
    } else if (const auto space = value.findChar(' ')) {
        // The place of "short" in the list that findStyle searches.
        constexpr std::int32_t shortStyle = 1;
        date = LcDate::parse(
            value.substring(0, *space), locale.getDatePattern(shortStyle), dateBody->locale);
        time = LcTime::parse(
            value.substring(*space + 1), locale.getTimePattern(shortStyle), timeBody->locale);
    }
    if (!date || !time)
        return {};
    // Set before MoveToZone gets the time, for the zone may put the date on the day before or
    // after.
    if (isLocal)
        time->setLocalZone();

    const xqString dateText = MoveToZone(*date, *time).format(dateBody->picture);
    const xqString timeText = time->format(timeBody->picture);
    if (dateText.isEmpty() || timeText.isEmpty())
        return {};
    xqString result = parts.before;
    result.append(parts.isTimeFirst ? timeText : dateText).append(parts.between);
    return result.append(parts.isTimeFirst ? dateText : timeText).append(parts.after);
}

// The number itself doesn't matter, only that the text fits the body. The result is a set optional
// around a null string, not an empty optional.
Text xqPicture::parseNull(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    return parseNumber(text, picture, "null"_xq, locale) ? Text(xqString()) : Text();
}

// The value is compared after reading, so "0" and "0.00" alike give the one canonical zero where
// the body admits them.
Text xqPicture::parseZero(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto number = parseNumber(text, picture, "zero"_xq, locale);
    return number && number->getValue() == 0 ? Text(xqString::getZero()) : Text();
}

Text xqPicture::parseNum(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto number = parseNumber(text, picture, "num"_xq, locale);
    return number ? unlessEmpty(number->getText()) : Text();
}

Text xqPicture::parseText(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto body = resolveBody(picture, "text"_xq, locale);
    const auto value = body ? LcText::parse(text, body->picture) : std::nullopt;
    return value ? unlessEmpty(value->getText()) : Text();
}

Text xqPicture::parseDate(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto date = readDate(text, picture, locale);
    return date ? unlessEmpty(writeCanonical(*date)) : Text();
}

Text xqPicture::parseTime(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale, bool isLocal)
{
    const auto time = readTime(text, picture, locale, isLocal);
    return time ? unlessEmpty(writeCanonical(*time)) : Text();
}

// The text doesn't say where its first half ends, so the outer literals are taken off and the
// places where the middle literal stands are tried from the left. The first at which both halves
// can be read wins. In "17 May 2024 10:20", with a space between, these places are 2, 6 and 11;
// only at 11 is the first half the whole date.
Text xqPicture::parseDateTime(const xqString& text, const DateTimeParts& parts,
    const xqLocaleFallbackList& locale, bool isLocal)
{
    constexpr std::size_t longestText = 4096; // of a date and a time; every place may be tried
    const std::size_t start = parts.before.length();
    // The length is compared with the sum, lest the two literals share characters: "at h" begins
    // with "at " and ends with " h", but has 4 characters where 5 are needed.
    if (text.length() > longestText || text.length() < start + parts.after.length()
        || !text.view().starts_with(parts.before) || !text.view().ends_with(parts.after))
        return {};
    const std::size_t end = text.length() - parts.after.length();

    // With the literal between the two at the position.
    const auto parseAt = [&](std::size_t position) -> Text {
        // The test against the end comes first, so that the middle literal can't run into the last
        // one.
        const std::size_t next = position + parts.between.length();
        if (next > end || text.view().substr(position, next - position) != parts.between.view())
            return {};
        const xqString first = text.substring(start, position - start);
        const xqString second = text.substring(next, end - next);
        const auto date = readDate(parts.isTimeFirst ? second : first, parts.date, locale);
        const auto time = date
            ? readTime(parts.isTimeFirst ? first : second, parts.time, locale, isLocal)
            : std::nullopt;
        if (!time)
            return {};
        xqString result = writeCanonical(MoveToZone(*date, *time));
        return result.append("T").append(writeCanonical(*time));
    };

    // The end itself is included, for the middle literal and the second half may both be empty.
    for (std::size_t position = start; position <= end; ++position)
        if (Text result = parseAt(position))
            return result;
    return {};
}
