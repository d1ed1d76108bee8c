#pragma once

#include "forms/engine/shaping/scripts/indic/members.h"
#include "forms/engine/shaping/scripts/indic/processor.h"

namespace shaping {

// Forms the glyphs of a syllable first, a feature at a time, and appends them when they are done.
class WRDevanagariScript2 final : public WRDevanagariScript {
public:
    explicit WRDevanagariScript2(FenlixImpl& engine)
        : WRDevanagariScript(engine, blocks::devanagari2)
        , processor_(engine)
    {
    }

    std::optional<int> processCluster(int position, int glyphStart) override;
    std::uint32_t getCharClass(char32_t) const override;

private:
    using Node = IndicProcessor::Node;

    struct Consonants {
        int count = 0;
        bool mayHaveReph = false;
        bool endsWithRa = false;
        bool hasCompleteBase = false;
    };

    // Gives the position that it was given when the character is not of the script.
    int processClusterWithQueues(int position);
    // The next character if it is of one of these, and the end of input otherwise.
    Node takeClass(std::uint32_t first, std::uint32_t second = IndicProcessor::unclassified);
    Node takeGroup(std::uint32_t first, std::uint32_t second = IndicProcessor::unclassified);
    Consonants readConsonants();
    void setAsideRephAndTrail(Consonants);
    bool keepsVisibleVirama(const Node& last, bool endsWithRa);
    void findBaseGroup(bool endsWithRa);
    void placeSigns(bool hasCompleteBase);

    IndicProcessor processor_;
    // All are empty between syllables.
    IndicProcessor::InternalQueue syllableQueue_;
    IndicProcessor::InternalQueue rephQueue_;
    IndicProcessor::InternalQueue leadQueue_; // up to the last virama that stays visible
    IndicProcessor::InternalQueue trailQueue_; // a final ra or virama
};

}
