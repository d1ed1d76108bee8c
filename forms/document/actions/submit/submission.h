#pragma once

#include "forms/document/actions/submit/workflow_return.h"
#include "forms/document/datafiles/data_files.h"
#include "forms/document/datafiles/data_formats.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/fields/above/submit_request.h"

// What the steps of one SubmitFormData share.
struct Submission {
    explicit Submission(SubmitRequest& request);

    // Gives the data a place. An attachment is named after the document.
    const CAS::Path& placeData(DataFormat format);
    void openData(); // to be read

    SubmitRequest& request;
    WorkflowReturn workflow;
    const std::string url;
    const bool isMail;
    const bool isInBrowser; // also without a view

    DataFile location;
    CAS::File data;
};

// These leave the data open. The first is false when the person has cancelled.
bool WritePDFSubmission(Submission& submission);
void WriteFDFSubmission(Submission& submission, CosDoc fdf);

void DeliverByMail(Submission& submission);

// While it lives the document has the identifiers of the request, as far as that gives any.
class RequestedDocIds {
public:
    explicit RequestedDocIds(const SubmitRequest& request);
    ~RequestedDocIds();
    RequestedDocIds(const RequestedDocIds&) = delete;

private:
    void set(const std::string& permanent, const std::string& changing) const;

    PDDoc document_ = nullptr; // null when there is nothing to put back
    std::string permanent_;
    std::string changing_;
};

void SaveDocumentCopy(PDDoc document, const CAS::Path& path, bool linearized);
