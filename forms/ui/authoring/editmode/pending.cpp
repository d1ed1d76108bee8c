/*
 * Stands in for form editing with functions that do nothing or answer false, so callers can use
 * the whole interface.
 */
#include "forms/ui/authoring/editmode/edit_mode.h"
#include "forms/ui/authoring/editmode/field_commands.h"
#include "forms/ui/authoring/editmode/tab_order_mode.h"
#include "forms/ui/authoring/field_edit_undo.h"

// Forms can't be edited yet, and no field edit can be undone.

void InitFormEditMode() { }
void TermFormEditMode() { }
bool IsInTabOrderMode(ViewDoc)
{
    return false;
}
void SetTabOrderMode(bool, ViewDoc) { }
// False tells the caller that no record was kept.
bool RecordFieldEdit(FieldEdit, CWidget*, const FormString&, ViewDoc)
{
    return false;
}
// The type must be complete before the destructor below is defaulted, since that destroys the
// owned record.
class FieldEditUndo::Record { };
FieldEditUndo::FieldEditUndo(FieldEdit, CWidget*, ViewDoc) { }
FieldEditUndo::~FieldEditUndo() = default;
void FieldEditUndo::registerWithHost() { }
void DuplicateFieldCommand(void*) { }
bool CanDuplicateField(void*)
{
    return false;
}
void ToggleTabOrderMode(void*) { }
bool CanSetTabOrder(void*)
{
    return false;
}
bool IsTabOrderModeMarked(void*)
{
    return false;
}
