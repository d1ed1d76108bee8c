#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/util/strings/form_string.h"

#include <algorithm>
#include <map>
#include <span>
#include <tuple>

// The fields of a plain form.
class FormColumns {
public:
    explicit FormColumns(PDDoc form);
    std::size_t countFieldsIn(const ExportRow& row) const;
    bool haveAllOf(const ExportRow& row) const;
    bool areAllIn(const ExportRow& row) const;

private:
    OrderedTextSet fields_, leftOut_;
};

// How near a form is to data. Their file may have been replaced by a later version of the form, and
// many data leave out what is empty: so neither its name nor its fields tell all.
struct Likeness {
    Likeness(const FormIdentity& named, const std::vector<FormIdentity>& files, bool hasSameFields);
    auto byFields() const { return std::tuple{isSameCopy, hasSameFields, identity}; }
    auto byIdentity() const { return std::tuple{isSameCopy, identity, hasSameFields}; }

    bool isSameCopy = false, hasSameFields;
    int identity = 0;
};

// Those to which no other one is nearer.
template <class Form>
std::vector<const Form*> FindNearest(const std::vector<std::pair<const Form*, Likeness>>& forms)
{
    std::vector<const Form*> nearest;
    for (const auto& [form, likeness] : forms)
        if (std::ranges::none_of(forms,
                [&](const auto& other) { return other.second.byFields() > likeness.byFields(); })
            || std::ranges::none_of(forms, [&](const auto& other) {
                   return other.second.byIdentity() > likeness.byIdentity();
               }))
            nearest.push_back(form);
    return nearest;
}

// Of several forms, those in which the least speaks against the data.
template <class Form, class Count>
void KeepFittest(std::vector<const Form*>& forms, const Count& countMisfits)
{
    if (forms.size() < 2)
        return;
    std::map<std::size_t, std::vector<const Form*>> byMisfits;
    for (const Form* const form : forms)
        byMisfits[countMisfits(*form)].push_back(form);
    forms = std::move(byMisfits.begin()->second);
}

// Puts what the row says into the form's fields, and what these have begun with into the others.
// Answers with those that it names.
using FieldTexts = std::map<std::u16string, std::vector<FormString>>;
std::set<std::u16string> FillInRow(PDDoc form, const ExportRow& row, const FieldTexts& begun = {});

// Viewers without scripts send what the empty form shows, such as the price of the shipping alone.
class EmptyFormTotals {
public:
    EmptyFormTotals() = default;
    explicit EmptyFormTotals(PDDoc form);
    ExportRow without(ExportRow row) const;

private:
    ExportRow cells_;
};

// A plain form from which data may come.
struct DataForm {
    explicit DataForm(WholeForm& whole);

    CompletedTotals calculate(const DataRow& row) const;
    // Who fills in the form with scripts has all of its totals. What he has otherwise may come from
    // another version of the form, unless the data name this very file.
    bool mayBeOtherVersion(const DataRow& row, const CompletedTotals& totals) const;
    // Values that the form wouldn't have: dates and words that it doesn't write, items of another
    // version, or last year's price. Without formats, only the latter two.
    std::size_t countMisfits(const ExportRow& row, bool withFormats) const;

    WholeForm& whole;
    std::vector<FormIdentity> files; // also of others that are like it
    const std::unique_ptr<InputDocument> file; // of one that calculates nothing
    const PDDoc form; // with nothing, or the answers of one row
    const FormColumns columns;
    const std::set<std::u16string> fieldsOfOne; // of the forms that are joined in it
    const FieldTexts begun; // with the prices and the like that its author has put there
    const ExportRow constants; // of these, what nobody can fill in
    const EmptyFormTotals emptyTotals;
    const FormNumbers numbers;
    const FormLists lists;
};
using DataForms = std::vector<std::unique_ptr<DataForm>>;

bool IsAmount(const CAS::Text& total); // and not 0

// Those from which the rows of one file may come: the one that they name, or else the one that fits
// them best. There are several where nothing tells them apart.
std::vector<const DataForm*> FindReaders(std::span<const DataRow> rows, const DataForms& forms);
// The same among those that calculate. A version with the same fields may be nearer to the data
// than the file that they name.
std::vector<const DataForm*> FindCalculatingForms(
    std::span<const DataRow> rows, const DataForms& forms);

// Writes what the data mean into their row. What the forms read otherwise stays as it is, and is
// noted.
void ReadDataRow(
    DataRow& row, const std::vector<const DataForm*>& readers, CollectedFiles& collected);
