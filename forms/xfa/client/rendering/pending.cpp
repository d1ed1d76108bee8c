#include "forms/xfa/client/rendering/form_rendering.h"

// No form is laid out yet: those that bring their pages with them are shown by these.

struct XFAFormRendering::State { };

XFAFormRendering::XFAFormRendering(piDocumentContext& form)
    : form_(form)
{
}
XFAFormRendering::~XFAFormRendering() = default;

void XFAFormRendering::setupRendering() { }
void XFAFormRendering::close() { }
XFAZazoFormLayout* XFAFormRendering::getLayout() const
{
    return nullptr;
}
XFAImageService* XFAFormRendering::getImageService() const
{
    return nullptr;
}
const XFABarcodeResolver* XFAFormRendering::getBarcodeResolver() const
{
    return nullptr;
}
void XFAFormRendering::requestRelayout(bool, bool) { }
void XFAFormRendering::renderIntoZazoForm() { }
void XFAFormRendering::regenerate(bool) { }
bool XFAFormRendering::needsRegeneration() const
{
    return false;
}
void XFAFormRendering::rerender() { }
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
