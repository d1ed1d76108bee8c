/*
 * Puts the functions that export, import and reset form data into the slots of the host tables
 * Forms and FormsPrivate, through which other plug-ins call them.
 */
#include "forms/document/formdata/exported_entries.h"

#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/export/html_body.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/open/data_file_opening.h"
#include "forms/host/tables/exported_entries.h"

void ExportFormDataEntries()
{
    // Callers reach these functions through the table alone, so a changed parameter list has to be
    // matched by the slot and its callers.
    exportEntry(Forms.exportFDF, ExportFDF);
    exportEntry(Forms.exportFDFForFieldList, ExportFDFForFieldList);
    exportEntry(Forms.exportFDFWithParams, ExportFDFWithParams);
    exportEntry(Forms.exportHTMLFormData, ExportHTMLFormData);
    exportEntry(Forms.exportHTMLFormDataForFieldList, ExportHTMLFormDataForFieldList);
    exportEntry(Forms.importFDF, ImportFDF);
    exportEntry(Forms.spawnFDFTemplatePages, SpawnFDFTemplatePagesEntry);
    exportEntry(Forms.resetForm, ResetFormFields);
    exportEntry(FormsPrivate.openFormDataFromURL, OpenDocWithParamsHook);
    exportEntry(FormsPrivate.importFDFFromFile, ImportFDFFromFile);
}
