#pragma once

namespace pellumo::ui {

// Writes what has changed since it was last written, into the user's preferences folder. The event
// loop does so by itself; the program does it once more before it ends.
void savePreferences();

// Forgets what is in memory, as a new start of the program does.
void reloadPreferences();

}
