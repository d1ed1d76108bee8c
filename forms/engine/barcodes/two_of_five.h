#pragma once

#include "forms/engine/barcodes/barcode.h"

class xqBcDrawWidth;

// The codes in which two of a digit's five elements are wide.
class xqBc25 : public xqBcVarWidth {
public:
    bool isValidChar(char32_t character) const override;
    std::u32string computeCheckText(std::u32string_view digits) const override;

protected:
    xqBc25(bool hasCheck, const xqString& data);

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    virtual void addSymbol(xqBcDrawWidth& drawer, std::u32string_view digits) const = 0;
};

// Industrial: only the bars differ.
class xqBc25Ind : public xqBc25 {
public:
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

protected:
    using xqBc25::xqBc25;

private:
    void addSymbol(xqBcDrawWidth&, std::u32string_view) const override;
};

// Interleaved: one digit in the bars, and the next in the spaces between them.
class xqBc25Int : public xqBc25 {
public:
    bool filterText(std::u32string& text) const override;
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

protected:
    using xqBc25::xqBc25;

private:
    void addSymbol(xqBcDrawWidth&, std::u32string_view) const override;
};

// Matrix: a digit in three bars and two spaces.
class xqBc25Mtx : public xqBc25 {
public:
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

protected:
    using xqBc25::xqBc25;

private:
    void addSymbol(xqBcDrawWidth&, std::u32string_view) const override;
};

template <class Code, bool check, xqClassId id>
class xqBc25Variant final : public xqBcConcrete<xqBc25Variant<Code, check, id>, Code, id> {
public:
    explicit xqBc25Variant(const xqString& data)
        : xqBcConcrete<xqBc25Variant, Code, id>(check, data)
    {
    }
};
using xqBc25IndCheck = xqBc25Variant<xqBc25Ind, true, 19254>;
using xqBc25IndNoCheck = xqBc25Variant<xqBc25Ind, false, 19253>;
using xqBc25IntCheck = xqBc25Variant<xqBc25Int, true, 19257>;
using xqBc25IntNoCheck = xqBc25Variant<xqBc25Int, false, 19258>;
using xqBc25MtxCheck = xqBc25Variant<xqBc25Mtx, true, 19255>;
using xqBc25MtxNoCheck = xqBc25Variant<xqBc25Mtx, false, 19256>;
