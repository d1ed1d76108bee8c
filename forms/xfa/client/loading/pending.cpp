#include "forms/xfa/client/loading/form_loading.h"
#include "forms/xfa/client/loading/permissions.h"

void LoadXFADeviceConfiguration(piDocumentContext&) { }

void XFAFormPermissions::refresh() { }
bool XFAFormPermissions::permits(std::int32_t, std::int32_t) const
{
    return true;
}
