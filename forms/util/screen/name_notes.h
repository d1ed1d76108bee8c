#pragma once

#include "forms/host/values/text.h"

#include <functional>
#include <set>
#include <string>

// A note with names under its message, a line each. Of many, it shows the first twenty. Without any
// there is no note.
void ShowNoteWithNames(
    void* owner, const CAS::Text& message, const std::set<std::u16string>& names);

// For a sentence: "a, b and 3 more". Asks only for as many as it names.
std::string ListInSentence(std::size_t count, std::size_t mostNamed,
    const std::function<std::string(std::size_t index)>& nameOf);
