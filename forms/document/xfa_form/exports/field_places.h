#pragma once

#include <string>

class piDocumentContext;

// A line for each piece of a field on the pages: the page of the document, where the content of the
// piece stands there, in points from the left and upwards, the path of the field in the form, and
// the data's value if it is one that people type, without the ends of its lines.
// "0 72.5 600 180 620 order[0].price[0] 12.5"
std::string ListXFAFieldPlaces(piDocumentContext& form);
