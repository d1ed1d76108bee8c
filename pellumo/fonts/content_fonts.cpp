#include "pellumo/fonts/content_fonts.h"

#include "pellumo/core/errors.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/font_program.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <functional>
#include <string>

namespace pellumo::fonts {

using namespace model;

namespace {

// Who keeps the character collections of CJK fonts.
constexpr std::string_view collectionRegistry = "Adobe";

class DictionaryWriter {
public:
    DictionaryWriter(CosDoc document, bool indirect)
        : document_{document}
        , dictionary_{cos::newDictionary(document, indirect, 8)}
    {
    }

    DictionaryWriter& name(const char* key, std::string_view value)
    {
        return object(key, cos::newName(document_, false, internAtom(value)));
    }
    DictionaryWriter& number(const char* key, std::int32_t value)
    {
        return object(key, cos::newInteger(document_, false, value));
    }
    DictionaryWriter& string(const char* key, std::string_view value)
    {
        return object(key,
            cos::newString(
                document_, false, value.data(), static_cast<std::int32_t>(value.size())));
    }
    DictionaryWriter& object(const char* key, CosObj value)
    {
        cos::putDictEntryString(dictionary_, key, value);
        return *this;
    }
    CosObj get() const { return dictionary_; }

private:
    CosDoc document_;
    CosObj dictionary_;
};

void append(CosObj array, CosObj value)
{
    cos::insertArrayItem(array, cos::getArrayLength(array), value);
}

// Measures an installed font in thousandths of the em.
class FaceMetrics {
public:
    explicit FaceMetrics(const InstalledFont& font)
        : face_{openFace(font.path, font.index)}
    {
        if (!face_ || face_->units_per_EM == 0)
            raiseError(errGeneral, ("can't read " + font.path).c_str());
        if (font.symbolic && face_->num_charmaps > 0)
            FT_Set_Charmap(face_.get(), face_->charmaps[0]);
    }

    std::int32_t scaled(long units) const
    {
        return static_cast<std::int32_t>(units * 1000 / face_->units_per_EM);
    }

    std::int32_t widthOfGlyph(FT_UInt glyph) const
    {
        if (FT_Load_Glyph(face_.get(), glyph, FT_LOAD_NO_SCALE) != 0)
            return 0;
        return scaled(face_->glyph->metrics.horiAdvance);
    }

    std::int32_t widthOf(char32_t character) const
    {
        return widthOfGlyph(FT_Get_Char_Index(face_.get(), character));
    }

    // The codes of a symbol font are either characters themselves or stand in a private area.
    std::int32_t widthOfSymbol(std::uint8_t code) const
    {
        constexpr char32_t symbolArea = 0xF000;
        const FT_UInt glyph = FT_Get_Char_Index(face_.get(), symbolArea + code);
        return glyph ? widthOfGlyph(glyph) : widthOf(code);
    }

    const FT_FaceRec_& face() const { return *face_; }
    const TT_OS2* os2() const
    {
        return static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face_.get(), FT_SFNT_OS2));
    }

private:
    Face face_;
};

CosObj newDescriptor(CosDoc document, const InstalledFont& font, const FaceMetrics& metrics)
{
    enum : std::int32_t { fixedPitch = 1, serif = 2, symbolic = 4, nonsymbolic = 32, italic = 64 };
    const FT_BBox& box = metrics.face().bbox;
    const TT_OS2* os2 = metrics.os2();
    const std::int32_t flags = (font.monospaced ? fixedPitch : 0) + (font.hasSerifs() ? serif : 0)
        + (font.symbolic ? symbolic : nonsymbolic) + (font.italic ? italic : 0);
    CosObj boxArray = cos::newArray(document, false, 4);
    for (long edge : {box.xMin, box.yMin, box.xMax, box.yMax})
        append(boxArray, cos::newInteger(document, false, metrics.scaled(edge)));
    return DictionaryWriter{document, true}
        .name("Type", "FontDescriptor")
        .name("FontName", atomName(font.name))
        .number("Flags", flags)
        .object("FontBBox", boxArray)
        .number("ItalicAngle", font.italic ? -12 : 0)
        .number("Ascent", metrics.scaled(metrics.face().ascender))
        .number("Descent", metrics.scaled(metrics.face().descender))
        .number("CapHeight", metrics.scaled(os2 && os2->version > 1 ? os2->sCapHeight : 0))
        .number("StemV", font.weight / 5)
        .get();
}

// One byte a character, in WinAnsiEncoding or the font's own.
CosObj newSimpleFont(CosDoc document, const InstalledFont& font)
{
    constexpr int firstCode = 32;
    const FaceMetrics metrics{font};
    CosObj widths = cos::newArray(document, true, 256 - firstCode);
    for (int code = firstCode; code < 256; ++code) {
        const auto byte = static_cast<std::uint8_t>(code);
        const std::int32_t width = font.symbolic
            ? metrics.widthOfSymbol(byte)
            : metrics.widthOf(decode(BaseEncoding::winAnsi, byte));
        append(widths, cos::newInteger(document, false, width));
    }
    const bool isTrueType = !isCFFFont(const_cast<FT_FaceRec_*>(&metrics.face()));
    DictionaryWriter dictionary{document, true};
    dictionary.name("Type", "Font")
        .name("Subtype", isTrueType ? "TrueType" : "Type1")
        .name("BaseFont", atomName(font.name))
        .number("FirstChar", firstCode)
        .number("LastChar", 255)
        .object("Widths", widths)
        .object("FontDescriptor", newDescriptor(document, font, metrics));
    if (!font.symbolic)
        dictionary.name("Encoding", "WinAnsiEncoding");
    return dictionary.get();
}

// [first [width ...] ...] for the runs of CIDs that aren't as wide as the default.
CosObj newCidWidths(CosDoc document, std::int32_t first, std::int32_t last,
    const std::function<std::int32_t(std::int32_t)>& widthOf)
{
    CosObj array = cos::newArray(document, false, 2);
    CosObj run = nullptr;
    for (std::int32_t cid = first; cid <= last; ++cid) {
        const std::int32_t width = widthOf(cid);
        if (width == 1000) {
            run = nullptr;
            continue;
        }
        if (!run) {
            run = cos::newArray(document, false, 8);
            append(array, cos::newInteger(document, false, cid));
            append(array, run);
        }
        append(run, cos::newInteger(document, false, width));
    }
    return array;
}

// Two or more bytes a character, by a CMap that leads to the glyphs themselves or to the font's
// character collection.
CosObj newCompositeFont(CosDoc document, const InstalledFont& font, std::string_view cmap)
{
    const FaceMetrics metrics{font};
    const bool isIdentity = cmap.starts_with("Identity");
    const bool isTrueType = !isCFFFont(const_cast<FT_FaceRec_*>(&metrics.face()));
    const CosObj widths = isIdentity
        ? newCidWidths(document, 0, static_cast<std::int32_t>(metrics.face().num_glyphs) - 1,
            [&](std::int32_t cid) { return metrics.widthOfGlyph(static_cast<FT_UInt>(cid)); })
        : newCidWidths(document, 1, 95, // the ASCII characters, in every collection
            [&](std::int32_t cid) { return metrics.widthOf(static_cast<char32_t>(cid + 0x1F)); });
    DictionaryWriter descendant{document, true};
    descendant.name("Type", "Font")
        .name("Subtype", isTrueType && isIdentity ? "CIDFontType2" : "CIDFontType0")
        .name("BaseFont", atomName(font.name))
        .object("CIDSystemInfo",
            DictionaryWriter{document, false}
                .string("Registry", collectionRegistry)
                .string("Ordering", isIdentity ? "Identity" : font.ordering)
                .number("Supplement", 0)
                .get())
        .number("DW", 1000)
        .object("W", widths)
        .object("FontDescriptor", newDescriptor(document, font, metrics));
    if (isTrueType && isIdentity)
        descendant.name("CIDToGIDMap", "Identity");
    CosObj descendants = cos::newArray(document, false, 1);
    append(descendants, descendant.get());
    return DictionaryWriter{document, true}
        .name("Type", "Font")
        .name("Subtype", "Type0")
        .name("BaseFont", std::string{atomName(font.name)}.append("-").append(cmap))
        .name("Encoding", cmap)
        .object("DescendantFonts", descendants)
        .get();
}

// Six capitals that tell this subset from others of the font.
std::string subsetTag(std::string_view program)
{
    std::string tag = "AAAAAA+";
    std::size_t hash = std::hash<std::string_view>{}(program);
    for (int i = 0; i < 6; ++i, hash /= 26)
        tag[static_cast<std::size_t>(i)] = static_cast<char>('A' + hash % 26);
    return tag;
}

}

PdfFont::~PdfFont()
{
    if (ownDocument)
        cos::closeDocument(ownDocument);
}

ContentFont newFontFromCosObj(CosObj font)
{
    if (!isFontDictionary(font))
        raiseError(errBadParameter, "a font dictionary was expected");
    auto* made = new PdfFont;
    made->dictionary = font;
    return made;
}

ContentFont newFontFromSysFont(
    SysFont font, ContentEncoding encoding, std::uint32_t flags, CosDoc document)
{
    const auto& installed = *static_cast<InstalledFont*>(font);
    auto made = std::make_unique<PdfFont>();
    if (!document)
        document = made->ownDocument = cos::newDocument();
    if (encoding) {
        const char* cmap = atomName(static_cast<CMapEncoding*>(encoding)->name);
        made->dictionary = newCompositeFont(document, installed, cmap);
        return made.release();
    }
    made->dictionary = newSimpleFont(document, installed);
    if (flags & embed)
        made->toEmbed = &installed;
    made->isSubset = (flags & subset) != 0;
    return made.release();
}

void finishFont(ContentFont font)
{
    auto& made = *static_cast<PdfFont*>(font);
    if (!made.toEmbed)
        return;
    const InstalledFont& installed = *std::exchange(made.toEmbed, nullptr);
    const std::string program = fontProgram(installed, made.isSubset);
    if (program.empty())
        raiseError(errGeneral, ("can't embed " + installed.path).c_str());
    const CosDoc document = cos::getObjectDoc(made.dictionary);
    const bool isTrueType = nameOf(entryOf(made.dictionary, "Subtype"_atom)) == "TrueType"_atom;
    DictionaryWriter attributes{document, false};
    attributes.name("Filter", "FlateDecode");
    if (isTrueType)
        attributes.number("Length1", static_cast<std::int32_t>(program.size()));
    else
        attributes.name("Subtype", "OpenType");
    const ByteStream bytes
        = support::openMemoryReadStream(program.data(), static_cast<std::uint32_t>(program.size()));
    const CosObj stream
        = cos::newStream(document, true, bytes, 0, true, attributes.get(), nullptr, -1);
    support::closeStream(bytes);
    const CosObj descriptor = fontDescriptor(made.dictionary);
    cos::putDictEntry(descriptor, isTrueType ? "FontFile2"_atom : "FontFile3"_atom, stream);
    if (made.isSubset) {
        const CosObj name = cos::newName(
            document, false, internAtom(subsetTag(program) + atomName(installed.name)));
        cos::putDictEntry(made.dictionary, "BaseFont"_atom, name);
        cos::putDictEntry(descriptor, "FontName"_atom, name);
    }
}

CosObj getFontCosObj(ContentFont font)
{
    return static_cast<PdfFont*>(font)->dictionary;
}

bool isFontEmbedded(ContentFont font)
{
    return isFontProgramEmbedded(getFontCosObj(font));
}

ContentEncoding newEncodingFromCMap(Atom name)
{
    if (name == Atom::none)
        return nullptr;
    auto* encoding = new CMapEncoding;
    encoding->name = name;
    return encoding;
}

std::uint32_t getSysFontCreateFlags(SysFont font, ContentEncoding encoding)
{
    constexpr std::uint32_t cannot = 0xFFFFFFFF;
    if (!encoding)
        return cannot;
    const std::string_view cmap = atomName(static_cast<CMapEncoding*>(encoding)->name);
    const std::string_view ordering = static_cast<InstalledFont*>(font)->ordering;
    const auto isFor = [&](std::string_view prefix, std::string_view collection) {
        return cmap.starts_with(prefix) && ordering == collection;
    };
    const bool canDo = cmap.starts_with("Identity") || isFor("UniJIS", "Japan1")
        || isFor("UniCNS", "CNS1") || isFor("UniGB", "GB1") || isFor("UniKS", "Korea1");
    return canDo ? 0 : cannot;
}

}
