#include "forms/document/formdata/spreadsheet/data_totals.h"

#include "forms/document/formdata/import/given_values.h"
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

// Where the data say nothing, the form has its defaults.
void fillIn(PDDoc form, const ExportRow& row)
{
    const KeptAnswers asSent{form};
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const CAS::Text name = field->getFullName().toText();
        CAS::Text loneValue = name;
        loneValue.append(CAS::Text::fromBytes(".value"));
        auto cell = row.find(name);
        cell = cell == row.end() ? row.find(loneValue) : cell;
        std::vector<FormString> texts{field->getDVText(FormString::utf16)};
        if (cell != row.end()) {
            CAS::Text given;
            given.setFromUnicode(UnquoteCell(cell->second.units()));
            texts = {FormString::fromText(given.handle())};
            if (field->getType() == "ListBox"_atom) {
                texts.clear();
                for (const CAS::Text& choice : SplitChoices(given))
                    texts.push_back(FormString::fromText(choice.handle()));
            }
        }
        tryHost([&] { SetGivenTexts(*field, texts); });
        return true;
    });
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

void CompleteDataRows(PDDoc form, CollectedFiles& collected)
{
    if (collected.rowsWithoutTotals.empty() || GetCalcOrderList(form).count() == 0)
        return;
    const FormColumns columns{form};
    const auto isOther
        = [&](const std::string& key) { return !columns.haveAllOf(collected.rows[key]); };
    const auto own = std::ranges::stable_partition(collected.rowsWithoutTotals, isOther);
    const std::vector<std::string> rows{own.begin(), own.end()};
    collected.rowsWithoutTotals.erase(own.begin(), own.end());
    TempFilePath copy; // the form may be on the screen, or somebody's answer
    if (rows.empty() || copy.saveDoc(form, GetFileName(GetPathOfDocument(form))))
        return;
    const InputDocument blank{copy.path()};
    for (const std::string& key : rows) {
        ExportRow& row = collected.rows[key];
        fillIn(blank.form(), row);
        const CompletedTotals totals = CompleteReturnedData(
            blank.form(), CAS::Text::fromUTF8(key.substr(key.rfind('/') + 1)));
        for (const auto& [column, value] : totals.values) {
            collected.columns.add(column);
            row[column].setFromUnicode(QuoteCell(value.units()));
        }
        if (!totals.note.isEmpty())
            collected.reports.addNote(totals.note);
    }
}
