#pragma once

#include "pellumo/api/types.h"

class CWidget;
class FormString;

// Form-edit mode, the fields panel and the undo of field edits.

bool RegisterFieldsPanelNotifications(); // false ends the plug-in's start
void RegisterFieldsPanelViewNotifications();
void UnregisterFieldsPanelViewNotifications();
void FieldIconsInit();
void FieldIconsTerminate();
void InitAuthoringHandler();
void ReleaseAuthoringHandler();
void InitWidgetPropertyHandler();
void ReleaseWidgetPropertyHandler();
bool IsTabOrderShown(ViewDoc view);
void SetTabOrderShown(bool shown, ViewDoc view);
void RefreshFieldsPanel(ViewDoc view);

// Kinds of field edits that can be undone
enum class FieldEdit {
    propertyChange = 0,
    resize = 1,
    move = 2,
    valueChange = 3,
    deletion = 4,
    creation = 5,
};

// Keeps the state before an edit for the document's undo list. To be called before the change.
// False when it wasn't recorded: undo is off, a FieldDeletionMark is set, or the field refuses.
bool RecordFieldEdit(FieldEdit edit, CWidget* widget, const FormString& newName, ViewDoc view);

// The same for an edit that may come to nothing: without registerWithHost it is forgotten.
class FieldEditUndo {
public:
    FieldEditUndo(FieldEdit edit, CWidget* widget, ViewDoc view);
    void registerWithHost();
};

// Menu items
void DuplicateFieldCommand(void* clientData);
bool DuplicateFieldEnabled(void* clientData);
void SetTabOrderCommand(void* clientData);
bool SetTabOrderEnabled(void* clientData);
bool SetTabOrderMarked(void* clientData);
