#pragma once

#include "pellumo/api/types.h"

class CPDField;

// What people may do with the widgets of a form.

// Whether the widget can be seen and the field takes input. The field may be null. `selectable`
// tells of one that takes none whether its text may still be selected; it may be null.
bool IsWidgetInteractive(
    PDDoc document, CPDField* field, PDAnnot annotation, bool* selectable = nullptr);

// Widgets without a field take the focus, so that Tab reaches those of other programs.
bool CanWidgetTakeFocus(PDAnnot annotation);

bool IsRequiredField(CPDField* field);
// Of a radio button also when its form closes it alone.
bool IsReadOnlyWidget(CPDField* field, PDAnnot annotation);
