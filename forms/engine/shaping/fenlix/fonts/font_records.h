#pragma once

#include "forms/engine/shaping/types.h"

#include <array>
#include <memory>
#include <unordered_map>

namespace shaping {

// The codes that scripts give their glyphs. The last three are of the Syriac Alaph.
enum class JoiningForm : std::uint8_t {
    none,
    isolated,
    initial,
    medial,
    final,
    final2,
    final3,
    medial2
};

// A letter's glyph in each place of a word, or noGlyph.
struct GlyphForms {
    static constexpr JoiningForm all[]
        = {JoiningForm::isolated, JoiningForm::initial, JoiningForm::medial, JoiningForm::final};

    GlyphID& operator[](JoiningForm form) { return glyphs[static_cast<int>(form) - 1]; }
    GlyphID operator[](JoiningForm form) const { return glyphs[static_cast<int>(form) - 1]; }

    std::array<GlyphID, 4> glyphs{noGlyph, noGlyph, noGlyph, noGlyph};
};

struct CodeInfo {
    char32_t ch = 0;
    GlyphID glyph = noGlyph;
    GlyphID glyph2 = noGlyph;
    int formIndex = -1; // among the font's synthetic forms
};

struct GlyphInfo {
    enum Flag : std::uint16_t {
        classified = 1,
        joinsBackwards = 2,
        mark = 4,
        ligature = 8,
        faked = 0x10,
        formsResolved = 0x20,
        preBaseVowel = 0x40,
    };

    bool isMark() const { return flags & mark; }
    void setClassFlags(std::uint16_t added) { flags = (flags & ~(mark | ligature)) | added; }

    GlyphID glyph = noGlyph;
    std::uint16_t flags = 0;
    std::uint32_t markClass = 0;
    GlyphBox box; // in ems
    float advance = 0;
    GlyphForms forms;
};

// Records by number. They never move, since making one makes others while it is in use.
template <class Record> class RecordMap {
public:
    Record* find(std::uint32_t key) const
    {
        if (key < 0x10000) {
            const auto& page = pages_[key >> 8];
            return page ? (*page)[key & 0xFF].get() : nullptr;
        }
        const auto found = others_.find(key);
        return found == others_.end() ? nullptr : found->second.get();
    }

    // A record that is there already stays.
    Record& add(std::uint32_t key, const Record& record)
    {
        if (key < 0x10000 && !pages_[key >> 8])
            pages_[key >> 8] = std::make_unique<Page>();
        auto& stored = key < 0x10000 ? (*pages_[key >> 8])[key & 0xFF] : others_[key];
        if (!stored)
            stored = std::make_unique<Record>(record);
        return *stored;
    }

private:
    using Page = std::array<std::unique_ptr<Record>, 256>;

    std::array<std::unique_ptr<Page>, 256> pages_;
    std::unordered_map<std::uint32_t, std::unique_ptr<Record>> others_;
};

}
