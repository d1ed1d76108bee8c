/*
 * Works out which number or date a field means by a text, compares and rewrites values by that
 * meaning, and tells where a text could be read in two ways. GetMeantValue is the centre: XFA
 * fields go through readers of their own, others through the date parser or ValueForScripts, and
 * HasDefaultValue, StoreMeantValue and RewriteValue build on its answer. The doubtful cases rest
 * on ReadDayAndMonth for dates and on mayBeThousands for amounts. AmountsOfData settles the latter
 * with two flags gathered from a whole data file.
 */
#include "forms/fields/formats/meant_values.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <optional>
#include <utility>

namespace {

// The value itself where it is no date, or the field shows only a part of one.
FormString dateInISO(CPDField& field, const FormString& value)
{
    if (!ShowsWholeDates(field))
        return value;
    const std::string date
        = ParseFieldDateToPDFDate(field, value).toText().utf8(); // "D:202606051430"
    // With the "D:", year, month and day take ten characters. Anything shorter is no full date,
    // and the value stays.
    if (date.size() < 10)
        return value;
    std::string iso = date.substr(2, 4) + "-" + date.substr(6, 2) + "-" + date.substr(8, 2);
    // The 14 characters of "D:202606051430" give "2026-06-05 14:30". Where an hour has no two
    // digits of minutes behind it, "00" is put there.
    if (date.size() >= 12)
        iso += " " + date.substr(10, 2) + ":" + (date.size() >= 14 ? date.substr(12, 2) : "00");
    return FormString::plain(iso);
}

FormString readByXFA(XFAFieldImpl& field, TypedFormat format, const FormString& value)
{
    const xqString text = XQStringFromFormString(value);
    const xqString read = format == TypedFormat::dateOrTime
        ? ReadXFATypedDate(field, text)
        : ReadXFATypedNumber(field, text).value_or(xqString{});
    // An empty reading gives the value back, so callers can't tell a failed reading from a value
    // that needed none.
    return read.isEmpty() ? value : NewFormStringFromXQString(read);
}

// What is meant, as a person types it there.
FormString typeIntoXFA(XFAFieldImpl& field, TypedFormat format, const FormString& meant)
{
    std::string number = meant.toText().utf8();
    // Dates, and texts with other characters than these, go in unchanged. Of the rest, "1250.5"
    // becomes "1250,5" where the locale has a comma, and "12." has to lose its point first, or it
    // would end up as "12,".
    if (format != TypedFormat::number || number.find_first_not_of("-.0123456789") != number.npos)
        return meant;
    if (number.ends_with('.')) // as data have whole numbers
        number.pop_back();
    return NewFormStringFromXQString(
        xqString{number}.replaceAll(".", GetXFAPageLocale(field).getDecimalSymbol().view()));
}

struct DecimalNotation {
    char mark;
    int decimals;
};

// Nothing for what is calculated, or no number.
std::optional<DecimalNotation> notationOf(CPDField& field)
{
    if (XFAFieldImpl* const own = AsXFAField(field.getXFANode(true))) {
        XFANodeImpl* const content = PeekXFAValueContent(*own);
        if (GetXFATag(content) != XFATag::decimal || IsXFACalculated(*own))
            return std::nullopt;
        const int decimals = content->getInteger(XFATag::fracDigits);
        // A negative fracDigits sets no limit here: the largest int never counts as fewer than
        // three digits in mayBeThousands.
        return DecimalNotation{GetXFAPageLocale(*own).getDecimalSymbol().view().front(),
            decimals < 0 ? std::numeric_limits<int>::max() : decimals};
    }
    const FieldScripts scripts = LoadFieldScripts(&field);
    if (scripts.category != "Number"_atom || !scripts.calculate.isEmpty())
        return std::nullopt;
    return DecimalNotation{
        ShowsDecimalComma(field) ? ',' : '.', ParseNumberFormatScript(scripts).decimals};
}

// Three digits behind the decimal mark of a field that shows fewer: others have them as thousands.
bool mayBeThousands(CPDField& field, std::string_view text)
{
    constexpr int digitsOfGroup = 3;
    const char mark = FindAmountMarks(text).open;
    // A field that shows three or more decimals may write 1.25 as "1,250" itself, so nothing is in
    // doubt there. Its notation is looked up only if the text has an open mark.
    const auto notation = mark ? notationOf(field) : std::nullopt;
    return notation && mark == notation->mark && notation->decimals < digitsOfGroup;
}

constexpr int months = 12;

// The mark of a day up to the 12th; 0 where day and month can't be confused.
char markOfOpenDate(const std::string& text)
{
    const auto date = ReadDayAndMonth(text);
    return date && date->isOpen() ? date->mark : 0;
}

bool hasOtherMark(CPDField& field, const std::string& date)
{
    const char mark = markOfOpenDate(date);
    // A picture without the date's mark shows that the date was written elsewhere, as "07/09/1951"
    // in a field with "dd.mm.yyyy". No picture proves nothing and gives false.
    const auto picture = mark ? GetFieldDatePicture(field) : std::nullopt;
    return picture && picture->utf8().find(mark) == std::string::npos;
}

}

bool DayAndMonth::isOpen() const
{
    // "05/05/2020" isn't open, as both orders give the same day, and neither is "18/03/2011", as
    // no month is 18.
    return first != second && first <= months && second <= months;
}

std::optional<DayAndMonth> ReadDayAndMonth(const std::string& text)
{
    DayAndMonth date;
    int year = 0;
    char sameMark = 0;
    // All five parts must be there, and both marks be the same. This keeps ISO dates out:
    // "1951-09-07" falls apart into 19, '5', 1, '-' and 9, and its marks differ. Text behind the
    // year isn't looked at.
    const int count = std::sscanf(
        text.c_str(), "%2d%c%2d%c%4d", &date.first, &date.mark, &date.second, &sameMark, &year);
    return count == 5 && date.mark == sameMark && date.mark != '.' ? std::optional{date}
                                                                   : std::nullopt;
}

// Phone numbers are let through before a number reader can see them. Every format but dateOrTime
// ends at the number readers, so HasDefaultValue and RewriteValue drop text fields before they
// ask.
FormString GetMeantValue(CPDField& field, TypedFormat format, const FormString& value)
{
    if (format == TypedFormat::number && IsPhoneNumber(value))
        return value;
    if (XFAFieldImpl* const own = AsXFAField(field.getXFANode(true)))
        return readByXFA(*own, format, value);
    return format == TypedFormat::dateOrTime
        ? dateInISO(field, value)
        : RemoveDecimalsMark(field, ValueForScripts(field, value));
}

bool HasDefaultValue(CPDField& field)
{
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom),
                 byDefault = GetInheritedEntry(field.getDict(), "DV"_atom);
    // Equal entries need no reading, and for text fields this is the only test.
    if (CosObjectsEquivalent(value, byDefault))
        return true;
    const TypedFormat format = GetTypedFormat(field);
    const auto meaningOf = [&](CosObj text) {
        return GetMeantValue(field, format, FormString::fromCosObj(text)).toText().utf8();
    };
    return format != TypedFormat::text && isSameValue(meaningOf(value), meaningOf(byDefault));
}

FormString StoreMeantValue(
    CPDField& reader, CPDField& source, TypedFormat format, const FormString& value)
{
    // The source decides what the text means, the reader only how decimals are marked. Dates are
    // passed on just as GetMeantValue gives them.
    const FormString meant = GetMeantValue(source, format, value);
    return format == TypedFormat::number ? MarkDecimals(reader, meant) : meant;
}

FormString RewriteValue(CPDField& field, CPDField& source, const FormString& value)
{
    const TypedFormat format = GetTypedFormat(field);
    if (format == TypedFormat::text || GetTypedFormat(source) != format)
        return value;
    // An XFA target gets the value as typed in its own page locale, but it is still the source
    // that says what it means.
    if (XFAFieldImpl* const own = AsXFAField(field.getXFANode(true)))
        return typeIntoXFA(*own, format, GetMeantValue(source, format, value));
    // With the same format script, both fields read the text alike and it can stay. A foreign
    // whole amount is the exception: "3.500" for 3500 has to be written anew.
    if (LoadFieldScripts(&source).format.compare(LoadFieldScripts(&field).format) == 0
        && ClassifyForeignAmount(source, value) != ForeignAmount::whole)
        return value;
    return StoreMeantValue(field, source, format, value);
}

bool MayMeanAnotherValue(CPDField& field, const FormString& value)
{
    const std::string text = value.toText().utf8();
    switch (GetTypedFormat(field)) {
    case TypedFormat::number:
        return mayBeThousands(field, text);
    case TypedFormat::dateOrTime:
        return hasOtherMark(field, text) || HasOpenYear(field, value.toText());
    case TypedFormat::text:
        break;
    }
    return false;
}

bool MayBeInAnotherMonth(CPDField& field, const FormString& value)
{
    return GetTypedFormat(field) == TypedFormat::dateOrTime
        && markOfOpenDate(value.toText().utf8()) != 0;
}

bool HasDayForMonth(CPDField& field, const FormString& value)
{
    const auto date = GetTypedFormat(field) == TypedFormat::dateOrTime
        ? ReadDayAndMonth(value.toText().utf8())
        : std::nullopt;
    const auto picture = date ? GetFieldDatePicture(field) : std::nullopt;
    if (!picture)
        return false;
    const std::string order = picture->utf8();
    const std::size_t day = order.find('d'), month = order.find('m');
    if (day == order.npos || month == order.npos)
        return false;
    // The letter that the picture has first gives the order. In "mm/dd/yyyy", 'm' is at 0 and 'd'
    // at 3, so "18/03/2011" has 18 as its month and 3 as its day.
    const auto [ownMonth, ownDay]
        = month < day ? std::pair{date->first, date->second} : std::pair{date->second, date->first};
    constexpr int days = 31;
    // 18 is no month but can be a day, and 3 can be the month, so the two are swapped for certain.
    // "45/03/2011" gives false, since swapping doesn't make it a date.
    return ownMonth > months && ownMonth <= days && ownDay >= 1 && ownDay <= months;
}

void AmountsOfData::learn(CPDField& field, const FormString& text)
{
    const char decimal = FindAmountMarks(text.toText().utf8()).decimal;
    // Calculated fields and those without a number format teach nothing, and neither do amounts
    // without a certain decimal mark.
    if (!decimal || !notationOf(field))
        return;
    hasPoint_ |= decimal == '.';
    hasComma_ |= decimal == ',';
}

ForeignAmount AmountsOfData::classify(CPDField& field, const FormString& text) const
{
    const std::string amount = text.toText().utf8();
    const char mark = FindAmountMarks(amount).open;
    if (!mark || !mayBeThousands(field, amount))
        return ForeignAmount::none;
    // A mark is a group if the other one stands before decimals in this data. After "1.250,00",
    // only hasComma_ is set and "3.500" is whole; after "7.50", only hasPoint_ is, and it is a
    // fraction. With both or neither set, the data don't decide.
    const bool isGroup = mark == ',' ? hasPoint_ : hasComma_;
    if (hasPoint_ != hasComma_)
        return isGroup ? ForeignAmount::whole : ForeignAmount::fraction;
    // A point alone is what fields store themselves.
    return isGroup || mark == ',' ? ForeignAmount::uncertain : ForeignAmount::none;
}
