#pragma once

#include "pellumo/app/words/words.h"

namespace pellumo {

// What a screen reader has to tell of the document: a line for each object, below what it is in.
void printAccessible(FormUser& user, Arguments arguments);

// By which people hear what takes their keys; may be empty.
std::string nameOfFocus(const FormUser& user);

// Whether it is a field where Return ends the text.
bool isFocusOfOneLine(const FormUser& user);

}
