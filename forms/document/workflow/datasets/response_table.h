#pragma once

#include "forms/document/workflow/datasets/form_data.h"
#include "forms/host/files/path.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/portfolios.h"

#include <map>
#include <optional>
#include <string>
#include <unordered_map>

// The table in a data set: a column for each field of its form and some of its own, a row for each
// response. A response is an embedded file, whose key is its submission id.

inline constexpr const char* arrivalColumn = "@@Arrival@@"; // a number; the table is sorted by it
inline constexpr const char* receivedDateColumn = "@@ReceivedDate@@";
inline constexpr const char* respondentNameColumn = "@@RespondentName@@";
inline constexpr const char* respondentEmailColumn = "@@RespondentEmail@@";
inline constexpr const char* answerColumn = "@@Answer@@"; // by which it is known again
inline constexpr const char* hasOtherFieldsColumn = "@@HasDiffFld@@";
inline constexpr const char* leftOutColumn = "@@LeftOut@@"; // a number; see NoteValuesLeftOut
inline constexpr const char* accountingResultColumn = "@@QBResult@@";
inline constexpr const char* accountingResultIdColumn = "@@QBResultID@@";

// The key of a field's column, and back; schemas have an entry "Type" of their own.
Atom MakeColumnKey(const CAS::Text& dataName);
// None when there is no such column. A response may have more fields than there can be atoms.
Atom FindColumnKey(const CAS::Text& dataName);
CAS::Text GetDataNameOfColumn(Atom column); // empty for a column that is no field's

struct NewColumn {
    Atom key = Atom::none;
    CAS::Text label;
    Atom subtype = Atom::none;
    std::int32_t order = 0;
    bool isVisible = true;
    bool isEditable = false;
};
void AddColumn(PDDoc dataSet, const NewColumn& column);
void AddFormColumns(PDDoc dataSet, PDDoc form);
std::unordered_map<Atom, Atom> GetColumnSubtypes(PDDoc dataSet); // of all columns, by their keys
bool HasOtherFields(PDFileSpec response); // than the data set's form, as its row says
// Columns for the fields that a response has in rows of its own, behind those of the fields before
// them. They are put into the subtypes, too. Fields that the empty form hides are shown from now on
// if the response shows them. False when the table has no room for all of them.
bool AddColumnsOfRows(
    PDDoc dataSet, PDDoc form, const DataValues& values, std::unordered_map<Atom, Atom>& subtypes);
void AddMissingColumns(PDDoc dataSet, PDDoc source); // that another data set has

// Rows

std::vector<CAS::Text> ListResponses(PDDoc dataSet); // their keys
PDFileSpec FindResponse(PDDoc dataSet, const CAS::Text& name); // not valid when there is none
MD5 DigestResponse(PDFileSpec response); // of the bytes of its file
// Under which it has come. The one that is attached may have another name: that of data is a form
// with these, and of several that have come under one name each has its own.
CAS::Text GetResponseFileName(PDFileSpec response);
void NoteArrivedFileName(PDFileSpec response, const CAS::Text& name); // the first one stays
// Where each row stands, by the row's name; those that have no place yet are left out.
std::map<std::string, double> GetRowPlaces(PDDoc dataSet);
// A row keeps its number when others come in: these, which have just come, are the last ones, in
// the order in which people have answered.
void PutRowsLast(PDDoc dataSet, const std::vector<CAS::Text>& names);
// The name, or one behind it that is free: "name[1]".
CAS::Text GetFreeResponseName(PDDoc dataSet, const CAS::Text& name);
CAS::Path GetResponsePath(PDDoc dataSet, const CAS::Text& name); // from which it can be opened
// The key that such a path names; empty for any other.
CAS::Text ResponseNameOfPath(const CAS::Path& path);

void SetTextCell(PDFileSpec response, const char* column, const CAS::Text& text);
void SetDataCell(PDFileSpec response, Atom column, Atom subtype, const DataValue& value);
// Has the row say what the response's fields hold, also those that it has got or lost since.
void UpdateRow(PDDoc dataSet, PDFileSpec response, PDDoc form);
// A table that is full has no column for some values, which are in the response alone. Its row says
// how many these are.
void NoteValuesLeftOut(PDDoc dataSet, PDFileSpec response, const DataValues& values,
    std::unordered_map<Atom, Atom>& subtypes, bool isWhole);
CAS::Text GetTextCell(PDFileSpec response, const char* column); // empty where it has none

// What the data set's XFA form stores where nothing is ticked or chosen. A copy that has lost that
// form has no other word for it than "Off".
CAS::Text ReadOff(const FieldAdaptor& ofDataSet);

// What people see of a cell, and type into it: a number as the field shows it, and the items of a
// list. Nothing for a column that shows all its cells as they are.
std::optional<CAS::Text> ShowCell(PDDoc dataSet, Atom column, const CAS::Text& value);
// By which the table shows a column, and reads what is typed there: it is one of the data set's own
// form, while a response may have come in another language. None for a column that is no field's.
FieldAdaptor FindFieldOfColumn(PDDoc dataSet, Atom column);
