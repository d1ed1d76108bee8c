#pragma once

#include "forms/document/datafiles/fdf_files.h"

// What an XFA form asks of the data of its document's own fields. forms/document/formdata/ answers.
// What fails raises a host error.

// The values of all fields, also of empty ones.
OwnedFDF MakeFDFOfAllFields(PDDoc document, bool withPasswords);

// False when a listener or the person was against it, and also when it set more than values and
// flags.
bool MergeFDFIntoDoc(PDDoc document, const SharedFDF& data);
