#pragma once

#include "forms/xfa/dom/values/attribute.h"

#include <vector>

// What the output device and the engine know of the types of barcodes, whose case doesn't count.
class XFABarcodeResolver : public xqObjImpl {
public:
    XFA_CLASS_ID(31899, xqObjImpl)

    bool isEngineDrawnType(const xqString& type) const;
    bool isDeviceNativeType(const xqString& type) const;
    bool isDeviceUnsupportedType(const xqString& type) const;
    bool isNonLinearType(const xqString& type) const; // also for one that nobody knows

    // The bounds of the narrowest bar that the device prints; 0 where it doesn't say.
    enum class Bound : bool { lower, upper };
    virtual xqMeasurement getModuleWidth(const xqString& type, Bound bound) const = 0;

    // The text as far as that character set has it. "[#009]" in it stands for the byte of that
    // number, from 1 to 255; those from 128 on stay as they are unless the bytes make a text.
    static xqString encodeData(const xqString& text, XFACharEncoding charEncoding);

protected:
    std::vector<xqString> nativeTypes_;
    std::vector<xqString> unsupportedTypes_;
};
