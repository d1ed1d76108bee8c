#pragma once

#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/model/range.h"

// What an outermost stream held before a change, to the last attribute, link and list. It must not
// outlive the stream's services.
class xqTextPatch {
public:
    explicit xqTextPatch(const xqTextStream& stream); // all of it, before the change

    // After the change: lets go of what is still the same at both ends. False when that is all.
    bool narrow(const xqTextStream& stream);
    // Whether a change that was made next lies within the same span.
    bool covers(const xqTextPatch& next) const
    {
        return next.head_ >= head_ && next.tail_ >= tail_;
    }

    xqTextRange getSpan(xqTextStream& stream) const; // that it would replace
    // Puts its items in the place of that span, whose items it holds from then on.
    void swapWith(xqTextStream& stream);

private:
    TextItems items_;
    std::size_t head_ = 0; // how many elements before and behind them are not its matter
    std::size_t tail_ = 0;
    TextEdit::Typing typing_;
};
