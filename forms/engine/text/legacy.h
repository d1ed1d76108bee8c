#pragma once

#include <cstdint>

// Which behaviours of older documents a text keeps. Each of the bits 0 to 12 is on for the versions
// below a threshold of its own; bit 15 marks today's behaviour.
class xqTextLegacy {
public:
    static constexpr int currentVersion = 306;

    static constexpr int attrOfLineStart = 0; // a line's start has the attributes that follow it
    static constexpr int narrowListMarker = 5;
    static constexpr int lineFeedMarks = 8; // marks read as line feeds; U+2029 is a mere character
    static constexpr int fieldKeepsStart = 11; // a field doesn't begin a reader's first paragraph
    static constexpr int characterLineHeight = 12; // the line height is no paragraph attribute

    constexpr xqTextLegacy() = default;
    explicit constexpr xqTextLegacy(std::uint32_t word)
        : word_(word)
    {
    }
    static xqTextLegacy forVersion(int version)
    {
        xqTextLegacy legacy;
        legacy.setForVersion(version);
        return legacy;
    }

    std::uint32_t getWord() const { return word_; }
    bool has(int bit) const { return word_ >> bit & 1; }
    void set(int bit, bool on) { word_ = (word_ & ~(1U << bit)) | std::uint32_t{on} << bit; }

    void setForVersion(int version) // 3.3 is 303
    {
        constexpr int thresholds[]
            = {306, 303, 303, 302, 302, 301, 209, 209, 208, 208, 208, 205, 202};
        std::uint32_t bits = 0;
        for (int bit = 0; bit < 13; ++bit)
            bits |= std::uint32_t{version < thresholds[bit]} << bit;
        word_ = (word_ & ~versionBits) | (bits ? bits : current);
    }
    void setAll(int mode)
    {
        word_ = (word_ & ~versionBits) | (mode == 0 ? 0x7FF : mode == -1 ? 0x1FFF : current);
    }
    // Bit 13 and those from 19 on stay.
    void assign(const xqTextLegacy& other)
    {
        word_ = (word_ & ~sharedBits) | (other.word_ & sharedBits);
    }

    friend bool operator==(xqTextLegacy, xqTextLegacy) = default;

private:
    static constexpr std::uint32_t current = 0x8000;
    static constexpr std::uint32_t versionBits = 0xFDFFF;
    static constexpr std::uint32_t sharedBits = 0x7DFFF;

    std::uint32_t word_ = current;
};
