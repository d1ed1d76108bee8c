#pragma once

#include <string_view>

// How a text writes an amount: either "." or "," stands before the decimals, and the other one
// between groups of three.
struct AmountMarks {
    char decimal
        = 0; // the mark that this person has before decimals; 0 where the text doesn't tell
    char open = 0; // the only mark of "1.250", which stands before three decimals or between groups
};

// Signs, currencies and units around the digits don't count. A text that is no amount has no marks.
AmountMarks FindAmountMarks(std::string_view text);
