#pragma once

#include "pellumo/api/types.h"

#include <vector>

class FormString;
class piDocumentContext;

// Whether the form lets the listed fields be reset or, without `include`, all others.
bool CheckXFAResetPermission(piDocumentContext& context, CosObj fields, bool include);

// Resets the nodes of these SOM expressions; without any, the whole form.
void ResetXFAForm(piDocumentContext& context, const std::vector<FormString>& expressions);
