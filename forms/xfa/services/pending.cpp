#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/services/credentials.h"
#include "forms/xfa/services/image_service.h"
#include "forms/xfa/services/submit_service.h"
#include "forms/xfa/services/traversal_service.h"
#include "pellumo/api/errors.h"

void DeleteServiceCredentials() { }

// No document has an XFA form yet.
bool XFAImageService::hasImage(const XFANode&) const
{
    return false;
}
void XFAImageService::prepareImage(const XFANode&) { }
std::unique_ptr<xqGfxImageData> XFAImageService::loadImage(const XFANode&)
{
    return nullptr;
}
XFATraversalService::XFATraversalService(piDocumentContext&) { }
void XFATraversalService::computeTraversalOrder(int, bool) { }
XFANode XFATraversalService::getNextField(const XFANode&, bool) const
{
    return {};
}
XFANode XFATraversalService::getPreviousField(const XFANode&, bool) const
{
    return {};
}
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
