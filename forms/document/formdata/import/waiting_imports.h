#pragma once

#include "forms/document/datafiles/data_files.h"
#include "forms/document/datafiles/data_formats.h"
#include "forms/document/datafiles/fdf_files.h"

#include <optional>

// Data that waits until the person allows its origin. A document has one such record at most.

struct PendingImport {
    CAS::Text origin; // what the person is asked about
    CAS::Text destination;
    SharedFDF data;
    DataFile file;
    // For an answer that the browser has delivered
    DataFormat kind = formatUnknown;
    bool isFromBrowser = false;
    CAS::Text requestURL;
    CAS::Text responseURL;
};

// The host calls it with the document when the person allows the origin later. It begins with
// TakePendingImport.
using ApprovalRoutine = void (*)(PDDoc document);

// Whether the document may take the data now: the origin is empty, was approved for this kind of
// data before, or the host says so. Otherwise the record waits. An older one is dropped.
bool RequestImportApproval(
    PDDoc document, PendingImport record, bool hasScripts, ApprovalRoutine routine);

// The record that waited for this routine; its origin is approved for its kind of data from now on.
// Nothing when there is none, or when the approval was that of an older question.
std::optional<PendingImport> TakePendingImport(PDDoc document, ApprovalRoutine routine);

// The record and the approvals of a document that closes.
void ForgetPendingImports(PDDoc document);

// Approval routines for a record with FDF, with FDF that may be an envelope, and with a file of XFA
// data. They tell the person what goes wrong.
void ResumeFDFImportAfterTrust(PDDoc document);
void ImportPendingFDF(PDDoc document);
void ImportPendingXFAData(PDDoc document);
