#pragma once

#include "pellumo/api/types.h"

// For a document whose XFA form can't be read or shown: warns where it has no fields beside that.
void TellIfNoFieldsAreLeft(PDDoc document);

// For a document without an XFA form, whose pages one has written: another program has kept the
// fields alone.
void TellIfScriptsAreLeftOut(PDDoc document);
