#pragma once

// The entries of the exported tables that export, import and reset form data.
void ExportFormDataEntries();
