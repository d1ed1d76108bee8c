#include "forms/fields/base/typed_text.h"

#include "forms/engine/base/digits.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

// Whether the month comes first, before the day if one is shown. A picture with points has its own
// order for them, and one that begins with the year has none for a date that doesn't.
bool hasMonthFirst(const CAS::Text& picture)
{
    std::string parts = picture.utf8();
    if (parts.find_first_of("dmy") == parts.npos) // "MM/DD/YYYY"
        std::ranges::transform(parts, parts.begin(), [](char c) { return toASCIILower(c); });
    const std::size_t month = parts.find('m');
    return parts.find('.') == parts.npos && month < parts.find('d') && month < parts.find('y');
}

// Between points, the day would come first.
void putSlashesForPoints(CAS::Text& text)
{
    constexpr std::u16string_view digits = u"0123456789";
    std::u16string units{text.units()};
    const std::size_t start = units.find_first_not_of(u' ');
    const std::size_t point = units.find_first_not_of(digits, start);
    const std::size_t next = units.find_first_not_of(u' ', std::min(point, units.size() - 1) + 1);
    if (point == units.npos || next == units.npos || point == start || point - start > 2
        || units[point] != u'.' || digits.find(units[next]) == digits.npos)
        return;
    units[point] = u'/';
    if (const std::size_t second = units.find(u'.', next); second != units.npos)
        units[second] = u'/';
    text.setFromUnicode(units);
}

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
    if (text.units().find_first_not_of(u' ') == text.units().npos) // nothing to a person
        return text.setFromUnicode({});
    if (format == TypedFormat::number)
        return RemoveTypedGroups(field, text);
    if (const auto picture = ParseDatePicture(LoadFieldScripts(&field).format);
        picture && hasMonthFirst(*picture))
        putSlashesForPoints(text);
}

bool RoundsTypedNumber(CPDField& field, const CAS::Text& text)
{
    const FieldScripts scripts = LoadFieldScripts(&field);
    if (scripts.category != "Number"_atom || ParseNumberFormatScript(scripts).decimals != 0)
        return false;
    const std::u16string_view units = text.units();
    const bool hasComma = ShowsDecimalComma(field) && units.find(u',') != units.npos;
    const std::size_t mark = units.rfind(hasComma ? u',' : u'.');
    return mark != units.npos && units.find_first_of(u"123456789", mark) != units.npos;
}

bool HoldsSeveralCells(const CAS::Text& text)
{
    constexpr std::u16string_view blanks = u" \t\r\n";
    const std::u16string_view units = text.units();
    const std::size_t start = units.find_first_not_of(blanks);
    return start != units.npos
        && units.substr(0, units.find_last_not_of(blanks) + 1).find_first_of(u"\t\r\n", start)
        != units.npos;
}
