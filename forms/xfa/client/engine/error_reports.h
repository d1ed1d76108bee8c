#pragma once

#include "forms/engine/base/exceptions.h"

// Shows the person what an error of the engine has to say.
void ReportEngineException(const xqExFull& error);
