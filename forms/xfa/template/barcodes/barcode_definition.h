#pragma once

#include "forms/xfa/dom/node/node.h"

// A `barcodeDefinition` of the output device: how it prints one type, and which data. Without a
// node every answer is empty or false.
class XDCBarcode {
public:
    XDCBarcode() = default;
    explicit XDCBarcode(XFANode definition)
        : node_(std::move(definition))
    {
    }
    explicit operator bool() const { return static_cast<bool>(node_); }

    xqString getType() const { return textOf(XFATag::type); }
    // One that doesn't say is none of the three.
    bool isHardwareSupported() const { return textOf(XFATag::support) == "hardware"; }
    bool isSoftwareSupported() const { return textOf(XFATag::support) == "software"; }
    bool isUnsupported() const { return textOf(XFATag::support) == "none"; }

    std::optional<xqMeasurement> getMinModuleWidth() const;
    std::optional<xqMeasurement> getMaxModuleWidth() const;

    std::vector<xqString> getDataLengths() const; // ranges of bytes: "12", "14-20"
    // -1 for a range that is open there.
    static std::int64_t getRangeMin(const xqString& range);
    static std::int64_t getRangeMax(const xqString& range);
    bool isDataValid(const xqString& data) const; // by its length and its characters

private:
    xqString textOf(XFATag tag) const { return node_ ? node_->getText(tag) : xqString::getEmpty(); }

    XFANode node_;
};
