#pragma once

#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/template/barcodes/barcode_definition.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"

// Answers from the definitions that the device had when it was made.
class XDCBarcodeResolverImpl final : public XFABarcodeResolver {
public:
    XFA_CLASS_ID(31262, XFABarcodeResolver)

    explicit XDCBarcodeResolverImpl(XDCModelImpl& model);

    // The last one of exactly that type; one without a node when there is none.
    XDCBarcode findDefinition(const xqString& type) const;
    xqMeasurement getModuleWidth(const xqString& type, Bound bound) const override;

private:
    XDCModel model_; // without which the definitions can't be read
    std::vector<XDCBarcode> definitions_;
};

using XDCBarcodeResolver = xqRef<XDCBarcodeResolverImpl>;

XDCBarcodeResolver NewXDCBarcodeResolver(XDCModelImpl& model);
