#pragma once

#include "forms/host/files/file.h"
#include "forms/host/files/path.h"
#include "forms/util/strings/form_string.h"

#include <optional>
#include <vector>

// Files of form data: making, choosing and reading them. What fails raises a host error. The view
// may be null everywhere.

// One bit each, so that dialogs can offer several.
enum DataFormat : std::uint32_t {
    formatPDF = 0x1,
    formatFDF = 0x2,
    formatXFDF = 0x4,
    formatTabText = 0x8,
    formatXDP = 0x10,
    formatXFD = 0x20,
    formatXML = 0x40,
};

// No path when the person cancels. The formats on offer become the one that was chosen.
CAS::Path OpenFormDataDialog(ViewDoc view, std::uint32_t& formats);
CAS::Path SaveFormDataDialog(ViewDoc view, std::uint32_t& formats);
CAS::Path ChooseAnyFile(ViewDoc view);

// In a folder of its own, which RemoveScratchFile removes with it.
CAS::Path MakeTempDataFilePath(DataFormat format);

struct FDFOptions {
    bool include = true; // else the listed fields are those that are left out
    bool includeEmpty = false;
    bool skipPasswords = false;
    bool checkRequired = false;
    bool canonicalFormat = false;
    bool omitFileName = false;
    Atom encoding = Atom::none;
    CAS::Path location; // where the data is going to lie
    const char* extraFieldName = nullptr;
};
// The fields are the null object for all, or an array of names or of [name /key /key ...]. The data
// goes into the given document or a new one; the caller closes either.
CosDoc BuildFDF(
    ViewDoc view, PDDoc document, CosObj fields, const FDFOptions& options, CosDoc into = nullptr);
CosObj MakeAllFieldsKeyList(CosDoc document); // all fields with their values and flags
CAS::File SaveFDFToFile(CosDoc data, const CAS::Path& path);

void ExportFieldsAsTabText(
    ViewDoc view, PDDoc document, CAS::File& file, CosObj fields, bool skipPasswords);

// The first two tell the person themselves of what is wrong with a file.
void ImportFDFFile(ViewDoc view, PDDoc document, CAS::Path path);
void ImportXFDFFile(ViewDoc view, PDDoc document, CAS::Path path);
void ImportXMLDataFile(ViewDoc view, PDDoc document, CAS::Path path);

// The first row names the fields.
using TabTextRows = std::vector<std::vector<FormString>>;
std::optional<TabTextRows> ReadTabTextFile(
    const CAS::Path& path); // nothing when it can't be opened
// How many fields got a value.
std::size_t ImportTabTextRow(PDDoc document, const TabTextRows& rows, std::size_t row);
