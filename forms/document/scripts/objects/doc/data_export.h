#pragma once

#include "forms/document/datafiles/data_formats.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/scripts/objects/doc/data_arguments.h"

// The steps of a script's export of the form's data, wherever they go. Whether the script may name
// the path is for the caller to know.

struct DataExport {
    DataFormat format;
    bool allFields = false;
    bool noPassword = true;
    ScriptValue fields = nullptr;
    bool withFlags = false;
    bool annotations = false;
};

// Fails the call when the document doesn't permit the export.
FieldNames ReadExportedFieldNames(const ScriptCall& call, const DataExport& how);

void WriteExportedText(
    const ScriptCall& call, CosObj fields, const DataExport& how, const CAS::Path& path);
OwnedFDF BuildExportedFDF(
    const ScriptCall& call, CosObj fields, const DataExport& how, const CAS::Path& location);
// As FDF or XFDF.
void WriteExportedFDF(
    const ScriptCall& call, CosDoc data, DataFormat format, const CAS::Path& path);
