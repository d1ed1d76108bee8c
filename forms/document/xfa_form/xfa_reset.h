#pragma once

#include "pellumo/api/types.h"

#include <vector>

class FormString;
class piDocumentContext;

// Whether the form lets the listed fields be reset or, without `include`, all others.
bool CheckXFAResetPermission(piDocumentContext& context, CosObj fields, bool include);

// Resets the nodes of these SOM expressions; without any, the whole form.
void ResetXFAForm(piDocumentContext& context, const std::vector<FormString>& expressions);

// Fields that the document has none for, since they are hidden now, come back with what they hold.
// Resets the listed ones or, without `include`, all others.
void ResetXFAFieldsWithoutWidgets(
    piDocumentContext& context, const std::vector<FormString>& expressions, bool include);
