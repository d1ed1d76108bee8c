#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/names/enums.h"

// What the output device and the engine know of barcodes.
class XFABarcodeResolver {
public:
    // The text in that character encoding. "[#009]" in it stands for the byte of that number.
    xqString encodeData(const xqString& text, XFACharEncoding charEncoding) const;
};
