#pragma once

#include "forms/document/formdata/import/misfits.h"
#include "forms/host/files/file.h"
#include "forms/util/strings/form_string.h"

#include <optional>
#include <vector>

// Form data as a table: columns between tabs, a line with the names of the fields, and a line of
// values for each record.

// `fields` is an array of names, or anything else for all. The view may be null.
void ExportFieldsAsTabText(
    ViewDoc view, PDDoc document, CAS::File& file, CosObj fields, bool skipPasswords);

// The first row names the fields.
using TabTextRows = std::vector<std::vector<FormString>>;
// Nothing when the file can't be read, or lacks its end: half an amount looks like another one.
std::optional<TabTextRows> ReadTabTextFile(const CAS::Path& path);
// As spreadsheet programs leave them behind the last record.
bool IsBlankTabTextRow(const std::vector<FormString>& cells);
// How many fields got a value.
std::size_t ImportTabTextRow(
    PDDoc document, const TabTextRows& rows, std::size_t row, ImportMisfits& misfits);
