#pragma once

#include "pellumo/api/types.h"

namespace pellumo::cos {

// Gives the document a new changing identifier, as every save does.
void renewDocumentId(CosDoc document);

// Puts a sound ID in the place of a damaged one; the first part stays where it can.
void mendDocumentId(CosDoc document);

// An earlier revision of the document's file had this ID.
void noteFormerId(CosDocRecord& document, CosObj id);

}
