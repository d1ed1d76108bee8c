#pragma once

#include "forms/engine/text/display/line/line_base.h"
#include "forms/engine/text/layout/wrap/wrap_state.h"

// The scratch line, which holds one block: the text up to and with the next mandatory break. Lines
// are cut from it.
class xqTextWrapLine : public xqTextDispLineBase {
public:
    explicit xqTextWrapLine(xqTextWrapState& state);

    xqTextWrapState& getWrapState() const { return state_; }
    bool wrapNextBlock(); // false when the pass is over
    void measureAndShape();

private:
    void fetchBlock();

    xqTextWrapState& state_;
};
