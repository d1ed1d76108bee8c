#pragma once

#include "pellumo/api/types.h"

// What a document's security lets people do. Either the document or its view is given.

bool CanEditFormFields(PDDoc document, ViewDoc view);
bool CanFillInForm(PDDoc document, ViewDoc view);
