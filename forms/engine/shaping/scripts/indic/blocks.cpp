/*
 * Holds the character tables of the Indic and related scripts, with the look-ups that read them.
 * getIndicClass sorts a character for parsing, getVowelParts splits a vowel sign into its places
 * around the base, and composeNukta swaps a consonant for its dotted letter. The blocks are
 * constants, so no look-up changes any state. The second-generation blocks are copies of the first
 * with a few fields replaced. Code sets are strings in which a hyphen between two characters makes
 * a range, and their members must ascend.
 */
#include "forms/engine/shaping/scripts/indic/blocks.h"

#include <algorithm>

namespace shaping {

bool CodeSet::holds(char32_t code) const
{
    char32_t previous = 0;
    for (const char32_t member : members_) {
        if (member != '-' && member >= code)
            return member == code || previous == '-';
        previous = member;
    }
    return false;
}

// Halant and nukta are single codes and are tested first, then the sets in the order listed, where
// the first match wins. A code in none of them gives `none`.
IndicClass IndicBlock::getIndicClass(char32_t code) const
{
    using enum IndicClass;
    static constexpr std::pair<CodeSet IndicBlock::*, IndicClass> classes[]
        = {{&IndicBlock::consonants, consonant}, {&IndicBlock::postBaseSigns, vowelSign},
            {&IndicBlock::aboveBaseSigns, vowelSign}, {&IndicBlock::preBaseSigns, vowelSign},
            {&IndicBlock::belowBaseSigns, vowelSign}, {&IndicBlock::aboveModifiers, aboveModifier},
            {&IndicBlock::independentVowels, independentVowel}, {&IndicBlock::visargas, visarga},
            {&IndicBlock::subjoinedConsonants, subjoinedConsonant}, {&IndicBlock::tiryaks, tiryak},
            {&IndicBlock::stressMarks, stressMark}};
    // No table here reaches below 0x0900, so Latin text leaves at once.
    if (code < 0x0900)
        return none;
    if (code == this->halant)
        return halant;
    if (code == this->nukta)
        return nukta;
    for (const auto& [set, indicClass] : classes) {
        if ((this->*set).holds(code))
            return indicClass;
    }
    // Signs made of several parts are listed only with their splits, so they would have no class
    // without this last search.
    const auto split = std::ranges::find(splitSigns, code, &SplitVowel::sign);
    return split != splitSigns.end() ? vowelSign : none;
}

// The places come in the order before, below, above and after the base. Bengali 0x09CB gives
// 0x09C7 before and 0x09BE after. A sign that isn't split fills the place whose set holds it, and
// one that is in no set gives zeros.
VowelParts IndicBlock::getVowelParts(char32_t sign) const
{
    if (const auto split = std::ranges::find(splitSigns, sign, &SplitVowel::sign);
        split != splitSigns.end())
        return split->parts;
    const auto ifIn = [&](const CodeSet& signs) { return signs.holds(sign) ? sign : 0; };
    return {ifIn(preBaseSigns), ifIn(belowBaseSigns), ifIn(aboveBaseSigns), ifIn(postBaseSigns)};
}

// Without a nukta, or for a consonant with no dotted letter in the table, the consonant comes back
// unchanged. In Devanagari 0x0915 with a nukta gives 0x0958, while 0x0918 with one stays 0x0918.
char32_t IndicBlock::composeNukta(char32_t consonant, bool hasNukta) const
{
    const auto letter = std::ranges::find(nuktaLetters, consonant, &NuktaLetter::consonant);
    return hasNukta && letter != nuktaLetters.end() ? letter->composed : consonant;
}

namespace {

// Each pair holds a consonant and the single character that stands for it with a nukta.
constexpr NuktaLetter devanagariNuktas[]
    = {{0x0915, 0x0958}, {0x0916, 0x0959}, {0x0917, 0x095A}, {0x091C, 0x095B}, {0x0921, 0x095C},
        {0x0922, 0x095D}, {0x0928, 0x0929}, {0x092B, 0x095E}, {0x092F, 0x095F}, {0x0930, 0x0931}};
constexpr NuktaLetter bengaliNuktas[] = {{0x09A1, 0x09DC}, {0x09A2, 0x09DD}, {0x09AF, 0x09DF}};
constexpr NuktaLetter oriyaNuktas[] = {{0x0B21, 0x0B5C}, {0x0B22, 0x0B5D}};

// The parts follow the order of getVowelParts, with 0 for an empty place and trailing places left
// out. Here both signs surround the base.
constexpr SplitVowel bengaliSplits[]
    = {{0x09CB, {0x09C7, 0, 0, 0x09BE}}, {0x09CC, {0x09C7, 0, 0, 0x09D7}}};
// 0x0B48 has its second part above the base. 0x0B4C fills the fifth place, behind the one for
// signs after the base, which stays 0.
constexpr SplitVowel oriyaSplits[] = {{0x0B48, {0x0B47, 0, 0x0B56}},
    {0x0B4B, {0x0B47, 0, 0, 0x0B3E}}, {0x0B4C, {0x0B47, 0, 0, 0, 0x0B57}}};
constexpr SplitVowel tamilSplits[] = {{0x0BCA, {0x0BC6, 0, 0, 0x0BBE}},
    {0x0BCB, {0x0BC7, 0, 0, 0x0BBE}}, {0x0BCC, {0x0BC6, 0, 0, 0x0BD7}}};
// The one split sign of Telugu has no part beside the base: 0x0C56 goes below and 0x0C46 above.
constexpr SplitVowel teluguSplits[] = {{0x0C48, {0, 0x0C56, 0x0C46}}};
// The fifth place is needed for 0x0CCB, which has three parts: 0x0CC6 above, 0x0CC2 after the base
// and 0x0CD5 behind that.
constexpr SplitVowel kannadaSplits[] = {{0x0CC0, {0, 0, 0x0CBF, 0x0CD5}},
    {0x0CC7, {0, 0, 0x0CC6, 0, 0x0CD5}}, {0x0CC8, {0, 0, 0x0CC6, 0, 0x0CD6}},
    {0x0CCA, {0, 0, 0x0CC6, 0x0CC2}}, {0x0CCB, {0, 0, 0x0CC6, 0x0CC2, 0x0CD5}}};
constexpr SplitVowel malayalamSplits[] = {{0x0D4A, {0x0D46, 0, 0, 0x0D3E}},
    {0x0D4B, {0x0D47, 0, 0, 0x0D3E}}, {0x0D4C, {0x0D46, 0, 0, 0x0D57}}};
// The part 0x0DCA is also the halant of this script. Within a split it is drawn as a piece of the
// vowel, while typed alone getIndicClass calls it a halant.
constexpr SplitVowel sinhalaSplits[]
    = {{0x0DDA, {0x0DD9, 0, 0, 0x0DCA}}, {0x0DDC, {0x0DD9, 0, 0, 0x0DCF}},
        {0x0DDD, {0x0DD9, 0, 0, 0x0DCF, 0x0DCA}}, {0x0DDE, {0x0DD9, 0, 0, 0x0DDF}}};
// Tibetan stacks its vowels, so the parts lie below and above and the first place stays 0. In
// 0x0F76, 0x0F77 and 0x0F79 the lower part is a subjoined letter.
constexpr SplitVowel tibetanSplits[]
    = {{0x0F73, {0, 0x0F71, 0x0F72}}, {0x0F75, {0, 0x0F71, 0x0F74}}, {0x0F76, {0, 0x0FB2, 0x0F80}},
        {0x0F77, {0, 0x0FB2, 0x0F81}}, {0x0F79, {0, 0x0FB3, 0x0F81}}};

}

// The set of own letters leaves out 0x0964 to 0x096F, the dandas and digits. There are no split
// signs, so each vowel sign has a single place.
constexpr IndicBlock blocks::devanagari{
    .name = "Devanagari",
    .script = ScriptCode::devanagari,
    .tag = "deva"_tag,
    .ra = 0x0930,
    .halant = 0x094D,
    .nukta = 0x093C,
    .ownLetters = U"\u0900-\u0963\u0970-\u097F\u1CD0-\u1CFF\uA8E0-\uA8FF",
    .consonants = U"\u0915-\u0939\u0958-\u095F\u0979-\u097F",
    .independentVowels = U"\u0904-\u0914\u0960\u0961\u0972-\u0977",
    .aboveModifiers = U"\u0900-\u0902",
    .tiryaks = U"\u1CED",
    .visargas = U"\u0903\u1CE0\u1CE1\u1CF2",
    .stressMarks = U"\u0951-\u0955\u1CD0-\u1CD2\u1CD4-\u1CDF\u1CE2-\u1CE8\uA8E0-\uA8F1",
    .preBaseSigns = U"\u093F\u094E",
    .belowBaseSigns = U"\u0941-\u0944\u0956\u0957\u0962\u0963",
    .aboveBaseSigns = U"\u093A\u0945-\u0948",
    .postBaseSigns = U"\u093B\u093E\u0940\u0949-\u094C\u094F",
    .nuktaLetters = devanagariNuktas,
    .hasReph = true,
    .hasRakar = true,
    .borrowsDandas = false,
};

// Copies devanagari, so a change to that table reaches this one too, and only the tag differs. The
// lambda allows the copy to be altered while the result stays a constant.
constexpr IndicBlock blocks::devanagari2 = [] {
    IndicBlock block = devanagari;
    block.tag = "dev2"_tag;
    return block;
}();

// Only 0x09B0 is named as ra; WRBengaliScript::isRa adds the Assamese 0x09F0, which is listed here
// as a consonant. The signs 0x09CB and 0x09CC are missing from the sign sets because bengaliSplits
// covers them.
constexpr IndicBlock blocks::bengali{
    .name = "Bengali",
    .script = ScriptCode::bengali,
    .tag = "beng"_tag,
    .ra = 0x09B0,
    .halant = 0x09CD,
    .nukta = 0x09BC,
    .ownLetters = U"\u0980-\u09E3\u09F0\u09F1",
    .consonants = U"\u0995-\u09A8\u09AA-\u09B0\u09B2\u09B6-\u09B9\u09CE\u09DC\u09DD\u09DF"
                  U"\u09F0\u09F1",
    .independentVowels = U"\u0985-\u098C\u098F\u0990\u0993\u0994\u09E0\u09E1",
    .aboveModifiers = U"\u0981",
    .visargas = U"\u0982\u0983",
    .preBaseSigns = U"\u09BF\u09C7\u09C8",
    .belowBaseSigns = U"\u09C1-\u09C4\u09E2\u09E3",
    .postBaseSigns = U"\u09BE\u09C0\u09D7",
    .splitSigns = bengaliSplits,
    .belowBaseConsonants = U"\u09AC\u09B0",
    .postBaseConsonants = U"\u09AF",
    .nuktaLetters = bengaliNuktas,
    .hasReph = true,
    .hasRakar = true,
};

// There are no nukta pairs, so composeNukta leaves the consonant as it is, though the dotted
// letters typed as one character are listed as consonants. This block sets no reph, and its ra
// 0x0A30 is a below-base consonant.
constexpr IndicBlock blocks::gurmukhi{
    .name = "Gurmukhi",
    .script = ScriptCode::gurmukhi,
    .tag = "guru"_tag,
    .ra = 0x0A30,
    .halant = 0x0A4D,
    .nukta = 0x0A3C,
    .ownLetters = U"\u0A00-\u0A63\u0A70-\u0A7F",
    .consonants = U"\u0A15-\u0A28\u0A2A-\u0A30\u0A32\u0A33\u0A35\u0A36\u0A38\u0A39\u0A59-\u0A5C"
                  U"\u0A5E",
    .independentVowels = U"\u0A05-\u0A0A\u0A0F\u0A10\u0A13\u0A14",
    .aboveModifiers = U"\u0A01\u0A02\u0A70\u0A71",
    .tiryaks = U"\u0A51\u0A75",
    .visargas = U"\u0A03",
    .preBaseSigns = U"\u0A3F",
    .belowBaseSigns = U"\u0A41\u0A42",
    .aboveBaseSigns = U"\u0A47\u0A48\u0A4B\u0A4C",
    .postBaseSigns = U"\u0A3E\u0A40",
    .belowBaseConsonants = U"\u0A30\u0A35\u0A39",
    .postBaseConsonants = U"\u0A2F",
    .hasTwoPasses = true,
};

// Has a nukta but no pairs for it, so composeNukta changes nothing here. Ra is the one consonant
// that goes below the base.
constexpr IndicBlock blocks::gujarati{
    .name = "Gujarati",
    .script = ScriptCode::gujarati,
    .tag = "gujr"_tag,
    .ra = 0x0AB0,
    .halant = 0x0ACD,
    .nukta = 0x0ABC,
    .ownLetters = U"\u0A80-\u0AE3\u0AF0-\u0AFF",
    .consonants = U"\u0A95-\u0AA8\u0AAA-\u0AB0\u0AB2\u0AB3\u0AB5-\u0AB9",
    .independentVowels = U"\u0A85-\u0A8B\u0A8D\u0A8F-\u0A91\u0A93\u0A94\u0AE0",
    .aboveModifiers = U"\u0A81\u0A82",
    .visargas = U"\u0A83",
    .preBaseSigns = U"\u0ABF",
    .belowBaseSigns = U"\u0AC1-\u0AC4",
    .aboveBaseSigns = U"\u0AC5\u0AC7\u0AC8",
    .postBaseSigns = U"\u0ABE\u0AC0\u0AC9\u0ACB\u0ACC",
    .belowBaseConsonants = U"\u0AB0",
    .hasReph = true,
    .hasRakar = true,
};

// 0x0B56 and 0x0B57 are stress marks when typed alone, but also serve as parts of the split signs
// 0x0B48 and 0x0B4C.
constexpr IndicBlock blocks::oriya{
    .name = "Oriya",
    .script = ScriptCode::oriya,
    .tag = "orya"_tag,
    .ra = 0x0B30,
    .halant = 0x0B4D,
    .nukta = 0x0B3C,
    .ownLetters = U"\u0B00-\u0B63\u0B71",
    .consonants = U"\u0B15-\u0B28\u0B2A-\u0B30\u0B32\u0B33\u0B36-\u0B39\u0B5C\u0B5D\u0B5F\u0B71",
    .independentVowels = U"\u0B05-\u0B0C\u0B0F\u0B10\u0B13\u0B14\u0B60\u0B61",
    .aboveModifiers = U"\u0B01\u0B02",
    .visargas = U"\u0B03",
    .stressMarks = U"\u0B56\u0B57",
    .preBaseSigns = U"\u0B47",
    .belowBaseSigns = U"\u0B41-\u0B44\u0B62\u0B63",
    .aboveBaseSigns = U"\u0B3F",
    .postBaseSigns = U"\u0B3E\u0B40",
    .splitSigns = oriyaSplits,
    .belowBaseConsonants = U"\u0B24\u0B28\u0B2C-\u0B2E\u0B30\u0B32\u0B33",
    .postBaseConsonants = U"\u0B2F\u0B5F",
    .nuktaLetters = oriyaNuktas,
    .hasReph = true,
};

// Copies oriya and replaces only what differs under the newer tag.
constexpr IndicBlock blocks::oriya2 = [] {
    IndicBlock block = oriya;
    block.tag = "ory2"_tag;
    // 0x0B44 leaves this set and joins the signs after the base in the next line. The two lines
    // belong together, or getVowelParts would return the sign in two places or in none.
    block.belowBaseSigns = U"\u0B41-\u0B43\u0B62\u0B63";
    block.postBaseSigns = U"\u0B3E\u0B40\u0B44";
    // Emptied, so this table no longer names any consonant as going below the base. Of the two
    // that went after it, 0x0B5F stays and 0x0B2F goes.
    block.belowBaseConsonants = {};
    block.postBaseConsonants = U"\u0B5F";
    return block;
}();

// Names no nukta, no reph and no consonants that leave the base line. 0x0BD7 is a stress mark when
// typed alone and the last part of the split sign 0x0BCC.
constexpr IndicBlock blocks::tamil{
    .name = "Tamil",
    .script = ScriptCode::tamil,
    .tag = "taml"_tag,
    .ra = 0x0BB0,
    .halant = 0x0BCD,
    .ownLetters = U"\u0B80-\u0BD7",
    .consonants = U"\u0B95\u0B99\u0B9A\u0B9C\u0B9E\u0B9F\u0BA3\u0BA4\u0BA8-\u0BAA\u0BAE-\u0BB5"
                  U"\u0BB7-\u0BB9",
    .independentVowels = U"\u0B85-\u0B8A\u0B8E-\u0B90\u0B92-\u0B94",
    .visargas = U"\u0B82\u0B83",
    .stressMarks = U"\u0BD7",
    .preBaseSigns = U"\u0BC6-\u0BC8",
    .aboveBaseSigns = U"\u0BC0",
    .postBaseSigns = U"\u0BBE\u0BBF\u0BC1\u0BC2",
    .splitSigns = tamilSplits,
    .hasTwoPasses = true,
};

// Nothing goes before the base, so no vowel sign has to be moved in front of its consonant. 0x0C48
// is left out of the signs above the base because teluguSplits gives it two places.
constexpr IndicBlock blocks::telugu{
    .name = "Telugu",
    .script = ScriptCode::telugu,
    .tag = "telu"_tag,
    .ra = 0x0C30,
    .halant = 0x0C4D,
    .ownLetters = U"\u0C00-\u0C63",
    .consonants = U"\u0C15-\u0C28\u0C2A-\u0C33\u0C35-\u0C39\u0C58\u0C59",
    .independentVowels = U"\u0C05-\u0C0C\u0C0E-\u0C10\u0C12-\u0C14\u0C60\u0C61",
    .visargas = U"\u0C01-\u0C03",
    .stressMarks = U"\u0C55\u0C56",
    .belowBaseSigns = U"\u0C62\u0C63",
    .aboveBaseSigns = U"\u0C3E-\u0C40\u0C46\u0C47\u0C4A-\u0C4C",
    .postBaseSigns = U"\u0C41-\u0C44",
    .splitSigns = teluguSplits,
};

// The gaps among the signs above and after the base, such as 0x0CC0, 0x0CC7 and 0x0CCA, are the
// signs of kannadaSplits. A sign taken out of one table must be put in the other, or it loses its
// class.
constexpr IndicBlock blocks::kannada{
    .name = "Kannada",
    .script = ScriptCode::kannada,
    .tag = "knda"_tag,
    .ra = 0x0CB0,
    .halant = 0x0CCD,
    .ownLetters = U"\u0C80-\u0CE3\u0CF1-\u0CFF",
    .consonants = U"\u0C95-\u0CA8\u0CAA-\u0CB3\u0CB5-\u0CB9\u0CDE",
    .independentVowels = U"\u0C85-\u0C8C\u0C8E-\u0C90\u0C92-\u0C94\u0CE0\u0CE1",
    .visargas = U"\u0C82\u0C83",
    .stressMarks = U"\u0CD5\u0CD6",
    .belowBaseSigns = U"\u0CE2\u0CE3",
    .aboveBaseSigns = U"\u0CBF\u0CC6\u0CCC",
    .postBaseSigns = U"\u0CBE\u0CC1-\u0CC4",
    .splitSigns = kannadaSplits,
    .hasReph = true,
    .hasTwoPasses = true,
};

// Ra 0x0D30 goes after the base here, and la 0x0D32 is the only consonant that goes below it. The
// letters 0x0D7A to 0x0D7F count as consonants.
constexpr IndicBlock blocks::malayalam{
    .name = "Malayalam",
    .script = ScriptCode::malayalam,
    .tag = "mlym"_tag,
    .ra = 0x0D30,
    .halant = 0x0D4D,
    .ownLetters = U"\u0D00-\u0D63\u0D7A-\u0D7F",
    .consonants = U"\u0D15-\u0D3A\u0D4E\u0D7A-\u0D7F",
    .independentVowels = U"\u0D05-\u0D0C\u0D0E-\u0D10\u0D12-\u0D14\u0D60\u0D61",
    .visargas = U"\u0D02\u0D03",
    .stressMarks = U"\u0D57",
    .preBaseSigns = U"\u0D46-\u0D48",
    .postBaseSigns = U"\u0D3E-\u0D44",
    .splitSigns = malayalamSplits,
    .belowBaseConsonants = U"\u0D32",
    .postBaseConsonants = U"\u0D2F\u0D30\u0D35",
    .hasRakar = true,
    .hasTwoPasses = true,
};

// Besides the tag, this copy makes 0x0D62 and 0x0D63 vowel signs below the base. The older block
// has them among its own letters but gives them no class.
constexpr IndicBlock blocks::malayalam2 = [] {
    IndicBlock block = malayalam;
    block.tag = "mlm2"_tag;
    block.belowBaseSigns = U"\u0D62\u0D63";
    return block;
}();

// 0x0DD9 and 0x0DDB go before the base by themselves, while 0x0DDA and 0x0DDC to 0x0DDE are split
// and start with 0x0DD9. Only ya 0x0DBA takes a form after the base.
constexpr IndicBlock blocks::sinhala{
    .name = "Sinhalese",
    .script = ScriptCode::sinhala,
    .tag = "sinh"_tag,
    .ra = 0x0DBB,
    .halant = 0x0DCA,
    .ownLetters = U"\u0D80-\u0DF3",
    .consonants = U"\u0D95\u0D96\u0D9A-\u0DB1\u0DB3-\u0DBB\u0DBD\u0DC0-\u0DC6",
    .independentVowels = U"\u0D85-\u0D94",
    .visargas = U"\u0D82\u0D83",
    .preBaseSigns = U"\u0DD9\u0DDB",
    .belowBaseSigns = U"\u0DD4\u0DD6",
    .aboveBaseSigns = U"\u0DD2\u0DD3",
    .postBaseSigns = U"\u0DCF-\u0DD1\u0DD8\u0DDF\u0DF2\u0DF3",
    .splitSigns = sinhalaSplits,
    .postBaseConsonants = U"\u0DBA",
    .hasReph = true,
    .borrowsDandas = false,
    .hasTwoPasses = true,
};

// The only block with subjoined consonants: the lower letters of a stack have codes of their own,
// so no halant is needed to build one. No ra is named, and no sign is placed before or after the
// base.
constexpr IndicBlock blocks::tibetan{
    .name = "Tibetan",
    .script = ScriptCode::tibetan,
    .tag = "tibt"_tag,
    .halant = 0x0F84,
    .ownLetters = U"\u0F00-\u0F1F\u0F34-\u0F39\u0F40-\u0FBC",
    .consonants = U"\u0F40-\u0F47\u0F49-\u0F6A",
    .subjoinedConsonants = U"\u0F90-\u0F97\u0F99-\u0FB9",
    .belowBaseSigns = U"\u0F71\u0F74\u0F78",
    .aboveBaseSigns = U"\u0F72\u0F7A-\u0F7D\u0F80\u0F81",
    .splitSigns = tibetanSplits,
    .borrowsDandas = false,
};

// The font puts U+1031 in front of its consonant.
constexpr IndicBlock blocks::burmese{
    .name = "Myanmar",
    .script = ScriptCode::burmese,
    .tag = "mymr"_tag,
    .halant = 0x1039,
    .ownLetters = U"\u1000-\u108F",
    .consonants = U"\u1000-\u1020\u1050-\u1059",
    .independentVowels = U"\u1021\u1023-\u1027\u1029\u102A",
    .belowBaseSigns = U"\u102F\u1030",
    .aboveBaseSigns = U"\u102D\u102E\u1032",
    .postBaseSigns = U"\u102C\u1031",
};

}
