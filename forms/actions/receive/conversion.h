#pragma once

#include "forms/actions/receive/closing_documents.h"
#include "forms/formdata/files/data_files.h"
#include "forms/formdata/files/fdf_files.h"
#include "pellumo/api/pelu_spider.h"

#include <string>

// Form data that a server has sent, on its way into a document.

// Where a request went, and where it ended after all redirections.
struct AddressChain {
    CAS::Text first;
    CAS::Text last;

    static AddressChain of(const char* const* addresses); // they end with a null, or are null
};

// Held by whatever transfer is running for it.
class ConversionRecord : public std::enable_shared_from_this<ConversionRecord> {
public:
    explicit ConversionRecord(PDDoc requester);
    virtual ~ConversionRecord();

    // Has the PDF at that address brought to PDFforFDFIsHereProc.
    virtual void fetchForm(const std::string& address);
    // Tells web capture, when the data came from there, how a transfer is getting on.
    virtual void reportStatus(const CaptureStatus&) const { }

    bool isAborted() const { return state == ConversionState::CONVSTATE_ABORTED; }

    const WatchedDocument requestingDoc;
    ConversionState state = ConversionState::CONVSTATE_STARTED;
    bool hasOpenedDocument = false;
    DataFile received;
    std::string responseURL; // relative addresses start from it
    AddressChain addresses;

    // While the form that the data names is fetched; that is what is received then.
    DataFile kept;
    SharedFDF data;
    AddressChain followUpAddresses;
};

// For CaptureStatus; each call gives the next.
std::uint32_t NextConversionId();

// The conversion that has delivered the FDF; null when it came in another way.
ConversionRecord* FindConversionRecordForDoc(CosDoc data);

// These two tell the person what goes wrong and leave the state failed; they raise nothing.

// Imports the received data, makes a document of it, or starts to fetch the form that it names.
void FDFIsHereProc(ConversionRecord& record);
// Opens the received form and imports the data that was kept.
void PDFforFDFIsHereProc(ConversionRecord& record);
