/*
 * Cuts a font down to the glyphs that are kept, by means of HarfBuzz, and returns the bytes to put
 * into a PDF file. The bytes of an embedded program are preferred to the file on disk; they become
 * a blob, a face and a cut face in turn, from which the whole file or its CFF table alone is
 * copied out. The smart pointers give every HarfBuzz object back on each return, and the result
 * owns its bytes.
 */
#include "pellumo/fonts/font_program.h"

#include <hb-subset.h>
#include <memory>

namespace pellumo::fonts {
namespace {

template <auto destroy> struct Destroy {
    void operator()(auto* object) const { destroy(object); }
};
using Blob = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using HarfBuzzFace = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;
using SubsetInput = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;

}

std::string fontProgram(const InstalledFont& font, const KeptGlyphs& kept)
{
    const std::string& embedded = font.embeddedProgram;
    // The blob borrows the embedded bytes and has no callback to free them, so the font must keep
    // its program unchanged until the result is copied.
    const Blob file{embedded.empty()
            ? hb_blob_create_from_file(font.path.c_str())
            : hb_blob_create(embedded.data(), static_cast<unsigned>(embedded.size()),
                HB_MEMORY_MODE_READONLY, nullptr, nullptr)};
    const FontProgram kind = font.attributes().program;
    // A bare CFF program has no tables to cut it by.
    if (hb_face_count(file.get()) == 0)
        return kind == FontProgram::cff || kind == FontProgram::cidCff ? embedded : std::string{};
    const HarfBuzzFace face{hb_face_create(file.get(), static_cast<unsigned>(font.index))};
    const SubsetInput input{hb_subset_input_create_or_fail()};
    if (!input)
        return {};
    hb_set_t* characters = hb_subset_input_unicode_set(input.get());
    hb_set_t* glyphs = hb_subset_input_glyph_set(input.get());
    for (const char32_t character : kept.characters)
        hb_set_add(characters, character);
    for (const std::uint32_t glyph : kept.glyphs)
        hb_set_add(glyphs, glyph);
    // Inverting two empty sets fills them, which keeps everything. Left empty, they would drop
    // nearly all glyphs.
    if (kept.characters.empty() && kept.glyphs.empty()) {
        hb_set_invert(characters);
        hb_set_invert(glyphs);
    }
    // A CID-keyed program goes on knowing its glyphs by their CIDs, which are their old numbers.
    const bool needsOldNumbers = !kept.glyphs.empty() && kind != FontProgram::cidCff;
    // With old numbers retained, glyph 36 stays 36 though those before it are dropped, so codes
    // already written as glyph numbers still reach it.
    hb_subset_input_set_flags(input.get(),
        HB_SUBSET_FLAGS_GLYPH_NAMES
            | (needsOldNumbers ? HB_SUBSET_FLAGS_RETAIN_GIDS : HB_SUBSET_FLAGS_DEFAULT));
    // Layout tables serve nobody in a PDF file.
    hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (hb_tag_t tag : {HB_TAG('G', 'S', 'U', 'B'), HB_TAG('G', 'P', 'O', 'S'),
             HB_TAG('G', 'D', 'E', 'F'), HB_TAG('M', 'A', 'T', 'H')})
        hb_set_add(dropped, tag);
    // A face without glyphs isn't given to the subsetter and counts as a failed cut.
    const HarfBuzzFace cut{hb_face_get_glyph_count(face.get()) > 0
            ? hb_subset_or_fail(face.get(), input.get())
            : nullptr};
    // A damaged one that a document has brought stays there as it is.
    if (!cut && embedded.empty())
        return {};
    hb_face_t* const result = cut ? cut.get() : face.get();
    const Blob program{kind == FontProgram::trueType
            ? hb_face_reference_blob(result)
            : hb_face_reference_table(result, HB_TAG('C', 'F', 'F', ' '))};
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(program.get(), &length);
    return {bytes, length};
}

}
