/*
 * Prepares the fonts for a document's form when the program is idle, once for each view.
 * ScheduleFontCheck registers the idle procedure, which runs again and again until the form has
 * arrived, then removes itself and does the work.
 */
#include "forms/document/pageview/drawing/font_check.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/host/files/file_mode.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

bool isFontCheckWanted(PDDoc document)
{
    if (!HasXFAForm(document))
        return true;
    // An XFA form needs a context that is there already and says that it is interactive.
    const piDocumentContext* form = FindDocumentContext(document, true);
    return form && form->isInteractiveForm();
}

void checkFonts(void* clientData)
{
    const auto view = static_cast<ViewDoc>(clientData);
    const PDDoc document = PeluView.getPDFDocument(view);
    bool hasFields = false;
    // Returning here leaves the procedure registered, so it tries again at the next idle time.
    if (!document || !HasZazoFormFields(document, hasFields))
        return;
    GetViewDocState(view).checkedFonts = true;
    // Removed before the fonts are prepared, so that an error there can't make it run again.
    CancelFontCheck(view);
    if (hasFields && isFontCheckWanted(document))
        PrepareFontServiceForDocument(document, HasXFAForm(document));
}

}

// The result says whether the answer is known yet, and hasFields is the answer. An error other
// than missing data counts as known, with no fields, so that checkFonts doesn't go on asking.
bool HasZazoFormFields(PDDoc document, bool& hasFields)
{
    constexpr std::int32_t notArrivedYet = 0xA0013;
    hasFields = false;
    constexpr std::uint32_t doNotWait = 12;
    const FileModeGuard reading{PDModel.getDocFile(document), doNotWait};
    const std::int32_t error = tryHost([&] {
        const CosObj form = GetFormDict(PDModel.getCosDoc(document));
        const CosObj fields = IsDict(form) ? Cos.getDictEntry(form, "Fields"_atom) : form;
        hasFields = IsArray(fields) && Cos.getArrayLength(fields) > 0;
    });
    // Compares only the lower 24 bits, so whatever the top byte holds makes no difference.
    return (error & 0xFFFFFF) != notArrivedYet;
}

void ScheduleFontCheck(ViewDoc view)
{
    ViewDocState& state = GetViewDocState(view);
    // Either flag prevents a second registration for the same view.
    if (state.checkedFonts || state.waitsForFontCheck)
        return;
    state.waitsForFontCheck = true;
    if (!state.closing)
        PeluView.registerIdleProc(hostCallback<checkFonts>(), view, 0);
}

void CancelFontCheck(ViewDoc view)
{
    PeluView.unregisterIdleProc(hostCallback<checkFonts>(), view);
}
