/*
 * Finds which form a data file most likely comes from, among the response file's own blank and the
 * forms added to it. The file is read into one row, which goes to findPlain if its columns are
 * fields and to findXFA if it holds XFA data. Both list the forms that fit; choose then takes one
 * and notes the cells that the fitting forms read differently. Candidates are built when data
 * first need them and kept for later calls, so a newly added form has to drop those that it would
 * make incomplete.
 */
#include "forms/document/formdata/spreadsheet/fitting_forms.h"

#include "forms/host/dialogkit/dialog_base.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <utility>

FittingForms::Candidates::Candidates(std::vector<CAS::Path> files)
    : files{std::move(files)}
    , forms{MakeDataForms(totals)}
{
}

FittingForms::XFACandidates::XFACandidates(const std::vector<CAS::Path>& files)
    : totals{files}
    , forms{totals}
{
}

FittingForms::FittingForms(PDDoc dataSet, PDDoc blank)
    : own_{GetPathOfDocument(dataSet).toPathString(), GetPathOfDocument(blank).toPathString()}
    , isOwnXFA_{static_cast<bool>(XFA.isXFADocument(blank))}
{
    // The first entry of known_ stands for the response file's own form in find and findPlain, so
    // the blank has to be added before any other.
    add(blank, GetPathOfDocument(blank));
}

void FittingForms::add(PDDoc other, const CAS::Path& file)
{
    known_.push_back({file, FormColumns{other}});
    if (XFA.isXFADocument(other))
        xfaFiles_.push_back(file);
    // These candidates were built from the shorter list. Those for plain data can stay: their keys
    // are places in known_, which grows at its end, so a place keeps its meaning.
    xfaCandidates_.reset();
}

FittingForms::Found FittingForms::find(const CAS::Path& data)
{
    const std::vector<CAS::Path> none;
    CollectedFiles collected{none};
    // The stylesheet is lent to the collection for this file and taken back after it, so that
    // later calls needn't compile it again.
    std::swap(collected.stylesheet, stylesheet_);
    CollectFileDataRow(data, collected);
    std::swap(collected.stylesheet, stylesheet_);
    Found found;
    StopErrors([&] {
        if (!collected.dataRows.empty()) { // of several, a form takes the first
            DataRow& row = collected.dataRows.front();
            if (row.form.id.empty()) // the file that they name isn't there, or is called otherwise
                row.form = {};
            ReadByAll meant;
            const std::vector<FittingForm> fitting = findPlain(row, meant);
            found = choose(fitting, row.asWritten, meant);
            // Needs four things at once: data that may name all fields, a chosen form other than
            // the own one, an own form that lacks some of these fields, and no known form with all
            // of them that isn't a joined one.
            found.isJoined = row.hasAllFields && found.file.hasPath()
                && !known_.front().columns.haveAllOf(row.asWritten)
                && std::ranges::all_of(known_, [&](const KnownForm& form) {
                       return !form.columns.haveAllOf(row.asWritten)
                           || form.columns.areOfJoinedForms(row.asWritten);
                   });
        } else if (!collected.xfaData.empty()) {
            // A copy, because findXFA may change the collection, and choose is to compare the
            // cells as they were read.
            const ExportRow row = collected.rows[collected.xfaData.front().key];
            found = choose(findXFA(collected), row);
        }
    });
    for (const CAS::Text& column : collected.columns.texts())
        found.fields.insert(WithoutIndices(column.units()));
    return found;
}

bool FittingForms::isOwn(const std::vector<FormIdentity>& files) const
{
    return std::ranges::any_of(
        files, [&](const FormIdentity& file) { return own_.contains(file.path); });
}

// Narrows the known forms by their fields first and asks only the remaining ones how they read the
// values. An empty result means that the own form stays, since choose then gives no path.
std::vector<FittingForm> FittingForms::findPlain(const DataRow& row, ReadByAll& meant)
{
    // Copies of it that have lost their XFA part have the same fields.
    if (isOwnXFA_ && known_.front().columns.haveAllOf(row.asWritten))
        return {};
    std::vector<std::size_t> places;
    std::vector<CAS::Path> files;
    // True if some known form has the very fields of the row, none missing and none besides.
    // Joined forms are then passed over: with one form of a and b, and a joined one of a, b and c,
    // data with a and b go to the first.
    const bool isWholeThere
        = row.hasAllFields && std::ranges::any_of(known_, [&](const KnownForm& form) {
              return form.columns.haveAllOf(row.asWritten) && form.columns.areAllIn(row.asWritten);
          });
    for (std::size_t i = 0; i < known_.size(); ++i)
        if (known_[i].columns.haveAllOf(row.asWritten)
            && !(isWholeThere && known_[i].columns.areOfJoinedForms(row.asWritten))) {
            places.push_back(i);
            files.push_back(known_[i].file);
        }
    // Holds for an empty list as well, so data that no known form fits end here too, before any
    // candidates are built.
    if (std::ranges::all_of(
            files, [&](const CAS::Path& file) { return own_.contains(file.toPathString()); }))
        return {};
    constexpr std::size_t mostKinds = 10;
    // At most ten sets are kept. An eleventh clears them all, while one that is already there is
    // used again; clearing comes first, so the reference taken below stays valid.
    if (candidates_.size() == mostKinds && !candidates_.contains(places))
        candidates_.clear();
    const DataForms& forms = candidates_.try_emplace(places, files).first->second.forms;
    std::vector<FittingForm> fitting;
    // The own form counts as soon as it can read the row. Another one must also agree with the
    // form that the data name and, if it calculates, its results mustn't hint at another version.
    for (const DataForm* const form : FindReaders({&row, 1}, forms))
        if (isOwn(form->files)
            || (IsFormOf(row.form, row.asWritten, *form)
                && !(form->whole.calculates
                    && form->mayBeOtherVersion(row, form->calculate(row))))) {
            fitting.push_back({form->whole, form->files, form->lists,
                form->columns.haveAllOf(row.asWritten) && form->columns.areAllIn(row.asWritten)});
            meant.add(ReadDataCells(form->form, row.asWritten).cells);
        }
    return fitting;
}

std::vector<FittingForm> FittingForms::findXFA(CollectedFiles& data)
{
    if (std::ranges::all_of(
            xfaFiles_, [&](const CAS::Path& file) { return own_.contains(file.toPathString()); }))
        return {};
    if (!xfaCandidates_)
        xfaCandidates_ = std::make_unique<XFACandidates>(xfaFiles_);
    return xfaCandidates_->forms.find(data);
}

FittingForms::Found FittingForms::choose(
    const std::vector<FittingForm>& fitting, const ExportRow& row, const ReadByAll& meant) const
{
    Found found;
    if (fitting.empty())
        return found;
    const auto own
        = std::ranges::find_if(fitting, [&](const FittingForm& form) { return isOwn(form.files); });
    // This year's form, with a field more, fits last year's data as well.
    const auto exact = std::ranges::find_if(fitting, &FittingForm::hasExactFields);
    // The own form wins if its fields match exactly or if no form's do. For data with a and b, an
    // own form of a, b and c gives way to an added one of just a and b.
    const bool isOwnForm = own != fitting.end() && (own->hasExactFields || exact == fitting.end());
    const FittingForm& chosen = isOwnForm ? *own
        : exact != fitting.end()          ? *exact
                                          : fitting.front();
    if (!isOwnForm) {
        const CAS::Path& source = chosen.whole.sources.front();
        found.file = source.hasPath() ? source : GetPathOfDocument(chosen.whole.shown);
    }
    std::set<const FormLists*> versions;
    for (const FittingForm& form : fitting)
        if (form.lists.hasLanguageOf(chosen.lists))
            versions.insert(&form.lists);
    for (const auto& [column, cell] : row) {
        const std::u16string text = UnquoteCell(cell.units());
        const auto textsOf = [&](const std::set<const FormLists*>& forms) {
            return FindTextsOfCode(forms, InFirstRows(column).units(), text).size();
        };
        // A list may also have become a text, in which people write "2" themselves.
        const std::size_t texts = textsOf(versions);
        // If "2" is "Red" in one version and "Blue" in another, texts is 2. If only a version
        // other than the chosen one lists it, texts is 1 and the chosen form's count 0. Either way
        // the code is left open.
        const bool isUndecided = meant.undecided().contains(column) || texts > 1
            || (texts == 1 && textsOf({&chosen.lists}) == 0);
        if (!text.empty() && isUndecided)
            found.undecided.emplace_back(column).value.setFromUnicode(text);
    }
    return found;
}
