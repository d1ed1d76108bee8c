#pragma once

#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <vector>

// Any of several forms may be that of some data, and they read these entries otherwise. The copy
// that was filled in has them as they were written, and says nothing that nobody may have meant: a
// date or a number is a mere text there, and what was chosen is called by its code. An XFA form has
// come to life.
void KeepUndecidedEntries(PDDoc form, const std::vector<XFAOwnValue>& entries);
// Whoever corrects a choice means what the table's form offers: the buttons of an XFA form say that
// again, where they have said codes.
void EndUndecidedChoice(const FieldAdaptor& buttons, const FieldAdaptor& reader);
