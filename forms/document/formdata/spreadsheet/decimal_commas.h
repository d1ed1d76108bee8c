#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"

// Where spreadsheet programs expect decimal commas, "234.555" would be a thousand times as much.

bool HasDecimalComma(); // the person's language

// The columns of fields that keep numbers; none where nothing is to be written for them. Codes and
// phone numbers are texts, and stay as they are.
void CollectNumberColumns(PDDoc document, OrderedTextSet& numbers);
void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, OrderedTextSet& numbers);

void WriteDecimalCommas(ExportRow& row, const OrderedTextSet& numbers);
