#pragma once

#include "pellumo/api/types.h"

// The container in which a page has what was drawn at once. Drivers that know each object give each
// one its own.
Atom FormDrawingTag();

// People stamp, sign and highlight the pages of a file with programs that draw on them. When the
// form's pages are made anew, that comes along: as an annotation which nobody can touch, below the
// fields. Whether there was any.
bool KeepDrawingOfOthers(PDPage former, PDPage page);
bool HasDrawingOfOthers(PDPage page);
