#pragma once

class DocFormState;

// What will become of a form that can't be saved with its data. Each warning has a box; once it is
// confirmed with that ticked, it counts as confirmed without being shown.

// The second and the last two are silenced together.
enum class NoSaveWarning { onOpen, onFocus, emailSubmit, inPortfolio, inAttachment };
void RunNoSaveWarning(DocFormState& state, NoSaveWarning kind);

// True when the person wants the blank copy saved, or sent.
bool RunSaveBlankCopyWarning(DocFormState& state);
bool RunEmailBlankCopyWarning(DocFormState& state);
