#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/strings/form_string.h"

class CChkBxBasedField;
class CChoiceBasedField;
class CPDField;
class WrittenNotation;
class XFAFieldImpl;

// Numbers and dates as spreadsheet programs read them: "1.200,- €" is 1200, and "5. Juni 1950" is
// 1950-06-05. Where they expect decimal commas, "234.555" would be a thousand times as much.

bool HasDecimalComma(); // the person's language
bool IsISODate(std::string_view text); // or begins with one
bool IsNumberWithMarks(const CAS::Text& text); // "1.200" or "7,50", in any language
// Whether spreadsheet programs may take this text, which no form has read, for another number or
// date than its writer meant, or for none.
bool MayBeMisread(const CAS::Text& text);

// A column of fields that keep numbers.
struct NumberColumn {
    bool hasDecimalComma = false; // where people write them
    bool isCalculated = false;
    bool isUndecided = false; // the cell stays as it was written
    bool isRounded = false; // as people see it
    bool mayHaveWords = false; // or codes, which are texts
    auto operator<=>(const NumberColumn&) const = default;
};
NumberColumn GetNumberColumn(CPDField& field);
NumberColumn GetNumberColumn(XFAFieldImpl& field);
using NumberColumns = std::map<CAS::Text, NumberColumn, TextOrder>;

struct CollectedNumbers {
    NumberColumns columns; // as the first form has them
    // What the form of a row has read itself. Data of XFA forms need none to say what they mean.
    std::map<std::string, NumberColumns> ofRows;

    void addRow(const std::string& key, const NumberColumns& own);
};

// People write "1.200" into a field without a format, too. Where another form keeps numbers, such a
// text is read in the language of that form, and is 1200 where it has a decimal comma.
CAS::Text ReadNumberOfOtherForm(const CAS::Text& written, const NumberColumn& column);

// Of the item that the text names by its value, or by what the form shows of it, as some programs
// store it. Any other text is its own answer.
CAS::Text GetValueOfItem(CChoiceBasedField& field, const CAS::Text& text);
// For each of them: thousands may be chosen in a list of as many.
std::vector<CAS::Text> GetValuesOfItems(
    CChoiceBasedField& field, const std::vector<CAS::Text>& texts);
// Other programs write the states of buttons, and the form knows what these export.
CAS::Text GetValueOfButton(CChkBxBasedField& field, const CAS::Text& text);

// The cells of the document's own row become what its fields mean. `numbers` gets the columns of
// fields that keep them: codes and phone numbers are texts, and stay as they are.
void ReadTypedCells(PDDoc document, ExportRow& row, NumberColumns& numbers);
// Fields with a date such as 06/05/2031 that only a script of the form's author can read.
std::set<std::u16string> FindScriptedDates(PDDoc document);
// What the cells of a document would be, in one that is only open to be exported.
void WriteMeantValues(PDDoc document);
// Where it has lost its formats, as a form reads them that has some. What is uncertain there stays
// as it is.
void WriteMeantValues(PDDoc document, PDDoc reader);
// The decimal marks that the widgets of fields without a format show, by column.
using DrawnMarks = std::map<CAS::Text, char, TextOrder>;
DrawnMarks ReadDrawnMarks(PDDoc copy);
// How a copy without formats writes numbers and dates. The reader is a form with some.
const WrittenNotation& GetNotationOfCopy(PDDoc copy, PDDoc reader);
// Whether the value of a field without a format may be something else in its own form than for the
// field that reads it: that form may be in another language.
bool MayMeanAnotherValueThere(CPDField& written, CPDField& reader, const FormString& value);
// From now on, that is so for the field's value, until it gets another one: any of several forms
// may be that of the data from which it has come.
void MarkAsUndecided(CPDField& written, const CAS::Text& value);
bool IsUndecided(CPDField& written, const CAS::Text& value);
void EndUndecided(CPDField& written); // somebody has looked at it
std::vector<XFAOwnValue> ListUndecided(PDDoc form);
// All such values of a copy.
std::vector<XFAOwnValue> FindUncertainValues(PDDoc copy, PDDoc reader);
// Whether its totals may be others for that. Where only dates are uncertain, a copy with the
// reader's identifier has the same.
bool MayHaveOtherTotals(PDDoc copy, PDDoc reader, const std::vector<XFAOwnValue>& uncertain);
// Whether it has numbers with marks, or dates, in fields without a format.
bool HasUnreadValues(PDDoc copy);
// The same in the cells of such a copy. `ofRow` gets the columns of numbers.
void ReadCellsOfCopy(PDDoc copy, PDDoc reader, ExportRow& row, NumberColumns& ofRow);
// Of a plain form, without which nobody knows what is meant by the cells of data.
struct FormNumbers {
    explicit FormNumbers(PDDoc form);
    NumberColumns columns;
    OrderedTextSet dates;
    bool hasFormats = false; // for numbers or dates
};
// What such a form means by the cells of data.
struct ReadCells {
    ExportRow cells; // numbers and dates, and all that is chosen
    NumberColumns numbers;
    std::vector<XFAOwnValue> foreign; // which a form in another language would read otherwise
    std::vector<CAS::Text> openDates; // columns where another version may have month and day
    std::vector<CAS::Text> otherDates; // columns where it must have, as the form has no 18th month
    std::size_t unread = 0; // words in the place of numbers and dates, and dates with other marks
};
ReadCells ReadDataCells(PDDoc form, const ExportRow& row);
void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, NumberColumns& numbers);

// With the person's decimal mark, and without what binary arithmetic adds: 30.3 for
// 30.299999999999997, and -0.2 for 12.3 - 12.5.
void WriteNumberCells(ExportRowTable& rows, const CollectedNumbers& numbers);
// One form has 07:30 for what another one writes as 07:30:00: a column that has seconds has them in
// all its times.
void WriteTimesAlike(ExportRowTable& rows);
