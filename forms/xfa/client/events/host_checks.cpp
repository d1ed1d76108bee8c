/*
 * Before a save, embeds the layout's fonts, stores the packets in the document and only then
 * clears their modified marks. An engine error on the way leaves the remaining steps undone and is
 * raised again as a general host error.
 */
#include "forms/xfa/client/events/host_checks.h"

#include "forms/host/tables/host_calls.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/client/loading/form_loading.h"
#include "forms/xfa/client/rendering/form_rendering.h"
#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/errors.h"

void XFAHostChecks::preSave(bool storesPackets)
{
    if (!storesPackets || form_.loading().keepsStoredData)
        return;
    const bool isStored = ReportingEngineErrors([&] {
        form_.rendering().embedLayoutFonts();
        form_.embedXDPStream(true);
        for (XFANodeImpl* packet : form_.getAppModel()->children())
            packet->clearModified();
    });
    if (!isStored)
        raiseHostError(errGeneral);
}
