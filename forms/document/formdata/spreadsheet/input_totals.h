#pragma once

#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/spreadsheet/input_reports.h"
#include "forms/fields/above/responses.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

using FieldWords = std::map<std::u16string, std::vector<std::u16string>>; // by field

// A form that tells what copies of it have lost, or data leave open. Files with the same fields,
// choices and scripts count as one.
struct WholeForm {
    bool calculates = false; // what copies have lost
    std::string id; // all copies share it, and so do later versions of the form
    std::set<std::u16string> fields; // without the numbers of rows
    FormScripts scripts;
    FieldWords choices;
    std::vector<FormIdentity> files;
    std::vector<CAS::Path> sources; // no path for the one on the screen
    bool hasBlank = false; // as the first of these
    PDDoc shown = nullptr;
    CAS::Path longest; // of an XFA form, the file with the most rows
    std::size_t fieldsInLongest = 0;

    TotalsOfCopies& getTotals();
    // Where the copy has rows that this form lacks, the file with the most of them counts them,
    // too.
    void makeRoomFor(PDDoc copy);
    const FieldWords& getWords();
    // Whether it does all that the other one does: then one of them is enough to ask. Programs that
    // fill in a form may give each answer an identifier of its own.
    bool isLike(WholeForm& other);

private:
    void preferBlankSource();

    std::unique_ptr<TotalsOfCopies> totals_; // null until it is needed
    FieldWords words_; // with those that help people who hear the form
    std::map<std::u16string, std::u16string> begun_; // what it has without any answers
};

class InputDocument;

// What the viewers of the forms' senders have left out. A form that has lost what calculates gets
// it from a whole one, which is on the screen or among the inputs.
class InputTotals {
public:
    explicit InputTotals(const std::vector<CAS::Path>& inputs)
        : inputs_{inputs}
    {
    }
    // The whole form, if one was needed.
    PDDoc complete(PDDoc form, InputReports& reports);
    // All that calculate, with those of some other files.
    std::vector<WholeForm>& listForms(const std::vector<CAS::Path>& others = {});
    // Plain forms that calculate nothing here, but know what numbers and dates mean.
    std::vector<WholeForm>& listOthers() { return others_; } // once listForms has been called

private:
    // Nothing when its scripts had to be stopped: those of further copies don't run then. Otherwise
    // the totals that it lacks the functions for, and that stay.
    std::optional<std::vector<XFAOwnValue>> completeForm(PDDoc form, InputReports& reports);
    PDDoc completeCopy(PDDoc copy, const std::vector<XFAOwnValue>& left, InputReports& reports);
    std::vector<XFAOwnValue> findTotals(PDDoc copy, const std::set<std::u16string>& fields);
    void addForm(PDDoc form, const CAS::Path& file);
    void removeHalfForms();

    const std::vector<CAS::Path>& inputs_;
    std::vector<std::shared_ptr<InputDocument>> responseFiles_; // open, with the forms inside
    std::vector<WholeForm> forms_, others_;
    std::vector<FormScripts> stopped_; // once for each form
    bool areListed_ = false;
};
