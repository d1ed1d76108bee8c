#pragma once

#include "forms/document/formdata/data_encoding.h"
#include "forms/host/files/path.h"

#include <vector>

class CPDField;

// A form whose pages are drawn live has its values in XFA data alone.
bool HasFieldsWithValues(PDDoc document);
// Raises an error that says so, before anybody takes files without fields for its data, or believes
// that such a file has filled it in.
void RequireFieldsWithValues(PDDoc document);

// Which fields go into FDF, an HTML body or tab-delimited text.

struct FieldSelectionContext {
    enum Mode { fdf, html, tabText };

    Mode mode = fdf;
    ViewDoc view = nullptr; // whose state hears of an empty required field; may be null
    CosObj fields = nullptr; // as BuildFDF takes them
    bool include = true;
    bool includeEmpty = false;
    bool skipPasswords = false;
    bool checkRequired = false;
    FormString extraName; // of one more field, the button that submits
};

// Writing a value may run scripts, which may delete fields: hence the name.
struct FDFExportRecord {
    FormString name;
    CosObj keyList; // [name /key /key ...], or the null object
    bool withAppearance;
};

// In the order of an include list, or else of the names. An empty required field raises its error.
std::vector<FDFExportRecord> SelectFieldsForExport(
    PDDoc document, const FieldSelectionContext& context);

// Whether XML and text of the whole form name it, also where it is empty.
bool IsInAllExports(CPDField& field);

// Null when the field has gone.
CPDField* FindExportedField(PDDoc document, const FDFExportRecord& record);

// The encoding of that name. Without a name, one that suits the records, when a
// value needs more than PDFDocEncoding and it holds them all.
DataEncoding ChooseDataEncoding(
    Atom name, PDDoc document, const std::vector<FDFExportRecord>& records);

// Only text fields select files, whatever the flags of others say.
bool SelectsFile(CPDField& field);
// No path unless it was the person who chose the field's value.
CAS::Path GetChosenFile(CPDField& field);

// Whether the document's security lets its form data out.
bool MayExportFormData(PDDoc document);

// A list that other plug-ins pass, with names in the place of the dictionaries of fields.
class FieldListAsNames {
public:
    FieldListAsNames(PDDoc document, CosObj fields);
    ~FieldListAsNames();
    FieldListAsNames(const FieldListAsNames&) = delete;
    FieldListAsNames& operator=(const FieldListAsNames&) = delete;

    CosObj get() const { return names_; } // the null object for what is no list

private:
    CosObj names_;
};
