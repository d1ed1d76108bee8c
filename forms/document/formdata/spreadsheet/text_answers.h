#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/host/files/file.h"

// The rows of a text file with the names of fields in its first line, and an answer in each further
// one. `columns` gets the names. Raises a host error for any other text, and for one with which the
// spreadsheet, with as many other rows, would have more cells than anybody looks at.
std::vector<ExportRow> ReadTextAnswers(
    const CAS::Path& path, OrderedTextSet& columns, std::size_t otherRows);
