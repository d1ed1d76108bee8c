#pragma once

#include "forms/document/workflow/state/field_survey.h"
#include "forms/document/workflow/state/idle_task.h"
#include "forms/document/workflow/state/message_bar.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/types.h"

#include <array>
#include <memory>

class CPDField;
struct FormsNotificationRecord;
struct MailFields;
struct TrackedDataSet;
struct SignatureEvent;
struct SubmitRequest;

namespace CAS {
class File;
}

// By which way the responses come: "workflowType" in the record.
namespace WorkflowType {
enum : std::int32_t { unknown = -1, email = 0, onlineService = 1, server = 2 };
}

// What lies over the window of a document, closes with it and goes with the document.
class DocumentPopup {
public:
    virtual ~DocumentPopup() = default;
    virtual void close() = 0;
};

// What the distribution of forms knows of one document: where it comes from and what may be done.
class DocFormState final : public FormInWorkflow {
public:
    // What a window shows is examined once it has opened.
    DocFormState(PDDoc document, bool isInWindow);
    ~DocFormState();
    DocFormState(const DocFormState&) = delete;
    DocFormState& operator=(const DocFormState&) = delete;

    PDDoc getPDDoc() const { return document_; }
    ViewDoc getViewDoc() const override;

    // The kind of form

    int refreshState() override;
    void forgetKind(); // the next refresh finds it anew
    void reset(); // everything is examined anew
    bool isSecurityEnvelope() const; // which holds a form, and is none itself
    bool canFillIn() const; // as far as its security goes
    // By the viewer: forms of the online service have a button of their own.
    bool canBeReturned() const;

    // The workflow record, which the document keeps in its metadata. Without one, numbers are 0 and
    // texts are empty.

    bool hasWorkflowRecord() const;
    std::uint32_t getWorkflowState() const override;
    void setWorkflowState(std::uint32_t state) override;
    std::int32_t getWorkflowType() const; // a WorkflowType
    CAS::Text getWorkflowText(const char* key) const override;
    std::int32_t getWorkflowInt(const char* key) const;
    bool getWorkflowBool(const char* key) const;
    void setWorkflowText(const char* key, const CAS::Text& text); // an empty one removes the key
    void setWorkflowInt(const char* key, std::int32_t value);
    CAS::Cab copyWorkflowRecord() const;
    void storeWorkflowRecord(const CAS::Cab& record, bool merge); // into the document, too
    // Leaves the document only the reference to its submit button.
    void removeWorkflowRecord();
    // A form of the online service, which has an address of its own to submit to.
    bool hasServiceSubmitURL() const;

    // The life of the document

    void handleDocumentOpen();
    void onPageViewShown() override { survey.onPageViewShown(); }
    void onToolChanged(Tool now);
    void onViewClosing();
    void onTrackedFormReopened();
    // Whether a response that opens is offered to its data set, and a data set is kept up to date.
    bool mayTrackOpen() const;
    // Turns the document into a returned form when the note on its first page says that it is one.
    bool readAdhocFormState();

    // Returning the form

    // Whether the workflow has the texts of a mail; adopts the address of the submission.
    bool checkEmailSubmit(const SubmitRequest& request);
    MailFields getMailFields(bool isWebForm);
    void recordSubmission(const SubmitRequest& request);
    void submitToCollection(CAS::File& data, const CAS::Text& submissionId);
    bool describeSubmitButton(CPDField* field, CAS::Text& description) const override;

    FieldSurvey survey{*this};
    MessageBar messageBar{*this};

    // Editing the form

    std::unique_ptr<DocumentPopup> fieldNamePopup; // null until it is first shown
    CAS::Text radioGroupName; // which the next new radio button joins

    bool hasShownSaveWarning = false;
    bool hasToldToReturn = false; // what he has filled in

    std::unique_ptr<TrackedDataSet> dataSet; // null unless data sets have something to remember

private:
    int examineForm();
    const CAS::Cab& workflowCab() const; // loaded at the first use
    void writeWorkflowMetadata();
    void keepAttachment();
    void offerToDataSet();

    static void onFieldAdded(FormsNotificationRecord* record, void* state);
    static void onSignatureEvent(const SignatureEvent* event, void* state);

    PDDoc document_;
    int kind_ = FormKind::unknown;
    bool hasOpened_; // before that, the kind isn't examined
    mutable std::optional<bool> isSecurityEnvelope_;

    enum class Metadata { notLoaded, present, missing };
    mutable Metadata metadata_ = Metadata::notLoaded;
    mutable CAS::Cab workflowCab_;
    mutable bool hasServiceSubmitURL_ = false;

    std::unique_ptr<MailFields> mail_; // of the submission under way; null before the first

    IdleTask openTask_;
    std::uint32_t fieldAddedListener_ = 0;
    std::array<void*, 6> signatureSubscriptions_{};
};
