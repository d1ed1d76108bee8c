#include "forms/plugin/lifecycle/save_hook.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

namespace {

using SaveRoutine = decltype(PDModel.saveWithParams)::Routine;

constexpr int saveEntry = PDModel.saveWithParams.number;

HostCallback<void()> hook;

// Whether no other application shows the document.
bool isLocal(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    return !view || !PeluView.isViewDocExternal(view);
}

// A form that is laid out anew whenever it is shown is saved whole, together with its state.
void SaveWithParamsHook(PDDoc document, SaveParams* params)
{
    const piDocumentContext* context = FindDocumentContext(document);
    if (context && context->needsDynamicRender(true)) {
        if (!(params->flags & SaveParams::incremental) && isLocal(document)) {
            params->flags |= SaveParams::full;
            params->secondFlags &= ~7U;
            params->secondFlags |= context->firstSaveMode ? 0x1BA : context->secondSaveMode ? 4 : 1;
        }
        params->flags &= ~SaveParams::linearized;
    }
    // A save that fails is not announced when it ends.
    const AtEnd end([document] {
        if (const piDocumentContext* form = FindDocumentContext(document))
            form->rendering().endPagesForSave();
    });
    const auto save = reinterpret_cast<SaveRoutine>(
        PeluSupport.getReplacedEntry(PDModelTable::routines, saveEntry, hook));
    save(document, params);
}

}

bool InstallSaveHook()
{
    return tryHost([] {
        hook = makeCallback(SaveWithParamsHook);
        PeluSupport.replaceTableEntry(PDModelTable::routines, saveEntry, hook, extensionID, 1);
    }) == 0;
}
