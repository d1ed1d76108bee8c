#pragma once

class XFAClientManager;

// One for each kind of field, in the order in which they are asked.
void AddXFAFieldEditors(XFAClientManager& manager);

// For the editors.

void SetXFAEditCursor(); // over what can be clicked
