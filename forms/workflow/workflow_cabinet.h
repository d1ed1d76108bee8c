#pragma once

#include "forms/host/values/text.h"

// A text among the workflow settings that a document keeps; empty when there is no such key.
CAS::Text GetWorkflowCabinetText(PDDoc document, const char* key);
