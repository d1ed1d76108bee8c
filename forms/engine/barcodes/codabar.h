#pragma once

#include "forms/engine/barcodes/barcode.h"

// Data that bring no start or stop character get "a" and "b". There is no check character.
class xqBcCodabr final : public xqBcConcrete<xqBcCodabr, xqBcVarWidth, 19268> {
public:
    explicit xqBcCodabr(const xqString& data);

    bool isValidChar(char32_t character) const override;
    bool filterText(std::u32string& text) const override;
    xqMeasurement moduleForWidth(const xqMeasurement&, std::uint32_t, double) const override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    std::u32string getAcceptedData() const;
};
