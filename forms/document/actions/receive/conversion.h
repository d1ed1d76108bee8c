#pragma once

#include "forms/document/actions/receive/closing_documents.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/above/actions.h"

// Form data that a server has sent, on its way into a document.

// Where a request went, and where it ended after all redirections.
struct AddressChain {
    CAS::Text first;
    CAS::Text last;

    static AddressChain of(const char* const* addresses); // they end with a null, or are null
};

// Held by whatever transfer is running for it.
class ConversionRecord : public DataConversion,
                         public std::enable_shared_from_this<ConversionRecord> {
public:
    explicit ConversionRecord(PDDoc requester);
    virtual ~ConversionRecord();

    // Has the PDF at that address brought to PDFforFDFIsHereProc.
    virtual void fetchForm(const std::string& address);

    const WatchedDocument requestingDoc;
    bool hasOpenedDocument = false;
    DataFile received;
    AddressChain addresses;

    // While the form that the data names is fetched; that is what is received then.
    DataFile kept;
    SharedFDF data;
};

// These two tell the person what goes wrong and leave the state failed; they raise nothing.

// Imports the received data, makes a document of it, or starts to fetch the form that it names.
void FDFIsHereProc(ConversionRecord& record);
// Opens the received form and imports the data that was kept.
void PDFforFDFIsHereProc(ConversionRecord& record);
