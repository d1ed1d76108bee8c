/*
 * Turns a font request, whose name, encoding and embedding are already settled, into a font object
 * of the PDF being written. A base font is made from its name alone. For others the installed font
 * is looked up, an encoding is made from a CMap or from glyph names, and both go to the PDF
 * library with flags for the embedding.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/appearance/fonts/code_page_encodings.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pdf_edit_private.h"

using enum FontEncodingId;

namespace {

// Names only the glyphs that differ from a base encoding. The four code pages lay their names over
// WinAnsiEncoding, while latin1 ends in the default case with no names, and so gets plain
// WinAnsiEncoding.
HeldContent<ContentEncoding> newCodeEncoding(const PDFFontRequest& request)
{
    GlyphNames glyphs{};
    switch (request.encoding) {
    case latin2:
        glyphs = GetCodePageGlyphNames("WinCP1250"_atom);
        break;
    case cyrillic:
        glyphs = GetCodePageGlyphNames("WinCP1251"_atom);
        break;
    case greek:
        glyphs = GetCodePageGlyphNames("WinCP1253"_atom);
        break;
    case turkish:
        glyphs = GetCodePageGlyphNames("WinCP1254"_atom);
        break;
    case macRoman: {
        constexpr std::size_t euroSign = 0xDB; // which older readers take for a currency sign
        glyphs[euroSign] = "Euro";
        return HeldContent<ContentEncoding>{
            PDFEditWrite.newEncoding("MacRomanEncoding"_atom, glyphs.data())};
    }
    // No encoding object is made here, and createFont hands the null on to the library.
    case fontSpecific:
        return nullptr;
    default:
        break;
    }
    return HeldContent<ContentEncoding>{
        PDFEditWrite.newEncoding("WinAnsiEncoding"_atom, glyphs.data())};
}

// What the font is embedded with. One with codes always has all letters that these can show.
std::uint32_t flagsOf(const PDFFontRequest& request)
{
    // A subset takes the default case and gets 1 + 2 + 0x100 = 0x103, a whole font gets 1, and a
    // referenced one gets 4.
    enum : std::uint32_t { embedded = 1, shownGlyphs = 2, notEmbedded = 4, codedGlyphs = 0x100 };
    switch (request.embedding) {
    case EmbedMode::referenced:
        return notEmbedded;
    case EmbedMode::whole:
        return embedded;
    default:
        return embedded | shownGlyphs | codedGlyphs;
    }
}

}

HeldContent<ContentFont> PDFRDriverBase::createFont(const PDFFontRequest& request)
{
    const CosDoc document = getCosDocument();
    // This comes before the search for an installed font, because a base font needn't be
    // installed. One that isn't latin1 is made without a named encoding.
    if (request.isBaseFont)
        return HeldContent<ContentFont>{PDFEditWrite.newFont(AtomOfName(request.name),
            request.encoding == latin1 ? "WinAnsiEncoding"_atom : Atom::none, document)};

    const HeldContent<SysFont> installed{
        PDFEditPrivate.sysFontFromEngineFont(request.instance.getFontInfo()->getFont())};
    if (!installed)
        raise(xqMessage(OutputError::fontNotInstalled, request.name));
    HeldContent<ContentEncoding> encoding;
    if (request.encoding == identity || IsCJKFontEncoding(request.encoding)) {
        const xqString& map = FindFontEncodingById(request.encoding)->cmapName;
        encoding.reset(PDFEditWrite.newEncodingFromCMap(AtomOfName(map)));
        constexpr std::uint32_t cannot = 0xFFFFFFFF;
        // The library is asked first whether this font can be made with the CMap. If not, the log
        // also names the CMap, while the raised message names only the font.
        if (PDFEditWrite.getSysFontCreateFlags(installed.get(), encoding.get()) == cannot) {
            log(xqMessage(OutputError::fontLacksEncoding, request.name).substituteString(map), 6);
            raise(xqMessage(OutputError::cannotAddFont, request.name));
        }
    } else {
        encoding = newCodeEncoding(request);
    }
    return HeldContent<ContentFont>{PDFEditWrite.newFontFromSysFont(
        installed.get(), encoding.get(), flagsOf(request), document)};
}
