#pragma once

#include "forms/document/formdata/spreadsheet/data_forms.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/input_totals.h"
#include "forms/document/formdata/spreadsheet/xfa_data_totals.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/host/files/path.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

// XML doesn't say from which form it comes. A response file finds that as a spreadsheet does.
class FittingForms {
public:
    // That of the response file, which has its own file.
    FittingForms(PDDoc dataSet, PDDoc blank);
    void add(PDDoc other, const CAS::Path& file);

    struct Found {
        CAS::Path file; // no path for the response file's own form
        // As they were written: codes, numbers and dates that other forms, which fit the data as
        // well, read otherwise.
        std::vector<XFAOwnValue> undecided;
        std::set<std::u16string> fields; // of the data, without the numbers of rows
        bool isJoined = false; // with another form, in the only files that have these fields
    };
    // The form that has the fields, items, prices and totals of the data, if that fits them better
    // than the response file's own.
    Found find(const CAS::Path& data);

private:
    struct KnownForm {
        CAS::Path file;
        FormColumns columns;
    };
    // Forms that all have the fields of some data: only those are asked for more.
    struct Candidates {
        explicit Candidates(std::vector<CAS::Path> files);

        const std::vector<CAS::Path> files;
        InputTotals totals{files};
        const DataForms forms;
    };
    struct XFACandidates {
        explicit XFACandidates(const std::vector<CAS::Path>& files);

        InputTotals totals;
        XFADataForms forms;
    };

    bool isOwn(const std::vector<FormIdentity>& files) const;
    std::vector<FittingForm> findPlain(const DataRow& row, ReadByAll& meant);
    std::vector<FittingForm> findXFA(CollectedFiles& data);
    Found choose(const std::vector<FittingForm>& fitting, const ExportRow& row,
        const ReadByAll& meant = {}) const;

    const std::set<std::string> own_; // paths
    const bool isOwnXFA_;
    std::vector<KnownForm> known_; // that of the response file first
    std::vector<CAS::Path> xfaFiles_; // of these
    std::map<std::vector<std::size_t>, Candidates> candidates_; // by their places among the known
    std::unique_ptr<XFACandidates> xfaCandidates_; // null until data ask for them
    XFDFStylesheet stylesheet_;
};
