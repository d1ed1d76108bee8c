#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// Fields of one name are one field, and would keep the first answer alone. Where copies of a form
// that several people have filled in were joined in one file, or a program has given the rows of a
// table the same names, those that were answered in different ways get names of their own. To be
// called before anybody asks for fields. A certified form keeps the names that it has, unless the
// document is only read, and nobody saves it.
void NameCopiesApart(PDDoc document, bool isToRead = false);

// A field of a further copy of the form, or of another version of it, if somebody has joined
// several in one file. Programs that do so give such a field a name of its own.
CAS::Text FindFieldOfJoinedCopy(PDDoc document);
