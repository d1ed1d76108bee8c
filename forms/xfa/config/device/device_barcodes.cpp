/*
 * Answers questions about a device's barcodes from a list of its definitions, which the
 * constructor takes once while it sorts their types into native and unsupported ones. A type that
 * is neither stays out of both lists but can still be found.
 */
#include "forms/xfa/config/device/device_barcodes.h"

XDCBarcodeResolverImpl::XDCBarcodeResolverImpl(XDCModelImpl& model)
    : model_(&model)
{
    for (const XFANode& node : model.collectBarcodeDefinitions()) {
        const XDCBarcode& definition = definitions_.emplace_back(node);
        if (definition.isHardwareSupported())
            nativeTypes_.push_back(definition.getType());
        else if (definition.isUnsupported())
            unsupportedTypes_.push_back(definition.getType());
    }
}

XDCBarcode XDCBarcodeResolverImpl::findDefinition(const xqString& type) const
{
    // Searching from the back lets a later definition of a type win over an earlier one.
    const auto found = std::find_if(definitions_.rbegin(), definitions_.rend(),
        [&](const XDCBarcode& definition) { return definition.getType() == type; });
    return found != definitions_.rend() ? *found : XDCBarcode();
}

xqMeasurement XDCBarcodeResolverImpl::getModuleWidth(const xqString& type, Bound bound) const
{
    // A width that the definition doesn't state comes out as a default measurement, not as an
    // error.
    const XDCBarcode definition = findDefinition(type);
    return (bound == Bound::upper ? definition.getMaxModuleWidth() : definition.getMinModuleWidth())
        .value_or(xqMeasurement());
}

XDCBarcodeResolver NewXDCBarcodeResolver(XDCModelImpl& model)
{
    return makeRef<XDCBarcodeResolverImpl>(model);
}
