#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <memory>

class CPDField;
struct HostImageRecord;
struct MailFields;
struct SubmitRequest;

namespace CAS {
class Cab;
class File;
}

// What lies over the window of a document, closes with it and goes with the document.
class DocumentPopup {
public:
    virtual ~DocumentPopup() = default;
    virtual void close() = 0;
};

// What the distribution of forms knows of one document: where it comes from and what may be done.
class DocFormState {
public:
    explicit DocFormState(PDDoc document);
    ~DocFormState();

    PDDoc getPDDoc() const { return document_; }
    ViewDoc getViewDoc() const; // null when no window shows the document
    int refreshState(); // the kind of form; 3 for one made by the Cirrovane Formwright
    void setStateCode(int code); // after 0 the next refresh finds it anew
    std::uint32_t getWorkflowState() const;
    void setWorkflowState(std::uint32_t state);
    std::int32_t getWorkflowType() const;
    CAS::Text getWorkflowText(const char* key) const;
    bool getWorkflowBool(const char* key) const;
    CAS::Cab copyWorkflowRecord() const;
    void storeWorkflowRecord(const CAS::Cab& record, bool merge); // into the document, too
    void attachView(ViewDoc view, bool force); // with `force` everything is examined anew
    void scheduleRefresh();

    // Returning the form
    MailFields getMailFields() const;
    void submitToCollection(
        CAS::File& data, const CAS::Text& identityId, const CAS::Text& submissionId);

    // What the bar above the document shows; texts may be empty.
    bool isMessageBarActive();
    Atom getMessageBarToolbar();
    HostImageRecord* getMessageBarIcon();
    CAS::Text getMessageBarInstructions();
    CAS::Text getMessageBarDescription();
    std::int32_t getMessageBarPriority();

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

    // Editing the form
    bool isAuthoringBlocked() const;
    std::unique_ptr<DocumentPopup> fieldNamePopup; // null until it is first shown
    CAS::Text radioGroupName; // which the next new radio button joins

    bool suppressesRequiredCheck = false; // an empty required field stops nothing

private:
    PDDoc document_;
};

// Distributed and received forms, over all documents.
class CFormWorkFlowMgr {
public:
    // Made when it is first asked for. Null without a document.
    DocFormState* getDocStateForAVDoc(ViewDoc view);
    DocFormState* getDocStateForPDDoc(PDDoc document);
    void noteFieldFocus(ViewDoc view);
    void openTracker();
    void showTracker();
    // The desktop application of the online service. Where it isn't found, nothing is launched.
    bool findDesktopApp(CAS::Text& path);
    void launchDesktopApp(const CAS::Text& argument);
    void setFieldHighlightForAll(bool on);
    void setMessageBarStateForAll(bool shown);

    void releaseDocStateForAVDoc(ViewDoc view);
    void releaseDocStateForPDDoc(PDDoc document);

    bool isOwnWorkflow(const CAS::Text& workflowId) const; // the person has started it
    // Around a submission by mail. The first is false when nothing may be sent, and tells whether
    // the workflow has the texts of the mail; the second hears of one that has left unseen.
    bool beforeSubmit(const SubmitRequest& request, bool& isWorkflowMail);
    void afterSubmit(const SubmitRequest& request);
};

CFormWorkFlowMgr* GetFormWorkFlowMgr();
void DestroyFormWorkFlowMgr();

// Whether its form has a field, or is an XFA form that makes its own pages.
bool DocumentHasFormFields(PDDoc document);

// Whether its security and its part in a workflow let the person change its fields.
bool CanEnterFormEditing(ViewDoc view);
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

// Notes in its workflow record that the document only wraps submitted data.
void MarkAsWorkflowEnvelope(PDDoc envelope);
