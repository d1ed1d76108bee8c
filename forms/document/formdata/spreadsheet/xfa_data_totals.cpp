#include "forms/document/formdata/spreadsheet/xfa_data_totals.h"

#include "forms/document/formdata/spreadsheet/data_totals.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/temp_files.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <functional>
#include <set>

namespace {

struct XFADataForm {
    TotalsOfCopies& totals;
    std::set<std::u16string> columns, fields; // without the numbers of rows
    NumberColumns numbers;
};

std::set<std::u16string> columnsOf(const ExportRow& row)
{
    std::set<std::u16string> columns;
    for (const auto& [column, cell] : row)
        columns.insert(WithoutIndices(column.units()));
    return columns;
}

std::vector<XFADataForm> listForms(CollectedFiles& collected)
{
    std::vector<XFADataForm> forms;
    for (WholeForm& whole : collected.totals.listForms())
        tryHost([&] {
            if (!XFA.isXFADocument(whole.getTotals().form()))
                return;
            const PDDoc form = whole.getTotals().openAnew();
            const piDocumentContext* const context = FindDocumentContext(form, true);
            XFAFormModelImpl* const model
                = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
            if (!model)
                return;
            collected.fieldColumns.learn(*model);
            OrderedTextSet fields;
            CollectXFAFieldOrder(*model, fields);
            XFADataForm& known = forms.emplace_back(whole.getTotals());
            for (const CAS::Text& field : fields.texts())
                known.columns.insert(WithoutIndices(field.units()));
            GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
                known.fields.insert(WithoutIndices(field->getFullName().units()));
                return true;
            });
            CollectXFANumberColumns(*model, ColumnNames::ofData, known.numbers);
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

void openWithData(TotalsOfCopies& form, const std::string& data)
{
    TempFilePath file;
    if (const std::int32_t error = file.createEmpty(CAS::Text::fromBytes("data.xml")))
        raiseHostError(error);
    CAS::File output;
    output.open(file.path(), fileOpenRead | fileOpenWrite | fileOpenCreate);
    WriteAllBytes(output, data);
    output.close();
    form.openWith(file.path());
}

// Data of one file.
struct XFADataRow {
    std::string key;
    bool isOfFields; // FDF and XFDF: the texts that these show
    std::set<std::u16string> names; // of its fields, or of its data
    // With these data. Answers with those for which the form lacks a row.
    std::function<std::vector<XFAOwnValue>(TotalsOfCopies& form)> open;
};

CAS::Text sentTotal(
    const XFADataRow& data, const XFADataForm& form, const ExportRow& row, const CAS::Text& column)
{
    const CAS::Text sent = textOf(row, column);
    const auto number = form.numbers.find(column);
    return data.isOfFields && number != form.numbers.end()
        ? ReadNumberOfOtherForm(sent, number->second)
        : sent;
}

// Null where none calculates them for sure.
TotalsOfCopies* completeRow(
    const XFADataRow& data, const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    ExportRow& row = collected.rows[data.key];
    const auto names = data.isOfFields ? &XFADataForm::fields : &XFADataForm::columns;
    std::vector<const XFADataForm*> candidates;
    for (const XFADataForm& form : forms)
        if (!data.names.empty() && std::ranges::includes(form.*names, data.names))
            candidates.push_back(&form);
    const auto isExact = [&](const XFADataForm* form) { return form->*names == data.names; };
    if (std::ranges::any_of(candidates, isExact))
        std::erase_if(candidates, std::not_fn(isExact));

    std::map<CopyTotals, std::pair<ExportRow, TotalsOfCopies*>> results;
    std::map<CAS::Text, XFAOwnValue, TextOrder> sent;
    std::vector<XFAOwnValue> ofAddedRows;
    for (const XFADataForm* const form : candidates) {
        if (auto withoutRow = data.open(form->totals); !withoutRow.empty()) {
            ofAddedRows = std::move(withoutRow); // they would not count
            continue;
        }
        ExportRow totals;
        OrderedTextSet named;
        ReadXFATotals(form->totals.form(), totals, named);
        std::erase_if(totals, [&](const auto& total) {
            const CAS::Text now = textOf(totals, total.first);
            return now.isEmpty() || isSameValue(now, sentTotal(data, *form, row, total.first));
        });
        CopyTotals values;
        for (const auto& [column, cell] : totals) {
            values.emplace(column.units(), cell.units());
            sent[column] = {column, textOf(row, column)};
        }
        results.try_emplace(std::move(values), std::move(totals), &form->totals);
    }
    const CAS::Text file = CAS::Text::fromUTF8(data.key.substr(data.key.rfind('/') + 1));
    if (results.empty())
        collected.reports.addTotals("AddedRows", file, ofAddedRows);
    const bool isSure = results.size() == 1;
    std::vector<XFAOwnValue> told;
    for (const auto& [column, value] : sent)
        if (!isSure || !value.value.isEmpty())
            told.push_back(value);
    collected.reports.addTotals(isSure ? "OldTotals" : "OtherForm", file, told);
    if (!isSure)
        return nullptr;
    const auto& [totals, form] = results.begin()->second;
    const auto numbers = collected.numbers.ofRows.find(data.key);
    for (const auto& [column, cell] : totals) {
        collected.columns.add(column);
        row[column] = cell;
        if (numbers != collected.numbers.ofRows.end())
            numbers->second.emplace(column, NumberColumn{});
    }
    return form;
}

// FDF and XFDF, as other viewers write them.
void completeFields(
    const DataRow& data, const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    const auto open = [&](TotalsOfCopies& form) {
        std::vector<XFAOwnValue> withoutRow;
        form.openAnew([&](PDDoc blank) {
            const std::set<std::u16string> given = FillInRow(blank, data.asWritten);
            for (const auto& [field, cell] : data.asWritten)
                if (const CAS::Text value = textOf(data.asWritten, field);
                    !value.isEmpty() && !given.contains(std::u16string{field.units()}))
                    withoutRow.push_back({field, value});
        });
        return withoutRow;
    };
    TotalsOfCopies* const form
        = completeRow({data.key, true, columnsOf(data.asWritten), open}, forms, collected);
    if (form)
        ReadXFAAnswers(form->form(), collected.rows[data.key], collected.numbers.ofRows[data.key]);
}

}

void CompleteXFADataRows(CollectedFiles& collected)
{
    std::vector<XFADataForm> forms;
    if (!collected.xfaData.empty() || !collected.dataRows.empty())
        forms = listForms(collected);
    for (const std::string& key : collected.plainForms)
        NameAfterData(key, collected);
    for (const DataRow& row : collected.dataRows)
        NameAfterData(row.key, collected);
    for (const auto& [key, data] : collected.xfaData)
        StopErrors([&] {
            const auto open = [&](TotalsOfCopies& form) {
                openWithData(form, data);
                return std::vector<XFAOwnValue>{};
            };
            if (TotalsOfCopies* const form
                = completeRow({key, false, columnsOf(collected.rows[key]), open}, forms, collected))
                ReadXFAAnswers(form->form(), collected.rows[key], collected.numbers.ofRows[key]);
        });
    for (const DataRow& row : collected.dataRows)
        StopErrors([&] { completeFields(row, forms, collected); });
    if (!collected.fieldColumns.isEmpty())
        DropUnusedColumns(collected);
}
