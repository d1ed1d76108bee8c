#pragma once

#include "pellumo/api/types.h"

namespace pellumo::ui {

// A new text, or null. Setting copies the text, and null removes it.
HostText getPrefText(const char* section, const char* key);
void setPrefText(const char* section, const char* key, HostText value);

// Writes what has changed since it was last written, into the user's preferences folder. The event
// loop does so by itself; the program does it once more before it ends.
bool savePreferences(); // false when some can't be written; the person is told which, once

// Forgets what is in memory, as a new start of the program does.
void reloadPreferences();

}
