#pragma once

#include "forms/document/datafiles/data_files.h"
#include "pellumo/api/pelu_spider.h"

#include <string>

// What form data asks of the actions that bring it from servers and to them.
// forms/document/actions/ answers.

// Has data wait until its form opens in the browser. The document is null while it has not opened.
// With a permanent identifier, of 16 bytes, a document of the same file name is known by that. File
// and source, the address that the data came from, may be missing.
void AddExpectedForm(PDDoc document, std::string address, DataFile file, std::string id = {},
    const CAS::Text& source = {});

// How data that a server has sent is getting on, on its way into a document.
class DataConversion {
public:
    // Tells web capture, when the data came from there, how a transfer is getting on.
    virtual void reportStatus(const CaptureStatus&) const { }

    bool isAborted() const { return state == ConversionState::CONVSTATE_ABORTED; }

    ConversionState state = ConversionState::CONVSTATE_STARTED;
    std::string responseURL; // relative addresses start from it

protected:
    ~DataConversion() = default;
};

// The conversion that has delivered the FDF; null when it came in another way.
DataConversion* FindConversionForDoc(CosDoc data);
// For CaptureStatus; each call gives the next.
std::uint32_t NextConversionId();

// Posts the body, an open file, which has been read when this returns. A browser that shows the
// document makes the request; for other documents InetAxes does when the address is one of the web.
// What fails raises a host error.
void SubmitToFileAddress(
    PDDoc document, const std::string& address, CAS::File& body, const std::string& contentType);
