/*
 * Answers questions about single characters from ICU's data, after exceptions that fonts and older
 * habits need. Bidi class and script are looked up together by basicsOf, which keeps a table for
 * the low codes; decompose serves the glyph class, the decompositions and the positional forms.
 * GetCharProperty is the numbered entrance: it picks one of the typed functions, or mappingOf for
 * answers that are text, and hands the result to writeValue or writeUnits, which keep the rules on
 * buffer sizes. The only state is two static tables, each filled on first use and constant from
 * then on.
 */
#include "forms/engine/shaping/unicode/char_properties.h"

#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <cstring>
#include <map>
#include <utility>

namespace shaping {

namespace {

bool isCharacter(char32_t code)
{
    return code <= 0x10FFFF;
}

// ICU also takes Hangul syllables apart, which for fonts are letters and no ligatures of jamo.
bool mayDecompose(char32_t code)
{
    return isCharacter(code) && !CodeRange{0xAC00, 0xD7A3}.holds(code);
}

// Searches from the first row on, so the rows may stand in any order and leave gaps. A key without
// a row gives `otherwise`.
template <class Value, std::size_t size>
Value translate(int key, const std::pair<int, Value> (&table)[size], Value otherwise)
{
    for (const auto& row : table) {
        if (row.first == key)
            return row.second;
    }
    return otherwise;
}

// Callers must have ruled out numbers above 0x10FFFF, by isCharacter or by a narrower range:
// UChar32 is signed, and a large code would turn negative in the cast.
int icuProperty(char32_t code, UProperty property)
{
    return u_getIntPropertyValue(static_cast<UChar32>(code), property);
}

std::u32string toUTF32(const icu::UnicodeString& text)
{
    std::u32string codes;
    // Steps by whole characters, as one outside the BMP fills two units of a UnicodeString and
    // must come out as a single code.
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1))
        codes += static_cast<char32_t>(text.char32At(i));
    return codes;
}

// The result may be one of the four classes that depend on who asks, such as solidus. These have
// to pass through GetBidiClass before anyone else sees them.
BidiClass findStoredBidiClass(char32_t code)
{
    using enum BidiClass;
    // In the order of UCharDirection, which goes on with the isolates.
    constexpr BidiClass classes[]
        = {L, R, EN, ES, ET, AN, CS, B, S, WS, ON, LRE, LRO, AL, RLE, RLO, PDF, NSM, BN};
    switch (code) {
    case '+':
    case '-':
        return plusOrMinus;
    case '/':
        return solidus;
    case 0x00AD:
        return softHyphen;
    case 0x00A0:
    case 0x2044:
        return noBreakSeparator;
    }
    if (!isCharacter(code))
        return L;
    const std::size_t direction = u_charDirection(static_cast<UChar32>(code));
    // The isolates lie past the end of the table and become BN, so that the algorithm, which has
    // no isolates, passes over them.
    return direction < std::size(classes) ? classes[direction] : BN;
}

// The fixed ranges are tested before ICU's answer, since ICU calls the characters in question
// common, which would give unknown. A script that has no row counts as roman.
ScriptCode findScript(char32_t code)
{
    using enum ScriptCode;
    constexpr std::pair<int, ScriptCode> scripts[] = {{USCRIPT_COMMON, unknown},
        {USCRIPT_INHERITED, unknown}, {USCRIPT_HAN, roman}, {USCRIPT_HIRAGANA, japanese},
        {USCRIPT_KATAKANA, japanese}, {USCRIPT_BOPOMOFO, traditionalChinese},
        {USCRIPT_HANGUL, korean}, {USCRIPT_ARABIC, arabic}, {USCRIPT_HEBREW, hebrew},
        {USCRIPT_GREEK, greek}, {USCRIPT_CYRILLIC, cyrillic}, {USCRIPT_DEVANAGARI, devanagari},
        {USCRIPT_GURMUKHI, gurmukhi}, {USCRIPT_GUJARATI, gujarati}, {USCRIPT_ORIYA, oriya},
        {USCRIPT_BENGALI, bengali}, {USCRIPT_TAMIL, tamil}, {USCRIPT_TELUGU, telugu},
        {USCRIPT_KANNADA, kannada}, {USCRIPT_MALAYALAM, malayalam}, {USCRIPT_SINHALA, sinhala},
        {USCRIPT_MYANMAR, burmese}, {USCRIPT_KHMER, khmer}, {USCRIPT_THAI, thai},
        {USCRIPT_LAO, lao}, {USCRIPT_GEORGIAN, georgian}, {USCRIPT_ARMENIAN, armenian},
        {USCRIPT_TIBETAN, tibetan}, {USCRIPT_MONGOLIAN, mongolian}, {USCRIPT_ETHIOPIC, ethiopic},
        {USCRIPT_SYRIAC, syriac}, {USCRIPT_THAANA, thaana}, {USCRIPT_YI, yi},
        {USCRIPT_CHEROKEE, cherokee}};
    // Unicode has these shared, but a tatweel without a script would cut its word apart.
    if (CodeRange{0x0600, 0x06FF}.holds(code))
        return arabic;
    // The dandas, which ICU has as common to many scripts.
    if (CodeRange{0x0964, 0x0965}.holds(code))
        return devanagari;
    return isCharacter(code) ? translate(icuProperty(code, UCHAR_SCRIPT), scripts, roman) : roman;
}

// What is asked of every character of a text.
struct Basics {
    BidiClass storedBidiClass;
    ScriptCode script;
};

// Both answers are needed for each character of a text, so codes below 0x2100 are worked out once
// and then only indexed. The limit takes in 0x2044, the highest code that findStoredBidiClass
// treats by itself. Higher codes are looked up anew on each call.
Basics basicsOf(char32_t code)
{
    const auto find = [](char32_t code) {
        return Basics{findStoredBidiClass(code), findScript(code)};
    };
    static const auto alphabets = [&] {
        std::array<Basics, 0x2100> table;
        for (char32_t code = 0; code < table.size(); ++code)
            table[code] = find(code);
        return table;
    }();
    return code < alphabets.size() ? alphabets[code] : find(code);
}

// Gives one step of the decomposition, or with `fully` the steps repeated until nothing comes
// apart. Empty means that there is none, that the code is a Hangul syllable or no character, or
// that ICU's data didn't load.
std::u32string decompose(char32_t code, bool fully)
{
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* normalizer = icu::Normalizer2::getNFKDInstance(error);
    icu::UnicodeString text;
    if (!normalizer || !mayDecompose(code)
        || !(fully ? normalizer->getDecomposition(static_cast<UChar32>(code), text)
                   : normalizer->getRawDecomposition(static_cast<UChar32>(code), text)))
        return {};
    // Pairs of marks, which Unicode shows on a space.
    return toUTF32(text).substr(CodeRange{0xFC5E, 0xFC63}.holds(code) ? 1 : 0);
}

// Gives other where the tables say nothing, which sends GetClusterClass on to the grapheme break
// property.
ClusterClass indicClusterClass(char32_t code)
{
    using enum ClusterClass;
    constexpr CodeRange lengthMarks[]
        = {{0x09D7}, {0x0B56, 0x0B57}, {0x0BD7}, {0x0C55, 0x0C56}, {0x0CD5, 0x0CD6}, {0x0D57}};
    constexpr std::pair<int, ClusterClass> categories[]
        = {{U_INSC_VOWEL_INDEPENDENT, independentVowel}, {U_INSC_CONSONANT, consonant},
            {U_INSC_CONSONANT_DEAD, consonant}, {U_INSC_NUKTA, nukta}, {U_INSC_VIRAMA, virama},
            {U_INSC_VOWEL_DEPENDENT, dependentVowel}, {U_INSC_BINDU, vowelModifier},
            {U_INSC_VISARGA, vowelModifier}, {U_INSC_GEMINATION_MARK, vowelModifier},
            {U_INSC_CANTILLATION_MARK, toneMark}, {U_INSC_TONE_MARK, toneMark}};
    // The two range tests come before the category, because ICU counts length marks among the
    // dependent vowels and they would never be told apart.
    if (isInRanges(code, lengthMarks))
        return lengthMark;
    if (CodeRange{0x0951, 0x0954}.holds(code))
        return toneMark;
    return translate(icuProperty(code, UCHAR_INDIC_SYLLABIC_CATEGORY), categories, other);
}

// Leaves the needed size in `size` whether or not the value fits. A caller can therefore ask with
// no room, and then again with enough.
template <class Value> PropertyResult writeValue(Value value, void* buffer, std::size_t& size)
{
    if (std::exchange(size, sizeof value) < sizeof value)
        return propertyNeedsRoom;
    std::memcpy(buffer, &value, sizeof value);
    return propertyWritten;
}

// As writeValue, but the room must also hold the closing 0, which `size` leaves out. Two UTF-32
// characters report 8 and need 12 bytes, and an empty text reports 0 and needs 4.
template <class Unit>
PropertyResult writeUnits(const std::basic_string<Unit>& text, void* buffer, std::size_t& size)
{
    const std::size_t room = std::exchange(size, text.size() * sizeof(Unit));
    if (room < size + sizeof(Unit))
        return propertyNeedsRoom;
    std::memcpy(buffer, text.c_str(), size + sizeof(Unit));
    return propertyWritten;
}

// Gives the properties that are text, with an empty string for no answer. GetCharProperty deals
// with the other selectors first, so the default case is left with the three case mappings.
std::u32string mappingOf(char32_t code, CharProperty property)
{
    switch (property) {
    case CharProperty::directDecomposition:
        return decompose(code, false);
    case CharProperty::mirror:
        return GetMirrorChar(code) ? std::u32string{GetMirrorChar(code)} : U"";
    // Four places in a fixed order, with a 0 inside the string for a missing form. Readers must go
    // by the size and not stop at the first 0. A letter without an isolated form gives nothing at
    // all.
    case CharProperty::positionalForms: {
        const PositionalForms forms = GetPositionalForms(code);
        return forms.isolated
            ? std::u32string{forms.isolated, forms.final, forms.initial, forms.medial}
            : U"";
    }
    case CharProperty::decompositions: {
        std::u32string all;
        for (const std::u32string& sequence : GetDecompositions(code))
            all += all.empty() ? sequence : U'\1' + sequence;
        return all;
    }
    default:
        return GetCaseMapping(code, property);
    }
}

}

// Settles the stored classes that differ between the two selectors: a plus sign is ES by the
// present standard and ET by the legacy one.
BidiClass GetBidiClass(char32_t code, CharProperty which)
{
    using enum BidiClass;
    const bool isLegacy = which == CharProperty::legacyBidiClass;
    constexpr CodeRange rightToLeftPrivateUse[] = {{0xF000, 0xF0FF}, {0xF600, 0xF6FF}};
    // Must precede the look-up, which knows nothing of the selector and would give the private use
    // area ICU's class.
    if (isLegacy && isInRanges(code, rightToLeftPrivateUse))
        return R;
    switch (const BidiClass stored = basicsOf(code).storedBidiClass) {
    case plusOrMinus:
        return isLegacy ? ET : ES;
    case solidus:
        return isLegacy ? ES : CS;
    case softHyphen:
        return isLegacy ? ON : BN;
    case noBreakSeparator:
        return isLegacy ? ON : CS;
    default:
        return stored;
    }
}

// One step of decomposition decides, so an accented letter is a ligature too: U+00E9 comes apart
// into U+0065 and U+0301. Marks are tested first, since some of them also decompose into several.
TpxGlyphClassValue GetCharGlyphClass(char32_t code)
{
    if (IsNonSpacingMark(code))
        return TpxGlyphClassValue::mark;
    return decompose(code, false).size() > 1 ? TpxGlyphClassValue::ligature
                                             : TpxGlyphClassValue::base;
}

ScriptCode GetCharScript(char32_t code)
{
    return basicsOf(code).script;
}

// Goes from the special to the general: vowels written before their consonant, then the Indic
// classes, then ICU's grapheme breaks. An earlier answer hides a later one, so the order matters.
ClusterClass GetClusterClass(char32_t code)
{
    using enum ClusterClass;
    constexpr CodeRange prependedVowels[] = {{0x0E40, 0x0E44}, {0x0EC0, 0x0EC4}};
    constexpr std::pair<int, ClusterClass> breaks[] = {{U_GCB_CR, carriageReturn},
        {U_GCB_LF, lineFeed}, {U_GCB_CONTROL, control}, {U_GCB_EXTEND, extend}, {U_GCB_ZWJ, extend},
        {U_GCB_SPACING_MARK, spacingMark}, {U_GCB_L, leadingJamo}, {U_GCB_V, vowelJamo},
        {U_GCB_T, trailingJamo}, {U_GCB_LV, syllableLV}, {U_GCB_LVT, syllableLVT}};
    if (!isCharacter(code))
        return other;
    if (isInRanges(code, prependedVowels))
        return prependedVowel;
    // An Indic code whose class is other isn't finished here, as it may still be an extend or a
    // spacing mark below.
    if (CodeRange{0x0900, 0x0DFF}.holds(code) && indicClusterClass(code) != other)
        return indicClusterClass(code);
    // ICU's own class wins in the Hangul range too; only codes there that have no row in `breaks`
    // fall back to syllableLVT.
    return translate(icuProperty(code, UCHAR_GRAPHEME_CLUSTER_BREAK), breaks,
        CodeRange{0xAC00, 0xD7FF}.holds(code) ? syllableLVT : other);
}

DecompositionType GetDecompositionType(char32_t code)
{
    using enum DecompositionType;
    // In the order of UDecompositionType.
    constexpr DecompositionType types[] = {none, canonical, compat, circle, final, font, fraction,
        initial, isolated, medial, narrow, noBreak, small, square, sub, super, vertical, wide};
    // Hangul syllables and numbers that are no characters get 0, which is none, in step with
    // decompose. A type that ICU might add later passes for compat.
    const std::size_t type = mayDecompose(code) ? icuProperty(code, UCHAR_DECOMPOSITION_TYPE) : 0;
    return type < std::size(types) ? types[type] : compat;
}

std::vector<std::u32string> GetDecompositions(char32_t code)
{
    const std::u32string direct = decompose(code, false);
    const std::u32string full = decompose(code, true);
    // Without a direct decomposition there is no full one either, so nothing is returned rather
    // than a list with an empty string.
    if (direct.empty())
        return {};
    return direct == full ? std::vector{direct} : std::vector{direct, full};
}

// The simple mapping to one character wins wherever it changes anything. The full mapping is asked
// only when it doesn't: U+00DF has no simple capital, and becomes two letters S.
std::u32string GetCaseMapping(char32_t code, CharProperty which)
{
    if (!isCharacter(code))
        return {};
    const auto character = static_cast<UChar32>(code);
    const UChar32 simple = which == CharProperty::uppercase ? u_toupper(character)
        : which == CharProperty::lowercase                  ? u_tolower(character)
                                                            : u_totitle(character);
    if (simple != character)
        return {static_cast<char32_t>(simple)};
    icu::UnicodeString text(character);
    // The root locale keeps the result the same on every machine, where a default locale could
    // bring in the rules of one language.
    const icu::Locale& root = icu::Locale::getRoot();
    if (which == CharProperty::uppercase)
        text.toUpper(root);
    else if (which == CharProperty::titlecase && u_islower(character))
        text.toTitle(nullptr, root);
    // A single character here is the one that was asked about, unchanged.
    return text.countChar32() > 1 ? toUTF32(text) : U"";
}

char32_t GetMirrorChar(char32_t code)
{
    constexpr CodeRange quotationMarks[] = {{0x2018, 0x2019}, {0x201C, 0x201D}};
    // These have no mirror in ICU. Each pair differs in the lowest bit alone, so flipping it turns
    // 0x2018 into 0x2019 and back.
    if (isInRanges(code, quotationMarks))
        return code ^ 1;
    if (!isCharacter(code))
        return 0;
    const auto mirror = static_cast<char32_t>(u_charMirror(static_cast<UChar32>(code)));
    return mirror == code ? 0 : mirror;
}

// ICU maps a presentation form to its letter but not back, so the first call runs through the
// forms and files each one under its letter. U+0628 gets 0xFE8F isolated, 0xFE90 final, 0xFE91
// initial and 0xFE92 medial.
PositionalForms GetPositionalForms(char32_t code)
{
    static const auto letters = [] {
        std::map<char32_t, PositionalForms> found;
        for (char32_t form = 0xFB50; form <= 0xFEFC; ++form) {
            const DecompositionType type = GetDecompositionType(form);
            const std::u32string letter = decompose(form, false);
            // Ligatures have more than one letter and are left out. The comparison relies on
            // initial, medial, final and isolated standing side by side in DecompositionType.
            if (letter.size() != 1 || type < DecompositionType::initial
                || type > DecompositionType::isolated)
                continue;
            PositionalForms& forms = found[letter[0]];
            (type == DecompositionType::initial         ? forms.initial
                    : type == DecompositionType::medial ? forms.medial
                    : type == DecompositionType::final  ? forms.final
                                                        : forms.isolated)
                = form;
        }
        return found;
    }();
    const auto found = letters.find(code);
    return found == letters.end() ? PositionalForms() : found->second;
}

// The low byte of `selector` is the property, and any bit in the next byte asks for UTF-16, which
// matters only to the mappings.
PropertyResult GetCharProperty(char32_t code, unsigned selector, void* buffer, std::size_t& size)
{
    // Null with a size of 0 is a question about the size: it runs on and ends in
    // propertyNeedsRoom. Null with a size above 0 is refused, and the size becomes 0.
    if (!buffer && std::exchange(size, 0) > 0)
        return propertyBadCall;
    const auto property = static_cast<CharProperty>(selector & 0xFF);
    switch (property) {
    // The code in decimal digits of one byte each, so U+0041 gives "65" with a size of 2. Codes
    // that Unicode hasn't assigned give an empty text.
    case CharProperty::recordNumber: {
        const bool hasRecord = isCharacter(code) && u_isdefined(static_cast<UChar32>(code));
        return writeUnits(hasRecord ? std::to_string(code) : "", buffer, size);
    }
    case CharProperty::bidiClass:
    case CharProperty::legacyBidiClass:
        return writeValue(GetBidiClass(code, property), buffer, size);
    case CharProperty::decompositionType:
        return writeValue(GetDecompositionType(code), buffer, size);
    case CharProperty::glyphClass:
        return writeValue(static_cast<std::uint32_t>(GetCharGlyphClass(code)), buffer, size);
    // The size goes into a copy, so for this property the caller's `size` stays as it was, even
    // when the room is too small.
    case CharProperty::script: {
        std::size_t room = size;
        return writeValue(GetCharScript(code), buffer, room);
    }
    case CharProperty::clusterClass:
        return writeValue(GetClusterClass(code), buffer, size);
    // Selectors past the last property are turned away; what remains is the mappings.
    default:
        if (property > CharProperty::clusterClass)
            return propertyBadCall;
    }
    const std::u32string mapping = mappingOf(code, property);
    if (!(selector & 0xFF00))
        return writeUnits(mapping, buffer, size);
    // Appending by character makes surrogate pairs where they are needed. The length is passed on
    // below because positional forms may contain zeros.
    icu::UnicodeString text;
    for (const char32_t character : mapping)
        text.append(static_cast<UChar32>(character));
    return writeUnits(std::u16string(text.getBuffer(), text.length()), buffer, size);
}

}
