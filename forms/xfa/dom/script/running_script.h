#pragma once

bool IsXFAScriptRunning();

// Whether the script that runs is one with which a form takes its shape, whenever it is opened or
// calculated: so it had when somebody signed it. Nobody has asked for anything by hand.
bool IsXFAFormTakingShape();

// Whether it is one that runs when the form was opened or laid out: it writes texts, and fills in
// page numbers or a state. It does so again each time, also when a signature has locked them.
bool IsXFAFormOpeningScript();
