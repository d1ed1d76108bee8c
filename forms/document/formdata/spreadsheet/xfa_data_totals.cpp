#include "forms/document/formdata/spreadsheet/xfa_data_totals.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/temp_files.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <set>

namespace {

struct XFADataForm {
    TotalsOfCopies& totals;
    std::set<std::u16string> columns; // without the numbers of rows
};

std::set<std::u16string> columnsOf(const ExportRow& row)
{
    std::set<std::u16string> columns;
    for (const auto& [column, cell] : row)
        columns.insert(WithoutIndices(column.units()));
    return columns;
}

std::vector<XFADataForm> listForms(InputTotals& totals)
{
    std::vector<XFADataForm> forms;
    for (WholeForm& whole : totals.listForms())
        tryHost([&] {
            const PDDoc form = whole.getTotals().openAnew();
            const piDocumentContext* const context
                = XFA.isXFADocument(form) ? FindDocumentContext(form, true) : nullptr;
            XFAFormModelImpl* const model
                = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
            if (!model)
                return;
            OrderedTextSet fields;
            CollectXFAFieldOrder(*model, fields);
            XFADataForm& known = forms.emplace_back(whole.getTotals());
            for (const CAS::Text& field : fields.texts())
                known.columns.insert(WithoutIndices(field.units()));
        });
    return forms;
}

CAS::Text textOf(const ExportRow& row, const CAS::Text& column)
{
    CAS::Text text;
    if (const auto cell = row.find(column); cell != row.end())
        text.setFromUnicode(UnquoteCell(cell->second.units()));
    return text;
}

bool isSameValue(const CAS::Text& first, const CAS::Text& second)
{
    const auto number = readNumericText(first.utf8());
    return first.compare(second) == 0 || (number && number == readNumericText(second.utf8()));
}

// What the form has calculated otherwise than the data have it.
ExportRow calculate(const XFADataForm& form, const ExportRow& sent, const std::string& data)
{
    TempFilePath file;
    if (const std::int32_t error = file.createEmpty(CAS::Text::fromBytes("data.xml")))
        raiseHostError(error);
    CAS::File output;
    output.open(file.path(), fileOpenRead | fileOpenWrite | fileOpenCreate);
    WriteAllBytes(output, data);
    output.close();
    ExportRow totals;
    OrderedTextSet columns;
    ReadXFATotals(form.totals.openWith(file.path()), totals, columns);
    std::erase_if(totals, [&](const auto& total) {
        const CAS::Text now = textOf(totals, total.first);
        return now.isEmpty() || isSameValue(now, textOf(sent, total.first));
    });
    return totals;
}

void completeRow(const std::string& key, const std::string& data,
    const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    ExportRow& row = collected.rows[key];
    const std::set<std::u16string> columns = columnsOf(row);
    std::vector<const XFADataForm*> candidates;
    for (const XFADataForm& form : forms)
        if (!columns.empty() && std::ranges::includes(form.columns, columns))
            candidates.push_back(&form);
    const auto isExact = [&](const XFADataForm* form) { return form->columns == columns; };
    if (std::ranges::any_of(candidates, isExact))
        std::erase_if(candidates, std::not_fn(isExact));

    std::map<CopyTotals, ExportRow> results;
    std::map<CAS::Text, XFAOwnValue, TextOrder> sent;
    for (const XFADataForm* const form : candidates) {
        ExportRow totals = calculate(*form, row, data);
        CopyTotals values;
        for (const auto& [column, cell] : totals) {
            values.emplace(column.units(), cell.units());
            sent[column] = {column, textOf(row, column)};
        }
        results.try_emplace(std::move(values), std::move(totals));
    }
    const bool isSure = results.size() == 1;
    std::vector<XFAOwnValue> told;
    for (const auto& [column, value] : sent)
        if (!isSure || !value.value.isEmpty())
            told.push_back(value);
    collected.reports.addTotals(isSure ? "OldTotals" : "OtherForm",
        CAS::Text::fromUTF8(key.substr(key.rfind('/') + 1)), told);
    if (isSure)
        for (const auto& [column, cell] : results.begin()->second) {
            collected.columns.add(column);
            row[column] = cell;
        }
}

}

void CompleteXFADataRows(CollectedFiles& collected)
{
    if (collected.xfaData.empty())
        return;
    const std::vector<XFADataForm> forms = listForms(collected.totals);
    for (const auto& [key, data] : collected.xfaData)
        StopErrors([&] { completeRow(key, data, forms, collected); });
}
