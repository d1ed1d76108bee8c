#pragma once

#include "pellumo/api/eshft.h"

#include <span>

namespace pellumo {

void installScriptTable();

// The routines behind ESHFT, for the host's own use: entries/ESHFT.def says what they do.
namespace script {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/ESHFT.def"
#undef ENTRY
#undef NAMED

// What the rest of the host tells the engine. None of it loads the engine without a script to run.

void announceToPlugins(); // after their init
void releasePlugins(); // before they are unloaded
void closeContext(PDDoc document);

void runDocumentScripts(PDDoc document); // those of its name tree, in order
void performOpenAction(ViewDoc document);
void performWillSaveAction(ViewDoc document);
void performWillPrintAction(ViewDoc document);
void performDidPrintAction(ViewDoc document);
// Whether one of these is under way: what it does, no person has set off.
bool actsByItself(PDDoc document);
bool actsAsItOpens(PDDoc document); // and not as it is saved or printed
// In the event that somebody has prepared for it, else in one of its own.
void runActionScript(PDDoc document, PDAction action);
// All get what the person makes of the first one's script. False when he cancelled.
bool editActionScripts(std::span<const PDAction> actions);

void switchOff(); // for good
}

}
