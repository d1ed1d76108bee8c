#include "forms/workflow/workflow_manager.h"

#include "forms/pageview/drawing/font_check.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/api/pelu_view.h"

#include <map>

namespace {

std::map<PDDoc, DocFormState> states;

}

ViewDoc DocFormState::getViewDoc() const
{
    return PeluView.findViewDoc(document_);
}

DocFormState* CFormWorkFlowMgr::getDocStateForAVDoc(ViewDoc view)
{
    return view ? getDocStateForPDDoc(PeluView.getPDFDocument(view)) : nullptr;
}

DocFormState* CFormWorkFlowMgr::getDocStateForPDDoc(PDDoc document)
{
    return document ? &states.try_emplace(document, document).first->second : nullptr;
}

void CFormWorkFlowMgr::releaseDocStateForAVDoc(ViewDoc view)
{
    states.erase(PeluView.getPDFDocument(view));
}

void CFormWorkFlowMgr::releaseDocStateForPDDoc(PDDoc document)
{
    states.erase(document);
}

CFormWorkFlowMgr* GetFormWorkFlowMgr()
{
    static CFormWorkFlowMgr manager;
    return &manager;
}

void DestroyFormWorkFlowMgr()
{
    states.clear();
}

bool DocumentHasFormFields(PDDoc document)
{
    if (bool hasFields = false; HasZazoFormFields(document, hasFields) && hasFields)
        return true;
    const piDocumentContext* form = FindDocumentContext(document, true);
    return form && form->needsDynamicRender(true);
}
