#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/data_exchange.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"

namespace {

// Opens the form unless the document is known to have none.
piDocumentContext* contextOf(PDDoc document)
{
    if (!document)
        return nullptr;
    bool known = false;
    piDocumentContext* context = FindDocumentContext(document, false, &known);
    return context || known ? context : GetOrCreateDocumentContext(document);
}

}

bool XFANeedsDynamicRender(PDDoc document)
{
    piDocumentContext* context = contextOf(document);
    return context && context->needsDynamicRender(false);
}

bool XFAUsesZazoFormLayout(PDDoc document)
{
    piDocumentContext* context = contextOf(document);
    return context && context->usesZazoFormLayout();
}

bool XFARefreshRenderingHelper(PDDoc document)
{
    piDocumentContext* context = contextOf(document);
    return context && context->rendering().refreshRenderingHelper();
}

bool XFARerenderWithHelper(PDDoc document)
{
    piDocumentContext* context = contextOf(document);
    return context && context->rendering().rerenderWithHelper();
}

bool XFASetRenderingEnabled(PDDoc document, bool enable)
{
    piDocumentContext* context = document ? FindDocumentContext(document) : nullptr;
    if (!context && document)
        context = GetOrCreateDocumentContext(document);
    if (!context)
        return false;
    context->rendering().setRenderingHelperEnabled(enable);
    return true;
}

bool XFASetRenderStateFlag(PDDoc document, std::int16_t isOn)
{
    piDocumentContext* context = GetOrCreateDocumentContext(document);
    if (context)
        context->rendering().isEnabled = isOn != 0;
    return context;
}

void XFARerenderDynamicForm(PDDoc document)
{
    const xqRef form(FindDocumentContext(document, true)); // a script may close the document
    if (!form)
        return;
    try {
        form->rendering().rerender();
    } catch (const xqExFull& error) {
        if (const std::int32_t code = MapEngineErrorToHostError(error)) {
            form->rendering().hasFailed = true;
            raiseHostError(code);
        }
        ReportEngineException(error);
    } catch (const xqException&) {
    }
}

std::int32_t XFACheckPluginVersion()
{
    ShowEngineAlert("This needs version 6.02 of the forms plug-in."_xq, EngineAlert::note);
    return 0;
}
