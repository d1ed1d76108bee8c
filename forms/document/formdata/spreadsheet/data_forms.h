#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/strings/form_string.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <span>

// The fields of a plain form.
class FormColumns {
public:
    explicit FormColumns(PDDoc form);
    std::size_t countFieldsIn(const ExportRow& row) const;
    bool haveAllOf(const ExportRow& row) const;
    bool areAllIn(const ExportRow& row) const;
    // Whether it has far more than data with all fields of their form: two forms are joined in it.
    bool areOfJoinedForms(const ExportRow& row) const;

private:
    OrderedTextSet fields_, leftOut_;
    std::vector<CAS::Text> exported_; // also where they are empty
};

// What data name of a form's files, and whether they have all of its fields.
struct Likeness {
    Likeness(const FormIdentity& named, const std::vector<FormIdentity>& files, bool hasSameFields);

    bool isSameCopy = false, hasSameId = false, hasSameFile = false, hasSameFields;
    bool isOther = true; // than that which the data name
    int identity = 0; // as that of one file
};

template <class Form> using KnownForms = std::vector<std::pair<const Form*, Likeness>>;

bool MaySayTheSame(const CAS::Text& cell, const CAS::Text& other); // as one amount, too

// Whether they name no form, and lack some of the texts that this one has.
bool MayBeOfOtherVersion(const FormIdentity& named, const ExportRow& row, PDDoc form);

// Whether the data have another price, or the like, than the form.
bool HaveOtherConstants(const ExportRow& row, const ExportRow& constants);

// Whether the data may be those of this very form. What their codes stand for is unknown otherwise.
template <class Form>
bool IsFormOf(const FormIdentity& named, const ExportRow& row, const Form& form)
{
    const Likeness likeness{named, form.files, true};
    return likeness.isSameCopy
        || (!likeness.isOther && !HaveOtherConstants(row, form.constants)
            && !form.lists.lackItemOf(row));
}

// What several forms, any of which may be that of a row, have read in its cells.
class ReadByAll {
public:
    void add(const ExportRow& read);
    const ExportRow& cells() const { return cells_; } // as the first has read them
    // What others read otherwise. It stays as it was written, or would be what nobody has meant.
    const std::set<CAS::Text, TextOrder>& undecided() const { return undecided_; }

private:
    ExportRow cells_;
    std::set<CAS::Text, TextOrder> undecided_;
};

// Another version may have taken the name of their form by now. Then its prices tell more.
template <class Form>
bool HasLostItsName(const FormIdentity& named, const ExportRow& row, const Form& form)
{
    return named.id.empty() && !named.file.empty() && !Likeness{named, form.files, true}.isOther
        && HaveOtherConstants(row, form.constants);
}

// Whether each of the forms has another price than the data: theirs is a version that isn't there.
template <class Form> bool AreOfMissingVersion(const ExportRow& row, const KnownForms<Form>& forms)
{
    return std::ranges::any_of(row, [&](const auto& cell) {
        std::vector<const CAS::Text*> prices;
        for (const auto& [form, likeness] : forms)
            if (const auto own = form->constants.find(cell.first);
                own != form->constants.end() && !MaySayTheSame(cell.second, own->second))
                prices.push_back(&own->second);
        return prices.size() == forms.size() && cell.second.units() != QuoteCell(u"")
            && std::ranges::any_of(prices,
                [&](const CAS::Text* price) { return !MaySayTheSame(*price, *prices.front()); });
    });
}

// The forms from which data may come, of those that have their fields: the one that they name, or
// else the one that fits them best. Beside an identifier, the name of its file only tells languages
// apart, since this year's form may have that of last year's. There are several where nothing
// decides.
template <class Form, class Measure>
std::vector<const Form*> FindFormsOfData(
    KnownForms<Form> known, const std::vector<const ExportRow*>& rows, const Measure& measure)
{
    const auto keepBest = [&](const auto& rate) {
        if (known.size() < 2)
            return;
        std::map<std::size_t, KnownForms<Form>> byRate;
        for (const auto& each : known)
            byRate[rate(each)].push_back(each);
        known = std::move(byRate.begin()->second);
    };
    keepBest([](const auto& each) { return !each.second.isSameCopy; });
    keepBest([](const auto& each) { return !each.second.hasSameId; });
    keepBest([](const auto& each) { return each.second.isOther; });
    const bool isVersionThere = std::ranges::none_of(
        rows, [&](const ExportRow* row) { return AreOfMissingVersion(*row, known); });
    if (isVersionThere)
        keepBest([](const auto& each) { return !each.second.hasSameFields; });
    std::map<const Form*, Misfits> misfits;
    if (known.size() > 1)
        for (const auto& [form, likeness] : known)
            misfits.emplace(form, measure(*form));
    if (isVersionThere)
        keepBest([&](const auto& each) { return misfits[each.first].values; });
    std::erase_if(known, [all = known](const auto& each) {
        return !each.second.hasSameFile && std::ranges::any_of(all, [&](const auto& other) {
            return other.second.hasSameFile && !each.first->lists.hasLanguageOf(other.first->lists);
        });
    });
    if (std::ranges::all_of(
            known, [&](const auto& each) { return misfits[each.first].formats.has_value(); }))
        keepBest([&](const auto& each) { return *misfits[each.first].formats; });
    std::vector<const Form*> forms;
    for (const auto& [form, likeness] : known)
        forms.push_back(form);
    return forms;
}

// Puts what the row says into the form's fields, and what these have begun with into the others.
// Answers with those that it names.
using FieldTexts = std::map<std::u16string, std::vector<FormString>>;
std::set<std::u16string> FillInRow(PDDoc form, const ExportRow& row, const FieldTexts& begun = {},
    std::vector<XFAOwnValue>* refused = nullptr);

// Viewers without scripts send what the empty form shows, such as the price of the shipping alone.
class EmptyFormTotals {
public:
    EmptyFormTotals() = default;
    EmptyFormTotals(PDDoc form, const FieldTexts& begun);
    ExportRow without(ExportRow row) const;

private:
    ExportRow cells_;
};

// A plain form from which data may come.
struct DataForm {
    explicit DataForm(WholeForm& whole);

    CompletedTotals calculate(
        const DataRow& row, std::vector<XFAOwnValue>* refused = nullptr) const;
    // Who fills in the form with scripts has all of its totals. What he has otherwise may come from
    // another version of the form, unless the data name this very file.
    // A total of 0 may be one that no script has calculated.
    bool mayBeOtherVersion(
        const DataRow& row, const CompletedTotals& totals, bool isZeroCalculated = false) const;
    bool hasAmountsOf(const DataRow& row) const; // that it calculates
    Misfits findMisfits(const DataRow& row) const;

    WholeForm& whole;
    std::vector<FormIdentity> files; // also of others that are like it
    const std::unique_ptr<InputDocument> file; // of one that calculates nothing
    const PDDoc form; // with nothing, or the answers of one row
    const FormColumns columns;
    const std::set<std::u16string> fieldsOfOne; // of the forms that are joined in it
    const FieldTexts begun; // with the prices and the like that its author has put there
    const ExportRow constants; // of these, what nobody can fill in
    const ExportRow firstEntries; // before anybody makes any, but for what it calculates
    const EmptyFormTotals emptyTotals;
    const FormNumbers numbers;
    const FormLists lists;
    const bool changesLists; // by its scripts
};
using DataForms = std::vector<std::unique_ptr<DataForm>>;
// Those among the files, which they refer to. XFA forms are none, and only named.
DataForms MakeDataForms(InputTotals& totals, std::vector<FormIdentity>* ofXFAForms = nullptr);

bool IsAmount(const CAS::Text& total); // and not 0

// Those that can read the rows of one file.
std::vector<const DataForm*> FindReaders(std::span<const DataRow> rows, const DataForms& forms);
// The same among those that calculate.
std::vector<const DataForm*> FindCalculatingForms(
    std::span<const DataRow> rows, const DataForms& forms);

// What a form in another language would read otherwise, unless the data name a file of this one.
std::vector<XFAOwnValue> FindForeignValues(
    const FormIdentity& named, const std::vector<FormIdentity>& files, const ReadCells& read);
// Such values stay in their row as they are, which is told.
void KeepAsWritten(
    const std::string& rowKey, const std::vector<XFAOwnValue>& values, CollectedFiles& collected);

// Values of the form's own fields go into a row, in the place of those that it has.
void PutCellsOfForm(
    const DataForm& form, const std::string& rowKey, ExportRow own, CollectedFiles& collected);

// Writes what the data mean into their row. What the forms read otherwise stays as it is, and is
// noted.
void ReadDataRow(
    DataRow& row, const std::vector<const DataForm*>& readers, CollectedFiles& collected);
