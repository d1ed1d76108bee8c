/*
 * Orders the characters of a Malayalam syllable and records which of them each font feature
 * covers, for two font models. findBaseConsonant has to run before the writing, since it sets
 * conjunctStart_, which startNode turns into vowelTarget_ while the consonants go out. Both
 * emitNode versions share startNode and finishNode and differ in where they put the halant.
 */
#include "forms/engine/shaping/scripts/indic/members.h"

#include <utility>

namespace shaping {

// To the ra that hangs on it a conjunct is one letter: it must not come between its parts.
void WRMalayalamScript::findBaseConsonant()
{
    WRIndicScript::findBaseConsonant();
    conjunctStart_ = baseNode_;
    if (!std::exchange(base().rakarAttached, false))
        return;
    std::u32string conjunct{base().code};
    // A failed test does not end the walk back from the base, so the longest run that forms one
    // glyph wins. With the base at node 2, nodes 1 to 2 are tested as characters 0 to 2, then
    // nodes 0 to 2 as characters 0 to 4.
    for (std::size_t i = baseNode_; i-- > 0 && !nodes_[i].hasJoinerAfterHalant();) {
        conjunct.insert(0, {nodes_[i].code, block_.halant});
        const int last = static_cast<int>(conjunct.size()) - 1;
        if (formsOneGlyph(conjunct, {{"akhn"_tag, featureOn, 0, last}}))
            conjunctStart_ = i;
    }
    nodes_[conjunctStart_].rakarAttached = true;
}

int WRMalayalamScript::startNode(const IndicNode& node)
{
    const int first = getSyllableCharCount();
    // Compares addresses, so callers must pass the element of nodes_ itself, not a copy.
    if (&node == &nodes_[conjunctStart_])
        vowelTarget_ = first;
    return first;
}

void WRMalayalamScript::finishNode(const IndicNode& node, int first, bool isLast)
{
    // Taken before a joiner is written, which keeps the joiner out of the "haln" range.
    const int last = lastWritten();
    if (!node.halant)
        return addRange("akhn"_tag, first, last);
    if (!node.zwnjAfterHalant) {
        addFormRanges(node, first);
        if (node.zwjAfterHalant) {
            write({zeroWidthJoiner});
            addRange("akhn"_tag, first, lastWritten());
        }
    }
    if (isLast)
        addRange("akhn"_tag, 0, last);
    addRange("haln"_tag, first, last);
}

void WRMalayalamScript::emitNode(IndicNode& node, bool isLast)
{
    const int first = startNode(node);
    if (node.rakarAttached) {
        write({block_.ra, block_.halant});
        addRange("pstf"_tag, first, lastWritten());
        addRange("vatu"_tag, 0, lastWritten());
    }
    write({node.code});
    if (node.halant)
        write({block_.halant});
    finishNode(node, first, isLast);
}

void WRMalayalamScript::writeSyllable()
{
    emitThroughBase();
    emitNodeList(belowBaseList());
    write({vowelParts_.belowBase});
    emitNodeList(postBaseList());
    write({vowelParts_.postBase, syllable_.visargaSign, syllable_.stressSign});
}

void WRMalayalamScript::writeHalantSyllable()
{
    emitPreBaseConsonants();
    emitBase(true);
    emitNodeList(belowBaseList());
    emitNodeList(postBaseList());
    emitDeadHalant(base(), syllableRanges_);
    // Asks for the chillu.
    if (base().zwjAfterHalant) {
        write({zeroWidthJoiner});
        addRange("akhn"_tag, 0, lastWritten());
    }
}

void WRMalayalamScript2::emitNode(IndicNode& node, bool isLast)
{
    const int first = startNode(node);
    if (node.rakarAttached) {
        // These two come after first was taken, so the ranges that finishNode starts there cover
        // them too.
        write({block_.halant, block_.ra});
        addRange("pref"_tag, first, lastWritten());
    }
    if (!node.halant)
        write({node.code});
    else if (node.belowBaseForm || node.postBaseForm)
        write({block_.halant, node.code});
    else
        write({node.code, block_.halant});
    finishNode(node, first, isLast);
}

}
