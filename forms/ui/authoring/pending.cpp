#include "forms/ui/authoring/authoring.h"

// Forms can't be edited yet: there is no fields panel, and no field edit can be undone.

bool RegisterFieldsPanelNotifications()
{
    return true;
}
void RegisterFieldsPanelViewNotifications() { }
void UnregisterFieldsPanelViewNotifications() { }
void FieldIconsInit() { }
void FieldIconsTerminate() { }
void InitAuthoringHandler() { }
void ReleaseAuthoringHandler() { }
void InitWidgetPropertyHandler() { }
void ReleaseWidgetPropertyHandler() { }
bool IsTabOrderShown(ViewDoc)
{
    return false;
}
void SetTabOrderShown(bool, ViewDoc) { }
void RefreshFieldsPanel(ViewDoc) { }
bool RecordFieldEdit(FieldEdit, CWidget*, const FormString&, ViewDoc)
{
    return false;
}
FieldEditUndo::FieldEditUndo(FieldEdit, CWidget*, ViewDoc) { }
void FieldEditUndo::registerWithHost() { }
void DuplicateFieldCommand(void*) { }
bool DuplicateFieldEnabled(void*)
{
    return false;
}
void SetTabOrderCommand(void*) { }
bool SetTabOrderEnabled(void*)
{
    return false;
}
bool SetTabOrderMarked(void*)
{
    return false;
}
