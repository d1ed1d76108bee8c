#pragma once

// Menu items "Clear Form" and "Merge Data Files into Spreadsheet"; they mean the active document.

void ClearFormCommand(void* clientData);
bool ClearFormEnabled(void* clientData);

// Puts forms that came back into a data set and shows it.
void CompileReturnedFormsCommand(void* clientData);
