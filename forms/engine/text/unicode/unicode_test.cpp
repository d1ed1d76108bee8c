/*
 * Checks the character classes, the break rules and the composition against fixed samples and
 * Unicode's own test files. samplesOf parses such a file and keeps the lines whose characters have
 * the same classes there as in this code, because only on those can the rules be compared.
 * boundariesOf and withBreaks run an iterator or a finder and give the result a form to compare.
 * The tests need the files on the machine and, for Thai, the break library.
 */
#include "forms/engine/text/legacy.h"
#include "forms/engine/text/unicode/break_finder.h"
#include "forms/engine/text/unicode/break_iterators.h"
#include "forms/engine/text/unicode/composition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <set>
#include <sstream>

namespace {

std::vector<std::string> wordsOf(const std::string& text)
{
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}

// A line of one of Unicode's files of tests.
struct Sample {
    std::string line;
    std::u32string text;
    std::vector<xqCharProps> properties;
    std::vector<std::string> classes; // today's
    std::vector<std::size_t> boundaries; // but for the start
};

// The samples whose characters had the same classes, of these, in 5.0.
template <class ClassOf>
std::vector<Sample> samplesOf(const std::string& file, const char* classNames, ClassOf classOf)
{
    // In the order of the enum's numbers. The name "-" matches no class in the files, so it leaves
    // out samples with that class.
    const std::vector<std::string> names = wordsOf(classNames);
    std::vector<Sample> samples;
    // A file that can't be opened yields no samples, which the tests notice by their minimum
    // counts.
    std::ifstream lines("/usr/share/unicode/auxiliary/" + file);
    for (std::string line; std::getline(lines, line);) {
        const std::size_t comment = line.find('#');
        Sample sample{line};
        // In "÷ 0061 × 0300 ÷" the first ÷ comes before any text and is dropped, × is ignored, and
        // the last ÷ records 2.
        for (const std::string& word : wordsOf(line.substr(0, comment))) {
            if (std::isxdigit(static_cast<unsigned char>(word[0])))
                sample.text += static_cast<char32_t>(std::stoul(word, nullptr, 16));
            else if (word == "÷" && !sample.text.empty())
                sample.boundaries.push_back(sample.text.size());
        }
        const std::vector<std::string> words = wordsOf(line.substr(comment));
        for (std::size_t i = 1; i < words.size(); ++i) {
            const std::string& word = words[i - 1];
            // A class stands in brackets right before a ÷ or ×, which tells it from brackets
            // within a character's name. The part before an underscore counts: (Extend_ExtCccZwj)
            // gives Extend.
            if (word[0] == '(' && (words[i] == "÷" || words[i] == "×"))
                sample.classes.push_back(word.substr(1, word.find_first_of("_)") - 1));
        }
        std::vector<std::string> oldClasses;
        for (const char32_t c : sample.text) {
            sample.properties.push_back(GetCharProperties(c));
            oldClasses.push_back(names.at(static_cast<std::size_t>(classOf(GetCharProperties(c)))));
        }
        if (!sample.text.empty() && oldClasses == sample.classes)
            samples.push_back(sample);
    }
    return samples;
}

template <class Iterator> std::vector<std::size_t> boundariesOf(std::span<const xqCharProps> text)
{
    xqCharPropDataIterator source(text);
    Iterator iterator(source);
    // Moves on first, so that reset has something to undo.
    iterator.next();
    EXPECT_EQ(iterator.reset(), 0U);
    std::vector<std::size_t> boundaries;
    for (std::size_t next; (next = iterator.next()) != xqTextBreakIterator::endMark;)
        boundaries.push_back(next);
    return boundaries;
}

// The text with a bar before each character that a line may begin with.
std::string withBreaks(
    xqTextBreakFinder& finder, std::u32string text, bool keepsPunctuation = false)
{
    std::vector<xqCharProps> properties;
    std::ranges::transform(text, std::back_inserter(properties), GetCharProperties);
    // A finder has to write every flag: a 9 left over would show as nine bars.
    std::vector<std::uint8_t> flags(text.size(), 9);
    finder.findBreaks(text.size(), text.data(), properties.data(), flags.data(), keepsPunctuation);
    // From the back, so that the places still to come don't shift.
    for (std::size_t i = text.size(); i-- > 0;)
        text.insert(i, flags[i], '|');
    return std::string(xqString(text));
}

}

TEST(CharProperties, AreThoseOfUnicode5)
{
    // For 'A', 0x230281 holds, from the low bits up, 1 for AL, 4 for Na, 2 for Any, 0 for ALetter,
    // 3 for upper and 8 for L. The list also has a private use character and a number beyond the
    // last code point.
    for (const auto& [c, properties] :
        std::initializer_list<std::pair<char32_t, xqCharProps>>{{'\t', 0x441063}, {'(', 0xB01296},
            {')', 0xB01287}, {'A', 0x230281}, {0x01C5, 0x220261}, {0x0300, 0x2C9308}, {0x0378, 1},
            {0x05FF, 0x381261}, {0x0E01, 0x20127D}, {0x201C, 0xB01219}, {0x231A, 0x301261},
            {0x3000, 0x48122E}, {0xAC00, 0x2006AB}, {0xE000, 0x2012AE}, {0xFFFC, 0x301266},
            {0x2A6D7, 0x2012A1}, {0x10FFFF, 0x0C1261}, {0x110000, 1}})
        EXPECT_EQ(GetCharProperties(c), properties) << std::hex << std::uint32_t{c};

    using enum xqEastAsianWidth;
    EXPECT_EQ(ResolveAmbiguousLineBreakClass(W, A, xqLineBreakClass::AL), xqLineBreakClass::ID);
    EXPECT_EQ(ResolveAmbiguousLineBreakClass(N, H, xqLineBreakClass::ID), xqLineBreakClass::AL);
    EXPECT_EQ(ResolveAmbiguousLineBreakClass(F, Na, xqLineBreakClass::ID), xqLineBreakClass::ID);
}

TEST(BreakIterators, FindTheClustersAndWordsOfUnicodesTests)
{
    int count = 0;
    for (const Sample& sample : samplesOf(
             "GraphemeBreakTest.txt", "Control CR Other Extend L LF LV LVT T V", GraphemeClassOf)) {
        // The table joins Extend to a control, CR or LF before it, while today's rules break
        // there, so such samples can't be compared.
        const auto extendsControl = [](const std::string& a, const std::string& b) {
            return b == "Extend" && (a == "Control" || a == "CR" || a == "LF");
        };
        if (std::ranges::adjacent_find(sample.classes, extendsControl) != sample.classes.end())
            continue;
        ++count;
        EXPECT_EQ(boundariesOf<xqTextGraphemeBreakIterator>(sample.properties), sample.boundaries)
            << sample.line;
    }
    EXPECT_GT(count, 150);

    const auto words = samplesOf("WordBreakTest.txt",
        "ALetter Other ExtendNumLet - Katakana MidLetter MidNum Numeric", WordClassOf);
    EXPECT_GT(words.size(), 150U);
    for (const Sample& sample : words)
        EXPECT_EQ(boundariesOf<xqTextWordBreakIterator>(sample.properties), sample.boundaries)
            << sample.line;
    // An empty text has no boundary, not even its end.
    EXPECT_TRUE(boundariesOf<xqTextWordBreakIterator>({}).empty());
}

TEST(BreakFinder, DiffersFromTodaysRulesOnlyInThePairsThatHaveChanged)
{
    std::unique_ptr<xqTextBreakFinder> finder;
    CreateBreakFinder({}, finder, nullptr);
    std::set<std::string> differing;
    int count = 0;
    for (const Sample& sample : samplesOf("LineBreakTest.txt",
             "- AL B2 BA BB - - CL - EX GL H2 H3 HY ID IN IS JL JT JV NS NU OP PO PR QU SP SY WJ - "
             "ZW",
             LineBreakClassOf)) {
        // Keeps two characters, alone or with one space between, so that each sample tests a
        // single pair. After this last is at most 2, which is why three flags are enough.
        const std::size_t last = sample.text.size() - 1;
        if (std::ranges::count(sample.classes, "SP") != (last == 2) || last > 2
            || (last == 2 && sample.classes[1] != "SP"))
            continue;
        ++count;
        std::uint8_t flags[3];
        finder->findBreaks(last + 1, sample.text.data(), sample.properties.data(), flags, false);
        if (flags[last] != std::ranges::count(sample.boundaries, last))
            differing.insert(sample.classes.front() + '-' + sample.classes.back());
    }
    EXPECT_GT(count, 1200);
    // A new difference fails the test, and so does a listed pair that now agrees. B2-IN is here
    // because the table has _ and flags a break that the samples lack.
    const auto changed
        = wordsOf("B2-IN BA-IN CL-IN EX-IN HY-IN IS-IN NS-IN PO-IN PR-IN SY-IN BA-GL "
                  "HY-GL AL-OP NU-OP PR-OP CL-NU IS-NU PO-NU SY-NU CL-AL PO-AL AL-PO "
                  "CL-PO AL-PR NU-PR ZW-CL");
    EXPECT_EQ(differing, std::set(changed.begin(), changed.end()));
}

TEST(BreakFinder, KeepsJapanesePunctuationAndTheRulesOfOldForms)
{
    xqTextLegacy legacy;
    std::unique_ptr<xqTextBreakFinder> owner;
    xqTextBreakFinder& finder = CreateBreakFinder(xqLocaleId("ja_JP"), owner, &legacy);
    // 〒 is listed as one that may not end a line and ー as one that may not begin it, so neither
    // side of 東 gets a bar.
    EXPECT_EQ(withBreaks(finder, U"日本。語〒東ー"), "日|本。|語|〒東ー");
    EXPECT_EQ(withBreaks(finder, U" a  b( c"), " a  |b( c");
    EXPECT_EQ(withBreaks(finder, U"a-b a- b"), "a-|b |a- |b");
    EXPECT_EQ(withBreaks(finder, U"a-b a- b", true), "a-b |a- |b");
    // The finder reads the same legacy object at each lookup, so it follows without being made
    // anew. AL before OP and CL before AL are the ? pairs here.
    legacy.setForVersion(207);
    EXPECT_EQ(withBreaks(finder, U"f(x)y"), "f|(x)|y");
}

TEST(BreakFinder, ForThaiComesFromTheFramework)
{
    std::unique_ptr<xqTextBreakFinder> finder;
    xqTextBreakFinder& thai = CreateBreakFinder(xqLocaleId("th_TH"), finder, nullptr);
    EXPECT_STREQ(thai.getLocaleName(), "th_TH");
    // The first two characters lie beyond the BMP, so flags counted in UTF-16 units would put the
    // bars in the wrong places.
    EXPECT_EQ(withBreaks(thai, U"𐐀𐐁  ภาษาไทยง่าย"), "𐐀𐐁  |ภาษา|ไทย|ง่าย");
    EXPECT_EQ(withBreaks(thai, U""), "");
    EXPECT_EQ(&CreateBreakFinder(xqLocaleId("th_TH"), finder, nullptr), &thai);
    // Destroys the finder that thai refers to. The built-in one finds no break here, as XX has no
    // row and breaks only after spaces.
    EXPECT_EQ(
        withBreaks(CreateBreakFinder(xqLocaleId("en_US"), finder, nullptr), U"ภาษาไทย"), "ภาษาไทย");
}

TEST(Composition, FindsTheLongestStartThatHasACharacter)
{
    struct Case {
        std::u32string cluster, ordered;
        char32_t composite;
        std::size_t length;
    };
    // Copies each case, since cluster is changed in place and the list's elements are const.
    for (auto [cluster, ordered, composite, length] : std::initializer_list<Case>{
             {U"x", U"x", 'x', 1},
             {U"\u00C1\u0323", U"A\u0323\u0301", 0x1EA0, 2},
             {U"\u1E08", U"C\u0327\u0301", 0xC7, 2},
             {U"\u304B\u3099", U"\u304B\u3099", 0x304C, 2},
             {U"\u0915\u093C", U"\u0915\u093C", 0x0958, 2},
             {U"\u0640\u0651\u064E", U"\u0640\u064E\u0651", 0xFCF2, 3},
             {U"ab\u0301\u0323c\u0301\u0323", U"ab\u0323\u0301c\u0301\u0323", 'a', 1},
         }) {
        // U+00C1 with U+0323 comes apart into A, U+0301, U+0323; class 220 sorts before 230, and A
        // with U+0323 makes U+1EA0 of length 2. In the last case sorting ends at c, whose marks
        // stay as they are.
        xqTextComposition state = InitComposition(cluster);
        DecomposeAndReorder(state);
        EXPECT_EQ(cluster, ordered);
        EXPECT_EQ(ComposeLongestPrefix(state), length > 1);
        EXPECT_EQ(state.composite, composite);
        EXPECT_EQ(state.length, length);
        EXPECT_EQ(state.isKana, composite == 0x304C);
    }
}
