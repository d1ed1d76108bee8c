#pragma once

#include "pellumo/api/types.h"

// For a document whose XFA form can't be read or shown: warns where it has no fields beside that.
void TellIfNoFieldsAreLeft(PDDoc document);
