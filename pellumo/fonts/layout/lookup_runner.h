#pragma once

#include "pellumo/fonts/layout/layout_tables.h"

namespace pellumo::fonts::layout {

struct FontFacts {
    const GlyphDefinitions& definitions;
    Glyph glyphCount;
    float emsPerUnit;
};

// Runs lookups over the glyphs of one layout call. Whatever the lookups say, it ends: when its
// steps are spent, the glyphs stay as they are by then.
class LookupRunner {
public:
    LookupRunner(FontFacts font, LayoutTable& table, TpxLayoutCallbacks& run, int glyphCount);

    // Once over the run, where the ranges of these features allow it.
    void run(std::size_t lookupIndex, std::span<const int> featureIndices);

private:
    static constexpr int maxNesting = 16;
    static constexpr int maxInputLength = 64;
    static constexpr int nowhere = -1;

    // Where the glyphs of a matched input are.
    struct Input {
        std::array<int, maxInputLength> positions;
        int length = 0;

        int last() const { return positions[length - 1]; }
    };

    // A glyph that a subtable covers.
    struct Place {
        int position;
        Glyph glyph;
        const GlyphMap& coverage;
        std::size_t coverageIndex;
        LookupFlags flags;
    };

    // Each gives the position to go on from, or `nowhere` when it doesn't apply.
    int apply(const Lookup&, int position, Glyph);
    int apply(const DeltaSubstitution&, const Place&);
    int apply(const SingleSubstitution&, const Place&);
    int apply(const MultipleSubstitution&, const Place&);
    int apply(const AlternateSubstitution&, const Place&);
    int apply(const LigatureSubstitution&, const Place&);
    int apply(const ReverseSubstitution&, const Place&);
    int apply(const Context&, const Place&);
    int apply(const CommonAdjustment&, const Place&);
    int apply(const SingleAdjustment&, const Place&);
    int apply(const GlyphPairAdjustment&, const Place&);
    int apply(const ClassPairAdjustment&, const Place&);
    int apply(const CursiveAttachment&, const Place&);
    int apply(const MarkAttachment&, const Place&);
    int applyActions(std::span<const Context::Action>, Input&);
    int substitute(int position, Glyph);
    int adjust(int position, Value);
    int adjustPair(int first, int second, const ValuePair&, bool takesSecond);

    // The nearest glyph in that direction that the flags don't pass over.
    int neighbour(int position, int direction, LookupFlags);
    template <class Items, class Matches>
    bool matchInput(const Place&, const Items& later, Matches, Input&);
    template <class Items, class Matches>
    bool matchContext(int from, int direction, LookupFlags, const Items&, Matches);
    int baseBefore(int mark);
    int findMarkTarget(MarkAttachment::Target, const Place&);
    bool isInRange(int first, int last) { return run_.isInRange(first, last, featureIndices_); }
    bool step() { return --stepsLeft_ > 0; }
    TpxLayoutPoint toEms(int x, int y) const;

    FontFacts font_;
    LayoutTable& table_;
    TpxLayoutCallbacks& run_;
    std::span<const int> featureIndices_;
    int count_;
    std::int64_t maxCount_;
    std::int64_t stepsLeft_;
    int nesting_ = 0;
    GlyphFilter glyphsSeen_;
    int lastMark_ = nowhere, lastBase_ = nowhere; // for baseBefore
};

}
