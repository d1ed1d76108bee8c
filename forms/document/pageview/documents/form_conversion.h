#pragma once

#include "pellumo/api/types.h"

// Programs that join files, or write them anew, lose the order in which a form's fields are
// calculated, and without one nothing is. Then it is that of the fields. Those of a joined copy
// that such a program has named otherwise ask for the fields of their own copy from now on.
void CompleteCalcOrder(PDDoc document);

// Finishes a form whose producer left that to the viewer with NeedAppearances: every widget of the
// pages joins the field of its name, and all are drawn. No field is lost, nor its place in the
// calculation order. The entry stays when a field can't be drawn.
void CompleteForm(PDDoc document);

// Other programs leave fields on pages that the form doesn't list. Those that somebody has seen are
// fields as good as others; a file that is saved lists them.
void ListFieldsOfPages(PDDoc document);
