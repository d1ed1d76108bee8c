#pragma once

#include "pellumo/api/types.h"

// The form inside a secure envelope, for the caller to close before the envelope; null for any
// other document.
PDDoc OpenEnvelopeForm(PDDoc document);
