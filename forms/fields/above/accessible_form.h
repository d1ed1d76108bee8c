#pragma once

#include "pellumo/api/access.h"

class CPDField;

// When a form describes its own pages to assistive technology, the object that stands there for the
// field. Null for all other forms, whose fields have objects of their own.
AccessibleObject FindAccessibleFormObject(CPDField& field);
// Tells where a person is in the form's own list for the field.
void TellCurrentFormItem(CPDField& field, std::uint32_t index);
// The one for a single widget: each radio button has its own.
AccessibleObject FindAccessibleFormObject(PDAnnot widget);
