#include "forms/document/formdata/spreadsheet/typed_cells.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <charconv>

namespace {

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
                format != TypedFormat::text || HasCalculation(field->getDict()))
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
            cell->second.setFromUnicode(QuoteCell(GetMeantValue(field, format, stored).units()));
    });
}

void WriteMeantValues(PDDoc document)
{
    forEachTypedField(document, [](CPDField& field, TypedFormat format, const CAS::Text&) {
        if (format == TypedFormat::text)
            return;
        const FormString stored = field.getValueKey(FormString::utf16);
        const FormString meant = StoreMeantValue(field, field, format, stored);
        if (!(meant == stored))
            Cos.putDictEntry(field.getDict(), "V"_atom,
                NewStringObject(Cos.getObjectDoc(field.getDict()), meant.bytes()));
    });
}

void ReadDataCells(PDDoc form, const std::vector<DataRow*>& rows, CollectedFiles& collected)
{
    if (rows.empty())
        return;
    const bool readsOthers
        = std::ranges::any_of(rows, [](const DataRow* row) { return row->likeness == 0; });
    forEachTypedField(form, [&](CPDField& field, TypedFormat format, const CAS::Text& column) {
        const bool isRead = collected.readColumns.contains(column);
        if (readsOthers)
            collected.readColumns.add(column);
        if (format == TypedFormat::number)
            collected.numbers.add(column);
        for (DataRow* const row : rows) {
            if (isRead && row->likeness == 0)
                continue;
            ExportRow& cells = collected.rows[row->key];
            const auto cell = cells.find(column);
            if (cell == cells.end())
                continue;
            CAS::Text text;
            text.setFromUnicode(UnquoteCell(cell->second.units()));
            const FormString value = FormString::fromText(text.handle());
            if (format == TypedFormat::text && isScriptNumber(text.utf8()))
                collected.numbers.add(column);
            if (row->likeness == 0 && MayMeanAnotherValue(field, value))
                row->uncertain.push_back({column, text});
            cell->second.setFromUnicode(QuoteCell(GetMeantValue(field, format, value).units()));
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
