#pragma once

#include "forms/document/formdata/spreadsheet/data_forms.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/input_totals.h"
#include "forms/host/files/path.h"

#include <map>
#include <set>
#include <string>
#include <vector>

// XML doesn't say from which form it comes. A response file finds that as a spreadsheet does.
class FittingForms {
public:
    // That of the response file, which has its own file.
    FittingForms(PDDoc dataSet, PDDoc blank);
    void add(PDDoc other);

    // The only other form that has the fields, items, prices and totals of the data, if that fits
    // them better than the response file's own; else no path.
    CAS::Path find(const CAS::Path& data);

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

    const std::set<std::string> own_; // paths
    const bool isOwnXFA_;
    std::vector<KnownForm> known_; // that of the response file first
    std::map<std::vector<std::size_t>, Candidates> candidates_; // by their places among the known
    XFDFStylesheet stylesheet_;
};
