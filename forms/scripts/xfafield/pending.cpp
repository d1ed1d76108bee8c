#include "forms/scripts/xfafield/xfa_fields.h"

// No form is laid out yet.

void RefreshDynamicXFAFields(PDDoc) { }
