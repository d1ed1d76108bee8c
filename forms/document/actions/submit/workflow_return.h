#pragma once

#include "forms/host/files/file.h"

#include <optional>
#include <string>

class DocFormState;

// What a submission does otherwise when it returns a form that was distributed. For any other form
// the steps do nothing. Those that answer false have asked the respondent who he is, and he has
// cancelled.
class WorkflowReturn {
public:
    WorkflowReturn(ViewDoc view, PDDoc document);

    bool isReturn() const { return isReturn_; }
    bool goesToCollection() const; // and not to the request's address
    CAS::Text getCollectionURL() const;
    bool isOwnWorkflow() const;
    bool isXFAForm() const;
    bool needsWholeForm(); // since its data alone don't say all

    bool addMetadata(const CAS::Path& xmlData, const std::optional<std::string>& charset);
    void submitToCollection(CAS::File& data);

    // For a copy of the document that says who has returned it, and when.
    bool markAsReturned();
    void markAsBeingFilledIn();

private:
    bool resolveIdentity();
    CAS::Text digestAnswer();
    const std::string& getAdditions(); // to the form, beside its values; empty for none

    ViewDoc view_;
    PDDoc document_;
    DocFormState* state_;
    bool isReturn_;
    bool isFirstVersion_ = false; // of the workflow's record, which knows no respondents

    CAS::Text submissionId_; // that of an earlier try, if that has failed
    CAS::Text documentId_; // of the file that says the same, if there is one
    CAS::Text answer_;
    std::optional<std::string> additions_;
    bool hasIdentity_ = false;
    CAS::Text identityId_;
    CAS::Text respondent_;
    CAS::Text respondentName_;
};
