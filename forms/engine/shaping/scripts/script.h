#pragma once

#include "forms/engine/shaping/fenlix/fonts/font_records.h"

#include <optional>
#include <span>

namespace shaping {

class FenlixImpl;

// Where a mark goes when the font doesn't say.
enum class MarkPlacement {
    none,
    centred,
    leftOfBase,
    atLeftEdge,
    atRightEdge,
    rightOfBase,
    centredOnPen,
    custom,
};

// A writing system without rules of its own: one glyph for each character. It works for one engine,
// on that engine's current run.
class WRScript {
public:
    struct Flags {
        bool mayDropLigatures = true; // for tracking, or small capitals
        bool hasCapitals = false;
        bool movesMarksVertically = false;
        bool marksHaveNoAdvance = true;
        bool ignoresMarkOffsets = false;
    };
    using Digits = std::array<char32_t, 13>; // 0 to 9, percent, decimal and thousands separator
    using ComponentLocator = int (*)(FenlixImpl&, int mark);

    explicit WRScript(FenlixImpl& engine)
        : engine_(engine)
    {
    }
    WRScript(const WRScript&) = delete;
    virtual ~WRScript() = default;

    virtual const char* getName() const { return "Root"; }
    virtual ScriptCode getScriptCode() const { return ScriptCode::root; }
    virtual Tag getOpenTypeTag() const { return "DFLT"_tag; }
    FenlixImpl& getClient() const { return engine_; }
    const Flags& getFlags() const { return flags_; }

    // Whether a character of another script, or of none, may stand in a run of this one.
    virtual bool acceptsChar(char32_t) const;
    // Whether its neighbours have a say in a character's script.
    virtual bool isNeutralChar(char32_t) const;
    virtual bool isStandaloneChar(char32_t) const { return true; }
    virtual std::uint32_t getCharClass(char32_t) const { return 0; }
    virtual Digits getDigits(DigitSet) const;

    // Appends the glyphs of the characters from `position` on that belong together, and gives the
    // position after them. Nothing when they need the font that the engine's `nextFontChoice`
    // names.
    virtual std::optional<int> processCluster(int position, int glyphStart);
    virtual void applyDefaultFeatures();
    virtual void applyContextualForms(int /*first*/, int /*count*/, LanguageCode) { }
    virtual Tag getJoiningFeature(JoiningForm) const { return 0; }
    virtual void refineGlyphClasses(int /*first*/, int /*count*/) { }
    // Whether glyphs that are excluded from stretching stay so.
    virtual bool keepsUnstretchable() const { return false; }

    virtual std::span<const Tag> getPositioningFeatures() const;
    virtual ComponentLocator getComponentLocator() const;
    virtual std::uint32_t filterPlacementFlags(std::uint32_t flags) const { return flags; }
    virtual MarkPlacement getMarkPlacement(char32_t /*base*/, char32_t /*mark*/) const
    {
        return MarkPlacement::centred;
    }
    // Says whether this mark is attached.
    virtual bool placeMarkCustom(char32_t /*base*/, char32_t /*mark*/, bool /*previousIsAttached*/)
    {
        return false;
    }

protected:
    // The punctuation that Arabic, Hebrew and Greek text takes for its own.
    static bool isCommonPunctuation(char32_t);

    FenlixImpl& engine_;
    Flags flags_;
};

bool IsVariationSelector(char32_t);

// Which component of its ligature the base of a mark became.
int LocateLigatureComponent(FenlixImpl&, int mark);

}
