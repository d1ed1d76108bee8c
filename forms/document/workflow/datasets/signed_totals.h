#pragma once

#include "pellumo/api/types.h"

// Other programs fill in a plain form without its scripts, and leave what it calculates as it was:
// the sentence of a contract names who was in it before. Nothing is calculated as it is opened, so
// whoever signs such a form is asked whether he means that.
void ListenToSignersOfTotals();

// Behind a signature, another program can also put anything in the place of what such a form
// calculates. Who opens it hears of that, once it is shown.
void WatchSignedTotals(PDDoc document);

// In a plain form that nobody has signed, another program may have left old totals beside what it
// has entered. They are calculated with the next entry, but may be printed before.
void WatchOldTotals(PDDoc document);
