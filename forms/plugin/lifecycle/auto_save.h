#pragma once

#include "pellumo/api/types.h"

// When the viewer saves by itself, the form's packets are written first, and typed passwords stay
// out of the file. False when that is so already.
bool CreateAutoSaveManager();
void DestroyAutoSaveManager();

// Tells the viewer whether the document's form wants to be saved by itself; nothing for one that is
// in no window.
void PublishAutoSaveSetting(PDDoc document);
