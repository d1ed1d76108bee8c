#pragma once

#include "forms/fields/tree/calculation_pause.h"

// While one lives, whoever works on a form gives its fields answers that they have had already, at
// another place or under another name. No script has a say in that, nothing is calculated, and a
// text stays as its program wrote it.
class KeptAnswers {
public:
    explicit KeptAnswers(PDDoc document)
        : pause_{document}
    {
        ++count_;
    }
    ~KeptAnswers() { --count_; }
    KeptAnswers(const KeptAnswers&) = delete;
    KeptAnswers& operator=(const KeptAnswers&) = delete;

    static bool areBeingSet() { return count_ > 0; }

private:
    CalculationPause pause_;
    static inline int count_ = 0;
};
