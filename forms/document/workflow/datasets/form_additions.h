#pragma once

#include "pellumo/api/types.h"

#include <string>

class DocFormState;

// What people add to a form and its data can't hold: signatures, comments, pages, attached files
// and pictures on buttons.

// To be called when a form goes out: the author's own pages, files and pictures are no additions.
void NoteOwnContent(DocFormState& form);
// The same for the same additions, and nothing for none. Forms that went out without that note have
// comments and signatures alone.
std::string DigestAdditions(PDDoc document);
