/*
 * Decides whether the points in a number written for a field separate thousands or decimals. Both
 * readers share one test and differ only in whether the number is known to be typed by hand. The
 * two functions for the mark use that test in turn: a zero is added only to a number that would
 * otherwise be misread.
 */
#include "forms/fields/base/written_numbers.h"

#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"

namespace {

FormString withoutGroups(CPDField& field, const FormString& written, bool isByHand)
{
    CAS::Text text = written.toText();
    if (written.findChar(u'.') >= 0)
        RemoveTypedGroups(field, text);
    if (text.compare(written.toText()) == 0)
        return written;
    const FieldScripts scripts = LoadFieldScripts(&field);
    constexpr int digitsOfGroup = 3;
    // What is calculated was written by a program, and so was a percentage: 1.125 is 112.5 %.
    const bool mayHaveGroups = scripts.category == "Number"_atom
        && (isByHand || scripts.calculate.isEmpty())
        && (ParseNumberFormatScript(scripts).decimals < digitsOfGroup
            || ClassifyForeignAmount(field, written) == ForeignAmount::whole);
    return mayHaveGroups ? FormString::fromText(text.handle()) : written;
}

}

FormString ReadWrittenNumber(CPDField& field, const FormString& written)
{
    return withoutGroups(field, written, false);
}

FormString ReadNumberByHand(CPDField& field, const FormString& written)
{
    return withoutGroups(field, written, true);
}

FormString MarkDecimals(CPDField& field, const FormString& number)
{
    if (ReadWrittenNumber(field, number) == number
        || ClassifyValueText(number.units()) == ValueTextKind::text)
        return number;
    FormString marked = number;
    return marked.append(FormString::plain("0"));
}

FormString RemoveDecimalsMark(CPDField& field, const FormString& number)
{
    const std::string text = number.toText().utf8();
    if (!text.ends_with('0') || text.find('.') == text.npos)
        return number;
    const FormString unmarked
        = FormString::plain(std::string_view{text}.substr(0, text.size() - 1));
    // The zero goes only if MarkDecimals would add it again: "12.3450" becomes "12.345", but
    // "1.50" stays, as "1.5" needs no mark.
    return MarkDecimals(field, unmarked) == unmarked ? number : unmarked;
}
