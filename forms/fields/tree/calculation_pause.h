#pragma once

#include "pellumo/api/types.h"

#include <functional>

// While one lives, the document calculates nothing. Who edits the layout of a form changes no
// answers, and a total that somebody has corrected stays.
class CalculationPause {
public:
    explicit CalculationPause(PDDoc document);
    ~CalculationPause();
    CalculationPause(const CalculationPause&) = delete;
    CalculationPause& operator=(const CalculationPause&) = delete;

private:
    PDDoc document_;
    bool calculates_;
};

// For changes of many values: nothing is calculated meanwhile, and everything once afterwards, also
// when the changes raise an error. The document's own switch is then as it was.
void WithoutCalculations(PDDoc document, const std::function<void()>& change);
