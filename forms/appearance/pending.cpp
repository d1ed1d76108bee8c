#include "forms/appearance/exported_entries.h"
#include "forms/appearance/form_fonts.h"

// No appearance is made yet.

void ReleaseFormFontCache() { }
void ExportAppearanceEntries() { }

// Nothing is known of a font's licence.
bool FontEmbeddingAllowed(CosObj)
{
    return false;
}
