#pragma once

#include "forms/document/workflow/doc_form_state.h"

// Forms that people have open for more than filling them in.

// Once a document: when a form stands in a portfolio that can't be saved with what is filled in.
void MaybeShowSaveWarning(DocFormState& state);

// Takes over what is being typed into a field of the document.
void CommitPendingEdits(ViewDoc view);
