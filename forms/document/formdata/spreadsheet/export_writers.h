#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/host/files/file.h"
#include "forms/host/files/replacement.h"
#include "pellumo/api/uitcore.h"

// The data of many forms as one spreadsheet or one XML file. A write that fails raises a host
// error; an input that fails only leaves its row empty, or a comment in its place, and the person
// is told of it at the end.

constexpr std::string_view startOfXMLExport = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Data>\n";

// Closes the output, unless there are no inputs. The progress bar may be null.
void ExportFormDataFiles(CAS::File& output, const CAS::Path& outputPath,
    const std::vector<CAS::Path>& inputs, DialogItem progress, bool toXML);
// Such an output would take the place of a form, and is to be refused.
bool IsAmongInputs(const CAS::Path& outputPath, const std::vector<CAS::Path>& inputs);
// True, after an alert, for the name of an Excel or OpenDocument file: spreadsheet programs refuse
// anything else under it.
bool RefuseWorkbookName(const CAS::Path& outputPath);
bool RefuseXMLName(const CAS::Path& outputPath); // for what is comma-separated

// The file that an export writes. What stood in its place stays until all is written.
class ExportFile {
public:
    // An earlier export goes at once. Anything else there may be somebody's work, such as a table
    // that he has corrected since: he is asked, and errFileExists raised where he wants to keep it.
    explicit ExportFile(const CAS::Path& target);
    const CAS::Path& draft() const { return file_.path(); }
    void commit();

private:
    CAS::Replacement file_;
};

// The titles belong to the rows in the order of their keys. A column may be a key, "_%%_" and its
// heading.
void WriteCSVWithRowTitles(CAS::File& output, const std::vector<CAS::Text>& rowTitles,
    const std::vector<CAS::Text>& columns, const ExportRowTable& rows);

// A comment with the name, then the data or a comment that tells why there is none. They return the
// error in that case, and else 0.
std::int32_t WritePDFDataAsXMLWithComment(CAS::File& output, PDDoc document, const CAS::Text& name);
// The same for a copy that another program has left without its XFA part, with the elements that
// the others have: the whole form has taken its answers, and ReadRowOfCopy has given the cells.
std::int32_t WriteCopyAsXMLWithComment(
    CAS::File& output, PDDoc whole, const CAS::Text& name, const ExportRow& cells);
std::int32_t CopyXMLDataWithComment(CAS::File& output, CAS::File& input, const CAS::Text& name);

void WriteTextAsUTF8(CAS::File& output, const CAS::Text& text);
