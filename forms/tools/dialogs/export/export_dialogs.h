#pragma once

// The menu item that makes one spreadsheet or XML file of the data of many forms.
void RunExportFormDataDialog(void* clientData);
