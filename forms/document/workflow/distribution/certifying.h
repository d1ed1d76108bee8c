#pragma once

#include "forms/host/values/text.h"

class DocFormState;

// A form that its author has certified goes out certified, too. Preparing it for that breaks the
// signature, so the copy that is prepared has none, and gets one at the very end.

// Takes the certification out of the copy, whose workflow record then names the field that had it.
// False when it can't be taken out.
bool SuspendCertification(DocFormState& copy);

// Signs the copy in that field, with a digital ID of the person's: the one that he chose earlier in
// this session, if any. Others may then still fill it in and comment on it. False when it is not
// certified.
bool CertifyDistributedCopy(DocFormState& copy, const CAS::Text& fieldName);
