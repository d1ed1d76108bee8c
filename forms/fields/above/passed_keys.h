#pragma once

#include "pellumo/api/types.h"

// A key for which a field has no room goes to the one that its scripts lead to, if they do.
// forms/document/pageview/ answers.
void PassKeyOn(ViewDoc document, char16_t key);
bool IsKeyPassedOn(ViewDoc document); // and hasn't arrived yet
