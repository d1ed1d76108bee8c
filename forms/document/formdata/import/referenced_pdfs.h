#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/errors.h"

#include <memory>
#include <string>

// The files in which FDF has its template pages and icons.

struct ClosePDDoc {
    void operator()(PDDoc document) const;
};
using OwnedPDDoc = std::unique_ptr<PDDocRecord, ClosePDDoc>;

struct ReferencedPDF {
    OwnedPDDoc document; // null when no file is named
    bool wasFetched = false; // over the internet
};

// A relative name starts from the document, which may be null, and else from where the data came.
// Raises FormDataError::formNotFound for an address that is refused or gives nothing, errNoTemplate
// for a file that doesn't open. Data whose origin is on the web names no file of this machine.
ReferencedPDF OpenReferencedPDF(PDDoc document, CosDoc data, CosObj fileSpecification,
    const CAS::Path& dataFile, const std::string& origin = {});
