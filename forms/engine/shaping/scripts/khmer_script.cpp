/*
 * Shapes Khmer text one syllable at a time: the characters are read into a list of parts, written
 * out again in visual order, and given to the font with the ranges its features apply to.
 * processCluster drives this: parse and the take helpers move `next_` forward, and writeSyllable
 * turns what they gathered into `written_` and `ranges_`. These buffers are emptied for each
 * syllable, while `needsBase_` carries over from one to the next. Text that opens no syllable goes
 * to the plain script.
 */
#include "forms/engine/shaping/scripts/khmer_script.h"

#include "forms/engine/shaping/fenlix/engine.h"

#include <algorithm>

namespace shaping {

namespace {

constexpr char32_t coeng = 0x17D2, ro = 0x179A, vowelE = 0x17C1, dottedCircle = 0x25CC;

// Each class is a bit of its own, so that `take` can ask for several at once, as with `consonant |
// independentVowel`.
enum KhmerClass : unsigned {
    independentVowel = 1,
    consonant = 2,
    coengSign = 4,
    preBaseVowel = 8,
    belowVowel = 16,
    aboveVowel = 32,
    postBaseVowel = 64,
    sign = 128,
    postBaseSign = 256,
    registerShifter = 2048,
    splitVowel = 8192,
};

// 0 for what has no place in a syllable.
unsigned classOf(char32_t code)
{
    static constexpr std::pair<CodeRange, KhmerClass> classes[] = {{{0x1780, 0x17A2}, consonant},
        {{0x17A3, 0x17B3}, independentVowel}, {{0x17B6}, postBaseVowel},
        {{0x17B7, 0x17BA}, aboveVowel}, {{0x17BB, 0x17BD}, belowVowel},
        {{0x17BE, 0x17C0}, splitVowel}, {{0x17C1, 0x17C3}, preBaseVowel},
        {{0x17C4, 0x17C5}, splitVowel}, {{0x17C6}, sign}, {{0x17C7, 0x17C8}, postBaseSign},
        {{0x17C9, 0x17CA}, registerShifter}, {{0x17CB, 0x17D1}, sign}, {{coeng}, coengSign},
        {{0x17D3}, sign}, {{0x17DC}, consonant}, {{0x17DD}, sign}};
    for (const auto& [range, khmerClass] : classes) {
        if (range.holds(code))
            return khmerClass;
    }
    return 0;
}

}

WRKhmerScript::WRKhmerScript(FenlixImpl& engine)
    : WRNamedScript(engine, "Khmer", ScriptCode::khmer, "khmr"_tag)
{
}

std::span<const Tag> WRKhmerScript::getPositioningFeatures() const
{
    static constexpr Tag tags[] = {"abvm"_tag, "blwm"_tag, "mark"_tag};
    return tags;
}

std::uint32_t WRKhmerScript::filterPlacementFlags(std::uint32_t) const
{
    return unlessFontPlaces;
}

// Fonts join a consonant with its AA, and what is typed behind that stands over it.
WRScript::ComponentLocator WRKhmerScript::getComponentLocator() const
{
    return [](FenlixImpl& engine, int mark) {
        return int{(engine.strikes.at(mark).glyphFlags & markOfSecondPart) != 0};
    };
}

bool WRKhmerScript::isStandaloneChar(char32_t code) const
{
    constexpr char32_t riel = 0x17DB;
    return !CodeRange{0x1780, 0x17DD}.holds(code) || code == riel;
}

std::optional<char32_t> WRKhmerScript::take(unsigned classes)
{
    if (next_ >= engine_.fontRunEnd())
        return std::nullopt;
    const char32_t code = engine_.chars.at(next_).code;
    // A space is noted though it is not taken: the attempt that ends one syllable tells the next
    // that a coeng there has no base. `next_` moves only on success, so a refused character is
    // left for the next question.
    if (code == ' ')
        needsBase_ = true;
    if (!(classOf(code) & classes) || !engine_.mapChar(code, next_).info)
        return std::nullopt;
    ++next_;
    return code;
}

bool WRKhmerScript::takeEntry(unsigned classes, Entry::Role role)
{
    const auto code = take(classes);
    if (code)
        entries_.push_back({*code, role});
    return code.has_value();
}

void WRKhmerScript::takeCoengFollower()
{
    if (!take(coengSign))
        return;
    // Asked first: a space behind the sign says nothing about this syllable.
    if (std::exchange(needsBase_, false))
        entries_.push_back({dottedCircle});
    // The first coeng with RO is only remembered, because it is written before the base; a second
    // one becomes an ordinary subscript. A coeng with nothing to join is written alone.
    const auto follower = take(consonant | independentVowel);
    if (!follower)
        entries_.push_back({coeng});
    else if (*follower == ro && !coengRo_)
        coengRo_ = true;
    else
        entries_.push_back({*follower, Entry::subscript});
}

void WRKhmerScript::parse()
{
    entries_.clear();
    preBaseVowel_ = 0;
    coengRo_ = false;
    if (takeEntry(independentVowel)) {
        needsBase_ = false;
        return takeCoengFollower();
    }
    // Without a consonant only a coeng can still begin something. A lone dependent vowel leaves
    // `next_` unmoved, and processCluster then falls back on the plain script.
    if (!takeEntry(consonant))
        return takeCoengFollower();
    needsBase_ = false;
    takeEntry(registerShifter, Entry::shifter);
    takeCoengFollower();
    takeCoengFollower();
    takeEntry(registerShifter, Entry::shifter);
    if (const auto vowel = take(preBaseVowel))
        preBaseVowel_ = *vowel;
    else
        takeEntry(belowVowel);
    takeEntry(registerShifter, Entry::shifter);
    takeEntry(aboveVowel);
    takeEntry(sign);
    takeEntry(sign);
    // A split vowel would put its own first part in the place of a vowel that is there.
    if (!takeEntry(postBaseVowel) && !preBaseVowel_ && takeEntry(splitVowel, Entry::splitVowel))
        preBaseVowel_ = vowelE;
    takeEntry(sign); // as the one that makes "am" of AA
    takeEntry(sign);
    takeEntry(postBaseSign);
}

void WRKhmerScript::writeSyllable(int glyphStart)
{
    written_.clear();
    ranges_.clear();
    const auto add = [&](Tag tag, int first, int last) {
        ranges_.add({tag, featureOn, first, last});
    };
    const auto writtenCount = [&] { return static_cast<int>(written_.size()); };
    if (preBaseVowel_)
        written_ += preBaseVowel_;
    if (coengRo_) {
        add("pref"_tag, glyphStart + writtenCount(), glyphStart + writtenCount() + 2);
        written_ += {coeng, ro};
    }
    const int base = glyphStart + writtenCount();
    const bool hasShifter = std::ranges::any_of(
        entries_, [](const Entry& entry) { return entry.role == Entry::shifter; });
    int place = base;
    bool hasSubscript = false;
    for (const Entry& entry : entries_) {
        if (entry.role == Entry::subscript) {
            // With `glyphStart` 0 and nothing before the base, U+1780 U+17D2 U+1781 makes two
            // entries. At the second, `place` is 1 and `last` is 0 + 1 + 1 = 2, the places of the
            // coeng and of U+1781.
            const int last = base + writtenCount() + 1;
            written_ += coeng;
            add("blwf"_tag, place, last);
            add("pstf"_tag, place, last);
            if (std::exchange(hasSubscript, true))
                add("cfar"_tag, place, last);
        } else if (entry.role == Entry::splitVowel) {
            // The vowel E already stands before the base, so for U+17C4 the font has to form the
            // rest from the whole vowel, which is written here.
            add("abvf"_tag, base, base + writtenCount());
            add("pstf"_tag, base, base + writtenCount());
        }
        if (hasShifter) // which goes below the base where a vowel or sign needs its place
            add("blwf"_tag, place - 1, base + writtenCount() + 1);
        written_ += entry.code;
        ++place;
    }
    for (const Tag tag :
        {"pres"_tag, "abvs"_tag, "abvf"_tag, "blws"_tag, "psts"_tag, "clig"_tag, "ccmp"_tag})
        add(tag, glyphStart, glyphStart + writtenCount() - 1);
}

std::optional<int> WRKhmerScript::processCluster(int position, int glyphStart)
{
    if (position == 0)
        needsBase_ = true;
    next_ = position;
    parse();
    if (next_ == position)
        return WRScript::processCluster(position, glyphStart);

    writeSyllable(glyphStart);
    engine_.run.style = engine_.chars.at(position).style;
    bool isBehindVowel = false;
    for (const char32_t code : written_) {
        engine_.appendGlyph(&engine_.currentFont->GetCodeInfo(code), noCharacter, 1);
        if (isBehindVowel)
            engine_.strikes.at(engine_.strikes.getCount() - 1).glyphFlags |= markOfSecondPart;
        // Updated after the glyph is flagged, so the vowel itself stays unmarked. A sign such as
        // U+17C6 behind U+17B6 is flagged, and getComponentLocator then gives 1 for it.
        isBehindVowel |= (classOf(code) & (postBaseVowel | splitVowel)) != 0;
    }
    engine_.strikes.at(glyphStart).charFlags = engine_.chars.at(next_ - 1).charFlags;
    // Features can change the number of glyphs, so their own edits go to a log that is thrown
    // away. The real log gets one record for the whole syllable afterwards: four characters that
    // end as two glyphs are 4 replaced by 2.
    discardedLog_.clear(0);
    engine_.applyToSyllable(glyphStart, ranges_, discardedLog_);
    engine_.editLog.RecordReplace(
        next_ - position, glyphStart, engine_.strikes.getCount() - glyphStart);
    return next_;
}

}
