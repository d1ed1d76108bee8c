#pragma once

// What happens to a form when its document is saved.

// Replaces the viewer's way to save, so that a save is seen before it begins. False when the viewer
// refuses.
bool InstallSaveHook();
// Hears of the steps of each save, until the plug-in goes.
void ListenToSaving();
void StopListeningToSaving();
