#pragma once

#include "pellumo/api/types.h"

// Annotations that come into view and get the keyboard focus, and fields that are being edited.

// Shows the annotation and gives it the focus as soon as the host is idle. A document shows one at
// a time: the latest.
void ScheduleShowAnnot(ViewDoc document, PDAnnot annotation);
void CancelShowAnnot(ViewDoc document);
PDAnnot GetAnnotToShow(ViewDoc document); // null when none waits

bool HasFieldFocus(ViewDoc document);
// Takes over what is being typed into a field of that type and ends the edit. The field keeps the
// focus, for a script of its own may ask for this while it gets it. False when no such field is
// being edited or it does not let go.
bool CommitFocusedField(ViewDoc document, Atom fieldType);
void CommitFocusedListBox(ViewDoc document);
