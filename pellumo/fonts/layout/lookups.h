#pragma once

#include "pellumo/api/opentype_layout.h"
#include "pellumo/fonts/layout/table_reader.h"

#include <array>
#include <bit>
#include <variant>

// The lookups of GSUB and GPOS after they were checked. A list that goes by a coverage has an item
// for each covered glyph, unless it says otherwise. Numbers are in font units.
namespace pellumo::fonts::layout {

using Numbers = std::vector<std::uint16_t>;

struct DeltaSubstitution {
    std::uint16_t delta;
};
struct SingleSubstitution {
    Numbers glyphs;
};
struct MultipleSubstitution {
    std::vector<std::vector<Glyph>> sequences;
};
struct AlternateSubstitution {
    std::vector<Numbers> alternates;
};
struct LigatureSubstitution {
    struct Ligature {
        std::uint16_t glyph;
        Numbers laterComponents;
    };
    std::vector<std::vector<Ligature>> sets;
};
struct ReverseSubstitution {
    std::vector<const GlyphMap*> backtrack;
    std::vector<const GlyphMap*> lookahead;
    Numbers glyphs;
};

// Contexts of every format, chained or not.
struct Context {
    // What the numbers of a rule are: glyphs, classes, or places in `coverages`.
    enum class Format { glyphs = 1, classes, coverages };
    struct Action {
        std::uint16_t inputIndex;
        std::uint16_t lookup;
    };
    struct Rule {
        Numbers backtrack;
        Numbers laterInput;
        Numbers lookahead;
        std::vector<Action> actions;
    };

    Format format;
    const GlyphMap* backtrackClasses = nullptr;
    const GlyphMap* inputClasses = nullptr;
    const GlyphMap* lookaheadClasses = nullptr;
    std::vector<const GlyphMap*> coverages;
    std::vector<std::vector<Rule>> ruleSets; // by coverage index or class, and may end early
};

struct Value {
    std::int16_t xPlacement = 0;
    std::int16_t yPlacement = 0;
    std::int16_t xAdvance = 0;
    std::int16_t yAdvance = 0;
};
struct ValuePair {
    Value first;
    Value second;
};
struct Point {
    std::int16_t x;
    std::int16_t y;
};
using Anchor = std::optional<Point>;

struct CommonAdjustment {
    Value value;
};
struct SingleAdjustment {
    std::vector<Value> values;
};
struct GlyphPairAdjustment {
    struct Pair {
        std::uint16_t secondGlyph;
        ValuePair values;
    };
    bool takesSecond;
    std::vector<std::vector<Pair>> sets; // each sorted
};
struct ClassPairAdjustment {
    bool takesSecond;
    const GlyphMap* firstClasses;
    const GlyphMap* secondClasses;
    std::size_t firstCount;
    std::size_t secondCount;
    std::vector<ValuePair> values;
};
struct CursiveAttachment {
    struct Anchors {
        Anchor entry;
        Anchor exit;
    };
    std::vector<Anchors> glyphs;
};
struct MarkAttachment {
    enum class Target { base, ligature, mark };
    struct Mark {
        std::uint16_t markClass;
        Anchor anchor;
    };

    Target target;
    const GlyphMap* targetCoverage;
    std::size_t classCount;
    std::vector<Mark> marks;
    std::vector<std::vector<Anchor>> targets; // each has `classCount` anchors a component
};

struct Subtable {
    const GlyphMap* coverage; // of the glyph at which it applies
    std::variant<DeltaSubstitution, SingleSubstitution, MultipleSubstitution, AlternateSubstitution,
        LigatureSubstitution, ReverseSubstitution, Context, CommonAdjustment, SingleAdjustment,
        GlyphPairAdjustment, ClassPairAdjustment, CursiveAttachment, MarkAttachment>
        rules;
};

// A quick set of glyphs, which may also hold some that were never added.
class GlyphFilter {
public:
    static constexpr Glyph size = 4096;

    void add(Glyph glyph)
    {
        const Glyph word = glyph % size / 64;
        words_[word] = wordAt(word) | std::uint64_t{1} << glyph % 64;
        usedWords_ |= std::uint64_t{1} << word;
    }
    bool mayHold(Glyph glyph) const { return wordAt(glyph % size / 64) >> glyph % 64 & 1; }
    bool mayMeet(const GlyphFilter& other) const
    {
        for (auto common = usedWords_ & other.usedWords_; common != 0; common &= common - 1) {
            if (const int word = std::countr_zero(common); words_[word] & other.words_[word])
                return true;
        }
        return false;
    }

private:
    std::uint64_t wordAt(Glyph word) const { return usedWords_ >> word & 1 ? words_[word] : 0; }

    // One is made for every syllable and feature, so the other words are not even cleared.
    std::uint64_t usedWords_ = 0;
    std::array<std::uint64_t, size / 64> words_;
};

struct LookupFlags {
    static constexpr std::uint16_t ignoreBases = 2;
    static constexpr std::uint16_t ignoreLigatures = 4;
    static constexpr std::uint16_t ignoreMarks = 8;
    static constexpr std::uint16_t useMarkSet = 0x10;

    std::uint16_t bits = 0; // the high byte is a mark attachment class
    std::uint16_t markSet = 0;
};

struct Lookup {
    LookupFlags flags;
    bool runsBackwards = false;
    GlyphFilter firstGlyphs;
    std::vector<Subtable> subtables;
};

// Without its malformed subtables.
Lookup readLookup(TableReader table, TpxLayoutStage stage, std::size_t lookupCount);

}
