#pragma once

#include <chrono>

namespace os {

// Forms bring packed data, and paths and stylesheets for their XML, and a few lines of these can
// run for years. All that is done with them for one document, or for one thing that the person
// does, shares this much processor time. Whoever does it has one of these meanwhile, asks it often,
// and gives up.
class EvaluationTime {
public:
    EvaluationTime();
    ~EvaluationTime();
    EvaluationTime(const EvaluationTime&) = delete;

    static bool isUp(); // as cheap as a few additions
    static void countAnew();
    // The time is also up as long as this says so: what has set off the evaluation is to end.
    static void endWhen(bool (*isCalledOff)());
    static std::chrono::milliseconds left();
    static void spend(std::chrono::milliseconds time); // for what another process does

    static inline std::chrono::milliseconds limit{15'000};
};

}
