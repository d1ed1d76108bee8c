#include "forms/tools/menus/forms_menus.h"

#include "forms/document/formdata/data_commands.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/message_bar.h"
#include "forms/document/workflow/tracker/forms_tracker.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/authoring/editmode/field_commands.h"
#include "forms/tools/dialogs/export/export_dialogs.h"
#include "forms/tools/dialogs/table_creation_dialog.h"
#include "forms/tools/menus/field_tools.h"
#include "forms/tools/menus/form_commands.h"
#include "forms/tools/menus/forms_toolbar.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <utility>

namespace {

bool always(void*)
{
    return true;
}

bool never(void*)
{
    return false;
}

void createForm(void*)
{
    RunCreateFormWizard();
}

void openTracker(void*)
{
    OpenTracker();
}

void editFieldProperties(void*)
{
    PeluView.showSelectionProperties(PeluView.getActiveViewDoc());
}

bool canEditFieldProperties(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    return view && PeluViewUserInterface.canEditFieldProperties(view);
}

bool canEditForm(void*)
{
    return CanEnterFormEditing(PeluView.getActiveViewDoc());
}

// What the plug-in does not set stays as the host made the item.
struct ItemProcs {
    const char* name;
    ExecuteProc execute = nullptr;
    TestProc enabled = nullptr;
    TestProc marked = nullptr;
    TestProc visible = nullptr;
};

constexpr ItemProcs tasks[] = {
    {.name = "Task_CreateForm", .execute = createForm, .enabled = always},
    {.name = "Task_EditForm",
        .execute = EditActiveFormCommand,
        .enabled = canEditForm,
        .visible = always},
    {.name = "Task_DistributeForm",
        .execute = DistributeFormCommand,
        .enabled = DistributeFormEnabled},
    {.name = "Task_TrackReturnedForm", .execute = openTracker, .enabled = always},
};

constexpr ItemProcs menuItems[] = {
    {.name = "PeluForm:Forms_CreateNewForm", .execute = createForm, .enabled = always},
    {.name = "PeluForm:Forms_CreateFormFromFile", .execute = createForm, .visible = never},
    {.name = "PeluForm:Forms_EditFormInPellumo",
        .execute = EditActiveFormCommand,
        .enabled = EditFormItemEnabled,
        .visible = always},
    {.name = "PeluForm:Forms_FormToolsSubmenu", .visible = InFormEditMode},
    {.name = "PeluForm:Forms_DuplicateField",
        .execute = DuplicateFieldCommand,
        .enabled = CanDuplicateField},
    {.name = "PeluForm:Forms_PlaceMultipleFields",
        .execute = PlaceMultipleFieldsCommand,
        .enabled = CanPlaceMultipleFields},
    {.name = "PeluForm:Forms_SetTabOrder",
        .execute = ToggleTabOrderMode,
        .enabled = CanSetTabOrder,
        .marked = IsTabOrderModeMarked},
    {.name = "PeluForm:Forms_CalcOrder", .execute = CalcOrderCommand, .enabled = CalcOrderEnabled},
    {.name = "PeluForm:Forms_EditFields", .visible = InFormEditMode},
    {.name = "PeluForm:Forms_EditFieldProperties",
        .execute = editFieldProperties,
        .enabled = canEditFieldProperties,
        .visible = InFormEditMode},
    {.name = "PeluForm:Forms_PageTemplate",
        .execute = PageTemplatesCommand,
        .enabled = PageTemplatesEnabled},
    {.name = "PeluForm:Forms_ImportData",
        .execute = ImportFormDataCommand,
        .enabled = CanImportFormData,
        .visible = IsImportFormDataVisible},
    {.name = "PeluForm:FormData_ExportData",
        .execute = ExportFormDataCommand,
        .enabled = CanExportFormData},
    {.name = "PeluForm:Advanced_CreateSpreadsheet", .execute = RunExportFormDataDialog},
    {.name = "PeluForm:Forms_TrackReturnedForms", .execute = openTracker, .enabled = always},
    {.name = "PeluForm:Forms_Hightlight",
        .execute = ToggleHighlightFieldsCommand,
        .enabled = HighlightFieldsEnabled,
        .marked = HighlightFieldsMarked},
    {.name = "PeluForm:Forms_ClearForm", .execute = ClearFormCommand, .enabled = ClearFormEnabled},
};

// These are looked up in the forms menu itself.
constexpr ItemProcs formsMenuItems[] = {
    {.name = "PeluForm:Forms_DistributeForm",
        .execute = DistributeFormCommand,
        .enabled = DistributeFormEnabled},
    {.name = "PeluForm:Forms_CompileFormData", .execute = CompileReturnedFormsCommand},
};

constexpr const char* fieldTools[]
    = {"Tx", "CheckBox", "RadioButton", "ListBox", "ComboBox", "Button", "Sig", "Barcode", "ZqSig",
        "ZqSigBlock", "ZqInitial", "ZqTitle", "ZqCompany", "ZqName", "ZqEmail", "ZqDate"};

// Gives the item back. Nothing for an item that the host does not have.
void setUp(MenuItem item, const ItemProcs& procs, void* clientData = nullptr)
{
    if (!item)
        return;
    if (procs.execute)
        PeluView.setMenuItemExecute(item, makeCallback(procs.execute), clientData);
    if (procs.enabled)
        PeluView.setMenuItemEnabledTest(item, makeCallback(procs.enabled), clientData);
    if (procs.marked)
        PeluView.setMenuItemMarkedTest(item, makeCallback(procs.marked), clientData);
    if (procs.visible)
        PeluView.setMenuItemVisibleTest(item, makeCallback(procs.visible), clientData);
    PeluView.releaseMenuItem(item);
}

bool hasMenuHolder = false;

void RegisterFormTasks()
{
    if (const Menu menu = PeluViewUserInterface.getTaskMenu("FormTasksMenu"))
        for (const ItemProcs& task : tasks)
            setUp(PeluViewUserInterface.getTaskMenuItem(menu, task.name), task);
}

// The host has built its task pane.
void OnTaskUIInitialize(void*, void*)
{
    PeluView.unregisterNamedNotification(
        "Viewer:AVTaskUIInitialize", hostCallback<OnTaskUIInitialize>(), nullptr);
    RegisterFormTasks();
}

void RegisterFormsMenuItems(Menubar menubar, Menu formsMenu)
{
    if (const ViewDoc view = PeluView.getActiveViewDoc())
        if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
            state->refreshState();
    for (const ItemProcs& item : menuItems)
        setUp(PeluView.acquireMenuItem(menubar, item.name), item);
    if (!formsMenu)
        return;
    for (const ItemProcs& item : formsMenuItems)
        setUp(PeluViewUserInterface.getTaskMenuItem(formsMenu, item.name), item);
    PeluView.releaseMenu(formsMenu);
}

}

void CreateFormsMenuHolder()
{
    if (std::exchange(hasMenuHolder, true))
        return;
    if (!PeluViewUserInterface.getTaskMenu("FormTasksMenu"))
        PeluView.registerNamedNotification(
            "Viewer:AVTaskUIInitialize", hostCallback<OnTaskUIInitialize>(), nullptr);
}

void ForgetFormsMenuHolder()
{
    hasMenuHolder = false;
}

void RegisterFormsMenusAndTools()
{
    CreateFormsMenuHolder();
    const Menubar menubar = PeluView.getMenubar();
    RegisterFormsMenuItems(
        menubar, PeluView.acquireMenuByName(menubar, "PeluForm:TopLevelFormsMenu"));
    RegisterFormTasks();
    PeluViewUserInterface.registerToolbarBuilder(hostCallback<BuildHiddenFormsToolbar>(), nullptr);
    for (const char* tool : fieldTools)
        setUp(PeluView.acquireMenuItem(menubar, tool),
            {.name = tool,
                .execute = ActivateFieldTool,
                .enabled = FieldToolEnabled,
                .marked = IsFieldToolActive},
            fieldToolData(Core.atomFromString(tool)));
}
