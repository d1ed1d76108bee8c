#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

namespace pellumo::ui {

void installDistributionTables(); // SOAP and COMMENTS, as far as distributions need them

}
