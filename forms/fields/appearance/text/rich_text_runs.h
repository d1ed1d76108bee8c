#pragma once

#include "forms/util/values/cagg.h"

// A rich text is an array of runs: dictionaries with a "text" and the look that all of it has.

// Afterwards a paragraph ends only where a run does, and that run says so by its "endParagraph".
void SplitRunsAtParagraphMarks(CAgg& runs);
