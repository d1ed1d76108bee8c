/*
 * Turns one run of text into one text element that shows the right glyphs and can still be read
 * back as text. makeElement resolves the font and then takes one of two ways: glyph numbers for an
 * identity font, through readGlyphs and writeGlyphs, or character codes for others, through
 * writeCodes, which borrows another font for characters without a code. Both draw through an
 * Output, whose place must be moved on after each piece that has something behind it. line_ and
 * clusters_ have to describe the run before makeElement is called.
 */
#include "forms/document/xfa_output/pdf/text/text_writer.h"

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/locale/char_converter.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/text/glyph_texts.h"
#include "forms/util/pdf/pdf_objects.h"

#include <algorithm>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

using enum FontEncodingId;

namespace {

// Signs that say where a line may end have no glyph of their own, nor do most encodings have them.
constexpr char32_t withoutBreaks(char32_t character)
{
    return character == 0xA0 ? U' ' : character == 0xAD ? U'-' : character;
}

// The character that a font shows by a glyph that belongs to no text, such as an item's number or
// the dots in front of a tab.
char32_t findSign(const xqFontInstance& font, std::uint32_t glyph)
{
    for (const char32_t sign : std::u32string_view(U".•-–_·…◦▪"))
        if (font.getGlyphID(sign) == glyph)
            return sign;
    for (char32_t sign = U' '; sign < 0x7F; ++sign)
        if (font.getGlyphID(sign) == glyph)
            return sign;
    // An unknown glyph reads as a space, so the caller always has a character for it.
    return U' ';
}

// Of a character that is shown in several parts, the widest one has its text: else readers would
// find a gap there.
struct Part {
    char32_t character = 0; // none when the glyph is no part of it
    bool isWidest = false;
};
// Decomposes the character and looks for the glyph among the parts. For é these are e and the
// accent: the glyph of e gives e, and is the widest if the accent is narrower. A character without
// a decomposition yields a negative length, so the loop is skipped and character stays 0.
Part findPart(const xqFontInstance& font, char32_t whole, std::uint32_t glyph)
{
    UErrorCode status = U_ZERO_ERROR;
    UChar units[32];
    const std::int32_t length = unorm2_getDecomposition(unorm2_getNFKDInstance(&status),
        static_cast<UChar32>(whole), units, std::size(units), &status);
    Part part;
    double width = -1;
    for (std::int32_t i = 0; i < length && U_SUCCESS(status); ++i) {
        const bool isGlyph = font.getGlyphID(units[i]) == glyph;
        if (isGlyph)
            part.character = units[i];
        if (const double next = font.getCharWidth(units[i]); next > width) {
            width = next;
            part.isWidest = isGlyph;
        }
    }
    return part;
}

bool hasCode(char32_t character, const PDFFontTable::Font& font)
{
    if (character < 0x7F || font.encoding == fontSpecific)
        return true;
    if (font.ownCodes) {
        constexpr char16_t bullet = 0x2022; // takes the place of all others
        const auto unit = static_cast<char16_t>(withoutBreaks(character));
        // An unmapped character gets the bullet's code, so sharing that code means having none.
        // Anything above 0xFFFF is turned down first, since the cast would cut U+1F600 to U+F600.
        return character == bullet
            || (character <= 0xFFFF
                && EncodeCharForFont(*font.ownCodes, unit)
                    != EncodeCharForFont(*font.ownCodes, bullet));
    }
    const xqFontEncoding& encoding = *FindFontEncodingById(font.encoding);
    // The question mark itself was accepted above, so here it can only stand for a failed
    // conversion.
    return encoding.converter && encoding.converter->fromUCS4({&character, 1}) != "?";
}

bool isBlank(std::u32string_view text)
{
    return std::ranges::all_of(
        text, [](char32_t character) { return u_isUWhiteSpace(static_cast<UChar32>(character)); });
}

// Each of the characters has a code.
std::string encode(std::u32string_view text, const PDFFontTable::Font& font)
{
    std::string codes;
    if (IsCJKFontEncoding(font.encoding)) {
        for (const char32_t character : text)
            AppendUTF16Char(codes, character, UTF16Order::bigEndian);
        return codes;
    }
    // Plain ASCII serves as its own code, except in a font whose own codes have no byte map.
    if ((!font.ownCodes || font.ownCodes->byteMap)
        && std::ranges::all_of(text, [](char32_t character) { return character < 0x7F; }))
        return {text.begin(), text.end()};
    std::u32string plain{text};
    // In a fontSpecific font 0xA0 and 0xAD may be ordinary signs, so they stay as they are.
    if (font.encoding != fontSpecific)
        std::ranges::transform(plain, plain.begin(), withoutBreaks);
    if (!font.ownCodes)
        return FindFontEncodingById(font.encoding)->converter->fromUCS4(plain);
    for (const char32_t character : plain)
        codes += EncodeCharForFont(*font.ownCodes, static_cast<char16_t>(character));
    return codes;
}

}

// A text element that is written from left to right.
class PDFTextWriter::Output {
public:
    PDFTextPlace place; // of what is shown next
    const double letterSpacing; // in points

    // The opacity isn't held here: state_ keeps the bare handle, so its owner must outlive this
    // object.
    Output(const XFATextRun& run, const PDFTextPlace& place, ContentExtGState opacity)
        : place(place)
        , letterSpacing(
              xqMeasurement(run.look.letterSpacing, MeasureUnit::point).toUnits(MeasureUnit::point))
        , element_(PDFEditWrite.newText())
        , colourSpace_(PDFEditWrite.newColorSpace("DeviceRGB"_atom))
    {
        const xqGfxColour& colour = run.look.colour;
        ContentColor own{.space = colourSpace_.get()};
        const double parts[] = {colour.getRed(), colour.getGreen(), colour.getBlue()};
        std::ranges::transform(parts, own.components, PDFRDriverBase::toFixed);
        state_ = {.fill = own,
            .stroke = own,
            .lineWidth = fixedOne,
            .miterLimit = 10 * fixedOne,
            .extGState = opacity};
    }

    // Shows the codes at place without moving it; the caller does that with moveBy. The matrix
    // joins size, stretch and turn: at size 10 an upright text has 10 0 0 10, and one turned by 90
    // degrees has 0 10 -10 0, each followed by x and y.
    void show(const PDFFontTable::Font& font, const xqFontInstance& instance,
        std::string_view codes, double spacing)
    {
        if (codes.empty())
            return;
        const double size = instance.getSize().toUnits(MeasureUnit::point);
        const double width = size * instance.getHorizontalScale();
        const double height = size * instance.getVerticalScale();
        const auto fixed = PDFRDriverBase::toFixed;
        const FixedMatrix matrix{fixed(width * place.cosine), fixed(width * place.sine),
            fixed(-height * place.sine), fixed(height * place.cosine), fixed(place.x),
            fixed(place.y)};
        // The matrix scales the spacing too, so it is divided by the width first: 3 points at size
        // 10 give 0.3.
        const TextState textState{.letterSpacing = width > 0 ? fixed(spacing / width) : 0};
        PDFEditWrite.addText(element_.get(), reinterpret_cast<const std::uint8_t*>(codes.data()),
            static_cast<std::int32_t>(codes.size()), font.font, &state_, &textState, &matrix);
    }
    // Belongs to the show just before it, so no other text may be added between the two.
    void setActualText(std::u32string_view text)
    {
        const std::string bytes = text.empty() ? "" : WriteActualText(text);
        PDFEditWrite.setActualText(
            element_.get(), bytes.data(), static_cast<std::int32_t>(bytes.size()));
    }
    void moveBy(double advance)
    {
        place.x += advance * place.cosine;
        place.y += advance * place.sine;
    }
    HeldContent<ContentElement> take() { return std::move(element_); }

private:
    HeldContent<ContentElement> element_;
    HeldContent<ContentColorSpace> colourSpace_;
    GraphicsState state_;
};

HeldContent<ContentElement> PDFTextWriter::makeElement(
    const XFATextRun& run, const PDFTextPlace& place)
{
    // Taken before anything can fail, so that clusters set for one run don't serve the next.
    const xqGfxClusterList* const clusters = std::exchange(clusters_, nullptr);
    const PDFFontTable::Font* const font = driver_.fonts.resolveFont(run.font);
    if (!font)
        return {};
    HeldContent<ContentExtGState> opacity;
    if (!driver_.isPDFA() && driver_.getOpacity() < 1) {
        opacity.reset(PDFEditWrite.newExtGState(driver_.getCosDocument()));
        PDFEditWrite.setExtGStateFillOpacity(
            opacity.get(), PDFRDriverBase::toFixed(double{driver_.getOpacity()}));
    }
    Output output(run, place, opacity.get());
    if (font->encoding == identity) {
        writeGlyphs(output, *font, run.font, readGlyphs(run, clusters));
    } else if (run.glyphs.empty()) {
        std::u32string text;
        for (std::size_t position = 0; position < run.text.length();)
            text += run.text.nextCodePoint(position);
        writeCodes(output, *font, run.font, text);
    } else {
        const GlyphText shown = readGlyphs(run, clusters);
        std::u32string text;
        // Each glyph owns the text from the previous glyph's end to its own: ends of 1 and 3 give
        // the ranges 0 to 1 and 1 to 3.
        for (std::size_t start = 0; const GlyphText::Shown& next : shown.glyphs) {
            text += ReadGlyphs(run.font, {&next.glyph, 1},
                std::u32string_view(shown.text).substr(start, next.textEnd - start));
            start = next.textEnd;
        }
        writeCodes(output, *font, run.font, text);
    }
    return output.take();
}

// Pairs each glyph with at least one character. When the run has no glyphs, each character gets
// the font's glyph for it, or the one for missing characters. Otherwise the text comes from line_
// by way of the clusters. textEnd is where a glyph's share of the text ends.
auto PDFTextWriter::readGlyphs(const XFATextRun& run, const xqGfxClusterList* clusters) -> GlyphText
{
    GlyphText shown;
    if (run.glyphs.empty()) {
        const TpxGlyphID missing = run.font.getFontInfo()->getNotdefGlyph();
        for (std::size_t position = 0; position < run.text.length();) {
            const char32_t character = run.text.nextCodePoint(position);
            shown.text += character;
            shown.glyphs.push_back(
                {run.font.getGlyphID(character).value_or(missing), shown.text.size()});
        }
        return shown;
    }

    // Turns the list round, from clusters with their glyphs to a cluster for each glyph; glyphs
    // outside the clusters keep null.
    std::vector<const xqGfxCluster*> clusterOf(run.glyphs.size());
    if (clusters)
        for (const xqGfxCluster& cluster : *clusters)
            cluster.glyphs.forEach([&](std::size_t glyph) {
                if (glyph < clusterOf.size())
                    clusterOf[glyph] = &cluster;
            });
    for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
        GlyphText::Shown next{run.glyphs[i], 0};
        const std::size_t start = shown.text.size();
        if (const xqGfxCluster* const cluster = clusterOf[i];
            cluster && !cluster->chars.isEmpty()) {
            cluster->chars.forEach([&](std::size_t index) {
                if (index < line_.size() && line_[index] >= U' ')
                    shown.text += line_[index];
            });
            // A second glyph of the same cluster repeats the text but is marked as continued, so
            // that it is read once. lastCluster_ outlives the run, so a cluster split between two
            // runs is still recognised.
            const std::size_t first = cluster->chars.first();
            next.isContinued = std::exchange(lastCluster_, first) == first;
        }
        // Control characters were skipped above, so even a glyph with a cluster may still need a
        // sign.
        if (shown.text.size() == start)
            shown.text += findSign(run.font, next.glyph);
        next.textEnd = shown.text.size();
        if (next.textEnd == start + 1 && run.font.getGlyphID(shown.text.back()) != next.glyph)
            findOwnCharacter(next, run.font, shown.text.back());
        shown.glyphs.push_back(next);
    }
    return shown;
}

// own stays empty if nothing fits. Among the parts of a character the widest one carries the text,
// whatever their order in the cluster: when é is shown as e and a narrower accent, the e has the
// text and the accent is continued.
void PDFTextWriter::findOwnCharacter(
    GlyphText::Shown& shown, const xqFontInstance& font, char32_t text) const
{
    if (const Part part = findPart(font, text, shown.glyph); part.character) {
        shown.own = part.character;
        shown.isContinued = !part.isWidest;
        return;
    }
    for (const char32_t character : line_) // it may have changed places with another one
        if (font.getGlyphID(character) == shown.glyph)
            shown.own = character;
}

// The font learns which glyphs it shows, and what they mean.
std::vector<bool> PDFTextWriter::tellFont(
    const PDFFontTable::Font& font, const xqFontInstance& instance, const GlyphText& shown)
{
    // One answer for each glyph: whether what the font knows of it isn't enough, so that its
    // actual text must stand beside it.
    std::vector<bool> needsText;
    std::vector<ShownGlyph> told;
    // Starts as the shown text, changed one for one so that positions agree; other meanings are
    // appended. For the text ab whose first glyph is really an x, it becomes abx, and that glyph
    // points at index 2.
    std::u32string meanings = shown.text;
    std::ranges::transform(meanings, meanings.begin(), withoutBreaks);
    for (std::size_t start = 0; const auto& [glyph, textEnd, own, isContinued] : shown.glyphs) {
        const std::u32string_view text
            = std::u32string_view(shown.text).substr(start, textEnd - start);
        const std::u32string meant = own ? std::u32string(1, own) : FindLigature(text);
        needsText.push_back(
            own || isContinued || (meant.empty() && text.size() > 1 && RunsRightToLeft(text)));
        told.push_back({static_cast<std::uint16_t>(glyph),
            static_cast<std::int32_t>(meant.empty() ? start : meanings.size()),
            static_cast<std::int32_t>(meant.empty() ? text.size() : meant.size())});
        meanings += meant;
        start = textEnd;
    }

    if (font.embedding != EmbedMode::subset) {
        // It has all its glyphs, and each means the character that has it.
        for (std::size_t i = 0; i < told.size(); ++i)
            if (told[i].count != 1
                || instance.getGlyphID(meanings[static_cast<std::size_t>(told[i].first)])
                    != shown.glyphs[i].glyph)
                needsText[i] = true;
        return needsText;
    }
    if (ActualTextSpans* const spans = PDFEditWrite.getActualTextSpans(
            font.font, told.data(), static_cast<std::int32_t>(told.size()), meanings.data())) {
        for (const ActualTextSpan& span :
            std::span(spans->spans, static_cast<std::size_t>(spans->count)))
            needsText[static_cast<std::size_t>(span.firstGlyph)] = true;
        PDFEditWrite.releaseActualTextSpans(spans);
    }
    return needsText;
}

void PDFTextWriter::writeGlyphs(Output& output, const PDFFontTable::Font& font,
    const xqFontInstance& instance, const GlyphText& shown)
{
    // Comes before the choice below, since the font must learn its glyphs even when the answer
    // isn't used.
    const std::vector<bool> needsText = tellFont(font, instance, shown);
    // Letters that run from right to left have their space before them, where no text can cover it.
    const double spacing = output.letterSpacing;
    if (spacing != 0 && !RunsRightToLeft(shown.text))
        return writeSpacedWords(output, font, instance, shown);
    const bool isPlain = std::ranges::count(needsText, true) == 0; // and shown in one go
    std::string codes;
    double width = 0;
    const auto flush = [&] {
        output.show(font, instance, codes, spacing);
        output.moveBy(std::exchange(width, 0));
        codes.clear();
    };
    std::size_t start = 0;
    for (std::size_t i = 0; i < shown.glyphs.size(); ++i) {
        const auto& [glyph, textEnd, own, isContinued] = shown.glyphs[i];
        // Suppose b in abc needs text: a is shown and passed over, b is shown alone with its text,
        // and c follows in the last flush.
        if (needsText[i])
            flush();
        // High byte first: glyph 300 becomes the bytes 1 and 44.
        codes.append({static_cast<char>(glyph >> 8), static_cast<char>(glyph)});
        width += isPlain ? 0 : double{instance.getGlyphWidth(glyph)} + spacing;
        if (needsText[i]) {
            output.show(font, instance, codes, 0);
            codes.clear();
            // The codes are empty by now, so this only moves the place, and the text below still
            // goes to the glyph just shown.
            flush();
            output.setActualText(isContinued
                    ? std::u32string_view()
                    : std::u32string_view(shown.text).substr(start, textEnd - start));
        }
        start = textEnd;
    }
    flush();
}

// Readers take the space between the letters for that between words, so each word has its text
// beside it.
void PDFTextWriter::writeSpacedWords(Output& output, const PDFFontTable::Font& font,
    const xqFontInstance& instance, const GlyphText& shown)
{
    std::string codes;
    std::u32string word;
    double width = 0;
    const auto flush = [&] {
        output.show(font, instance, codes, output.letterSpacing);
        if (!codes.empty() && !isBlank(word))
            output.setActualText(word);
        output.moveBy(std::exchange(width, 0));
        codes.clear();
        word.clear();
    };
    std::size_t start = 0;
    for (const auto& [glyph, textEnd, own, isContinued] : shown.glyphs) {
        const std::u32string_view text
            = std::u32string_view(shown.text).substr(start, textEnd - start);
        start = textEnd;
        // Send SOON gives three stretches: Send, the space and SOON. The blank one gets no text
        // beside it.
        if (!word.empty() && isBlank(text) != isBlank(word))
            flush();
        codes.append({static_cast<char>(glyph >> 8), static_cast<char>(glyph)});
        width += double{instance.getGlyphWidth(glyph)} + output.letterSpacing;
        // Continued glyphs add width but no text, or a letter made of two parts would be read
        // twice.
        if (!isContinued)
            word += text;
    }
    flush();
}

// Splits the text at characters without a code, and at word borders when letters are spaced. In
// Łódź or, with no code for Ł and ź, the first stretch is empty, Ł comes from another font, then
// ód is shown, then ź, then the rest.
void PDFTextWriter::writeCodes(Output& output, const PDFFontTable::Font& font,
    const xqFontInstance& instance, std::u32string_view text)
{
    const auto widthOf = [&](char32_t character) {
        return std::max(instance.getCharWidth(character), 0.0) + output.letterSpacing;
    };
    while (!text.empty()) {
        const bool startsBlank = isBlank(text.substr(0, 1));
        const auto end = std::ranges::find_if(text, [&](char32_t character) {
            return !hasCode(character, font)
                || (output.letterSpacing != 0 && isBlank({&character, 1}) != startsBlank);
        });
        const std::u32string_view word{text.begin(), end};
        output.show(font, instance, encode(word, font), output.letterSpacing);
        if (output.letterSpacing != 0 && !isBlank(word) && !RunsRightToLeft(word))
            output.setActualText(std::u32string(word));
        if (end == text.end())
            return;
        for (const char32_t character : word)
            output.moveBy(widthOf(character));
        if (hasCode(*end, font)) {
            text = {end, text.end()};
            continue;
        }
        const PDFTextPlace before = output.place;
        // An invisible character leaves no mark when no other font can show it.
        if (!writeInOtherFont(output, instance, *end) && !IsInvisibleCharacter(*end)
            && hasCode(missingCharacter, font))
            output.show(font, instance, encode({&missingCharacter, 1}, font), 0);
        output.place = before;
        output.moveBy(widthOf(*end));
        text = {end + 1, text.end()};
    }
}

bool PDFTextWriter::writeInOtherFont(
    Output& output, const xqFontInstance& instance, char32_t character)
{
    const xqFontInstance other = PeluFontService::findStandInFont(instance, character);
    const PDFFontTable::Font* const font = other ? driver_.fonts.resolveFont(other) : nullptr;
    const auto glyph = font ? other.getGlyphID(character) : std::nullopt;
    if (!glyph || font->encoding != identity)
        return false;
    writeGlyphs(output, *font, other, {{{*glyph, 1}}, {character}});
    return true;
}
