#pragma once

#include "forms/document/xfa_output/pdf/text/font_table.h"
#include "forms/engine/graphics/clusters.h"

#include <optional>
#include <vector>

struct XFATextRun;

// Where a text begins, in points and upwards, and how it is turned.
struct PDFTextPlace {
    double x = 0, y = 0;
    double cosine = 1, sine = 0;
};

// Makes text elements that say what readers are to find and copy: glyphs that stand for anything
// but their own characters have it beside them.
class PDFTextWriter {
public:
    explicit PDFTextWriter(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }

    void forget() { clusters_ = nullptr; } // whatever a pass has left open

    // What the next runs are made of.
    void setLine(std::u32string_view text)
    {
        line_ = text;
        lastCluster_.reset();
    }
    void setClusters(const xqGfxClusterList& clusters) { clusters_ = &clusters; } // of the next run

    // Null when the font can't be had.
    HeldContent<ContentElement> makeElement(const XFATextRun& run, const PDFTextPlace& place);

private:
    class Output;

    // Glyphs with what they stand for, one after the other.
    struct GlyphText {
        struct Shown {
            std::uint32_t glyph;
            std::size_t textEnd; // where the text of the next one begins
            char32_t own = 0; // the character that the glyph is made for, where it is another one
            bool isContinued = false; // the text is that of the glyph before
        };
        std::vector<Shown> glyphs;
        std::u32string text;
    };
    GlyphText readGlyphs(const XFATextRun& run, const xqGfxClusterList* clusters);
    void findOwnCharacter(GlyphText::Shown& shown, const xqFontInstance& font, char32_t text) const;
    // By glyph, whether its text has to stand beside it.
    std::vector<bool> tellFont(
        const PDFFontTable::Font& font, const xqFontInstance& instance, const GlyphText& shown);
    void writeGlyphs(Output& output, const PDFFontTable::Font& font, const xqFontInstance& instance,
        const GlyphText& shown);
    void writeSpacedWords(Output& output, const PDFFontTable::Font& font,
        const xqFontInstance& instance, const GlyphText& shown);
    void writeCodes(Output& output, const PDFFontTable::Font& font, const xqFontInstance& instance,
        std::u32string_view text);
    bool writeInOtherFont(Output& output, const xqFontInstance& instance, char32_t character);

    PDFRDriverBase& driver_;
    std::u32string line_;
    const xqGfxClusterList* clusters_ = nullptr;
    std::optional<std::size_t> lastCluster_; // where it begins in the line
};
