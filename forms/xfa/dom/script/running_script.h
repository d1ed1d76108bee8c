#pragma once

// Whether the script that runs is one with which a form takes its shape, whenever it is opened or
// calculated: so it had when somebody signed it. Nobody has asked for anything by hand.
bool IsXFAFormTakingShape();
