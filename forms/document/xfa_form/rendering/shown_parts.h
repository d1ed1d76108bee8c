#pragma once

#include "pellumo/api/pd_model.h"

class XFAFormModelImpl;

// Shows what the form's own pages have and its template hides: a script had shown it, and whoever
// has saved the form since may not have known.
void ShowXFAPartsOnPages(PDDoc document, XFAFormModelImpl& form);

// Shows what the template hides and other data have just filled in, where a script of the form can
// show it. What a form keeps for itself stays hidden.
void ShowFilledXFAParts(XFAFormModelImpl& form);
