#pragma once

// The plug-in's part in the host's form-edit mode, from its start until it unloads.
void InitFormEditMode();
void TermFormEditMode();
