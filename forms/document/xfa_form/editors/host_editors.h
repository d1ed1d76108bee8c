#pragma once

class XFAClientEditor;
class XFAClientManager;

// One for each kind of field, in the order in which they are asked.
void AddXFAHostEditors(XFAClientManager& manager);

// For the editors.

void SetXFAEditCursor(); // over what can be clicked
// Whether the person may change the value of the field that is edited, though the form calculates
// it. He may be asked.
bool ConfirmXFACalculateOverride(const XFAClientEditor& editor);
