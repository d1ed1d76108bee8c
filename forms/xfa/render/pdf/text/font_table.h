#pragma once

#include "forms/appearance/fonts/system_fonts.h"
#include "forms/engine/fonts/font_instance.h"

#include <map>
#include <string>

class PDFRDriverBase;

// What a font for page content is to be.
struct PDFFontRequest {
    // also: the creation flags
    enum Flags : std::uint32_t {
        embedded = 0x1,
        subset = 0x2,
        notEmbedded = 0x4,
        byGlyphs = 0x8, // texts are numbers of glyphs
        tagged = 0x40,
        cjk = 0x80,
        wholeProgram = 0x100,
    };

    const xqFontInstance& instance;
    xqString name; // PostScript's
    bool isBaseFont = false; // one that every viewer has
    std::uint32_t flags = 0; // set by whoever makes the font
};

// The fonts of a document's pages. Each is made once, and finished when all its texts are known.
class PDFFontTable {
public:
    explicit PDFFontTable(PDFRDriverBase& driver);
    ~PDFFontTable();
    PDFFontTable(const PDFFontTable&) = delete;

    struct Font {
        ContentFont font = nullptr; // the table's
        std::string resourceName; // in the form's default resources
        std::uint32_t flags = 0;
    };
    // Null when the font can't be had. Raises 12585, 12586 and 12605.
    const Font* resolveFont(const xqFontInstance& font);
    void finishFonts(); // at the end of a pass; raises 12582
    void releaseFontCache(); // at the end of the document

    // The form's default resources, for fields
    void ensureDefaultFont(); // once for each driver
    // The colour's parts go from 0 to 1. Without a font nothing is written.
    void setDefaultAppearance(CosObj dictionary, const std::string& resourceName, double size,
        double red, double green, double blue);

private:
    struct Entry : Font {
        HeldContent<ContentFont> held;
        bool isFinished = false;
    };

    PDFRDriverBase& driver_;
    std::map<std::string, Entry> entries_; // also: fontCache
    bool hasDefaultFont_ = false;
};
