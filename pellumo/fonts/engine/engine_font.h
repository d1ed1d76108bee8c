#pragma once

#include "pellumo/api/font_engine.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/fonts/installed_fonts.h"
#include "pellumo/fonts/layout/opentype_layout.h"
#include "pellumo/fonts/standard_fonts.h"

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace pellumo::fonts {

// A font of the font engine. Its program is opened when something is first asked that the catalogue
// doesn't know; when that fails, the question raises the engine's error.
class EngineFont final : public TpxFontRecord {
public:
    // The widths of a standard font go before the program's.
    explicit EngineFont(Counted<InstalledFont> source, const StandardFont* standard = nullptr);
    ~EngineFont() override;

    // The bytes of the programs from documents that all fonts hold together.
    static inline std::size_t embeddedBytes = 0;

    static EngineFont& of(TpxFont font) { return *static_cast<EngineFont*>(font); }

    InstalledFont& source() const { return *source_; }
    const char* name() const;
    const char* styleName();
    TpxTechnology technology() const;
    TpxFontType type();
    std::uint32_t permissions();
    const std::string& nameRecord(std::uint16_t id); // in UTF-8; empty when the font has none
    const std::vector<TpxCodePage>& codePages();
    std::vector<TpxcmapInfo> cmaps();
    TpxHorizontalMetrics horizontalMetrics();
    TpxBox fontBox(); // in thousandths of the em
    bool isEmbedded() const { return !source_->embeddedProgram.empty(); }

    FT_FaceRec_* face();
    OpenTypeLayout& layout();
    int unitsPerEm();
    std::uint32_t glyphCount();

    // 0, the missing glyph, when the font has none.
    TpxGlyphID glyphOfCharacter(char32_t character);
    TpxGlyphID glyphOfVariation(char32_t character, char32_t selector);
    std::vector<char32_t> variationSelectors(char32_t character);
    // What a glyph stands for, be it a ligature; empty when nobody knows.
    std::u32string charactersOf(TpxGlyphID glyph);
    TpxGlyphID glyphOfOwnCode(std::uint8_t code);
    TpxGlyphID glyphOfSubtableCode(int platform, int encoding, std::uint8_t code);

    // In the units of the em. They raise for a glyph that the font hasn't or can't read.
    double advance(TpxGlyphID glyph, TpxDirection direction);
    TpxBox box(TpxGlyphID glyph); // growing upwards

    // The font for page contents, made once.
    ContentFont contentFont();

private:
    std::vector<TpxCodePage> findCodePages();
    std::string table(OpenTypeTag tag); // empty when the font has none
    TpxGlyphID mapCharacter(char32_t character);
    TpxGlyphID glyphOfName(std::string_view name);

    Counted<InstalledFont> source_;
    const StandardFont* standard_;
    Face face_;
    std::optional<OpenTypeLayout> layout_;
    std::unordered_map<TpxGlyphID, char32_t> characters_; // empty until they are asked for
    std::map<std::uint16_t, std::string> nameRecords_;
    std::optional<std::vector<TpxCodePage>> codePages_;
    Counted<ContentFontRecord> contentFont_;
};

}
