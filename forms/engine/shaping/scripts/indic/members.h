#pragma once

#include "forms/engine/shaping/scripts/indic/indic_script.h"

namespace shaping {

class WRDevanagariScript : public WRIndicScript {
public:
    explicit WRDevanagariScript(FenlixImpl&, const IndicBlock& = blocks::devanagari);

    bool isNeutralChar(char32_t) const override;

private:
    bool formsReph(const IndicNode&) const override;
    void findBaseConsonant() override;
    void writeSyllable() override;
};

// An independent vowel carries consonants here, as a consonant does.
class WRBengaliScript final : public WRIndicScript {
public:
    explicit WRBengaliScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::bengali)
    {
    }

private:
    void parseSyllable() override;
    void takeConsonant() override;
    bool isRa(char32_t) const override;
    bool formsReph(const IndicNode&) const override;
    bool takeJoinerAfterConsonant(IndicNode&) override;
    bool continuesAfterHalant(IndicNode&) override;
    void findBaseConsonant() override;
    bool takesPostBaseForm(const IndicNode&) const override;
    bool takesBelowBaseForm(const IndicNode&) const override;
    bool isPassedOver(const IndicNode&) const override;
    bool formsTaConjunct(char32_t consonant);
    bool isAtWordStart() const;
    void writeSyllable() override;
    void addSyllableFeatures() override;
};

class WRGurmukhiScript final : public WRIndicScript {
public:
    explicit WRGurmukhiScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::gurmukhi)
    {
    }

private:
    bool takesPostBaseForm(const IndicNode&) const override;
    bool takesBelowBaseForm(const IndicNode&) const override;
    void writeSyllable() override;
};

class WRGujaratiScript final : public WRIndicScript {
public:
    explicit WRGujaratiScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::gujarati)
    {
    }

private:
    void writeSyllable() override;
};

class WROriyaScript : public WRIndicScript {
public:
    explicit WROriyaScript(
        FenlixImpl& engine, const IndicBlock& block = blocks::oriya, int nodeValue = 1)
        : WRIndicScript(engine, block, nodeValue)
    {
    }

private:
    void writeSyllable() override;
    void addSyllableFeatures() override;
};

// Fonts of the second model expect the halant in front of a consonant that hangs on another.
class WROriyaScript2 final : public WROriyaScript {
public:
    explicit WROriyaScript2(FenlixImpl& engine)
        : WROriyaScript(engine, blocks::oriya2, featureOn)
    {
    }

private:
    void writeSyllable() override;
    void emitNode(IndicNode&, bool isLast) override;
};

class WRTamilScript final : public WRIndicScript {
public:
    explicit WRTamilScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::tamil)
    {
    }

private:
    void writeSyllable() override;
};

// The first consonant is the base, or the one after a joiner, and the others go below it.
class WRSouthIndicScript : public WRIndicScript {
protected:
    WRSouthIndicScript(FenlixImpl&, const IndicBlock&, std::size_t maxBelowBase);

    // Under "akhn", with the halant behind them.
    bool formsConjunct(char32_t first, char32_t second);
    bool formsConjunctWithBase();

private:
    bool continuesAfterHalant(IndicNode&) override;
    void findBaseConsonant() override;

    std::size_t maxBelowBase_;
};

class WRKannadaScript final : public WRSouthIndicScript {
public:
    explicit WRKannadaScript(FenlixImpl& engine)
        : WRSouthIndicScript(engine, blocks::kannada, 3)
    {
    }

private:
    bool formsReph(const IndicNode&) const override;
    bool hasSpecialPostPart() const;
    void writeSyllable() override;
    void writeHalantSyllable() override;
};

class WRTeluguScript final : public WRSouthIndicScript {
public:
    explicit WRTeluguScript(FenlixImpl& engine)
        : WRSouthIndicScript(engine, blocks::telugu, SIZE_MAX)
    {
    }

private:
    bool takeJoinerAfterConsonant(IndicNode&) override;
    bool hasSpecialPostPart() const;
    void writePreBaseConsonants();
    void writeSyllable() override;
};

// A rakar goes in front of its consonant.
class WRMalayalamScript : public WRIndicScript {
public:
    explicit WRMalayalamScript(FenlixImpl& engine, const IndicBlock& block = blocks::malayalam)
        : WRIndicScript(engine, block, featureOn)
    {
    }

protected:
    // Where it is written.
    int startNode(const IndicNode&);
    // For a consonant that is written from `first` on, with its halant; adds its joiner.
    void finishNode(const IndicNode&, int first, bool isLast);

private:
    void findBaseConsonant() override;
    int getVowelTarget() const override { return vowelTarget_; }
    void emitNode(IndicNode&, bool isLast) override;
    void writeSyllable() override;
    void writeHalantSyllable() override;

    std::size_t conjunctStart_ = 0; // of the conjunct that the base ends
    int vowelTarget_ = 0;
};

class WRMalayalamScript2 final : public WRMalayalamScript {
public:
    explicit WRMalayalamScript2(FenlixImpl& engine)
        : WRMalayalamScript(engine, blocks::malayalam2)
    {
    }

private:
    void emitNode(IndicNode&, bool isLast) override;
};

// Consonants join only where a joiner asks for it, so they keep their order and their halants.
class WRSinhaleseScript final : public WRIndicScript {
public:
    explicit WRSinhaleseScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::sinhala)
    {
    }

private:
    void takeConsonant() override;
    bool formsReph(const IndicNode& ra) const override { return ra.zwjAfterHalant; }
    bool takeJoinerAfterConsonant(IndicNode&) override;
    bool continuesAfterHalant(IndicNode&) override;
    void findBaseConsonant() override;
    void emitNode(IndicNode&, bool isLast) override;
    void writeReph(int value) override;
    void writeSyllable() override;
    void addSyllableFeatures() override;
    int getVowelTarget() const override;
};

// A syllable is a head letter with the letters that are stacked under it.
class WRTibetanScript final : public WRIndicScript {
public:
    explicit WRTibetanScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::tibetan)
    {
    }

    void applyDefaultFeatures() override;
    std::span<const Tag> getPositioningFeatures() const override;

private:
    void parseSyllable() override;
    void findBaseConsonant() override;
    void writeSyllable() override;
    void addSyllableFeatures() override;
};

// Knows the encoding before Unicode 5.1 only.
class WRBurmeseScript final : public WRIndicScript {
public:
    explicit WRBurmeseScript(FenlixImpl& engine)
        : WRIndicScript(engine, blocks::burmese)
    {
    }

    std::span<const Tag> getPositioningFeatures() const override;

private:
    void emitNode(IndicNode&, bool isLast) override;
    void writeSyllable() override;
    void writeHalantSyllable() override;
};

}
