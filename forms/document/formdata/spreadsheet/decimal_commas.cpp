/*
 * Finds the columns that hold numbers, in a plain document and in an XFA form, and turns points
 * into commas in a row's cells. ReadNumberCells and CollectXFANumberColumns gather column names in
 * an OrderedTextSet, by which WriteDecimalCommas leaves other columns alone. The first also
 * rewrites cells of its document's row as plain numbers.
 */
#include "forms/document/formdata/spreadsheet/decimal_commas.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

bool HasDecimalComma()
{
    return PeluViewUserInterface.getDecimalSeparator() != u'.';
}

void ReadNumberCells(PDDoc document, ExportRow& row, OrderedTextSet& numbers)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    fields->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            if (GetTypedFormat(*field) != TypedFormat::number)
                return;
            const CAS::Text column = field->getFullName().toText();
            numbers.add(column);
            const auto cell = row.find(column);
            const FormString stored = field->getValueKey(FormString::utf16);
            // The column counts as numeric in any case, but a cell is rewritten only while it
            // still holds just what the field stores.
            if (cell == row.end() || cell->second.units() != QuoteCell(stored.units()))
                return;
            const FormString number = RemoveDecimalsMark(*field, ValueForScripts(*field, stored));
            cell->second.setFromUnicode(QuoteCell(number.units()));
        });
        return true;
    });
}

void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, OrderedTextSet& numbers)
{
    if (!HasDecimalComma())
        return;
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        auto* const field = dynamic_cast<XFAFormFieldImpl*>(node.get());
        if (!field || !IsXFANumeric(PeekXFAValueContent(*field)))
            continue;
        // The name has to be built as the columns of the row are, or WriteDecimalCommas would not
        // find it. A field without data has no name after them.
        XFANodeImpl* const named = names == ColumnNames::ofData ? field->getDataNode()
                                                                : static_cast<XFANodeImpl*>(field);
        if (named)
            numbers.add(CAS::Text::fromUTF8(
                WithoutXFARoot(std::string{named->getSOMExpression().view()}, names)));
    }
}

void WriteDecimalCommas(ExportRow& row, const OrderedTextSet& numbers)
{
    for (auto& [column, cell] : row) {
        std::u16string units{cell.units()};
        const std::size_t point = units.find(u'.');
        // Cells are quoted, so quotes may stand beside the digits. With its one point, "234.555"
        // becomes "234,555", while 1.2.3 and 1.5 kg stay.
        const bool isPlain = std::ranges::all_of(units, [](char16_t unit) {
            return (unit >= u'0' && unit <= u'9') || unit == u'.' || unit == u'-' || unit == u'"';
        });
        if (point == units.npos || units.rfind(u'.') != point || !isPlain
            || !numbers.contains(column))
            continue;
        units[point] = u',';
        cell.setFromUnicode(units);
    }
}
