#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/xfa_form/field_adaptor.h"

#include <map>
#include <set>

// The fields of a form that hold data, as a table of responses shows them. Buttons, signatures,
// passwords and pictures don't, nor what isn't exported. An exclusion group of an XFA form is one
// field.
std::vector<FieldAdaptor> CollectDataObjects(PDDoc document);
// By which responses of one form are compared; the same whether or not the form is an XFA form that
// has come to life.
CAS::Text GetDataName(const FieldAdaptor& field);
std::set<CAS::Text, TextOrder> CollectDataNames(PDDoc document);

// Whether people can write into it there, or choose. What else it holds is its author's, or follows
// from answers.
bool IsForPeople(PDDoc document, const FieldAdaptor& field);

struct DataValue {
    CAS::Text text; // of several, with commas between them; those inside a value are written "\,"
    FieldAdaptor field;
    FieldAdaptor reader = {}; // of a total, in the form that another program has left out
};
using DataValues = std::map<CAS::Text, DataValue, TextOrder>; // by data name
DataValues CollectDataValues(PDDoc document);
// Nothing for a field whose value is no text.
std::optional<CAS::Text> GetDataText(const FieldAdaptor& field);
