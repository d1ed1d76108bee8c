#pragma once

#include "pellumo/api/types.h"

#include <string>

// What the words that type have in common. They throw Refusal.

namespace pellumo {

class FormUser;

std::u16string toKeys(const std::string& characters);
bool isEditingText(ViewDoc document);

// Clicks into the widget of the field of that name, and selects its text.
void startTyping(FormUser& user, PDAnnot widget, const std::string& name);
// And types in its place. The edit goes on.
void typeOver(FormUser& user, PDAnnot widget, const std::string& name, const std::string& text);

}
