/*
 * Forms one Devanagari syllable at a time by moving nodes through queues. The processor's input
 * gives the characters with the classes from getCharClass, readConsonants takes the consonants
 * into the syllable queue, and setAsideRephAndTrail and findBaseGroup divide them among the reph,
 * lead and trail queues. placeSigns then takes the signs and puts reph and lead back around them
 * in the order of writing. Only then is the font asked for the remaining features, and the glyphs
 * go to the output. The steps share the queues and depend on this order.
 */
#include "forms/engine/shaping/scripts/indic/devanagari_script2.h"

#include "forms/engine/shaping/fenlix/engine.h"

namespace shaping {

namespace {

using enum IndicProcessor::Feature;
using Node = IndicProcessor::Node;

// The low 20 bits are a class's group, which has the name of its first member.
enum DevanagariClass : std::uint32_t {
    // Bits above the low 20 tell the members of a group apart: 0x300002 and 0x400002 both have the
    // group 0x2, so both pass for consonants. A low byte of 2 marks the script's own characters,
    // and the virama, the nukta and the marks above and below share the low 16 bits 0x1002. A new
    // value must keep to this, since the functions below mask these bits.
    consonant = 0x2,
    roundConsonant = 0x300002, // may have no half form
    blankBase = 0x400002,
    independentVowel = 0x10002,
    virama = 0x1002,
    nukta = 0x21002,
    preBaseVowel = 0x20002,
    postBaseVowel = 0x120002,
    aboveVowel = 0x11002,
    belowVowel = 0x111002,
    aboveModifier = 0x31002,
    belowModifier = 0x131002,
    postBaseModifier = 0x40002,
    aboveStress = 0x41002,
    belowStress = 0x141002,
    digit = 0x30002,
    standaloneSign = 0x102,
    unassigned = 0x22,
};

constexpr char32_t rra = 0x0931, anudatta = 0x0952;

std::uint32_t groupOf(const Node& node)
{
    return node.charClass & 0xFFFFF;
}

bool isOfScript(const Node& node)
{
    // The class `unassigned`, 0x22, fails this test, so WRScript handles such codes.
    return (node.charClass & 0xFF) == 2;
}

bool isBase(const Node& node)
{
    return groupOf(node) == consonant || groupOf(node) == independentVowel;
}

bool isVowelSign(const Node& node)
{
    return groupOf(node) == preBaseVowel || groupOf(node) == aboveVowel;
}

bool needsBase(const Node& node)
{
    // The group of postBaseModifier, 0x40002, lacks the bits of 0x1002 and has to be asked for by
    // itself.
    return (node.charClass & 0xFFFF) == virama || groupOf(node) == postBaseModifier;
}

bool isRound(const Node& node)
{
    return node.charClass == roundConsonant;
}

bool isPresent(const Node& node)
{
    return node.charClass != IndicProcessor::endOfInput;
}

Node withoutHalf(Node node)
{
    node.featureMask &= ~half;
    return node;
}

}

std::uint32_t WRDevanagariScript2::getCharClass(char32_t code) const
{
    constexpr CodeSet roundConsonants = U"\u0919\u091F-\u0922\u0926\u0939";
    constexpr CodeSet unassignedCodes = U"\u0978\u1CF3-\u1CFF\uA8FC-\uA8FF";
    switch (block_.getIndicClass(code)) {
    case IndicClass::consonant:
        return roundConsonants.holds(code) ? roundConsonant : consonant;
    case IndicClass::independentVowel:
        return independentVowel;
    case IndicClass::halant:
        return virama;
    case IndicClass::nukta:
        return nukta;
    case IndicClass::vowelSign:
        // The lists are tried in this order, and a sign that is in none of the three counts as one
        // below the base.
        return block_.postBaseSigns.holds(code) ? postBaseVowel
            : block_.preBaseSigns.holds(code)   ? preBaseVowel
            : block_.aboveBaseSigns.holds(code) ? aboveVowel
                                                : belowVowel;
    case IndicClass::aboveModifier:
        return aboveModifier;
    case IndicClass::tiryak:
        return belowModifier;
    case IndicClass::visarga:
        return postBaseModifier;
    case IndicClass::stressMark:
        return code == anudatta ? belowStress : aboveStress;
    default:
        break;
    }
    if (code == zeroWidthJoiner || code == zeroWidthNonJoiner)
        return code == zeroWidthJoiner ? IndicProcessor::zwj : IndicProcessor::zwnj;
    if (code == noBreakSpace)
        return blankBase;
    if (CodeRange{0x0966, 0x096F}.holds(code))
        return digit;
    if (unassignedCodes.holds(code))
        return unassigned;
    if (dandas.holds(code) || block_.ownLetters.holds(code))
        return standaloneSign;
    return IndicProcessor::foreign;
}

std::optional<int> WRDevanagariScript2::processCluster(int position, int glyphStart)
{
    // An unmoved position means that nothing was taken. WRScript then handles the character, and
    // no syllable is recorded here.
    const int end = processClusterWithQueues(position);
    if (end == position)
        return WRScript::processCluster(position, glyphStart);
    recordSyllable(engine_, end - position, glyphStart);
    return end;
}

int WRDevanagariScript2::processClusterWithQueues(int position)
{
    constexpr std::uint32_t presentation = pres | abvs | blws | psts | haln;
    auto& input = processor_.input;
    // The mask leaves out rphf, which setAsideRephAndTrail gives to the nodes of the reph queue
    // alone.
    input.startInput(position, nukt | akhn | rkrf | blwf | half | cjct | presentation);

    // This default serves a lone vowel sign: on its placeholder it may take a modifier and a
    // stress mark, as on a complete base.
    Consonants consonants{.hasCompleteBase = true};
    const char32_t placeholder = engine_.getLoneMarkBase();
    if (isBase(input.front())) {
        consonants = readConsonants();
        setAsideRephAndTrail(consonants);
    } else if (placeholder && isVowelSign(input.front())) {
        syllableQueue_.pushBack(input.makeNode(placeholder));
    } else {
        // A placeholder never goes out alone: whatever needsBase accepts has the low byte 2, so
        // the next test takes the character too.
        if (placeholder && needsBase(input.front()))
            processor_.output.pushBack(input.makeNode(placeholder));
        if (isOfScript(input.front()))
            processor_.output.pushBack(input.popFront());
        return input.getCurrentIndex();
    }
    findBaseGroup(consonants.endsWithRa);
    placeSigns(consonants.hasCompleteBase);
    // No nukt here, because findBaseGroup has already applied it. Each feature is a request of its
    // own.
    processor_.formSyllable(syllableQueue_, {akhn, rphf, rkrf, blwf, half, cjct, presentation});
    processor_.output.takeAll(syllableQueue_);
    return input.getCurrentIndex();
}

Node WRDevanagariScript2::takeClass(std::uint32_t first, std::uint32_t second)
{
    const std::uint32_t next = processor_.input.front().charClass;
    return next == first || next == second ? processor_.input.popFront() : Node();
}

Node WRDevanagariScript2::takeGroup(std::uint32_t first, std::uint32_t second)
{
    const std::uint32_t next = groupOf(processor_.input.front());
    return next == first || next == second ? processor_.input.popFront() : Node();
}

WRDevanagariScript2::Consonants WRDevanagariScript2::readConsonants()
{
    // Each round reads a letter, nukta, joiner, virama and joiner, of which all but the letter may
    // be absent, and only a virama lets the loop go on. A syllable that ends in one leaves
    // hasCompleteBase false, so placeSigns takes no signs for it.
    constexpr std::uint32_t zwj = IndicProcessor::zwj, zwnj = IndicProcessor::zwnj;
    auto& input = processor_.input;
    Consonants read;
    while (isBase(input.front())) {
        Node letter = input.popFront();
        const Node dot = takeClass(nukta);
        Node innerJoiner = takeClass(zwj);
        Node halant = takeClass(virama);
        Node joiner = takeClass(zwj, zwnj);
        if (!isPresent(halant)) {
            // Without a virama, the joiner behind the letter is the one that closes the consonant,
            // so it changes places.
            joiner = isPresent(joiner) ? joiner : innerJoiner;
            innerJoiner = {};
        } else if (isPresent(joiner)) {
            // Only the virama loses features; its letter keeps them. A joiner bars blwf, and a
            // non-joiner akhn and half as well, which keeps the virama from being joined by these.
            halant.featureMask &= joiner.charClass == zwj ? ~blwf : ~(akhn | blwf | half);
        }

        ++read.count;
        const bool isRa = letter.code == block_.ra && !input.front().isJoiner();
        // The nukta stays a node of its own, but the new code no longer equals block_.ra when
        // keepsVisibleVirama compares.
        if (isRa && isPresent(dot))
            letter.code = rra;
        read.endsWithRa = isRa && !isPresent(dot);
        // With a joiner before its virama, the first two nodes would be no reph.
        if (read.count == 1)
            read.mayHaveReph = read.endsWithRa && isPresent(halant) && !isPresent(innerJoiner);
        if (isPresent(joiner))
            read.mayHaveReph = false;
        for (const Node& node : {letter, dot, innerJoiner, halant, joiner})
            syllableQueue_.pushBack(node);

        if (joiner.charClass == zwnj || (letter.charClass == blankBase && !isPresent(innerJoiner)))
            break;
        if (!isPresent(halant)) {
            read.hasCompleteBase = true;
            break;
        }
    }
    return read;
}

void WRDevanagariScript2::setAsideRephAndTrail(Consonants consonants)
{
    // A reph needs another consonant to carry it. In 30 H 30 (last two digits of the codes, H the
    // virama) the count falls to 1, so the second ra stays as the base and is not moved to the
    // trail.
    if (consonants.mayHaveReph && consonants.count > 1) {
        rephQueue_.pushBack(withoutHalf(syllableQueue_.popFront()));
        rephQueue_.pushBack(syllableQueue_.popFront());
        rephQueue_.markAll(rphf);
        --consonants.count;
    }
    const auto moveToTrail = [&] { trailQueue_.pushFront(withoutHalf(syllableQueue_.popBack())); };
    // Moves nodes until the ra itself heads the trail; the virama before it follows below. Thus 1F
    // H 30 leaves 1F as the base and H 30 in the trail, while 15 H gives up only its virama.
    while (
        consonants.endsWithRa && consonants.count > 1 && trailQueue_.front().charClass != consonant)
        moveToTrail();
    if (syllableQueue_.back().charClass == virama)
        moveToTrail();
}

// Whether the virama that the lead queue ends with stays visible behind its consonant.
bool WRDevanagariScript2::keepsVisibleVirama(const Node& last, bool endsWithRa)
{
    const Node halant = leadQueue_.back(), letter = leadQueue_.back(1);
    // In 1F H 30 H the ra is back(1), the virama before it back(2) and the round letter back(3).
    const bool hangsOnRound = letter.code == block_.ra && leadQueue_.back(2).charClass == virama
        && isRound(leadQueue_.back(3));
    // A half form or a conjunct with the last consonant hides the virama. With a final ra only the
    // half form is asked for.
    return (isRound(letter) || hangsOnRound) && !processor_.probe(half, {letter, halant})
        && (endsWithRa || !processor_.probe(cjct, {letter, halant, last}));
}

void WRDevanagariScript2::findBaseGroup(bool endsWithRa)
{
    // Must come before the test of back(1): a letter and nukta that the font joins are one node by
    // then.
    processor_.applyIndicFeatures(syllableQueue_, nukt);
    if (syllableQueue_.back(1).charClass == virama) {
        const Node last = syllableQueue_.popBack();
        syllableQueue_.appendAllTo(leadQueue_);
        syllableQueue_.pushBack(last);
        if (!keepsVisibleVirama(last, endsWithRa)) {
            // For 1F H 15 H 15 the inner virama doesn't stay, so 15 H returns to the syllable.
            // Moving on until the round letter also brings the virama of 1F, which then goes back
            // to the lead: 1F H before, 15 H 15 behind.
            syllableQueue_.pushFront(leadQueue_.popBack());
            syllableQueue_.pushFront(leadQueue_.popBack());
            leadQueue_.moveBackUntil(syllableQueue_, isRound);
            if (syllableQueue_.front().charClass == virama)
                leadQueue_.pushBack(syllableQueue_.popFront());
        }
    }
    trailQueue_.appendAllTo(syllableQueue_);
}

void WRDevanagariScript2::placeSigns(bool hasCompleteBase)
{
    // At most one sign of each kind is taken, in the order of the text. A second one is left for
    // the next cluster.
    const Node vowel = hasCompleteBase ? takeGroup(preBaseVowel, aboveVowel) : Node();
    const Node modifier = hasCompleteBase ? takeGroup(postBaseModifier, aboveModifier) : Node();
    const Node stress = hasCompleteBase ? takeGroup(aboveStress) : Node();
    const auto append = [&](const Node& sign, DevanagariClass wanted) {
        if (sign.charClass == wanted)
            syllableQueue_.pushBack(sign);
    };
    if (vowel.charClass == preBaseVowel)
        syllableQueue_.pushFront(vowel);
    append(vowel, belowVowel);
    append(modifier, belowModifier);
    append(stress, belowStress);
    append(vowel, aboveVowel);
    append(vowel, postBaseVowel);
    // The reph hangs on the lead when there is one: 30 H 1F H 15 3F becomes 1F H 30 H 3F 15. The
    // lead goes in front only after the pre-base vowel, which must stand behind the visible
    // virama.
    rephQueue_.appendAllTo(leadQueue_.isEmpty() ? syllableQueue_ : leadQueue_);
    leadQueue_.prependAllTo(syllableQueue_);
    append(modifier, aboveModifier);
    append(stress, aboveStress);
    append(modifier, postBaseModifier);
}

}
