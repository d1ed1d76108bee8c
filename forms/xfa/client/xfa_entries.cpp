/*
 * Passes questions and requests about the rendering of a document's form to its document context.
 * Even a plain question may open the form, since the context is made when there is none yet. A
 * null document, or one that gets no context, answers false.
 */
#include "forms/xfa/client/xfa_entries.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/rendering/form_rendering.h"

namespace {

// Opens the form unless the document is known to have none.
piDocumentContext* contextOf(PDDoc document)
{
    if (!document)
        return nullptr;
    bool known = false;
    piDocumentContext* context = FindDocumentContext(document, false, &known);
    // Null together with `known` is a final answer, so a document without a form isn't tried again
    // at each question.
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
    // `known` is not asked for here: a document without a context goes on to
    // GetOrCreateDocumentContext each time.
    piDocumentContext* context = document ? FindDocumentContext(document) : nullptr;
    if (!context && document)
        context = GetOrCreateDocumentContext(document);
    if (!context)
        return false;
    context->rendering().setRenderingHelperEnabled(enable);
    return true;
}
