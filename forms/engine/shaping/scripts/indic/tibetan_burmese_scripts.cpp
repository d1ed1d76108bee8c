/*
 * Handles two scripts that need less reordering than the shared code offers. Tibetan replaces the
 * parser, because its subjoined letters have codes of their own and need no halant between them.
 * Burmese keeps the shared analysis but writes its consonants without feature ranges. Both choose
 * their own positioning features.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/scripts/indic/members.h"

namespace shaping {

void WRTibetanScript::applyDefaultFeatures()
{
    engine_.applyToRun({"locl"_tag});
}

// Some fonts have only the last two, and their vowel signs would stand over the next letter.
std::span<const Tag> WRTibetanScript::getPositioningFeatures() const
{
    static constexpr Tag tags[] = {"abvm"_tag, "blwm"_tag, "mark"_tag, "mkmk"_tag};
    return tags;
}

void WRTibetanScript::parseSyllable()
{
    struct Stack {
        char32_t letter, head, subjoined;
    };
    // Single letters that stand for a stack are split, so that both parts go through the nodes:
    // 0F43 becomes 0F42 with 0FB7 below.
    static constexpr Stack stacks[]
        = {{0x0F43, 0x0F42, 0x0FB7}, {0x0F4D, 0x0F4C, 0x0FB7}, {0x0F52, 0x0F51, 0x0FB7},
            {0x0F57, 0x0F56, 0x0FB7}, {0x0F5C, 0x0F5B, 0x0FB7}, {0x0F69, 0x0F40, 0x0FB5}};
    constexpr char32_t aa = 0x0F71, i = 0x0F72, ii = 0x0F73, u = 0x0F74, uu = 0x0F75;

    if (aheadClass() == IndicClass::vowelSign)
        return WRIndicScript::parseSyllable();
    if (aheadClass() != IndicClass::consonant || ahead() == noBreakSpace)
        return;
    syllable_.type = SyllableType::consonant;
    const char32_t letter = take();
    if (const auto stack = std::ranges::find(stacks, letter, &Stack::letter);
        stack != std::end(stacks))
        nodes_ = {{stack->head}, {.code = stack->subjoined, .belowBaseForm = true}};
    else
        nodes_ = {{letter}};
    while (aheadClass() == IndicClass::subjoinedConsonant)
        nodes_.push_back({.code = take(), .belowBaseForm = true});
    // Two signs in a row become the one code that stands for both: 0F71 and 0F74 give 0F75. Any
    // other sign behind 0F71 is left for the next syllable.
    if (takeIf(aa))
        syllable_.vowelSign = takeIf(u) ? uu : takeIf(i) ? ii : aa;
    else if (aheadClass() == IndicClass::vowelSign)
        syllable_.vowelSign = take();
}

void WRTibetanScript::findBaseConsonant()
{
    // The first letter is the base and all others hang below it, so there is nothing to search
    // for.
    baseNode_ = 0;
    firstPostBase_ = nodes_.size();
}

void WRTibetanScript::writeSyllable()
{
    emitNodeList(nodes_);
    write({vowelParts_.belowBase, vowelParts_.aboveBase});
}

void WRTibetanScript::addSyllableFeatures()
{
    WRIndicScript::addSyllableFeatures();
    addOverSyllable(presentationRanges_, {"ccmp"_tag}, featureOn);
}

std::span<const Tag> WRBurmeseScript::getPositioningFeatures() const
{
    static constexpr Tag tags[] = {"kern"_tag};
    return tags;
}

void WRBurmeseScript::emitNode(IndicNode& node, bool)
{
    write({node.code});
    // Without a joiner the second code is 0, which write skips.
    if (node.halant)
        write({block_.halant, node.zwjAfterHalant ? zeroWidthJoiner : 0});
}

void WRBurmeseScript::writeSyllable()
{
    emitThroughBase();
    write({vowelParts_.belowBase, vowelParts_.aboveBase, vowelParts_.postBase});
}

void WRBurmeseScript::writeHalantSyllable()
{
    chooseFormOfDeadBase();
    emitPreBaseConsonants();
    emitBase(true);
    // If a joiner followed, the dead halant has become the base's own and is already written.
    if (base().deadBase)
        write({block_.halant});
}

}
