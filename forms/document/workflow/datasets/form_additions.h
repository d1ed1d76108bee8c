#pragma once

#include "pellumo/api/types.h"

#include <string>

class DocFormState;

// What people add to a form and its data can't hold: signatures, comments, pages, attached files,
// pictures and what is drawn on pages, other looks of fields than the blank form has, entries of
// XFA forms that are bound to no data, and items whose value an earlier one has, too.

// To be called when a form goes out: what its author has put there is no addition.
void NoteOwnContent(DocFormState& form);
// The same for the same additions, and nothing for none. Of forms that went out without that note,
// comments and signatures alone.
std::string DigestAdditions(PDDoc document);
// Whether somebody has mended what the form calculates, or a list, in the file that went out: data
// alone would be calculated by the form that the response file has.
bool HasMendedScripts(PDDoc document);

// The form itself, whoever has filled it in: its scripts, its lists and what its author has put
// into it, such as a price. The same for two files of one version.
std::string DigestVersion(PDDoc document);
// What else somebody may have mended in a form that nobody has filled in: its pages, and how its
// fields look.
std::string DigestBlankForm(PDDoc document);
std::string DigestComments(PDDoc document);
