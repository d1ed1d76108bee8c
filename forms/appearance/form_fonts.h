#pragma once

#include "pellumo/api/types.h"

void ReleaseFormFontCache();

// Font dictionaries, as the form's resources hold them.
bool IsFontProgramEmbedded(CosObj font);
void RemoveEmbeddedFontProgram(CosObj font);
bool FontEmbeddingAllowed(CosObj font); // as the font's licence says
// Whether the installed font that matches the dictionary may be embedded without limits.
bool HasUnrestrictedSysFontMatch(CosObj font);
