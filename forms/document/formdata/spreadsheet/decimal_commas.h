#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"

// Where spreadsheet programs expect decimal commas, "234.555" would be a thousand times as much.

bool HasDecimalComma(); // the person's language

// The columns of fields that keep numbers. Codes and phone numbers are texts, and stay as they are.
// The cells of the document's own row get the numbers that people mean, as 1200 for "1.200,- €".
void ReadNumberCells(PDDoc document, ExportRow& row, OrderedTextSet& numbers);
// None where nothing is to be written for them.
void CollectXFANumberColumns(XFAFormModelImpl& form, ColumnNames names, OrderedTextSet& numbers);

void WriteDecimalCommas(ExportRow& row, const OrderedTextSet& numbers);
