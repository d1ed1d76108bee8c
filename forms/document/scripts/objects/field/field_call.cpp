/*
 * Leads from a script call to the field or widget behind its object and makes the checks and
 * redraws that members share. Both pointers are private data of the script object and are read
 * only after it proved alive. A member checks its right first, then changes the field, then
 * redraws or resets it; these last steps look the object up anew, because a change can run scripts
 * that delete it.
 */
#include "forms/document/scripts/objects/field/field_call.h"

#include "forms/document/scripts/events/field_guards.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/fields/undo/value_steps.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

CPDField* FindFieldOf(const ScriptCall& call)
{
    call.checkAlive();
    return static_cast<CPDField*>(ESHFT.getPrivateData(call.object(), "Field"));
}

CWidget* FindOwnWidgetOf(const ScriptCall& call)
{
    call.checkAlive();
    return static_cast<CWidget*>(ESHFT.getPrivateData(call.object(), "Widget"));
}

CWidget* FindWidgetOf(const ScriptCall& call)
{
    if (CWidget* widget = FindOwnWidgetOf(call))
        return widget;
    CPDField* field = FindFieldOf(call);
    return field ? field->getWidget(0) : nullptr;
}

CPDField& FieldOfType(const ScriptCall& call, std::initializer_list<Atom> types)
{
    CPDField& field = FieldOf(call);
    if (std::ranges::find(types, field.getType()) == types.end())
        call.fail();
    return field;
}

// All conditions must hold together, so the exception ends once the field has a value. A
// permission check that answers 0 means granted.
bool PreparesEmptyField(const ScriptCall& call)
{
    CPDField& field = FieldOf(call);
    return RunsByItself() && IsSignedPlainForm(field.getDocument()) && !IsKeptBySignature(field)
        && field.getValueKey(FormString::utf16).isEmpty()
        && PDModel.checkDocPermission(
               field.getDocument(), permissionForm, fillInOperation, field.getDict())
        == 0;
}

void RequireChangeAllowed(const ScriptCall& call)
{
    call.checkAlive();
    if (!CanScriptChangeField(call.object()))
        call.refuseChange();
    // Each terminal field below a group is recorded, and before the change, since its former state
    // is gone afterwards. An object without a field has nothing to record.
    if (CPDField* const field = FindFieldOf(call))
        field->forEachTerminal([](CPDField& each) {
            KeepFormerState(each);
            NoteEntryBeforeChange(each);
        });
}

void RequireFillingIn(const ScriptCall& call)
{
    CPDField& field = FieldOf(call);
    if ((!CanFillInForm(field.getDocument(), nullptr) || IsLockedBySignature(field))
        && !PreparesEmptyField(call))
        call.refuseChange();
}

bool MaySetValueNow(const ScriptCall& call)
{
    return CanScriptSetFieldValue(&FieldOf(call), ESHFT.getCurrentContext());
}

void ChangeWidgets(const ScriptCall& call, const std::function<void(CWidget&)>& change)
{
    if (CWidget* widget = FindOwnWidgetOf(call)) {
        change(*widget);
        // The widget pointer may be used only while the object lives, as the change may have run a
        // script that deleted it.
        if (call.isAlive())
            widget->regenerateAppearance();
        return;
    }
    FieldOf(call).forEachWidget(change);
    RedrawField(call);
}

void RedrawField(const ScriptCall& call)
{
    if (call.isAlive())
        FieldOf(call).regenerateAppearances({}, false);
}

void ResetField(const ScriptCall& call)
{
    if (call.isAlive())
        FieldOf(call).resetToDefault(false);
}

std::uint32_t IndexOfWord(
    const ScriptCall& call, std::span<const char* const> words, std::string_view word)
{
    const auto found = std::ranges::find(words, word);
    if (found == words.end())
        call.fail();
    return static_cast<std::uint32_t>(found - words.begin());
}
