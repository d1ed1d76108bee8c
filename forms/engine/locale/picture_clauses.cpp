/*
 * Reads the grammar of picture clauses: where a clause ends, what category it has and whether its
 * body holds only symbols of that category. readSyntax takes a clause apart by shape, and
 * readClause also asks for a known category and predefined name. Questions such as isNum walk the
 * picture with matchesSymbols; parseClause and resolve put the locale's patterns in place of
 * predefined names; DateTimeSplitter cuts a picture into a date, a time and the literals around
 * them. Positions are offsets into the text. The parts of a WrittenClause are views, so the
 * picture must outlive them.
 */
#include "forms/engine/base/digits.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_number.h"
#include "forms/engine/locale/lc_text.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/engine/locale/picture.h"
#include "forms/engine/locale/picture_items.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <string>

// The grammar of picture clauses, and what it says of a picture.

namespace {

// Outside of clauses they stand for themselves.
bool isLiteral(char32_t c)
{
    return ContainsPictureChar("\"' ,-./:?+*$()"_xq, c);
}

// The position moves from behind an opening quote to behind the closing one, or to the end when it
// is missing. False for a literal that is empty.
bool skipQuoted(std::string_view text, std::size_t& position)
{
    // In "it''s'" the quote at 2 is followed by another, so the search goes on from 4 and stops at
    // 5; the position becomes 6. A single quote found at the very start closes an empty literal.
    // The minimums keep the offsets within the text when the closing quote is missing, for substr
    // throws beyond the end.
    for (std::size_t next = position;; next += 2) {
        next = std::min(text.find('\'', next), text.size());
        if (text.substr(std::min(next + 1, text.size())).starts_with('\''))
            continue; // a doubled quote
        if (next == position)
            return false;
        position = std::min(next + 1, text.size());
        return true;
    }
}

// A clause as it is written: category.name(locale){body}. The parts are pieces of the picture.
struct WrittenClause {
    // The pointer tells a missing name from an empty one: "date.{}" has a name of no length, which
    // readClause then refuses.
    bool isPredefined() const { return name.data() != nullptr; }

    std::string_view category;
    std::string_view name; // of a predefined picture, in place of the body; no data without one
    std::string_view locale;
    std::string_view body;
    std::size_t bodyStart = 0;
    std::size_t end = 0;
};

// Checks the shape alone: any run of letters passes as a category, so callers have to compare it
// themselves.
std::optional<WrittenClause> readSyntax(const xqString& picture, std::size_t start)
{
    const std::string_view text = picture;
    std::size_t position = start;
    std::size_t next = start;
    // The second position runs one character ahead. For "num{9}" it has passed the "{" when the
    // loop ends, while the first stays at 3, behind the last letter.
    while (IsLetterOrMark(picture.nextCodePoint(next)))
        position = next;
    if (position == start || position >= text.size())
        return std::nullopt;

    WrittenClause clause;
    clause.category = text.substr(start, position - start);
    // Skips the character at the position and stops on one of the ends: from ".short(fr_FR){}" it
    // takes "short" and stays on the "(". When no end is found the position is that of the text's
    // end, and the test for "{" below fails.
    const auto takeUntil = [&](const char* ends) {
        const std::size_t from = position + 1;
        position = std::min(text.find_first_of(ends, from), text.size());
        return text.substr(from, position - from);
    };
    if (text[position] == '.')
        clause.name = takeUntil("({");
    if (text.substr(position).starts_with('(')) {
        clause.locale = takeUntil(")");
        position = std::min(position + 1, text.size());
    }
    if (!text.substr(position).starts_with('{'))
        return std::nullopt;
    clause.bodyStart = ++position;
    // A "}" between quotes doesn't end the clause: "text{'}'X}" has the body "'}'X". The increment
    // puts the position behind the opening quote, as skipQuoted expects. An empty literal makes
    // the whole clause malformed.
    while (position < text.size() && text[position] != '}')
        if (text[position++] == '\'' && !skipQuoted(text, position))
            return std::nullopt;
    if (position == text.size())
        return std::nullopt;
    clause.body = text.substr(clause.bodyStart, position - clause.bodyStart);
    clause.end = position + 1;
    return clause;
}

std::optional<std::int32_t> findStyle(std::string_view name)
{
    constexpr std::array<std::string_view, 5> styles{"default", "short", "medium", "long", "full"};
    const auto found = std::ranges::find(styles, name);
    if (found == styles.end())
        return std::nullopt;
    // The place in the list is the style number that the locale's pattern functions take: "short"
    // is 1.
    return static_cast<std::int32_t>(found - styles.begin());
}

std::optional<NumberStyle> findNumberStyle(std::string_view name)
{
    constexpr std::array<std::string_view, 4> styles{"integer", "decimal", "currency", "percent"};
    const auto found = std::ranges::find(styles, name);
    if (found == styles.end())
        return std::nullopt;
    // The place in the list becomes the enumerator, so the two must keep the same order.
    return static_cast<NumberStyle>(found - styles.begin());
}

// The clause that begins there, if its category and its predefined name are known.
std::optional<WrittenClause> readClause(const xqString& picture, std::size_t start)
{
    constexpr std::string_view categories[]
        = {"num", "text", "date", "time", "null", "zero", "datetime"};
    const std::string_view rest = picture.view().substr(std::min(start, picture.length()));
    // Tells most texts apart at once: this is asked at every letter of a picture.
    if (std::ranges::none_of(categories, [=](auto category) { return rest.starts_with(category); }))
        return std::nullopt;
    auto clause = readSyntax(picture, start);
    // The test above lets longer words through: "dates{D}" begins with "date", but only an exact
    // category is accepted here.
    if (!clause || std::ranges::find(categories, clause->category) == std::end(categories))
        return std::nullopt;

    const std::string_view category = clause->category;
    // A name means nothing for these and is dropped, so "text.short{X}" counts as "text{X}".
    if (category == "null" || category == "zero" || category == "text")
        clause->name = {};
    // A datetime is accepted only with a name. For the others a name is optional, but must come
    // from the list of their kind: "num.percent{}" passes, "num.short{}" doesn't.
    const bool isKnown = !clause->isPredefined() ? category != "datetime"
        : category == "num"                      ? findNumberStyle(clause->name).has_value()
                                                 : findStyle(clause->name).has_value();
    return isKnown ? clause : std::nullopt;
}

// The name must have passed readClause, since the style is used unchecked. Integers and
// percentages get a precision of 0, so keepsFraction counts only for the decimal and currency
// styles.
xqString expandNumber(std::string_view name, const xqLocaleFallbackList& locale, bool keepsFraction)
{
    const NumberStyle style = *findNumberStyle(name);
    if (style == NumberStyle::integer || style == NumberStyle::percent)
        return locale.getNumberPicture(style, {.hasGroups = true, .precision = 0});
    return locale.getNumberPicture(
        style, {.hasGroups = true, .keepsFraction = keepsFraction, .isExactPrecision = true});
}

xqString expandDateOrTime(const WrittenClause& clause, const xqLocaleFallbackList& locale)
{
    const std::int32_t style = *findStyle(clause.name);
    return clause.category == "date" ? locale.getDatePattern(style) : locale.getTimePattern(style);
}

// Where it is asked for, a clause without a locale is in that of its surroundings.
xqLocaleFallbackList localeOf(const WrittenClause& clause, const xqLocaleFallbackList& locale)
{
    if (!clause.locale.empty())
        return locale.withName(xqString(clause.locale));
    return locale.getName().isEmpty() ? locale.withName(GetDefaultLocaleName()) : locale;
}

// What a category's pictures are made of; null when it has no symbols of its own.
const xqString* findSymbols(std::string_view category)
{
    return category == "date" ? &GetDateSymbols()
        : category == "time"  ? &GetTimeSymbols()
        : category == "text"  ? &GetTextPictureSymbols()
        : category == "num"   ? &GetNumberPictureSymbols()
                              : nullptr;
}

// Predefined patterns hold no clauses, so neither do the bodies of clauses.
bool matchesSymbols(const xqString& picture, std::size_t position, std::size_t end,
    std::string_view category, bool isBody)
{
    const xqString* const symbols = findSymbols(category);
    if (!symbols)
        return false;
    // An empty range passes, which makes an empty picture fit each category that has symbols.
    while (position < end) {
        const std::size_t start = position;
        const char32_t c = picture.nextCodePoint(position);
        if (c == '\'') {
            if (!skipQuoted(picture, position))
                return false;
            continue;
        }
        if (isLiteral(c))
            continue;
        const auto clause = isBody ? std::nullopt : readClause(picture, start);
        // Only a clause of the same category is stepped over. The letters of another one are
        // tested as symbols: asked for a time, "date{DD}" fails at once, since "d" is not a time
        // symbol.
        if (clause && clause->category == category) {
            if (!clause->isPredefined()
                && !matchesSymbols(picture, clause->bodyStart, clause->end - 1, category, true))
                return false;
            position = clause->end;
            continue;
        }
        if (!ContainsPictureChar(*symbols, c))
            return false;
        if (category != "num")
            continue;
        // "CR" and "DB" are whole symbols.
        if (c == 'B' || c == 'b' || c == 'R' || c == 'r')
            return false;
        if (c == 'C' || c == 'c' || c == 'D' || c == 'd') {
            // The second letter must be in the same case, "CR" or "cr". Reading it moves the
            // position past it; otherwise the loop would meet the "R" alone and refuse the
            // picture. The test against the end keeps the reading within the body.
            const char32_t second = c == 'C' ? 'R' : c == 'c' ? 'r' : c == 'D' ? 'B' : 'b';
            if (position >= end || picture.nextCodePoint(position) != second)
                return false;
        }
    }
    return true;
}

bool matchesCategory(const xqString& picture, std::string_view category)
{
    return matchesSymbols(picture, 0, picture.length(), category, false);
}

// A predefined clause needs no look at its body, as readClause has checked its name. A datetime is
// refused because it stands for two categories, and null and zero clauses because they have no
// symbols.
bool hasValidBody(const xqString& picture, const WrittenClause& clause)
{
    if (clause.isPredefined())
        return clause.category != "datetime";
    return matchesSymbols(picture, clause.bodyStart, clause.end - 1, clause.category, true);
}

// A picture with a date and a time, from left to right.
class DateTimeSplitter {
public:
    // For one call on a new object: the pieces gather in pieces_ and are not cleared.
    std::optional<xqPicture::DateTimeParts> split(const xqString& picture);

private:
    struct Piece {
        std::string_view category; // none for literals
        std::string text;
    };
    bool readPieces(const xqString& picture);
    // In place of an earlier one of the category.
    void addClause(std::string_view category, const WrittenClause& clause)
    {
        // Literals have no category and stay. "date{DD}-date{MM} time{HH}" leaves "-", the second
        // date, a space and the time, so the "-" ends up before the date.
        std::erase_if(pieces_, [&](const Piece& piece) { return piece.category == category; });
        // Written out as a clause again, so that resolve can read it later;
        // "datetime.short(fr_FR){}" becomes "date.short(fr_FR){}" and "time.short(fr_FR){}".
        std::string text(category);
        if (clause.isPredefined())
            text.append(".").append(clause.name);
        if (!clause.locale.empty())
            text.append("(").append(clause.locale).append(")");
        text.append("{").append(clause.isPredefined() ? "" : clause.body).append("}");
        pieces_.push_back({category, std::move(text)});
    }

    std::vector<Piece> pieces_;
};

bool DateTimeSplitter::readPieces(const xqString& picture)
{
    for (std::size_t position = 0; position < picture.length();) {
        const std::size_t start = position;
        const char32_t c = picture.nextCodePoint(position);
        if (c == '\'' && !skipQuoted(picture, position))
            return false;
        // A quoted text is kept with its quotes, which split takes off. A bare "T" passes as well,
        // as in "date{YYYY-MM-DD}Ttime{HH:MM}".
        if (c == 'T' || isLiteral(c)) {
            pieces_.push_back({{}, std::string(picture.view().substr(start, position - start))});
            continue;
        }
        const auto clause = readClause(picture, start);
        if (!clause)
            return false;
        if (clause->category == "datetime") {
            addClause("date", *clause);
            pieces_.push_back({{}, " "});
            addClause("time", *clause);
            return true;
        }
        if ((clause->category != "date" && clause->category != "time")
            || !hasValidBody(picture, *clause))
            return false;
        addClause(clause->category, *clause);
        position = clause->end;
    }
    return true;
}

std::optional<xqPicture::DateTimeParts> DateTimeSplitter::split(const xqString& picture)
{
    if (picture.length() > maxPictureLength || !readPieces(picture))
        return std::nullopt;
    xqPicture::DateTimeParts parts;
    std::array<std::string, 3> literals;
    std::size_t clauses = 0;
    for (const Piece& piece : pieces_) {
        if (piece.category.empty()) {
            // The number of clauses so far chooses the literal: 0 before, 1 between, 2 after. It
            // can't pass 2, since addClause keeps one clause for each category.
            literals[clauses] += piece.text;
            continue;
        }
        ++clauses;
        (piece.category == "date" ? parts.date : parts.time)
            = xqString(std::string_view(piece.text));
        parts.isTimeFirst = piece.category == "date" && clauses == 2;
    }
    if (clauses < 2)
        return std::nullopt;
    xqString* const texts[] = {&parts.before, &parts.between, &parts.after};
    for (std::size_t i = 0; i < literals.size(); ++i) {
        // The literals are still in picture form here. Reading them as items gives the characters
        // that a text has, and an item is written as often as its count says.
        const auto items
            = ReadPictureItems(xqString(std::string_view(literals[i])), xqString::getEmpty());
        if (!items)
            return std::nullopt;
        *texts[i] = xqString::getEmpty();
        for (const PictureItem& item : *items)
            for (std::size_t count = item.count; count > 0; --count)
                texts[i]->appendCodePoint(item.written());
    }
    return parts;
}

// The UTF-16 unit of an escape, "\u0041"; nothing for any other text.
std::optional<char32_t> readEscape(std::string_view text)
{
    return text.starts_with("\\u") ? readHex(text.substr(2), 4) : std::nullopt;
}

}

std::optional<std::vector<xqString>> xqPicture::splitAlternatives(const xqString& picture)
{
    std::vector<xqString> alternatives;
    const std::string_view text = picture;
    std::size_t start = 0;
    bool isQuoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\'') {
            isQuoted = !isQuoted; // twice for a doubled quote
        } else if (text[i] == '|' && !isQuoted && i + 1 < text.size()) {
            // Braces aren't looked at, so a "|" within a body must be quoted to stay there. One at
            // the very end parts nothing: "9|" is a single alternative.
            alternatives.push_back(picture.substring(start, i - start));
            start = i + 1;
        }
    }
    if (isQuoted)
        return std::nullopt;
    // An empty picture has no alternatives at all, rather than an empty one.
    if (!text.empty())
        alternatives.push_back(start == 0 ? picture : picture.substring(start));
    return alternatives;
}

xqString xqPicture::unescape(const xqString& alternative)
{
    if (!alternative.find("\\u"))
        return alternative;
    constexpr std::size_t escapeLength = 6;
    const std::string_view text = alternative;
    xqString result = xqString::getEmpty();
    for (std::size_t i = 0; i < text.size();) {
        auto unit = readEscape(text.substr(i));
        std::size_t length = escapeLength;
        if (unit && *unit >= 0xD800 && *unit < 0xE000) {
            // Half a character; the other half must follow.
            const auto low = readEscape(text.substr(i + escapeLength));
            if (*unit < 0xDC00 && low && *low >= 0xDC00 && *low < 0xE000) {
                unit = 0x10000 + ((*unit - 0xD800) << 10) + (*low - 0xDC00);
                length *= 2;
            } else {
                // A half without its partner is no character, so its escape is copied as it is
                // written.
                unit.reset();
            }
        }
        if (unit) {
            result.appendCodePoint(*unit);
            i += length;
        } else {
            result.appendChar(text[i++]);
        }
    }
    return result;
}

std::optional<xqPicture::Clause> xqPicture::parseClause(
    const xqString& picture, std::size_t start, const xqLocaleFallbackList& locale)
{
    const auto written = readClause(picture, start);
    if (!written)
        return std::nullopt;
    Clause clause{xqString(written->category),
        written->locale.empty() ? locale.getName() : xqString(written->locale),
        xqString(written->body), written->end};
    if (!written->isPredefined())
        return clause;

    const xqLocaleFallbackList own = localeOf(*written, locale);
    if (written->category == "num") {
        clause.body = expandNumber(written->name, own, false);
    } else if (written->category == "datetime") {
        // Both parts name the locale, for they are taken apart later.
        const std::int32_t style = *findStyle(written->name);
        clause.body = xqString::getEmpty();
        clause.body.append("date(").append(own.getName()).append("){");
        clause.body.append(own.getDatePattern(style)).append("} time(").append(own.getName());
        clause.body.append("){").append(own.getTimePattern(style)).append("}");
    } else {
        clause.body = expandDateOrTime(*written, own);
    }
    clause.category.append(".").append(written->name);
    return clause;
}

std::optional<xqPicture::Clause> xqPicture::resolve(
    const xqString& picture, const xqString& category, const xqLocaleFallbackList& locale)
{
    Clause result{xqString::getEmpty(), locale.getName(), xqString::getEmpty(), picture.length()};
    // The last clause read decides what a failure means. After one of the wanted category the
    // picture is malformed and gives nothing; otherwise it is handed back whole as the body. So
    // "zz9.99" stays as it is for "num", though its "z" begins no clause, while "num{9} x" gives
    // nothing.
    const auto fail = [&]() -> std::optional<Clause> {
        if (result.category == category)
            return std::nullopt;
        return Clause{xqString::getEmpty(), locale.getName(), picture, picture.length()};
    };
    // A clause leaves its locale to those behind it: in "date(fr_FR){DD} date{MM}" the second is
    // in fr_FR too.
    xqLocaleFallbackList current = locale;
    for (std::size_t position = 0; position < picture.length();) {
        const std::size_t start = position;
        const char32_t c = picture.nextCodePoint(position);
        if (!IsLetterOrMark(c)) {
            // Outside of clauses 0 and 9 pass beside the literals, so "9.99" runs through without
            // any clause. Quoted text is copied with its quotes, for the body is still a picture.
            if (c == '\'' ? !skipQuoted(picture, position) : c != '0' && c != '9' && !isLiteral(c))
                return fail();
            result.body.append(picture.view().substr(start, position - start));
            continue;
        }
        const auto clause = readClause(picture, start);
        if (!clause)
            return fail();
        // Not compared with the wanted category: bodies of different categories would be joined,
        // so callers have to sort such pictures out first, as classify does.
        result.category = xqString(clause->category);
        current = localeOf(*clause, current);
        position = clause->end;
        if (!clause->isPredefined()) {
            result.body.append(clause->body);
        } else if (clause->category == "datetime") {
            result.body.append(
                current.getDateTimePattern(*findStyle(clause->name), DateTimeForm::clauses));
        } else {
            const xqString body = clause->category == "num"
                ? expandNumber(clause->name, current, true)
                : expandDateOrTime(*clause, current);
            // The pattern of a form's own locale may be made of clauses.
            if (body.containsChar('{')
                && !matchesSymbols(body, 0, body.length(), clause->category, true))
                return fail();
            result.body.append(body);
        }
    }
    result.locale = current.getName();
    return result;
}

// Looks only at the clause at the start; what follows it is not read.
bool xqPicture::isNull(const xqString& picture)
{
    const auto clause = readClause(picture, 0);
    return clause && clause->category == "null";
}

bool xqPicture::isZero(const xqString& picture)
{
    const auto clause = readClause(picture, 0);
    return clause && clause->category == "zero";
}

// A predefined clause is left out though its braces may be empty too, for its body is the locale's
// pattern.
bool xqPicture::isEmptyBodyClause(const xqString& picture)
{
    const auto clause = readClause(picture, 0);
    return clause && clause->body.empty() && !clause->isPredefined() && clause->category != "null"
        && clause->category != "zero";
}

bool xqPicture::isNum(const xqString& picture)
{
    return matchesCategory(picture, "num");
}

bool xqPicture::isDate(const xqString& picture)
{
    return matchesCategory(picture, "date");
}

bool xqPicture::isTime(const xqString& picture)
{
    return matchesCategory(picture, "time");
}

bool xqPicture::isText(const xqString& picture)
{
    return matchesCategory(picture, "text");
}

std::optional<xqPicture::DateTimeParts> xqPicture::isDateTime(const xqString& picture)
{
    return DateTimeSplitter().split(picture);
}

// Asks that each clause be valid by itself, not that their categories differ. A null, zero or
// written-out datetime clause makes it false through hasValidBody.
bool xqPicture::isCompound(const xqString& picture)
{
    for (std::size_t position = 0; position < picture.length();) {
        const std::size_t start = position;
        const char32_t c = picture.nextCodePoint(position);
        if (c == '\'') {
            if (!skipQuoted(picture, position))
                return false;
        } else if (const auto clause = readClause(picture, start)) {
            if (!hasValidBody(picture, *clause))
                return false;
            position = clause->end;
        } else if (c != '0' && c != '9' && !isLiteral(c)) {
            return false;
        }
    }
    return true;
}

xqPicture::Text xqPicture::getClauseLocale(const xqString& picture, const xqString& category)
{
    xqString locale = xqString::getEmpty();
    for (std::size_t position = 0; position < picture.length();) {
        const std::size_t start = position;
        const char32_t c = picture.nextCodePoint(position);
        if (c == '\'') {
            if (!skipQuoted(picture, position))
                return std::nullopt;
        } else if (!IsLetterOrMark(c)) {
            if (c != '0' && c != '9' && !isLiteral(c))
                return std::nullopt;
        } else {
            const auto clause = readSyntax(picture, start);
            // Once a locale has been found, a further clause fails even if it names none:
            // "date{DD} date(fr_FR){MM}" gives fr_FR, the reverse order nothing.
            if (!clause || clause->isPredefined() || category != clause->category
                || !locale.isEmpty())
                return std::nullopt;
            locale.append(clause->locale);
            position = clause->end;
        }
    }
    return locale;
}

std::optional<std::int32_t> FindPictureRadix(
    const xqString& picture, const xqLocaleFallbackList& locale)
{
    const auto clause = xqPicture::resolve(picture, "num"_xq, locale);
    // resolve hands back pictures of other categories too, so isNum has to be asked as well.
    if (!clause || !xqPicture::isNum(picture))
        return std::nullopt;
    bool isQuoted = false;
    // Counts characters, quotes included, while the position is an offset into the text. In
    // "'a.b'9.99" the point at 2 is quoted and passed over, and the answer is 6. A doubled quote
    // switches twice and so changes nothing.
    std::int32_t place = 0;
    for (std::size_t position = 0; position < clause->body.length(); ++place) {
        const char32_t c = clause->body.nextCodePoint(position);
        if (c == '\'')
            isQuoted = !isQuoted;
        else if (!isQuoted && ContainsPictureChar(".Vv"_xq, c))
            return place;
    }
    return std::nullopt;
}
