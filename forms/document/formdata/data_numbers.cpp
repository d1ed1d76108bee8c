/*
 * Tells a decimal point from a point between thousands when a number passes between a data file
 * and a field; writing asks reading what would become of a text and alters only what would come
 * back changed.
 */
#include "forms/document/formdata/data_numbers.h"

#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"

FormString ReadDataNumber(CPDField& field, const FormString& given)
{
    CAS::Text text = given.toText();
    if (given.findChar(u'.') >= 0)
        RemoveTypedGroups(field, text);
    if (text.compare(given.toText()) == 0)
        return given;
    const FieldScripts scripts = LoadFieldScripts(&field);
    constexpr int digitsOfGroup = 3;
    // What is calculated was written by a program, and so was a percentage: 1.125 is 112.5 %.
    const bool mayHaveGroups = scripts.category == "Number"_atom && scripts.calculate.isEmpty()
        && ParseNumberFormatScript(scripts).decimals < digitsOfGroup;
    return mayHaveGroups ? FormString::fromText(text.handle()) : given;
}

FormString WriteDataNumber(CPDField& field, const FormString& stored)
{
    const bool isNumber = ClassifyValueText(stored.units()) != ValueTextKind::text;
    if (!isNumber || ReadDataNumber(field, stored) == stored)
        return stored;
    FormString number = stored;
    // Reading changes only a text with a point in it, so the zero lands behind decimals and keeps
    // the value: 12 stays 12 and can't become 120.
    return number.append(FormString::plain("0"));
}
