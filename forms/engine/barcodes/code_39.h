#pragma once

#include "forms/engine/barcodes/barcode.h"

// Lower-case letters are printed as they are and encoded as capitals. It has no widths until it is
// given some.
class xqBc39 final : public xqBcConcrete<xqBc39, xqBcVarWidth, 19292> {
public:
    xqBc39(bool hasCheck, const xqString& data, const xqMeasurement& barHeight);

    bool isValidChar(char32_t character) const override;
    bool filterText(std::u32string& text) const override;
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
};
