#pragma once

#include "pellumo/api/types.h"

class CPDField;

namespace CAS {
class Text;
}

// What the distribution of forms knows of one document: where it comes from and what may be done.
class DocFormState {
public:
    int refreshState(); // the kind of form; 3 for one made by the Cirrovane Formwright
    std::uint32_t getWorkflowState() const;
    void setWorkflowState(std::uint32_t state);
    void setFieldsDetected(bool detected);
    void handleDocumentOpen(bool inWindow);
    void onViewClosing();
    void onToolChanged(Tool previous, Tool now);
    void onPageViewShown(PageView pageView);
    // Whether the field is the button that sends the form; the text then tells where to.
    bool describeSubmitButton(CPDField* field, CAS::Text& description) const;
    void setRuntimeHighlight(bool on);
    void setRequiredHighlight(bool on);
    bool isHighlightFieldsOn() const;
    bool isHighlightRequiredOn() const;
};

// Distributed and received forms, over all documents.
class CFormWorkFlowMgr {
public:
    DocFormState* getDocStateForAVDoc(ViewDoc view); // null when the document has none
    DocFormState* getDocStateForPDDoc(PDDoc document);
    void noteFieldFocus(ViewDoc view);
    void openTracker();
    void showTracker();
};

CFormWorkFlowMgr* GetFormWorkFlowMgr();
void DestroyFormWorkFlowMgr();

bool IsEditableWorkflowDocument(ViewDoc view);
bool CanEditFormDocument(ViewDoc view);
bool ClearFormAllowed(DocFormState* state, PDDoc document);
void ShowCirrovaneFormwrightWarning();

// Handlers of the tracker panel's notifications
void OnTrackerPanelShowing(void* data, void* clientData);
void OnTrackerPanelDestroying(void* data, void* clientData);

// Menu items
void DistributeFormCommand(void* clientData);
bool DistributeFormEnabled(void* clientData);
void ToggleHighlightFieldsCommand(void* clientData);
bool HighlightFieldsEnabled(void* clientData);
bool HighlightFieldsMarked(void* clientData);
