#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/strikes.h"

#include <string>
#include <unordered_map>

namespace shaping {

class FenlixImpl;

// Puts a syllable together in queues, and has the font apply one group of features after the other.
// Works on the engine's current run, and allocates only while its lists grow.
class IndicProcessor {
public:
    // A request lists them in this order.
    enum Feature : std::uint32_t {
        nukt = 1 << 0,
        akhn = 1 << 1,
        rphf = 1 << 2,
        pref = 1 << 3,
        abvf = 1 << 4,
        blwf = 1 << 5,
        pstf = 1 << 6,
        half = 1 << 7,
        vatu = 1 << 8,
        pres = 1 << 9,
        abvs = 1 << 10,
        blws = 1 << 11,
        psts = 1 << 12,
        haln = 1 << 13,
        clig = 1 << 14,
        init = 1 << 15,
        cfar = 1 << 16,
        cjct = 1 << 17,
        rkrf = 1 << 18,
    };

    // The classes that the processor knows. The script's `getCharClass` has more.
    static constexpr std::uint32_t unclassified = 0, endOfInput = 1, zwj = 3, foreign = 0x12,
                                   zwnj = 0x103;

    struct Node {
        bool isJoiner() const { return charClass == zwj || charClass == zwnj; }

        char32_t code = 0;
        GlyphID glyph = noGlyph;
        std::uint32_t charClass = endOfInput;
        std::uint32_t featureMask = 0; // the features that may touch it
    };

    // Where there is no node it gives the end of input, and pushing that does nothing.
    class InternalQueue {
    public:
        using Predicate = bool (*)(const Node&);

        void clear() { nodes_.clear(); }
        bool isEmpty() const { return nodes_.empty(); }
        int size() const { return static_cast<int>(nodes_.size()); }
        Node front() const { return isEmpty() ? Node() : nodes_.front(); }
        Node back(int skipped = 0) const
        {
            return skipped < size() ? nodes_.rbegin()[skipped] : Node();
        }
        void pushFront(Node);
        void pushBack(Node);
        Node popFront();
        Node popBack();
        void markAll(std::uint32_t mask);

        void prependAllTo(InternalQueue&);
        void appendAllTo(InternalQueue&);
        void prependReversedTo(InternalQueue&);
        void appendReversedTo(InternalQueue&);
        // The nodes behind the last one that it holds for go in front of the other's.
        void moveBackUntil(InternalQueue&, Predicate);
        // The nodes before the first one that it holds for go behind the other's.
        void moveFrontUntil(InternalQueue&, Predicate);

    private:
        friend IndicProcessor;

        std::vector<Node> nodes_;
    };

    // The characters of the run, as far as the current font shows them.
    class InputQueue {
    public:
        explicit InputQueue(FenlixImpl& engine)
            : engine_(engine)
        {
        }

        void startInput(int index, std::uint32_t featureMask);
        const Node& front() const { return current_; }
        Node popFront();
        int getCurrentIndex() const { return currentIndex_; } // of the front node
        int getCountRead() const { return currentIndex_ - startIndex_; }
        // For a character that is not in the text.
        Node makeNode(char32_t code) const;

    private:
        void readNext();

        FenlixImpl& engine_;
        int startIndex_ = 0;
        int currentIndex_ = 0;
        std::uint32_t defaultFeatureMask_ = 0;
        Node current_;
    };

    // Appends glyphs to the line.
    class OutputQueue {
    public:
        explicit OutputQueue(FenlixImpl& engine)
            : engine_(engine)
        {
        }

        void pushBack(const Node&);
        void takeAll(InternalQueue&);

    private:
        FenlixImpl& engine_;
    };

    explicit IndicProcessor(FenlixImpl& engine)
        : input(engine)
        , output(engine)
        , engine_(engine)
    {
    }

    // Afterwards there is a node for each glyph. A ligature keeps that of its first component.
    void applyIndicFeatures(InternalQueue&, std::uint32_t featureBits);
    // One group after the other. A text has few syllables that differ, so the outcome is kept: the
    // groups must be the same in every call.
    void formSyllable(InternalQueue&, std::initializer_list<std::uint32_t> featureGroups);
    // Whether the feature changes their number.
    bool probe(Feature, std::initializer_list<Node>);

    InputQueue input;
    OutputQueue output;

private:
    void findRanges(std::span<const Node>, std::uint32_t featureBits);

    FenlixImpl& engine_;
    InternalQueue probeQueue_;
    std::vector<Node> formed_;
    FeatureRangeList ranges_;
    StrikeBuffer strikes_;
    std::u32string key_; // font, language and nodes
    std::unordered_map<std::u32string, std::vector<Node>> knownSyllables_;
};

}
