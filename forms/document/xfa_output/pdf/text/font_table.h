#pragma once

#include "forms/engine/fonts/font_item.h"
#include "forms/fields/appearance/fonts/font_text_encoding.h"
#include "forms/fields/appearance/fonts/system_fonts.h"

#include <map>
#include <optional>
#include <string>

class PDFRDriverBase;

// What a font for page content is to be.
struct PDFFontRequest {
    const xqFontInstance& instance;
    xqString name; // PostScript's
    bool isBaseFont = false; // one that every viewer has
    EmbedMode embedding = EmbedMode::referenced;
    FontEncodingId encoding = FontEncodingId::latin1; // identity: texts are numbers of glyphs
};

// The fonts of a document's pages. Each is made once, and finished when all its texts are known.
class PDFFontTable {
public:
    explicit PDFFontTable(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }
    PDFFontTable(const PDFFontTable&) = delete;

    struct Font {
        ContentFont font = nullptr; // the table's
        std::string resourceName; // in the form's default resources
        EmbedMode embedding = EmbedMode::referenced;
        FontEncodingId encoding = FontEncodingId::latin1;
        // Of a font that may have been in the form already, whose codes nobody could choose.
        std::optional<FontTextEncoding> ownCodes;
    };
    // Null when the font can't be had, which is then logged once.
    const Font* resolveFont(const xqFontInstance& font);
    // At the end of a pass; raises OutputError::cannotFinishFonts. Later passes may show more with
    // the same fonts.
    void finishFonts();
    void releaseFontCache(); // at the end of the document
    void releaseOwnFonts() const; // from a document that stays open

    // The form's default resources, for fields

    void ensureDefaultFont(); // Helvetica
    // The colour's parts go from 0 to 1. Without a font nothing is written.
    void setDefaultAppearance(CosObj dictionary, const std::string& resourceName, double size,
        double red, double green, double blue);

private:
    struct Entry : Font {
        HeldContent<ContentFont> held;
        bool isOwn = false; // made here; others may be the fonts of fields
    };

    // Whether people may change the text that is set now.
    bool isValue() const;
    void chooseEncoding(PDFFontRequest& request) const;
    Entry makeFont(const PDFFontRequest& request);
    void addFormDefaultFont(const Font& font) const;

    PDFRDriverBase& driver_;
    std::map<std::string, Entry> entries_;
    std::map<std::pair<const xqFontItem*, bool>, const Entry*> known_; // by what isValue says
    bool hasDefaultFont_ = false;
};
