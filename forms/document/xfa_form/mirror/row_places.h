#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <functional>

class XFAFormInstanceManagerImpl;
class piCosDocument;
class piDocumentContext;

// Rows that an XFA form or its data have, and nobody sees.
struct XFARowsWithoutPlace {
    std::int32_t ofForm = 0; // the document's pages have no fields for them
    std::int32_t ofData = 0; // the form allows no more rows, and doesn't reckon with them
};
XFARowsWithoutPlace CountXFARowsWithoutPlace(piDocumentContext& form);

// Pages that were written when a form was opened are written anew for another row, until somebody
// signs them. Then each of these raises an error of the engine for rows that they don't show, and
// in all forms for those that have a signature and would go.

void RequireXFARowPlaces(
    piDocumentContext& form, XFAFormInstanceManagerImpl& manager, std::size_t count);
void RequireXFARowsUnsigned(piDocumentContext& form, XFAFormInstanceManagerImpl& manager,
    std::size_t from, std::size_t end);
// `takeData` gives the data to a form that nobody has opened.
void RequireXFADataPlaces(
    piDocumentContext& form, const std::function<void(piCosDocument&)>& takeData);
