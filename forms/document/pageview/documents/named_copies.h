#pragma once

#include "pellumo/api/types.h"

// Fields of one name are one field, and would keep the first answer alone. Where copies of a form
// that several people have filled in were joined in one file, or a program has given the rows of a
// table the same names, those that were answered in different ways get names of their own. To be
// called before anybody asks for fields. A certified form keeps the names that it has, unless the
// document is only read, and nobody saves it.
void NameCopiesApart(PDDoc document, bool isToRead = false);
