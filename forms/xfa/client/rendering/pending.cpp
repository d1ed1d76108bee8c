#include "forms/xfa/client/rendering/form_rendering.h"

// No form is drawn live yet.

bool XFAFormRendering::drawsLive()
{
    return false;
}
void XFAFormRendering::embedLayoutFonts() { }
bool XFAFormRendering::checkSignedFormRendering() const
{
    return false;
}
bool XFAFormRendering::refreshRenderingHelper()
{
    return false;
}
bool XFAFormRendering::rerenderWithHelper()
{
    return false;
}
void XFAFormRendering::setRenderingHelperEnabled(bool) { }
XFAClientManager* XFAFormRendering::getZazoFormLayoutDriver() const
{
    return nullptr;
}
bool XFAFormRendering::isDisplayEnabled() const
{
    return true;
}
void XFAFormRendering::endFieldEditing() { }
void XFAFormRendering::detachDisplayView() { }
