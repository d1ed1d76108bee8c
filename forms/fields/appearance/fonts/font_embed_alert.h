#pragma once

#include "pellumo/api/types.h"

// Tells once that a font chosen for a form can't be embedded in it.
void ShowFontEmbedAlert(SysFont font, void* owner);
