// Runs all features of a font file's GDEF, GSUB and GPOS over some glyphs. A good seed is in
// pellumo/fonts/layout/testdata.
//
// Needs: pellumo/fonts/layout

#include "pellumo/fonts/layout/testing.h"

#include <cmath>
#include <cstdlib>

// Lays out one fixed run of glyphs in two separate passes, substitution and positioning, by the
// tables of the input, and aborts if a result has a glyph number of 56 or more or a horizontal
// place that isn't finite.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    constexpr std::uint32_t glyphCount = 56;
    hb_blob_t* file = hb_blob_create(reinterpret_cast<const char*>(bytes),
        static_cast<unsigned>(size), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* face = hb_face_create(file, 0);
    pellumo::fonts::OpenTypeLayout layout(pellumo::fonts::readLayoutTables(face), 1000, glyphCount);
    hb_face_destroy(face);
    hb_blob_destroy(file);

    const auto features = layout.featureTags(anyScriptOrLanguage, anyScriptOrLanguage);
    for (const auto stage : {TpxLayoutStage::substitution, TpxLayoutStage::positioning}) {
        // Made anew for each stage, so positioning starts from the glyphs below and not from what
        // substitution left.
        pellumo::fonts::PlainRun run;
        for (const std::uint32_t glyph : {24, 1, 2, 3, 4, 25, 1, 53, 2, 54, 55, 27, 53, 1, 1, 2})
            run.items.push_back({glyph});
        run.layOut(layout, stage, features);
        for (const auto& item : run.items) {
            // A NaN or an infinity in either term carries into the sum, so one test covers both.
            if (item.glyph >= glyphCount || !std::isfinite(item.offset.x + item.extraAdvance))
                std::abort();
        }
    }
    return 0;
}
