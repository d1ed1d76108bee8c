#pragma once

#include "forms/host/files/path.h"

// The forms that the person has sent out, as they went. He fills in, moves and changes his own file
// of them, but whoever gets the form later gets a blank one.

void KeepSentForm(const CAS::Text& workflowId, const CAS::Path& form); // where there is room
void ForgetSentForm(const CAS::Text& workflowId);
// There may be no file, and without a folder for the person's data no path.
CAS::Path PlaceOfSentForm(const CAS::Text& workflowId);
