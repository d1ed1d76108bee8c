/*
 * Adapts the shared syllable analysis and output to a script in which joiners decide how
 * consonants connect. Parsing notes the joiner behind each halant, the choice of the base reads
 * that note, and the output writes the joiner back so that the font can form the ligature. The
 * reph is written behind the consonants although its ra comes first in the text.
 */
#include "forms/engine/shaping/scripts/indic/members.h"

namespace shaping {

void WRSinhaleseScript::takeConsonant()
{
    WRIndicScript::takeConsonant();
    // If there is one, it belongs to the reph.
    nodes_.back().zwjAfterHalant = false;
}

bool WRSinhaleseScript::takeJoinerAfterConsonant(IndicNode& node)
{
    // A non-joiner right behind a consonant is taken and ends the syllable.
    return !takeIf(zeroWidthNonJoiner) && WRIndicScript::takeJoinerAfterConsonant(node);
}

bool WRSinhaleseScript::continuesAfterHalant(IndicNode& node)
{
    node.zwnjAfterHalant = takeIf(zeroWidthNonJoiner);
    if (!node.zwnjAfterHalant)
        node.zwjAfterHalant = takeIf(zeroWidthJoiner);
    return !node.zwnjAfterHalant;
}

void WRSinhaleseScript::findBaseConsonant()
{
    startAtLastConsonant();
    // A consonant goes behind the base only if a joiner follows the halant before it. With two
    // such nodes the base becomes 0 and the first post-base node 1.
    for (; baseNode_ > 0 && takesPostBaseForm(base()) && nodes_[baseNode_ - 1].zwjAfterHalant;
         firstPostBase_ = baseNode_--)
        base().postBaseForm = true;
}

void WRSinhaleseScript::emitNode(IndicNode& node, bool)
{
    const int first = getSyllableCharCount();
    write({node.code});
    if (node.zwjBeforeHalant)
        write({zeroWidthJoiner});
    if (node.halant)
        write({block_.halant});
    if (node.zwjAfterHalant)
        write({zeroWidthJoiner});
    else if (node.halant && !node.zwnjAfterHalant)
        addRange("akhn"_tag, first, lastWritten());
}

void WRSinhaleseScript::writeReph(int)
{
    if (!syllable_.hasReph)
        return;
    const int first = getSyllableCharCount();
    write({block_.ra, block_.halant, zeroWidthJoiner});
    addRange("rphf"_tag, first, first + 3);
}

void WRSinhaleseScript::writeSyllable()
{
    emitThroughBase();
    emitNodeList(postBaseList());
    writeReph(featureOn);
    write({vowelParts_.belowBase, vowelParts_.aboveBase, vowelParts_.postBase, vowelParts_.fifth,
        syllable_.visargaSign});
}

void WRSinhaleseScript::addSyllableFeatures()
{
    addOverSyllable(syllableRanges_, {"pres"_tag, "vatu"_tag, "akhn"_tag}, 1);
    addOverSyllable(presentationRanges_, {"abvs"_tag, "blws"_tag, "psts"_tag}, 1);
}

// A rakaransaya hangs on the consonant before it, and the vowel goes in front of both.
int WRSinhaleseScript::getVowelTarget() const
{
    const char32_t rakaransaya[] = {block_.halant, zeroWidthJoiner, block_.ra, 0};
    const std::size_t found = syllableChars_.find(rakaransaya, 1);
    // The search starts at 1, so there is a character before the halant. In ka, halant, joiner, ra
    // it finds 1 and the target is 0.
    return found != std::u32string::npos ? static_cast<int>(found) - 1
                                         : WRIndicScript::getVowelTarget();
}

}
