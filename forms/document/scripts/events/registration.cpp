/*
 * Connects the form scripts with the engine and the host: callbacks for objects, script sources,
 * strings and notifications go in, and functions go out through the exported tables. What concerns
 * the engine is registered when it is ready, and once its scripts are loaded an event of the
 * application runs the start-up script for forms. From then until release a flag allows document
 * properties to be asked of the engine.
 */
#include "forms/document/scripts/above/workflow.h"
#include "forms/document/scripts/above/xfa_scripts.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/events/event_object.h"
#include "forms/document/scripts/events/field_events.h"
#include "forms/document/scripts/events/form_script_source.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/script_engine/engine_ready.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_view.h"

// The engine is a plug-in too: it announces itself, and later that it is loaded.

namespace {

constexpr const char* scriptsAreLoaded = "Escript:ScriptsLoaded";

bool isEngineLoaded = false;

bool InitGlobalScope(ScriptContext context)
{
    InstallXMLDataObject(context);
    return true;
}

bool GetFormsString(const char* key, HostText text)
{
    LoadUIStringGuarded(key, text);
    return true;
}

void OnScriptsLoaded(void* data, void*)
{
    // Taken back first, with the same name, callback and data as at registration, so that a second
    // announcement does not run the start-up script again.
    PeluView.unregisterNamedNotification(
        scriptsAreLoaded, hostCallback<OnScriptsLoaded>(), nullptr);
    // Set before the script below runs, so that IsDocPropertyTrue already asks the engine during
    // it.
    isEngineLoaded = true;
    // The context comes with the notification and not from a document, so the event is put
    // together by hand here; a ScriptEvent is made for a document.
    const StScriptContext context{static_cast<ScriptsLoadedData*>(data)->context};
    const ScriptObject event = CreateEventObject(context.get());
    const auto cabinet = static_cast<HostCab>(ESHFT.getPrivateData(event, "Event"));
    ASExtra.putCabAtom(cabinet, "asType", "App"_atom);
    ASExtra.putCabAtom(cabinet, "asName", "Init"_atom);
    ESHFT.runScript(nullptr, nullptr, "InitializeFormsTrackerJS()", event, nullptr, true, false);
}

void RegisterFormsScriptObjects()
{
    ESHFT.registerGlobalInitializer(hostCallback<InitGlobalScope>(), 0, 0);
    ESHFT.registerDocObjectCreator(hostCallback<AddDocFormMembers>(), "Doc", 0);
    ESHFT.registerDocObjectCreator(hostCallback<RegisterAppFormsMembers>(), "App", 0);
    ESHFT.registerDocObjectCreator(hostCallback<RegisterUtilMethods>(), "Util", 0);
    ESHFT.registerGlobalInitializer(hostCallback<InstallFormWorkflowObject>(), 0, 0);
    ESHFT.registerScriptSource(
        hostCallback<EnumerateFormScripts>(), hostCallback<StoreFormScript>(), "PeluForm", nullptr);
    ESHFT.registerStringSource("FormsString", hostCallback<GetFormsString>(), 0);
    // The start-up script runs from this notification, so it must be in place before the scripts
    // are announced as loaded.
    PeluView.registerNamedNotification(scriptsAreLoaded, hostCallback<OnScriptsLoaded>(), nullptr);
}

}

void RegisterFieldScriptListeners()
{
    using enum FormsNotification;
    // The registrations in there call the engine and have to wait for it. The listeners below
    // belong to forms and to the viewer.
    WhenScriptEngineIsReady<RegisterFormsScriptObjects>();
    InitTemplateObjects();
    AddFormsNotificationListener(FieldValidateChange, hostCallback<OnFieldValidateChange>());
    AddFormsNotificationListener(
        FieldWillGenerateDisplay, hostCallback<OnFieldWillGenerateDisplay>());
    AddFormsNotificationListener(FieldValueWillChange, hostCallback<OnFieldValueWillChange>());
    PeluView.registerNamedNotification("DigSig", hostCallback<OnDigSigLoaded>(), nullptr);
}

void ReleaseFieldScriptObjects()
{
    FreeAllDocScriptStates();
    // From here on IsDocPropertyTrue answers false without reaching for the engine.
    isEngineLoaded = false;
}

void ExportScriptEntries()
{
    // The entry keeps a function that answers 0, so calling it still works.
    exportEntry(Forms.disabledEntry23, [] { return 0; });
    // The text itself is dropped; the call is made for what happens while the display value is
    // worked out. A null field is passed over.
    exportEntry(Forms.runFieldFormat, [](void*, CPDField* field) {
        if (field)
            field->getDisplayValue({});
    });
    exportEntry(Forms.disabledEntry45, [] { return 0; });
    exportEntry(Forms.executeJavaScript, ExecuteDocScript);
    exportEntry(Forms.runCalculations, RunCalculationsWithCab);
    exportEntry(FormsPrivate.runWidgetCalculateEvent, RunWidgetCalculateEvent);
    // Turns the verdict into the integer that the entry answers: 1 to go on, 0 when scripts call
    // the submission off.
    exportEntry(FormsPrivate.validateXFAForSubmit, [](PDDoc document, bool force) -> std::int32_t {
        return RunXFAPreSubmit(document, force);
    });
    exportEntry(FormsPrivate.executeXFAEvent, RunXFAPostSubmit);
}

bool IsDocPropertyTrue(PDDoc document, const char* name)
{
    if (!isEngineLoaded) // then no script has set anything
        return false;
    // A property that is missing, or whose reading throws a script value, counts as not true.
    try {
        const CES::PropRef property = CES::GetDocObject(document).prop(name);
        return property.exists() && property.get().toBool();
    } catch (const CES::Val&) {
        return false;
    }
}
