#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"

// The fields of a plain form.
class FormColumns {
public:
    explicit FormColumns(PDDoc form);
    bool haveAllOf(const ExportRow& row) const;
    bool areAllIn(const ExportRow& row) const;

private:
    OrderedTextSet fields_, leftOut_;
};

// Puts what the row says into the form's fields, and what these begin with into the others. Answers
// with those that it names.
std::set<std::u16string> FillInRow(PDDoc form, const ExportRow& row);

// What the rows of data files say, as the form reads it that they name, or else the first one that
// has their fields.
void ReadDataRows(PDDoc form, CollectedFiles& collected, bool namedAlone = false);

// Calculates what the viewers of their senders have left out, as where the sender has sent the form
// itself. Their form is the one that they name, or that has their fields. Where several may be it
// and calculate otherwise, their totals stay, and are named.
void CompleteDataRows(CollectedFiles& collected);
