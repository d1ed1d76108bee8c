/*
 * Chooses where a report on changes comes from, the open form or the objects that the document
 * stores, and hands the caller a copy of its text.
 */
#include "forms/document/xfa_form/exports/packet_reports.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/field_places.h"
#include "forms/document/xfa_form/exports/report_buffers.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pd_model.h"

namespace {

// The report on the open form, or else of what the document stores.
template <class Report> auto reportOn(PDDoc document, Report report)
{
    // One callable serves both sources, as it takes the piCosDocument that either can be passed
    // as. Its result has to own its text, because the stored one is gone when this returns.
    if (const xqRef form{FindDocumentContext(document, true)})
        return report(*form);
    piCosDocument stored(PDModel.getCosDoc(document));
    return report(stored);
}

}

bool XFAGetDocModAnalysis(PDDoc document, std::int32_t option, void** report, std::int32_t* length)
{
    constexpr std::int32_t placesOfFields = 5;
    // This option lists places on the pages, which only an open form has. Without one the text
    // stays empty, and the caller gets true with a null buffer and length 0.
    if (option == placesOfFields) {
        std::string places;
        if (const xqRef form{FindDocumentContext(document, true)})
            ReportingEngineErrors([&] { places = ListXFAFieldPlaces(*form); });
        return HandOverReport(places, report, length);
    }
    return HandOverReport(
        reportOn(document, [&](piCosDocument& form) { return form.getDocModAnalysis(option); }),
        report, length);
}

bool XFAGetEmptyReport(void*, void*, void*, void** report, std::int32_t* length)
{
    // An empty text is still a report, unlike a missing one, so this is true.
    return HandOverReport(std::string(), report, length);
}

bool XFAGetChangeAnalysis(PDDoc document, void** report, std::int32_t* length)
{
    return HandOverReport(
        reportOn(document, [](piCosDocument& form) { return form.getChangeAnalysis(); }), report,
        length);
}
