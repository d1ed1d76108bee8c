/*
 * Answers whether a script may change a field or set its value, and puts the objects of terminal
 * fields into a script array. The answers rest on the field object's private data and on the
 * `Event` cabinet of the running event, with its type, its name and its source.
 */
#include "forms/document/scripts/events/field_guards.h"

#include "forms/document/scripts/objects/field/field_object.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"

namespace {

// An object marked `Dead` gives null, so its field pointer is not followed.
CPDField* fieldOf(ScriptObject object)
{
    return ESHFT.getPrivateData(object, "Dead")
        ? nullptr
        : static_cast<CPDField*>(ESHFT.getPrivateData(object, "Field"));
}

}

bool RunsByItself()
{
    const ScriptObject event = ESHFT.getCurrentContext();
    const auto cabinet
        = event ? static_cast<HostCab>(ESHFT.getPrivateData(event, "Event")) : nullptr;
    return cabinet
        && (ASExtra.getCabAtom(cabinet, "asType", Atom::none) == "Doc"_atom
            || ASExtra.getCabBool(cabinet, setOffByDocument, false));
}

bool CanScriptChangeField(ScriptObject fieldObject)
{
    // The empty entry ends the list.
    static const ScriptCaller callers[]
        = {{"Doc"_atom}, {"Page"_atom}, {"Bookmark"_atom}, {"Link"_atom}, {"Field"_atom},
            {"Screen"_atom}, {"MediaPlayer"_atom}, {"Annot"_atom}, {"OCG"_atom}, {}};
    CPDField* field = fieldOf(fieldObject);
    // Stands before the context test, so that a privileged script does not get past it. An object
    // without a field has only that test to pass.
    if (field && !CanFormChangeField(*field))
        return false;
    if (ESHFT.isTrustedContext(fieldObject))
        return true;
    if (!field)
        return false;
    // Zero means permitted; otherwise the rules below decide.
    if (PDModel.checkDocPermission(field->getDocument(), permissionForm, modifyOperation, nullptr)
        == 0)
        return true;
    // What a button hides or shows, a person sees happen. What looks different when he opens or
    // prints a certified form, he takes for what was certified.
    if (IsSignedPlainForm(field->getDocument()) && RunsByItself())
        return false;
    return ESHFT.getCurrentContext()
        && ESHFT.checkCallerRecord(ESHFT.getObjectContext(fieldObject), callers, 1);
}

bool CanScriptSetFieldValue(CPDField* field, ScriptObject event)
{
    if (HasXFAForm(field->getDocument()))
        return false;
    const auto cabinet = static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
    if (!cabinet)
        return true;
    // These scripts may not set the field they run for. A calculation may set its own field, but
    // not the one that set it off.
    const Atom name = ASExtra.getCabAtom(cabinet, "asName", Atom::none);
    if (name == "Validate"_atom || name == "Keystroke"_atom || name == "Format"_atom)
        return fieldOf(ESHFT.getThisObject(event, 1)) != field;
    const auto source
        = static_cast<ScriptObject>(ASExtra.getCabPointer(cabinet, "esoSource", "ESObject"));
    return name != "Calculate"_atom || fieldOf(source) != field;
}

std::int32_t AppendTerminalFieldObjects(ScriptContext context, ScriptObject caller, CPDField* field,
    ScriptObject array, std::int32_t index)
{
    // Storing may run a script that deletes fields, which the walk leaves out.
    field->forEachTerminal([&](CPDField& terminal) {
        // After a failure -1 makes the rest of the walk do nothing, so the error is raised once.
        // Otherwise the next free index is returned: starting at 2, three fields give 5.
        if (index < 0)
            return;
        if (const ScriptObject object = GetFieldObject(context, &terminal)) {
            ESHFT.setProperty(array, ESHFT.newIntValue(context, true, index++),
                ESHFT.newObjectValue(context, true, object));
        } else {
            ESHFT.raiseError(caller, nullptr, array, ScriptError::failed, {});
            index = -1;
        }
    });
    return index;
}
