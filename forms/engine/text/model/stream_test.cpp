/*
 * Exercises the text stream, its positions and its ranges through edits, and compares the outcome
 * mostly as strings. In those strings a bar parts two runs, asterisks enclose bold text, braces a
 * nested style and brackets a field. Fixed cases pin down indexes and formats, while seeded random
 * edits are compared with a simple model or examined by findFault, so a failure can be repeated.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/fonts/testing.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/random_edits.h"
#include "forms/engine/text/text_error_ids.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Align = xqTextAttr::HorizontalAlign;

Align alignAt(xqTextStream& stream, std::size_t index)
{
    return xqTextPosnBase(&stream, index)
        .getAttrAtOrDefault(TextLookup::following)
        .getHorizontalAlign();
}

TEST(TextStream, ChecksTextAsItEnters)
{
    // Each row has the input, the expected count and the plain text. In the first, "\r\n" becomes
    // one "\n" while the lone "\r" stays, which makes 4. The malformed rows fix how many
    // replacement characters come out.
    for (const auto& [text, count, plain] : {
             std::tuple{"a\r\nb\r", 4U, "a\nb\r"},
             {"a\u2029b", 3U, "a\u2029b"},
             {"a\xC3(\xFF", 4U, "a\uFFFD(\uFFFD"},
             {"\xED\xA0\x80\xF8\x88\x80\x80\x80", 2U, "\uFFFD\uFFFD"},
             {"\xC0\x80", 2U, "\uFFFD\uFFFD"},
             {"a\xE2\x82", 3U, "a\uFFFD\uFFFD"},
         }) {
        const xqTextStream stream{xqString(text)};
        EXPECT_EQ(stream.getCharCount(), count) << text;
        EXPECT_EQ(stream.getPlainText().view(), plain);
    }

    xqTextStream stream("a\uFEFFb");
    // Character 0 isn't inserted: had it been, the range 1..3 would begin with it.
    xqTextPosnBase(&stream, 1).insertChar(0);
    EXPECT_EQ(stream.getTextOf(1, 3).view(), "\uFEFFb");
    stream.setLegacy(xqTextLegacy::forVersion(207));
    stream.setText("a\u2029");
    xqTextPosnBase(&stream, 2).insertParagraph();
    EXPECT_EQ(describe(stream), "a\u2029¶");
    EXPECT_EQ(stream.getPlainText().view(), "a\u2029\n");
}

TEST(TextStream, KeepsItsLimitsAndItsTextWhenItRefuses)
{
    xqTextStream stream(marked("ab¶c"));
    xqTextPosnBase(&stream).insertField(xqTextField());
    // Four of the five elements count towards the limit, so 3 is refused and 5 leaves room for
    // one. A sum that wrapped round would let textEnd pass.
    EXPECT_EQ(errorOf([&] { stream.setMaxChars(3); }), TextError::longerThanLimit);
    stream.setMaxChars(5);
    EXPECT_TRUE(stream.canAddChars(1));
    EXPECT_FALSE(stream.canAddChars(2));
    EXPECT_FALSE(stream.canAddChars(textEnd));

    // The paragraph mark in this stream doesn't prevent single-line mode, but the newline
    // character in the other one does.
    stream.setMultiLine(false);
    xqTextStream lines("x\ny");
    EXPECT_EQ(errorOf([&] { stream.setText("x\ny"); }), TextError::holdsOneLine);
    EXPECT_EQ(errorOf([&] { stream.assign(lines); }), TextError::holdsOneLine);
    EXPECT_EQ(describe(stream), "[]ab¶c");
    EXPECT_EQ(errorOf([&] { lines.setMultiLine(false); }), TextError::hasSeveralLines);
    EXPECT_TRUE(lines.isMultiLine());
}

TEST(TextStream, IsCopiedIntoItself)
{
    xqTextStream stream("abc");
    stream.setTextAttr(1, 2, weighted());
    stream.assign(stream);
    EXPECT_EQ(stream.getPlainText().view(), "abc");
    // Source and target are the same text, so it must be read before it is replaced: "b" gives way
    // to "abc" between "a" and "c".
    xqTextRange(&stream, 1, 2).replaceWithStream(stream);
    EXPECT_EQ(stream.getPlainText().view(), "aabcc");
    xqTextRange(&stream, 1, 4).copyToStream(stream);
    EXPECT_EQ(stream.getPlainText().view(), "abc");
}

TEST(TextStream, SplitsAndJoinsRuns)
{
    xqTextStream stream("abcdef");
    stream.setTextAttr(0, 6, weighted(400));
    stream.setTextAttr(2, 4, weighted());
    EXPECT_EQ(describe(stream), "ab|*cd*|ef");
    // Between two runs, inserted text takes the look of the one before: x at 4 turns bold, y at 2
    // doesn't.
    xqTextPosnBase(&stream, 4).insertText("x");
    xqTextPosnBase(&stream, 2).insertText("y");
    EXPECT_EQ(describe(stream), "aby|*cdx*|ef");

    xqTextAttr common;
    stream.getTextAttr(3, 6, common);
    EXPECT_EQ(common.getWeight(), 700U);
    stream.getTextAttr(3, 7, common);
    EXPECT_FALSE(common.hasWeight());
    std::vector<xqTextRange> runs;
    stream.collectAttrRuns(runs);
    ASSERT_EQ(runs.size(), 3U);
    EXPECT_EQ(runs[1].getText().view(), "cdx");
    xqTextPosnBase walker(&stream);
    EXPECT_EQ(walker.nextAttrRun()->getWeight(), 700U);
    EXPECT_EQ(walker.getIndex(), 3U);

    // What is typed for a deleted run looks like it, once.
    runs[1].deleteText();
    EXPECT_EQ(describe(stream), "abyef");
    runs[1].replaceText("z");
    EXPECT_EQ(describe(stream), "aby|*z*|ef");
    // The typing attribute at 1 is dropped by the edit elsewhere, so h comes out in the normal
    // weight.
    xqTextPosnBase(&stream, 1).applyAttr(weighted());
    stream.appendText("g");
    xqTextPosnBase(&stream, 1).insertText("h");
    EXPECT_EQ(describe(stream), "ahby|*z*|efg");
}

TEST(TextStream, ParagraphsKeepOneFormat)
{
    xqTextStream stream(marked("ab¶cd¶ef"));
    stream.setTextAttr(0, textEnd, aligned(Align::left));
    xqTextAttr both = weighted();
    both.setHorizontalAlign(Align::right);
    // Only d turns bold, but the alignment reaches its whole paragraph, indexes 3 to 5 with the
    // mark.
    stream.setTextAttr(4, 5, both);
    EXPECT_EQ(describe(stream), "ab¶c|*d*¶ef");
    for (std::size_t index = 0; index < 8; ++index)
        EXPECT_EQ(alignAt(stream, index), index >= 3 && index < 6 ? Align::right : Align::left);

    xqTextPosnBase(&stream, 3).insertText("x");
    EXPECT_EQ(alignAt(stream, 3), Align::right);
    xqTextStream pasted(marked("1¶2¶3"));
    pasted.setTextAttr(0, textEnd, aligned(Align::center));
    // Gives "a1¶2¶3b¶xcd¶ef". The first and last pasted pieces join existing paragraphs and take
    // their left alignment; "2" is a whole paragraph and stays centred.
    xqTextPosnBase(&stream, 1).insertStream(pasted);
    EXPECT_EQ(alignAt(stream, 1), Align::left);
    EXPECT_EQ(alignAt(stream, 3), Align::center);
    EXPECT_EQ(alignAt(stream, 5), Align::left);

    // Removing the mark behind b joins "xcd" to that paragraph, whose left alignment wins.
    xqTextPosnBase(&stream, 7).deleteForward();
    EXPECT_EQ(alignAt(stream, 9), Align::left);

    const auto marginAt = [&](std::size_t index) {
        const xqTextAttr* attr = xqTextPosnBase(&stream, index).getAttrAt(TextLookup::following);
        return attr->getMeasure(xqTextAttr::MarginLeft).length.getValueIn(MeasureUnit::point);
    };
    const xqMeasurement far(MeasureUnit::point, 100000);
    xqTextRange(&stream, 1, 1).increaseIndent();
    EXPECT_EQ(marginAt(0), 36000);
    // This paragraph wasn't indented, and a margin that isn't set reads as negative here.
    EXPECT_LT(marginAt(3), 0);
    xqTextRange(&stream, 1, 1).decreaseIndent(&far);
    EXPECT_EQ(marginAt(0), 0);
}

TEST(TextPosition, StepsAndSearchesThroughNestedStreams)
{
    xqTextStream stream(marked("ab¶cde"));
    stream.wrapInStyle(3, 5, linkTo("here"));
    xqTextField* const field = xqTextPosnBase(&stream, 4).insertField(xqTextField());
    field->setText("in");
    EXPECT_EQ(describe(stream), "ab¶{a c[in]d}e");
    EXPECT_EQ(stream.getPlainText(true).view(), "ab\u2029cinde");
    // Only the five letters count, neither the mark nor the field.
    EXPECT_EQ(xqTextRange(&stream).countChars(), 5U);
    EXPECT_EQ(xqTextPosnBase(field, 2).indexInAncestor(&stream), 4U);

    xqTextPosnBase position(&stream, 2);
    EXPECT_EQ(position.nextChar(TextStep::peek | TextStep::marksAsChars), U'\u2029');
    EXPECT_EQ(position.nextField(true), field);
    // Without marksAsChars the mark is passed over, and the next call passes the field to reach d
    // at 5, ending at 6.
    EXPECT_EQ(position.nextChar(), U'c');
    EXPECT_EQ(position.nextChar(), U'd');
    EXPECT_EQ(position.prev(TextStep::overNested), TextItemKind::nested);
    EXPECT_EQ(position.getIndex(), 3U);
    EXPECT_EQ(position.prevChar(), U'b');
    // From 1 the three characters are b, c and d; the mark and the field between them are free.
    EXPECT_EQ(position.offsetByChars(3).getIndex(), 6U);
    EXPECT_EQ(position.offsetByChars(-9).getIndex(), 0U);

    xqTextPosnBase end;
    field->setText("i\nn");
    // The distance is c and i. The second search starts behind the newline, leaves the field at
    // its end and counts n, d and e.
    EXPECT_EQ(stream.findHardBreak(xqTextPosnBase(&stream, 3), end), 2U);
    EXPECT_TRUE(end.isAt(xqTextPosnBase(field, 1)));
    end.next();
    EXPECT_EQ(stream.findHardBreak(end, end), 3U);
    EXPECT_TRUE(end.isAt(xqTextPosnBase(&stream, 7)));
}

TEST(TextPosition, PassesLoadsOrStopsAtNullFrames)
{
    // Loading replaces the frame at 1 with "xy", so the text grows by one.
    struct Lazy : xqTextRegion {
        xqTextFrame* renewFrame(std::size_t) override
        {
            xqTextPosnBase(this, 1).deleteItem();
            xqTextPosnBase(this, 1).insertText("xy");
            return getFrame(0);
        }
    } stream;
    stream.setText("ab");
    xqTextPosnBase position(&stream, 1);
    position.insertNullFrame(*stream.getFrame(0));
    char32_t c = 0;
    EXPECT_EQ(position.peekNext(TextStep::reportFrames), TextItemKind::nullFrame);
    EXPECT_EQ(position.peekNext(TextStep::stopAtFrames), TextItemKind::end);
    EXPECT_EQ(position.nextChar(TextStep::skipFrames | TextStep::peek), U'b');
    // This is the first call that may load, so it comes after the ones that need the frame. Going
    // backward it has to land behind the new text and read y.
    EXPECT_EQ(xqTextPosnBase(&stream, 2).prev(0, &c), TextItemKind::text);
    EXPECT_EQ(c, U'y');
    EXPECT_EQ(describe(stream), "axyb");
}

TEST(TextPosition, MovesByUnits)
{
    // With the embed at 5, "two,3" takes 6 to 10, the mark is 11, and e with its variation
    // selector 12 and 13. That pair is one cluster, so stepping back goes from 14 to 12.
    xqTextStream stream(marked("one  two,3¶e\U000E0100x"));
    xqTextPosnBase(&stream, 5).insertEmbed(xqTextDispReserve({}));
    const auto stops = [&](bool forward, auto move) {
        std::string text;
        for (xqTextPosnBase position(&stream, forward ? 0 : textEnd); move(position);)
            text += std::to_string(position.getIndex()) + " ";
        return text;
    };
    EXPECT_EQ(stops(true, [](auto& p) { return p.nextWord(); }), "5 6 12 15 ");
    EXPECT_EQ(stops(false, [](auto& p) { return p.prevWord(); }), "12 6 5 0 ");
    EXPECT_EQ(stops(true, [](auto& p) { return p.nextWord(false, true); }), "5 6 9 10 11 12 15 ");
    EXPECT_EQ(stops(false, [](auto& p) { return p.prevWord(false, true); }), "12 11 10 9 6 5 0 ");
    EXPECT_EQ(stops(false, [](auto& p) { return p.prevParagraph(); }), "12 0 ");
    EXPECT_EQ(
        stops(false,
            [](auto& p) { return p.getIndex() > 12 && p.prevCluster() != TextItemKind::end; }),
        "14 12 ");

    for (const auto& [useBreaks, word] : {std::pair{false, "two,3"}, {true, "two"}}) {
        xqTextRange range(&stream, 7, 7);
        EXPECT_TRUE(range.selectWord(useBreaks));
        EXPECT_EQ(range.getText().view(), word);
    }
    stream.setText("a\tb");
    xqTextRange tab(&stream, 1, 1);
    tab.selectWord(false, true);
    EXPECT_EQ(tab.getText().view(), "\t");
}

TEST(TextPosition, CutsNoCombiningSequence)
{
    xqTextStream stream("ae\u0301\u0302b");
    xqTextRange range(&stream, 1, 1);
    EXPECT_TRUE(range.extendForDelete(true));
    EXPECT_EQ(range.getLength(), 3U);
    range.setSpan(&stream, 4, 4);
    // Extending backward with the last argument set takes the whole sequence, 1 to 3, while
    // deleteBackward below removes just the last accent.
    EXPECT_TRUE(range.extendForDelete(false, false, true));
    EXPECT_EQ(range.getLength(), 3U);
    xqTextPosnBase(&stream, 4).deleteBackward();
    EXPECT_EQ(describe(stream), "ae\u0301b");
    xqTextPosnBase(&stream, 1).deleteForward();
    EXPECT_EQ(describe(stream), "ab");
}

TEST(TextRange, GrowsAtItsEndsAndOutlivesItsStream)
{
    xqTextRange range, other, both;
    {
        xqTextStream stream("abcdefghi");
        range.setSpan(&stream, 4, 4);
        range.replaceText("xy");
        EXPECT_EQ(range.getText().view(), "xy");
        // The start passes the end at 6, so the two change roles and the range becomes 6..8. It
        // touches 2..6, which unites to 2..8, but not 2..5; the failed call leaves the earlier
        // result.
        range.setStartIndex(8);
        EXPECT_EQ(&range.getStart(), &range.getFocus());
        other.setSpan(&stream, 2, 6);
        EXPECT_TRUE(range.unionWith(other, both));
        other.setEndIndex(5);
        EXPECT_FALSE(range.unionWith(other, both));
        EXPECT_EQ(both.getLength(), 6U);

        stream.suspendEdits(true);
        stream.setText("0123456");
        stream.suspendEdits(false);
        // The range was 6..8 and is cut to the seven new characters.
        EXPECT_EQ(range.getText().view(), "6");
    }
    EXPECT_FALSE(range.getStream());
    range.replaceText("x");
    EXPECT_FALSE(range.selectWord());
    EXPECT_EQ(range.getFocus().next(), TextItemKind::end);
}

// Against a string, and indexes that are moved one by one.
TEST(TextPosition, FollowsRandomEdits)
{
    std::mt19937 random(1);
    xqTextStream stream;
    std::string expected;
    std::vector<xqTextPosn> positions(60, xqTextPosn(&stream));
    std::vector<std::size_t> indexes(positions.size());
    for (int round = 0; round < 3000; ++round) {
        const std::size_t moved = random() % positions.size();
        indexes[moved] = random() % (expected.size() + 1);
        positions[moved].attachAt(&stream, indexes[moved], random() % 2);

        const std::size_t at = random() % (expected.size() + 1);
        const std::size_t count = std::min<std::size_t>(random() % 9, expected.size() - at);
        if (round % 5 == 0) {
            stream.setTextAttr(at, at + count, weighted(random() % 2 ? 400 : 700));
            stream.wrapInStyle(at, at + count / 2, linkTo("here"));
        } else if (random() % 2) {
            const std::string text(1 + random() % 8, static_cast<char>('a' + round % 26));
            xqTextPosnBase(&stream, at).insertText(xqString(text));
            expected.insert(at, text);
            // Without affinity a position right at the insertion moves along: index 5 with 3
            // characters inserted at 5 becomes 8. With affinity it stays at 5.
            for (std::size_t i = 0; i < indexes.size(); ++i)
                indexes[i] += indexes[i] + !positions[i].hasAffinity() > at ? text.size() : 0;
        } else {
            xqTextPosnBase(&stream, at).deleteForward(count);
            expected.erase(at, count);
            for (std::size_t& index : indexes)
                index -= index > at ? std::min(index - at, count) : 0;
        }
        ASSERT_EQ(stream.getPlainText().view(), expected);
        // One position in seven is compared per round, with a shifting start, so seven rounds
        // cover them all.
        for (std::size_t i = round % 7; i < positions.size(); i += 7) {
            ASSERT_EQ(positions[i].getIndex(), indexes[i]) << round;
            // At the end nextChar answers 0, which matches the terminator that c_str provides
            // there.
            ASSERT_EQ(
                positions[i].nextChar(TextStep::peek), char32_t(expected.c_str()[indexes[i]]));
        }
    }
}

TEST(TextStream, StaysSoundUnderRandomEdits)
{
    for (unsigned seed = 0; seed < 60; ++seed) {
        std::mt19937 random(seed);
        xqTextStream stream(marked("first one¶second¶third"));
        // Covers the whole text and has to keep doing so through every edit, also those at its
        // ends.
        const xqTextRange all(&stream);
        for (int round = 0; round < 200; ++round) {
            const std::string before = describe(stream);
            editAtRandom(stream, [&](std::size_t limit) { return random() % limit; });
            ASSERT_EQ(findFault(stream), "") << seed << '\n' << before << '\n' << describe(stream);
            ASSERT_EQ(all.getLength(), stream.getCharCount());
        }
        const xqTextStream copy(stream);
        EXPECT_EQ(findFault(copy), "");
        EXPECT_EQ(describe(copy), describe(stream)) << seed;
    }
}

class ShownStream : public FontServiceTest { };

TEST_F(ShownStream, TakesBackWhatHasNoRoom)
{
    xqTextRegion region;
    region.setFontService(&service);
    region.setAttrAtEnd(xqTextAttr(true));
    region.setText(marked("a¶b¶c¶de"));
    region.wrapInStyle(0, textEnd, xqStyleOrderedList());
    region.wrapInStyle(6, 8, linkTo("here"));
    // Room is judged only with a display; without one the wide indent below would be accepted.
    region.createDisplay();
    const std::string before = describe(region);
    xqTextPosn caret(&region, 7);
    // The refused insertion must also leave this typing attribute in place, along with text and
    // caret.
    caret.applyAttr(weighted());
    EXPECT_EQ(errorOf([&] { caret.insertText(marked("1¶2¶3¶4¶")); }), TextError::noRoom);
    EXPECT_EQ(describe(region), before);
    EXPECT_EQ(caret.getIndex(), 7U);
    EXPECT_EQ(caret.getAttrAt()->getWeight(), 700U);

    const xqMeasurement twoInches(MeasureUnit::point, 144000);
    EXPECT_FALSE(xqTextRange(&region).increaseIndent(&twoInches));
    EXPECT_EQ(describe(region), before);
}

TEST(TextStream, NestsStylesOnlyAsDeepAsItCanBeRead)
{
    xqTextStream stream{xqString("text")};
    stream.wrapInStyle(0, textEnd, xqStyleOrderedList());
    for (std::size_t level = 0; level < xqTextStream::maxNesting; ++level)
        xqTextRange(&stream).increaseIndent();
    xqStyleAnchor link = linkTo("here");
    link.setText(marked("one¶two"));
    stream.insertNested(xqTextPosnBase(&stream, 2), link);
    EXPECT_EQ(findFault(stream), "");
}

TEST(TextStream, TakesHugeRunsAndManyPieces)
{
    xqTextStream stream{xqString(std::string(1000000, 'x'))};
    for (std::size_t index = 0; index < 100000; index += 20)
        stream.setTextAttr(index, index + 10, weighted());
    EXPECT_EQ(findFault(stream), "");

    xqString marks("a");
    // The marks all combine with the one letter, so a single deletion has to take the entire text.
    for (int count = 0; count < 100000; ++count)
        marks.appendCodePoint(0x301);
    stream.setText(marks);
    xqTextPosnBase(&stream).deleteForward();
    EXPECT_TRUE(stream.isEmpty());
}

}
