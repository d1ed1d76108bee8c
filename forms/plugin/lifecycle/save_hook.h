#pragma once

// Lets the plug-in see every save of a document before it is done. False when the host refuses.
bool InstallSaveHook();
