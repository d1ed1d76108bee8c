#include "forms/appearance/exported_entries.h"
#include "forms/appearance/form_fonts.h"

// No appearance is made yet.

void ReleaseFormFontCache() { }
void ExportAppearanceEntries() { }
