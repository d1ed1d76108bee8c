#pragma once

#include <string>

class piDocumentContext;

// A line for each piece of a field on the pages: that of the document, where the piece has its
// content there, in points from the left and upwards, and the field's path in the form.
// "0 72.5 600 180 620 order[0].price[0]"
std::string ListXFAFieldPlaces(piDocumentContext& form);
