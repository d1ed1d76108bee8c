/*
 * Judges each edit of a numeric field before it takes effect. admits asks accepts, which turns
 * down what makes no number, and then keeps, which lets some of that in all the same. Both cut the
 * edit into a Change and test it against the Symbols sets in alternatives_, the default locale's
 * first and behind it the field's own where its id differs. isNumber holds the grammar of a
 * number, isWrittenWith just its characters.
 */
#include "forms/fields/kinds/text/numeric_input_filter.h"

#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/edit_client.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace {

// Whole code points, so that a digit beyond U+FFFF counts once. Text here and locale symbols in
// firstOf go through the same PlainXFANumberChar, so that the two can be compared directly.
std::u32string codePointsOf(std::u16string_view units)
{
    std::u32string points;
    for (std::size_t i = 0; i < units.size();) {
        char32_t point = 0;
        U16_NEXT(units, i, units.size(), point);
        points += PlainXFANumberChar(point);
    }
    return points;
}

char32_t firstOf(const xqString& symbol)
{
    std::size_t position = 0;
    return PlainXFANumberChar(symbol.nextCodePoint(position));
}

// Left out, it would join the digits around it: "1/2" is no 12, and "2x 50" no 250. But "5%" is 5
// where no percentages are, and so is "5 $" without currency.
bool partsDigits(char32_t character)
{
    return character != U'%' && character != U'\u066A'
        && u_charType(static_cast<UChar32>(character)) != U_CURRENCY_SYMBOL;
}

}

NumericInputFilter::NumericInputFilter(const XFANode& value, const xqLocaleFallbackList& locale)
    : isInteger_(GetXFATag(value) == XFATag::integer)
    , alternatives_{symbolsOf(xqLocaleFallbackList::getDefault())}
{
    // A float or integer keeps both limits at anyDigits, a negative count that isNumber takes as
    // no limit.
    if (GetXFATag(value) == XFATag::decimal) {
        leadDigits_ = value->getInteger(XFATag::leadDigits);
        fractionDigits_ = value->getInteger(XFATag::fracDigits);
    }
    if (locale.getId() && locale.getId() != xqLocaleFallbackList::getDefault().getId())
        alternatives_.push_back(symbolsOf(locale));
    XFANodeImpl* const owner = value->getParent();
    field_ = owner ? owner->getParent() : nullptr;
    if (XFAFieldImpl* const field = AsXFAField(field_))
        marks_ = GetXFANumberMarks(*field);
    // Or "1.234,5" would lose its comma on the way, and be little more than one.
    alternatives_.back().grouping = firstOf(locale.getGroupingSymbol());
}

// The number pattern gives the place of the minus: an "s" at index 0, or none, puts it before the
// digits, one further on behind them. For mk_MK the pattern doesn't count. The grouping mark stays
// 0; the constructor sets it for the last set alone.
NumericInputFilter::Symbols NumericInputFilter::symbolsOf(const xqLocaleFallbackList& locale)
{
    Symbols symbols{locale.getZeroDigit(), firstOf(locale.getDecimalSymbol()),
        firstOf(locale.getMinusSymbol()), Symbols::signBefore};
    constexpr std::size_t decimalPattern = 0;
    const xqString pattern = locale.getNumberPattern(decimalPattern);
    const std::size_t sign = pattern.view().find('s');
    if (locale.getName().view() == "mk_MK")
        symbols.negative = Symbols::parentheses;
    else if (sign != 0 && sign != std::string_view::npos)
        symbols.negative = Symbols::signAfter;
    return symbols;
}

// With "34" selected in "12345" and 9 typed, left is "12", typed "9" and right "5"; what is
// replaced is in none of them.
NumericInputFilter::Change::Change(const EditChangeRecord& record)
    : typed(codePointsOf(CAS::Text::fromTextHandle(record.change.handle()).units()))
{
    const CAS::Text before = CAS::Text::fromTextHandle(record.textBefore.handle());
    const std::u16string_view units = before.units();
    const std::size_t start = UnitIndexOf(units, record.start);
    left = codePointsOf(units.substr(0, start));
    right
        = codePointsOf(units.substr(std::max<std::size_t>(start, UnitIndexOf(units, record.end))));
}

// A copied amount may have its currency and blanks. It is read as a typed one when the field is
// left.
bool NumericInputFilter::isWholeAmount(const EditChangeRecord& record) const
{
    const Change change(record);
    XFAFieldImpl* const field = AsXFAField(field_);
    if (!field || change.typed.size() < 2 || !change.left.empty() || !change.right.empty())
        return false;
    const CAS::Text pasted = CAS::Text::fromTextHandle(record.change.handle());
    const auto number = ReadXFATypedNumber(*field, xqString(pasted.utf8()));
    // The number read from the paste must still keep to the digit limits.
    return number && !number->isEmpty()
        && acceptsWhole(codePointsOf(CAS::Text::fromUTF8(number->view()).units()));
}

bool NumericInputFilter::accepts(const EditChangeRecord& record) const
{
    if (isWholeAmount(record))
        return true;
    // With "$" among the marks, "$12" is tested as "12". Typed marks alone leave nothing and pass
    // as a deletion does.
    Change change(record);
    for (std::u32string* part : {&change.left, &change.typed, &change.right})
        std::erase_if(*part, [&](char32_t c) { return marks_.find(c) != marks_.npos; });
    const auto& [left, typed, right] = change;
    if (typed.empty())
        return true;
    // An edit begins with what the field shows, such as "$1,234.50". As long as that stands there,
    // the picture that wrote it tells whether the whole is a number.
    const bool isShownByPicture = std::ranges::none_of(alternatives_,
        [&](const Symbols& symbols) { return isWrittenWith(symbols, left + right); });
    // Where each set has "." as decimal mark, the comma in "1,234.50" is unknown to isWrittenWith,
    // so a 7 typed there passes by its character alone. Typed into "12" it must also make a
    // number, such as "127". A typed grouping mark is left out of the first test, as only isNumber
    // knows its places.
    return std::ranges::any_of(alternatives_, [&](const Symbols& symbols) {
        std::u32string letters = typed;
        std::erase(letters, symbols.grouping);
        return isWrittenWith(symbols, letters)
            && (isShownByPicture || isNumber(symbols, left + typed + right));
    });
}

bool NumericInputFilter::admits(const EditChangeRecord& record) const
{
    if (accepts(record))
        return true;
    constexpr std::int32_t error = 0, warning = 1;
    const bool isKept = keeps(record);
    PeluView.beep(isKept ? warning : error);
    return isKept;
}

bool NumericInputFilter::keeps(const EditChangeRecord& record) const
{
    const Change change(record);
    if (change.typed.size() > 1) // a paste that vanished would leave the old number
        return true;
    // Exactly one character is left here: accepts has already passed a change that types nothing.
    const char32_t typed = change.typed.front();
    if (u_charDigitValue(static_cast<UChar32>(typed)) < 0 && !partsDigits(typed))
        return false;
    if (change.left.empty() && u_isalpha(static_cast<UChar32>(typed)))
        return false; // it parts nothing
    // "1,234" may be a thousand to who types it, and no 1,23. Other digits beyond the limits stay
    // out of what is still a number.
    constexpr std::size_t groupSize = 3;
    const std::size_t mark = change.left.find_last_of(U".,");
    // In "1,23" the mark is at 1 and the length is 4; 4 - 1 = 3, so a 4 behind it is kept. "1,234"
    // gives 4 and is past that.
    const bool mayBeGroup = mark != change.left.npos && mark <= groupSize
        && change.left.size() - mark <= groupSize && !change.left.starts_with(U'0');
    // A copy without limits tells a digit too many from other errors. With two fraction digits
    // allowed, an 8 behind "12345.67" is dropped: the text is a number before it and, but for the
    // limit, after it.
    NumericInputFilter anyLength = *this;
    anyLength.leadDigits_ = anyLength.fractionDigits_ = anyDigits;
    return mayBeGroup || !acceptsWhole(change.left + change.right)
        || !anyLength.acceptsWhole(change.left + change.typed + change.right);
}

bool NumericInputFilter::acceptsWhole(const CAS::Text& text) const
{
    return acceptsWhole(codePointsOf(text.units()));
}

bool NumericInputFilter::acceptsWhole(std::u32string_view text) const
{
    return std::ranges::any_of(
        alternatives_, [&](const Symbols& symbols) { return isNumber(symbols, text); });
}

// Order doesn't count: "2-1" passes where "-" is the minus. accepts relies on grouping marks
// failing here to recognise what the picture wrote.
bool NumericInputFilter::isWrittenWith(const Symbols& symbols, std::u32string_view text) const
{
    return std::ranges::all_of(text, [&](char32_t c) {
        if ((c >= symbols.zero && c < symbols.zero + 10) || (!isInteger_ && c == symbols.decimal))
            return true;
        return symbols.negative == Symbols::parentheses ? c == U'(' || c == U')' || c == U' '
                                                        : c == symbols.minus;
    });
}

// Also of a number that is only half written: "-", "12.", "(5".
bool NumericInputFilter::isNumber(const Symbols& symbols, std::u32string_view text) const
{
    const auto take = [&](char32_t wanted) {
        const bool isThere = !text.empty() && text.front() == wanted;
        text.remove_prefix(isThere);
        return isThere;
    };
    const auto takeDigits = [&] {
        std::int32_t count = 0;
        for (; !text.empty() && text.front() >= symbols.zero && text.front() < symbols.zero + 10;
             ++count)
            text.remove_prefix(1);
        return count;
    };

    // A space may stand in the place of each parenthesis, so that columns of numbers line up.
    const bool inParentheses = symbols.negative == Symbols::parentheses && take(U'(');
    const bool afterSpace
        = symbols.negative == Symbols::parentheses && !inParentheses && take(U' ');
    if (symbols.negative == Symbols::signBefore)
        take(symbols.minus);
    // No group follows a leading zero, or "0,5" would pass as a half-written group where the comma
    // is the grouping mark.
    const bool mayHaveGroups = symbols.grouping && !text.starts_with(symbols.zero);
    std::int32_t digits = takeDigits();
    bool isGroupWhole = true;
    // A short group passes while it is being typed, as in "1,23". The count runs on through the
    // groups: "1,234" has four leading digits.
    while (mayHaveGroups && digits > 0 && take(symbols.grouping)) {
        const std::int32_t group = takeDigits();
        isGroupWhole = group == 3;
        digits += group;
    }
    if (!isInteger_) {
        if (leadDigits_ >= 0 && digits > leadDigits_)
            return false;
        // So "1,234.5" passes and "1,23.5" doesn't.
        if (take(symbols.decimal) && !isGroupWhole)
            return false;
        digits = takeDigits();
        if (fractionDigits_ >= 0 && digits > fractionDigits_)
            return false;
    }
    // With parentheses, "(5)", "5)" and " 5 " pass. A space on one side doesn't pair with a
    // parenthesis on the other, so "(5 " and " 5)" fail.
    if (symbols.negative == Symbols::signAfter)
        take(symbols.minus);
    else if (symbols.negative == Symbols::parentheses && !(!afterSpace && take(U')')))
        !inParentheses&& take(U' ');
    // Every part may be missing, so empty text counts as a number; anything that no step took
    // makes it none.
    return text.empty();
}
