#pragma once

#include "forms/xfa/dom/node.h"

// What the output device and the engine know of barcodes.
class XFABarcodeResolver {
public:
    // The text in that character encoding. "[#009]" in it stands for the byte of that number.
    xqString encodeData(const xqString& text, XFAEnumValue charEncoding) const;
};
