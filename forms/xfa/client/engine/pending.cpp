#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/client/engine/start.h"

// No document has an XFA form yet, so the engine raises no errors.

void ReportEngineException(const xqExFull&) { }

void InitFormsEngine() { }
