/*
 * Takes in a line's text, levels, styles and features before shaping, then answers for fonts,
 * style settings and glyph positions. Text has to come first: levels, flags and styles are written
 * into its characters, and a new text drops feature ranges, tab stops, affixes and result arrays.
 * The pen and space helpers read the current run's font and size, so a run must be selected before
 * they are used.
 */
#include "forms/engine/shaping/fenlix/engine.h"

#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/library.h"

namespace shaping {

namespace {

constexpr std::size_t maxTextLength = 0xFFFFFF;
constexpr std::size_t maxAffixLength = 254;

// A text that is too long also clears the affix held before: 254 characters are kept, 255 leave it
// empty and give badCount.
Result setAffix(std::u32string& affix, std::u32string_view text)
{
    const bool fits = text.size() <= maxAffixLength;
    affix = fits ? text : U"";
    return fits ? Result::success : Result::badCount;
}

// Stands in for a font the cache doesn't know, so that getFont can give a reference in that case
// too.
class EmptyFont final : public FenlixFont {
public:
    using FenlixFont::FenlixFont;

    Support queryScriptSupport(ScriptCode, SupportQuery) override { return Support::skipped; }
};

// Copies one value from each strike, and gives the same array again while its size matches the
// strike count. The span points into that array, so it must not be used after the next setText.
template <class Value, class Read>
std::span<const Value> resultArray(
    std::vector<Value>& values, const StrikeBuffer& strikes, Read read)
{
    if (std::ssize(values) != strikes.getCount()) {
        values.clear();
        for (int i = 0; i < strikes.getCount(); ++i)
            values.push_back(std::invoke(read, strikes.at(i)));
    }
    return values;
}

}

FenlixImpl::FenlixImpl()
{
    setFontContext(WRGetFontContext());
}

void FenlixImpl::setFontContext(IWRFontContext* context)
{
    fontContext_ = context;
    emptyFont_.reset();
    IWRClient* contextClient = context ? context->getClient() : nullptr;
    // The client writes over the pair in place, so the second word keeps its standard value when
    // there is no client or it writes nothing.
    const auto ask = [&](Tag key, std::uint16_t standard) {
        std::uint16_t words[] = {0, standard};
        if (contextClient)
            contextClient->query("ALL "_tag, key, words, sizeof words);
        return words[1];
    };
    fallbackGroup_ = ask("gsfb"_tag, 0);
    fallbackMode_ = ask("gcpf"_tag, 1);
}

void FenlixImpl::setParagraphFormat(
    std::uint32_t format, const ParagraphSpacing& spacing, float measure)
{
    const auto alignmentAt = [&](int shift) { return LineAlignment(format >> shift & 3); };
    paragraph.method = JustificationMethod(format & 0xFF);
    paragraph.alignment = alignmentAt(paragraphFormats::alignmentShift);
    paragraph.lastLineAlignment = paragraph.alignment == LineAlignment::justified
        ? alignmentAt(paragraphFormats::lastLineShift)
        : paragraph.alignment;
    paragraph.hangTrailing = format & paragraphFormats::hangTrailing;
    paragraph.spacing = spacing;
    paragraph.measure = measure;
}

CharProperty FenlixImpl::setBidiVariant(BidiVariant variant)
{
    bidiVariant_ = variant;
    return getBidiClassProperty();
}

template <class Text> Result FenlixImpl::setText(Text text)
{
    if (text.size() > maxTextLength)
        return Result::textTooLong;
    loneMarkBase_.reset();
    activeExtensions.clear();
    // The entries point at the context's own extensions, so those must stay loaded while this text
    // is shaped.
    for (const WRExtension& extension : fontContext_->getExtensions())
        activeExtensions.push_back({&extension});
    // Without this, a new line with as many glyphs as the last would get the old arrays, since
    // resultArray compares only sizes.
    results_ = {};
    featureRanges.clear();
    line.clearTabStops();
    linePrefix_.clear();
    lineSuffix_.clear();
    chars.resize(0);
    for (const char32_t code : text)
        chars.append().code = code;
    return Result::success;
}

Result FenlixImpl::setText16(std::u16string_view text)
{
    return setText(text);
}

Result FenlixImpl::setText32(std::u32string_view text)
{
    return setText(text);
}

void FenlixImpl::setLevels(bool rightToLeft, std::span<const std::uint8_t> levels)
{
    paragraph.rightToLeft = rightToLeft;
    for (int i = 0; i < chars.getCount() && i < std::ssize(levels); ++i)
        chars.at(i).level = levels[i];
}

void FenlixImpl::setCharFlags(std::span<const std::uint8_t> flags)
{
    for (int i = 0; i < chars.getCount() && i < std::ssize(flags); ++i)
        chars.at(i).charFlags = flags[i];
}

void FenlixImpl::setCharStyle(Style style, int start, int count)
{
    // Comparing with what is left avoids overflow in start + count: of 10 characters, start 8 and
    // count 3 is ignored because only 2 are left.
    if (start < 0 || count <= 0 || count > chars.getCount() - start)
        return;
    for (int i = start; i < start + count; ++i)
        chars.at(i).style = style;
    const auto add = [&](Tag tag, int value = featureOn) {
        addFeatureRange(tag, value, start, start + count - 1);
    };
    const Capitalization capitalization = client().getCapitalization(style);
    if (capitalization == Capitalization::allCaps) {
        add("case"_tag);
        add("cpsp"_tag);
    }
    if (capitalization == Capitalization::smallCaps
        || capitalization == Capitalization::allSmallCaps)
        add("smcp"_tag);
    if (capitalization == Capitalization::allSmallCaps)
        add("c2sc"_tag);
    // An answer of 0 still counts as one and keeps liga from being added here, whatever
    // allowsLigatures says.
    const auto ligatures = queryClientAttribute<std::uint8_t>("WRS "_tag, "ligs"_tag, style);
    if (ligatures ? *ligatures : client().allowsLigatures(style))
        add("liga"_tag);
    for (int index = 0, features = client().getFeatureCount(style); index < features; ++index) {
        const auto [tag, value] = client().getFeature(style, index);
        // These four are dropped whatever their value, so a style's feature list can neither ask
        // for them nor turn them off.
        if (tag != "locl"_tag && tag != "ccmp"_tag && tag != "mkmk"_tag && tag != "mark"_tag)
            add(tag, value);
    }
}

void FenlixImpl::addFeatureRange(Tag tag, int value, int first, int last)
{
    featureRanges.push_back({tag, value, first, last});
}

Result FenlixImpl::setLinePrefix(std::u32string_view text)
{
    return setAffix(linePrefix_, text);
}

Result FenlixImpl::setLineSuffix(std::u32string_view text)
{
    return setAffix(lineSuffix_, text);
}

// The distance to the next glyph's pen position, not the font's own advance: x at 10 and then at
// 16.5 gives 6.5.
float FenlixImpl::getAdvance(int index) const
{
    return index < 0 ? 0 : strikes.xAt(index + 1) - strikes.xAt(index);
}

std::span<const GlyphPlace> FenlixImpl::getGlyphPositions()
{
    return resultArray(results_.positions, strikes, [](const FenlixStrike& strike) {
        return GlyphPlace{strike.glyph, strike.x, strike.y};
    });
}

std::span<const float> FenlixImpl::getXOffsets()
{
    return resultArray(results_.xOffsets, strikes, &FenlixStrike::xOffset);
}

std::span<const float> FenlixImpl::getYOffsets()
{
    return resultArray(results_.yOffsets, strikes, &FenlixStrike::yOffset);
}

std::span<const float> FenlixImpl::getAdvanceAdjusts()
{
    return resultArray(results_.advanceAdjusts, strikes, &FenlixStrike::advanceAdjust);
}

std::span<const std::uint8_t> FenlixImpl::getGlyphLevels()
{
    return resultArray(
        results_.levels, strikes, [](const FenlixStrike& strike) { return strike.runInfo.level; });
}

FenlixFont& FenlixImpl::getFont(FontID font)
{
    if (FenlixFont* known = getFontCache().GetFont(font))
        return *known;
    if (!emptyFont_)
        emptyFont_ = std::make_unique<EmptyFont>(*fontContext_);
    return *emptyFont_;
}

int FenlixImpl::getGlyphsForChar(FontID font, char32_t code, std::span<GlyphID> glyphs)
{
    FenlixFont* known = getFontCache().GetFont(font);
    return known ? known->getGlyphsForChar(code, glyphs) : 0;
}

std::span<const Tag> FenlixImpl::getFeatureTags(FontID font, LanguageCode language)
{
    return getFont(font).listFeatureTags(language);
}

bool FenlixImpl::getKashidaFlag(Style style) const
{
    const auto answer = queryClientAttribute<std::uint8_t>("WRS "_tag, "kash"_tag, style);
    return answer ? *answer : client().allowsKashida(style);
}

float FenlixImpl::getKashidaWidthFactor(Style style) const
{
    return queryClientAttribute<float>("CORE"_tag, "kshw"_tag, style).value_or(2);
}

std::uint32_t FenlixImpl::getPlacementFlags(Style style) const
{
    const auto answer = queryClientAttribute<std::uint32_t>("WRS "_tag, "spvd"_tag, style);
    // The script has the last word, so currentScript must be set before this is called.
    return currentScript->filterPlacementFlags(answer ? *answer : client().getDefaultSpvd(style));
}

// Choice 1 is the style's fall-back font; other values start from the style's own. A negative
// choice holds a script code as its complement, so -5 means script 4. It replaces only the font,
// and comes last so that the size is already settled by the style or the default font.
SizedFont FenlixImpl::getFontForChoice(FontChoice choice, Style style) const
{
    SizedFont chosen;
    if (style)
        chosen = choice == 1 ? client().getFallbackFont(style) : client().getStyleFont(style);
    if (!chosen.font)
        chosen = defaultFont_;
    if (choice < 0)
        chosen.font = getFontInfo().getDefaultFontForScript(ScriptCode(~choice));
    return chosen;
}

// Gives 0 for right-to-left paragraphs and for characters from U+0590 to U+07FF. One index serves
// for characters and glyphs, so the two must be parallel, as syncChars makes them.
float FenlixImpl::getSideBearing(int index, bool atStart) const
{
    if (paragraph.rightToLeft || CodeRange{0x0590, 0x07FF}.holds(chars.at(index).code))
        return 0;
    const FenlixStrike& strike = strikes.at(index);
    return atStart ? client().getStartSideBearing(strike.runInfo.style, strike.glyph, strike)
                   : client().getEndSideBearing(strike.runInfo.style, strike.glyph, strike);
}

// Measures from the glyph's own start, while positionAfterGlyphPart measures back from the next
// glyph. With x at 100, advanceAdjust 12 and the next glyph at 115, 25 percent gives 103 here and
// 115 - 9 = 106 there.
float FenlixImpl::positionInGlyph(int index, int percent) const
{
    return strikes.at(index).x
        + strikes.at(index).advanceAdjust * static_cast<float>(percent) / 100;
}

float FenlixImpl::positionAfterGlyphPart(int index, int percent) const
{
    return strikes.xAt(index + 1)
        - strikes.at(index).advanceAdjust * static_cast<float>(100 - percent) / 100;
}

std::optional<float> FenlixImpl::askSpaceWidth()
{
    for (const ActiveExtension& active : activeExtensions) {
        SpaceMessage message{.engine = this,
            .style = run.style,
            .font = currentFont,
            .emSize = runSize.x * run.sizeScale};
        active.extension->send(message);
        // The first extension with a confidence above 0 settles it, and later ones aren't asked.
        if (message.confidence > 0)
            return message.spaceWidth;
    }
    return std::nullopt;
}

float FenlixImpl::advanceGlyphs(
    StrikeBuffer& buffer, int first, int count, float pen, std::optional<int> aux)
{
    const PointSize em{runSize.x * run.sizeScale, runSize.y * run.sizeScale};
    const std::optional<float> spaceWidth = askSpaceWidth();
    // Summed in double, so that rounding to float doesn't build up along the line.
    double position = pen;
    for (int i = first; i < first + count; ++i) {
        FenlixStrike& strike = buffer.at(i);
        strike.x = static_cast<float>(position);
        strike.y = 0;
        // An extension's space width goes before both ways of measuring. Without aux the advance
        // is in ems: 0.5 at 12 points moves the pen from 10 to 16.
        if (spaceWidth && strike.glyph == currentFont->getSpaceGlyph())
            position += *spaceWidth;
        else if (aux)
            position += currentFont->getScaledAdvance(strike.glyph, *aux, em);
        else
            position += em.x * currentFont->GetGlyphInfo(strike.glyph).advance;
    }
    return static_cast<float>(position);
}

}
