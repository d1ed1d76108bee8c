#include "forms/ui/authoring/authoring.h"

#include "forms/host/tables/host_calls.h"
#include "forms/ui/authoring/fields_panel.h"
#include "forms/ui/authoring/glyph_variations.h"
#include "pellumo/api/errors.h"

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
bool FieldsPanelExists(ViewDoc)
{
    return false;
}
bool FieldsPanelGetSortBy(ViewDoc, FormString&)
{
    return false;
}
bool FieldsPanelSetSortBy(ViewDoc, bool)
{
    return false;
}
bool FieldsPanelGetTabOrder(ViewDoc, Atom&)
{
    return false;
}
bool FieldsPanelSetTabOrder(ViewDoc, Atom)
{
    return false;
}
bool FieldsPanelGetLabels(ViewDoc, std::vector<FormString>&)
{
    return false;
}
bool GetVariationSequences(char32_t, const CAS::Text&, std::vector<FormString>&)
{
    raiseHostError(errNotSupported);
}
