#pragma once

#include "pellumo/ui/dialogs.h"

#include <string>

namespace pellumo {

// While it lives it notes what tells the person that something has not been done: an error or a
// warning that no script has put up, and a leave that he does not give.
class FailureWatch {
public:
    FailureWatch();
    ~FailureWatch();
    FailureWatch(const FailureWatch&) = delete;

    void requireNone() const; // throws the first as a Refusal

private:
    ui::AlertAnswer answer(const ui::Alert& alert);

    std::function<ui::AlertAnswer(const ui::Alert&)> usual_;
    std::optional<std::string> failure_;
};

}
