#include "forms/fields/above/xfa_form.h"

// No document has an XFA form yet, and what else uses the engine needs nothing prepared.

void InitFormsEngine() { }
