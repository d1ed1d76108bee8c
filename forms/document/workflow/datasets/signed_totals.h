#pragma once

// Other programs fill in a plain form without its scripts, and leave what it calculates as it was:
// the sentence of a contract names who was in it before. Nothing is calculated as it is opened, so
// whoever signs such a form is asked whether he means that.
void ListenToSignersOfTotals();
