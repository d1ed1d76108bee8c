/*
 * Compares rows of data that have no form in rowsWithForm, and notes where two of them seem to
 * come from different versions of one form. Each row is reduced to a Version and held against
 * those kept so far: areOfOneForm looks for kinship first, and only then does areTwoVersions look
 * for a difference. The note names one row of each version. Related versions share the mark that
 * it was given, so that further ones don't repeat it.
 */
#include "forms/document/formdata/spreadsheet/missing_versions.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_names.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

namespace {

// What tells one version from another: its lists, where the data say something of them, or else its
// fields.
struct Version {
    // Key of the first row that looked like this; the note names it.
    std::string firstRow;
    std::string id, lists;
    std::set<std::u16string> fields, groups; // without the numbers of rows
    bool hasAllFields; // also the empty ones
    bool isTold = false;

    bool isLike(const Version& other) const
    {
        return id == other.id && lists == other.lists && fields == other.fields
            && hasAllFields == other.hasAllFields;
    }
};

// Nobody knows whether data without any empty fields have left them out.
Version makeVersion(const std::string& key, const FormIdentity& form, const ExportRow& row,
    bool mayHaveAllFields, const OrderedTextSet& attributes)
{
    Version version{.firstRow = key, .id = form.id, .lists = form.lists, .hasAllFields = false};
    for (const auto& [column, cell] : row) {
        if (attributes.contains(column))
            continue;
        std::u16string name = WithoutIndices(column.units());
        name = WithoutValue(name).value_or(name); // one of several choices
        // Each prefix that ends before a dot is a group: "A.B.C" gives "A" and "A.B".
        for (std::size_t dot = 0; (dot = name.find(u'.', dot)) != name.npos; ++dot)
            version.groups.insert(name.substr(0, dot));
        version.fields.insert(std::move(name));
        // One empty cell is enough, but it counts only where the caller allows it.
        version.hasAllFields
            = version.hasAllFields || (mayHaveAllFields && cell.units() == QuoteCell(u""));
    }
    return version;
}

// A row of the form that nobody has added has no fields, or is an empty element.
bool lacksFieldOf(const Version& version, const Version& other)
{
    return version.hasAllFields
        && std::ranges::any_of(other.fields, [&](const std::u16string& field) {
               // A missing "Table.Row.Name" counts only if this version has something else below
               // "Table.Row". If that is itself a field here, the row is just empty.
               const std::size_t dot = field.rfind(u'.');
               return !version.fields.contains(field) && !version.groups.contains(field)
                   && (dot == field.npos || version.groups.contains(field.substr(0, dot)));
           });
}

bool areOfOneForm(const Version& one, const Version& other)
{
    if (!one.id.empty() && one.id == other.id)
        return true;
    // Different ids don't rule out one form; the fields then decide.
    const auto shared = static_cast<std::size_t>(std::ranges::count_if(
        one.fields, [&](const std::u16string& field) { return other.fields.contains(field); }));
    // The braces matter: they make minmax return values, while its form with two arguments would
    // return references to temporaries.
    const auto [less, more] = std::minmax({one.fields.size(), other.fields.size()});
    // With 8 and 20 fields, 6 shared ones are enough (24 >= 24), unless both rows show their empty
    // fields: then 10 are needed. Without the test for zero, a row that has no fields would match
    // every other.
    return shared > 0 && 4 * shared >= 3 * less
        && (!one.hasAllFields || !other.hasAllFields || 2 * shared >= more);
}

// Of one form.
bool areTwoVersions(const Version& one, const Version& other)
{
    // Where both have lists, these alone decide, even if the fields differ.
    return !one.lists.empty() && !other.lists.empty()
        ? one.lists != other.lists
        : lacksFieldOf(one, other) || lacksFieldOf(other, one);
}

}

void TellOfMissingVersions(CollectedFiles& collected)
{
    constexpr std::size_t mostVersions = 100;
    std::vector<Version> versions;
    const auto add = [&](Version version) {
        // Each new version is compared with all that are kept, so the limit bounds the work.
        // Beyond it, rows are ignored.
        if (versions.size() == mostVersions
            || std::ranges::any_of(
                versions, [&](const Version& known) { return known.isLike(version); }))
            return;
        std::vector<Version*> ofForm{&version};
        const Version* other = nullptr;
        for (Version& known : versions)
            if (areOfOneForm(known, version)) {
                ofForm.push_back(&known);
                // Must be gathered from all relatives before the test below, as a later one may
                // have been told of already.
                version.isTold = version.isTold || known.isTold;
                if (!other && areTwoVersions(known, version))
                    other = &known;
            }
        if (other && !version.isTold) {
            CAS::Text note = MakeUIStringTextByKey("$$$/Dialogs/ExportData/MissingForms");
            note.fillIn({NameInMessage(GetRowName(other->firstRow)),
                NameInMessage(GetRowName(version.firstRow))});
            collected.reports.addNote(note);
            version.isTold = true;
        }
        // A version that resembles two groups joins them: if one was told of, both are now.
        for (Version* const each : ofForm)
            each->isTold = version.isTold;
        // Comes last, since growing the vector would invalidate the pointers in ofForm and other.
        versions.push_back(std::move(version));
    };
    for (const DataRow& row : collected.dataRows)
        if (!collected.rowsWithForm.contains(row.key)
            && (row.hasAllFields || !row.form.lists.empty()))
            add(makeVersion(row.key, row.form, row.asWritten, row.hasAllFields, {}));
    for (const XFADataText& data : collected.xfaData)
        if (!collected.rowsWithForm.contains(data.key))
            add(makeVersion(
                data.key, data.form, collected.rows[data.key], true, collected.attributes));
}
