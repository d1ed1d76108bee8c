/*
 * Puts the parts of a syllable into the order that fonts for Devanagari, Gurmukhi, Gujarati and
 * Oriya expect. Each writeSyllable starts with the consonants through the base, then adds vowel
 * signs, further consonants, reph and modifiers in an order that differs by script. The writes
 * share one buffer, so moving a call moves its characters. The base and the halants must be
 * settled before that, which findBaseConsonant does for Devanagari.
 */
#include "forms/engine/shaping/scripts/indic/members.h"

#include <utility>

namespace shaping {

WRDevanagariScript::WRDevanagariScript(FenlixImpl& engine, const IndicBlock& block)
    : WRIndicScript(engine, block)
{
    flags_.ignoresMarkOffsets = true;
}

bool WRDevanagariScript::isNeutralChar(char32_t code) const
{
    return dandas.holds(code) || WRScript::isNeutralChar(code);
}

bool WRDevanagariScript::formsReph(const IndicNode& ra) const
{
    // A zero width joiner after the halant keeps the ra from becoming a reph.
    return WRIndicScript::formsReph(ra) && !ra.zwjAfterHalant;
}

void WRDevanagariScript::findBaseConsonant()
{
    attachRakars();
    startAtLastConsonant();
    // The ra's halant makes a half form of the consonant that carries it.
    for (IndicNode& node : nodes_) {
        if (node.rakarAttached)
            node.halant = std::exchange(node.deadBase, false);
    }
    // Has to follow the loop. For a dead base with a rakar, the loop moves deadBase into halant
    // and this moves it back, so the base ends with deadBase set and halant clear.
    base().deadBase = std::exchange(base().halant, false);
}

void WRDevanagariScript::writeSyllable()
{
    emitThroughBase();
    write(
        {vowelParts_.belowBase, syllable_.tiryakSign, vowelParts_.aboveBase, vowelParts_.postBase});
    writeReph(featureOn);
    write({syllable_.aboveModifier, syllable_.stressSign, syllable_.visargaSign});
}

bool WRGurmukhiScript::takesPostBaseForm(const IndicNode& node) const
{
    return !node.nukta && WRIndicScript::takesPostBaseForm(node);
}

bool WRGurmukhiScript::takesBelowBaseForm(const IndicNode& node) const
{
    return !node.nukta && WRIndicScript::takesBelowBaseForm(node);
}

void WRGurmukhiScript::writeSyllable()
{
    emitThroughBase();
    emitNodeList(belowBaseList());
    emitNodeList(postBaseList());
    write({vowelParts_.belowBase, vowelParts_.aboveBase, vowelParts_.postBase});
    // Taken before the modifiers are written, so it is the index of the first one. If it is 4 and
    // one modifier was typed before the tiryak sign, the sign goes in at 5 and the later ones
    // shift up.
    const int firstModifier = getSyllableCharCount();
    write({syllable_.aboveModifier, syllable_.stressSign, syllable_.visargaSign});
    // Udaat and yakash stay where they were typed.
    if (syllable_.tiryakSign)
        syllableChars_.insert(
            firstModifier + syllable_.modifiersBeforeTiryak, 1, syllable_.tiryakSign);
}

void WRGujaratiScript::writeSyllable()
{
    emitThroughBase();
    emitNodeList(belowBaseList());
    write({vowelParts_.belowBase, vowelParts_.aboveBase, vowelParts_.postBase});
    writeReph(featureOn);
    write({syllable_.aboveModifier, syllable_.stressSign, syllable_.visargaSign});
}

void WROriyaScript::writeSyllable()
{
    emitThroughBase();
    write({vowelParts_.aboveBase, vowelParts_.belowBase});
    emitNodeList(postBaseList());
    writeReph(featureOn);
    write({vowelParts_.postBase});
    emitNodeList(belowBaseList());
    write(
        {syllable_.aboveModifier, vowelParts_.fifth, syllable_.stressSign, syllable_.visargaSign});
}

void WROriyaScript::addSyllableFeatures()
{
    WRIndicScript::addSyllableFeatures();
    addOverSyllable(presentationRanges_, {"blwf"_tag, "pstf"_tag}, featureOn);
}

void WROriyaScript2::writeSyllable()
{
    emitThroughBase();
    write({vowelParts_.aboveBase, vowelParts_.belowBase});
    writeReph(featureOn);
    emitNodeList(postBaseList());
    write({vowelParts_.postBase, syllable_.aboveModifier, syllable_.visargaSign, vowelParts_.fifth,
        syllable_.stressSign});
}

void WROriyaScript2::emitNode(IndicNode& node, bool isLast)
{
    if (!node.postBaseForm)
        return WRIndicScript::emitNode(node, isLast);
    const int first = getSyllableCharCount();
    // With first at 3, the halant is at 3 and the consonant at 4, so "pstf" covers 3 to 4. The
    // "akhn" range is added after the nukta step and takes in what that wrote as well.
    write({block_.halant, node.code});
    node.deadBase = false; // that was its halant
    addRange("pstf"_tag, first, lastWritten());
    emitNukta(node);
    addRange("akhn"_tag, first, lastWritten());
}

}
