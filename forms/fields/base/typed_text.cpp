/*
 * Prepares what a person types or pastes for a field that formats numbers or dates, and answers
 * whether a number would be rounded or a copied text holds several values. ReadTypedText changes
 * the text in place and leaves that of other fields alone; the two tests change nothing.
 */
#include "forms/fields/base/typed_text.h"

#include "forms/engine/base/digits.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>

namespace {

// Keyboards of East Asia have digits and signs as wide as their letters.
void takeNarrowCharacters(CAS::Text& text)
{
    std::u16string units{text.units()};
    std::ranges::transform(units, units.begin(),
        [](char16_t unit) { return static_cast<char16_t>(FromFullWidthChar(unit)); });
    if (units != text.units())
        text.setFromUnicode(units);
}

}

void ReadTypedText(CPDField& field, CAS::Text& text)
{
    const TypedFormat format = GetTypedFormat(field);
    if (format == TypedFormat::text)
        return;
    takeNarrowCharacters(text);
    // This also holds for a text that is empty already.
    if (text.units().find_first_not_of(u' ') == text.units().npos) // nothing to a person
        return text.setFromUnicode({});
    if (format == TypedFormat::number)
        RemoveTypedGroups(field, text);
}

bool RoundsTypedNumber(CPDField& field, const CAS::Text& text)
{
    const FieldScripts scripts = LoadFieldScripts(&field);
    if (scripts.category != "Number"_atom || ParseNumberFormatScript(scripts).decimals != 0)
        return false;
    const std::u16string_view units = text.units();
    // A comma is the decimal mark only when the field shows one and the text has one; otherwise
    // the last point is.
    const bool hasComma = ShowsDecimalComma(field) && units.find(u',') != units.npos;
    const std::size_t mark = units.rfind(hasComma ? u',' : u'.');
    // Zeros behind the mark lose nothing: "2.00" gives false, and "2.50" gives true because of the
    // 5.
    return mark != units.npos && units.find_first_of(u"123456789", mark) != units.npos;
}

bool HoldsSeveralCells(const CAS::Text& text)
{
    constexpr std::u16string_view blanks = u" \t\r\n";
    const std::u16string_view units = text.units();
    const std::size_t start = units.find_first_not_of(blanks);
    // Blanks at both ends are left out: "12" with a tab behind it is one cell, "1", tab, "2" are
    // several. A space inside doesn't separate, so "1 000" is one.
    return start != units.npos
        && units.substr(0, units.find_last_not_of(blanks) + 1).find_first_of(u"\t\r\n", start)
        != units.npos;
}
