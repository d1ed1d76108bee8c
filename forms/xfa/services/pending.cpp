/*
 * Gives submitting and forgetting credentials their bodies: the piSubmit calls that would write,
 * secure or wrap data raise errNotSupported, the question about encrypted data answers false, and
 * forgetting does nothing.
 */
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/services/credentials.h"
#include "forms/xfa/services/submit_service.h"
#include "pellumo/api/errors.h"

void DeleteServiceCredentials() { }

// No document has an XFA form yet.
bool piSubmit::writePackage(const CAS::Path&, const XFASubmitRequest&)
{
    raiseHostError(errNotSupported);
}
void piSubmit::applySecurity(const XFASubmitRequest&)
{
    raiseHostError(errNotSupported);
}
bool piSubmit::hasEncryptedData() const
{
    return false;
}
CAS::File piSubmit::makeSecureEnvelope(const CAS::Path&, const XFASubmitRequest&)
{
    raiseHostError(errNotSupported);
}
