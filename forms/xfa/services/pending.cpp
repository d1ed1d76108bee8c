#include "forms/xfa/services/credentials.h"
#include "forms/xfa/services/image_service.h"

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
