/*
 * Checks the search for misspelled words, the person's own say over single words, and the dialog
 * that corrects a text. The searches go through misspelledIn, which joins its finds into one
 * string to compare. In the dialog test a callback clicks the buttons in the person's place.
 */
#include "pellumo/speller/spelling.h"

#include "pellumo/speller/spelling_dialog.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"

namespace pellumo::speller {
namespace {

using SpellingTest = HostTest;

std::string misspelledIn(std::u16string_view text, ViewDoc document = nullptr)
{
    std::string words;
    for (auto word = findMisspelling(document, text, 0); word;
         word = findMisspelling(document, text, word->end))
        words += ui::narrow(word->in(text)) + " ";
    return words;
}

TEST_F(SpellingTest, FindsWordsButNoAddresses)
{
    EXPECT_EQ(misspelledIn(u"don't do'nt 'helo' isn’t 1st 123 foo-barx 日本語 😀abcd naïve"),
        "do'nt helo barx abcd naïve ");
    // In `and/orr` the slash follows a letter and so begins no path; both halves are looked up.
    EXPECT_EQ(misspelledIn(u"x@yzz.com http://fooq.bar/bazq /usr/qq C:\\qwe and/orr"), "orr ");
}

TEST_F(SpellingTest, ThePersonOverrulesTheDictionary)
{
    // No document is behind this pointer: the test's address merely gives the ignored words
    // something to belong to.
    const auto document = reinterpret_cast<ViewDoc>(this);
    ignoreWord(document, u"qwrt");
    EXPECT_TRUE(setUserWord(u"zzyx", true) && setUserWord(u"form", false));
    EXPECT_FALSE(setUserWord(u"two\nlines", true));
    EXPECT_EQ(misspelledIn(u"qwrt zzyx form", document), "form ");
    forgetIgnoredWords(document);
    EXPECT_TRUE(setUserWord(u"form", true));
    EXPECT_EQ(misspelledIn(u"qwrt zzyx form", document), "qwrt ");
}

TEST_F(SpellingTest, TheDialogGoesFromWordToWord)
{
    int asked = 0;
    ui::person().workInDialog = [&] {
        if (++asked == 1)
            ui::setItem("sugg", "hello");
        ui::clickItem(asked == 1 ? "Change" : asked == 2 ? "Ignore" : "Cancel");
        return true;
    };
    std::u16string text = u"helo qwrt wrld";
    EXPECT_FALSE(
        correctInDialog(nullptr, text, [](WordSpan word, auto&) { return word.end == 4; }));
    // The callback refers to the local `asked`, so it has to go before the test returns.
    ui::person() = {};
    EXPECT_EQ(ui::narrow(text), "hello qwrt wrld");
    EXPECT_EQ(asked, 3);
}

}
}
