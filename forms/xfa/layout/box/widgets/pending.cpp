/*
 * Gives widget boxes bodies that do nothing: sizes passed in are dropped, drawing reports false
 * and the barcode's text is empty. A program may hold just one definition of each of these
 * methods, so a body here can't be linked together with another one for the same method.
 */
#include "forms/xfa/layout/box/widgets/barcode_box.h"
#include "forms/xfa/layout/box/widgets/button_box.h"
#include "forms/xfa/layout/box/widgets/check_button_box.h"
#include "forms/xfa/layout/box/widgets/excl_group_box.h"
#include "forms/xfa/layout/box/widgets/image_box.h"
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"

// No widget is measured yet.

xqString XFABoxModelBarcodeImpl::getContentText(const char*) const
{
    // The format isn't looked at, so the text is empty for each one.
    return {};
}
bool XFABoxModelBarcodeImpl::drawContent(const XFATextDrawing&)
{
    // Returns without touching the drawing it was given.
    return false;
}
// No base version is called from here, so whatever a base class would reset stays as it is.
void XFABoxModelBarcodeImpl::resetLayout() { }
void XFABoxModelBarcodeImpl::prepare() { }
void XFABoxModelBarcodeImpl::place() { }
void XFABoxModelBarcodeImpl::resize(const xqMeasurement&, const xqMeasurement&) { }
void XFABoxModelButtonImpl::relayoutGrowable(bool) { }
void XFABoxModelButtonImpl::prepare() { }
void XFABoxModelButtonImpl::place() { }
bool XFABoxModelChkBttnImpl::drawContent(const XFATextDrawing&)
{
    return false;
}
void XFABoxModelChkBttnImpl::relayoutGrowable(bool) { }
void XFABoxModelChkBttnImpl::prepare() { }
void XFABoxModelChkBttnImpl::place() { }
void XFABoxModelChkBttnImpl::resize(const xqMeasurement&, const xqMeasurement&) { }
void XFABoxModelExclGroupImpl::setContentSize(const xqMeasurement&, const xqMeasurement&) { }
void XFABoxModelExclGroupImpl::prepare() { }
void XFABoxModelExclGroupImpl::place() { }
void XFABoxModelExclGroupImpl::resize(const xqMeasurement&, const xqMeasurement&) { }
void XFABoxModelExclGroupImpl::resizeWidth(const xqMeasurement&) { }
// Neither width_ nor height_ changes, so the box keeps the size it had before the call.
void XFABoxModelImageImpl::setContentSize(const xqMeasurement&, const xqMeasurement&) { }
void XFABoxModelImageImpl::relayoutGrowable(bool) { }
void XFABoxModelImageImpl::prepare() { }
void XFABoxModelImageImpl::place() { }
void XFABoxModelImageImpl::resize(const xqMeasurement&, const xqMeasurement&) { }
bool XFABoxModelPMDBarcodeImpl::hasEncodingError() const
{
    // A fixed answer, which doesn't depend on status_.
    return false;
}
void XFABoxModelPMDBarcodeImpl::resetLayout() { }
void XFABoxModelPMDBarcodeImpl::prepare() { }
void XFABoxModelPMDBarcodeImpl::place() { }
void XFABoxModelPMDBarcodeImpl::resize(const xqMeasurement&, const xqMeasurement&) { }
