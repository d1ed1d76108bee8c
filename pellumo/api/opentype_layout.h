#pragma once

#include "pellumo/api/font_engine_handles.h"

#include <cstddef>
#include <cstdint>
#include <span>

// The font engine's layout call. It runs a font's OpenType lookups over glyphs that it doesn't own:
// it reads and edits them through callbacks.

// Four characters, the first in the highest byte.
using OpenTypeTag = std::uint32_t;

consteval OpenTypeTag operator""_tag(const char* text, std::size_t length)
{
    if (length != 4)
        throw "a tag has four characters";
    OpenTypeTag tag = 0;
    for (std::size_t i = 0; i < length; ++i)
        tag = tag << 8 | static_cast<unsigned char>(text[i]);
    return tag;
}

// For questions about a font's features: any script or language, and any feature.
inline constexpr OpenTypeTag anyScriptOrLanguage = 0;
inline constexpr OpenTypeTag anyFeature = "****"_tag;

enum class TpxGlyphClassValue : std::uint8_t { none, base, ligature, mark, component };

enum class TpxLayoutStage { substitution = 1, positioning = 2 };

struct TpxLayoutRequest {
    TpxLayoutStage stage = TpxLayoutStage::substitution;
    OpenTypeTag script = "DFLT"_tag;
    OpenTypeTag language = "dflt"_tag;
    std::span<const OpenTypeTag> features; // a tag may occur many times
    int glyphCount = 0;
};

// In ems, with y upwards.
struct TpxLayoutPoint {
    float x = 0;
    float y = 0;
};

// Glyphs are in logical order, and indices count from the run's first glyph as the run stands after
// all edits so far. A feature index is a place in the request's features, and stands for every
// place with the same tag.
class TpxLayoutCallbacks {
public:
    // Ids that the font doesn't have match nothing.
    virtual std::uint32_t glyph(int index) = 0;
    virtual void substitute(int index, std::uint32_t glyph) = 0;
    // By any number of glyphs, none included.
    virtual void substituteMultiple(int index, std::span<const std::uint32_t> glyphs) = 0;
    virtual void ligate(int start, int end, std::uint32_t glyph) = 0;
    // The glyphs between the components stay, behind the ligature.
    virtual void ligateListed(std::span<const int> indices, std::uint32_t glyph) = 0;
    // Which component of the ligature before it a mark belongs to, from 0.
    virtual int glyphClass(int) { return 0; }
    // A number that the run keeps with each glyph: how many were joined into it or made of it.
    virtual int components(int) { return 1; }
    virtual void setComponents(int /*index*/, int /*count*/) { }
    // Which alternate is wanted, from 1.
    virtual int featureValue(int /*index*/, int /*featureIndex*/) { return 1; }
    virtual void adjust(int index, TpxLayoutPoint placement, TpxLayoutPoint advance) = 0;
    // For a cursive join the anchors are the earlier glyph's exit and the later one's entry.
    virtual void attach(int staying, int moving, bool cursive, bool apply,
        TpxLayoutPoint stayingAnchor, TpxLayoutPoint movingAnchor)
        = 0;
    // Whether one range of these features holds all glyphs from first to last.
    virtual bool isInRange(int /*first*/, int /*last*/, std::span<const int> /*featureIndices*/)
    {
        return true;
    }

protected:
    ~TpxLayoutCallbacks() = default;
};

// Found by its name, like the font engine's other interfaces.
struct TpxLayoutInterface {
    static constexpr char name[] = "TpxLayoutInterface";

    // False when the font has none of the features.
    bool (*LayOut)(TpxFont font, const TpxLayoutRequest& request, TpxLayoutCallbacks& run);
    // False, and nothing is written, when the font has no classes.
    bool (*GetGlyphClasses)(
        TpxFont font, const std::uint32_t* glyphs, std::size_t count, TpxGlyphClassValue* classes);
    // Gives the number of features, and writes those that have room.
    std::size_t (*GetFeatureTags)(TpxFont font, OpenTypeTag script, OpenTypeTag language,
        OpenTypeTag* tags, std::size_t room);
};
