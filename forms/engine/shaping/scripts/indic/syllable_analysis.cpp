/*
 * Reads one syllable from the run with one character of lookahead, then decides which consonant is
 * its base. Parsing fills the node list and the syllable's signs, and calls overridable steps at
 * each joiner and halant. The choice of the base then divides the nodes by two indices, the base
 * and the first post-base node, and what lies between them goes below the base. It needs at least
 * one node, and moves halants from the consonants that carry to those that are carried.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/scripts/indic/indic_script.h"

namespace shaping {

IndicClass WRIndicScript::getCharAndClass(int index, char32_t& code)
{
    if (index >= engine_.fontRunEnd())
        return IndicClass::none;
    code = engine_.chars.at(index).code;
    // A joiner belongs to a syllable that has begun, and cannot start one.
    if (code == zeroWidthJoiner || code == zeroWidthNonJoiner)
        return index > start_ ? IndicClass::joiner : IndicClass::none;
    // A no-break space stands in for a consonant, so that signs can be shown on it.
    const IndicClass found
        = code == noBreakSpace ? IndicClass::consonant : block_.getIndicClass(code);
    // A character without a glyph in the font ends the syllable, like one from outside the block.
    return found != IndicClass::none && engine_.mapChar(code, index).info ? found
                                                                          : IndicClass::none;
}

void WRIndicScript::readAhead()
{
    aheadClass_ = getCharAndClass(next_, ahead_);
    // Clears the code that getCharAndClass may have stored, so that a refused character matches no
    // comparison with the one ahead.
    if (aheadClass_ == IndicClass::none)
        ahead_ = 0;
}

char32_t WRIndicScript::take()
{
    const char32_t code = ahead_;
    ++next_;
    readAhead();
    return code;
}

bool WRIndicScript::takeIf(char32_t code)
{
    // The class is tested too, because the code ahead is 0 at the end, and a code of 0 would match
    // it.
    return aheadClass_ != IndicClass::none && ahead_ == code && take();
}

void WRIndicScript::parseSyllable()
{
    switch (aheadClass_) {
    case IndicClass::none:
        return;
    case IndicClass::consonant:
        return parseConsonants();
    case IndicClass::independentVowel:
        syllable_.type = SyllableType::independentVowel;
        syllable_.independentVowel = take();
        return collectModifiers();
    default:
        // One character is taken here whatever its class, so a stray mark cannot stop the reading.
        syllable_.type = aheadClass_ == IndicClass::vowelSign ? SyllableType::loneVowelSign
                                                              : SyllableType::loneMark;
        syllable_.vowelSign = take();
    }
}

void WRIndicScript::parseConsonants()
{
    constexpr int maxLength = 256;
    do {
        syllable_.type = SyllableType::consonant;
        takeConsonant();
        IndicNode& node = nodes_.back();
        node.nukta = takeIf(block_.nukta);
        // Ka, halant, ra makes the ra a candidate. A joiner behind the halant rules this out, and
        // so does a candidate just before, so each ra has a consonant of its own to hang on.
        if (nodes_.size() > 1 && block_.hasRakar && isRa(node.code) && !node.nukta) {
            const IndicNode& before = nodes_.end()[-2];
            node.rakarCandidate = !before.hasJoinerAfterHalant() && !before.rakarCandidate
                && !before.independentVowelNode;
        }
        if (aheadClass_ == IndicClass::joiner && !takeJoinerAfterConsonant(node))
            return;
        if (!takeIf(block_.halant)) {
            if (aheadClass_ == IndicClass::vowelSign)
                syllable_.vowelSign = take();
            return collectModifiers();
        }
        node.halant = true;
        // Stays if nothing follows the halant. Another consonant sets the type back at the start
        // of the next round.
        syllable_.type = SyllableType::halant;
    } while (continuesAfterHalant(nodes_.back()) && aheadClass_ == IndicClass::consonant
        && next_ - start_ < maxLength);
}

void WRIndicScript::takeConsonant()
{
    // In ra, halant, ka the ka takes over the node of the ra, which leaves one node and the reph
    // flag. The flag keeps a second ra from becoming a reph as well.
    if (nodes_.size() == 1 && block_.hasReph && !syllable_.hasReph && isRa(nodes_[0].code)
        && formsReph(nodes_[0])) {
        // The joiners around the ra's halant now count as this consonant's.
        syllable_.hasReph = true;
        nodes_[0].code = take();
        nodes_[0].halant = false;
    } else {
        nodes_.push_back({take()});
    }
}

bool WRIndicScript::formsReph(const IndicNode& ra) const
{
    return !ra.nukta && !ra.zwnjAfterHalant;
}

bool WRIndicScript::takeJoinerAfterConsonant(IndicNode& node)
{
    if (!takeIf(zeroWidthJoiner))
        return false;
    node.zwjBeforeHalant = true;
    return aheadClass_ == IndicClass::halant;
}

void WRIndicScript::takeJoinerAfterHalant(IndicNode& node)
{
    // The non-joiner is not taken. It stays ahead, and since it is no consonant the loop in
    // parseConsonants ends.
    if (ahead_ == zeroWidthNonJoiner)
        node.zwnjAfterHalant = true;
    else if (takeIf(zeroWidthJoiner))
        node.zwjAfterHalant = true;
}

bool WRIndicScript::continuesAfterHalant(IndicNode& node)
{
    takeJoinerAfterHalant(node);
    const bool carriesReph = syllable_.hasReph && nodes_.size() == 1;
    return node.code != noBreakSpace || node.zwjBeforeHalant || carriesReph;
}

void WRIndicScript::collectModifiers()
{
    for (int taken = 0;; ++taken) {
        char32_t* const field = aheadClass_ == IndicClass::aboveModifier ? &syllable_.aboveModifier
            : aheadClass_ == IndicClass::tiryak                          ? &syllable_.tiryakSign
            : aheadClass_ == IndicClass::visarga                         ? &syllable_.visargaSign
            : aheadClass_ == IndicClass::stressMark                      ? &syllable_.stressSign
                                                                         : nullptr;
        // A second sign of the same kind ends the syllable, as there is one field for each.
        if (!field || *field)
            return;
        // Counts the modifiers before it, so that one above modifier followed by a tiryak gives 1.
        if (aheadClass_ == IndicClass::tiryak)
            syllable_.modifiersBeforeTiryak = taken;
        *field = take();
    }
}

void WRIndicScript::findBaseConsonant()
{
    const bool hasRakar = attachRakars();
    // Read after the rakars are attached, which may remove the last node, and before the scans,
    // which set halants.
    const bool isDead = nodes_.back().halant || nodes_.back().deadBase;
    startAtLastConsonant();
    // An attached rakar anywhere in the syllable rules out post-base forms.
    if (!hasRakar)
        scanPostBase();
    scanBelowBase();
    base().halant = false;
    base().deadBase = isDead;
    reviewPreBaseConsonants();
}

bool WRIndicScript::takesPostBaseForm(const IndicNode& node) const
{
    return block_.postBaseConsonants.holds(node.code);
}

bool WRIndicScript::takesBelowBaseForm(const IndicNode& node) const
{
    return block_.belowBaseConsonants.holds(block_.composeNukta(node.code, node.nukta));
}

bool WRIndicScript::attachRakars()
{
    for (std::size_t i = 1; i < nodes_.size(); ++i) {
        if (!nodes_[i].rakarCandidate)
            continue;
        IndicNode& carrier = nodes_[i - 1];
        carrier.rakarAttached = true;
        // The halant between the two now belongs to the rakar. If the ra has one of its own, it
        // becomes the dead halant of the carrier.
        carrier.halant = false;
        carrier.deadBase = nodes_[i].halant;
    }
    return std::erase_if(nodes_, [](const IndicNode& node) { return node.rakarCandidate; }) > 0;
}

void WRIndicScript::startAtLastConsonant()
{
    firstPostBase_ = nodes_.size();
    baseNode_ = firstPostBase_ - 1;
}

// A joiner behind the halant asks for the form of the consonant before it, such as a chillu.
bool WRIndicScript::baseHangsOnAnother() const
{
    return baseNode_ > 0 && !nodes_[baseNode_ - 1].zwjAfterHalant;
}

void WRIndicScript::scanPostBase()
{
    // The index moves after the flags are set. If nodes 1 and 2 of three take the form, the base
    // ends at 0 and the first post-base node at 1.
    for (; baseHangsOnAnother() && takesPostBaseForm(base()); firstPostBase_ = baseNode_--)
        base().halant = base().postBaseForm = true;
}

void WRIndicScript::scanBelowBase()
{
    // Leaves the first post-base index alone, so it must run after that scan. A consonant does not
    // go below one that already has a rakar.
    for (;
         baseHangsOnAnother() && takesBelowBaseForm(base()) && !nodes_[baseNode_ - 1].rakarAttached;
         --baseNode_)
        base().halant = base().belowBaseForm = true;
}

// The consonant just before the base may itself hang on an earlier one. It then uses up that one's
// halant, and its own is written behind it.
void WRIndicScript::reviewPreBaseConsonants()
{
    if (baseNode_ < 2)
        return;
    std::size_t carrier = baseNode_ - 1;
    IndicNode& nearest = nodes_[carrier];
    nearest.postBaseForm = takesPostBaseForm(nearest);
    nearest.belowBaseForm = takesBelowBaseForm(nearest) && !nearest.rakarAttached;
    if (!nearest.postBaseForm && !nearest.belowBaseForm)
        return;
    while (nearest.belowBaseForm && carrier > 0 && isPassedOver(nodes_[carrier])
        && !nodes_[carrier].rakarAttached)
        --carrier;
    // The carrier can be the nearest consonant itself, so the flag is cleared before it is set.
    // Otherwise C1, halant, C2, halant becomes C1, C2, halant and a dead halant.
    nodes_[carrier].halant = nodes_[carrier].deadBase = false;
    nearest.deadBase = true;
}

}
