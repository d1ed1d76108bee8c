/*
 * Answers questions about a font by passing them to the font item or the font engine. The helpers
 * answerOr() and askFont() turn two kinds of exception into plain answers such as a status, zero
 * or false. What needs no size is answered by the font wrapper itself. For a size,
 * createInstance() makes an instance wrapper, which measures glyphs, lays them out and maps text
 * until releaseInstance() ends it.
 */
#include "forms/engine/text/display/wrappers/font_wrapper.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/engine/text/display/line/points.h"
#include "pellumo/api/framework_error.h"

using Status = xqTextDispWrapper::Status;

namespace {

// Only these two exceptions become `failure`; others pass through to the caller. `Answer` is
// deduced from the first argument, and the question's result is converted to that type.
template <class Answer, class Question> Answer answerOr(Answer failure, Question question)
{
    try {
        return question();
    } catch (const NEF_T_NMT::CNEFError&) {
        return failure;
    } catch (const xqExFull&) {
        return failure;
    }
}

// What the engine says of a font; the other answer when it fails, and for no font.
template <class Answer, class Question>
Answer askFont(TpxFont font, Answer other, Question question)
{
    // `other` serves for both cases, so a caller can't tell a missing font from a failed question.
    return font ? answerOr(other, [&] { return question(Tpx().fontDict, font); }) : other;
}

}

TpxFont xqTextDispFontWrapper::getEngineFont() const
{
    return font_ ? font_->getFont() : nullptr;
}

xqTextDispWrapper* xqTextDispFontWrapper::createInstance(const TpxMatrix& size)
{
    // Without a font there is nothing to scale, so the default wrapper stands in. It isn't made
    // here, unlike the instance below, which the caller has to release.
    if (!font_)
        return &GetDefaultDispWrapper();
    // The matrix's own ratio goes on top of the wrapper's horizontal scale: equal `a` and `d` give
    // 1 and leave that scale as it is. A `d` of zero also counts as 1, which avoids dividing by
    // it.
    const double stretch = size.d != 0 ? size.a / size.d : 1;
    return new xqTextDispInstWrapper(*this,
        font_->getScaledFontInstance(
            PointsToMeasurement(size.a), true, stretch * horizontalScale_, verticalScale_));
}

Status xqTextDispFontWrapper::mapChar(char32_t character, TpxGlyphID& glyph) const
{
    // Here `glyph` stays as it was, while a font that lacks the character sets it to its notdef
    // glyph.
    if (!font_)
        return Status::unsupported;
    // An engine failure and a missing character both leave this empty, so both end as noGlyph.
    const auto found
        = answerOr(std::optional<TpxGlyphID>(), [&] { return font_->getGlyphID(character); });
    glyph = found.value_or(font_->getNotdefGlyph());
    return found ? Status::done : Status::noGlyph;
}

bool xqTextDispFontWrapper::mapPair(std::u32string_view pair, TpxGlyphID& glyph) const
{
    const auto found
        = answerOr(std::optional<TpxGlyphID>(), [&] { return font_->getGlyphIDForPair(pair); });
    // Unlike in mapChar(), a miss leaves the caller's glyph as it was, and only the result tells
    // of it.
    glyph = found.value_or(glyph);
    return found.has_value();
}

Status xqTextDispFontWrapper::mapTextUnscaled(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count)
{
    xqTextDispWrapper* instance = createInstance({});
    // The instance serves this one call, and has to live until mapText() is done with it.
    const AtEnd release([&] { instance->releaseInstance(); });
    return instance->mapText(text, glyphs, count);
}

Status xqTextDispFontWrapper::getGlyphClasses(
    std::span<const TpxGlyphID> glyphs, std::span<TpxGlyphClassValue> classes) const
{
    if (!getEngineFont())
        return Status::noFont;
    // Asks about no more glyphs than both spans have room for: with 5 glyphs and 3 classes it is
    // 3, and the last 2 glyphs get no class.
    const bool hasClasses = answerOr(false, [&] {
        return Tpx().layout.GetGlyphClasses(getEngineFont(), glyphs.data(),
            std::min(glyphs.size(), classes.size()), classes.data());
    });
    return hasClasses ? Status::done : Status::unsupported;
}

bool xqTextDispFontWrapper::getFamilyName(std::span<char> buffer) const
{
    if (!getEngineFont())
        return xqTextDispWrapper::getFamilyName(buffer);
    return writeName(Tpx().fontDict.GetFamilyName(getEngineFont(), tpxNone), buffer);
}

bool xqTextDispFontWrapper::getFontName(std::span<char> buffer) const
{
    if (!getEngineFont())
        return xqTextDispWrapper::getFontName(buffer);
    return writeName(Tpx().fontDict.GetFontName(getEngineFont()), buffer);
}

bool xqTextDispFontWrapper::getFullName(std::span<char> buffer) const
{
    if (!getEngineFont())
        return xqTextDispWrapper::getFullName(buffer);
    return writeName(Tpx().fontDict.GetFullName(getEngineFont(), tpxNone), buffer);
}

bool xqTextDispFontWrapper::getStyleName(std::span<char> buffer) const
{
    if (!getEngineFont())
        return xqTextDispWrapper::getStyleName(buffer);
    constexpr const char* names[] = {"Regular", "Italic", "Bold", "Bold Italic"};
    // The two style bits are the index, so the table's order must follow their values: italic at
    // 1, bold at 2, both at 3. The mask drops other bits, which would lead past the four names.
    return writeName(names[GetEngineFontStyle(getEngineFont()) & (tpxBold | tpxItalic)], buffer);
}

std::int32_t xqTextDispFontWrapper::getWritingScript() const
{
    return askFont(getEngineFont(), tpxNone,
        [](auto& dict, auto font) { return dict.GetWritingScript(font); });
}

std::int32_t xqTextDispFontWrapper::getFontTechnology() const
{
    return askFont(getEngineFont(), tpxNone, [](auto& dict, auto font) {
        return static_cast<std::int32_t>(dict.GetFontTechnology(font));
    });
}

std::size_t xqTextDispFontWrapper::getCodePageCount() const
{
    return askFont(getEngineFont(), std::size_t{0},
        [](auto& dict, auto font) { return dict.GetNumCodePages(font); });
}

std::int32_t xqTextDispFontWrapper::getCodePage(std::size_t index) const
{
    // An index past the end gives tpxNone, the same as a failure or no font.
    return askFont(getEngineFont(), tpxNone, [&](auto& dict, auto font) {
        return index < dict.GetNumCodePages(font) ? dict.GetNthCodePage(font, index).codePage
                                                  : tpxNone;
    });
}

TpxGlyphID xqTextDispFontWrapper::getNotdefGlyph() const
{
    return font_ ? font_->getNotdefGlyph() : 0;
}

bool xqTextDispFontWrapper::hasFeature(
    OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const
{
    return askFont(getEngineFont(), false,
        [&](auto& dict, auto font) { return dict.HasFeature(font, feature, script, language); });
}

Status xqTextDispFontWrapper::getFeatures(OpenTypeTag feature, std::span<OpenTypeTag> list,
    std::size_t& count, OpenTypeTag script, OpenTypeTag language) const
{
    if (!getEngineFont())
        return Status::noFont;
    // With a feature given this is a yes or no question, and `count` and `list` stay untouched.
    if (feature)
        return hasFeature(feature, script, language) ? Status::done : Status::unsupported;
    // A failure counts as a font with no tags, not as an error.
    count = answerOr(std::size_t{0}, [&] {
        return Tpx().layout.GetFeatureTags(
            getEngineFont(), script, language, list.data(), list.size());
    });
    // An empty list only asks for the count. With 5 tags, room for 3 gives outputTooSmall and a
    // count of 5, while an empty list gives done and 5.
    return !list.empty() && list.size() < count ? Status::outputTooSmall : Status::done;
}

TpxHorizontalMetrics xqTextDispFontWrapper::getHorizontalMetrics() const
{
    return askFont(getEngineFont(), TpxHorizontalMetrics{},
        [](auto& dict, auto font) { return dict.GetHorizontalMetrics(font); });
}

TpxRef<TpxTranslator> xqTextDispFontWrapper::createTranslator(TpxEncoding encoding) const
{
    return askFont(getEngineFont(), TpxRef<TpxTranslator>(),
        [&](auto&, auto font) { return AdoptTpx(Tpx().translator.NewTranslator(encoding, font)); });
}

std::uint32_t xqTextDispFontWrapper::getGlyphCount() const
{
    return askFont(getEngineFont(), std::uint32_t{0},
        [](auto& dict, auto font) { return dict.GetNumGlyphs(font); });
}

float xqTextDispInstWrapper::getGlyphAdvance(TpxGlyphID glyph) const
{
    // A glyph whose width can't be had takes no room.
    return answerOr(0.f, [&] { return instance_.getGlyphWidth(glyph); });
}

TpxBox xqTextDispInstWrapper::getGlyphBounds(TpxGlyphID glyph) const
{
    return instance_.getGlyphBox(glyph).value_or(TpxBox{});
}

Status xqTextDispInstWrapper::positionGlyphs(
    std::span<TpxRunGlyph>, const TpxLayoutRequest& request, TpxLayoutCallbacks& run)
{
    // The glyph span isn't used, as the engine gets only the request and the callbacks in `run`.
    // An exception caught here ends as noFont, like a missing font; a layout that the engine turns
    // down ends as unsupported.
    return askFont(getEngineFont(), Status::noFont, [&](auto&, auto font) {
        return Tpx().layout.LayOut(font, request, run) ? Status::done : Status::unsupported;
    });
}

Status xqTextDispInstWrapper::mapText(
    std::u16string_view text, std::span<TpxRunGlyph> glyphs, std::size_t& count) const
{
    return answerOr(Status::noGlyph, [&] {
        // The font engine reads text in the encoding of the instance.
        xqFontItem* own = instance_.getFontInfo();
        // The text goes to the fallback item at the same size, not to the font's own item. If one
        // of the items or the engine instance is missing, there is nothing to ask.
        xqFontItem* unicode = own ? own->getFallbackItem() : nullptr;
        const TpxInstance instance
            = unicode ? unicode->getFontInstance(instance_.getSize()).getEngineInstance() : nullptr;
        if (!instance)
            return Status::noFont;
        std::string bytes;
        // Two bytes for each unit, high byte first: U+0041 becomes 00 41. A surrogate pair goes in
        // as four bytes.
        for (const char16_t unit : text)
            bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
        count = Tpx().instance.GetNumGlyphIDs(instance, bytes.data(), bytes.size());
        // `count` is set by now, so the caller learns how much room it needs. The check must come
        // before GetGlyphIDs(), which isn't told the size of `glyphs`.
        if (count > glyphs.size())
            return Status::outputTooSmall;
        Tpx().instance.GetGlyphIDs(instance, bytes.data(), bytes.size(), glyphs.data());
        return Status::done;
    });
}
