#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"

#include <map>
#include <set>
#include <string>

class CPDField;

// What a form has in fields that nobody can fill in, such as the price of a day, where an answer
// has something else: it comes from last year's form, or somebody has changed his copy. By data
// name. What the form's scripts may have put there is an answer like others. Both forms are plain,
// or both are XFA forms that have come to life.
using AuthorValues = std::map<CAS::Text, CAS::Text, TextOrder>;
AuthorValues FindOtherAuthorValues(PDDoc form, PDDoc answer);
// All of a form that was made of an answer, in which some may be left of what its scripts have put
// there.
AuthorValues ListAuthorValues(PDDoc form);

// The fields and others of a plain form whose scripts may write into this field.
std::set<std::u16string> FindScriptsSetting(PDDoc form, const CPDField& field);
