#pragma once

#include "pellumo/api/errors.h"
#include "pellumo/api/types.h"

// The dictionary's entry or the nearest one of its parents; the null object when there is none.
// With `orFromForm` the document's form has the last word, as for `DA` and `Q`. Raises
// errParentLoop when the parents go round in a circle.
CosObj GetInheritedEntry(CosObj dictionary, Atom key, bool orFromForm = false);
// The dictionary that has that entry.
CosObj FindInheritedEntryOwner(CosObj dictionary, Atom key, bool orFromForm = false);

// Puts the source's entry into the destination, or removes it there when the source has none. The
// documents may differ. `inherited` also looks for the entry in the parents of the source.
void CopyDictEntry(
    CosObj source, Atom key, CosObj destination, bool move = false, bool inherited = false);

// A copy of the object with all that it refers to; the null object when it can't be made. With
// `share`, what belongs to the document already is referred to and not copied.
CosObj CopyCosObject(CosDoc document, CosObj object, bool share, bool makeIndirect);
