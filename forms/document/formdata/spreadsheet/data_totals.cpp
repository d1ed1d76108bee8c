#include "forms/document/formdata/spreadsheet/data_totals.h"

#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <map>
#include <memory>
#include <tuple>

namespace {

// Viewers without scripts send what the empty form shows, such as the price of the shipping alone.
class EmptyFormTotals {
public:
    explicit EmptyFormTotals(PDDoc form)
    {
        const std::set<std::u16string> none;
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

FieldTexts readTexts(PDDoc form)
{
    FieldTexts texts;
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        texts.emplace(field->getFullName().units(), GetTexts(*field));
        return true;
    });
    return texts;
}

// A form that calculates for data.
struct DataForm {
    explicit DataForm(WholeForm& whole)
        : whole{whole}
        , form{whole.getTotals().openAnew()}
        , columns{form}
        , begun{readTexts(form)}
        , emptyTotals{form}
    {
    }

    CompletedTotals calculate(const DataRow& row) const
    {
        const std::set<std::u16string> given
            = FillInRow(form, emptyTotals.without(row.asWritten), begun);
        return CompleteReturnedData(
            form, given, CAS::Text::fromUTF8(row.key.substr(row.key.rfind('/') + 1)));
    }

    const WholeForm& whole;
    const PDDoc form; // with nothing, or the answers of one row
    const FormColumns columns;
    const FieldTexts begun; // with the prices and the like that its author has put there
    const EmptyFormTotals emptyTotals;
};

std::vector<const DataForm*> findForms(
    const DataRow& row, const std::vector<std::unique_ptr<DataForm>>& forms)
{
    std::vector<std::pair<const DataForm*, Likeness>> known;
    for (const auto& form : forms)
        if (form->columns.haveAllOf(row.asWritten))
            known.emplace_back(
                form.get(), Likeness{row.form, form->whole, form->columns.areAllIn(row.asWritten)});
    return FindNearest(known);
}

void putTotals(const DataForm& form, const DataRow& row, const CompletedTotals& totals,
    CollectedFiles& collected)
{
    ExportRow& cells = collected.rows[row.key];
    ExportRow others = std::exchange(cells, {});
    for (const auto* const values : {&totals.values, &totals.defaults})
        for (const auto& [column, value] : *values) {
            collected.columns.add(column);
            cells[column].setFromUnicode(QuoteCell(value.units()));
        }
    DataRow ofForm{.key = row.key, .likeness = sameIdentity};
    ReadDataCells(form.form, {&ofForm}, collected);
    cells.merge(others);
}

CAS::Text sentValue(const DataRow& row, const CAS::Text& column)
{
    CAS::Text sent;
    if (const auto cell = row.asWritten.find(column); cell != row.asWritten.end())
        sent.setFromUnicode(UnquoteCell(cell->second.units()));
    return sent;
}

// The data have fields that no form here has: theirs is another version, which may calculate
// otherwise.
void tellMissingTotals(const DataRow& row, const std::vector<std::unique_ptr<DataForm>>& forms,
    CollectedFiles& collected)
{
    const auto fieldsIn
        = [&](const auto& form) { return form->columns.countFieldsIn(row.asWritten); };
    const auto version = std::ranges::max_element(forms, {}, fieldsIn);
    if (version == forms.end() || fieldsIn(*version) * 2 <= row.asWritten.size())
        return;
    const ExportRow sent = (*version)->emptyTotals.without(row.asWritten);
    std::vector<XFAOwnValue> missing;
    for (const auto& [column, value] : (*version)->calculate(row).values)
        if (const auto cell = sent.find(column);
            cell == sent.end() || cell->second.units() == QuoteCell(u""))
            missing.push_back({column, sentValue(row, column)});
    collected.reports.addTotals(
        "OtherForm", CAS::Text::fromUTF8(row.key.substr(row.key.rfind('/') + 1)), missing);
}

bool isAmount(const CAS::Text& total) // and not 0
{
    return total.units().find_first_of(u"123456789") != std::u16string_view::npos;
}

// Who fills in the form with scripts has all of its totals. What he has otherwise may come from
// another version of the form, unless the data name this very file.
bool mayBeOfOtherVersion(const DataForm& form, const DataRow& row, const CompletedTotals& totals)
{
    if (totals.old.empty() || Likeness{row.form, form.whole, true}.isSameCopy)
        return false;
    const ExportRow sent = form.emptyTotals.without(row.asWritten);
    return std::ranges::none_of(totals.values, [&](const auto& total) {
        const auto cell = sent.find(total.first);
        const bool isLeftOut = row.asWritten.contains(total.first)
            && (cell == sent.end() || cell->second.units() == QuoteCell(u""));
        return isLeftOut && isAmount(total.second);
    });
}

void tellTotals(const char* message, const DataRow& row, const std::set<std::u16string>& columns,
    CollectedFiles& collected)
{
    std::vector<XFAOwnValue> totals;
    for (const std::u16string& name : columns) {
        CAS::Text column;
        column.setFromUnicode(name);
        totals.push_back({column, sentValue(row, column)});
    }
    collected.reports.addTotals(
        message, CAS::Text::fromUTF8(row.key.substr(row.key.rfind('/') + 1)), totals);
}

void completeRow(
    DataRow& row, const std::vector<std::unique_ptr<DataForm>>& forms, CollectedFiles& collected)
{
    const std::vector<const DataForm*> own = findForms(row, forms);
    if (own.empty())
        return tellMissingTotals(row, forms, collected);
    std::map<CopyTotals, std::pair<const DataForm*, CompletedTotals>> results;
    std::set<std::u16string> ofOtherVersion;
    for (const DataForm* const form : own) {
        CompletedTotals totals = form->calculate(row);
        CopyTotals values;
        for (const auto& [column, value] : totals.values)
            values.emplace(column.units(), value.units());
        if (mayBeOfOtherVersion(*form, row, totals)) {
            for (const auto& [column, value] : totals.values)
                if (isAmount(value))
                    totals.old.emplace(column.units());
            ofOtherVersion.merge(totals.old);
        } else {
            results.try_emplace(std::move(values), form, std::move(totals));
        }
    }
    if (results.empty())
        return tellTotals("OtherTotals", row, ofOtherVersion, collected);
    if (results.size() == 1) {
        auto& [form, totals] = results.begin()->second;
        if (!totals.values.empty())
            putTotals(*form, row, totals, collected);
        row.note = std::move(totals.note);
        return;
    }
    std::set<std::u16string> undecided;
    for (const auto& [values, result] : results)
        for (const auto& [column, value] : values)
            undecided.insert(column);
    tellTotals("OtherForm", row, undecided, collected);
}

}

Likeness::Likeness(const FormIdentity& named, const WholeForm& form, bool hasSameFields)
    : hasSameFields{hasSameFields}
{
    for (const FormIdentity& file : form.files) {
        // A file that nobody has saved again has one identifier twice, and may have passed it on.
        const bool isSaved = !file.copy.empty() && file.copy != file.id;
        isSameCopy = isSameCopy || (isSaved && file.copy == named.copy);
        identity = std::max(identity, CompareIdentities(named, file));
    }
}

std::set<std::u16string> FillInRow(PDDoc form, const ExportRow& row, const FieldTexts& begun)
{
    std::set<std::u16string> given;
    const KeptAnswers asSent{form};
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const CAS::Text name = field->getFullName().toText();
        CAS::Text loneValue = name;
        loneValue.append(CAS::Text::fromBytes(".value"));
        auto cell = row.find(name);
        cell = cell == row.end() ? row.find(loneValue) : cell;
        std::vector<FormString> texts;
        if (const auto former = begun.find(std::u16string{name.units()}); former != begun.end())
            texts = former->second;
        else if (cell == row.end())
            return true;
        if (cell != row.end()) {
            given.emplace(name.units());
            CAS::Text value;
            value.setFromUnicode(UnquoteCell(cell->second.units()));
            texts = {FormString::fromText(value.handle())};
            if (field->getType() == "ListBox"_atom) {
                auto& list = static_cast<CChoiceBasedField&>(*field);
                std::vector<std::u16string> items;
                for (const ChoiceOption& item : list.buildOptionList(FormString::pdfText).options)
                    items.emplace_back(item.key().units());
                texts.clear();
                for (const CAS::Text& choice : SplitItems(value.units(), items))
                    texts.push_back(FormString::fromText(choice.handle()));
            }
        }
        tryHost([&] { SetGivenTexts(*field, texts); });
        return true;
    });
    return given;
}

FormColumns::FormColumns(PDDoc form)
{
    CollectZazoFormFieldOrder(form, fields_, leftOut_);
}

std::size_t FormColumns::countFieldsIn(const ExportRow& row) const
{
    const auto isField = [&](const CAS::Text& column) {
        return fields_.contains(column) || leftOut_.contains(column);
    };
    return std::ranges::count_if(row, [&](const auto& cell) {
        CAS::Text list;
        if (const auto name = WithoutValue(cell.first.units()))
            list.setFromUnicode(*name);
        return isField(cell.first) || isField(list);
    });
}

bool FormColumns::haveAllOf(const ExportRow& row) const
{
    return !row.empty() && countFieldsIn(row) == row.size();
}

bool FormColumns::areAllIn(const ExportRow& row) const
{
    return std::ranges::all_of(fields_.texts(), [&](const CAS::Text& field) {
        CAS::Text loneValue = field;
        loneValue.append(CAS::Text::fromBytes(".value"));
        return row.contains(field) || row.contains(loneValue);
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
    ReadDataCells(form, rows, collected);
}

void CompleteDataRows(CollectedFiles& collected)
{
    if (collected.dataRows.empty())
        return;
    std::vector<CAS::Path> named;
    for (const DataRow& row : collected.dataRows)
        if (row.formFile.hasPath() && std::ranges::none_of(named, [&](const CAS::Path& known) {
                return known.isSame(row.formFile);
            }))
            named.push_back(row.formFile);
    std::vector<std::unique_ptr<DataForm>> forms;
    for (WholeForm& form : collected.totals.listForms(named))
        tryHost([&] {
            if (!XFA.isXFADocument(form.getTotals().form()))
                forms.push_back(std::make_unique<DataForm>(form));
        });
    for (DataRow& row : collected.dataRows)
        tryHost([&] { completeRow(row, forms, collected); });
}
