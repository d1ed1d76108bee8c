#include "forms/tools/menus/field_tools.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "forms/fields/access/form_permissions.h"
#include "pellumo/api/pelu_view.h"

namespace {

Atom typeOf(void* data)
{
    return static_cast<Atom>(reinterpret_cast<std::uintptr_t>(data));
}

}

void* fieldToolData(Atom type)
{
    return reinterpret_cast<void*>(static_cast<std::uintptr_t>(type));
}

void ActivateFieldTool(void* type)
{
    if (const Tool tool = PeluView.getToolByType(typeOf(type)))
        PeluView.setActiveTool(tool, true);
}

bool IsFieldToolActive(void* type)
{
    const Tool tool = PeluView.getActiveTool();
    return tool && PeluView.getToolType(tool) == typeOf(type);
}

bool FieldToolEnabled(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    return view && CanEditFormFields(nullptr, view) && !GetFormEditMode(view).preview;
}

bool FieldToolsShown(void*)
{
    return GetFormEditMode(PeluView.getActiveViewDoc()).fieldTools;
}

bool ButtonToolShown(void*)
{
    const FormEditMode mode = GetFormEditMode(PeluView.getActiveViewDoc());
    return !mode.active || mode.fieldTools;
}
