#pragma once

#include "forms/engine/shaping/types.h"

#include <span>
#include <string_view>

namespace shaping {

// Characters one after the other; a hyphen between two stands for all from the one to the other.
struct CodeSet {
    constexpr CodeSet(const char32_t* members = U"")
        : members_(members)
    {
    }

    bool holds(char32_t code) const;

private:
    std::u32string_view members_; // rising
};

// Digits, dandas and the signs that stand alone take no part in a syllable, and have `none`.
enum class IndicClass {
    none,
    consonant,
    subjoinedConsonant,
    independentVowel,
    vowelSign,
    halant,
    nukta,
    joiner,
    aboveModifier,
    tiryak,
    visarga,
    stressMark,
};

// 0 for a part that the sign doesn't have.
struct VowelParts {
    char32_t preBase = 0, belowBase = 0, aboveBase = 0, postBase = 0, fifth = 0;
};

struct SplitVowel {
    char32_t sign;
    VowelParts parts;
};

struct NuktaLetter {
    char32_t consonant, composed;
};

// What sets one Indic script apart from the others, as far as tables can say it.
struct IndicBlock {
    IndicClass getIndicClass(char32_t) const;
    VowelParts getVowelParts(char32_t sign) const;
    char32_t composeNukta(char32_t consonant, bool hasNukta) const;

    const char* name;
    ScriptCode script;
    Tag tag;
    char32_t ra = 0, halant = 0, nukta = 0;
    CodeSet ownLetters; // which don't stand alone

    CodeSet consonants, subjoinedConsonants, independentVowels;
    CodeSet aboveModifiers, tiryaks, visargas, stressMarks;
    CodeSet preBaseSigns, belowBaseSigns, aboveBaseSigns, postBaseSigns;
    std::span<const SplitVowel> splitSigns;

    CodeSet belowBaseConsonants, postBaseConsonants;
    std::span<const NuktaLetter> nuktaLetters;
    bool hasReph = false;
    bool hasRakar = false;
    bool borrowsDandas = true; // from Devanagari
    // The syllable's own features come first, so that the pre-base vowel can find its place.
    bool hasTwoPasses = false;
};

namespace blocks {
extern const IndicBlock devanagari, devanagari2, bengali, gurmukhi, gujarati, oriya, oriya2, tamil,
    telugu, kannada, malayalam, malayalam2, sinhala, tibetan, burmese;
}

}
