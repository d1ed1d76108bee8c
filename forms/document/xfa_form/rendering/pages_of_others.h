#pragma once

#include "pellumo/api/types.h"

#include <functional>

class piDocumentContext;

// Learns which pages of the file are the form's, before they are written or drawn for the first
// time. Of a file that notes nothing, that is the one which only stands for the form, the first if
// none says that, or all up to the last one with a field of the form; where the pages show the form
// already, as many as it has now (`laidOut`, or 0 where nobody knows).
void FindXFAPages(piDocumentContext& form, std::size_t laidOut);

// For forms whose pages are found by their place: those of others that stand between them go to the
// end.
void JoinXFAPages(PDDoc document);

// A pass that writes the form. Pages that it adds are the form's.
void WriteXFAPages(piDocumentContext& form, const std::function<void()>& pass);
