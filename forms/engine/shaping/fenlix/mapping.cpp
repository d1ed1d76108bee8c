/*
 * Chooses fonts for the characters and appends their glyphs. The text is cut into runs that share
 * script, level and language, and each run is offered to one font after another until all its
 * characters are taken. While a script maps its clusters, the answers for single characters name
 * the font they want, and that choice becomes the font of the next attempt. The style's own font
 * comes first, then a fallback from the client, then a default font for the script. The same
 * questions about digits and missing glyphs can be asked of two fonts and a plain text without any
 * layout.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/scripts/cursive_scripts.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "pellumo/api/ascii.h"

namespace shaping {

namespace {

constexpr DigitSet europeanDigits = 1, persianDigits = 3, easternDigits = 4;

// `codeAt` gives 0 outside the text.
template <class CodeAt> bool belongsToNumber(char32_t code, int index, CodeAt codeAt)
{
    // A period counts when it has a digit on both sides, so the one in "3.5" does and the one in
    // "35." does not.
    return isASCIIDigit(code) || code == '%'
        || (code == '.' && isASCIIDigit(codeAt(index - 1)) && isASCIIDigit(codeAt(index + 1)));
}

// Packs the script into a negative choice, which stays apart from 0 for the style font and 1 for
// the client's fallback. Script 9 gives -10, and `resolveFallbackFont` gets 9 back with another
// complement. Scripts below zero count as 0.
FontChoice choiceOfDefaultFont(ScriptCode script)
{
    return static_cast<FontChoice>(~std::max(static_cast<int>(script), 0));
}

std::optional<ScriptCode> scriptOfDigits(DigitSet set)
{
    constexpr std::int16_t from2[]
        = {4, 4, 4, 21, 20, 9, 13, 10, 11, 12, 14, 15, 16, 17, 26, 20, 19};
    // The table starts at set 2, so set 2 reads entry 0 and set 18 the last one.
    return set >= 2 && set <= 18 ? std::optional(ScriptCode{from2[set - 2]}) : std::nullopt;
}

// Changes one character into exactly one other, as the characters keep their indices. A mapping to
// several characters leaves the code as it was, unless the table has a single capital for it.
char32_t changeCase(char32_t code, CharProperty which, LanguageCode language)
{
    // Their capitals are several characters.
    constexpr std::pair<char32_t, char32_t> greekCapitals[] = {{0x0390, 0x03AA}, {0x03B0, 0x03AB},
        {0x1F52, 0x03A5}, {0x1F54, 0x03A5}, {0x1F56, 0x03A5}, {0x1FB2, 0x1FBC}, {0x1FB4, 0x1FBC},
        {0x1FB6, 0x0391}, {0x1FB7, 0x1FBC}, {0x1FC2, 0x1FCC}, {0x1FC4, 0x1FCC}, {0x1FC6, 0x0397},
        {0x1FC7, 0x1FCC}, {0x1FD2, 0x03AA}, {0x1FD3, 0x03AA}, {0x1FD6, 0x0399}, {0x1FD7, 0x03AA},
        {0x1FE2, 0x03AB}, {0x1FE3, 0x03AB}, {0x1FE4, 0x03A1}, {0x1FE6, 0x03A5}, {0x1FE7, 0x03A5},
        {0x1FF2, 0x1FFC}, {0x1FF4, 0x1FFC}, {0x1FF6, 0x03A9}, {0x1FF7, 0x1FFC}};
    const bool toUpper = which == CharProperty::uppercase;
    if (BaseLanguage(language) == languages::turkish && code == (toUpper ? 'i' : 'I'))
        return toUpper ? 0x0130 : 0x0131;
    for (const auto& [small, capital] : greekCapitals) {
        if (toUpper && code == small)
            return capital;
    }
    const std::u32string mapped = GetCaseMapping(code, which);
    return mapped.size() == 1 ? mapped[0] : code;
}

}

// Stops with true at the first character that calls for the second font. If either font cannot be
// had, the answer is false.
bool FenlixImpl::needsSecondFont(FontID first, FontID second, std::u32string_view text,
    DigitSet digitSet, LanguageCode language, char32_t (*mapCharacter)(char32_t))
{
    const FontsInUse inUse(getFontCache());
    FenlixFont* a = getFontCache().GetFont(first);
    FenlixFont* b = getFontCache().GetFont(second);
    if (!a || !b)
        return false;
    bool triesSecondFirst = false;
    // A set of 0 leaves the choice to the language: 3 for Farsi, 2 for Arabic and 1 for the
    // others.
    if (digitSet == 0) {
        language = BaseLanguage(language);
        digitSet = language == languages::farsi ? persianDigits
            : language == languages::arabic     ? 2
                                                : europeanDigits;
        // In Hebrew text a Hebrew second font gets the digits even if the first font has them too.
        // `mapDigit` has the same preference.
        triesSecondFirst = language == languages::hebrew
            && getFontInfo().getScript(first) != ScriptCode::hebrew
            && getFontInfo().getScript(second) == ScriptCode::hebrew;
    }
    const auto codeAt = [&](int index) -> char32_t {
        if (index < 0 || index >= std::ssize(text))
            return 0;
        return mapCharacter ? mapCharacter(text[index]) : text[index];
    };
    for (int i = 0; i < std::ssize(text); ++i) {
        const char32_t code = codeAt(i);
        // Numbers are judged by the whole digit set and other characters by their own glyph. In an
        // icon font digits are characters like any other.
        if (belongsToNumber(code, i, codeAt) && !a->isIconFont()
                ? b->hasNativeDigits(digitSet)
                    && (triesSecondFirst || !a->hasNativeDigits(digitSet))
                : a->getGlyphForChar(code) == noGlyph && b->getGlyphForChar(code) != noGlyph)
            return true;
    }
    return false;
}

void FenlixImpl::mapText()
{
    runFirst = runRemaining = 0;
    // `nextFontRun` reads the script of each character from here, so this must come before the
    // first run.
    scriptServer_.ItemizeScripts(charScripts_);
    lineAscent_ = lineDescent_ = lineGap_ = 0;
    while (nextFontRun())
        mapFontRun();
    syncChars();
    stage = stages::mapped;
}

bool FenlixImpl::nextFontRun()
{
    // `mapFontRun` advances `runFirst` past all it has mapped, so each run begins where the one
    // before ended.
    if (runFirst == chars.getCount())
        return false;
    const Style style = chars.at(runFirst).style;
    run = {style, 1, charScripts_[runFirst], client().getLanguageCode(style),
        chars.at(runFirst).level};
    if (const ScriptPosition position = client().getScriptPosition(style);
        position != ScriptPosition::normal) {
        const Tag key = position == ScriptPosition::superscript ? "cfps"_tag : "cfbs"_tag;
        // Without an answer from the client, raised and lowered text is set at 0.583 of its size.
        run.sizeScale = queryClientAttribute<float>("CORE"_tag, key, style).value_or(0.583f);
    }
    int end = runFirst + 1;
    // A new style alone does not end the run. It may go on as long as the language is the same and
    // the two styles need no break between them, which is why the style is set again for each
    // character later.
    for (; end < chars.getCount(); ++end) {
        const FenlixChar& next = chars.at(end);
        if (next.level != run.level || charScripts_[end] != run.script
            || (next.style != style
                && (client().getLanguageCode(next.style) != run.language
                    || needsBreak(0, style, next.style))))
            break;
    }
    runRemaining = end - runFirst;
    // The unknown script is resolved after the loop, because the loop compares the characters with
    // `run.script`. Resolved earlier, it would no longer match them and the run would end after
    // one character.
    if (run.script == ScriptCode::unknown)
        run.script = scriptServer_.processScriptCode(run.language).getScriptCode();
    currentScript = &scriptServer_.getScript(run.script);
    return true;
}

void FenlixImpl::mapFontRun()
{
    // Each choice of font has had its turn by then.
    constexpr int maxIdleAttempts = 4;

    const SizedFont styleFont = getFontForChoice(0, run.style);
    styleFontObject = &getFont(styleFont.font);
    styleSize_ = styleFont.size;
    // The cache is keyed by style and choice, but the size of a default font comes from
    // `styleSize_`, which may have just changed.
    cachedFallback_.reset();
    // Each attempt takes what it can from the front of the run, and the mapping of a character
    // leaves the next font in `nextFontChoice`.
    for (int idleAttempts = 0; runRemaining > 0; run.fontChoice = nextFontChoice) {
        // Besides testing the choice, this call loads `fallbackFont_`, which the next lines read.
        if (run.fontChoice != 0 && !resolveFallbackFont(run.fontChoice).font)
            run.fontChoice = 0;
        // Font and size are copied, because looking for a font during the attempt may overwrite
        // `fallbackFont_`.
        currentFont = run.fontChoice == 0 ? styleFontObject : fallbackFont_.font;
        runSize = run.fontChoice == 0 ? styleSize_ : fallbackFont_.size;
        // The line's height follows the metrics of the style font even while a fallback is in use,
        // though scaled by the size of the latter.
        const FontMetrics& metrics = styleFontObject->getFontMetrics();
        lineAscent_ = std::max(lineAscent_, -metrics.top * runSize.y);
        lineDescent_ = std::max(lineDescent_, metrics.bottom * runSize.y);
        lineGap_ = std::max(lineGap_, metrics.gap * runSize.y);
        // The version of the script depends on the font, so it is selected anew for each attempt.
        currentScript = &scriptServer_.selectIndicScriptVersion(*currentScript, *currentFont);

        // After four attempts in a row without a character taken, the next one is made to take at
        // least one, so the loop ends even if two fonts keep passing a character to each other.
        const int taken = mapAttempt(idleAttempts >= maxIdleAttempts);
        idleAttempts = taken > 0 ? 0 : idleAttempts + 1;
        runFirst += taken;
        runRemaining -= taken;
    }
}

// Gives the number of characters that the current font took.
int FenlixImpl::mapAttempt(bool mustAdvance)
{
    const int attemptStart = strikes.getCount();
    runCount = runRemaining;
    int position = runFirst;
    while (position < fontRunEnd()) {
        FenlixChar& character = chars.at(position);
        character.joiningClass = GetJoiningClass(character.code);
        // The style may change within a run, and the questions to the client go by `run.style`.
        run.style = character.style;
        // No result means that this font did not take the cluster. The attempt ends there and the
        // cluster is the first of the next attempt.
        if (const auto next = currentScript->processCluster(position, strikes.getCount()))
            position = *next;
        else if (mustAdvance && position == runFirst)
            appendGlyph(nullptr, position++, 1);
        else
            break;
    }
    for (int i = attemptStart; i < strikes.getCount(); ++i) {
        if (strikes.at(i).glyph == noGlyph)
            strikes.at(i).glyph = currentFont->getMissingGlyph();
    }
    return position - runFirst;
}

// Keeps the last answer for one pair of style and choice. The reference is to that single slot, so
// a call with another pair changes what earlier callers hold.
const FenlixImpl::ChosenFont& FenlixImpl::resolveFallbackFont(FontChoice choice)
{
    if (cachedFallback_ == std::pair(run.style, choice))
        return fallbackFont_;
    cachedFallback_ = {run.style, choice};
    SizedFont found;
    // Negative choices are complements of scripts and take the size of the style. Others ask the
    // client, who also gives the size, and without a style there is no font.
    if (choice < 0)
        found = {getFontInfo().getDefaultFontForScript(ScriptCode(~choice)), styleSize_};
    else if (run.style)
        found = client().getFallbackFont(run.style);
    return fallbackFont_ = {found.font ? getFontCache().GetFont(found.font) : nullptr, found.size};
}

// Mode 2 leaves it to the client and allows the font if there is no answer. Otherwise any mode but
// 0 allows it.
bool FenlixImpl::mayUseFallbackFont() const
{
    return fallbackMode_ == 2
        ? queryClientAttribute<std::uint8_t>("WRS "_tag, "cmpf"_tag, run.style).value_or(1)
        : fallbackMode_ != 0;
}

// Here group 2 without an answer from the client means no, unlike the client's own fallback above,
// and of the other groups 1 alone allows the font.
bool FenlixImpl::mayUseDefaultFont() const
{
    return fallbackGroup_ == 2
        ? queryClientAttribute<std::uint8_t>("WRS "_tag, "scfb"_tag, run.style).value_or(0)
        : fallbackGroup_ == 1;
}

// A record is of use only in the attempt of its own font.
inline MappedChar FenlixImpl::switchFontOrMap(FontChoice choice, MappedChar mapped)
{
    // Set even when the font stays the same, since the next attempt begins with whatever was
    // chosen last.
    nextFontChoice = choice;
    if (choice != run.fontChoice)
        mapped.info = nullptr;
    return mapped;
}

// Gives the character to look up and, for small capitals that the font lacks, a scale for its
// size. The glyph record is left null for the caller to fill in.
inline MappedChar FenlixImpl::mapCase(char32_t code, int index)
{
    const Capitalization capitalization = client().getCapitalization(run.style);
    if (capitalization == Capitalization::none)
        return {nullptr, code};
    const char32_t lower = changeCase(code, CharProperty::lowercase, run.language);
    const char32_t upper = changeCase(code, CharProperty::uppercase, run.language);
    const auto fontHas = [&](SupportQuery query) {
        return currentFont->queryScriptSupport(run.script, query) == Support::openType;
    };
    // Imitates a small capital with the full one at 0.7 of its size, unless the client gives
    // another factor.
    const auto madeSmall = [&] {
        return MappedChar{nullptr, upper,
            queryClientAttribute<float>("CORE"_tag, "cfcs"_tag, run.style).value_or(0.7f)};
    };
    switch (capitalization) {
    case Capitalization::lowerCase:
        return {nullptr, lower};
    case Capitalization::allCaps:
        return {nullptr, upper};
    case Capitalization::titleCase: {
        const int glyphs = strikes.getCount();
        // A word starts at the first character or after a space. The test looks at the last glyph
        // appended, so it depends on characters being mapped in order.
        const bool startsWord = index == 0 || (glyphs > 0 && strikes.at(glyphs - 1).isSpace());
        return {nullptr, startsWord ? upper : code};
    }
    default:
        // A character with a capital is a small letter. If the font has small capitals, its code
        // stays as it is for the font's feature to change.
        if (upper != code)
            return fontHas(SupportQuery::smallCaps) ? MappedChar{nullptr, code} : madeSmall();
        // Capitals change under `allSmallCaps` alone. A font that makes small capitals from them
        // keeps the code, and one that makes them from small letters gets the small letter
        // instead.
        if (capitalization != Capitalization::allSmallCaps || lower == code
            || fontHas(SupportQuery::smallCapsFromCapitals))
            return {nullptr, code};
        return fontHas(SupportQuery::smallCaps) ? MappedChar{nullptr, lower} : madeSmall();
    }
}

// Tries the style font first, whatever font is current, so a run on a fallback returns to the
// style font at the first character that it can show.
MappedChar FenlixImpl::mapChar(char32_t code, int index)
{
    run.style = chars.at(index).style;
    run.level = chars.at(index).level;
    const auto codeAt
        = [&](int i) { return i >= 0 && i < chars.getCount() ? chars.at(i).code : 0; };
    // Digits are chosen by set and not by glyph. With an icon font they stay ordinary characters,
    // as its glyphs there need not be digits.
    if (belongsToNumber(code, index, codeAt) && !styleFontObject->isIconFont())
        return mapDigit(code);

    MappedChar mapped = mapCase(code, index);
    // From right to left an opening parenthesis is shown by the closing one. A result of 0 means
    // that the character has no mirror image.
    if (run.isRightToLeft() && !styleFontObject->isIconFont()) {
        if (const char32_t mirror = GetMirrorChar(mapped.code);
            mirror && client().mirrorsCharacters(run.style))
            mapped.code = mirror;
    }
    mapped.info = &styleFontObject->GetCodeInfo(mapped.code);
    if (mapped.info->glyph != noGlyph)
        return switchFontOrMap(0, mapped);

    // Leaves the record of the font it tried in `mapped`, so after a success the record belongs to
    // the font that was chosen.
    const auto isShownBy = [&](FontChoice choice) {
        FenlixFont* font = resolveFallbackFont(choice).font;
        mapped.info = font ? &font->GetCodeInfo(mapped.code) : nullptr;
        return mapped.info && mapped.info->glyph != noGlyph;
    };
    if (mayUseFallbackFont() && isShownBy(1))
        return switchFontOrMap(1, mapped);
    // The default font is considered if the style font does not support the script at all. A
    // single missing glyph is no reason for it.
    if (mayUseDefaultFont() && !getFontInfo().fontSupportsScript(*styleFontObject, run.script)
        && isShownBy(choiceOfDefaultFont(run.script)))
        return switchFontOrMap(choiceOfDefaultFont(run.script), mapped);
    // No font shows the changed character, so the original one goes to the style font, without
    // change of case or mirroring.
    return switchFontOrMap(0, {&styleFontObject->GetCodeInfo(code), code});
}

// Settles on a digit set and a font that has it, then translates the character into that set.
MappedChar FenlixImpl::mapDigit(char32_t code)
{
    const auto isHebrew = [&](const FenlixFont& font) {
        return getFontInfo().getScript(font.getFontID()) == ScriptCode::hebrew;
    };
    const auto answer = queryClientAttribute<DigitSet>("WRS "_tag, "digs"_tag, run.style);
    DigitSet set = answer ? *answer : client().getDigitSet(run.style);
    bool prefersNativeFont = false;
    // The client's attribute counts before its digit set, and 0 or -1 from either leaves the set
    // to the language.
    if (set == 0 || set == -1) {
        set = DigitSetOfLanguage(run.language, false);
        prefersNativeFont
            = BaseLanguage(run.language) == languages::hebrew && !isHebrew(*styleFontObject);
    }
    // The order is the style font, the client's fallback, then the default font of the digits'
    // script. A style font that was passed over for a Hebrew one is still used if no other is
    // found.
    const auto findFont = [&]() -> std::optional<FontChoice> {
        const bool styleFontHasSet = styleFontObject->hasNativeDigits(set);
        if (styleFontHasSet && !prefersNativeFont)
            return 0;
        const auto hasSet = [&](FontChoice choice) {
            FenlixFont* font = resolveFallbackFont(choice).font;
            return font && font->hasNativeDigits(set);
        };
        // `hasSet` has just loaded the fallback font and made sure that it is there, so the order
        // of these conditions matters.
        if (mayUseFallbackFont() && hasSet(1)
            && (!styleFontHasSet || isHebrew(*fallbackFont_.font)))
            return 1;
        if (const auto script = scriptOfDigits(set);
            script && mayUseDefaultFont() && hasSet(choiceOfDefaultFont(*script)))
            return choiceOfDefaultFont(*script);
        return styleFontHasSet ? std::optional<FontChoice>(0) : std::nullopt;
    };
    std::optional<FontChoice> choice = findFont();
    // If no font has the set, European digits get their own search. The lambda sees the new set
    // because it captures by reference.
    if (!choice && set != europeanDigits) {
        set = europeanDigits;
        choice = findFont();
    }

    if (set == persianDigits && currentFont->hasNativeDigits(easternDigits))
        set = easternDigits;
    // The table holds ten digits, then the percent sign at 10 and the decimal separator at 11. For
    // a digit the low four bits are its value, as '7' is 0x37 and gives 7.
    if (set != europeanDigits)
        code = currentScript->getDigits(set)[code == '%' ? 10 : code == '.' ? 11 : code & 15];
    constexpr char32_t arabicDecimalSeparator = 0x066B;
    // A comma takes the place of the Arabic decimal separator in a font without it.
    if (code == arabicDecimalSeparator && currentFont->getGlyphForChar(code) == noGlyph)
        code = ',';
    // The code is looked up in the current font. If another font was chosen, the record is cleared
    // and the character comes up again in the next attempt.
    return switchFontOrMap(choice.value_or(0), {&currentFont->GetCodeInfo(code), code});
}

// The glyph gets a copy of the run as it is now, so the style and level must be those of its
// character before the call.
FenlixStrike& FenlixImpl::appendSpecialGlyph(GlyphID glyph, GlyphKind kind, float fixedAdvance)
{
    FenlixStrike& strike = strikes.append();
    strike.glyph = glyph;
    strike.runInfo = run;
    strike.endStyle = run.style;
    strike.fontSize = runSize.x;
    strike.spaceWidth = runSize.x * currentFont->getSpaceAdvance();
    strike.fixedAdvance = fixedAdvance;
    strike.glyphKind = kind;
    strike.glyphProps = kind == GlyphKind::mark ? GlyphProps::mark : GlyphProps::none;
    return strike;
}

// Accepts a null record for a character that no font would take; the glyph is then looked up as
// `noGlyph` and the flags are left alone.
void FenlixImpl::appendGlyph(const CodeInfo* info, int charIndex, float sizeScale)
{
    const GlyphInfo& glyph = currentFont->GetGlyphInfo(info ? info->glyph : noGlyph);
    const GlyphKind kind = glyph.isMark() ? GlyphKind::mark
        : info && info->ch == tatweel     ? GlyphKind::typedKashida
                                          : GlyphKind::base;
    FenlixStrike& strike = appendSpecialGlyph(glyph.glyph, kind, naturalAdvance);
    // Scales the copy in the glyph and not the run itself. An imitated small capital in raised
    // text gets 0.583 * 0.7, or about 0.41.
    strike.runInfo.sizeScale *= sizeScale;
    strike.kashidaGlyph = currentFont->getKashidaGlyph();
    strike.kashidaAdvance = runSize.x * currentFont->getKashidaAdvance();
    strike.markFlags = glyph.markClass == 4 || glyph.markClass == 5;
    // The kind is kept in the saved characters too, so that both rows agree.
    if (charIndex != noCharacter)
        chars.at(charIndex).firstGlyphKind = savedChars.at(charIndex).firstGlyphKind = kind;
    if (!info)
        return;
    if (info->formIndex >= 0)
        strike.glyphFlags |= hasSyntheticForms;
    if (CodeRange{zeroWidthSpace, zeroWidthJoiner}.holds(info->ch) || IsVariationSelector(info->ch))
        strike.glyphFlags |= invisibleGlyph;
    if (!currentScript->isStandaloneChar(info->ch))
        strike.glyphFlags |= dependentGlyph;
    // One character may need two glyphs. The second is inserted as a copy after all flags are set,
    // and the log must learn of it to keep the indices of characters and glyphs in step.
    if (info->glyph2 != noGlyph) {
        const int index = strikes.getCount() - 1;
        insertStrike(strike, index + 1);
        strikes.at(index + 1).glyph = info->glyph2;
        editLog.RecordMultiple(2, index);
    }
}

// Appends a glyph for a character with a special role. Any outcome but `mapped` means that nothing
// was appended and the caller has to go on with the character.
SpecialOutcome FenlixImpl::mapSpecialChar(int index)
{
    const FenlixChar& character = chars.at(index);
    const SpecialChar& special = character.special;
    const auto append = [&](GlyphID glyph, GlyphKind kind, float advance) {
        appendSpecialGlyph(glyph, kind, advance).charFlags = character.charFlags;
        return SpecialOutcome::mapped;
    };
    const GlyphID space = currentFont->getSpaceGlyph();
    switch (special.kind) {
    case SpecialKind::marker:
        return append(space, GlyphKind::marker, 0);
    case SpecialKind::clientGlyph:
        return append(special.glyph, GlyphKind::base, naturalAdvance);
    case SpecialKind::clientGlyphAndWidth:
    case SpecialKind::object:
        // These glyphs belong to the style font, so under another font the character is handed
        // back.
        if (run.fontChoice != 0)
            return SpecialOutcome::needsStyleFont;
        // The client knows its own characters, so the index goes back through the saved log before
        // the width of an object is asked for.
        return append(special.glyph, GlyphKind::base,
            special.kind == SpecialKind::object
                ? client().getGlyphWidth(run.style, savedEditLog.MapGlyphToChar({index, 0}).index)
                : special.width);
    case SpecialKind::wordSpace:
        if (currentFont->mapsWordSpaces())
            return SpecialOutcome::mapAsWordSpace;
        return append(space, GlyphKind::wordSpace, naturalAdvance);
    case SpecialKind::flushSpace:
        hasFlushSpace = true;
        return append(space, GlyphKind::flushSpace, naturalAdvance);
    // Tabs and indents start with no width.
    case SpecialKind::tab:
        return append(space, GlyphKind::tab, 0);
    case SpecialKind::rightTab:
        return append(space, GlyphKind::rightTab, 0);
    case SpecialKind::indent:
        return append(space, GlyphKind::indent, 0);
    // The character's own glyph is used with its natural width, and the space stands in with the
    // given width if there is none.
    case SpecialKind::spaceIfMissing:
        if (const GlyphID glyph = currentFont->getGlyphForChar(character.code); glyph != noGlyph)
            return append(glyph, GlyphKind::base, naturalAdvance);
        return append(space, GlyphKind::base, special.width);
    default:
        return SpecialOutcome::ordinary;
    }
}

char32_t FenlixImpl::getLoneMarkBase()
{
    // The client is asked once, with the style of the first character, and 0 is remembered as the
    // answer if it has none. While there are no characters nothing is remembered.
    if (!loneMarkBase_ && chars.getCount() > 0)
        loneMarkBase_
            = queryClientAttribute<char32_t>("CORE"_tag, "blmh"_tag, chars.at(0).style).value_or(0);
    return loneMarkBase_.value_or(0);
}

// Narrows the run to the glyphs from `glyphStart` to the end while the features are applied, then
// puts the old bounds back. In between, `runFirst` and `runCount` count glyphs, whereas
// `mapAttempt` uses them for characters.
void FenlixImpl::applyToSyllable(int glyphStart, const FeatureRangeList& ranges, EditLog& log)
{
    const int first = std::exchange(runFirst, glyphStart);
    const int count = std::exchange(runCount, strikes.getCount() - glyphStart);
    currentFont->applyFeatures(*this, ranges, log);
    runFirst = first;
    runCount = count;
}

}
