/*
 * Gathers evidence of the decimal mark and the order of day and month in which a form's values
 * were typed, and tells from it whether a reader field may take a text for something else.
 * GetDrawnDecimal recovers a mark from the widget's appearance. WrittenNotation::learn adds that
 * mark and those of the text itself to flags that are set but not cleared again, and counts
 * misfits. mayMeanAnother then weighs the flags against the way the reader itself reads, so its
 * answer depends on which values were learned before.
 */
#include "forms/fields/formats/written_notation.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/shown_text.h"

#include <optional>
#include <string>

namespace {

bool hasDecimalComma(CPDField& reader)
{
    XFAFieldImpl* const own = AsXFAField(reader.getXFANode(true));
    return own ? GetXFAPageLocale(*own).getDecimalSymbol() == "," : ShowsDecimalComma(reader);
}

FormString readDate(CPDField& reader, const FormString& text)
{
    return GetMeantValue(reader, TypedFormat::dateOrTime, text);
}

// A date that was read starts with its year: "2026-01-02" has its first hyphen at index 4,
// "02-01-2026" at index 2 and "02/01/2026" has none.
bool isRead(const FormString& date)
{
    constexpr std::size_t sizeOfYear = 4;
    return date.toText().utf8().find('-') == sizeOfYear;
}

// Whether the reader has the day before the month between such marks. Nothing if it reads no such
// date.
std::optional<bool> startsWithDay(CPDField& reader, char mark)
{
    // Both numbers can be a day or a month, so the probe is a valid date in either order and the
    // result shows which one the reader uses: "02.01.2026" becomes 2026-01-02 if the day comes
    // first and 2026-02-01 if the month does.
    const std::string date = std::string("02") + mark + "01" + mark + "2026";
    const std::string read = readDate(reader, FormString::plain(date)).toText().utf8();
    if (read.starts_with("2026-01-02"))
        return true;
    return read.starts_with("2026-02-01") ? std::optional{false} : std::nullopt;
}

bool keepsDays(CPDField& reader)
{
    return reader.getXFANode(true) || ShowsWholeDates(reader);
}

}

char GetDrawnDecimal(const FormString& value, CosObj widget)
{
    const std::string stored = value.toText().utf8();
    constexpr std::size_t digitsOfGroup = 3;
    // "950" returns 0 before any appearance is read; "1234" and "2.5" go on.
    const bool mayHaveMarks
        = stored.size() > digitsOfGroup || stored.find('.') != std::string::npos;
    if (!mayHaveMarks || !readNumericText(stored))
        return 0;
    const CosObj looks = IsDict(widget) ? Cos.getDictEntry(widget, "AP"_atom) : Cos.getNullObject();
    const auto look
        = IsDict(looks) ? GetDictValueOfType(looks, "N"_atom, CosKind::stream) : std::nullopt;
    const std::string drawn = look ? CAS::Text::own(readDrawnText(*look)).utf8() : std::string{};
    // A drawn text that contains the stored one unchanged was not formatted, and one that shows
    // another number says nothing about this value.
    if (drawn.find(stored) != drawn.npos || showsOtherNumber(stored, drawn))
        return 0;
    const AmountMarks marks = FindAmountMarks(drawn);
    const bool isWhole = stored.find('.') == stored.npos;
    // An open mark may separate groups or decimals. A whole value has no decimals, so where the
    // point of "1.234" is open for a stored 1234 it separates groups, and the decimal mark is the
    // comma.
    return marks.open && isWhole ? (marks.open == '.' ? ',' : '.') : marks.decimal;
}

void WrittenNotation::learn(CPDField& reader, const FormString& value, char drawn)
{
    const std::string text = value.toText().utf8();
    const TypedFormat format = GetTypedFormat(reader);
    if (text.empty() || format == TypedFormat::text)
        return;
    if (format == TypedFormat::number) {
        const bool hasComma = hasDecimalComma(reader);
        // Kept over all fields, because mayBeAnotherDay later sets it against the points found.
        hasReaderComma_ = hasReaderComma_ || hasComma;
        const AmountMarks marks = FindAmountMarks(text);
        // "12.50" is what forms with a decimal comma store, too.
        const bool isStored = marks.decimal == '.' && text.find(',') == text.npos;
        // An open mark proves nothing. "12,50" gives the comma and "1,234.50" the point, while
        // "12.50" falls back on what was drawn, which may be 0 and then teaches nothing.
        const char mark = marks.open ? 0 : marks.decimal && !isStored ? marks.decimal : drawn;
        if (mark) {
            (mark == ',' ? hasComma_ : hasPoint_) = true;
            misfits_ += (mark == ',') != hasComma;
        }
        return;
    }
    if (!keepsDays(reader) || !IsDayWithYear(value.toText()) || isRead(value))
        return;
    constexpr int months = 12;
    const auto date = ReadDayAndMonth(text);
    // No month is above 12: "18/03/2011" shows the day first, "03/18/2011" the month, and
    // "03/04/2011" neither.
    hasDayFirst_ = hasDayFirst_ || (date && date->first > months);
    hasMonthFirst_ = hasMonthFirst_ || (date && date->second > months);
    const auto picture = GetFieldDatePicture(reader);
    const std::size_t mark = text.find_first_of("./-");
    const bool hasOtherMark
        = picture && mark != text.npos && picture->utf8().find(text[mark]) == std::string::npos;
    // A date adds one misfit at most, however many of the reasons apply. Equal numbers such as
    // "05/05/2011" read the same in both orders and are left out of the last one.
    misfits_ += hasOtherMark || !isRead(readDate(reader, value))
        || (date && !date->isOpen() && date->first != date->second
            && startsWithDay(reader, date->mark) != (date->first > months));
}

bool WrittenNotation::mayMeanAnother(
    CPDField& reader, const FormString& text, bool isInOtherLanguage) const
{
    const TypedFormat format = GetTypedFormat(reader);
    if (format == TypedFormat::dateOrTime)
        return mayBeAnotherDay(reader, text, isInOtherLanguage);
    if (format != TypedFormat::number || !FindAmountMarks(text.toText().utf8()).open)
        return false;
    const bool hasComma = hasDecimalComma(reader);
    const bool hasOwn = hasComma ? hasComma_ : hasPoint_;
    const bool hasOther = hasComma ? hasPoint_ : hasComma_;
    // If only one of the two marks was found, it decides alone. With both found hasOther is true
    // below, and with neither the language and the value itself decide.
    if (hasOwn != hasOther)
        return hasOther;
    return hasOther || isInOtherLanguage || MayMeanAnotherValue(reader, text);
}

bool WrittenNotation::mayBeAnotherDay(
    CPDField& reader, const FormString& text, bool isInOtherLanguage) const
{
    if (!keepsDays(reader) || !IsDayWithYear(text.toText()) || isRead(text))
        return false;
    if (!isRead(readDate(reader, text)))
        return true;
    const auto date = ReadDayAndMonth(text.toText().utf8());
    if (!date || !date->isOpen())
        return false;
    const std::optional<bool> isDayFirst = startsWithDay(reader, date->mark);
    // A reader that reads neither order gives no value, which differs from true and from false and
    // so counts as another meaning.
    if (hasDayFirst_ != hasMonthFirst_)
        return isDayFirst != hasDayFirst_;
    if (hasComma_ != hasPoint_ && hasComma_) // who writes decimals so begins with the day
        return isDayFirst != true;
    return isInOtherLanguage || (hasPoint_ && hasReaderComma_) || MayMeanAnotherValue(reader, text);
}
