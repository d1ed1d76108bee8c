#pragma once

#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"

#include "pellumo/api/types.h"

class XFAFontService;
class XFAImageService;

// The settings of one document's rendering. Each driver has a copy of its own, and so keeps those
// with which it was made.
struct RenderOptions {
    // How texts go to the device: "formattedFragments" piece by piece, as they are laid out; "rtf",
    // "html" and "plain" whole and in that format; by any other word not at all.
    xqString drawTextMode = "formattedFragments"_xq;
    xqString fieldTextMode = "formattedFragments"_xq;

    // The services of the document; they outlive its drivers.
    XFAFontService* fontService = nullptr;
    XFAImageService* imageService = nullptr;
    xqRef<XFABarcodeResolver> barcodeResolver; // null: the device draws no barcode itself
    XDCModel deviceModel; // null: that of the form
    XDCModelImpl* findDevice(XFAAppModelImpl* appModel) const
    {
        return deviceModel || !appModel ? deviceModel.get() : GetXDCModel(*appModel);
    }
    PDDoc document{};

    double scale = 1;
    std::int32_t outputMode = 0;
    xqString pageOffsetX = "useXDCSetting"_xq; // else a length
    xqString pageOffsetY = "useXDCSetting"_xq;
    XFAOverprint overprint = XFAOverprint::none;

    // What is written as PDF.
    xqString creator, producer;
    std::int64_t compressionLevel = 6;
    xqString compressionType = "none"_xq;
    bool compressLogicalStructure = false;
    bool isInteractive = false; // with fields
    bool isTagged = false;
    xqString taggedMode = "normal"_xq; // or "custom"
    bool hasNoPagePrefix = false;
    xqString destination = "none"_xq; // or "pageFit"
    xqString scriptModel = "XFA"_xq; // or "none"
    std::int64_t targetVersion = 0; // ten times the template's
    bool isDynamic = false;
    bool usesFormLayout = false; // the document's own fields show it
    bool isPDFA = false;
    XFAConformance conformance = XFAConformance::A;
    xqString packetList; // those that are kept; empty for all
};
