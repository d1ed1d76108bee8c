#pragma once

#include "forms/engine/graphics/clusters.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/fenlix/record_buffer.h"

#include <string_view>

namespace shaping {

// What a glyph of a shaped line was made of.
struct GlyphSource {
    xqGfxIndexSet characters; // rising, and at least one
    std::uint64_t group = 0; // shared by the glyphs that replaced a syllable; 0 for none
    bool isOneOfSeveral = false;
};

// One for each glyph that the log has made of the text. A character whose glyph is gone belongs to
// a neighbour's.
RecordBuffer<GlyphSource> TraceGlyphSources(const EditLog& log, std::u32string_view text);

}
