#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>

// The table of a data set, which is the collection of its document: a column for each field and
// some for the response itself, and a row in the file specification of each returned form.

// What was entered, by the full names of the fields in UTF-8. Several values are joined by commas,
// and those inside of one stand behind a backslash.
using FieldValues = std::map<std::string, CAS::Text>;
FieldValues CollectFieldValues(PDDoc form);

// Makes the document a collection without files, with the columns for its own fields.
void MakeDataSetTable(PDDoc document);

struct Respondent {
    CAS::Text name; // shown; never empty
    CAS::Text email;
};
void FillInRow(PDDoc dataSet, CosObj fileSpecification, const Respondent& respondent,
    const FieldValues& values);
