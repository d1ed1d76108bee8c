#pragma once

#include "pellumo/api/types.h"

// Many forms don't say what their choices begin with, and once somebody has certified such a form,
// nobody could tell that from what he has picked, or taken away. So before a plain form is saved
// that is still to be signed, those that say something else than the blank form get the default
// that they have anyway, which is nothing, and those that he has emptied a note for who signs it.
void NotePickedChoices(PDDoc document);
