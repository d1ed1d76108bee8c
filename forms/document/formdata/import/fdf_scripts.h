#pragma once

#include "forms/document/formdata/import/field_merge.h"

// The scripts that FDF brings.

// Whether an import would copy one into the document, however far down a chain of actions.
bool FDFAnnotsHaveScripts(CosDoc data);
bool CheckFDFFieldScripts(const std::vector<FDFFieldEntry>& entries);

// [name script name script ...] become scripts of the document, in the place of those of their
// names.
void InstallFDFDocScripts(PDDoc document, CosObj pairs);

// A string or a stream; nothing happens for anything else.
void RunFDFScript(PDDoc document, CosObj script);
