#pragma once

#include "forms/engine/barcodes/barcode.h"

// POSTNET. Data with fewer digits than are required get zeros behind them.
class xqBcPostal : public xqBcVarHeight {
public:
    bool isValidChar(char32_t character) const override;
    bool hasRoomForData() const override { return areValidChars(getUngroupedData()); }
    bool filterText(std::u32string& text) const override;
    std::u32string computeCheckText(std::u32string_view digits) const override;
    void resetDimensions() final;

protected:
    xqBcPostal(const xqString& data, std::size_t requiredDigits);

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;

    std::size_t requiredDigits_;
};

template <std::size_t digits, xqClassId id>
class xqBcZipVariant final : public xqBcConcrete<xqBcZipVariant<digits, id>, xqBcPostal, id> {
public:
    explicit xqBcZipVariant(const xqString& data)
        : xqBcConcrete<xqBcZipVariant, xqBcPostal, id>(data, digits)
    {
    }
};
using xqBcZip = xqBcZipVariant<0, 19286>;
using xqBcZip4 = xqBcZipVariant<9, 19287>;
using xqBcZipDpbc = xqBcZipVariant<11, 19288>;

// The four-state code of the United Kingdom. Its check character is always encoded and never
// printed. Like those of Australia and Japan, a copy has the standard heights.
class xqBcRM4scc final : public xqBcConcrete<xqBcRM4scc, xqBcVarHeight, 19294> {
public:
    xqBcRM4scc(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
        const xqMeasurement& spaceWidth);
    xqBcRM4scc(const xqBcRM4scc& other);

    bool isValidChar(char32_t character) const override;
    bool hasRoomForData() const override { return areValidChars(getUngroupedData()); }
    void resetDimensions() override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    void resetHeights();
};

// Eight digits of sorting code and, in the two customer formats, what fits behind them. Measuring
// and drawing raise `unencodable` for a character that has no bars.
class xqBcAusPost final : public xqBcConcrete<xqBcAusPost, xqBcVarHeight, 19293> {
public:
    enum class Format { standard, customer2, customer3, replyPaid };
    enum class CustomerTable { numeric, character };
    static constexpr std::uint16_t unencodable = 18441;

    xqBcAusPost(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
        const xqMeasurement& spaceWidth, Format format, CustomerTable customerTable);
    xqBcAusPost(const xqBcAusPost& other);

    bool isValidChar(char32_t character) const override;
    bool hasRoomForData() const override;
    void resetDimensions() override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    std::string encodeData() const;
    void resetHeights();

    Format format_;
    CustomerTable customerTable_;
};

// Always 67 bars, with room for 20 digits and hyphens; a capital takes the room of two. It prints
// no text.
class xqBcJapanPost final : public xqBcConcrete<xqBcJapanPost, xqBcVarHeight, 19299> {
public:
    xqBcJapanPost(bool hasCheck, const xqString& data, const xqMeasurement& barWidth,
        const xqMeasurement& spaceWidth);
    xqBcJapanPost(const xqBcJapanPost& other);

    bool isValidChar(char32_t character) const override;
    bool filterText(std::u32string& text) const override; // whether it is valid; changes nothing
    void resetDimensions() override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    void resetHeights();
};

// Intelligent Mail: 20 digits of tracking code, then 0, 5, 9 or 11 of routing code. Other data draw
// nothing and measure zero.
class xqBcUSPostImb final : public xqBcConcrete<xqBcUSPostImb, xqBcVarHeight, 19298> {
public:
    xqBcUSPostImb(bool hasCheck, const xqString& data, const xqMeasurement& barAndSpaceWidth);

    bool isValidChar(char32_t character) const override;
    bool hasRoomForData() const override;
    bool filterText(std::u32string& text) const override; // whether it is valid; changes nothing
    void resetDimensions() override;

private:
    xqBcSize render(xqGfxEnv*, const xqMeasurement&, std::uint32_t) const override;
    void resetHeights();
};
