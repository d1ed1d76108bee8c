/*
 * Writes the analysed syllable as characters in the order the font expects, and notes which
 * features apply to which stretch of them. Callers write a part first and add its range
 * afterwards, since the end is the last character written so far. Ranges are counted from the
 * start of the syllable and moved by its first glyph position. Features that form consonants and
 * those for the finished syllable go to separate lists.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/scripts/indic/indic_script.h"

namespace shaping {

void WRIndicScript::write(std::initializer_list<char32_t> codes)
{
    for (const char32_t code : codes) {
        // A missing part is 0 and is skipped, so callers can list parts without testing them.
        if (code)
            syllableChars_ += code;
    }
}

void WRIndicScript::addRange(Tag tag, int first, int last, int value)
{
    syllableRanges_.add({tag, value, glyphStart_ + first, glyphStart_ + last});
}

void WRIndicScript::addOverSyllable(
    FeatureRangeList& ranges, std::initializer_list<Tag> tags, int value)
{
    for (const Tag tag : tags)
        ranges.add({tag, value, glyphStart_, glyphStart_ + lastWritten()});
}

void WRIndicScript::emitNukta(const IndicNode& node)
{
    if (!node.nukta)
        return;
    write({block_.nukta});
    // Reaches one position behind the nukta, where a halant may follow.
    addRange("nukt"_tag, 0, lastWritten() + 1, nodeValue_);
}

void WRIndicScript::emitRakar(bool withVattu)
{
    // The ra comes before its halant, the reverse of the text, and the below-base range covers the
    // two.
    write({block_.ra, block_.halant});
    addRange("blwf"_tag, lastWritten() - 1, lastWritten(), nodeValue_);
    if (withVattu)
        addRange("vatu"_tag, 0, lastWritten(), nodeValue_);
}

void WRIndicScript::addFormRanges(const IndicNode& node, int first)
{
    const auto add = [&](Tag tag) { addRange(tag, first, lastWritten(), nodeValue_); };
    // Both are elements of the node list, so the comparison of addresses holds for the base and
    // what stands before it.
    if (&node <= &base())
        add("half"_tag);
    if (node.belowBaseForm)
        add("blwf"_tag);
    if (node.belowBaseForm && block_.script == ScriptCode::gurmukhi)
        add("vatu"_tag);
    if (node.postBaseForm)
        add("pstf"_tag);
    add("akhn"_tag);
}

void WRIndicScript::emitNode(IndicNode& node, bool isLast)
{
    const int first = getSyllableCharCount();
    const bool isBase = &node == &base();
    write({node.code});
    emitNukta(node);
    if (node.rakarAttached && isBase)
        emitRakar(!node.zwjBeforeHalant);
    if (!node.halant) {
        addRange("akhn"_tag, first, lastWritten(), nodeValue_);
    } else {
        write({block_.halant});
        // Kept because a joiner may be written next, and the ranges at the end must stop at the
        // halant.
        const int halant = lastWritten();
        // A non-joiner leaves out the form ranges, so that the halant is not used up by a half or
        // subjoined form.
        if (!node.zwnjAfterHalant) {
            addFormRanges(node, first);
            if (node.zwjAfterHalant && writesJoiner_) {
                write({zeroWidthJoiner});
                // Fonts spell Bengali's khanda ta with it.
                if (&node <= &base())
                    addRange("half"_tag, first, lastWritten(), nodeValue_);
            }
        }
        if (isLast)
            addRange("akhn"_tag, 0, halant, nodeValue_);
        addRange("haln"_tag, first, halant, nodeValue_);
    }
    if (node.rakarAttached && !isBase)
        emitRakar(true);
}

void WRIndicScript::emitDeadHalant(const IndicNode& node, FeatureRangeList& ranges, int value)
{
    if (!node.deadBase)
        return;
    write({block_.halant});
    addOverSyllable(ranges, {"haln"_tag}, value);
}

void WRIndicScript::emitPreBaseConsonants()
{
    for (IndicNode& node : preBaseList()) {
        emitNode(node, false);
        emitDeadHalant(node, syllableRanges_);
    }
}

void WRIndicScript::emitBase(bool isLast)
{
    // Taken before the base is written, so it is the index of its first character.
    basePosition_ = getSyllableCharCount();
    emitNode(base(), isLast);
}

void WRIndicScript::emitNodeList(Nodes nodes)
{
    for (IndicNode& node : nodes)
        emitNode(node, false);
}

void WRIndicScript::emitThroughBase()
{
    write({vowelParts_.preBase});
    emitPreBaseConsonants();
    emitBase();
}

void WRIndicScript::writeReph(int value)
{
    if (!syllable_.hasReph)
        return;
    write({block_.ra, block_.halant});
    // Ra, halant, ka is written as ka, ra, halant, and the range covers 1 to 2.
    addRange("rphf"_tag, lastWritten() - 1, lastWritten(), value);
}

void WRIndicScript::chooseFormOfDeadBase()
{
    // Without a joiner the base is treated as if a non-joiner followed, which keeps its halant
    // visible. With one, the dead halant becomes the base's own, so that emitNode adds the half
    // form and the halant is not written twice.
    if (!base().zwjAfterHalant)
        base().zwnjAfterHalant = true;
    else if (std::exchange(base().deadBase, false))
        base().halant = true;
}

void WRIndicScript::writeHalantSyllable()
{
    chooseFormOfDeadBase();
    emitPreBaseConsonants();
    emitBase(true);
    // With the marks cleared, the first consonant below still gets its form ranges.
    if (const Nodes below = belowBaseList(); !below.empty())
        below[0].zwjAfterHalant = below[0].zwnjAfterHalant = false;
    emitNodeList(belowBaseList());
    emitNodeList(postBaseList());
    emitDeadHalant(base(), syllableRanges_, 1);
    writeReph(1);
}

void WRIndicScript::writeLoneVowelSign()
{
    // The lone sign gets a base from the engine, behind the part that stands in front and before
    // all others.
    write({vowelParts_.preBase, engine_.getLoneMarkBase(), vowelParts_.belowBase,
        vowelParts_.aboveBase, vowelParts_.postBase, vowelParts_.fifth});
}

void WRIndicScript::addSyllableFeatures()
{
    // Covers what is written by now, so it must come after the syllable's text.
    addOverSyllable(presentationRanges_, {"pres"_tag, "abvs"_tag, "blws"_tag, "psts"_tag}, 1);
}

}
