#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <optional>
#include <string>
#include <vector>

class AFEWHRequestClient;
class piSubmit;
struct XFASubmitRequest;

namespace CAS {
class File;
class Path;
}

// The flags of a submit-form action (ISO 32000-1, table 237), and five of our own.
enum SubmitFlag : std::uint32_t {
    submitExclude = 0x1,
    submitEmptyFields = 0x2,
    submitAsHTML = 0x4,
    submitByGet = 0x8,
    submitCoordinates = 0x10,
    submitAsXFDF = 0x20,
    submitAppendSaves = 0x40,
    submitAnnotations = 0x80,
    submitAsPDF = 0x100,
    submitCanonicalFormat = 0x200,
    submitOwnAnnotationsOnly = 0x400,
    submitWithoutFileName = 0x800,
    submitAsXDP = 0x1000,
    submitEmbeddedForm = 0x2000,
    submitAnnotationNames = 0x4000,
    submitAsXML = 0x8000,
    submitAsXFD = 0x10000,
    submitURLEncoded = 0x20000,
};

// What to send where.
struct SubmitRequest {
    enum Option : std::uint32_t { workflowMail = 1, fromScript = 2, checkRequired = 4 };

    ViewDoc viewDoc = nullptr; // may be null
    PDDoc pdDoc = nullptr;
    std::uint32_t options = 0;
    std::uint32_t flags = 0;
    CosObj fields = nullptr; // an array of names; the null object for all
    CosObj javaScript = nullptr; // scripts that go with the data; the null object for none
    CAS::Text url;
    // FDF then travels encrypted. An empty one stands for the one that is remembered, or asked for.
    std::optional<std::string> password;
    std::optional<std::string> charset;
    std::optional<std::string> data; // sent as it is, with this content type
    std::string contentType; // becomes that of whatever is sent
    std::optional<std::vector<std::string>> packets; // of an XDP
    std::string id0; // in place of the document's identifiers, unless empty
    std::string id1;
    bool requireMailUI = false; // no mail leaves unseen
    bool keepDocumentIds = false;
    piSubmit* xfaSubmit = nullptr; // when an XFA form submits itself, with its request
    const XFASubmitRequest* xfaSubmitParams = nullptr;
    AFEWHRequestClient* requestClient = nullptr; // gets the answer that a browser receives
};

// Whether the person lets the document send there.
bool MaySubmitTo(PDDoc document, const CAS::Text& url);

// Returns once the data is handed over, and asks for no leave. What fails raises a host error: for
// a required field without a value FormDataError::requiredField, after an alert.
void SubmitFormData(SubmitRequest& request);
