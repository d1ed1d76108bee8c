/*
 * Fills the rows collected from data files with the totals that a form at hand calculates, or
 * reports why it can't. Rows are taken in runs that share a file: the forms that read a run and
 * those that calculate for it are found once, then its rows are read and calculated one by one. A
 * row whose form may be another version is held back, because only the count over the other rows
 * in VersionsOfData decides it. Results and reports go into the shared CollectedFiles.
 */
#include "forms/document/formdata/spreadsheet/data_totals.h"

#include "forms/document/formdata/spreadsheet/data_forms.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/tree/asked_lists.h"
#include "forms/host/tables/host_calls.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace {

void putTotals(const DataForm& form, const DataRow& row, const CompletedTotals& totals,
    CollectedFiles& collected)
{
    ExportRow cells;
    for (const auto* const values : {&totals.values, &totals.defaults})
        for (const auto& [column, value] : *values)
            cells[column].setFromUnicode(QuoteCell(value.units()));
    PutCellsOfForm(form, row.key, std::move(cells), collected);
}

// The data have fields that no form here has: theirs is another version, which may calculate
// otherwise.
void tellMissingTotals(const DataRow& row, const DataForms& forms, CollectedFiles& collected)
{
    const auto fieldsIn
        = [&](const auto& form) { return form->columns.countFieldsIn(row.asWritten); };
    // A form without calculations counts as 0, so the one that calculates and shares the most
    // columns with the row wins, the first of equals. If all count 0, this may still be a form
    // that calculates nothing, which the next condition sorts out.
    const auto version = std::ranges::max_element(
        forms, {}, [&](const auto& form) { return form->whole.calculates ? fieldsIn(form) : 0; });
    // More than half of the row's columns must be fields of the form: of 10 columns, 5 shared ones
    // are too few and 6 are enough. An empty row gives 0 <= 0 and is left alone.
    if (version == forms.end() || !(*version)->whole.calculates
        || fieldsIn(*version) * 2 <= row.asWritten.size())
        return;
    const ExportRow sent = (*version)->emptyTotals.without(row.asWritten);
    std::vector<XFAOwnValue> missing;
    for (const auto& [column, value] : (*version)->calculate(row).values)
        if (const auto cell = sent.find(column);
            cell == sent.end() || cell->second.units() == QuoteCell(u""))
            missing.push_back({column, TextInRow(row.asWritten, column)});
    collected.reports.addTotals("OtherForm", GetRowName(row.key), missing);
}

void tellTotals(const char* message, const DataRow& row, const std::set<std::u16string>& columns,
    CollectedFiles& collected)
{
    std::vector<XFAOwnValue> totals;
    for (const std::u16string& name : columns) {
        CAS::Text column;
        column.setFromUnicode(name);
        totals.push_back({column, TextInRow(row.asWritten, column)});
    }
    collected.reports.addTotals(message, GetRowName(row.key), totals);
}

// Of two versions, the older one may have nothing to calculate, and no fields for it. A copy that
// has lost its calculations still has these.
bool isWithoutTotals(const DataForm& reader, const std::vector<const DataForm*>& own)
{
    // Both field lists must be sorted alike for includes(). With a calculating form of the fields
    // a, b and sum, a reader that has only a and b is without totals, while one that has a, b, sum
    // and c counts as a copy that lost its calculations.
    return !reader.whole.calculates && std::ranges::none_of(own, [&](const DataForm* form) {
        return std::ranges::includes(reader.whole.fields, form->whole.fields);
    });
}

// What a form calculates of a row.
struct FormTotals {
    const DataForm* form;
    CompletedTotals totals;
    std::vector<XFAOwnValue> refused; // which the totals lack
    bool areOfOtherVersion, mayBeOfOtherVersion; // the latter if others that name their form are
    bool areOfLists; // calculated from what was chosen
};

// Refers to its row instead of copying it, so the vector of rows may neither grow nor be sorted
// while such an entry waits.
struct RowTotals {
    DataRow& row;
    bool mayHaveNone;
    std::vector<FormTotals> ofForms;

    bool areOpen() const // until all data are known
    {
        return std::ranges::any_of(ofForms, [](const FormTotals& own) {
            return own.mayBeOfOtherVersion && !own.areOfOtherVersion;
        });
    }
};

// A total of 0 says nothing of the form that has calculated it, or not. Others that name the same
// form do, where more of them contradict the form that is here than fit it.
class VersionsOfData {
public:
    // A row has one vote at most: up if all its forms are contradicted, down if one leaves no
    // total to fill in and has amounts of the row. Two up and one down give 1, which means another
    // version; one of each gives 0, which doesn't.
    void learn(const RowTotals& known)
    {
        int& contradicting = contradicting_[keyOf(known)];
        if (std::ranges::all_of(known.ofForms, &FormTotals::areOfOtherVersion))
            ++contradicting;
        else if (std::ranges::any_of(known.ofForms, [&](const FormTotals& own) {
                     return own.totals.values.empty() && own.form->hasAmountsOf(known.row);
                 }))
            --contradicting;
    }
    bool isOther(const RowTotals& known) const
    {
        const auto found = contradicting_.find(keyOf(known));
        return found != contradicting_.end() && found->second > 0;
    }

private:
    using Key = std::pair<std::string, std::vector<const DataForm*>>;
    // The list of forms is part of the key, so rows that name the same form but were matched with
    // other candidates are counted apart. A name without an id is told by its file.
    static Key keyOf(const RowTotals& known)
    {
        const FormIdentity& named = known.row.form;
        Key key{named.id.empty() ? named.file : named.id, {}};
        for (const FormTotals& own : known.ofForms)
            key.second.push_back(own.form);
        return key;
    }

    std::map<Key, int> contradicting_;
};

RowTotals calculateRow(DataRow& row, const std::vector<const DataForm*>& own, bool mayHaveNone)
{
    RowTotals known{row, mayHaveNone, {}};
    for (const DataForm* const form : own) {
        // Made anew for each form and before its calculation, since it is asked afterwards about
        // the old totals of just that calculation.
        const AskedLists asked;
        std::vector<XFAOwnValue> refused;
        CompletedTotals totals = form->calculate(row, &refused);
        const bool isOther = form->mayBeOtherVersion(row, totals);
        // A certain other version is a possible one, too; areOpen() and completeRow() rely on
        // that.
        const bool mayBeOther = isOther || form->mayBeOtherVersion(row, totals, true);
        const bool areOfLists = mayBeOther
            && std::ranges::any_of(
                totals.old, [&](const std::u16string& total) { return asked.haveAnyFor(total); });
        known.ofForms.push_back(
            {form, std::move(totals), std::move(refused), isOther, mayBeOther, areOfLists});
    }
    return known;
}

void completeRow(RowTotals known, bool isOtherVersion, CollectedFiles& collected)
{
    DataRow& row = known.row;
    // Keyed by the totals themselves: two forms that both calculate sum = 10 are one result, for
    // which the first form stands, while 10 and 12 are two.
    std::map<CopyTotals, FormTotals*> results;
    std::set<std::u16string> ofOtherVersion;
    FormLists uncertain; // of forms that calculate other prices from what was chosen
    for (FormTotals& own : known.ofForms) {
        CompletedTotals& totals = own.totals;
        CopyTotals values;
        for (const auto& [column, value] : totals.values)
            values.emplace(column.units(), value.units());
        if (own.areOfOtherVersion || (isOtherVersion && own.mayBeOfOtherVersion)) {
            if (own.areOfLists)
                uncertain.addListsOf(own.form->lists);
            // Columns with amounts calculated here join the old ones, so that both are named in
            // the report.
            for (const auto& [column, value] : totals.values)
                if (IsAmount(value))
                    totals.old.emplace(column.units());
            ofOtherVersion.merge(totals.old);
        } else {
            results.try_emplace(std::move(values), &own);
        }
    }
    // Stands for a form that has no totals at all. If a form here has come to the same empty
    // result, try_emplace() keeps that one, so a single result never has the null pointer, which
    // would be read below.
    if (!results.empty() && known.mayHaveNone)
        results.try_emplace({}, nullptr);
    if (results.empty()) {
        collected.items.dropItems(row.key); // nobody knows what its version has
        NoteUnknownCodes(row.key, uncertain, collected);
        return tellTotals("OtherTotals", row, ofOtherVersion, collected);
    }
    if (results.size() == 1) {
        auto& [form, totals, refused, isOther, mayBeOther, areOfLists] = *results.begin()->second;
        if (!totals.values.empty())
            putTotals(*form, row, totals, collected);
        collected.reports.addValues("ImportData/Refused", GetRowName(row.key), refused);
        // These cells were empty in the data and are filled now. They are told only where the form
        // isn't the very copy that the row names.
        std::vector<XFAOwnValue> missing;
        for (const auto& [column, total] : totals.values)
            if (IsAmount(total) && TextInRow(row.asWritten, column).isEmpty())
                missing.push_back({column, total});
        if (!Likeness{row.form, form->files, true}.isSameCopy)
            collected.reports.addThisVersion(GetRowName(row.key), missing);
        row.note = std::move(totals.note);
        return;
    }
    // Results that differ leave the row's cells without totals from here. The columns of each
    // result are named, even those in which they agree.
    std::set<std::u16string> undecided;
    for (const auto& [values, result] : results)
        for (const auto& [column, value] : values)
            undecided.insert(column);
    tellTotals("OtherForm", row, undecided, collected);
}

// Answers with what only the other data can decide.
std::optional<RowTotals> completeUnlessOpen(DataRow& row,
    const std::vector<const DataForm*>& readers, const std::vector<const DataForm*>& own,
    const DataForms& forms, VersionsOfData& versions, CollectedFiles& collected)
{
    if (own.empty()) {
        tellMissingTotals(row, forms, collected);
        return std::nullopt;
    }
    const auto hasNoTotals = [&](const DataForm* reader) { return isWithoutTotals(*reader, own); };
    if (!readers.empty() && std::ranges::all_of(readers, hasNoTotals))
        return std::nullopt;
    RowTotals known = calculateRow(row, own, std::ranges::any_of(readers, hasNoTotals));
    // Counted before the row can leave, as rows that are decided at once vote on the open ones,
    // too.
    versions.learn(known);
    if (known.areOpen())
        return known;
    completeRow(std::move(known), false, collected);
    return std::nullopt;
}

}

void CompleteDataRows(CollectedFiles& collected)
{
    if (collected.dataRows.empty())
        return;
    std::vector<FormIdentity> ofXFAForms;
    const DataForms forms = MakeDataForms(collected.totals, &ofXFAForms);
    std::vector<DataRow>& rows = collected.dataRows;
    VersionsOfData versions;
    std::vector<RowTotals> open;
    for (auto start = rows.begin(), end = start; start != rows.end(); start = end) {
        const std::string_view file = GetRowPlace(start->key).file;
        // The first row matches its own file, so a run has one row at least and the loop moves on.
        end = std::find_if(start, rows.end(),
            [&](const DataRow& row) { return GetRowPlace(row.key).file != file; });
        // Has to come before the forms are sought and before isNamed looks at the name of the
        // first row.
        for (DataRow& row : std::span{start, end})
            if (std::ranges::any_of(forms, [&](const auto& form) {
                    return HasLostItsName(row.form, row.asWritten, *form);
                }))
                row.form = {};
        std::vector<const DataForm*> readers, own;
        tryHost([&] { readers = FindReaders({start, end}, forms); });
        tryHost([&] { own = FindCalculatingForms({start, end}, forms); });
        // A plain copy has the same fields as the XFA form that the data may name.
        const auto isNamed = [&](const std::vector<FormIdentity>& files) {
            const Likeness likeness{start->form, files, true};
            return likeness.hasSameId || (start->form.id.empty() && likeness.hasSameFile);
        };
        if (isNamed(ofXFAForms)) {
            const auto isOther = [&](const DataForm* form) { return !isNamed(form->files); };
            std::erase_if(readers, isOther);
            std::erase_if(own, isOther);
            if (readers.empty() && own.empty()) {
                for (const DataRow& row : std::span{start, end})
                    collected.rowsWithForm.insert(row.key);
                continue;
            }
        }
        for (DataRow& row : std::span{start, end}) {
            if (std::ranges::any_of(readers,
                    [&](const DataForm* form) { return form->columns.haveAllOf(row.asWritten); }))
                collected.rowsWithForm.insert(row.key);
            tryHost([&] { ReadDataRow(row, readers, collected); });
            tryHost([&] {
                if (auto known = completeUnlessOpen(row, readers, own, forms, versions, collected))
                    open.push_back(std::move(*known));
            });
        }
    }
    for (const std::u16string& column : collected.otherDates)
        if (const auto dates = collected.readDates.find(column); dates != collected.readDates.end())
            collected.openDates[column].merge(dates->second);
    for (RowTotals& known : open)
        tryHost([&] {
            // Asked before the move, which empties what isOther() looks at.
            const bool isOther = versions.isOther(known);
            completeRow(std::move(known), isOther, collected);
        });
}
