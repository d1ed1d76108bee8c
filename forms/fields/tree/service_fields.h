#pragma once

#include "pellumo/api/types.h"

// Forms and fields that the e-signature service made.

bool IsSivornFieldType(Atom type);
bool IsSivornField(CosObj dictionary);
bool IsSivornWidget(PDAnnot annotation);
bool IsSivornWidgetInForm(PDAnnot annotation); // and its form is the service's too
bool IsSivornForm(CosDoc document); // false also when it can't be read
bool IsSivornFormView(ViewDoc view);

// Whether it is a text field, a check box, a radio button or a combo box.
bool IsValueFieldDict(PDDoc document, CosObj dictionary);
