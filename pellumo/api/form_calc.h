#pragma once

#include "pellumo/api/table.h"

// Runs FormCalc scripts that belong to no form. Asked for at version 1.
//
// `run` hands over the script's result as UTF-8, or null when there is none, and answers 0. When the
// script has an error, that is the error's text, and the answer is the number of its message, or -1
// when it has none.

#define PELU_TABLE FormCalc
#include "pellumo/api/declare_table.h"
