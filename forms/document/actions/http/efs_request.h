#pragma once

#include "forms/host/files/file.h"

#include <memory>
#include <string>

class ConversionRecord;

// The plug-in's own requests, over the host's internet file system. They go on from the idle loop,
// tell the person what goes wrong, and end by themselves. False when one could not be started.

// A GET without a body. The answer is imported, opened or shown; it is dropped when `quiet`, and
// once the document has closed.
bool StartEFSSubmission(PDDoc document, const std::string& address, CAS::File* body,
    const std::string& contentType, bool quiet);

// Fetches the form that the conversion's data names, for PDFforFDFIsHereProc.
bool RequestPDFUsingEFSSubmit(
    const std::string& address, std::shared_ptr<ConversionRecord> conversion);

void DestroyAllEFSRequests();
