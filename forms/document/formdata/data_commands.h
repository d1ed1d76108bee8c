#pragma once

#include "forms/document/datafiles/data_formats.h"
#include "forms/document/formdata/import/misfits.h"

// The menu items that import and export form data, and the importers behind them.

void ExportFormDataCommand(void* clientData);
bool CanExportFormData(void* clientData);
void ImportFormDataCommand(void* clientData);
bool CanImportFormData(void* clientData);
bool IsImportFormDataVisible(void* clientData);

// View and document may be null. What fails raises a host error. An unknown format is taken for
// tab-delimited text.
void ImportFormDataFile(ViewDoc view, PDDoc document, const CAS::Path& path, std::uint32_t format);
void ImportTextDataFile(ViewDoc view, const CAS::Path& path);
void ImportFDFFile(
    ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by = ImportedBy::script);
void ImportXFDFFile(
    ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by = ImportedBy::script);
void ImportXMLDataFile(
    ViewDoc view, PDDoc document, const CAS::Path& path, ImportedBy by = ImportedBy::script);
