#include "forms/document/formdata/spreadsheet/data_totals.h"

#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"

#include <algorithm>

namespace {

// Where the data say nothing, the form has its defaults. Answers with the fields that they have.
std::set<std::u16string> fillIn(PDDoc form, const ExportRow& row)
{
    std::set<std::u16string> given;
    const KeptAnswers asSent{form};
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const CAS::Text name = field->getFullName().toText();
        CAS::Text loneValue = name;
        loneValue.append(CAS::Text::fromBytes(".value"));
        auto cell = row.find(name);
        cell = cell == row.end() ? row.find(loneValue) : cell;
        std::vector<FormString> texts{field->getDVText(FormString::utf16)};
        if (cell != row.end()) {
            given.emplace(name.units());
            CAS::Text value;
            value.setFromUnicode(UnquoteCell(cell->second.units()));
            texts = {FormString::fromText(value.handle())};
            if (field->getType() == "ListBox"_atom) {
                texts.clear();
                for (const CAS::Text& choice : SplitChoices(value))
                    texts.push_back(FormString::fromText(choice.handle()));
            }
        }
        tryHost([&] { SetGivenTexts(*field, texts); });
        return true;
    });
    return given;
}

// Viewers without scripts send what the empty form shows, such as the price of the shipping alone.
class EmptyFormTotals {
public:
    explicit EmptyFormTotals(PDDoc form)
    {
        const std::set<std::u16string> none = fillIn(form, {});
        for (const auto& [field, value] : CompleteReturnedData(form, none, {}).values)
            cells_[field].setFromUnicode(QuoteCell(value.units()));
    }
    ExportRow without(ExportRow row) const
    {
        std::erase_if(row, [&](const auto& cell) {
            const auto empty = cells_.find(cell.first);
            return empty != cells_.end() && empty->second.compare(cell.second) == 0;
        });
        return row;
    }

private:
    ExportRow cells_;
};

void completeTotals(PDDoc form, std::vector<DataRow*> rows, CollectedFiles& collected)
{
    std::erase_if(rows, [](const DataRow* row) { return row->hasTotals; });
    if (rows.empty() || GetCalcOrderList(form).count() == 0)
        return;
    const FormColumns columns{form};
    std::erase_if(
        rows, [&](const DataRow* row) { return !columns.haveAllOf(collected.rows[row->key]); });
    TempFilePath copy; // the form may be on the screen, or somebody's answer
    if (rows.empty() || copy.saveDoc(form, GetFileName(GetPathOfDocument(form))))
        return;
    const InputDocument blank{copy.path()};
    const EmptyFormTotals emptyTotals{blank.form()};
    for (DataRow* const row : rows) {
        ExportRow& cells = collected.rows[row->key];
        row->hasTotals = true;
        const std::set<std::u16string> given = fillIn(blank.form(), emptyTotals.without(cells));
        CompletedTotals totals = CompleteReturnedData(
            blank.form(), given, CAS::Text::fromUTF8(row->key.substr(row->key.rfind('/') + 1)));
        for (const auto* const values : {&totals.values, &totals.defaults})
            for (const auto& [column, value] : *values) {
                collected.columns.add(column);
                cells[column].setFromUnicode(QuoteCell(value.units()));
            }
        row->note = std::move(totals.note);
    }
}

}

FormColumns::FormColumns(PDDoc form)
{
    CollectZazoFormFieldOrder(form, fields_, leftOut_);
}

bool FormColumns::haveAllOf(const ExportRow& row) const
{
    const auto isField = [&](const CAS::Text& column) {
        return fields_.contains(column) || leftOut_.contains(column);
    };
    return !row.empty() && std::ranges::all_of(row, [&](const auto& cell) {
        CAS::Text list;
        if (const auto name = WithoutValue(cell.first.units()))
            list.setFromUnicode(*name);
        return isField(cell.first) || isField(list);
    });
}

void ReadDataRows(PDDoc form, CollectedFiles& collected, bool namedAlone)
{
    const FormIdentity identity = GetFormIdentity(form);
    std::vector<DataRow*> rows;
    for (DataRow& row : collected.dataRows) {
        const int likeness = CompareIdentities(row.form, identity);
        if (likeness > row.likeness) {
            collected.rows[row.key] = row.asWritten;
            collected.numbers.ofRows[row.key].clear();
            row = {.key = row.key,
                .form = row.form,
                .formFile = row.formFile,
                .asWritten = std::move(row.asWritten),
                .likeness = likeness};
        } else if (row.likeness > 0 || namedAlone) {
            continue;
        }
        rows.push_back(&row);
    }
    tryHost([&] { completeTotals(form, rows, collected); });
    ReadDataCells(form, rows, collected);
}
