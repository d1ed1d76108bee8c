/*
 * Makes the appearance of a signature field out of lines of text. newSignatureLook measures the
 * widget and hands the lines to a Look, which splits them into pieces of one font: Helvetica for
 * what WinAnsi has, else installed fonts that are embedded and shaped by HarfBuzz. The lines have
 * to be added before the operators are written, because the size of the text depends on their
 * number and on the widest, and before the fonts are finished, because shaping is what collects
 * the glyphs.
 */
#include "pellumo/security/signature_look.h"

#include "pellumo/api/ascii.h"
#include "pellumo/content/content_writer.h"
#include "pellumo/content/elements.h"
#include "pellumo/fonts/content_fonts.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/utf8.h"

#include <algorithm>
#include <hb.h>

namespace pellumo::security {

using namespace model;

namespace {

template <auto destroy> struct EndShaping {
    void operator()(auto* object) const { destroy(object); }
};
using ShapedFont = std::unique_ptr<hb_font_t, EndShaping<hb_font_destroy>>;
using ShapedText = std::unique_ptr<hb_buffer_t, EndShaping<hb_buffer_destroy>>;

std::u32string charactersOf(const std::string& utf8)
{
    const CabText text{text::newText()};
    ui::setUTF8(text.get(), utf8);
    std::u32string characters;
    // The first half of a pair was added as a character of its own and is now replaced. For D83D
    // DE00, 0x3D shifted by 10 bits is 0xF400, with 0x200 it is 0xF600, and 0x10000 more gives
    // 1F600.
    for (const char16_t unit : text->units)
        if (unit >> 10 == 0x37 && !characters.empty()) // the second of a pair
            characters.back() = 0x10000 + ((characters.back() & 0x3FF) << 10 | (unit & 0x3FF));
        else
            characters += unit;
    return characters;
}

// What every viewer has a font for.
std::uint8_t latinCode(char32_t character)
{
    // Look also uses this as a test, where 0 means that there is no code for the character.
    return fonts::encode(fonts::BaseEncoding::winAnsi, character);
}

// An installed font that goes into the file, with the glyphs that are shown.
class EmbeddedFont {
public:
    EmbeddedFont(CosDoc document, fonts::InstalledFont& installed)
    {
        fonts::FontEncoding glyphs;
        // With this encoding, the codes in the content are glyph numbers of two bytes, as show
        // writes them.
        glyphs.cmap = internAtom("Identity-H");
        made_.reset(static_cast<fonts::PdfFont*>(
            fonts::newFontFromSysFont(&installed, &glyphs, fonts::embedShownGlyphs, document)));
        // HarfBuzz reads the same file and index as the embedded font, so that its glyph numbers
        // are valid there.
        hb_blob_t* const file = hb_blob_create_from_file(installed.path.c_str());
        hb_face_t* const face = hb_face_create(file, static_cast<unsigned>(installed.index));
        shaped_.reset(hb_font_create(face));
        // The font holds its face and the face holds the file, so these references can be dropped
        // here.
        hb_face_destroy(face);
        hb_blob_destroy(file);
    }

    bool has(char32_t character) const
    {
        hb_codepoint_t glyph = 0;
        return hb_font_get_nominal_glyph(shaped_.get(), character, &glyph);
    }

    // Adds the codes of the text, and gives its width in ems.
    double show(std::u32string_view text, std::string& codes)
    {
        const ShapedText buffer{hb_buffer_create()};
        const auto count = static_cast<int>(text.size());
        hb_buffer_add_utf32(
            buffer.get(), reinterpret_cast<const std::uint32_t*>(text.data()), count, 0, count);
        // Takes direction and script from the text, so it has to come after the text is added and
        // before it is shaped.
        hb_buffer_guess_segment_properties(buffer.get());
        hb_shape(shaped_.get(), buffer.get(), nullptr, 0);
        unsigned length = 0;
        const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer.get(), &length);
        const hb_glyph_position_t* const places
            = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
        double width = 0;
        for (unsigned i = 0; i < length; ++i) {
            const auto glyph = static_cast<std::uint16_t>(glyphs[i].codepoint);
            // High byte first: glyph 0x0123 becomes 01 23.
            codes += {static_cast<char>(glyph >> 8), static_cast<char>(glyph)};
            width += places[i].x_advance;
            // The first glyph of several stands for all that they show together.
            const bool isFurther = i > 0 && glyphs[i - 1].cluster == glyphs[i].cluster;
            // The characters of a glyph reach up to the next higher cluster. If "fish" is shaped
            // with one glyph for "fi", the clusters are 0, 2 and 3, and the first glyph gets "fi".
            // All glyphs are searched, because in text from right to left the clusters fall.
            std::size_t end = text.size();
            for (unsigned other = 0; other < length; ++other)
                if (glyphs[other].cluster > glyphs[i].cluster)
                    end = std::min<std::size_t>(end, glyphs[other].cluster);
            // A glyph that is already entered keeps its first text.
            made_->shownGlyphs.try_emplace(glyph,
                isFurther ? std::u32string_view{}
                          : text.substr(glyphs[i].cluster, end - glyphs[i].cluster));
        }
        // Advances are in font units; 500 of 1000 units per em make half an em.
        return width / hb_face_get_upem(hb_font_get_face(shaped_.get()));
    }

    CosObj finish()
    {
        fonts::finishFont(made_.get());
        return fonts::getFontCosObj(made_.get());
    }

private:
    std::unique_ptr<fonts::PdfFont> made_;
    ShapedFont shaped_;
};

// Lines of text, and the fonts that they need.
class Look {
public:
    explicit Look(CosDoc document)
        : document_{document}
    {
    }

    void add(const std::string& utf8)
    {
        const std::u32string text = charactersOf(utf8);
        Line& line = lines_.emplace_back();
        // An empty line also goes this way and still takes up its place among the lines.
        if (std::ranges::all_of(text, latinCode))
            return showLatin(line, text);
        for (std::size_t at = 0; at < text.size();) {
            // A name is in one font, if that has all its letters.
            const auto odd = std::find_if_not(
                text.begin() + static_cast<std::ptrdiff_t>(at), text.end(), latinCode);
            // The next character that WinAnsi lacks chooses the font for what stands before it,
            // too. In "Jan Łuk" the font found for "Ł" also shows "Jan", if it has those letters.
            EmbeddedFont* font = odd == text.end() ? nullptr : findFont(*odd);
            // Where that font lacks the character at hand, a Latin one falls back to Helvetica,
            // and another one gets a font of its own.
            if (!font || !font->has(text[at]))
                font = latinCode(text[at]) ? nullptr : findFont(text[at]);
            std::size_t end = at + 1;
            if (!font) {
                // Takes one character at a time, so that the next one gets a new choice of font.
                // What no installed font has becomes a question mark.
                showLatin(line, latinCode(text[at]) ? text.substr(at, 1) : U"?");
            } else {
                while (end < text.size() && font->has(text[end]))
                    ++end;
                Piece& piece = line.pieces.emplace_back(Piece{.font = nameOf(*font), .codes = {}});
                line.width
                    += font->show(std::u32string_view{text}.substr(at, end - at), piece.codes);
            }
            at = end;
        }
    }

    std::string operators(double width, double height) const
    {
        constexpr double leading = 1.2, largest = 12, margin = 0.2;
        double widest = 1;
        for (const Line& line : lines_)
            widest = std::max(widest, line.width);
        // Widths are in ems, so the size is the smallest of three limits. Two lines of at most 6
        // ems in 80 by 24 points allow 12, 24 / 2.4 = 10 and 80 / 6.4 = 12.5, which gives 10.
        const double size
            = std::min({largest, height / (leading * static_cast<double>(lines_.size())),
                width / (widest + 2 * margin)});
        if (size <= 0)
            return {};
        // The text starts at the upper edge, and each T* first goes down by the leading. At size
        // 10, the first baseline is 12 points below the edge.
        std::string operators = "BT " + content::writeNumbers({leading * size}) + "TL "
            + content::writeNumbers({margin * size, height}) + "Td\n";
        for (const Line& line : lines_) {
            operators += "T*\n";
            for (const Piece& piece : line.pieces)
                operators += "/" + piece.font + " " + content::writeNumbers({size}) + "Tf <"
                    + toHex(piece.codes) + "> Tj\n";
        }
        return operators + "ET\n";
    }

    CosObj finishFonts()
    {
        const CosObj all = cos::newDictionary(document_, false, 1);
        const CosObj latin = cos::newDictionary(document_, false, 4);
        for (const auto& [key, value] :
            std::initializer_list<std::pair<const char*, const char*>>{{"Type", "Font"},
                {"Subtype", "Type1"}, {"BaseFont", "Helvetica"}, {"Encoding", "WinAnsiEncoding"}})
            cos::putDictEntry(
                latin, internAtom(key), cos::newName(document_, false, internAtom(value)));
        // Helvetica is entered as "Font" even if no piece uses it; the embedded ones follow as
        // "Font0", "Font1" and so on.
        cos::putDictEntryString(all, latinFont, latin);
        for (const auto& font : fonts_)
            cos::putDictEntryString(all, nameOf(*font).c_str(), font->finish());
        return all;
    }

private:
    static constexpr char latinFont[] = "Font";
    struct Piece {
        std::string font, codes;
    };
    struct Line {
        std::vector<Piece> pieces;
        double width = 0; // in ems
    };

    static void showLatin(Line& line, std::u32string_view text)
    {
        // The width is reckoned and not measured: ten characters count as 6 ems. Callers have to
        // pass characters that have a Latin code.
        constexpr double widestLetter = 0.6;
        Piece& piece = line.pieces.emplace_back(Piece{.font = latinFont, .codes = {}});
        for (const char32_t character : text)
            piece.codes += static_cast<char>(latinCode(character));
        line.width += widestLetter * static_cast<double>(text.size());
    }

    EmbeddedFont* findFont(char32_t character)
    {
        // Fonts that are already in use come first, so that the file doesn't get more of them than
        // it needs. The pointer stays valid when the list grows, as the fonts are held by
        // unique_ptr.
        for (const auto& font : fonts_)
            if (font->has(character))
                return font.get();
        fonts::InstalledFont* const installed = fonts::findInstalledFontWith(character);
        if (!installed)
            return nullptr;
        return fonts_.emplace_back(std::make_unique<EmbeddedFont>(document_, *installed)).get();
    }

    std::string nameOf(const EmbeddedFont& wanted) const
    {
        // The name comes from the place in the list, which doesn't change because fonts are only
        // added at its end. So operators and resources agree on it.
        const auto found = std::ranges::find(fonts_, &wanted, &std::unique_ptr<EmbeddedFont>::get);
        return latinFont + std::to_string(found - fonts_.begin());
    }

    CosDoc document_;
    std::vector<Line> lines_;
    std::vector<std::unique_ptr<EmbeddedFont>> fonts_;
};

// Counter-clockwise, as fields on turned pages are.
int quarterTurnsOf(CosObj widget)
{
    const std::int32_t degrees
        = integerOr(entryOf(entryOf(widget, "MK"_atom), internAtom("R")), 0) % 360;
    // The remainder of a negative number is negative: -90 becomes 270 and gives 3 turns, while 450
    // has become 90 and gives 1.
    return (degrees + 360) % 360 / 90;
}

// Who shows an appearance moves it into its widget's rectangle.
CosObj newTurn(CosDoc document, int quarters)
{
    constexpr int cosines[] = {1, 0, -1, 0}, sines[] = {0, 1, 0, -1};
    const CosObj matrix = cos::newArray(document, false, 6);
    // One turn gives [0 1 -1 0 0 0], which takes the point (100, 0) to (0, 100).
    for (const int number :
        {cosines[quarters], sines[quarters], -sines[quarters], cosines[quarters], 0, 0})
        cos::insertArrayItem(
            matrix, cos::getArrayLength(matrix), cos::newInteger(document, false, number));
    return matrix;
}

}

CosObj newSignatureLook(CosObj widget, const std::vector<std::string>& lines)
{
    const CosDoc document = cos::getObjectDoc(widget);
    const FixedRect rect = rectOr(entryOf(widget, "Rect"_atom), {});
    Fixed width = rect.right - rect.left, height = rect.top - rect.bottom;
    const int quarters = quarterTurnsOf(widget);
    // The text is laid out upright and then turned by the matrix. A widget 50 wide and 200 high
    // with one quarter turn gets a box 200 wide and 50 high.
    if (quarters % 2 != 0)
        std::swap(width, height);
    Look look{document};
    for (const std::string& line : lines)
        look.add(line);
    const CosObj form = content::newStreamOf(document,
        look.operators(
            static_cast<double>(width) / fixedOne, static_cast<double>(height) / fixedOne));
    const CosObj resources = cos::newDictionary(document, false, 1);
    cos::putDictEntry(resources, "Font"_atom, look.finishFonts());
    cos::putDictEntry(form, "Type"_atom, cos::newName(document, false, internAtom("XObject")));
    cos::putDictEntry(form, "Subtype"_atom, cos::newName(document, false, internAtom("Form")));
    cos::putDictEntry(form, "BBox"_atom, newRect(document, {0, height, width, 0}));
    if (quarters != 0)
        cos::putDictEntry(form, "Matrix"_atom, newTurn(document, quarters));
    cos::putDictEntry(form, "Resources"_atom, resources);
    // The widget is only read; putting the returned dictionary into it is left to the caller.
    const CosObj looks = cos::newDictionary(document, false, 1);
    cos::putDictEntry(looks, "N"_atom, form);
    return looks;
}

}
