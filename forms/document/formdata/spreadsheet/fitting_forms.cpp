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

FittingForms::FittingForms(PDDoc dataSet, PDDoc blank)
    : own_{GetPathOfDocument(dataSet).toPathString(), GetPathOfDocument(blank).toPathString()}
    , isOwnXFA_{static_cast<bool>(XFA.isXFADocument(blank))}
{
    add(blank);
}

void FittingForms::add(PDDoc other)
{
    known_.push_back({GetPathOfDocument(other), FormColumns{other}});
}

CAS::Path FittingForms::find(const CAS::Path& data)
{
    const std::vector<CAS::Path> none;
    CollectedFiles collected{none};
    std::swap(collected.stylesheet, stylesheet_);
    CollectFileDataRow(data, collected);
    std::swap(collected.stylesheet, stylesheet_);
    if (collected.dataRows.empty())
        return {};
    const DataRow& row = collected.dataRows.front(); // of several, a form takes the first
    // Copies of it that have lost their XFA part have the same fields.
    if (isOwnXFA_ && known_.front().columns.haveAllOf(row.asWritten))
        return {};
    std::vector<std::size_t> places;
    std::vector<CAS::Path> files;
    for (std::size_t i = 0; i < known_.size(); ++i)
        if (known_[i].columns.haveAllOf(row.asWritten)) {
            places.push_back(i);
            files.push_back(known_[i].file);
        }
    if (std::ranges::all_of(
            files, [&](const CAS::Path& file) { return own_.contains(file.toPathString()); }))
        return {};
    CAS::Path found;
    StopErrors([&] {
        constexpr std::size_t mostKinds = 10;
        if (candidates_.size() == mostKinds && !candidates_.contains(places))
            candidates_.clear();
        const DataForms& forms = candidates_.try_emplace(places, files).first->second.forms;
        const std::vector<const DataForm*> readers = FindReaders({&row, 1}, forms);
        if (readers.size() != 1)
            return;
        const DataForm& form = *readers.front();
        const bool isOwn = std::ranges::any_of(
            form.files, [&](const FormIdentity& file) { return own_.contains(file.path); });
        if (isOwn || !IsFormOf(row.form, row.asWritten, form)
            || (form.whole.calculates && form.mayBeOtherVersion(row, form.calculate(row))))
            return;
        const CAS::Path& source = form.whole.sources.front();
        found = source.hasPath() ? source : GetPathOfDocument(form.whole.shown);
    });
    return found;
}
