/*
 * Checks the hyphenation service inside a running host: its break points against those of pyphen,
 * how it cuts words that are not plain ASCII, and which locales it refuses. The fixture's helper
 * walks all alternatives of a word and writes them as one hyphenated string, so that a test
 * compares two strings.
 */
#include "forms/engine/shaping/glue/language.h"

#include "pellumo/testing/host_test.h"

namespace {

class Hyphenation : public pellumo::HostTest {
protected:
    // The word with a hyphen at each of its breaks.
    static std::string hyphenate(
        const OMRALangLILOService& service, const std::string& word, int level = 2)
    {
        std::string result;
        std::size_t done = 0;
        auto ways = service.createHyphenation(word.c_str(), level);
        while (const auto way = ways.nextAlternative()) {
            EXPECT_EQ(ConcatStrings(way->first, way->second), word.c_str());
            EXPECT_EQ(way->kind, 2);
            // Each first part runs from the start of the word, so what earlier breaks have covered
            // is left out. For "ÜBERGRÖßEN" the first parts are "ÜBER" and "ÜBERGRÖ", and the
            // second adds just "GRÖ-". This relies on the breaks coming in rising order.
            result += word.substr(done, way->first.length() - done) + '-';
            done = way->first.length();
        }
        return result + word.substr(done);
    }
};

TEST_F(Hyphenation, OffersThePointsThatPyphenFinds)
{
    // Prints each different word of the licence text beside its hyphenated form. Needs Python with
    // pyphen and both files on the machine.
    FILE* oracle = popen(R"py(/usr/bin/python3 -c "
import pyphen, re
points = pyphen.Pyphen(filename='/usr/share/hyphen/hyph_en_US.dic', left=2, right=3)
for word in sorted(set(re.findall('[A-Za-z]+', open('/usr/share/common-licenses/GPL-3').read()))):
    print(word, points.inserted(word))")py",
        "r");
    const auto service = OMRALangLILOService::create("en_US");
    ASSERT_TRUE(service);
    int words = 0;
    for (char word[100], expected[100]; std::fscanf(oracle, "%99s %99s", word, expected) == 2;
         ++words)
        EXPECT_EQ(hyphenate(*service, word), expected);
    pclose(oracle);
    // If Python fails, the loop above compares nothing and passes; this count catches that.
    EXPECT_GT(words, 1000);
}

TEST_F(Hyphenation, CutsThePartsFromTheWordAsItIsGiven)
{
    const auto service = OMRALangLILOService::create("de_DE");
    ASSERT_TRUE(service);
    EXPECT_EQ(hyphenate(*service, "ÜBERGRÖßEN"), "ÜBER-GRÖ-ßEN");
    EXPECT_EQ(hyphenate(*service, "😀łSilbentrennung").ends_with("ben-tren-nung"), true);
    EXPECT_EQ(hyphenate(*service, "Silbentrennung", 0), "Silbentrennung");
    // Longer patterns that the words only begin hide shorter ones.
    EXPECT_EQ(hyphenate(*service, "Harz"), "Harz");
    EXPECT_EQ(hyphenate(*service, "Schwarzwurzel"), "Schwarz-wur-zel");
    EXPECT_EQ(hyphenate(*service, ""), "");
    std::string endless;
    while (endless.size() < 1000000)
        endless += "silben";
    // Not EXPECT_EQ, which would print a million characters on failure.
    EXPECT_TRUE(hyphenate(*service, endless) == endless);
}

TEST_F(Hyphenation, HasProvidersOnlyForInstalledDictionaries)
{
    for (const char* locale : {"en_NZ", "de", "DE-at"})
        EXPECT_TRUE(OMRALangLILOService::create(locale)) << locale;
    // Paths must be refused too, even one to a dictionary that is there.
    for (const char* locale :
        {"", "tlh", "e", "../hyphen/hyph_en_US", "/usr/share/hyphen/hyph_en_US.dic"})
        EXPECT_FALSE(OMRALangLILOService::create(locale)) << locale;

    // Put back below, as later tests in this process need the routines. The check between must not
    // be an ASSERT, which would return before that.
    const HostTable table = std::exchange(SpellerPrivateHFTTable::routines, nullptr);
    EXPECT_FALSE(OMRALangLILOService::create("en_US"));
    SpellerPrivateHFTTable::routines = table;
}

}
