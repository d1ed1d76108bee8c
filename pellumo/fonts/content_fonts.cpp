/*
 * Makes fonts for page contents from a name, an existing dictionary or an installed font, and
 * completes the last kind once its text is known. A caller makes the font, has what it shows
 * recorded by noteShownText or getActualTextSpans, and calls finishFont, which describes the
 * glyphs and attaches the font program where embedding was asked for. All of this works on the one
 * PdfFont behind the handle: its sets of shown characters and glyphs grow, and finishedGlyphs
 * tells whether they have grown since the last time. Fonts with two-byte codes can be finished
 * again, while a simple font gives up its installed font at the first finish.
 */
#include "pellumo/fonts/content_fonts.h"

#include "pellumo/core/errors.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/font_program.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/encodings.h"

#include <functional>
#include <string>

namespace pellumo::fonts {

using namespace model;

namespace {

// The high byte comes first: the bytes 01 2C are glyph 300. The caller has to make sure that index
// + 1 is still inside the codes.
std::uint16_t glyphAt(std::string_view codes, std::size_t index)
{
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(codes[i]); };
    return static_cast<std::uint16_t>(byte(index) << 8 | byte(index + 1));
}

// Six capitals that tell this subset from others of the font.
std::string subsetTag(std::string_view program)
{
    std::string tag = "AAAAAA+";
    std::size_t hash = std::hash<std::string_view>{}(program);
    // The letters are the digits of the hash in base 26, lowest first, so a hash of 27 gives
    // "BBAAAA+". The plus sign at the end is not touched.
    for (int i = 0; i < 6; ++i, hash /= 26)
        tag[static_cast<std::size_t>(i)] = static_cast<char>('A' + hash % 26);
    return tag;
}

void prefixName(CosObj dictionary, Atom key, std::string tag)
{
    tag += atomName(nameOf(entryOf(dictionary, key)));
    cos::putDictEntry(
        dictionary, key, cos::newName(cos::getObjectDoc(dictionary), false, internAtom(tag)));
}

// `distinction` is something that no other subset of the font has.
void nameAsSubset(CosObj font, std::string_view distinction)
{
    // The font, its descriptor and its descendant have to carry the same tag, so it is made once
    // for all of them.
    const std::string tag = subsetTag(distinction);
    prefixName(font, "BaseFont"_atom, tag);
    prefixName(fontDescriptor(font), "FontName"_atom, tag);
    if (const CosObj descendant = descendantFont(font); !isNull(descendant))
        prefixName(descendant, "BaseFont"_atom, tag);
}

std::string requireProgram(const InstalledFont& installed, const KeptGlyphs& kept)
{
    std::string program = fontProgram(installed, kept);
    if (program.empty())
        raiseError(errGeneral, ("can't embed " + installed.path).c_str());
    return program;
}

bool isTrueType(const InstalledFont& installed)
{
    return installed.attributes().program == FontProgram::trueType;
}

// By the characters for which the font itself has them.
void tellUntoldGlyphs(PdfFont& font)
{
    if (font.untoldGlyphs.empty())
        return;
    const GlyphTexts known = textsOfGlyphs(*font.toFinish);
    for (const std::uint16_t glyph : font.untoldGlyphs) {
        // A glyph for which the font has no character still gets an entry, with an empty text.
        // Without one it would be missing from the count and from the subset.
        const auto found = known.find(glyph);
        font.shownGlyphs.try_emplace(
            glyph, found == known.end() ? std::u32string{} : found->second);
    }
    font.untoldGlyphs.clear();
}

// One font may serve all fields of a form, of which each adds some glyphs. So the program isn't
// made before somebody reads it, as who saves the document does.
void finishGlyphFont(PdfFont& font)
{
    // This has to come first, because it adds to shownGlyphs, whose size decides below whether
    // there is anything to do.
    tellUntoldGlyphs(font);
    const std::size_t count = font.shownGlyphs.size();
    // Before the first finish the optional is empty, which differs even from a count of 0. So a
    // font that showed nothing is still described once.
    if (font.finishedGlyphs == count)
        return;
    // Has to be read before the next line overwrites the count.
    const bool wasSubset = font.finishedGlyphs.value_or(0) > 0;
    font.finishedGlyphs = count;
    const InstalledFont& installed = *font.toFinish;
    // When no glyph was shown, all that the installed font has a text for are described, and the
    // name gets no tag.
    describeGlyphs(
        font.dictionary, installed, count == 0 ? textsOfGlyphs(installed) : font.shownGlyphs);
    if (!font.isEmbedded)
        return;
    // The tag goes in front of the name that is there, so a second round would add a second tag.
    // The object number serves as the distinction because the program does not exist yet, and it
    // stays the same however many glyphs follow.
    if (count > 0 && !wasSubset)
        nameAsSubset(font.dictionary, std::to_string(cos::getObjectNumber(font.dictionary)));
    KeptGlyphs kept;
    for (const auto& [glyph, text] : font.shownGlyphs)
        kept.glyphs.insert(glyph);
    // The function given to putProgram may run after this font is gone, so it holds its own
    // reference to the installed font. A Counted can't be copied into it, but a shared_ptr can,
    // and that drops the one reference when the last copy goes.
    const std::shared_ptr<InstalledFont> source = hold(font.toFinish.get());
    putProgram(
        font.dictionary, [=] { return requireProgram(*source, kept); }, isTrueType(installed));
}

// Whole CJK fonts are too large for a document. One that nothing was shown with is only named: who
// fills in a form may need any character of it.
void finishCollectionFont(PdfFont& font)
{
    const std::size_t count = font.characters.size();
    // Unlike in finishGlyphFont, never finished counts as finished with 0 here, so a font without
    // shown characters returns at this point.
    if (!font.isEmbedded || font.finishedGlyphs.value_or(0) == count)
        return;
    font.finishedGlyphs = count;
    const std::shared_ptr<InstalledFont> source = hold(font.toFinish.get());
    // The description has to come before the program, since it yields the glyphs that the program
    // must keep.
    const KeptGlyphs kept{.glyphs = describeCharacters(font.dictionary, *source, font.characters)};
    nameAsSubset(font.dictionary, std::to_string(cos::getObjectNumber(font.dictionary)));
    putProgram(
        font.dictionary, [=] { return requireProgram(*source, kept); }, isTrueType(*source));
}

std::set<char32_t> charactersOf(const SimpleEncoding& encoding)
{
    std::set<char32_t> characters;
    for (int code = 0; code < 256; ++code)
        characters.insert(encoding.character(static_cast<std::uint8_t>(code)));
    characters.erase(0);
    // Some names mean a Greek letter to one program and a sign that looks like it to another.
    for (const auto& [letter, sign] :
        {std::pair{U'\u0394', U'\u2206'}, {U'\u03A9', U'\u2126'}, {U'\u03BC', U'\u00B5'}})
        if (characters.contains(letter) || characters.contains(sign))
            characters.insert({letter, sign});
    return characters;
}

}

PdfFont::~PdfFont()
{
    // A font that was made without a document has its dictionary in this one, so the dictionary
    // must not be used after the font is deleted.
    if (ownDocument)
        cos::closeDocument(ownDocument);
}

void noteShownText(PdfFont& font, std::string_view codes)
{
    if (font.hasUnicodeCodes) {
        constexpr std::int32_t bigEndian = 0;
        const std::u16string text = decodeUnicode(codes, bigEndian);
        for (std::size_t at = 0; at < text.size();) {
            char32_t character = text[at++];
            // The values D800 to DBFF, shifted by 10, are 0x36. The pair D83D DE00 gives 0x10000 +
            // (0x3D << 10 | 0x200), which is 1F600. A first half at the very end of the text is
            // noted as it stands.
            if (character >> 10 == 0x36 && at < text.size()) // and the second of a pair
                character = 0x10000 + ((character & 0x3FF) << 10 | (text[at++] & 0x3FF));
            font.characters.insert(character);
        }
    }
    // Glyphs of a whole font are not noted here, since a count above 0 would make finishGlyphFont
    // cut a subset.
    if (!font.hasGlyphCodes || font.isWhole)
        return;
    for (std::size_t i = 0; i + 1 < codes.size(); i += 2)
        if (const std::uint16_t glyph = glyphAt(codes, i); !font.shownGlyphs.contains(glyph))
            font.untoldGlyphs.insert(glyph);
}

TextExtent measureText(PdfFont& font, std::string_view codes)
{
    const HostFontMetrics metrics = getFontMetrics(fontFromCosObj(font.dictionary));
    const CosObj descriptor = fontDescriptor(font.dictionary);
    // A Fixed of 800 thousandths becomes 0.8.
    const auto inEms = [](Fixed thousandths) { return thousandths / (1000.0 * fixedOne); };
    TextExtent extent;
    extent.count = codes.size() / (font.hasGlyphCodes || font.hasUnicodeCodes ? 2 : 1);
    extent.top = inEms(fixedOr(entryOf(descriptor, "Ascent"_atom), metrics.boundingBox.top));
    extent.bottom = inEms(fixedOr(entryOf(descriptor, "Descent"_atom), metrics.boundingBox.bottom));
    if (font.hasGlyphCodes) {
        // The new glyphs are gathered first, so that the installed font is asked once for all of
        // them, and not again for those that glyphWidths already has.
        std::set<std::uint16_t> unknown;
        for (std::size_t i = 0; i + 1 < codes.size(); i += 2)
            if (!font.glyphWidths.contains(glyphAt(codes, i)))
                unknown.insert(glyphAt(codes, i));
        // A font with glyph codes still has toFinish here, even after it was finished:
        // newFontFromSysFont sets both, and finishGlyphFont doesn't give it up.
        if (!unknown.empty())
            font.glyphWidths.merge(widthsOfGlyphs(*font.toFinish, unknown));
        // Relies on an entry for each glyph, as at() throws for one that is missing. Widths of 500
        // and 250 add up to 0.75.
        for (std::size_t i = 0; i + 1 < codes.size(); i += 2)
            extent.width += font.glyphWidths.at(glyphAt(codes, i)) / 1000.0;
    } else {
        if (!font.codeWidths)
            font.codeWidths = std::make_unique<WidthReader>(font.dictionary);
        extent.width = static_cast<double>(font.codeWidths->widthOf(codes)) / fixedOne;
    }
    return extent;
}

ContentFont newFont(Atom name, Atom encoding, CosDoc document)
{
    auto* made = new PdfFont;
    if (!document)
        document = made->ownDocument = cos::newDocument();
    made->dictionary = cos::newDictionary(document, true, 4);
    const auto put = [&](Atom key, Atom value) {
        cos::putDictEntry(made->dictionary, key, cos::newName(document, false, value));
    };
    put("Type"_atom, "Font"_atom);
    put("Subtype"_atom, "Type1"_atom);
    put("BaseFont"_atom, name);
    if (encoding != Atom::none)
        put("Encoding"_atom, encoding);
    return made;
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
    auto& installed = *static_cast<InstalledFont*>(font);
    // Owned here until the last line, so that an exception on the way also closes the document
    // that may have been made for it.
    auto made = std::make_unique<PdfFont>();
    if (!document)
        document = made->ownDocument = cos::newDocument();
    const auto* known = static_cast<FontEncoding*>(encoding);
    // The encoding decides what a code is: without a CMap it is one byte of a simple encoding,
    // with an Identity CMap a glyph number of two bytes, and with another CMap it is read as
    // UTF-16.
    if (!known || known->cmap == Atom::none) {
        const SimpleEncoding simple = known ? known->simple : SimpleEncoding{};
        made->dictionary = newSimpleFont(document, installed, simple);
        made->isEmbedded = (flags & embed) != 0;
        // The subset of a simple font is settled now, by what its encoding can reach and not by
        // what is shown later.
        if ((flags & subset) && installed.mayBeSubset() && !installed.symbolic)
            made->characters = charactersOf(simple);
    } else if (const std::string_view cmap = atomName(known->cmap); cmap.starts_with("Identity")) {
        made->dictionary = newGlyphFont(document, installed, cmap);
        made->isEmbedded = (flags & (embed | embedShownGlyphs)) != 0;
        made->hasGlyphCodes = true;
        // Flags of 1 make the font whole; 2 or 3 ask for the shown glyphs only, so
        // embedShownGlyphs wins over embed.
        made->isWhole = (flags & (embed | embedShownGlyphs)) == embed;
    } else {
        made->dictionary = newCollectionFont(document, installed, cmap);
        made->isEmbedded = (flags & (embed | embedShownGlyphs)) != 0;
        made->hasUnicodeCodes = true;
    }
    made->toFinish = hold(&installed);
    return made.release();
}

ActualTextSpans* getActualTextSpans(
    ContentFont font, const ShownGlyph* glyphs, std::int32_t count, const char32_t* codePoints)
{
    auto& made = *static_cast<PdfFont*>(font);
    std::vector<ActualTextSpan> spans;
    for (std::int32_t i = 0; i < count; ++i) {
        const ShownGlyph& shown = glyphs[i];
        // As in the markers of lists, which stand in no text.
        if (shown.count == 0) {
            if (!made.shownGlyphs.contains(shown.glyph))
                made.untoldGlyphs.insert(shown.glyph);
            continue;
        }
        const std::u32string text{codePoints + shown.first, static_cast<std::size_t>(shown.count)};
        // The first text that is told for a glyph stays its text. If a glyph was first shown for
        // "A" and later stands for a Greek Alpha, the later one gets a span of its own, with its
        // index and its place in codePoints.
        const auto known = made.shownGlyphs.try_emplace(shown.glyph, text).first;
        made.untoldGlyphs.erase(shown.glyph);
        if (known->second != text)
            spans.push_back({i, 1, shown.first, shown.count});
    }
    if (spans.empty())
        return nullptr;
    // The table and its array are separate allocations, and releaseActualTextSpans frees both.
    auto* table = new ActualTextSpans;
    table->count = static_cast<std::int32_t>(spans.size());
    table->spans = new ActualTextSpan[spans.size()];
    std::ranges::copy(spans, table->spans);
    return table;
}

void releaseActualTextSpans(ActualTextSpans* spans)
{
    if (spans)
        delete[] spans->spans;
    delete spans;
}

void finishFont(ContentFont font)
{
    auto& made = *static_cast<PdfFont*>(font);
    if (!made.toFinish)
        return;
    if (made.hasUnicodeCodes)
        return finishCollectionFont(made);
    if (made.hasGlyphCodes)
        return finishGlyphFont(made);
    // Taking the installed font out makes a second call return at the top. The reference is
    // dropped when this function ends.
    const Counted<InstalledFont> installed = std::move(made.toFinish);
    if (!made.isEmbedded)
        return;
    // Made at once here, not when it is read, because the tag is a hash of the program. It may be
    // moved into the function below only after that.
    std::string program = requireProgram(*installed, {made.characters, {}});
    if (!made.characters.empty())
        nameAsSubset(made.dictionary, program);
    putProgram(
        made.dictionary, [program = std::move(program)] { return program; },
        isTrueType(*installed));
}

CosObj getFontCosObj(ContentFont font)
{
    return static_cast<PdfFont*>(font)->dictionary;
}

bool isFontEmbedded(ContentFont font)
{
    return isFontProgramEmbedded(getFontCosObj(font));
}

ContentEncoding newEncoding(Atom base, const char* const* glyphs)
{
    auto encoding = std::make_unique<FontEncoding>();
    encoding->simple.base = base == "MacRomanEncoding"_atom ? BaseEncoding::macRoman
        : base == "StandardEncoding"_atom                   ? BaseEncoding::standard
                                                            : BaseEncoding::winAnsi;
    // A null entry keeps the glyph of the base encoding for its code. If the table is given, it
    // must have 256 entries.
    for (std::size_t code = 0; glyphs && code < 256; ++code)
        if (glyphs[code])
            encoding->simple.differences[code] = glyphs[code];
    return encoding.release();
}

ContentEncoding newEncodingFromCMap(Atom name)
{
    if (name == Atom::none)
        return nullptr;
    auto* encoding = new FontEncoding;
    encoding->cmap = name;
    return encoding;
}

std::uint32_t getSysFontCreateFlags(SysFont font, ContentEncoding encoding)
{
    constexpr std::uint32_t cannot = 0xFFFFFFFF;
    const auto* known = static_cast<FontEncoding*>(encoding);
    if (!known || known->cmap == Atom::none)
        return cannot;
    const std::string_view cmap = atomName(known->cmap);
    const std::string_view ordering = static_cast<InstalledFont*>(font)->ordering;
    // A CMap such as UniJIS-UCS2-H fits only a font whose ordering is Japan1. A fit is answered
    // with 0, anything else with all bits set.
    const auto isFor = [&](std::string_view prefix, std::string_view collection) {
        return cmap.starts_with(prefix) && ordering == collection;
    };
    const bool canDo = cmap.starts_with("Identity") || isFor("UniJIS", "Japan1")
        || isFor("UniCNS", "CNS1") || isFor("UniGB", "GB1") || isFor("UniKS", "Korea1");
    return canDo ? 0 : cannot;
}

}
