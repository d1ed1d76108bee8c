/*
 * Starts and stops the barcode engine and lets scripts see that barcodes are supported. The start
 * hands the engine its host environment, then has registerGlobals called once the script engine is
 * ready, which registers InitBarcodeGlobals to define the properties on the global object of a
 * script context.
 */
#include "forms/document/scripts/barcode/barcode_support.h"

#include "forms/engine/barcodes/encoders/host_env.h"
#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/script_engine/engine_ready.h"
#include "forms/host/tables/host_callback.h"

namespace {

// Tells scripts which support for barcodes there is.
bool InitBarcodeGlobals(ScriptContext handle)
{
    try {
        const CES::Context context{handle};
        const CES::Val scope = CES::GetGlobalObject(context);
        const CES::Object global{scope.prop("global")};
        const auto define = [&](const char* name, const CES::Val& value) {
            global.prop(name).set(value);
            global.setPropertyFlag(name, true);
            global.setPropertyOption(name, true);
        };
        // Both get the viewer's own version, so a script that compares the two finds its need met.
        for (const char* name : {"ZRVK_PMD_Version", "ZRVK_PMD_NeedVersion"})
            define(name, scope.prop("app").prop("viewerVersion").get());
        for (const char* name : {"ZRVK_PMD_Check", "ZRVK_PMD_Installed"})
            define(name, CES::Val::fromBool(context, true));
    } catch (const CES::Val&) {
    }
    // An error thrown above leaves the remaining properties undefined, yet still counts as
    // success.
    return true;
}

void registerGlobals()
{
    ESHFT.registerGlobalInitializer(hostCallback<InitBarcodeGlobals>(), 0, 0);
}

}

bool StartBarcodeSupport()
{
    return 0 == tryHost([] {
        guardCallback([] {
            StartPluginSystem(std::make_unique<PMPPellumoEnv>());
            WhenScriptEngineIsReady<registerGlobals>();
        });
    });
}

void StopBarcodeSupport()
{
    StopPluginSystem();
}
