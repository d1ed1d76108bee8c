#include "forms/document/formdata/spreadsheet/typed_cells.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <charconv>

namespace {

// The value itself where it is no date, or the field shows only a part of one.
FormString dateInISO(CPDField& field, const FormString& value)
{
    const auto picture = GetFieldDatePicture(field);
    if (!picture || picture->units().find_first_of(u"dD") == std::u16string_view::npos
        || picture->units().find_first_of(u"yY") == std::u16string_view::npos)
        return value;
    const std::string date
        = ParseFieldDateToPDFDate(field, value).toText().utf8(); // "D:202606051430"
    if (date.size() < 10)
        return value;
    std::string iso = date.substr(2, 4) + "-" + date.substr(6, 2) + "-" + date.substr(8, 2);
    if (date.size() >= 12)
        iso += " " + date.substr(10, 2) + ":" + (date.size() >= 14 ? date.substr(12, 2) : "00");
    return FormString::plain(iso);
}

FormString readTyped(CPDField& field, TypedFormat format, const FormString& value)
{
    return format == TypedFormat::number ? RemoveDecimalsMark(field, ValueForScripts(field, value))
                                         : dateInISO(field, value);
}

bool isCalculated(CPDField& field)
{
    return PDModel.isActionValid(GetTriggerAction(field.getDict(), "C"_atom, false));
}

// Scripts write neither leading nor trailing zeros, and most codes with a point have some.
bool isScriptNumber(std::string_view text)
{
    char digits[32];
    const auto end
        = std::to_chars(digits, std::end(digits), ParseDouble(text), std::chars_format::fixed);
    return text.find('.') != text.npos && text == std::string_view(digits, end.ptr);
}

// A damaged field costs the others nothing.
template <class Read> void forEachTypedField(PDDoc document, const Read& read)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            if (const TypedFormat format = GetTypedFormat(*field);
                format != TypedFormat::text || isCalculated(*field))
                read(*field, format, field->getFullName().toText());
        });
        return true;
    });
}

std::string withoutNoise(std::string number)
{
    constexpr std::size_t mostDigits = 15, digitsOfNoise = 3;
    const std::string rounded = FormatString("%.15g", ParseDouble(number));
    return rounded.size() + digitsOfNoise <= number.size() && number.size() > mostDigits
            && rounded.find('e') == rounded.npos
        ? rounded
        : number;
}

}

bool HasDecimalComma()
{
    return PeluViewUserInterface.getDecimalSeparator() != u'.';
}

void ReadTypedCells(PDDoc document, ExportRow& row, OrderedTextSet& numbers)
{
    forEachTypedField(document, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        const auto cell = row.find(column);
        const FormString stored = field.getValueKey(FormString::utf16);
        if (format == TypedFormat::number
            || (format == TypedFormat::text && isScriptNumber(stored.toText().utf8())))
            numbers.add(column);
        if (cell != row.end() && cell->second.units() == QuoteCell(stored.units()))
            cell->second.setFromUnicode(QuoteCell(readTyped(field, format, stored).units()));
    });
}

void ReadDataCells(
    PDDoc form, const std::vector<ExportRow*>& rows, OrderedTextSet& known, OrderedTextSet& numbers)
{
    if (rows.empty())
        return;
    forEachTypedField(form, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        if (known.contains(column))
            return;
        known.add(column);
        if (format == TypedFormat::number)
            numbers.add(column);
        for (ExportRow* const row : rows)
            if (const auto cell = row->find(column); cell != row->end()) {
                CAS::Text value;
                value.setFromUnicode(UnquoteCell(cell->second.units()));
                if (format == TypedFormat::text && isScriptNumber(value.utf8()))
                    numbers.add(column);
                cell->second.setFromUnicode(QuoteCell(
                    readTyped(field, format, FormString::fromText(value.handle())).units()));
            }
    });
}

void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, OrderedTextSet& numbers)
{
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        auto* const field = dynamic_cast<XFAFormFieldImpl*>(node.get());
        if (!field
            || !(IsXFANumeric(PeekXFAValueContent(*field))
                || (PeekXFAPath(node, {XFATag::calculate, XFATag::script})
                    && isScriptNumber(field->getRawValueText()))))
            continue;
        XFANodeImpl* const named = names == ColumnNames::ofData ? field->getDataNode()
                                                                : static_cast<XFANodeImpl*>(field);
        if (named)
            numbers.add(CAS::Text::fromUTF8(
                WithoutXFARoot(std::string{named->getSOMExpression().view()}, names)));
    }
}

void WriteNumberCells(ExportRow& row, const OrderedTextSet& numbers)
{
    const char mark = HasDecimalComma() ? ',' : '.';
    for (auto& [column, cell] : row) {
        std::string number = cell.utf8();
        std::erase(number, '"');
        const std::size_t point = number.find('.');
        if (point == number.npos || number.rfind('.') != point
            || number.find_first_not_of("0123456789.-") != number.npos || !numbers.contains(column))
            continue;
        number = withoutNoise(std::move(number));
        std::ranges::replace(number, '.', mark);
        cell.setFromUnicode(QuoteCell(std::u16string{number.begin(), number.end()}));
    }
}
