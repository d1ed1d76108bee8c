#pragma once

// Sets this folder's entries of the exported tables.
void ExportTextEditEntries();
