#include "forms/xfa/client/engine/start.h"

// No document has an XFA form yet, and what else uses the engine needs nothing prepared.

void InitFormsEngine() { }
