#pragma once

#include "pellumo/api/types.h"

class CWidget;

// Programs that fill in a form often leave it to the viewer to show the new values. Some say so
// with NeedAppearances, others just leave out the appearance, or leave the old one there. Neither
// call makes the document look changed.

// False when a format script has deleted the widget.
bool MakeMissingAppearance(CWidget& widget);

// For whoever reads the file: those of all texts and choices, seen or not, and of combo boxes that
// came with the look of another item than the chosen one.
// Files keep fields that a signature locks as their signer has seen them.
enum class LockedWidgets : bool { leftOut, included };
void MakeMissingAppearances(PDDoc document, LockedWidgets locked = LockedWidgets::included);

// Whether it still looks and holds what the last signer of a plain form has seen. So it stays,
// whatever the two say.
bool IsAsSigned(CWidget& widget);

// Of what another program has filled in in one place of a field, behind the last signature: the
// other places lose the looks that they had before, and get new ones like all that lack them.
void ForgetLooksBehindSignature(PDDoc document);

// Somebody else signs the form, and viewers that draw its fields anew would leave out his
// signature.
void LeaveNoLooksToViewers(PDDoc document);

// From now on, old looks stay: somebody signs the form as he has seen it.
void KeepLooks(PDDoc document);
