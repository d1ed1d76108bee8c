#pragma once

#include "forms/document/datafiles/data_files.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/import/misfits.h"

class SourceForm;

// FDF on its way into an open form. The view may be null. What fails raises a host error.

struct FDFImportOptions {
    // Data with a status or an address for the ask-form answer is written to a new temporary file
    // without them, for whoever will import it again.
    DataFile* keptFile = nullptr;
    // The person must allow the origin. He may do so later: the import is then repeated.
    bool checkOrigin = false;
    CAS::Text origin;
    CAS::Text destination;
    // He has opened this file of his machine himself, so that only scripts need his leave.
    bool isOwnFile = false;
    // Where the data lie, whose form may be another one. Without it they are read as by this form.
    const CAS::Path* file = nullptr;
    const SourceForm* source = nullptr; // that form, where somebody has looked for it already
    // Gets the values that the form doesn't take. Without it the person is told of those that a
    // field has refused, if there is an origin to check or this says so.
    ImportMisfits* misfits = nullptr;
    bool tellsOfRefusedValues = false;
};

// False when a listener or the person was against it, and also when it was applied and set more
// than values and flags.
bool ImportFDFIntoDoc(
    ViewDoc view, PDDoc document, const SharedFDF& data, const FDFImportOptions& options = {});

// The same for data that may be an envelope of several, which may be encrypted. False only when a
// listener or the person was against it.
bool ImportReceivedFDF(
    ViewDoc view, PDDoc document, const SharedFDF& data, const FDFImportOptions& options = {});

// Tells the listeners of FDFWillImport, or with `haveDocument` those of FDFWillImportHaveDoc. They
// may name another document.
struct WillImportAnswer {
    bool mayImport;
    bool isVetoed; // else a listener that says no has taken the data itself
};
WillImportAnswer BroadcastFDFWillImport(bool haveDocument, PDDoc& document, CosDoc data);

// Ends what the person is typing or choosing, which would otherwise win over what is imported.
void EndEditBeforeImport(ViewDoc view);

// An entry of the "Forms" table
bool ImportFDF(PDDoc document, CosDoc data);
