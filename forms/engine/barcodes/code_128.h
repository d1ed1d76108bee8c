#pragma once

#include "forms/engine/barcodes/barcode.h"

// The data say what they mean by control sequences: "[CA]", "[CB]" and "[CC]", or "[SA]", "[SB]"
// and "[SC]", change the code set; "[SH]" is the shift, and "[F1]" to "[F3]" are the functions.
class xqBc128 : public xqBcVarWidth {
public:
    enum class CodeSet { a, b, c };

    bool isValidChar(char32_t character) const override;
    bool hasRoomForData() const override; // line ends may be lost
    bool filterText(std::u32string& text) const override;
    void stripControlSequences(std::u32string& text) const override;
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

protected:
    // Data that start in set C and end with half a pair get a zero.
    xqBc128(const xqString& data, CodeSet codeSet);

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    virtual bool startsWithFNC1() const { return false; }

    CodeSet codeSet_;
};

template <xqBc128::CodeSet codeSet, xqClassId id>
class xqBc128Variant final : public xqBcConcrete<xqBc128Variant<codeSet, id>, xqBc128, id> {
public:
    explicit xqBc128Variant(const xqString& data)
        : xqBcConcrete<xqBc128Variant, xqBc128, id>(data, codeSet)
    {
    }
};
using xqBc128A = xqBc128Variant<xqBc128::CodeSet::a, 19289>;
using xqBc128B = xqBc128Variant<xqBc128::CodeSet::b, 19279>;
using xqBc128C = xqBc128Variant<xqBc128::CodeSet::c, 19274>;

// UCC/EAN-128.
class xqBcUc128C final : public xqBcConcrete<xqBcUc128C, xqBc128, 19282> {
public:
    explicit xqBcUc128C(const xqString& data)
        : xqBcConcrete(data, CodeSet::c)
    {
    }

private:
    bool startsWithFNC1() const override { return true; }
};
