/*
 * Declares the retail barcodes, which share padding, check digit and module width in one base
 * class and differ in their Shape and their render method. The module count in a Shape must match
 * what render adds, because moduleForWidth divides the wanted width by it.
 */
#pragma once

#include "forms/engine/barcodes/barcode.h"

// The retail codes. Short data get zeros in front; of long data only the first digits are encoded.
class xqBcEanUpc : public xqBcVarWidth {
public:
    bool isValidChar(char32_t character) const override;
    // One digit more than dataDigits is let through, so EAN-13 takes up to 13.
    bool hasRoomForData() const override; // with or without their check digit
    bool filterText(std::u32string& text) const override;
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

protected:
    struct Shape {
        double barHeight; // in inches
        std::size_t dataDigits;
        int modules; // with the room for digits beside the bars
    };
    xqBcEanUpc(bool hasCheck, const xqString& data, const Shape& shape);

private:
    Shape shape_;
};

class xqBcEan8 : public xqBcEanUpc {
protected:
    // 67 modules are 3 + 28 + 5 + 28 + 3, without margins.
    xqBcEan8(bool hasCheck, const xqString& data)
        : xqBcEanUpc(hasCheck, data, {0.67, 7, 67})
    {
    }
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
};

class xqBcEan13 : public xqBcEanUpc {
protected:
    // 107 modules are a left margin of 12 and the 95 of the symbol.
    xqBcEan13(bool hasCheck, const xqString& data)
        : xqBcEanUpc(hasCheck, data, {0.97, 12, 107})
    {
    }
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
};

class xqBcUpc : public xqBcEanUpc {
protected:
    // 119 modules are 95 and a margin of 12 on both sides.
    xqBcUpc(bool hasCheck, const xqString& data)
        : xqBcEanUpc(hasCheck, data, {0.97, 11, 119})
    {
    }
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
};

template <class Code, xqClassId id>
class xqBcEanUpcCheck final : public xqBcConcrete<xqBcEanUpcCheck<Code, id>, Code, id> {
public:
    explicit xqBcEanUpcCheck(const xqString& data)
        : xqBcConcrete<xqBcEanUpcCheck, Code, id>(true, data)
    {
    }
};
using xqBcEan8Check = xqBcEanUpcCheck<xqBcEan8, 19285>;
using xqBcEan13Check = xqBcEanUpcCheck<xqBcEan13, 19273>;
using xqBcUpcCheck = xqBcEanUpcCheck<xqBcUpc, 19271>;
