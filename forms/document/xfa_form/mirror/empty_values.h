#pragma once

#include "pellumo/api/types.h"

// Other viewers look for the value of a field without any in the form's data, by its last name
// alone, and find that of another row. So fields that nobody has filled in are saved with an empty
// text. A signed document stays as it is.
void NoteEmptyXFAFields(PDDoc document);
