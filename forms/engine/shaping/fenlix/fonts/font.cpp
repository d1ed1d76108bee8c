/*
 * Sets up a font and answers what shaping asks of it: glyphs for characters, advances, boxes, mark
 * classes and joining forms. A derived class calls makeFontInstance and then finishSetUp once
 * characters can be mapped; readMetrics has to come before both. Character and glyph records are
 * made on first request and kept in two maps, each under its own shared lock. Making a character
 * record also asks for the glyph record, so the character lock is taken before the glyph lock, and
 * the opposite order could deadlock.
 */
#include "forms/engine/shaping/fenlix/fonts/font.h"

#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/unicode/char_properties.h"

#include <cmath>
#include <mutex>
#include <shared_mutex>

namespace shaping {

namespace {

// Fonts come out of documents. With their measures bounded, no sum over a line overflows.
float inRange(float measure, float scale = 1)
{
    constexpr float maxEms = 4096;
    // At scale 12 the limit is 49152. Infinity and NaN become 0, as clamp can't deal with NaN.
    const float limit = maxEms * std::abs(scale);
    return std::isfinite(measure) ? std::clamp(measure, -limit, limit) : 0;
}

// Looks under the shared lock first and makes the record under the exclusive one. `make` runs
// while that lock is held, so it must not ask for a record of the same map.
template <class Record, class Make>
Record& findOrMake(RecordMap<Record>& map, WRSharedLock& lock, std::uint32_t key, Make make)
{
    {
        const std::shared_lock reading(lock);
        if (Record* record = map.find(key))
            return *record;
    }
    const std::unique_lock writing(lock);
    return map.add(key, make());
}

}

FenlixFont::FenlixFont(IWRFontContext& context)
    : context_(context)
    , ligatureSetLock_(context.getLockProvider(), "FenlixFont::findLigatureSet")
    , codeInfoLock_(context.getLockProvider(), "FenlixFont::GetCodeInfo")
    , glyphInfoLock_(context.getLockProvider(), "FenlixFont::GetGlyphInfo")
{
}

FenlixFont::~FenlixFont()
{
    for (const FontInstance instance : {fontInstance_, scaledInstance_}) {
        if (instance)
            getFontAccess().releaseFontInstance(instance);
    }
}

bool FenlixFont::readMetrics(FontID id)
{
    IWRFontAccess& access = getFontAccess();
    fontID_ = id;
    mapsWordSpaces_ = context_.getFontInfo()->mapsWordSpaces(id);
    missingGlyph_ = access.getFontMissingGlyph(id);
    const FontMetrics metrics = access.getFontMetrics(id);
    fontMetrics_ = {inRange(metrics.top), inRange(metrics.bottom), inRange(metrics.gap)};
    isIconFont_ = access.getFontKeyName(id) == "LPPIcons";
    for (const WRExtension& extension : context_.getExtensions()) {
        // Sent last, when the id, the missing glyph and the metrics are there for an extension to
        // read.
        FontMadeMessage message{.font = this};
        extension.send(message);
    }
    return true;
}

bool FenlixFont::makeFontInstance(CMap cmap)
{
    cmap_ = cmap;
    // At size 1 by 1 the measures come out in ems, and callers scale them by the run size.
    fontInstance_ = getFontAccess().createFontInstance(fontID_, {1, 1}, cmap);
    return fontInstance_;
}

// The order matters: the space glyph and its advance come first, because the joiners and the
// kashida widths are derived from them.
void FenlixFont::finishSetUp()
{
    spaceGlyph_ = getGlyphForChar(' ');
    spaceAdvance_ = spaceGlyph_ == noGlyph ? 0.5f : GetGlyphInfo(spaceGlyph_).advance;
    kashidaGlyph_ = getGlyphForChar(tatweel);
    // The non-joiner takes the space glyph even if the font maps it, the joiner below only when
    // the font lacks it.
    GetCodeInfo(zeroWidthNonJoiner).glyph = spaceGlyph_;
    zwjGlyph_ = getGlyphForChar(zeroWidthJoiner);
    if (zwjGlyph_ == noGlyph)
        GetCodeInfo(zeroWidthJoiner).glyph = spaceGlyph_;
    if (kashidaGlyph_ != noGlyph)
        setUpKashida();
    setUpFarsiYeh();

    // The Thai letters that lose their lower part over a vowel keep it, if they must.
    for (const auto& [letter, shortened] : {std::pair{0x0E0D, 0xF70F}, {0x0E10, 0xF700}}) {
        if (getGlyphForChar(shortened) == noGlyph)
            GetCodeInfo(shortened).glyph = getGlyphForChar(letter);
    }
}

void FenlixFont::setUpKashida()
{
    const GlyphInfo& kashida = GetGlyphInfo(kashidaGlyph_);
    kashidaAdvance_ = kashida.advance;
    kashidaTop_ = kashida.box.yMax;
    const float twoSpaces = 2 * spaceAdvance_;
    // The narrower the kashida is against two spaces, the more freely it stretches. With two
    // spaces of 0.5, an advance of 0.05 gives about 0.17 to 0.5, one of 0.15 gives 0.15 to 0.45,
    // 0.25 gives 0.25 to 0.5, and 0.35 gives 0 to 0.5.
    const auto widths = [&, advance = kashidaAdvance_]() -> std::pair<float, float> {
        if (twoSpaces * 0.2 > advance)
            return {twoSpaces / 3, twoSpaces};
        if (twoSpaces * 0.4 > advance)
            return {advance, 3 * advance};
        if (twoSpaces * 0.6 > advance)
            return {advance, 2 * advance};
        return {0, twoSpaces * 0.8 > advance ? twoSpaces : advance};
    };
    std::tie(kashidaMinWidth_, kashidaMaxWidth_) = widths();
}

// Farsi yeh looks like yeh before a letter, and like alef maksura elsewhere.
void FenlixFont::setUpFarsiYeh()
{
    using enum JoiningForm;
    if (getGlyphForChar(0x064A) == noGlyph)
        return;
    const GlyphForms yeh = GetGlyphInfo(getGlyphForChar(0x064A)).forms;
    const GlyphForms maksura = GetGlyphInfo(getGlyphForChar(0x0649)).forms;
    GlyphForms borrowed{{maksura[isolated], yeh[initial], yeh[medial], maksura[final]}};
    CodeInfo& farsiYeh = GetCodeInfo(0x06CC);
    // Here the glyph is missing or shared with yeh or alef maksura. The forms are kept per
    // character then, since changing the glyph's record would change the other letter as well.
    if (farsiYeh.glyph == noGlyph || farsiYeh.glyph == maksura[isolated]
        || farsiYeh.glyph == yeh[isolated]) {
        // The index is taken before the push, so it is that of the new entry.
        farsiYeh.formIndex = static_cast<int>(syntheticForms_.size());
        farsiYeh.glyph = maksura[isolated];
        syntheticForms_.push_back(borrowed);
        return;
    }
    // The letter has a glyph of its own, so its record can be filled in directly, and forms that
    // the font supplies stay.
    borrowed[isolated] = farsiYeh.glyph;
    GlyphForms& own = GetGlyphInfo(farsiYeh.glyph).forms;
    for (const JoiningForm form : GlyphForms::all) {
        if (own[form] == noGlyph)
            own[form] = borrowed[form];
    }
}

CodeInfo& FenlixFont::findOrMakeCodeInfo(char32_t ch)
{
    return findOrMake(codeInfoMap_, codeInfoLock_, ch, [&] {
        CodeInfo info{ch};
        fillCodeInfo(info);
        return info;
    });
}

// Finds the glyphs of a character and marks the glyph's record when the character is a mark. A
// class from an extension goes before the plain one, and makes a mark even of a character that
// Unicode doesn't count as non-spacing.
void FenlixFont::fillCodeInfo(CodeInfo& info)
{
    constexpr std::uint32_t plainMarkClass = 5;
    lookupCharGlyphs(info);
    if (info.glyph == noGlyph)
        return;
    GlyphInfo& glyph = GetGlyphInfo(info.glyph);
    const std::uint32_t markClass = classifyByExtensions(info.ch, info.glyph);
    if (markClass != 0 || IsNonSpacingMark(info.ch)) {
        glyph.flags |= GlyphInfo::mark;
        glyph.markClass = markClass != 0 ? markClass : plainMarkClass;
    }
}

std::uint32_t FenlixFont::classifyByExtensions(char32_t ch, GlyphID glyph)
{
    const ClassifyMessage question{.font = this, .character = ch, .glyph = glyph};
    ClassifyMessage best = question;
    for (const WRExtension& extension : context_.getExtensions()) {
        // Each extension gets a fresh copy of the question, so none sees another's answer. On
        // equal confidence the earlier answer stays.
        ClassifyMessage answer = question;
        if (extension.send(answer) && answer.confidence > best.confidence)
            best = answer;
    }
    return best.markClass;
}

GlyphInfo& FenlixFont::findOrMakeGlyphInfo(GlyphID glyph)
{
    return findOrMake(glyphInfoMap_, glyphInfoLock_, glyph, [&] {
        GlyphInfo info{glyph};
        info.forms[JoiningForm::isolated] = glyph;
        fillGlyphInfo(info);
        // The record of noGlyph gets the measures of the missing glyph, which is what will be
        // drawn.
        fillGlyphMetrics(info, glyph == noGlyph ? missingGlyph_ : glyph);
        return info;
    });
}

// The record has the fake id but the form and measures of the glyph that is drawn. If the fake id
// has a record already, that one is returned and drawGlyph plays no part.
GlyphInfo& FenlixFont::GetFakedGlyphInfo(GlyphID fakeGlyph, GlyphID drawGlyph)
{
    return findOrMake(glyphInfoMap_, glyphInfoLock_, fakeGlyph, [&] {
        GlyphInfo info{fakeGlyph, flagsOfClass(TpxGlyphClassValue::mark)};
        info.flags |= GlyphInfo::faked;
        info.forms[JoiningForm::isolated] = drawGlyph;
        fillGlyphMetrics(info, drawGlyph);
        return info;
    });
}

void FenlixFont::fillGlyphMetrics(GlyphInfo& info, GlyphID glyph)
{
    // Without a font instance a glyph is one em wide and its box is left as it was.
    info.advance = 1;
    if (!fontInstance_)
        return;
    info.advance = inRange(getFontAccess().getGlyphAdvanceEx(fontInstance_, glyph, -1));
    const GlyphBox box = getFontAccess().getGlyphBounds(fontInstance_, glyph);
    info.box = {inRange(box.xMin), inRange(box.yMin), inRange(box.xMax), inRange(box.yMax)};
}

std::uint16_t FenlixFont::flagsOfClass(TpxGlyphClassValue glyphClass)
{
    return GlyphInfo::classified | GlyphInfo::formsResolved
        | (glyphClass == TpxGlyphClassValue::mark ? GlyphInfo::mark : 0)
        | (glyphClass == TpxGlyphClassValue::ligature ? GlyphInfo::ligature : 0);
}

// The count may exceed the room given, so a caller with a span of one can see that a second glyph
// exists. A character without a glyph counts as one, the missing glyph.
int FenlixFont::getGlyphsForChar(char32_t ch, std::span<GlyphID> glyphs)
{
    const CodeInfo& info = GetCodeInfo(ch);
    const int count = info.glyph2 == noGlyph ? 1 : 2;
    const GlyphID all[] = {info.glyph == noGlyph ? missingGlyph_ : info.glyph, info.glyph2};
    std::copy_n(all, std::min<std::size_t>(count, glyphs.size()), glyphs.begin());
    return count;
}

// Keeps one scaled instance, that of the last size asked for, so changing sizes back and forth
// makes a new one each time.
float FenlixFont::getScaledAdvance(GlyphID glyph, int aux, PointSize scale)
{
    IWRFontAccess& access = getFontAccess();
    const auto measure
        = [&] { return inRange(access.getGlyphAdvanceEx(scaledInstance_, glyph, aux), scale.x); };
    {
        const std::shared_lock reading(glyphInfoLock_);
        // Measured while the lock is held; otherwise another thread could release the instance in
        // between.
        if (scaledInstance_ && scaledSize_ == scale)
            return measure();
    }
    const std::unique_lock writing(glyphInfoLock_);
    const FontInstance made = access.createFontInstance(fontID_, scale, cmap_);
    // On failure the advance is one em, and the earlier instance stays in use for its own size.
    if (!made)
        return scale.x;
    if (scaledInstance_)
        access.releaseFontInstance(scaledInstance_);
    scaledInstance_ = made;
    scaledSize_ = scale;
    return measure();
}

bool FenlixFont::hasNativeDigits(DigitSet digitSet)
{
    constexpr char32_t testDigits[] = {0x0030, 0x0660, 0x06F5, 0x06F0, 0x0E50, 0x0ED0, 0x0966,
        0x09E6, 0x0A66, 0x0AE6, 0x0B66, 0x0BE7, 0x0C66, 0x0CE6, 0x0D66, 0x0F20, 0x17E0, 0x1040};
    // Tests one digit of each set, once per font. Bit 0 is set when all are done, so asking for
    // set 0 gives true.
    if (!nativeDigits_[0]) {
        for (std::size_t set = 1; set < nativeDigits_.size(); ++set) {
            // Preset to the missing glyph, which is also what an unmapped digit yields, so only a
            // real glyph counts.
            GlyphID glyph = missingGlyph_;
            getGlyphsForChar(testDigits[set - 1], {&glyph, 1});
            nativeDigits_[set] = glyph != missingGlyph_;
        }
        nativeDigits_[0] = true;
    }
    return static_cast<std::size_t>(digitSet) < nativeDigits_.size() && nativeDigits_[digitSet];
}

// The pointer leads into a vector that grows only in setUpFarsiYeh, so it must not be held across
// set-up.
const GlyphForms* FenlixFont::getSyntheticForms(char32_t ch)
{
    const int index = GetCodeInfo(ch).formIndex;
    return index < 0 ? nullptr : &syntheticForms_[index];
}

void FenlixFont::refreshGlyphInfo(const FenlixStrike& strike)
{
    GlyphInfo& info = GetGlyphInfo(strike.glyph);
    // A glyph that is neither classified nor drawn as a mark keeps its flags.
    if (!(info.flags & GlyphInfo::classified) && strike.glyphClass != TpxGlyphClassValue::mark)
        return;
    // Cleared before it is set, so the latest strike decides.
    info.flags &= ~GlyphInfo::joinsBackwards;
    if (strike.glyphProps != GlyphProps::none && strike.glyphProps != GlyphProps::mark)
        info.flags |= GlyphInfo::joinsBackwards;
}

void FenlixFont::resolveJoiningForms(GlyphInfo& info, ScriptCode, LanguageCode)
{
    // Without tables there is nothing to look up; the flag records that the question is settled,
    // whatever the script and language.
    info.flags |= GlyphInfo::formsResolved;
}

const LigatureSet* FenlixFont::findLigatureSet(
    LigatureMode mode, ScriptCode script, LanguageCode language)
{
    return ligatureSets_.findLigatureSet(mode, script, language);
}

}
