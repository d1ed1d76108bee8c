#pragma once

#include "forms/engine/barcodes/barcode.h"

#include <optional>
#include <string_view>

// What a field says of its barcode. The postal codes take only data, check, module width and text.
struct xqBarcodeRequest {
    xqString type; // such as "code3Of9"
    xqString data;
    bool hasCheck = false;
    xqBcTextFlags textFlags = xqBcTextFlags::none;
    xqMeasurement barHeight;
    // With zero, a postal code has its standard dimensions, and any other fills the available width
    // with so many characters.
    xqMeasurement moduleWidth;
    xqMeasurement availableWidth;
    std::uint32_t dataLength = 0;
    // Without one, elements are 1 to 5 modules wide, as Code 128, EAN and UPC need them.
    std::optional<double> wideNarrowRatio;
};

// Null for a type that the engine doesn't draw. Letter case counts.
std::unique_ptr<xqBarcode> CreateBarcode(const xqBarcodeRequest& request);
bool IsEngineBarcodeType(std::string_view type);
