#include "forms/document/actions/form_actions.h"
#include "forms/document/net/credentials.h"
#include "forms/document/net/host_protocol.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/pageview/widget_handler.h"
#include "forms/document/scripts/barcode/barcode_support.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/workflow/datasets/signed_totals.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/tracker/forms_tracker.h"
#include "forms/document/workflow/workflow_manager.h"
#include "forms/document/xfa_form/display/page_text.h"
#include "forms/document/xfa_form/events/signing_and_mail.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_scripts/javascript/escript_handler.h"
#include "forms/engine/shaping/glue/control.h"
#include "forms/engine/text/layout/wrap/hyphenation.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/fonts/font_aliases.h"
#include "forms/fields/base/annot_handler.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/support/forms_state.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/fields/textedit/accesskey/access_keys.h"
#include "forms/fields/textedit/commands/property_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/host_tables.h"
#include "forms/host/tables/notifications.h"
#include "forms/plugin/lifecycle/closing.h"
#include "forms/plugin/lifecycle/opening.h"
#include "forms/plugin/lifecycle/permission_handler.h"
#include "forms/plugin/lifecycle/printing.h"
#include "forms/plugin/lifecycle/saving.h"
#include "forms/plugin/plugin.h"
#include "forms/tools/authoring/editmode/edit_mode.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "forms/tools/authoring/properties/property_handler.h"
#include "forms/tools/dialogs/dialogs.h"
#include "forms/tools/dialogs/spell/spell_domains.h"
#include "forms/tools/menus/forms_menus.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/performance_timer.h"

std::unique_ptr<FormsState> formsState;

namespace {

template <auto routine> void registerNotification(HostNotification number)
{
    PeluView.registerNotification(number, extensionID, hostCallback<routine>(), nullptr);
}

template <auto routine> void registerNamedNotification(const char* name)
{
    PeluView.registerNamedNotification(name, hostCallback<routine>(), nullptr);
}

void markEvent(const char* name)
{
    if (PerformanceTimer)
        PerformanceTimer.markEvent(name);
}

void OnToolChanged(ViewDoc view, Tool previous, Tool now, void*)
{
    if (!view || !now)
        return;
    if (previous && PeluView.getToolType(previous) == "Authoring"_atom)
        PeluViewUserInterface.leaveAuthoringUI(view, false);
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        state->onToolChanged(now);
}

// The tracker opens the first time that one of its panels shows.
void OnFormsTrackerPanelShowing(void*, void*)
{
    for (const char* name : {"Pform:Showing Tracker Panel", "Annots:Showing Tracker Panel"})
        PeluView.unregisterNamedNotification(
            name, hostCallback<OnFormsTrackerPanelShowing>(), nullptr);
    AttachWorkflowStores();
}

void startXFAForms()
{
    GetHostProtocol();
    RegisterXFAPermissionHandler();
    ListenToPrinting();
    ListenToOpeningOfXFAForms();
    ListenToSaving();
    ListenToEditPauses();
    ListenToClosingOfXFAForms();
    ListenToSignersOfTotals();
    ListenToSigningAndMail();
    RegisterXFAFieldListeners();
    RegisterXFAScripting();
    CoreTool.registerPageTextProvider(hostCallback<ProvideXFAPageText>(), 0);
}

}

bool PluginImportAndRegister()
{
    if (!RegisterFieldsPanelNotifications())
        return false;
    registerNotification<OnToolChanged>(HostNotification::didChangeTool);
    if (!InitPageTemplates())
        return false;
    // The host makes the plug-in's own tables when they are first asked for.
    Core.getTable("Forms"_atom, 0x10002);
    Core.getTable("XFA"_atom, 2);
    return AcquireFurtherTables() && InstallSaveHook();
}

bool PluginInit()
{
    markEvent("StartFormsExtensionInit");
    if (!ImportScriptEngineTable())
        return false;
    formsState = std::make_unique<FormsState>();
    RegisterFormsMenusAndTools();
    RegisterFieldTreeNotifications();
    InitFieldActions();
    InitFieldsPanel();
    RegisterFieldEditHandlers();
    RegisterWidgetAnnotHandler();
    CreateFormsPrefsPanel();
    RegisterTextPropertyHandler();
    InstallAccessKeyHandler();
    RegisterFormCommands();
    ListenToOpening();
    ListenToClosing();
    if (!RegisterFormActionHandlers())
        return false;
    RegisterFieldScriptListeners();
    InstallWidgetAnnotHandler();
    InstallFormActionHandlers();
    InitFormEditMode();
    InitWidgetPropertyHandler();
    InitStateAppearanceCache();
    RegisterTextWidgetNotifications();
    CreateFormsMenuHolder();
    registerNamedNotification<OnTrackerPanelShowing>("Annots:Showing Tracker Panel");
    registerNamedNotification<OnTrackerPanelDestroying>("Annots:Destroying Tracker Panel");
    PeluView.setAppPref(62, 0);
    startXFAForms();
    if (!StartBarcodeSupport())
        return false;
    RegisterDocExportMethods();
    for (const char* name : spellDomainRequests)
        registerNamedNotification<RegisterSpellDomains>(name);
    registerNotification<RemoveSpellDomains>(HostNotification::willUnloadPlugins);
    registerNamedNotification<OnFormsTrackerPanelShowing>("Pform:Showing Tracker Panel");
    registerNamedNotification<OnFormsTrackerPanelShowing>("Annots:Showing Tracker Panel");
    ListenToServers();
    SetAppCalculate(true);
    markEvent("EndFormsExtensionInit");
    return true;
}

bool PluginUnload()
{
    if (formsState) {
        ReleaseFontAliasTable();
        ReleaseCursorTable();
        TermFieldsPanel();
        UnregisterWidgetHandler();
        StopListeningToSaving();
        TerminateTextSelectionServer();
        RemoveAccessKeyHandler();
        TerminateFormActionHandlers();
        DestroyNotificationSlots();
        formsState.reset();
        DestroyFormsPrefsPanel();
        RemoveWidgetAnnotHandler();
        TermWidgetPropertyHandler();
        TermFormEditMode();
        ReleaseFieldScriptObjects();
        ForgetFormsMenuHolder();
        UnregisterFormCommands();
        TermStateAppearanceCache();
        DeleteServiceCredentials();
        DestroyFormWorkFlowMgr();
    }
    ReleaseHyphenationServices();
    DestroyShapingControl();
    StopBarcodeSupport();
    return true;
}
