#pragma once

#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/fonts/installed_fonts.h"

namespace pellumo::fonts {

// A font for page contents: a dictionary of some document, or one made of an installed font.
struct PdfFont final : ContentFontRecord {
    ~PdfFont() override;

    CosObj dictionary = nullptr;
    CosDoc ownDocument = nullptr; // closed with the font
    // Whose program goes into the dictionary when the font is finished; else null.
    const InstalledFont* toEmbed = nullptr;
    bool isSubset = false;
};

// A named CMap.
struct CMapEncoding final : ContentEncodingRecord {
    Atom name = Atom::none;
};

// What the creation flags of newFontFromSysFont ask for. The other bits change nothing here.
enum SysFontFlags : std::uint32_t { embed = 1, subset = 0x100 };

// The routines behind PDFEditRead and PDFEditWrite.
ContentFont newFontFromCosObj(CosObj font);
ContentFont newFontFromSysFont(
    SysFont font, ContentEncoding encoding, std::uint32_t flags, CosDoc document);
void finishFont(ContentFont font);
CosObj getFontCosObj(ContentFont font);
bool isFontEmbedded(ContentFont font);
ContentEncoding newEncodingFromCMap(Atom name);
std::uint32_t getSysFontCreateFlags(SysFont font, ContentEncoding encoding);

}
