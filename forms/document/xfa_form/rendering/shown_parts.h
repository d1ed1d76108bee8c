#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/pd_model.h"

#include <vector>

class XFAFormModelImpl;

// Whether somebody has filled in or ticked anything there.
bool IsXFAPartFilledIn(XFANodeImpl& part);

// Shows what the form's own pages have and its template hides: a script had shown it, and whoever
// has saved the form since may not have known. Not in rows that may be those of others now.
void ShowXFAPartsOnPages(PDDoc document, XFAFormModelImpl& form);

// Shows what scripts had shown, is filled in, and was hidden as the form was opened: many forms
// begin so, whatever has been chosen since.
void ShowXFAPartsAsSaved(XFAFormModelImpl& form);

// Shows what is hidden and filled in, since other data have come, where a script of the form can
// show it or has hidden it. What a form keeps for itself stays hidden. So does what a saved file
// was saved with so: who has changed his mind gets no old answers, unless a choice that somebody
// has made since brings them back by its script. Nobody is told of the changes to the parts that it
// returns.
std::vector<XFANode> ShowFilledXFAParts(XFAFormModelImpl& form, bool isSaved = false);
