/*
 * Wires the buttons of one host toolbar to the procs that run, enable, mark and show them, and
 * gives each its label. A constant table holds one row per button. The builder looks each row's
 * button up by name and hands its procs to the host together with the data that fieldToolData has
 * for that name. A toolbar or button that the host doesn't have is passed over.
 */
#include "forms/tools/menus/forms_toolbar.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/menus/field_tools.h"
#include "pellumo/api/pelu_view.h"

namespace {

// A row that gives just name and label gets the four field-tool procs from these initializers.
struct ToolbarItem {
    const char* name;
    UIStringId label;
    ExecuteProc execute = ActivateFieldTool;
    TestProc enabled = FieldToolEnabled;
    TestProc marked = IsFieldToolActive;
    TestProc visible = FieldToolsShown;
};

// A proc that is left out and one that is nullptr differ: the first takes the field-tool default,
// the second leaves the button without that test. The distribute row, for example, names both
// marked and visible as nullptr, or it would be shown and marked like a field tool.
constexpr ToolbarItem items[] = {
    {"Tx", IDS_TOOL_TEXT},
    {"CheckBox", IDS_TOOL_CHECKBOX},
    {"RadioButton", IDS_TOOL_RADIO},
    {"ListBox", IDS_TOOL_LIST_BOX},
    {"ComboBox", IDS_TOOL_COMBO},
    {.name = "Button", .label = IDS_TOOL_BUTTON, .visible = ButtonToolShown},
    {"Sig", IDS_TOOL_SIGNATURE},
    {"Barcode", IDS_TOOL_BARCODE},
    {"PeluForm:EditLayout", IDS_TOOL_EDIT_LAYOUT, EditLayoutCommand, EditFormItemEnabled, nullptr,
        InPreviewMode},
    {"PeluForm:PreviewLayout", IDS_TOOL_PREVIEW, PreviewLayoutCommand, nullptr, nullptr,
        LayoutViewShown},
    {"PeluForm:Distribute", IDS_TOOL_DISTRIBUTE, DistributeFormCommand, DistributeFormEnabled,
        nullptr, nullptr},
};

}

void BuildHiddenFormsToolbar(void*)
{
    const Toolbar toolbar = PeluView.getToolbar("HiddenForms");
    if (!toolbar)
        return;
    for (const ToolbarItem& item : items) {
        const Atom name = Core.atomFromString(item.name);
        const ToolbarButton button = PeluView.getToolbarButton(toolbar, name);
        if (!button)
            continue;
        // The same data goes to all procs of a button, so the shared defaults can tell from it
        // which tool they are called for.
        void* data = fieldToolData(name);
        PeluView.setButtonExecuteProc(button, makeCallback(item.execute), data);
        if (item.enabled)
            PeluView.setButtonEnabledTest(button, makeCallback(item.enabled), data);
        if (item.marked)
            PeluView.setButtonMarkedTest(button, makeCallback(item.marked), data);
        if (item.visible)
            PeluView.setButtonVisibleTest(button, makeCallback(item.visible), data);
        PeluView.setButtonLabel(button, MakeUIStringText(item.label).handle());
    }
}
