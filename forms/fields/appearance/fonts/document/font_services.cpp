/*
 * Keeps one font service for each document, in a map that the functions here share. A service is
 * made on the first request, either complete or deferred, and a later request for a complete one
 * finishes what is still pending. The notification of closing documents is registered while the
 * map has entries: before the first goes in, and until the last is taken out.
 */
#include "forms/fields/appearance/fonts/document/font_services.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// Never destroyed: a service must not end after the host has.
std::map<PDDoc, std::unique_ptr<PeluFontService>>& services()
{
    static auto& all = *new std::map<PDDoc, std::unique_ptr<PeluFontService>>;
    return all;
}

void onDocWillClose(PDDoc document, void*)
{
    RemoveDocumentTextContext(document); // it has seen the service's fonts
    // The service closes its scratch document, which comes here too: it ends last.
    const auto entry = services().extract(document);
    // A document without a service, such as a scratch document, finds no entry and leaves the
    // registration alone.
    if (entry && services().empty())
        PeluView.unregisterNotification(
            HostNotification::willCloseDoc, extensionID, hostCallback<onDocWillClose>(), nullptr);
}

// For a scratch document, the flags and settings come from the document it was made for, but the
// service still works on the scratch document's own objects. Without a form or readable settings
// it falls back to the constructor that takes none.
std::unique_ptr<PeluFontService> newServiceForXFA(PDDoc document, bool deferred)
{
    const CosDoc cosDoc = PDModel.getCosDoc(document);
    const PDDoc source = FindDocOfScratch(cosDoc);
    const PDDoc consulted = source ? source : document;
    bool useFontWidths = HasTemplateFlag(consulted, XFACompatibilityFlag::legacyPositioning);
    if (const XFAFormOfFields* form = FindXFAFormOfFields(consulted)) {
        // The dictionary's widths are used if the template has the flag and the form needs no
        // dynamic render.
        useFontWidths = useFontWidths && !form->needsDynamicRender(false);
        XFAAppModelImpl* packets = form->getAppModel();
        if (const auto settings = packets ? ReadXFAFontSettings(*packets) : std::nullopt)
            return std::make_unique<PeluFontService>(cosDoc, *settings, useFontWidths, deferred);
    }
    return std::make_unique<PeluFontService>(cosDoc, true, useFontWidths, deferred);
}

std::unique_ptr<PeluFontService> NewPeluFontService(PDDoc document, bool isXFA, bool deferred)
{
    return WithHostErrors([&] {
        if (isXFA)
            return newServiceForXFA(document, deferred);
        return std::make_unique<PeluFontService>(
            PDModel.getCosDoc(document), false, true, deferred);
    });
}

PeluFontService& findOrAddService(PDDoc document, bool isXFA, bool deferred)
{
    // For a known document, isXFA and deferred have no effect.
    if (const auto known = services().find(document); known != services().end())
        return *known->second;
    // Made before anything is registered or stored, so a constructor that fails leaves the map and
    // the notification as they were.
    std::unique_ptr<PeluFontService> service = NewPeluFontService(document, isXFA, deferred);
    if (services().empty())
        PeluView.registerNotification(
            HostNotification::willCloseDoc, extensionID, hostCallback<onDocWillClose>(), nullptr);
    return *(services()[document] = std::move(service));
}

}

PeluFontService& GetFontServiceForDocument(PDDoc document, bool isXFA)
{
    PeluFontService& service = findOrAddService(document, isXFA, false);
    // True for a service that PrepareFontServiceForDocument began and idle time hasn't finished
    // yet.
    if (!service.areDocumentFontsDone())
        service.registerDocumentFontsNow();
    return service;
}

PeluFontService& GetFontServiceForCosDoc(CosDoc document, bool isXFA)
{
    const PDDoc owner = PDModel.docFromCosDoc(document);
    if (!owner)
        raiseHostError(errBadParameter);
    return GetFontServiceForDocument(owner, isXFA);
}

bool HasFontServiceForDocument(PDDoc document)
{
    return services().contains(document);
}

void PrepareFontServiceForDocument(PDDoc document, bool isXFA)
{
    findOrAddService(document, isXFA, true);
}
