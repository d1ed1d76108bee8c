#pragma once

#include "forms/host/files/file.h"

struct XFASubmitRequest; // what a form's submit element asks for

// The part that an XFA form takes in submitting itself.
class piSubmit {
public:
    // False when there is no data file; the person has been told why.
    bool writePackage(const CAS::Path& path, const XFASubmitRequest& request);
    // Signs and encrypts the data in the document, before that is saved to be sent.
    void applySecurity(const XFASubmitRequest& request);
    bool hasEncryptedData() const;
    // An open scratch file that is to be sent in place of the data; none when none is asked for.
    CAS::File makeSecureEnvelope(const CAS::Path& data, const XFASubmitRequest& request);
};
