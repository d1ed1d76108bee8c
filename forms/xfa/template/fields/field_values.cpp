/*
 * Converts a field's stored raw value to the texts that the page and the editor show, and reads
 * such texts, or what a person types, back into raw form. For writing, getFormattedValue and
 * getEditValue start from getRawValueText and try the item list, then the picture of the format or
 * of the ui, then the locale's own patterns. For reading, the setters go through readInto, which
 * ends in setRawValue and stores unreadable text as it stands. ReadXFATypedNumber and
 * ReadXFATypedDate are more lenient about what is typed, but store nothing and tell the caller
 * when they fail. Both directions rest on convertByLocale, and GetXFAPageLocale decides whose
 * signs and digits count. The content element under the field's value is the state they share: its
 * tag selects number, date, time, boolean or text handling.
 */
#include "forms/engine/base/digits.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_text.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/engine/locale/picture.h"
#include "forms/engine/locale/picture_items.h"
#include "forms/engine/locale/plain_digits.h"
#include "forms/engine/locale/written_dates.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/properties/picture.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/same_entry.h"

#include <charconv>
#include <cmath>
#include <sstream>
#include <unicode/uchar.h>

namespace {

// The numbers are those of the locale's styles: short and medium.
enum class View : std::int32_t { edited = 1, shown = 2 };
enum class Way : bool { writing, reading };

// One that was only made to be read is none.
XFAPictureImpl* peekPicture(XFANodeImpl& field, XFATag property)
{
    // The picture that is returned may still have an empty pattern, so callers that need a usable
    // one check for that themselves.
    XFANodeImpl* owner = field.peekElement(property);
    return owner && owner->isPropertySpecified(XFATag::picture)
        ? castObject<XFAPictureImpl>(owner->peekElement(XFATag::picture))
        : nullptr;
}

XFAPictureImpl* peekFormatPicture(XFANodeImpl& field)
{
    // An empty pattern counts as none here, which sends callers on to the locale's patterns
    // instead of formatting with nothing.
    XFAPictureImpl* picture = peekPicture(field, XFATag::format);
    return picture && !picture->getPattern().isEmpty() ? picture : nullptr;
}

// "num{z9'%'}" shows a sign and counts no hundredths.
bool showsPercentages(XFAPictureImpl* picture)
{
    // No picture gives an empty pattern, and that ends in false below, so callers may pass null.
    const xqString pattern = picture ? picture->getPattern() : xqString();
    if (pattern.find("num.percent"))
        return true;
    if (!pattern.containsChar('%'))
        return false;
    // A percent sign in quotes is mere text. Only one that the picture reader reports as a symbol
    // makes the number a percentage, so the pattern has to be split into items and not just
    // searched.
    const auto items = ReadPictureItems(pattern, "%"_xq);
    return items && std::ranges::any_of(*items, [](const PictureItem& item) {
        return item.kind == PictureItem::symbol && item.character == '%';
    });
}

// Whether languages have their own ways of writing it.
bool hasPatterns(const XFANodeImpl* content)
{
    const XFATag tag = content ? content->getTag() : XFATag::none;
    return IsXFANumeric(content) || tag == XFATag::date || tag == XFATag::time
        || tag == XFATag::dateTime;
}

// A code or an amount: a field for numbers, or with a picture for them, may keep either as a text.
bool isTextOfNumberField(XFANodeImpl& field, const XFANodeImpl* content)
{
    // The prefix is enough: it takes "num{...}" as well as "num.percent{...}" and
    // "num(de_DE){...}".
    const auto isForNumbers = [&](XFATag owner) {
        XFAPictureImpl* const picture = peekPicture(field, owner);
        return picture && picture->getPattern().view().starts_with("num");
    };
    // The content must be a text in the first place. A numeric content has its own path, and
    // callers use this test to keep the two apart.
    return content && content->getTag() == XFATag::text
        && (GetXFATag(PeekXFAWidget(field)) == XFATag::numericEdit || isForNumbers(XFATag::ui)
            || isForNumbers(XFATag::format));
}

// A picture with room for just this number.
xqString numberPicture(XFANodeImpl& content, const xqString& text,
    const xqLocaleFallbackList& locale, View view, Way way)
{
    // Groups are asked for on the page alone, so the editor shows 1234.5 where the page may show
    // 1,234.5.
    NumberPictureOptions options{.hasGroups = view == View::shown};
    if (content.getTag() == XFATag::integer)
        return locale.getNumberPicture(NumberStyle::integer, options);
    const bool reads = way == Way::reading;
    // What is read is written with the locale's decimal symbol, while a raw value that is to be
    // written has the default form. Counting with the wrong one would find no decimals in "12,50".
    const std::size_t decimals
        = (reads ? locale : xqLocaleFallbackList::getDefault()).countFractionDigits(text);
    options.padsFraction
        = content.getTag() == XFATag::decimal && content.getInteger(XFATag::fracDigits) == -1;
    // A text such as "12," has a decimal symbol but no decimals after it. Without this the picture
    // would have no place for the symbol, and someone still typing would be refused.
    options.keepsRadix = reads && view == View::edited && decimals == 0
        && text.findNoCase(locale.getDecimalSymbol());
    // The bounds come before the casts, because a longer count would wrap around in eight bits:
    // 300 would become 44.
    options.precision = static_cast<std::uint8_t>(std::min<std::size_t>(decimals, 127));
    options.isExactPrecision = reads;
    // This counts signs and marks along with the digits, so it is an upper bound and not the exact
    // number of digits.
    options.digitCount
        = static_cast<std::uint8_t>(std::min<std::size_t>(text.countCodePoints(), 255));
    return locale.getNumberPicture(NumberStyle::decimal, options);
}

xqPicture::Text readDate(
    const xqString& text, const xqString& pattern, const xqLocaleFallbackList& locale)
{
    // The pattern is tried as it stands first. The form from WithWholeYear is a second chance for
    // texts that this one refuses.
    const xqPicture::Text date = xqPicture::parseDate(text, pattern, locale);
    return date ? date : xqPicture::parseDate(text, WithWholeYear(pattern), locale);
}

xqPicture::Text readDateTime(
    const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale)
{
    // An empty text stands for a failed parse here, unlike in readDate, which gets an optional.
    const xqString read = xqPicture::parse(locale, text, picture).text;
    return read.isEmpty() ? xqPicture::parse(locale, text, WithWholeYear(picture)).text : read;
}

// By the locale's own patterns for such content. Empty when the text, which is not, doesn't fit
// them.
xqString convertByLocale(
    XFAFieldImpl& field, XFANodeImpl& content, const xqString& text, View view, Way way)
{
    // Each branch below picks a parser or a formatter of the same signature by the direction, so
    // reading and writing use the same pattern and can't drift apart.
    const XFATag tag = content.getTag();
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    const auto style = static_cast<std::int32_t>(view);
    const bool reads = way == Way::reading;
    xqPicture::Text result;
    if (tag == XFATag::date)
        result = (reads ? readDate : xqPicture::formatDate)(
            text, locale.getDatePattern(style), locale);
    else if (tag == XFATag::time)
        result = (reads ? xqPicture::parseTime : xqPicture::formatTime)(
            text, locale.getTimePattern(style), locale, true);
    else if (tag == XFATag::dateTime) {
        // Date and time together need a pattern made of clauses, which the general parse and
        // format take. The other kinds have functions of their own for a bare pattern.
        const xqString picture = locale.getDateTimePattern(style, DateTimeForm::clauses);
        result = reads ? readDateTime(text, picture, locale)
                       : xqPicture::format(locale, text, picture).text;
    } else {
        // The cells of a comb are as many as the digits of a year or a code.
        XFANodeImpl* const widget = PeekXFAWidget(field);
        // With a comb the page, too, gets the picture without groups: a year stays 2024, where
        // 2,024 would need a fifth cell.
        const bool hasCells = widget && widget->peekElement(XFATag::comb);
        result = (reads ? xqPicture::parseNum : xqPicture::formatNum)(text,
            numberPicture(content, text, locale, hasCells ? View::edited : view, way), locale);
    }
    // A failed conversion comes out as an empty string. Callers rely on this and fall back to the
    // text they had.
    return result.value_or(xqString());
}

// In all its digits, which may be those of a code, and without groups.
xqString writeAmountOfText(const xqString& raw, const xqLocaleFallbackList& locale)
{
    // A text without a point may be a code, so "007" comes back as it is. The same goes for
    // something with a point that isn't a number, such as "1.2.3".
    if (!raw.containsChar('.') || !std::isfinite(ParseEngineNumber(raw, true)))
        return raw;
    // If the digits can't be written in the locale's form, at least the point is exchanged, so
    // "1234.50" becomes "1234,50" where a comma is the decimal symbol.
    const auto written = FromPlainDigits(raw, locale, true);
    return written ? *written : xqString(raw).replaceAll(".", locale.getDecimalSymbol());
}

xqString writeByLocale(XFAFieldImpl& field, const xqString& raw, View view)
{
    // Has to come first, as convertByLocale expects a text that isn't empty.
    if (raw.isEmpty())
        return xqString::getEmpty();
    XFANodeImpl* const content = PeekXFAValueContent(field);
    // Has to be asked before hasPatterns, which knows nothing of texts and would let the amount
    // through with its raw point.
    if (isTextOfNumberField(field, content))
        return writeAmountOfText(raw, GetXFAPageLocale(field));
    if (!hasPatterns(content))
        return raw;
    // Data that don't fit their own content type are shown raw, so that they stay visible and can
    // be corrected.
    const xqString text = convertByLocale(field, *content, raw, view, Way::writing);
    return text.isEmpty() ? raw : text;
}

// A number for which the field's picture has no room, or no sign. What is a percentage there stays
// one.
xqString writeWithoutPicture(
    XFAFieldImpl& field, XFAPictureImpl* picture, const xqString& raw, View view)
{
    // The picture has already failed when this is called. It serves only to tell whether the
    // number was meant as a percentage.
    const bool isPercentage
        = !raw.isEmpty() && showsPercentages(picture) && IsXFANumeric(PeekXFAValueContent(field));
    // NAN marks whatever isn't a percentage, so that one test of finiteness covers this case and
    // unreadable numbers alike.
    const double number = isPercentage ? ParseEngineNumber(raw, true) : NAN;
    // The editor gets the raw text, the page gets it in the locale's form.
    if (!std::isfinite(number))
        return view == View::shown ? writeByLocale(field, raw, view) : raw;
    // Multiplying by 100 leaves traces in a double: 0.07 becomes 7.000000000000001. Eight decimals
    // cut these off, and 0.125 is still written as 12.5 before the percent sign.
    constexpr std::int32_t decimals = 8;
    return writeByLocale(field, FormatEngineNumber(decimals, true, number * 100), view)
        .append(GetXFAPageLocale(field).getPercentSymbol());
}

// What is edited may be written as the page shows it, too.
xqString readByLocale(XFAFieldImpl& field, const xqString& text, View view)
{
    XFANodeImpl& content = GetXFAValueContent(field);
    // The picture without groups goes first. The second try with the page's picture is made for
    // edited text alone and takes the groups that the first refuses.
    const xqString raw = convertByLocale(field, content, text, view, Way::reading);
    return raw.isEmpty() && view == View::edited
        ? convertByLocale(field, content, text, View::shown, Way::reading)
        : raw;
}

void readInto(XFAFieldImpl& field, const xqString& text, XFAPictureImpl* picture, View view)
{
    // Stays empty as long as no reading succeeds, and each later step looks at that.
    xqString raw;
    if (picture)
        raw = picture->parseValue(text, field.resolveLocale()).text;
    else if (!text.isEmpty() && hasPatterns(&GetXFAValueContent(field)))
        raw = readByLocale(field, text, view);
    // One that its picture had no room for.
    if (raw.isEmpty() && showsPercentages(picture)
        && text.find(GetXFAPageLocale(field).getPercentSymbol()))
        raw = ReadXFATypedNumber(field, text).value_or(xqString());
    // What couldn't be read is stored as it was given, so the entry isn't dropped. For a boolean
    // content setRawValue may still throw.
    field.setRawValue(raw.isEmpty() ? text : raw);
}

// In its digits: a double would add some.
xqString divideByHundred(std::string_view number)
{
    // Expects a plain number with at most a minus and one point, and no exponent, which readNumber
    // has turned away before. The sign is set aside so that the padding below counts digits only.
    const bool isNegative = number.starts_with('-');
    number.remove_prefix(isNegative);
    const std::size_t point = std::min(number.find('.'), number.size());
    std::string digits(number.substr(0, point));
    // At least three digits are needed for one to stand before the new point. "5.5" has the whole
    // part "5", which becomes "005", then "0.05", and with the old decimals "0.055". "1234" needs
    // no padding and becomes "12.34".
    digits.insert(0, digits.size() < 3 ? 3 - digits.size() : 0, '0');
    digits.insert(digits.size() - 2, 1, '.');
    if (point < number.size())
        digits += number.substr(point + 1);
    return xqString((isNegative ? "-" : "") + digits);
}

// Goes through the text character by character. Texts that are compared with each other must both
// have passed through here, or a full-width sign would not be found in its narrow form.
xqString inPlainForm(const xqString& text)
{
    xqString result;
    for (std::size_t at = 0; at < text.length();)
        result.appendCodePoint(PlainXFANumberChar(text.nextCodePoint(at)));
    return result;
}

// The signs come back in plain form and are thus to be sought in plain text. The code has to stay
// last in the initial list, as the test for the yen looks at the back.
std::vector<xqString> currencySigns(const xqLocaleFallbackList& locale)
{
    std::vector<xqString> signs{
        inPlainForm(locale.getCurrencySymbol()), inPlainForm(locale.getCurrencyCode())};
    if (signs.back() == "JPY")
        signs.push_back("\u5186"_xq);
    // An empty sign would be found at the start of any text.
    std::erase_if(signs, [](const xqString& sign) { return sign.isEmpty(); });
    return signs;
}

// The texts that a picture puts beside a number, as in "12,5 km", without those that could be its
// sign or separators.
std::vector<xqString> unitsOf(XFAPictureImpl* picture)
{
    std::vector<xqString> units;
    xqString unit;
    // Ends the run of quoted characters gathered so far. A run with nothing but digits, blanks,
    // separators, signs or brackets is left out, since removing it could change the number itself.
    const auto finish = [&] {
        unit = inPlainForm(unit).trimBlank();
        if (unit.view().find_first_not_of("0123456789.,'+-() ") != std::string_view::npos)
            units.push_back(unit);
        unit = xqString();
    };
    // No picture, or a pattern that can't be split, leaves an empty list of items and thus no
    // units.
    const auto items = picture ? ReadPictureItems(picture->getPattern(), "%"_xq) : std::nullopt;
    for (const PictureItem& item : items.value_or(std::vector<PictureItem>()))
        if (item.kind == PictureItem::quoted)
            unit.appendCodePoint(item.character);
        else
            finish();
    // A unit at the very end, like ' km' in "num{z9.9' km'}", has no further item behind it to
    // close it.
    finish();
    return units;
}

// The text itself where its whole part isn't in groups of three, or begins with 0.
xqString withoutGroups(const xqString& number, const xqString& group, const xqString& radix)
{
    // With a blank as group and a comma as radix, "1 234 567,5" yields the parts "1", "234" and
    // "567", and the result is "1234567,5". "12 34" fails at its second part and comes back
    // untouched.
    const std::string_view text = number.view();
    const std::size_t end = std::min(text.find(radix.view()), text.size());
    std::string whole;
    for (std::size_t from = 0, to = 0; to < end; from = to + group.length()) {
        to = std::min(text.find(group.view(), from), end);
        const xqString digits(text.substr(from, to - from));
        // The first part may have a minus before its three digits, as in "-123 456".
        constexpr std::size_t withSign = 4;
        if (from > 0 ? digits.countCodePoints() != 3 || whole == "0"
                     : digits.countCodePoints() > withSign)
            return number;
        whole += digits.view();
    }
    return xqString(whole.append(text.substr(end)));
}

// With one letter for each day, month and hour that something else follows than the next part.
xqString withShortParts(std::string_view pattern, bool isTime)
{
    // "DD.MM.YYYY" becomes "D.M.YYYY", but "DDMMYYYY" stays: without a mark between the parts,
    // their fixed width is all that separates them.
    std::string result;
    for (std::size_t i = 0; i < pattern.size();) {
        const std::string_view rest = pattern.substr(i);
        // A pattern with clauses for both date and time changes its meaning on the way: MM is a
        // month in one and minutes in the other, and only the month is shortened. The argument
        // holds for patterns without such clauses.
        if (rest.starts_with("time{") || rest.starts_with("date{"))
            isTime = rest.front() == 't';
        // The length of the run of equal letters. Anything but a run of exactly two is copied
        // whole, so YYYY and MMM stay.
        const std::size_t length = std::min(rest.find_first_not_of(rest.front()), rest.size());
        const bool isShort = length == 2
            && std::string_view(isTime ? "HhKk" : "DM").find(rest.front()) != std::string_view::npos
            && (rest.size() == 2 || !isASCIILetter(rest[2]));
        result.append(rest.substr(0, isShort ? 1 : length));
        i += length;
    }
    return xqString(result);
}

// Invalid content comes back as its text unless a number is forced, so a script sees what was
// entered instead of a made-up number. Empty content is null and not 0.
XFAScriptValue getNumericValue(XFAContentImpl& content, bool forcesNumber)
{
    const xqString text = content.getValue();
    if (text.isEmpty())
        return nullptr;
    if (auto* decimal = castObject<XFADecimalImpl>(&content)) {
        // Also one with more digits than its field takes: two texts would be joined, not added.
        const double number = forcesNumber ? decimal->getNumber() : ParseEngineNumber(text, true);
        return std::isfinite(number) ? XFAScriptValue(number) : XFAScriptValue(text);
    }
    if (auto* real = castObject<XFAFloatImpl>(&content))
        return !forcesNumber && real->isInvalid()
            ? XFAScriptValue(text)
            : XFAScriptValue(real->getNumber(XFABadText::notANumber));
    // The cast is unchecked. It relies on the caller having asked IsXFANumeric, which leaves the
    // integer once decimal and float are ruled out.
    auto& integer = static_cast<XFAIntegerImpl&>(content);
    return !forcesNumber && integer.isInvalid() ? XFAScriptValue(text)
                                                : XFAScriptValue(integer.getInteger());
}

// A decimal without a limit for its digits, or beyond it, is shown with those that it has.
bool isShownAsWritten(XFAFieldImpl& field, XFANodeImpl& content)
{
    // Contents that aren't decimals go through a double in getRawValueText and get their digits
    // from there.
    auto* decimal = castObject<XFADecimalImpl>(&content);
    return decimal
        && (decimal->getInteger(XFATag::fracDigits) == -1
            || (!field.hasCompatibilityFlag(XFACompatibilityFlag::v29Scripting)
                && decimal->exceedsDigitLimits()));
}

// With eight decimals, 1234567890.12 would end in 11999989, and a decimal that has more would lose
// them.
xqString writeNumber(double number, XFANodeImpl& content)
{
    const xqString rounded = XFAScriptValue(number).toString();
    // For these to_chars would write "inf", "nan" or "-0".
    if (!std::isfinite(number) || number == 0)
        return rounded;
    // In fixed notation a double has at most 309 digits before the point, and the tiniest ones
    // take fewer than 340 characters, so the buffer suffices and the error code needn't be looked
    // at.
    char digits[400];
    const std::string_view shortest(
        digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr);
    // The shortest form that reads back as the same double wins for a decimal. For other contents
    // it does so only if it is really shorter than the rounded one.
    return content.getTag() == XFATag::decimal || shortest.size() < rounded.length()
        ? xqString(shortest)
        : rounded;
}

// The texts that a boolean is read as, too.
bool storeBoolean(XFABooleanImpl& boolean, const xqString& text)
{
    // Any other text returns false and leaves the boolean as it was, which setRawValue turns into
    // an error.
    const bool isTrue = text == "1" || text == "True";
    if (text.isEmpty())
        boolean.setNull(true);
    else if (isTrue || text == "0" || text == "False")
        boolean.setBoolean(isTrue);
    else
        return false;
    return true;
}

// What a code or a telephone number doesn't have.
bool hasMarkOfAmount(const xqString& text, const xqLocaleFallbackList& locale)
{
    // Both the text and the marks are compared in plain form. Where groups are separated by a
    // no-break space, an ordinary blank therefore counts as a mark, too.
    const xqString plain = inPlainForm(text);
    const auto has
        = [&](const xqString& mark) { return !mark.isEmpty() && plain.find(inPlainForm(mark)); };
    // Digits of the locale's own script also make it an amount: a text that ToPlainDigits changes
    // has some.
    return has(locale.getDecimalSymbol()) || has(locale.getGroupingSymbol())
        || ToPlainDigits(plain, locale) != plain;
}

// "20,-" is a whole amount, and has no minus; nor has "1.250,-" decimals, in any language.
xqString withoutMissingCents(const xqString& number)
{
    const std::string_view text = number.view();
    // Finds the last character before the closing dashes, so "20,--" is treated like "20,-". In
    // "20-" this is a digit and not a mark, and the text stays.
    const std::size_t mark = text.find_last_not_of('-');
    const bool isMissing = mark != text.npos && mark > 0 && mark + 1 < text.size()
        && (text[mark] == ',' || text[mark] == '.') && text[mark - 1] >= '0'
        && text[mark - 1] <= '9';
    if (!isMissing)
        return number;
    std::string whole{text.substr(0, mark)};
    const AmountMarks marks = FindAmountMarks(whole);
    // The mark before the dashes was the decimal one. If the marks that are left are ambiguous, or
    // no decimal mark is found among them, they can only separate groups and are removed: "1.250"
    // becomes "1250".
    if (marks.open || (marks.decimal && whole.find(marks.decimal) == whole.npos))
        std::erase_if(whole, [](char each) { return each == '.' || each == ','; });
    return xqString(whole);
}

// In "12€50", the sign stands for the decimal mark. Elsewhere between digits it has no meaning, and
// stays.
xqString withoutCurrency(xqString number, const xqLocaleFallbackList& locale)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    for (const xqString& sign : currencySigns(locale)) {
        const std::string_view text = number.view();
        // If the sign isn't found, end wraps around. That does no harm as long as the test for
        // npos comes first below.
        const std::size_t at = text.find(sign.view()), end = at + sign.length();
        if (at == text.npos || at == 0 || end >= text.size() || !isDigit(text[at - 1])
            || !isDigit(text[end])) {
            // The sign stands at an edge or beside something other than a digit, as in "€ 12", and
            // is dropped. The caller trims the blank that remains.
            number.replaceAll(sign, "");
            continue;
        }
        // Just two digits behind the sign can be cents, and only if the number has no decimal
        // symbol yet. "12€5" keeps its sign and then fails as a number in readNumber.
        constexpr std::size_t cents = 2;
        if (text.size() - end == cents && isDigit(text.back())
            && !number.find(locale.getDecimalSymbol()))
            number = xqString(text.substr(0, at))
                         .append(locale.getDecimalSymbol())
                         .append(xqString(text.substr(end)));
    }
    return number;
}

// Empty for a text that isn't wholly a number.
xqString readNumber(XFAFieldImpl& field, const XFANodeImpl& content, const xqString& text,
    const xqLocaleFallbackList& locale)
{
    // The order of the steps counts: characters are made plain, then units, currency and dashes
    // go, then the locale's own marks are put back for its patterns, and at the end the result has
    // to pass as a plain number.
    xqString number = inPlainForm(text);
    // With one form of the percent sign, the steps below need to look for "%" alone.
    number.replaceAll(locale.getPercentSymbol(), "%").trimBlank();
    XFAPictureImpl* const pictures[] = {peekFormatPicture(field), peekPicture(field, XFATag::ui)};
    // The sign means hundredths only where a picture of the field shows percentages. In other
    // fields it is left in the text.
    const bool isPercentage
        = number.containsChar('%') && std::ranges::any_of(pictures, showsPercentages);
    for (XFAPictureImpl* picture : pictures)
        for (const xqString& unit : unitsOf(picture))
            if (number.view().ends_with(unit.view()))
                number = number.substring(0, number.length() - unit.length());
            else if (number.view().starts_with(unit.view()))
                number = number.substring(unit.length());
    if (isPercentage)
        number.replaceAll("%", "");
    number = withoutCurrency(number.trimBlank(), locale);
    number = withoutMissingCents(number.trimBlank());
    // inPlainForm has turned all dashes into "-", but the locale's pattern expects its own minus,
    // which may be U+2212.
    if (const xqString minus = locale.getMinusSymbol(); !minus.isEmpty())
        number.replaceAll("-", minus);
    // Some languages write a blank between groups, which is a special one in their patterns.
    if (const xqString group = locale.getGroupingSymbol(); group == "\u00A0" || group == "\u202F")
        number.replaceAll(" ", group);
    bool hasDigit = false; // a lone "." would be 0
    // Digits of any script count, as the text is still in the form in which it was typed.
    for (std::size_t at = 0; at < number.length() && !hasDigit;)
        hasDigit = u_charDigitValue(static_cast<UChar32>(number.nextCodePoint(at))) >= 0;
    if (!hasDigit)
        return xqString();
    for (const char* const mark : {" ", "'", "\u2019"}) // groups of any country
        number = withoutGroups(number, xqString(mark), locale.getDecimalSymbol());
    // Where the point separates groups, "0.125" would be read as 125. No number has a group behind
    // a leading zero, so such a text skips the locale and is taken as a plain one.
    const bool mayHaveGroups = !HasXFAGroupBehindZero(field, number);
    xqString read = mayHaveGroups ? readByLocale(field, number, View::edited) : xqString();
    // The patterns of some languages have no groups, though their pages do.
    if (read.isEmpty() && mayHaveGroups)
        read = readByLocale(field,
            withoutGroups(number, locale.getGroupingSymbol(), locale.getDecimalSymbol()),
            View::edited);
    if (!read.isEmpty())
        number = read;
    else if (mayHaveGroups
        && locale.getZeroDigit() != U'0') // whose keyboards have other digits, too
        number = withoutGroups(number, ","_xq, "."_xq);
    const bool hasExponent = number.view().find_first_of("eE") != std::string_view::npos; // a slip
    // The last gate: whatever the steps above couldn't explain is still in the text and makes it
    // fail here, so a half-understood entry isn't accepted.
    if (hasExponent || !IsXFANumber(content, number))
        return xqString();
    // Comes after the test above because divideByHundred works on digits and would garble anything
    // else.
    if (isPercentage)
        number = divideByHundred(number.view());
    // An entry whose decimals the field or its page would cut is refused instead of being rounded
    // unnoticed.
    return LosesXFADecimals(field, number) ? xqString() : number;
}

// Whether the picture has decimals for one and a half.
bool keepsHalves(XFAFieldImpl& field, XFAPictureImpl& picture)
{
    // Sends 1.5 through the picture and back. If the picture shows it as "2", it reads 2 and the
    // answer is false. A picture that can't show or read it at all gives true, since it proves
    // nothing about rounding.
    const xqString half = "1.5"_xq;
    const auto shown = picture.formatValue(half, field.resolveLocale());
    const auto read = picture.parseValue(shown.text, field.resolveLocale());
    return !shown.isMatch || !read.isMatch
        || ParseEngineNumber(read.text, true) == ParseEngineNumber(half, true);
}

// An edit picture with decimals asks for them, whatever the page shows, and a tax may be one
// of 5.5% on a page that shows 6%. What the page's picture has no room for is shown without it.
bool isShownAsWhole(XFAFieldImpl& field, const xqString& number)
{
    XFAPictureImpl* const shown = peekFormatPicture(field);
    XFAPictureImpl* const edited = peekPicture(field, XFATag::ui);
    return shown && !showsPercentages(shown) && !keepsHalves(field, *shown)
        && (!edited || edited->getPattern().isEmpty() || !keepsHalves(field, *edited))
        && shown->formatValue(number, field.resolveLocale()).isMatch;
}

}

// The locale whose marks the page really uses. It is the field's own unless the first clause of
// its format picture, or else of its ui picture, names another, as in "num(de_DE){z.zz9,99}".
xqLocaleFallbackList GetXFAPageLocale(XFAFieldImpl& field)
{
    const xqLocaleFallbackList own = field.resolveLocale();
    const XFATag tag = GetXFATag(PeekXFAValueContent(field));
    const xqString category = tag == XFATag::date || tag == XFATag::dateTime ? "date"_xq
        : tag == XFATag::time                                                ? "time"_xq
                                                                             : "num"_xq;
    for (XFAPictureImpl* picture : {peekFormatPicture(field), peekPicture(field, XFATag::ui)}) {
        const xqString pattern = picture ? picture->getPattern() : xqString();
        // A locale stands in brackets before the brace. In "num{(9)}" the bracket comes later and
        // belongs to the pattern. If neither is found, as in an empty pattern, both positions are
        // npos and the picture is skipped as well.
        if (pattern.view().find('(') >= pattern.view().find('{'))
            continue; // names none
        const auto alternatives = xqPicture::splitAlternatives(pattern);
        const auto clause = alternatives && !alternatives->empty()
            ? xqPicture::resolve(alternatives->front(), category, own)
            : std::nullopt;
        if (clause && clause->locale != own.getName())
            return own.withName(clause->locale);
    }
    return own;
}

// Expects the plain form with a point. A limit of -1 means that the content sets none, and then
// only the pictures decide.
bool LosesXFADecimals(XFAFieldImpl& field, const xqString& number)
{
    XFANodeImpl& content = GetXFAValueContent(field);
    const std::int32_t limit
        = content.getTag() == XFATag::decimal ? content.getInteger(XFATag::fracDigits) : -1;
    const std::string_view text = number.view();
    const std::size_t point = text.find('.');
    if (point == text.npos || text.find_first_of("eE") != text.npos)
        return false;
    // Closing zeros lose nothing: "5.500" counts one decimal, and "5.00" none, because the last
    // character that isn't a zero is then the point itself.
    const std::size_t decimals = text.find_last_not_of('0') - point;
    if (limit >= 0 && decimals > static_cast<std::size_t>(limit))
        return true;
    return decimals > 0 && isShownAsWhole(field, number);
}

// Turns typographic dashes, special blanks and full-width forms into the simple characters that
// the number code looks for. One character gives one character, so the number of characters in a
// text doesn't change.
char32_t PlainXFANumberChar(char32_t character)
{
    constexpr std::u32string_view dashes = U"\u2010\u2011\u2012\u2013\u2014\u2212";
    if (dashes.find(character) != dashes.npos)
        return U'-';
    if (character == U'\u00A0' || character == U'\u202F' || character == U'\u3000')
        return U' ';
    return character == U'\uFFE5' ? U'\u00A5' : FromFullWidthChar(character);
}

// Collects the characters beyond digits and the usual separators and signs that a number in this
// field may contain, such as currency, percent and what the pictures add. A character can occur in
// the result more than once.
std::u32string GetXFANumberMarks(XFAFieldImpl& field)
{
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    XFAPictureImpl* const pictures[] = {peekPicture(field, XFATag::ui), peekFormatPicture(field)};
    xqString shown;
    for (const xqString& sign : currencySigns(locale))
        shown.append(sign);
    for (XFAPictureImpl* picture : pictures) {
        if (showsPercentages(picture))
            shown.append(locale.getPercentSymbol()).append("%");
        // A negative number brings out what a picture shows for that case alone, such as brackets
        // around it.
        for (const char* number : {"1", "-1"})
            if (picture)
                shown.append(picture->formatValue(xqString(number), locale).text);
    }
    const xqString signs = inPlainForm(xqString(".,-")
                                           .append(locale.getDecimalSymbol())
                                           .append(locale.getGroupingSymbol())
                                           .append(locale.getMinusSymbol()));
    std::u32string marks;
    for (std::size_t at = 0; at < shown.length();) {
        const char32_t mark = PlainXFANumberChar(shown.nextCodePoint(at));
        // Digits and ordinary signs are left out here, after both sides have been made plain.
        // Otherwise a special minus from the locale would slip into the result.
        if (u_charDigitValue(static_cast<UChar32>(mark)) < 0
            && !signs.find(xqString(std::u32string_view(&mark, 1))))
            marks += mark;
    }
    return marks;
}

// Looks at the first digit and at what follows it directly. With a point for groups "0.125" gives
// true, while "10.125" gives false at its 1. Signs before the digit are passed over.
bool HasXFAGroupBehindZero(XFAFieldImpl& field, const xqString& text)
{
    const xqString group = GetXFAPageLocale(field).getGroupingSymbol();
    XFANodeImpl& content = GetXFAValueContent(field);
    if (group.isEmpty() || !(IsXFANumeric(&content) || isTextOfNumberField(field, &content)))
        return false;
    for (std::size_t at = 0; at < text.length();)
        if (const int digit = u_charDigitValue(static_cast<UChar32>(text.nextCodePoint(at)));
            digit >= 0)
            return digit == 0 && text.view().substr(at).starts_with(group.view());
    return false;
}

// A value that has an item in the list is returned as it is, and so is an empty one. One that the
// list doesn't know comes as the page would show it.
xqString GetXFAListText(XFAFieldImpl& field)
{
    const xqString value = field.getItemValue();
    return value.isEmpty() || !field.lookupDisplayText(value).isEmpty() ? value
                                                                        : field.getFormattedValue();
}

// The text must read back as the day that the field holds, or leaving the editor without a change
// could alter the date. If it doesn't, the page's text is tried, and at last the raw value.
xqString GetXFAEditText(XFAFieldImpl& field)
{
    const xqString text = field.getEditValue();
    // The first ten characters are the day, as in "2024-01-05". Comparing these alone ignores a
    // time that the edit text may not show.
    const auto dayOf = [](const xqString& value) { return value.view().substr(0, 10); };
    const xqString held = HoldsXFADateOrTime(field) ? field.getRawValueText() : xqString();
    if (LcDate::parseISO(xqString(dayOf(held)))
        && dayOf(ReadXFATypedDate(field, text)) != dayOf(held)) {
        // Two digits of a year say too little, where the page has four.
        const xqString shown = field.getFormattedValue();
        // Stricter than the test above: the page's text has to give back the whole value,
        // including its time.
        return ReadXFATypedDate(field, shown) == held ? shown : held;
    }
    // A picture may fill empty places with blanks, which would be in the way while editing.
    return IsXFANumeric(PeekXFAValueContent(field)) ? xqString(text).trimBlank() : text;
}

// Goes from the strictest comparison to looser ones that the content allows. An ordinary text gets
// no numeric comparison, so the codes "007" and "7" aren't taken for one value on that ground.
bool IsSameXFAValue(XFANodeImpl& node, const xqString& one, const xqString& other)
{
    if (one == other) // also of a node that is gone
        return true;
    const XFANodeImpl* const content = PeekXFAValueContent(node);
    if (HoldsXFATextsAlike(content, one, other))
        return true;
    if (IsXFANumeric(content))
        return isSameValue(one.view(), other.view());
    return (isTextOfNumberField(node, content) || IsXFACalculated(node))
        && isSameEntry(one.view(), other.view());
}

// Nothing means that the text is to be left as it is, since the field has no numbers or the entry
// looks like a code. An empty string means that the field wants a number and this text isn't one.
// Callers must keep the two apart.
std::optional<xqString> ReadXFATypedNumber(XFAFieldImpl& field, const xqString& text)
{
    XFANodeImpl& content = GetXFAValueContent(field);
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    if (isTextOfNumberField(field, &content)) {
        // "00123" has no mark of an amount and so isn't read as a number, which keeps its zeros.
        // An amount that can't be read also gives nothing and not an empty string, as a text may
        // hold it anyway.
        const xqString amount
            = hasMarkOfAmount(text, locale) ? readNumber(field, content, text, locale) : xqString();
        return amount.isEmpty() ? std::nullopt : std::optional(amount);
    }
    if (!IsXFANumeric(&content))
        return std::nullopt;
    return readNumber(field, content, text, locale);
}

XFANumbers GetXFANumbers(XFAFieldImpl& field)
{
    const XFANodeImpl* const content = PeekXFAValueContent(field);
    return IsXFANumeric(content)              ? XFANumbers::own
        : isTextOfNumberField(field, content) ? XFANumbers::asTexts
                                              : XFANumbers::none;
}

bool HoldsXFADateOrTime(XFAFieldImpl& field)
{
    const XFATag tag = GetXFAValueContent(field).getTag();
    return tag == XFATag::date || tag == XFATag::time || tag == XFATag::dateTime;
}

namespace {

// "3.5.1999" for "3/5/1999" or "3-5-1999", if the pattern has points.
xqString withMarksOf(std::string_view pattern, const xqString& text)
{
    const std::size_t mark = pattern.find_first_of("/.-");
    std::string marked(text.view());
    // A month name or a point in the text ends the attempt. What remains is made of digits,
    // slashes, hyphens and blanks, all of which can be exchanged below.
    if (mark == pattern.npos || marked.find_first_not_of("0123456789/- ") != marked.npos)
        return text;
    for (char& each : marked)
        if (each < '0' || each > '9')
            each = pattern[mark];
    return xqString(marked);
}

// Goes from what the field itself prescribes to what is merely common: its pictures, the locale's
// edit pattern, the locale's patterns of other lengths, then general forms. The first fit wins, so
// the order decides what an ambiguous "2/1/24" means. The result is empty if nothing fits.
xqString readTypedDate(XFAFieldImpl& field, const xqString& typed)
{
    // Other programs have blanks that don't end a line.
    const xqString text
        = xqString(typed).replaceAll("\u00A0", " ").replaceAll("\u202F", " ").trimBlank();
    if (text.isEmpty() || !HoldsXFADateOrTime(field))
        return {};
    const XFATag tag = GetXFAValueContent(field).getTag();
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    const bool isTime = tag == XFATag::time;
    for (XFAPictureImpl* picture : {peekPicture(field, XFATag::ui), peekFormatPicture(field)}) {
        if (!picture || picture->getPattern().isEmpty())
            continue;
        const xqString pattern = withShortParts(picture->getPattern().view(), isTime);
        // A year alone is read as January of that year: "2024" becomes "1/2024" for a pattern that
        // has a month.
        if (pattern == "date{YYYY}") // its first day
            if (const auto read
                = xqPicture::parse(locale, xqString("1/").append(text), "date{M/YYYY}"_xq);
                read.isMatch)
                return read.text;
        // The language may have month and day the other way round: "2/1/24", too, is read in this
        // order.
        for (const xqString& each :
            {pattern, WithWholeYear(pattern), xqString(pattern).replaceAll("YYYY", "YY")})
            for (const xqString& date : {text, isTime ? text : withMarksOf(pattern.view(), text)})
                if (const auto read = xqPicture::parse(field.resolveLocale(), date, each);
                    read.isMatch)
                    return read.text;
    }
    if (const xqString read = readByLocale(field, text, View::edited); !read.isEmpty())
        return read;
    // As the language writes it at any length: "5/1/24", "5 January 2024".
    const auto readInLanguage = [&](XFATag kind) {
        // The first two styles are those of View. They are tried again because the patterns are
        // now shortened and also taken with a two-digit year.
        for (const std::int32_t style : {1, 2, 3, 4}) {
            const xqString pattern
                = withShortParts((kind == XFATag::date ? locale.getDatePattern(style)
                                         : kind == XFATag::time
                                         ? locale.getTimePattern(style)
                                         : locale.getDateTimePattern(style, DateTimeForm::clauses))
                                     .view(),
                    isTime);
            for (const xqString& each : {pattern, xqString(pattern).replaceAll("YYYY", "YY")}) {
                const xqPicture::Text read = kind == XFATag::date ? readDate(text, each, locale)
                    : isTime ? xqPicture::parseTime(text, each, locale, true)
                             : xqPicture::Text(readDateTime(text, each, locale));
                if (read && !read->isEmpty())
                    return *read;
            }
        }
        return xqString();
    };
    if (const xqString read = readInLanguage(tag); !read.isEmpty())
        return read;
    // What is the same everywhere: "9:05", "2:30 PM", "2024/1/5", and the day first between points.
    const auto readAnywhere = [&](std::initializer_list<const char*> patterns) {
        // Month names and the halves of the day may be typed in the page's language or in that of
        // the default locale, so the patterns are tried with both.
        for (const xqLocaleFallbackList& names : {locale, xqLocaleFallbackList::getDefault()})
            for (const char* const pattern : patterns) {
                const xqPicture::Text read = isTime
                    ? xqPicture::parseTime(text, xqString(pattern), names, true)
                    : xqPicture::parseDate(text, xqString(pattern), names);
                if (read && !read->isEmpty())
                    return *read;
            }
        return xqString();
    };
    if (isTime)
        return readAnywhere({"H:MM", "H:MM:SS", "h:MM A", "h:MM:SS A", "h:MMA", "H'h'MM"});
    // Has to come before the day is read alone, which would replace the time by midnight.
    if (tag == XFATag::dateTime && text.containsChar('T') && LcDate::parseISO(text)
        && LcTime::parseISO(text))
        return text; // as data have it, and the calendar enters it
    // For a field with date and time, a day without a time is enough. It is read as a date here
    // and completed below.
    xqString day = tag == XFATag::dateTime ? readInLanguage(XFATag::date) : xqString();
    // With slashes or hyphens only forms that begin with the year are listed, as "3/5/2024" is a
    // different day from one country to the next.
    if (day.isEmpty())
        day = readAnywhere({"YYYY/M/D", "YYYY-M-D", "D.M.YYYY", "D.M.YY", "D. MMM YYYY",
            "D. MMM. YYYY", "D'er' MMMM YYYY"});
    // A field with date and time needs both parts, and midnight stands in for the time that wasn't
    // typed.
    return day.isEmpty() || tag == XFATag::date ? day : day.append("T00:00:00");
}

// "3/5/1999" for "3-5-1999", if the language writes that, and "3 déc. 1999" for "3 déc 1999". A
// slash stays: who writes one may mean the month first.
xqString withMarksOfLanguage(XFAFieldImpl& field, const xqString& typed)
{
    constexpr int shortDate = 1;
    std::string text(xqString(typed).trimBlank().view());
    // Numbers alone get the marks of the short date pattern. withMarksOf leaves them alone if that
    // pattern has none.
    if (text.find_first_not_of("0123456789- ") == text.npos)
        return withMarksOf(
            GetXFAPageLocale(field).getDatePattern(shortDate).view(), xqString(text));
    // The first character that isn't part of a number starts the month name, and the point goes in
    // at the next blank, unless the name already ends in a mark.
    if (const std::size_t month = text.find_first_not_of("0123456789. "); month != text.npos)
        if (const std::size_t end = text.find(' ', month); end != text.npos
            && std::string_view("/.-").find(text[end - 1]) == std::string_view::npos)
            text.insert(end, 1, '.');
    return xqString(text);
}

}

// Each step loosens the text a little more: as typed, in plain characters, with the language's
// marks, and last by its month name. A variant equal to the text before it isn't tried again.
xqString ReadXFATypedDate(XFAFieldImpl& field, const xqString& text)
{
    xqString date = readTypedDate(field, text);
    const xqString plain = inPlainForm(text);
    if (date.isEmpty() && plain != text)
        date = readTypedDate(field, plain);
    // Times end here even when unread, since the remaining steps deal with marks and names of
    // dates.
    if (!date.isEmpty() || !HoldsXFADateOrTime(field)
        || GetXFAValueContent(field).getTag() == XFATag::time)
        return date;
    const xqString marked = withMarksOfLanguage(field, plain);
    if (marked != plain)
        date = readTypedDate(field, marked);
    if (date.isEmpty())
        date = ReadDateWithMonthName(plain, GetXFAPageLocale(field));
    // Ten characters are a day without a time, like "2024-01-05".
    const bool lacksTime
        = date.length() == 10 && GetXFAValueContent(field).getTag() == XFATag::dateTime;
    return lacksTime ? date.append("T00:00:00") : date;
}

namespace {

// Its numbers alone, as in "12/31/29" or "311229".
std::vector<std::string> numbersOf(const xqString& text)
{
    // Any character that isn't a digit becomes a blank, and the stream then splits the text at the
    // blanks. Digits of other scripts are turned into ASCII, so that they can be compared with the
    // year of an ISO date.
    std::string digits;
    for (std::size_t at = 0; at < text.length();) {
        const std::int32_t digit = u_charDigitValue(static_cast<UChar32>(text.nextCodePoint(at)));
        digits += digit < 0 ? ' ' : static_cast<char>('0' + digit);
    }
    std::istringstream numbers(digits);
    return {std::istream_iterator<std::string>(numbers), {}};
}

bool hasWholeYear(const xqString& written, std::string_view year)
{
    // More than six digits in a row, as in "31121929", have room for a full year. Six, as in
    // "311229", leave two digits for it.
    return std::ranges::any_of(numbersOf(written),
        [&](const std::string& number) { return number.size() > 6 || number == year; });
}

}

// Tells whether a two-digit year that was read as past could as well lie ahead. If today is in
// 2025, "12/31/29" read as 1929 gives true, as 2029 is within thirty years. 1920 gives false, as
// 2020 is over, and so does 1960, as 2060 is too far off.
bool MayMeanXFANextCentury(const xqString& text, const xqString& date)
{
    constexpr std::int32_t yearsToCome = 30, century = 100;
    const std::optional<LcDate> day = LcDate::parseISO(xqString(date.view().substr(0, 10)));
    return day && !hasWholeYear(text, date.view().substr(0, 4))
        && day->getYear() + century > LcDate::today().getYear()
        && day->getYear() + century <= LcDate::today().getYear() + yearsToCome;
}

// Someone who corrects the day of "1929-12-31" to "12/30/29" doesn't mean 2029. If the last two
// digits of the year are unchanged, the century that the field holds is put before the new date.
xqString KeepXFACentury(XFAFieldImpl& field, const xqString& text, const xqString& date)
{
    constexpr std::size_t sizeOfCentury = 2, sizeOfYear = 4, sizeOfDay = 10;
    const xqString held = field.getRawValueText();
    const std::string_view before = held.view(), after = date.view();
    // The lengths are tested first, so the characters at index 4 exist. Times and incomplete dates
    // drop out here.
    if (before.size() < sizeOfDay || after.size() < sizeOfDay || before[4] != '-' || after[4] != '-'
        || before.substr(sizeOfCentury, 2) != after.substr(sizeOfCentury, 2))
        return date;
    // The text that the person had before their eyes. If it showed the full year, typing a short
    // one was a choice of its own, and the new reading stands.
    const xqString corrected
        = peekPicture(field, XFATag::ui) ? field.getEditValue() : field.getFormattedValue();
    if (hasWholeYear(text, after.substr(0, sizeOfYear))
        || hasWholeYear(corrected, before.substr(0, sizeOfYear)))
        return date;
    const xqString kept
        = xqString(before.substr(0, sizeOfCentury)).append(after.substr(sizeOfCentury));
    // The day may not exist in the other century: "2000-02-29" has no counterpart in 1900, and
    // then the date stays as it was read.
    return LcDate::parseISO(xqString(kept.view().substr(0, sizeOfDay))) ? kept : date;
}

// The value as scripts see it, with a kind that follows the content. Missing or null content gives
// null, while something that isn't a simple content gives the default value.
XFAScriptValue XFAFieldImpl::getRawValue()
{
    XFANodeImpl* node = PeekXFAValueContent(*this);
    auto* content = castObject<XFAContentImpl>(node);
    if (!node || node->isNull())
        return nullptr;
    if (!content)
        return {};
    // Forms with this flag get a number or false even for invalid content. Others get the text
    // itself.
    const auto isOld = [&] { return hasCompatibilityFlag(XFACompatibilityFlag::v29Scripting); };
    if (IsXFANumeric(content))
        return getNumericValue(*content, isOld());
    if (auto* boolean = castObject<XFABooleanImpl>(content)) {
        if (!boolean->isInvalid())
            return boolean->getBoolean();
        return isOld() ? XFAScriptValue(false) : XFAScriptValue(boolean->getValue());
    }
    if (auto* text = castObject<XFATextImpl>(content))
        return text->getText();
    if (auto* exData = castObject<XFAExDataImpl>(content))
        return exData->getValueText(
            {.keepsSpaces = hasCompatibilityFlag(XFACompatibilityFlag::v27XHTMLVersionProcessing)});
    return content->toString();
}

xqString XFAFieldImpl::getRawValueText()
{
    const XFAScriptValue value = getRawValue();
    if (value.getKind() == XFAScriptValue::Kind::number) {
        // A value of the kind number comes from numeric content, so the node exists here and the
        // cast holds.
        auto& content = static_cast<XFAContentImpl&>(*PeekXFAValueContent(*this));
        if (isShownAsWritten(*this, content))
            return content.getValue();
        // Digits that GetXFALongNumber supplies take precedence over those of the double, which is
        // the last resort.
        const auto digits = GetXFALongNumber(content);
        return digits ? *digits : writeNumber(value.getNumber(), content);
    }
    return value.isNull() ? xqString() : value.toString();
}

void XFAFieldImpl::setRawValue(const xqString& text)
{
    const XFANode node = &GetXFAValueContent(*this);
    auto* boolean = castObject<XFABooleanImpl>(node.get());
    // The test also does the work: storeBoolean has already stored the value when it returns true.
    // That is why only the other contents are set below, and why reordering these conditions would
    // change what is stored.
    if (!node->isContentNode() || (boolean && !storeBoolean(*boolean, text)))
        ThrowXFAError(XFAError::notApplicable, {"setRawValue", node->getClassName().view()});
    if (!boolean)
        static_cast<XFAContentImpl&>(*node).setFromText(text);
}

// Returns what stands between the braces: "text{999-9999}" gives "999-9999". The edit picture goes
// before that of the page, and without a closing brace the rest of the pattern is taken.
xqString GetXFATextPicture(XFAFieldImpl& field)
{
    for (const XFATag owner : {XFATag::ui, XFATag::format}) {
        XFAPictureImpl* const picture = peekPicture(field, owner);
        const std::string pattern{picture ? picture->getPattern().view() : std::string_view{}};
        const std::size_t start = pattern.find('{');
        if (pattern.starts_with("text") && start != pattern.npos)
            return xqString(pattern.substr(start + 1, pattern.find('}', start) - start - 1));
    }
    return {};
}

// Zero means no limit. A negative maxChars is raised to 0 before the cast, which would otherwise
// make it a huge number.
std::size_t GetXFATypingLimit(XFAFieldImpl& field)
{
    auto* const content = castObject<XFATextImpl>(PeekXFAValueContent(field));
    const auto most = static_cast<std::size_t>(
        content ? std::max(0, content->getInteger(XFATag::maxChars)) : 0);
    if (most == 0 || CountXFACells(field) > 0)
        return most;
    const std::string picture{GetXFATextPicture(field).view()};
    // Characters that the picture adds are typed too, but don't count as content. With a limit of
    // 7 and "999-9999" the hyphen is no picture symbol, and 8 characters may be typed.
    return most + static_cast<std::size_t>(std::ranges::count_if(picture, [](char symbol) {
        return GetTextPictureSymbols().view().find(symbol) == std::string_view::npos;
    }));
}

// True for a year or a month alone, such as "2024" or "2024-05", if the page would add a day that
// nobody entered.
bool LacksXFADay(XFAFieldImpl& field, const xqString& value)
{
    constexpr std::size_t sizeOfYear = 4, sizeOfDay = 8;
    const XFATag tag = GetXFATag(PeekXFAValueContent(field));
    const std::size_t size = xqString(value).trimBlank().length();
    const auto first = (tag == XFATag::date || tag == XFATag::dateTime) && size < sizeOfDay
        ? LcDate::parseISO(value)
        : std::nullopt;
    if (!first)
        return false;
    // The offsets stay within the year or month: 364 days after January 1 is still December, and
    // 27 days after the first is the 28th, which each month has. If both ends look alike, the
    // picture shows no day, and the value can go through it.
    const LcDate last{first->getDayNumber() + (size == sizeOfYear ? 364 : 27)};
    // ShowXFAValue calls this function in turn. The recursion ends because a full day has at least
    // eight characters and is turned away by the size test.
    const auto show
        = [&](const LcDate& day) { return ShowXFAValue(field, day.format(GetISODatePicture())); };
    return show(*first) != show(last);
}

// The steps go from the most specific to the most general, and the item list has to be first: a
// code there stands for a text and mustn't be formatted as a number or date.
xqString ShowXFAValue(XFAFieldImpl& field, const xqString& raw)
{
    if (const xqString item = field.lookupDisplayText(raw); !item.isEmpty())
        return item;
    if (LacksXFADay(field, raw))
        return raw;
    if (XFAPictureImpl* picture = peekFormatPicture(field)) {
        const xqLocaleFallbackList locale = field.resolveLocale();
        if (const auto [text, isMatch] = picture->formatValue(raw, locale); isMatch)
            return text;
        // A zero that the picture has no match for is shown as the locale's single zero digit,
        // without decimals or signs.
        if (!raw.isEmpty() && IsXFANumeric(PeekXFAValueContent(field))
            && ParseEngineNumber(raw, true) == 0)
            return xqString().appendCodePoint(locale.getZeroDigit());
    }
    return writeWithoutPicture(field, peekFormatPicture(field), raw, View::shown);
}

// For nodes that aren't fields the widget is none, so field isn't used below while it is null.
xqString TellXFAValue(XFANodeImpl& node, const xqString& value)
{
    auto* const field = castObject<XFAFieldImpl>(&node);
    const XFATag widget = field ? GetXFATag(PeekXFAWidget(*field)) : XFATag::none;
    if (value.isEmpty())
        return value;
    if (widget == XFATag::choiceList) {
        std::string items; // of which several may be chosen, a line each
        // "1\n3" becomes the texts of both items with a comma between them. A code without an item
        // stands for itself.
        for (std::size_t position = 0; const auto code = value.nextToken("\n"_xq, position);) {
            const xqString item = field->lookupDisplayText(*code);
            items.append(items.empty() ? "" : ", ").append((item.isEmpty() ? *code : item).view());
        }
        return xqString{items};
    }
    // getFormattedValue knows the current value alone, so any other value, such as an earlier one,
    // is returned raw.
    const bool isAmountOrDate = widget == XFATag::numericEdit || widget == XFATag::dateTimeEdit;
    return isAmountOrDate && value == field->getRawValueText()
        ? field->getFormattedValue().trimBlank()
        : value;
}

xqString XFAFieldImpl::getFormattedValue()
{
    return ShowXFAValue(*this, getRawValueText());
}

void XFAFieldImpl::setFormattedValue(const xqString& text)
{
    readInto(*this, text, peekFormatPicture(*this), View::shown);
}

// Follows the same order as ShowXFAValue but with the ui picture, and a number that it can't show
// is left raw here, except for percentages.
xqString XFAFieldImpl::getEditValue()
{
    try {
        const xqString raw = getRawValueText();
        if (const xqString item = lookupDisplayText(raw); !item.isEmpty())
            return item;
        if (LacksXFADay(*this, raw))
            return raw;
        XFAPictureImpl* picture = peekPicture(*this, XFATag::ui);
        if (!picture || picture->getPattern().isEmpty())
            return writeByLocale(*this, raw, View::edited);
        const auto [text, isMatch] = picture->formatValue(raw, resolveLocale());
        return isMatch ? text : writeWithoutPicture(*this, picture, raw, View::edited);
    } catch (xqExFull& error) {
        // An error on the way, also one from reading the raw value, becomes a logged warning. The
        // caller still gets a text, made from the content directly and without the step that
        // failed.
        error.severity = xfaWarning;
        logError(error);
        return GetXFAObjectString(castObject<XFAContentImpl>(PeekXFAValueContent(*this)));
    }
}

void XFAFieldImpl::setEditValue(const xqString& text)
{
    readInto(*this, text, peekPicture(*this, XFATag::ui), View::edited);
}

// A field without such a picture passes. Otherwise the raw value must fit when formatted, and for
// a text it is enough that it parses, so "555-1234" passes with its hyphen already in place.
bool XFAFieldImpl::passesValidatePicture()
{
    XFAPictureImpl* picture = peekPicture(*this, XFATag::validate);
    const xqString raw = getRawValueText();
    // "text{999-9999}" shows 5551234 so; people write it as they see it.
    return !picture || picture->formatValue(raw, resolveLocale()).isMatch
        || (GetXFATag(PeekXFAValueContent(*this)) == XFATag::text
            && picture->parseValue(raw, resolveLocale()).isMatch);
}
