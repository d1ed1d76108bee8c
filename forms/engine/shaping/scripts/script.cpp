/*
 * Shapes text by the rules that hold where a script has none of its own, and supplies the defaults
 * that other scripts override or fall back on. processCluster tries the engine's special
 * characters, then the active extensions, then the font's own mapping, and adds the result to the
 * engine's strikes. An empty result asks for another font; otherwise the position returned lies
 * behind the one given. Marks are matched to ligature components through the edit log, which links
 * glyphs to characters.
 */
#include "forms/engine/shaping/scripts/script.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_access.h"

#include <numeric>

namespace shaping {

namespace {

const WRExtension* FindExtensionForChar(FenlixImpl& engine, FenlixFont* font, int position)
{
    const ClaimMessage question{
        .engine = &engine, .font = font, .position = position, .end = engine.fontRunEnd()};
    ClaimMessage best = question;
    const WRExtension* chosen = nullptr;
    for (ActiveExtension& active : engine.activeExtensions) {
        // Each extension answers on a fresh copy of the question, so no answer leaks into the
        // next. The score counts only between equal levels: level 2 with score 1 beats level 1
        // with score 9.
        ClaimMessage answer = question;
        if (active.resumePosition > position || !active.extension->send(answer))
            continue;
        if (answer.level > best.level
            || (answer.level == best.level && answer.score > best.score)) {
            best = answer;
            chosen = active.extension;
        } else {
            // One that is passed over isn't asked again before the position it named.
            active.resumePosition = answer.resumePosition;
        }
    }
    return best.score != 0 ? chosen : nullptr;
}

// Gives the number of characters it took.
int ShapeWithExtension(FenlixImpl& engine, const WRExtension& extension, int position)
{
    ShapeMessage message{.engine = &engine,
        .font = engine.currentFont,
        .size = engine.runSize,
        .segment = noSegment,
        .first = position,
        .end = engine.fontRunEnd()};
    // The edit point is the end of the buffer, so new glyphs follow those already there. The gap
    // is closed before the answer is looked at, as the caller goes on appending after a refusal.
    engine.strikes.setEditPoint(engine.strikes.getCount());
    const bool isShaped = extension.send(message);
    engine.strikes.closeGap();
    // The end is held to the font run: from position 5 with a run end of 9, an answer of 12 gives
    // 4.
    return isShaped ? std::min(message.end, engine.fontRunEnd()) - position : 0;
}

bool takesNoRoom(char32_t code)
{
    return CodeRange{zeroWidthNonJoiner, 0x200F}.holds(code) || code == '\r' || code == '\n';
}

}

bool IsVariationSelector(char32_t code)
{
    constexpr CodeRange selectors[] = {{0x180B, 0x180D}, {0xFE01, 0xFE0F}, {0xE0100, 0xE01EF}};
    // The ranges ascend, so one comparison spares text below the first of them the search.
    return code >= selectors[0].first && isInRanges(code, selectors);
}

bool WRScript::acceptsChar(char32_t code) const
{
    return GetCharScript(code) == ScriptCode::unknown;
}

bool WRScript::isCommonPunctuation(char32_t code)
{
    return std::u32string_view(U"!$()*+-./:[]{}«»÷").find(code) != std::u32string_view::npos;
}

bool WRScript::isNeutralChar(char32_t code) const
{
    // Depends on the order of the enumerators: whatever is listed after RLO counts as neutral.
    return GetBidiClass(code, engine_.getBidiClassProperty()) > BidiClass::RLO;
}

WRScript::Digits WRScript::getDigits(DigitSet set) const
{
    constexpr char32_t zeros[] = {'0', '0', 0x0660, 0x0660, 0x06F0, 0x0E50, 0x0ED0, 0x0966, 0x09E6,
        0x0A66, 0x0AE6, 0x0B66, 0x0BE6, 0x0C66, 0x0CE6, 0x0D66, 0x0F20, 0x17E0, 0x1040};
    Digits digits{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, '%', '.', ','};
    // A set outside the table gets ASCII digits. Set 7 starts at U+0966 and counts up from there,
    // which works because Unicode keeps the ten digits of a script together.
    std::iota(
        digits.begin(), digits.begin() + 10, zeros[set >= 0 && set < std::ssize(zeros) ? set : 0]);
    if (set >= 2 && set <= 4)
        std::iota(digits.begin() + 10, digits.end(), U'\u066A');
    // Persian differs from Arabic in three digits only.
    if (set == 3)
        std::iota(digits.begin() + 4, digits.begin() + 7, U'\u06F4');
    return digits;
}

std::optional<int> WRScript::processCluster(int position, int)
{
    const SpecialOutcome special = engine_.mapSpecialChar(position);
    if (special == SpecialOutcome::mapped)
        return position + 1;
    // In a run with a fallback font the extensions are first asked about the style's own font. If
    // one claims the character there, choice 0 is requested and nothing is appended.
    const bool hasExtensions = !engine_.activeExtensions.empty();
    if (special == SpecialOutcome::needsStyleFont
        || (hasExtensions && engine_.run.fontChoice != 0
            && FindExtensionForChar(engine_, engine_.styleFontObject, position))) {
        engine_.nextFontChoice = 0;
        return std::nullopt;
    }
    if (const WRExtension* extension
        = hasExtensions ? FindExtensionForChar(engine_, engine_.currentFont, position) : nullptr) {
        if (const int taken = ShapeWithExtension(engine_, *extension, position); taken > 0) {
            if (!engine_.segments.empty())
                engine_.segments.back().segData = extension;
            return position + taken;
        }
    }

    const MappedChar mapped = engine_.mapChar(engine_.chars.at(position).code, position);
    if (!mapped.info)
        return std::nullopt;
    std::optional<GlyphID> variant;
    if (position + 1 < engine_.fontRunEnd()
        && IsVariationSelector(engine_.chars.at(position + 1).code)) {
        IWRFontAccess& access = engine_.getFontAccess();
        const FontID font = engine_.currentFont->getFontID();
        const char32_t pair[] = {mapped.code, engine_.chars.at(position + 1).code};
        variant = access.findGlyph(font, {pair, 2}, access.getUnicodeCMap(font));
    }

    const int glyph = engine_.strikes.getCount();
    engine_.appendGlyph(mapped.info, position, mapped.sizeScale);
    FenlixStrike& strike = engine_.strikes.at(glyph);
    if (takesNoRoom(mapped.code))
        strike.fixedAdvance = 0;
    if (mapped.code == zeroWidthJoiner)
        strike.glyphFlags |= joinerGlyph;
    strike.charFlags = engine_.chars.at(position).charFlags;
    if (special == SpecialOutcome::mapAsWordSpace)
        strike.glyphKind = GlyphKind::wordSpace;
    // Without a glyph for the pair the selector isn't taken, and the next call meets it as a
    // character of its own. With one, the log must show two characters for one glyph.
    if (!variant)
        return position + 1;
    strike.glyph = *variant;
    engine_.editLog.RecordReplace(2, engine_.strikes.getCount() - 1, 1);
    return position + 2;
}

void WRScript::applyDefaultFeatures()
{
    engine_.applyToRun({"locl"_tag, "ccmp"_tag});
}

std::span<const Tag> WRScript::getPositioningFeatures() const
{
    static constexpr Tag tags[] = {"mark"_tag, "mkmk"_tag};
    return tags;
}

WRScript::ComponentLocator WRScript::getComponentLocator() const
{
    return LocateLigatureComponent;
}

int LocateLigatureComponent(FenlixImpl& engine, int mark)
{
    // The mark is traced to its character, back over other marks to their base, and forward to
    // where that base went. With f and i joined and an accent typed behind them, the accent leads
    // to i and so to the second component.
    const int from = engine.savedEditLog.version();
    int base = engine.editLog.MapGlyphToChar({mark, 0}, from).index;
    if (base >= engine.savedChars.getCount())
        return 0;
    while (base >= 0 && engine.savedChars.at(base).firstGlyphKind == GlyphKind::mark)
        --base;
    return base < 0 ? 0 : engine.editLog.MapCharToGlyph({base, 0}, from).component;
}

}
