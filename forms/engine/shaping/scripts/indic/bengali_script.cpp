/*
 * Adapts the general Indic shaping steps to Bengali, one syllable at a time. Parsing gathers
 * consonants into nodes with flags for halants and joiners, findBaseConsonant picks the base and
 * sorts the rest around it, and writeSyllable puts the parts in the order they are displayed. The
 * joiner flags set while parsing steer the later steps: they decide whether a reph forms, where it
 * goes and whether the base keeps its halant.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/scripts/indic/members.h"

namespace shaping {

namespace {

constexpr char32_t ta = 0x09A4, ya = 0x09AF, khandaTa = 0x09CE, assameseRa = 0x09F0;

bool isDeadTa(const IndicNode& node)
{
    return node.code == ta && node.halant;
}

}

void WRBengaliScript::parseSyllable()
{
    // Independent vowels are parsed like consonants, so that a halant and a ya can follow them.
    if (aheadClass() == IndicClass::independentVowel)
        return parseConsonants();
    // A halant and a ya with nothing before them are left untaken, and the syllable stays empty.
    if (char32_t following = 0; aheadClass() == IndicClass::halant
        && getCharAndClass(next_ + 1, following) != IndicClass::none && following == ya)
        return;
    WRIndicScript::parseSyllable();
}

void WRBengaliScript::takeConsonant()
{
    // Read before the base class takes the character, because aheadClass then describes the next
    // one.
    const bool isVowel = aheadClass() == IndicClass::independentVowel;
    WRIndicScript::takeConsonant();
    IndicNode& node = nodes_.back();
    node.independentVowelNode = isVowel;
    // A font without a khanda ta glyph gets the older spelling instead: ta, halant and zero width
    // joiner. The node then also passes isDeadTa.
    if (node.code == khandaTa && engine_.currentFont->getGlyphForChar(khandaTa) == noGlyph) {
        node.code = ta;
        node.halant = node.zwjAfterHalant = true;
    }
}

bool WRBengaliScript::isRa(char32_t code) const
{
    return code == block_.ra || code == assameseRa;
}

bool WRBengaliScript::formsReph(const IndicNode& ra) const
{
    return !ra.nukta && !ra.hasJoinerAfterHalant() && !ra.zwjBeforeHalant;
}

// Takes the joiner and tells whether a halant comes next, so that the caller can go on with it.
bool WRBengaliScript::takeJoinerAfterConsonant(IndicNode& node)
{
    if (take() == zeroWidthNonJoiner) {
        node.zwnjAfterHalant = true;
        return aheadClass() == IndicClass::halant;
    }
    // Asks for the form of the next consonant: that of a ya, where a ra would become a reph.
    if (aheadClass() == IndicClass::halant)
        return node.zwjBeforeHalant = true;
    // No halant stands here, but the flag marks the base as having a joiner, which moves the reph
    // in writeSyllable. The vowel sign is taken at once and closes the consonants.
    if (aheadClass() == IndicClass::vowelSign) {
        node.zwjAfterHalant = true;
        syllable_.vowelSign = take();
    }
    return false;
}

bool WRBengaliScript::continuesAfterHalant(IndicNode& node)
{
    // Looked at before the joiner is taken below. Ta, halant and joiner spell a khanda ta, which
    // ends the cluster.
    const bool spellsKhandaTa = ahead() == zeroWidthJoiner && std::ranges::any_of(nodes_, isDeadTa);
    takeJoinerAfterHalant(node);
    return !spellsKhandaTa;
}

void WRBengaliScript::findBaseConsonant()
{
    attachRakars();
    // Noted before the base loses its halant further down; deadBase keeps the fact for later
    // steps.
    const bool isDead = nodes_.back().halant || nodes_.back().deadBase;
    startAtLastConsonant();
    if (!nodes_[0].zwjAfterHalant) {
        scanPostBase(); // a ya may follow a ra below the base
        scanBelowBase();
    }
    if (!base().zwjAfterHalant)
        base().halant = false;
    base().deadBase = isDead;
    reviewPreBaseConsonants();
}

bool WRBengaliScript::takesPostBaseForm(const IndicNode& node) const
{
    // The nukta counts: ya 0x09AF with one becomes 0x09DF, which isn't in the set, so only a plain
    // ya goes after the base.
    return block_.postBaseConsonants.holds(block_.composeNukta(node.code, node.nukta));
}

bool WRBengaliScript::takesBelowBaseForm(const IndicNode& node) const
{
    return !node.nukta && node.code != block_.ra && isPassedOver(node);
}

bool WRBengaliScript::isPassedOver(const IndicNode& node) const
{
    // The test without Bengali's exceptions, so the ra that takesBelowBaseForm turns down can
    // still pass here.
    return WRIndicScript::takesBelowBaseForm(node);
}

// Asks the font itself: ta, halant and consonant must end as one glyph, either through a half form
// and then a presentation form, or through one akhand step.
bool WRBengaliScript::formsTaConjunct(char32_t consonant)
{
    constexpr CodeSet partners = U"\u09A4\u09A5\u09A8\u09AC\u09AE\u09B0\u09B2";
    const char32_t codes[] = {ta, block_.halant, consonant, 0};
    return partners.holds(consonant)
        && (formsOneGlyph(codes, {{"half"_tag, 1, 0, 1}, {"pres"_tag, 1, 0, 2}})
            || formsOneGlyph(codes, {{"akhn"_tag, 1, 0, 2}}));
}

void WRBengaliScript::writeSyllable()
{
    // A ta that joins nothing stands on its own, outside the vowel sign.
    const bool taStandsApart = vowelParts_.preBase && baseNode_ > 0
        && isDeadTa(preBaseList().back()) && !formsTaConjunct(base().code);
    // The sign normally goes in front of the whole cluster. After a ta that stands apart it goes
    // between that ta and the base.
    if (!taStandsApart)
        write({vowelParts_.preBase});
    emitPreBaseConsonants();
    if (taStandsApart)
        write({vowelParts_.preBase});

    // With a joiner the reph is written before the base, otherwise after the base and its lower
    // parts.
    const bool hasJoiner = base().zwjAfterHalant;
    if (hasJoiner)
        writeReph(featureOn);
    emitBase();
    if (hasJoiner && vowelParts_.belowBase && belowBaseList().empty())
        write({zeroWidthJoiner});
    emitNodeList(belowBaseList());
    write({vowelParts_.belowBase});
    if (!hasJoiner)
        writeReph(featureOn);
    emitNodeList(postBaseList());
    write({vowelParts_.postBase, syllable_.aboveModifier, syllable_.visargaSign});
}

// The text is asked, because spaces and brackets may have gone to a run of another script.
bool WRBengaliScript::isAtWordStart() const
{
    // Passes over signs that aren't Bengali letters until a space or the start of the text. A
    // bracket after a space still leaves the syllable at a word start, but a letter before the
    // bracket doesn't.
    for (int i = start_ - 1; i >= 0 && engine_.chars.at(i).code != ' '; --i) {
        if (block_.ownLetters.holds(engine_.chars.at(i).code))
            return false;
    }
    return true;
}

void WRBengaliScript::addSyllableFeatures()
{
    WRIndicScript::addSyllableFeatures();
    // Covers the first glyph alone, since that is the one that takes a word-initial shape.
    if (isAtWordStart())
        presentationRanges_.add({"init"_tag, featureOn, glyphStart_, glyphStart_ + 1});
}

}
