#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

// The files that a document holds, by their names in its name tree. Names are stored as UTF-16, and
// found in either form. Host errors count as "not there" or "not done".

bool PutEmbeddedFile(PDDoc document, const FormString& name, CosObj fileSpecification);
PDFileSpec FindEmbeddedFile(PDDoc document, const FormString& name);
bool HasEmbeddedFile(PDDoc document, const FormString& name);
bool RemoveEmbeddedFile(PDDoc document, const FormString& name);

int CountEmbeddedFiles(PDDoc document);
FormString GetEmbeddedFileName(PDDoc document, int index); // empty when there is none of that index
