#pragma once

#include "pellumo/api/types.h"

#include <functional>

// For changes of many values: nothing is calculated meanwhile, and everything once afterwards, also
// when the changes raise an error. The document's own switch is then as it was.
void WithoutCalculations(PDDoc document, const std::function<void()>& change);
