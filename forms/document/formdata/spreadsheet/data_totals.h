#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"

// Calculates what the viewers of their senders have left out, as where the sender has sent the form
// itself. Their form is the one that they name, or that has their fields. Where several may be it
// and calculate otherwise, their totals stay, and are named.
void CompleteDataRows(CollectedFiles& collected);
