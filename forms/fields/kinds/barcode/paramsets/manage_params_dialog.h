#pragma once

class CPMAPref;

// Lets the person make, edit, delete, import and export parameter sets. Each change is in the
// preferences at once.
void RunManageParamsDialog(CPMAPref& preferences);
