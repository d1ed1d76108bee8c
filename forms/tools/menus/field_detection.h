#pragma once

#include "forms/document/workflow/above/tools.h"

// The document is saved first. False when the person refuses, or the detection is not to be had.
bool RunFieldDetection(ViewDoc view);
