#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/host/files/file.h"

// The rows of a text file with the names of fields in its first line, and an answer in each further
// one. `columns` gets the names. Raises a host error for any other text.
std::vector<ExportRow> ReadTextAnswers(const CAS::Path& path, OrderedTextSet& columns);
