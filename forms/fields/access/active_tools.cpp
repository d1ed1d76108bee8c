#include "forms/fields/access/active_tools.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pelu_view.h"

bool IsSelectOrHandToolActive()
{
    const Atom type = PeluView.getToolType(PeluView.getActiveTool());
    return type == "Hand"_atom || type == "Select"_atom;
}

bool IsFormsToolActive(ViewDoc view, Atom fieldType)
{
    if (!view || PeluView.isViewDocExternal(view) || !CanEditFormFields(nullptr, view))
        return false;
    const Atom type = PeluView.getToolType(PeluView.getViewDocActiveTool(view));
    if (type == "Authoring"_atom)
        return true;
    // A tool that creates fields has the name of their type.
    return fieldType == Atom::none ? IsFieldType(type) : type == fieldType;
}
