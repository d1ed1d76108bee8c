#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>

// Names and strings as page content spells them.

std::string_view TextOfName(Atom name); // empty for Atom::none
// With its slash. Blanks, control characters and all beyond ASCII are left out, so that readers of
// the file see another name: the one of GetWrittenName, under which a resource has to stand.
void AppendPDFName(std::string& text, Atom name);
Atom GetWrittenName(Atom name);
Atom ReadPDFName(std::string_view text); // with its slash; Atom::none for anything else

// A literal string, or the hexadecimal one of UTF-16BE units.
void AppendPDFString(std::string& text, std::string_view bytes);
void AppendPDFHexString(std::string& text, std::string_view bytes);
