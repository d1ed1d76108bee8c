#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <vector>

// What the fields said that another program has changed although a signature of an XFA form locks
// them: as the first signer who did has seen them. The signatures stay valid. What the PDF locks
// the viewer tells.
std::vector<XFAOwnValue> ListChangedLockedValues(PDDoc form);
