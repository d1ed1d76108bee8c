#pragma once

#include "forms/host/values/text.h"

#include <set>
#include <string>

// A note with names under its message, a line each. Of many, it shows the first twenty. Without any
// there is no note.
void ShowNoteWithNames(
    void* owner, const CAS::Text& message, const std::set<std::u16string>& names);
