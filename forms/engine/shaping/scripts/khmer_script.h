#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/scripts/simple_scripts.h"

#include <string>

namespace shaping {

// Writes each syllable in the order it is drawn in, and has the font form it.
class WRKhmerScript final : public WRNamedScript {
public:
    explicit WRKhmerScript(FenlixImpl& engine);

    std::optional<int> processCluster(int position, int glyphStart) override;
    std::span<const Tag> getPositioningFeatures() const override;
    ComponentLocator getComponentLocator() const override;
    std::uint32_t filterPlacementFlags(std::uint32_t) const override;
    bool isStandaloneChar(char32_t) const override;

private:
    struct Entry {
        enum Role { plain, subscript, splitVowel, shifter };

        char32_t code;
        Role role = plain;
    };

    void parse();
    // The next character, when it is of one of these classes and the font is the right one for it.
    std::optional<char32_t> take(unsigned classes);
    bool takeEntry(unsigned classes, Entry::Role role = Entry::plain);
    void takeCoengFollower();
    void writeSyllable(int glyphStart);

    int next_ = 0;
    std::vector<Entry> entries_;
    char32_t preBaseVowel_ = 0;
    bool coengRo_ = false;
    bool needsBase_ = false; // none was written since the start of the text or a space
    std::u32string written_;
    FeatureRangeList ranges_;
    EditLog discardedLog_;
};

}
