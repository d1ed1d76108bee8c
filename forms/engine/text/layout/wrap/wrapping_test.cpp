/*
 * Checks wrapping by its results: text is filled into a block or a stream of frames, laid out, and
 * spelled out by linesOf with | between lines and # between frames. Where a width counts cells,
 * the expected lines can be checked by counting letters. The attributes and the legacy version set
 * in a test stay in force for the texts after them, so the order of statements matters. Other
 * tests compare caret positions, ICU's order of characters or what is drawn, and the last ones ask
 * that extreme input is laid out to its end.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/text/layout/testing.h"
#include "forms/engine/text/layout/wrap/hyphenation.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/text_error_ids.h"

#include <unicode/ubidi.h>

#include <random>

namespace {

using Wrapping = LayoutTest;

TEST_F(Wrapping, EndsLinesAtTheLastOpportunityThatFits)
{
    // In seven cells "one two " has its eighth character, the space, hang over. A word too long
    // for a line of its own is cut by force, into 7, 7 and 2 letters for "incomprehensible", and
    // an accent takes no cell. A soft hyphen needs one only where the line ends with it: "aa bbb"
    // and the hyphen make seven, "aaa bbb" and the hyphen eight, so there the whole word moves on.
    for (const auto& [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", ""},
             {"one two three", "one two |three"},
             {"seventy      up", "seventy      |up"},
             {"a well-known b", "a well-|known b"},
             {"a incomprehensible", "a |incompr|ehensib|le"},
             {"aaa b\u00A0ccc", "aaa |b\u00A0ccc"},
             {"aaaaaae\u0301b", "aaaaaae\u0301|b"},
             {"a¶¶b\nc\n", "a | |b |c |"},
             // Soft hyphens have no width but at the end of a line.
             {"aa bbb\u00ADcc", "aa bbb\u00AD|cc"},
             {"aaa bbb\u00ADcc", "aaa |bbb\u200Bcc"},
             {"a\u00ADb\u00ADc\u00ADd\u00ADe fg", "a\u200Bb\u200Bc\u200Bd\u200Be |fg"},
         })
        EXPECT_EQ(wrapped(text, 7), expected);

    // Width 0 leaves one letter with its accent on each line, while a negative width never wraps.
    EXPECT_EQ(linesOf(fill("ab\u0301c", 0)), "a|b\u0301|c");
    EXPECT_EQ(linesOf(fill("one two", -1)), "one two");
    fill("one two", 10).setNoWrap(true);
    EXPECT_EQ(linesOf(*block), "one two");
    // A line's character count passes over the accent too: the first line holds four code points
    // but counts as three. A text of just three gets no empty line after it.
    fill("abc\u0301defg", 10).setLineCharCount(3);
    EXPECT_EQ(linesOf(*block), "abc\u0301|def|g");
    fill("abc", 10).setLineCharCount(3);
    EXPECT_EQ(linesOf(*block), "abc");
}

// Of a text of which nobody can see the end, only the beginning is laid out, and looks the same.
TEST_F(Wrapping, OmitsWhatLiesFarBeyondItsFrame)
{
    // Makes at least 25,000 characters, more than usuallyVisibleCharacters, so that there is
    // something to leave out.
    const auto repeated = [](const char* piece) {
        xqString text;
        for (std::size_t i = 0; i < 25'000; i += xqString(piece).countCodePoints())
            text.append(piece);
        return text;
    };
    const auto describe = [&](bool omits) {
        block->setHiddenTextOmitted(omits);
        Screen screen;
        block->createDisplay().drawWith(screen, {{}, {}, points(100), points(300)});
        return std::tuple(line(0).getLeft(), line(0).getCharacter(5), screen.driver.baselines);
    };
    const auto countCharacters = [&] {
        std::size_t count = 0;
        for (std::size_t i = 0; i < lineCount(); ++i)
            count += line(i).getCharCount();
        return count;
    };
    for (const bool noWrap : {false, true}) {
        for (const char* piece : {"abcdef¶", "abc defg ", "שלום עולם "}) {
            SCOPED_TRACE(piece);
            // A single unbroken line of Hebrew starts at its right end, so it is expected to be
            // laid out in full even when hidden text may be omitted.
            const bool isEndless = noWrap && !std::string_view(piece).ends_with("¶");
            const bool beginsOnTheRight = isEndless && piece[0] != 'a';
            attr.setHorizontalAlign(Align::center);
            write(fill({}, 100), repeated(piece)).setNoWrap(noWrap);
            const auto whole = describe(false);
            const std::size_t count = countCharacters();
            write(fill({}, 100), repeated(piece)).setNoWrap(noWrap);
            EXPECT_TRUE(describe(true) == whole);
            EXPECT_EQ(countCharacters() < count, !beginsOnTheRight);
            // At this height every wrapped line can be seen and nothing may be left out. Only the
            // endless line still runs out of sight, at its side.
            block->setHeight(points(1'000'000)); // where all lines have room
            EXPECT_EQ(countCharacters() < count, isEndless && !beginsOnTheRight);
            block->setHeight(points(300));
            EXPECT_TRUE(describe(false) == whole);
            EXPECT_EQ(countCharacters(), count);
        }
    }
}

TEST_F(Wrapping, LetsOnlyTheLastGlyphOfABlockHangOver)
{
    // The last glyph may lack 0.4 of its room but not 0.6. In "ab cd e" the block goes on behind
    // the d, so the same 0.4 breaks the line there.
    EXPECT_EQ(linesOf(fill("ab cd", 5 * cell - 0.4)), "ab cd");
    EXPECT_EQ(linesOf(fill("ab cd", 5 * cell - 0.6)), "ab |cd");
    EXPECT_EQ(linesOf(fill("ab cd e", 5 * cell - 0.4)), "ab |cd e");
    legacy.setForVersion(201);
    EXPECT_EQ(linesOf(fill("ab cd", 5 * cell - 0.4)), "ab |cd");
}

TEST_F(Wrapping, TakesMarginsAndIndentsFromTheWidth)
{
    // The margins leave 5 of 7 cells, and the indent leaves 3 on a paragraph's first line. The
    // text behind \n is still the same paragraph and gets all 5.
    attr.setMeasure(xqTextAttr::MarginLeft, points(cell));
    attr.setMeasure(xqTextAttr::MarginRight, points(cell));
    attr.setMeasure(xqTextAttr::TextIndent, points(2 * cell));
    EXPECT_EQ(wrapped("a b c d e\nf g h i¶j k l", 7), "a b |c d e |f g h |i |j k |l");
    // A negative indent moves the later lines in instead: the first has 5 cells, the others 3, and
    // the d starts at one cell of margin and two of indent.
    attr.setMeasure(xqTextAttr::TextIndent, points(-2 * cell));
    EXPECT_EQ(wrapped("a b c d e f", 7), "a b c |d e |f");
    EXPECT_NEAR(caretX(6), 3 * cell, near);
}

TEST_F(Wrapping, AlignsTextAtTabStops)
{
    struct Case {
        const char* stops;
        const char* text;
        std::size_t index;
        double x;
    };
    // The index names the caret that must stand at x: behind "bc" for a right stop, between c and
    // d of "bcde" for a center one, before the point of 12.50 for a decimal one, or at the end of
    // a number without a point. "bcdef" has no room to end at 20pt, so it follows the a directly.
    // Three tabs at intervals of 10mm come to 30 * 72 / 25.4, about 85 points.
    for (const auto& [stops, text, index, x] : std::initializer_list<Case>{
             {"left 60pt", "a\tbc", 2, 60},
             {"right 60pt", "a\tbc  \td", 4, 60},
             {"center 60pt", "a\tbcde", 4, 60},
             {"decimal 60pt", "a\t 12.50", 5, 60},
             {"decimal 60pt", "a\t12", 4, 60},
             {"right 20pt", "a\tbcdef", 2, cell},
             {"left 30pt right 90pt", "a\tb\tcd", 6, 90},
             {"right 10mm right 90pt", "a\tb\tcd", 6, 90},
             {"interval left 10mm", "\t\t\tb", 3, 30 * 72 / 25.4},
             {"interval left 36pt left 10pt", "abc\td", 4, 36},
             // The word, and the tab in it, move on to the second line.
             {"left 30pt", "aaaaaaaaaaaaaaaaaa (\tbcd", 21, 30},
         }) {
        xqTextTabList tabs;
        tabs.parse(stops, true, false);
        attr.setTabs(tabs);
        fill(text, widthOf(21));
        EXPECT_NEAR(caretX(index), x, near) << stops << ": " << text;
    }
}

TEST_F(Wrapping, ATabWithoutAStopEndsTheLine)
{
    xqTextTabList tabs;
    // Without default stops the tab finds none, and ends the line although 20 cells have room for
    // the b.
    tabs.clearDefaultStop(true);
    attr.setTabs(tabs);
    EXPECT_EQ(wrapped("a\tb", 20), "a\t|b");
    legacy.setForVersion(201);
    EXPECT_EQ(wrapped("a\tb", 20), "a\t|b");
    EXPECT_EQ(line(0).flags.paragraphEnd, xqTextParagraphEnd::forcedByTab);
}

TEST_F(Wrapping, NeverLeavesAListMarkerAloneOrOverOtherText)
{
    // The marker and its tabs take the first 36 points, and ten cells remain for "incomprehe".
    // Character 10, the n, starts the second line at 36 too.
    xqTextRange(&fill("incomprehensible", 36 + widthOf(10))).wrapInStyle(xqStyleOrderedList());
    EXPECT_EQ(linesOf(*block).substr(0, 21), "\t1.\tincomprehe|nsible");
    EXPECT_NEAR(caretX(10), 36, near);

    // Deleting the break at 11 joins the item to the text before it, yet its marker must begin a
    // line of its own.
    xqTextRange(&write(fill({}), "long enough¶item"), 12).wrapInStyle(xqStyleOrderedList());
    xqTextRange(block.get(), 11, 12).deleteText();
    EXPECT_EQ(linesOf(*block).substr(0, 20), "long enough|\t1.\titem");
}

TEST_F(Wrapping, BreaksThaiBetweenItsWords)
{
    // There are no spaces in this text, so the breaks can only come from knowing its words.
    attr.setTypeface("Noto Sans Thai");
    attr.setLocale("th_TH");
    EXPECT_EQ(linesOf(fill("ภาษาไทยง่ายมาก", 27)), "ภาษา|ไทย|ง่าย|มาก");
}

// Each line of the paragraph by itself, as ICU reorders it with the paragraph's levels.
TEST_F(Wrapping, OrdersMixedDirectionsAsICUDoes)
{
    attr.setTypeface("DejaVu Sans");
    const std::u16string words[]
        = {u"שלום", u"עולם", u"abc", u"de,", u"12", u"3.5", u"אבג!", u"سلام"};
    // The fixed seed gives the same texts in each run.
    std::mt19937 random(5);
    for (int round = 0; round < 40; ++round) {
        std::u16string text = words[random() % 8];
        for (int i = 0; i < 12; ++i)
            text += u' ' + words[random() % 8];
        attr.setEnum(xqTextAttr::ParagraphDirection, 1 + round % 2);
        // Each of these characters is a single UTF-16 unit, so ICU's indices are the block's as
        // well.
        const xqString content(std::u32string(text.begin(), text.end()));
        fill(content, 90);

        UErrorCode status = U_ZERO_ERROR;
        const icu::LocalUBiDiPointer paragraph(ubidi_open());
        const icu::LocalUBiDiPointer piece(ubidi_open());
        ubidi_setPara(paragraph.getAlias(), text.data(), text.size(), round % 2, nullptr, &status);
        for (std::size_t number = 0, start = 0; number < lineCount(); ++number) {
            const xqTextDispLine& shown = line(number);
            std::vector<std::int32_t> expected(shown.getCharCount());
            // Cut from the whole paragraph, so the line keeps the levels resolved with the text
            // around it.
            ubidi_setLine(
                paragraph.getAlias(), start, start + expected.size(), piece.getAlias(), &status);
            // Lists the characters' indices from left to right, just as the glyphs are read below.
            // A character with several glyphs is listed once.
            ubidi_getVisualMap(piece.getAlias(), expected.data(), &status);
            std::vector<std::int32_t> order;
            for (std::size_t glyph = 0; glyph < shown.getGlyphCount(); ++glyph)
                order.push_back(shown.getFirstCharOfGlyph(glyph));
            order.erase(std::unique(order.begin(), order.end()), order.end());
            // Trailing spaces show nowhere, and a ligature has one glyph.
            const auto isHidden = [&](std::size_t i) {
                return i >= shown.getVisibleEnd()
                    || shown.getFirstCharOfGlyph(shown.getFirstGlyphOfChar(i)) != i;
            };
            std::erase_if(order, isHidden);
            std::erase_if(expected, isHidden);
            ASSERT_EQ(order, expected) << content.c_str() << ", line " << number;
            start += shown.getCharCount();
        }
    }
}

class Hyphenation : public LayoutTest {
protected:
    Hyphenation()
    {
        attr.setLocale("de_DE");
        attr.setEnum(xqTextAttr::HyphenationLevel, 2);
    }
};

TEST_F(Hyphenation, BreaksWordsWhereTheDictionaryAllows)
{
    struct Case {
        const char* text;
        int width;
        const char* expected;
    };
    // "die Silbentren-" has 15 cells and fits into 16. A block's last word moves on whole if a
    // line has room for it, as the 14 letters of "Silbentrennung" do, but "Donaudampfschifffahrt"
    // in 8 cells has to be divided.
    for (const auto& [text, width, expected] : std::initializer_list<Case>{
             {"die Silbentrennung hier", 16, "die Silbentren-|nung hier"},
             {"die „Silbentrennung“ hier", 15, "die „Silben-|trennung“ hier"},
             {"die Silbentrennung", 16, "die |Silbentrennung"},
             {"Donaudampfschifffahrt", 8, "Donau-|dampf-|schiff-|fahrt"},
             {"abcde Silben x", 10, "abcde |Silben x"},
             {"Silben x", 5, "Sil-|ben x"},
             {"ab Wertstellung x", 9, "ab Wert-|stellung |x"},
         })
        EXPECT_EQ(wrapped(text, width), expected);

    const char* const text = "die Silbentrennung hier";
    attr.setFlag(xqTextAttr::HyphenExcludeInitialCap, true);
    EXPECT_EQ(wrapped(text, 16), "die |Silbentrennung |hier");
    attr.setFlag(xqTextAttr::HyphenExcludeInitialCap, false);
    // "nung" has only four letters, so the division moves forward to "trennung".
    attr.setEnum(xqTextAttr::HyphenMinSuffix, 5);
    EXPECT_EQ(wrapped(text, 16), "die Silben-|trennung hier");
    legacy.setForVersion(207);
    EXPECT_EQ(wrapped(text, 16), "die |Silbentrennung |hier");
}

TEST_F(Hyphenation, LeavesCaretsObjectsAndAttributesWithTheirCharacters)
{
    fill("a\tSilbentrennung\tb c", 110);
    xqTextPosnBase(block.get(), 19).insertEmbed(BoxEmbed(3, 3));
    restyle(4, 10, [](xqTextAttr& change) { change.setWeight(xqTextAttr::boldWeight); });
    EXPECT_EQ(linesOf(*block), "a\tSilben-|trennung\tb \uFFFCc");
    EXPECT_NEAR(caretX(7), 36 + 5 * cell, near);
    EXPECT_NEAR(caretX(9), cell, near);
    EXPECT_NEAR(caretX(20), 72 + 2 * cell + 3, near);
    EXPECT_EQ(line(0).getAttrAt(3)->getWeight(), xqTextAttr::normalWeight);
    EXPECT_EQ(line(0).getAttrAt(4)->getWeight(), xqTextAttr::boldWeight);
    EXPECT_EQ(line(1).getAttrAt(2)->getWeight(), xqTextAttr::normalWeight);
}

TEST_F(Hyphenation, EndsWhenAParagraphOutgrowsItAndComesBackWhenItShrinks)
{
    xqString text = "die Silbentrennung hier";
    // Stops at most 10 characters below the limit, so the 12 appended exceed it. They come at the
    // end, but the first line has to lose its hyphen as well.
    while (text.length() < xqTextWordBreaker::longestBlock - 10)
        text.append(" ab cd");
    EXPECT_TRUE(wrapped(text, 16).starts_with("die Silbentren-|"));
    block->appendText(" ab cd ab cd");
    EXPECT_TRUE(linesOf(*block).starts_with("die |"));
    xqTextRange(block.get(), text.length()).deleteText();
    EXPECT_TRUE(linesOf(*block).starts_with("die Silbentren-|"));
}

TEST(HyphenChoices, ComeFromTheBestToTheWorst)
{
    // Points come out by their flag first, then by their number, then by their position. The
    // flagged one at 7 is offered only by force, and the flagged one at 2 adds nothing to the
    // better one there.
    xqTextHyphenSpelling spelling(U"abcdefgh");
    for (const xqTextHyphenSpelling::Point point : {xqTextHyphenSpelling::Point{false, 3, 5},
             {false, 2, 2}, {true, 1, 7}, {false, 2, 4}, {true, 1, 2}})
        spelling.addPoint(point);
    const auto root = makeRef<xqTextHyphenNode>();
    root->addSpelling(spelling);
    const auto choices = [](xqTextHyphenNode& node, bool force) {
        std::u32string all;
        for (auto child = node.makeChild(0, force); child;
             child = node.makeNextSibling(*child, force))
            all += child->getText() + U' ';
        return all;
    };
    EXPECT_EQ(choices(*root, false), U"ab abcd abcde ");
    EXPECT_EQ(choices(*root, true), U"ab abcd abcde abcdefg ");
    // Behind "ab" the whole rest comes first, then the parts up to 4 and 5.
    EXPECT_EQ(choices(*root->makeChild(0, false), false), U"cdefgh cd cde ");
}

class Frames : public LayoutTest {
protected:
    // On pages of three lines.
    std::string paged(const char* text, std::vector<double> widths = {widthOf(1)})
    {
        PagedStream stream(std::move(widths), 41);
        return linesOf(write(stream, text));
    }
};

TEST_F(Frames, KeepOrphansAndWidowsWithTheirParagraphs)
{
    // A page takes three lines, and each width in the list is that of one page. With two widows c
    // joins d on the next page. If that page is three cells wide, "c d" would be a single line, so
    // b has to come along.
    EXPECT_EQ(paged("a b c d"), "a |b |c #d");
    EXPECT_EQ(paged("a b c d e f", {widthOf(1), widthOf(3)}), "a |b |c #d e |f");
    attr.setEnum(xqTextAttr::Widows, 2);
    EXPECT_EQ(paged("a b c d"), "a |b #c |d");
    EXPECT_EQ(paged("a b c d", {widthOf(1), widthOf(3)}), "a #b c |d");
    // With two orphans c can't stand alone below b, so its paragraph starts on the next page.
    attr.setEnum(xqTextAttr::Widows, 0);
    attr.setEnum(xqTextAttr::Orphans, 2);
    EXPECT_EQ(paged("a b¶c d e"), "a |b #c |d |e");
    // The three lines b, c and d move on together. Four lines fit no page, so the last paragraph
    // is divided where its page is full.
    attr.setEnum(xqTextAttr::PageBreakInside, xqTextAttr::breakAvoid);
    EXPECT_EQ(paged("a¶b c d¶e f g h"), "a #b |c |d #e |f |g #h");
}

TEST_F(Frames, OnlyTheLastLinesOfAGrowingParagraphAreTied)
{
    // Of the last three lines, d and e are tied to the line before. While d was the last, c was
    // among them, so the new line must untie it.
    attr.setEnum(xqTextAttr::Widows, 3);
    wrapped("a b c d", 1);
    block->appendText(" e");
    EXPECT_EQ(line(2).flags.keepState, xqTextKeepState::none);
    EXPECT_EQ(line(3).flags.keepState, xqTextKeepState::withPrevious);
}

TEST_F(Frames, BreakBeforeAndAfterParagraphsThatAskForIt)
{
    attr.setEnum(xqTextAttr::PageBreakAfter, xqTextAttr::breakAlways);
    EXPECT_EQ(paged("a b¶c"), "a |b #c");
    // A block without pages shows no break in its lines, but still reports one at the top of the
    // second paragraph.
    EXPECT_EQ(wrapped("a¶b", 1), "a |b");
    std::vector<xqMeasurement> breaks;
    EXPECT_TRUE(block->getDisplay()->collectPageBreaks(&breaks));
    EXPECT_EQ(breaks, std::vector{line(1).getTop()});
    legacy.setForVersion(207);
    EXPECT_EQ(paged("a b¶c"), "a |b |c");
}

TEST_F(Frames, RefuseTextThatNoneHasRoomFor)
{
    // At most two frames, each lower than a line, and each still takes one. The refused text must
    // leave the lines as they were.
    PagedStream stream({widthOf(1)}, 5, 2);
    EXPECT_EQ(linesOf(write(stream, "a b")), "a #b");
    EXPECT_EQ(errorOf([&] { stream.appendText(" c"); }), TextError::noRoom);
    EXPECT_EQ(linesOf(stream), "a #b");
    xqTextRange(&stream, 1).deleteText();
    EXPECT_EQ(stream.getFrameCount(), 1U);
}

TEST_F(Frames, ComeAndGoWithOrWithoutTheirText)
{
    // Two lines fit each page. The inserted frame is five cells wide and takes one line, "c d e".
    PagedStream stream({widthOf(1)}, 30);
    EXPECT_EQ(linesOf(write(stream, "a b c d e f")), "a |b #c |d #e |f");
    stream.insertFrame(1, PagedStream({widthOf(5)}, 5).createNextFrame());
    EXPECT_EQ(linesOf(stream), "a |b #c d e #f");
    stream.getFrame(1)->setFill(xqTextFrame::Fill::overflowing);
    stream.appendText(" g");
    EXPECT_EQ(linesOf(stream), "a |b #c d e #f |g");
    EXPECT_EQ(stream.getFrame(1)->getFill(), xqTextFrame::Fill::open);
    // Deletes the text but not the frame: "f g" fits on one line only because the wide frame is
    // still there. Below, the frames go with their text.
    stream.deleteFrameText(1);
    EXPECT_EQ(linesOf(stream), "a |b #f g");
    stream.removeFramesFrom(1, true);
    EXPECT_EQ(linesOf(stream), "a |b ");
}

class BadInput : public LayoutTest {
protected:
    // Whatever comes of it, every character is on some line.
    void layOutAndUse(const xqString& text, double width)
    {
        // The insertion in the middle makes a second pass that has old lines to start from, and
        // the caret, the hit test and the drawing then read its result.
        Screen screen;
        xqTextDisplay& display = fill(text, width).createDisplay();
        EXPECT_TRUE(line(lineCount() - 1).flags.endsText);
        xqTextPosn position(block.get(), block->getCharCount() / 2);
        position.insertText("x");
        xqMeasureRect caret;
        EXPECT_TRUE(position.getCaretRect(caret));
        position.setFromPoint(caret.getTopLeft());
        display.drawWith(screen, {{}, {}, points(200), points(200)});
    }
    static xqString repeated(const char* start, const char* piece, int count)
    {
        xqString text = start;
        while (count-- > 0)
            text.append(piece);
        return text;
    }
};

TEST_F(BadInput, LongWordsAndPilesOfMarksTakeBoundedTime)
{
    // Has sequences that are cut short, a byte that UTF-8 never uses and an encoded surrogate.
    // Next come one letter with 100,000 marks, which no line may divide, and a word of a million
    // letters.
    layOutAndUse("a\xC3 \xF0\x9F\xFF\xE2\x80 \xED\xA0\x80z", 30);
    layOutAndUse(repeated("a", "\u0301\u0323", 50'000), 100);
    attr.setLocale("de_DE");
    attr.setEnum(xqTextAttr::HyphenationLevel, 2);
    layOutAndUse(repeated("", "silbentren", 100'000), 500);
}

TEST_F(BadInput, LengthsMayBeZeroNegativeOrHuge)
{
    const xqTextAttr plain = attr;
    const char* const text = "ab\tcd ef\u2029gh שלום\t1.5 ij";
    for (const std::int64_t steps : {std::int64_t{0}, std::int64_t{-50'000}, std::int64_t{1},
             std::int64_t{1} << 50, -(std::int64_t{1} << 50)}) {
        const xqMeasurement length(MeasureUnit::point, steps);
        // The length serves as the block's width for -2, as the font size for -1, and from 0 on as
        // each measure in turn. The attributes are reset every time, so that only one is extreme.
        for (int id = -2; id <= xqTextAttr::ExtraSpacing; ++id) {
            SCOPED_TRACE(std::to_string(id) + " " + std::to_string(steps));
            attr = plain;
            attr.setHorizontalAlign(static_cast<Align>(1 + (id + 2) % 9));
            if (id == -1)
                attr.setSize(length);
            else if (id >= 0)
                attr.setMeasure(static_cast<xqTextAttr::MeasureId>(id), length);
            layOutAndUse(text, id == -2 ? steps / 1000.0 : 40);
        }
    }
    // Stops at zero, below zero, far outside or almost without distance, and two texts that are no
    // complete list.
    for (const char* stops :
        {"left 0pt", "right -5in center 0.001pt", "decimal 99999999in", "interval left 0.001pt",
            "left leader (dots 0.001pt) 9999999in", "((", "left leader"}) {
        xqTextTabList tabs;
        tabs.parse(stops, true, false);
        attr = plain;
        attr.setTabs(tabs);
        layOutAndUse(text, 40);
    }
}

}
