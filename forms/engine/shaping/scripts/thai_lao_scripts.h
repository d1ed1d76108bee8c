#pragma once

#include "forms/engine/shaping/scripts/simple_scripts.h"

namespace shaping {

// Writes a consonant with its marks in one step. The vowel AM comes apart: its circle goes over the
// consonant, under any tone mark, and its AA follows.
class WRSouthEastAsianScript : public WRNamedScript {
public:
    std::optional<int> processCluster(int position, int glyphStart) override;
    MarkPlacement getMarkPlacement(char32_t, char32_t) const override
    {
        return MarkPlacement::none;
    }

protected:
    // Vowel letters, digits and punctuation all just end a cluster.
    enum class CharClass { other, consonant, mark, am };

    using WRNamedScript::WRNamedScript;

    virtual CharClass getClusterClass(char32_t) const = 0;
    virtual char32_t adjustBaseForMark(char32_t base, char32_t /*mark*/) const { return base; }
    virtual char32_t getAmUpperPart(char32_t base) const = 0;
    // What is written for a mark or for AM. `hasUpperMark` says whether one is there already.
    virtual char32_t getClusterMark(char32_t base, char32_t mark, bool& hasUpperMark) const = 0;

private:
    CharClass ClassifyClusterChar(int position);
    void write(char32_t code, int position);
};

// Fonts without mark positioning have shifted and lowered marks in the private use area.
class WRThaiScript final : public WRSouthEastAsianScript {
public:
    explicit WRThaiScript(FenlixImpl& engine);

private:
    enum class Variant { low, highLeft, lowLeft };

    CharClass getClusterClass(char32_t) const override;
    char32_t adjustBaseForMark(char32_t base, char32_t mark) const override;
    char32_t getAmUpperPart(char32_t base) const override;
    char32_t getClusterMark(char32_t base, char32_t mark, bool& hasUpperMark) const override;
    // The mark itself where the font doesn't need that variant, or hasn't it.
    char32_t getMarkVariant(char32_t mark, Variant) const;
};

class WRLaotianScript final : public WRSouthEastAsianScript {
public:
    explicit WRLaotianScript(FenlixImpl& engine);

private:
    CharClass getClusterClass(char32_t) const override;
    char32_t getAmUpperPart(char32_t) const override { return 0x0ECD; }
    char32_t getClusterMark(char32_t base, char32_t mark, bool& hasUpperMark) const override;
};

}
