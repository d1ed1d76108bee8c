#pragma once

#include "pellumo/api/types.h"

class XFAFormModelImpl;

// The form has the values of its file, and its scripts have changed none yet.
// forms/document/formdata/ answers.
void WatchOpeningXFAForm(PDDoc document, XFAFormModelImpl& form);
