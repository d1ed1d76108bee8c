#pragma once

#include "pellumo/api/types.h"

// Takes what was typed out of the document's password fields, so that no file gets it.
void ClearPasswordFields(PDDoc document);
