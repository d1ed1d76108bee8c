#pragma once

#include "pellumo/api/types.h"

namespace pellumo::cos {

// Gives the document a new changing identifier, as every save does.
void renewDocumentId(CosDoc document);

}
