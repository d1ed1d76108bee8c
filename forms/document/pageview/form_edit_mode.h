#pragma once

#include "pellumo/api/types.h"

// Form-edit mode of a document on screen, in which its fields are created and changed.

struct FormEditMode {
    bool active = false;
    bool preview = false; // the form is shown as people fill it in
    bool fieldTools = false; // the tools that create fields are offered
};
FormEditMode GetFormEditMode(ViewDoc view); // not active for a null view

// Asks where there is a signature: what it locks stays, but who checks signatures strictly wants
// all fields to stay.
bool MayEditIfSigned(ViewDoc view);
// Enters form-edit mode, or leaves it. False when the form can't be edited.
bool EditFormCommand(ViewDoc view, bool showAlerts);

// For menu items and buttons; all mean the active document.
void EditActiveFormCommand(void* clientData);
bool EditFormItemEnabled(void* clientData); // also names the item after what it would do
bool InFormEditMode(void* clientData);
void EditLayoutCommand(void* clientData);
void PreviewLayoutCommand(void* clientData);
bool InPreviewMode(void* clientData);
bool LayoutViewShown(void* clientData);
