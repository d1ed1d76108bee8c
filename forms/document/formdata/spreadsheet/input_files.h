#pragma once

#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/field_columns.h"
#include "forms/document/formdata/spreadsheet/input_document.h"
#include "forms/document/formdata/spreadsheet/input_reports.h"
#include "forms/document/formdata/spreadsheet/input_totals.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/other_formats.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/formdata/texts_outside_fields.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/engine/xml/document.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/fields/above/responses.h"
#include "forms/host/files/file.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <memory>
#include <optional>
#include <string_view>

// Reading the forms and data files of an export. They come from strangers: nothing that one of them
// refers to is read, but for the form of data, which tells what their numbers and dates mean.

// Empty when it is not known.
std::string GetFileMimeType(const CAS::Path& path, std::string_view nameHint);

enum class InputKind { pdf, fdf, xfdf, xml, xdp, text, other };
InputKind GetInputKind(const CAS::Path& path); // a file of no known type is taken for XFDF

// What can't be read raises a host error, and what is malformed an error of the engine.
xqDocument LoadInputXML(CAS::File& file);
// As UTF-8, without a declaration or a document type.
std::string GetElementText(xqDocumentImpl& document, xqElementImpl& element);
std::string GetRootElementText(xqDocumentImpl& document);

// Makes XML data of XFDF. The stylesheet is compiled at the first use.
class XFDFStylesheet {
public:
    xqDocument apply(const xqDocument& xfdf);

private:
    std::unique_ptr<xqCompiledStylesheet> compiled_;
};

// A row from a data file, whose cells a form has to read.
struct DataRow {
    std::string key;
    FormIdentity form; // that the data name
    ExportRow asWritten;
    bool hasAllFields; // of its form, as XML and text have them from viewers
    CAS::Text note; // of the totals
    std::vector<XFAOwnValue> uncertain; // read by a form that may be another one
    std::vector<XFAOwnValue> undecided; // several forms fit, and read them otherwise
    std::vector<XFAOwnValue> begun; // with which the form begins, and the data don't mention
};

// XML and XDP of an XFA form.
struct XFADataText {
    std::string key, xml;
    FormIdentity form; // that the data name
};

// What the files of one export have given so far.
struct CollectedFiles {
    explicit CollectedFiles(const std::vector<CAS::Path>& inputs)
        : totals{inputs}
    {
    }

    ExportRowTable rows; // by their whole paths, in UTF-8
    std::size_t roomForText = 250'000'000; // for the letters of all cells that are still to come
    OrderedTextSet columns;
    OrderedTextSet fieldOrder;
    CollectedNumbers numbers;
    OrderedTextSet leftOut; // push buttons, barcodes and passwords
    OrderedTextSet buttons; // of XFA forms, which have empty data
    // Columns "list.value" that are fields of a group "list", or the one item that is chosen in
    // such a list: XML says the same of both.
    OrderedTextSet loneValues;
    OrderedTextSet attributes; // of data; they are columns where a form binds them
    // What the states of buttons export, as the forms say it: other programs write FDF with the
    // states. By column and state, as cells have them.
    std::map<CAS::Text, std::map<CAS::Text, CAS::Text, TextOrder>, TextOrder> exportValues;
    OrderedTextSet lists; // of plain forms, in which several items can be chosen
    ListsOfRows items;
    // Lists in data whose version of the form isn't there, and the rows that have such codes.
    std::map<std::u16string, std::set<std::string>> unknownCodes;
    std::map<std::u16string, std::set<std::string>> openDates; // the same of day and month
    // Those in data of the form that is here, unless one in their column shows another order.
    std::map<std::u16string, std::set<std::string>> readDates;
    std::set<std::u16string> otherDates; // columns with such a one
    OtherFormats otherFormats;
    std::set<std::string> rowsOfFields; // of FDF, XFDF and text
    FieldColumns fieldColumns;
    std::vector<std::string> plainForms; // rows that may be of copies without their XFA part
    std::map<std::string, std::string> idsOfForms; // of such rows, and of fields that name theirs
    std::vector<DataRow> dataRows; // these, and XML of plain forms
    std::vector<XFADataText> xfaData; // all other XML, and XDP
    std::set<std::string> rowsWithForm; // of these data, whose form is here
    // Of data that name another form than those with their fields, which have no formats either.
    std::set<std::string> unreadRows;
    // The same of data that name none, and have other fields.
    std::set<std::string> doubtfulRows;
    std::vector<CAS::Path> namedForms; // by data, and there
    std::set<std::string> exportedPaths;
    XFDFStylesheet stylesheet;
    InputTotals totals;
    TextsOverEmptyFields drawnTexts;
    InputReports reports;
};

// "list" for "list.value"; nothing for any other column.
std::optional<std::u16string> WithoutValue(std::u16string_view column);

// The row of one of several forms in a file. Answers with its key, "FILE/NAME".
std::string AddRowOfPart(const std::string& fileKey, const std::string& name, ExportRowTable& rows);

// A text file has a row for each of its lines, "FILE/#NUMBER", unless it has only one.
struct RowPlace {
    std::string_view file;
    std::size_t line = 0;
    auto operator<=>(const RowPlace&) const = default;
};
RowPlace GetRowPlace(const std::string& key);

// The author of an XFA form may have dates and amounts written into its data as another system
// wants them. These are what they mean.
ExportRow ReadPatternedCells(XFAFormModelImpl& form);

// What the fields of an XFA form have calculated, if it has come to life.
void ReadXFATotals(PDDoc document, ExportRow& row, OrderedTextSet& columns);
// Of data with other totals than the form calculates: whether their version of it may also have
// other items. Nobody can have corrected such a total, or it comes from what was chosen in a list.
bool MayHaveOtherXFAItems(PDDoc form, const ExportRow& otherTotals);

// What a person has typed into fields alone, as the form reads it that has taken his answers, but
// for what it has calculated. What he has left out is what the form begins with, which counts in
// its totals.
// The form may be another version, which has other prices for what was chosen.
void ReadXFAAnswers(
    PDDoc form, const std::string& rowKey, CollectedFiles& collected, bool isOtherVersion = false);

// Of a copy that has lost its XFA part, as the whole form has it that has taken its answers: named
// after its data. Nothing for a plain form.
ExportRow ReadRowOfCopy(PDDoc copy, PDDoc whole, XFDFStylesheet& stylesheet);

// What nobody can fill in there, such as a price.
ExportRow ReadXFAConstants(PDDoc form);
// What speaks against a form as the one from which data come.
struct Misfits {
    std::size_t values = 0; // last year's price, items of another version, other totals
    // Dates and numbers that it doesn't write so. One without formats has nothing against any text.
    std::optional<std::size_t> formats;
};
// The form has these answers.
Misfits FindXFAMisfits(PDDoc form, const ExportRow& row, const ExportRow& constants);

// For data whose form is in no file of the export: one on the screen, or where the data name it,
// tells what it would have told.
void ReadDataByOtherForms(CollectedFiles& collected);
// The row of a file that is damaged, locked or of another kind is empty, and reported.
void CollectFileDataRow(const CAS::Path& path, CollectedFiles& collected);
// The same for a document that is open. Host errors pass on.
void CollectDocumentDataRow(PDDoc document, const std::string& rowKey, OrderedTextSet& columns,
    ExportRowTable& rows, ColumnNames names, CollectedNumbers& numbers);
