#pragma once

#include "pellumo/api/types.h"

// Empties what people have filled in, or may have: also what is hidden or locked at the moment,
// where a script can change that. The rest, such as a hidden price, stays as the form's author has
// it, which a reset doesn't know. In a plain form, that is all that is hidden or locked.
void RemoveAnswers(PDDoc form);
