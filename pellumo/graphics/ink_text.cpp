/*
 * Tells for each glyph of a painted text which characters it stands for, out of the record of the
 * text where that has them and from the font otherwise.
 */
#include "pellumo/graphics/ink_text.h"

#include "pellumo/api/text_meaning.h"
#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/fonts/engine/interfaces.h"

namespace pellumo::graphics {

std::vector<std::u32string> readGlyphs(const Ink& text)
{
    static const auto* const texts = static_cast<const TpxNewTextInterface*>(
        fonts::findFontEngineInterface(TpxNewTextInterface::name));
    static const auto* const meanings = static_cast<const TpxTextMeaningInterface*>(
        fonts::findFontEngineInterface(TpxTextMeaningInterface::name));
    auto* const letters = const_cast<TpxTextRecord*>(text.letters.get());
    const TpxTextContents& contents = *texts->GetContents(letters);
    const TpxTextMeaning* const meaning = meanings->GetMeaning(letters);
    std::vector<std::u32string> said;
    for (std::size_t i = 0, start = 0; i < contents.count; ++i) {
        // Without a meaning, every glyph is left to its font.
        const std::size_t end = meaning ? meaning->ends[i] : TpxTextMeaning::asFontSays;
        if (end == TpxTextMeaning::asFontSays) {
            said.push_back(
                fonts::EngineFont::of(contents.font).charactersOf(contents.glyphs[i].glyph));
        } else {
            // A glyph whose end equals `start` gets an empty string: ends 2, 2, 3 over "fia" give
            // "fi", nothing and "a".
            said.emplace_back(meaning->characters + start, end - start);
            start = end;
        }
    }
    return said;
}

}
