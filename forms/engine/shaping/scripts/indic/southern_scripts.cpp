/*
 * Writes syllables for scripts that stack consonants below the base, and for Tamil, whose writer
 * goes from the base straight to the vowel parts. The analysis moves halants behind the consonants
 * they subjoin, so a conjunct is tested and written as consonant, consonant, halant. The Kannada
 * and Telugu writers ask the font whether the base and the first consonant below it join, and
 * place that consonant accordingly among the vowel parts.
 */
#include "forms/engine/shaping/scripts/indic/members.h"

#include <utility>

namespace shaping {

void WRTamilScript::writeSyllable()
{
    emitThroughBase();
    write(
        {vowelParts_.aboveBase, vowelParts_.postBase, syllable_.stressSign, syllable_.visargaSign});
}

WRSouthIndicScript::WRSouthIndicScript(
    FenlixImpl& engine, const IndicBlock& block, std::size_t maxBelowBase)
    : WRIndicScript(engine, block, featureOn)
    , maxBelowBase_(maxBelowBase)
{
    writesJoiner_ = false;
}

bool WRSouthIndicScript::continuesAfterHalant(IndicNode& node)
{
    takeJoinerAfterHalant(node);
    // The shared step only notes a non-joiner. It is taken here, so that it ends this syllable and
    // does not begin the next.
    return !(node.zwnjAfterHalant && takeIf(zeroWidthNonJoiner));
}

// What has no room below the base stays before it, also behind a joiner.
void WRSouthIndicScript::findBaseConsonant()
{
    // Read before the loop, which sets the halant of the last node when that goes below the base.
    const bool isDead = nodes_.back().halant;
    startAtLastConsonant();
    // Each consonant that goes below takes over the halant before it. Ka, halant, ta becomes ka,
    // then ta with the halant, and the base ends up with none.
    for (; !base().zwjAfterHalant && baseHangsOnAnother() && belowBaseList().size() < maxBelowBase_;
         --baseNode_)
        base().halant = base().belowBaseForm = true;
    base().halant = false;
    base().deadBase = isDead;
    // At the end of a syllable a non-joiner keeps the halant in sight, which the base carries.
    if (!belowBaseList().empty())
        nodes_.back().zwnjAfterHalant = false;
}

bool WRSouthIndicScript::formsConjunct(char32_t first, char32_t second)
{
    return formsOneGlyph(std::u32string{first, second, block_.halant}, {{"akhn"_tag, 1, 0, 2}});
}

bool WRSouthIndicScript::formsConjunctWithBase()
{
    return !belowBaseList().empty() && formsConjunct(base().code, belowBaseList()[0].code);
}

bool WRKannadaScript::formsReph(const IndicNode& ra) const
{
    return WRIndicScript::formsReph(ra) && !ra.zwjBeforeHalant;
}

bool WRKannadaScript::hasSpecialPostPart() const
{
    return CodeSet(U"\u0CC3\u0CC4\u0CD5").holds(vowelParts_.postBase);
}

void WRKannadaScript::writeSyllable()
{
    emitThroughBase();
    // As a number this is 0 or 1, and splits the list below: a joining consonant comes right
    // behind the base, the others follow the vowel sign.
    const std::size_t joined = formsConjunctWithBase();
    emitNodeList(belowBaseList().first(joined));
    write({vowelParts_.aboveBase});
    if (!hasSpecialPostPart())
        write({vowelParts_.postBase});
    emitNodeList(belowBaseList().subspan(joined));
    if (hasSpecialPostPart())
        write({vowelParts_.postBase});
    write({vowelParts_.belowBase, vowelParts_.fifth});
    writeReph(featureOn);
    write({syllable_.stressSign, syllable_.visargaSign});
}

void WRKannadaScript::writeHalantSyllable()
{
    emitPreBaseConsonants();
    emitBase(true);
    emitNodeList(belowBaseList());
    emitDeadHalant(base(), presentationRanges_);
    writeReph(featureOn);
}

bool WRTeluguScript::takeJoinerAfterConsonant(IndicNode&)
{
    // The joiner is taken without a note, and the syllable ends in either case.
    takeIf(zeroWidthJoiner);
    return false;
}

bool WRTeluguScript::hasSpecialPostPart() const
{
    return CodeSet(U"\u0C43\u0C44").holds(vowelParts_.postBase);
}

void WRTeluguScript::writePreBaseConsonants()
{
    const Nodes before = preBaseList();
    if (before.empty())
        return;
    IndicNode& nearest = before.back();
    // The halant between the two moves behind the second one. C1, halant, C2, halant is written as
    // C1, C2, halant, halant, where the last is the dead halant.
    if (before.size() > 1 && formsConjunct(before.end()[-2].code, nearest.code))
        nearest.deadBase = std::exchange(before.end()[-2].halant, false);
    emitNodeList(before);
    addRange("akhn"_tag, 0, lastWritten());
    emitDeadHalant(nearest, syllableRanges_);
}

void WRTeluguScript::writeSyllable()
{
    writePreBaseConsonants();
    emitBase();
    const int afterBase = getSyllableCharCount();
    write({vowelParts_.aboveBase, vowelParts_.belowBase});
    if (!hasSpecialPostPart())
        write({vowelParts_.postBase});
    // A joining consonant is written behind the vowel parts above and below, so its range starts
    // at the first character behind the base to take them in.
    const std::size_t joined = !base().zwjAfterHalant && formsConjunctWithBase();
    emitNodeList(belowBaseList().first(joined));
    if (joined)
        addRange("akhn"_tag, afterBase, lastWritten());
    emitNodeList(belowBaseList().subspan(joined));
    if (hasSpecialPostPart())
        write({vowelParts_.postBase});
    write({syllable_.stressSign, syllable_.visargaSign});
}

}
