#include "forms/engine/shaping/scripts/indic/members.h"

namespace shaping {

void WRMalayalamScript::finishNode(const IndicNode& node, int first, bool isLast)
{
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
    const int first = getSyllableCharCount();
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
    const int first = getSyllableCharCount();
    if (node.rakarAttached) {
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
