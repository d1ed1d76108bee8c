#pragma once

#include "pellumo/api/types.h"

namespace pellumo::model {

// Whether annotations of that type are no comments, so that FDF has no place for them.
bool belongsToPage(Atom subtype);

}
