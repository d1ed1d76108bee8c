/*
 * Tests links, lists, fields and the legacy word by editing small streams and comparing their
 * structure as text. In the strings from `describe`, braces enclose a nested style after its tag,
 * brackets a field, bars separate runs and asterisks mark text set with `weighted()`. Many steps
 * build on the state that earlier ones left, so their order matters and indices refer to the text
 * at that moment. List tests also compare the markers, one for each paragraph.
 */
#include "forms/engine/text/model/testing.h"

#include <gtest/gtest.h>

namespace {

// Joins the marker of each paragraph with spaces, with "-" for one outside a list. The loop ends
// at the character count, so the empty paragraph behind a final mark adds nothing.
std::string markersOf(xqTextStream& stream)
{
    std::string text;
    for (xqTextPosnBase position(&stream); position.getIndex() < stream.getCharCount();
         position.nextParagraph()) {
        const xqStyleListItem* item = FindListItemAt(position);
        text += (text.empty() ? "" : " ") + std::string(item ? item->getMarkerText() : "-");
    }
    return text;
}

TEST(TextLegacy, FollowsTheVersion)
{
    for (const auto& [version, word] :
        {std::pair{306, 0x8000U}, {303, 0x1U}, {302, 0x7U}, {301, 0x1FU}, {209, 0x3FU},
            {208, 0xFFU}, {205, 0x7FFU}, {202, 0xFFFU}, {201, 0x1FFFU}}) {
        // Starting with the low twenty bits set shows that the version also clears bits: 306 must
        // leave just 0xA000.
        xqTextLegacy legacy(0xFFFFF);
        legacy.setForVersion(version);
        EXPECT_EQ(legacy.getWord(), word | 0x2000) << version;
    }
    xqTextLegacy legacy;
    legacy.assign(xqTextLegacy(~0U));
    // Of a word with all bits set, 0x2000 and what lies above 0x40000 do not come through.
    EXPECT_EQ(legacy.getWord(), 0x7DFFFU);
}

TEST(TextLinks, TakeTheirLookFromTheSheetAndGiveItBack)
{
    xqTextStream stream(marked("abcd¶ef"));
    const auto colourAt = [&](std::size_t index) {
        return xqTextPosnBase(&stream, index).getAttrAt(TextLookup::following)->getColour();
    };
    const xqGfxColour red(255, 0, 0, 255), blue(0, 0, 255, 255);
    xqTextAttr plain = weighted(400);
    plain.setColour(red);
    stream.setTextAttr(0, textEnd, plain);
    auto sheet = makeRef<xqStyleSheet>();
    // The range 1 to 6 spans the paragraph mark at 4, so two links result and the mark stays
    // outside both.
    stream.wrapInStyle(1, 6, linkTo("here", sheet.get()));
    stream.setTextAttr(2, 3, weighted());
    EXPECT_EQ(describe(stream), "a{a b|*c*|d}¶{a e}f");
    EXPECT_EQ(colourAt(2), blue);

    // Takes the one character at 2 out of the link. It must lose the blue and get the red back,
    // yet keep its weight.
    stream.splitNested(xqTextPosnBase(&stream, 2), 1);
    EXPECT_EQ(describe(stream), "a{a b}*c*{a d}¶{a e}f");
    EXPECT_EQ(colourAt(2), red);
    // The new target differs from the old one, so the link over "b" is replaced and not nested.
    stream.wrapInStyle(0, 3, linkTo("there", sheet.get()));
    EXPECT_EQ(describe(stream), "{a ab|*c*}{a d}¶{a e}f");

    xqStyleAnchor* const first = FindNextAnchor(stream);
    EXPECT_EQ(first->getHref(), "there");
    EXPECT_EQ(GetAnchorRange(FindNextAnchor(stream, first)).getText(), "d");
    EXPECT_EQ(GetAnchorRange(FindPreviousAnchor(stream)).getText(), "e");
    // An empty range inside a link finds that link.
    EXPECT_EQ(FindAnchorForRange(xqTextRange(&stream, 2, 2)), first);
    // The range holds just the paragraph mark. The next link starts at 5, where the range ends, so
    // it does not overlap.
    EXPECT_EQ(FindAnchorForRange(xqTextRange(&stream, 4, 5)), nullptr);
    EXPECT_EQ(xqTextPosnBase(&stream, 1).dispatchEventAt(1), first);
    EXPECT_EQ(xqTextPosnBase(&stream, 1).dispatchEventAt(3), nullptr);
    xqTextRange range(&stream, 1, 2);
    // A link is selected as a unit, so a range over "b" grows to the whole of it.
    range.expandToAtomic();
    EXPECT_EQ(range.getText(), "abc");

    EXPECT_EQ(sheet->getStyleAttr(xqStyleAnchorNeutral(*first)), nullptr);
    EXPECT_EQ(sheet->getPredefinedStyle(StyleKind{5})->getTagName(), "h5");
    EXPECT_EQ(sheet->getPredefinedStyle(StyleKind{13}), nullptr);
    // The links in the stream live on without their sheet and must answer null, not a stale
    // pointer.
    sheet = nullptr;
    EXPECT_EQ(first->getStyleSheet(), nullptr);
}

TEST(TextLinks, AreSplitJoinedAndEmptied)
{
    xqTextStream stream("abcd");
    stream.wrapInStyle(0, 4, linkTo("here"));
    // The mark splits the link in two. Once it is deleted, the equal halves join again.
    xqTextPosnBase(&stream, 2).insertParagraph();
    EXPECT_EQ(describe(stream), "{a ab}¶{a cd}");
    xqTextPosnBase(&stream, 2).deleteForward();
    EXPECT_EQ(describe(stream), "{a abcd}");

    // The second pass works on the result of the first. An equal link merges into the one around
    // it, while a different one splits it.
    for (const auto& [target, expected] :
        {std::pair{"here", "{a axbcd}"}, {"there", "{a a}{a x}{a xbcd}"}}) {
        xqStyleAnchor link = linkTo(target);
        link.setText("x");
        xqTextPosnBase(&stream, 1).insertNested(link);
        EXPECT_EQ(describe(stream), expected);
    }

    xqTextRange inside(FindNextAnchor(stream));
    // Replacing all the text of a link leaves the link in place around the new text.
    inside.replaceText("y");
    EXPECT_EQ(describe(stream), "{a y}{a x}{a xbcd}");
    inside.setWhole(FindNextAnchor(stream, FindNextAnchor(stream)));
    // Emptying the middle link removes it, and its two neighbours, now adjacent and equal, join.
    // The range loses its stream along with the link.
    inside.deleteText();
    EXPECT_EQ(describe(stream), "{a yxbcd}");
    EXPECT_FALSE(inside.getStream());
}

TEST(TextStyles, NestNoDeeperThanTheLimit)
{
    xqRef<xqTextNestedStream> style = new xqStyleUnorderedList;
    style->setText("x");
    // Wraps 150 more lists around the first, from the inside out. Only 100 may remain in the
    // stream, and the text must survive.
    for (int level = 0; level < 150; ++level) {
        const auto outer = makeRef<xqStyleUnorderedList>();
        xqTextPosnBase(outer.get()).insertNested(*style);
        style = outer;
    }
    xqTextStream stream;
    xqTextPosnBase(&stream).insertNested(*style);
    EXPECT_EQ(findFault(stream), "");
    EXPECT_EQ(CollectLists(xqTextRange(&stream), false).size(), 100U);
    EXPECT_EQ(stream.getPlainText(), "x");
}

TEST(TextLists, AreMadeExtendedAndRemoved)
{
    xqTextStream stream(marked("a¶b¶c¶d"));
    const xqTextPosn caret(&stream, 3);
    // The range ends before the mark at 3, but whole paragraphs become items, marks included.
    stream.wrapInStyle(0, 3, xqStyleOrderedList());
    EXPECT_EQ(describe(stream), "{ol {li a¶}{li b¶}}c¶d");
    EXPECT_TRUE(GetListState(xqTextRange(&stream, 1, 3)).isAllItems);
    EXPECT_TRUE(GetListState(xqTextRange(&stream, 1, 5)).hasUnlisted);
    // The paragraphs still unlisted join the ordered list above them, although an unordered one is
    // asked for.
    stream.wrapInStyle(2, 7, xqStyleUnorderedList());
    EXPECT_EQ(markersOf(stream), "1. 2. 3. 4.");
    // Applying the kind that "b" already has takes it out of the list. The rest becomes a list of
    // its own and counts from 1 again.
    stream.wrapInStyle(2, 2, xqStyleOrderedList());
    EXPECT_EQ(markersOf(stream), "1. - 1. 2.");
    stream.wrapInStyle(4, 5, linkTo("here"));
    EXPECT_EQ(describe(stream), "{ol {li a¶}}b¶{ol {li {a c}¶}{li d}}");
    EXPECT_TRUE(StreamHasAnchor(stream));
    // The caret has kept its place in the text through all the regrouping above.
    EXPECT_EQ(caret.getIndex(), 3U);
    SetListKindAndFormat(stream, StyleKind::unorderedList, ListFormat::square);
    EXPECT_EQ(markersOf(stream), "■ - ■ ■");
}

TEST(TextLists, FollowTyping)
{
    xqTextStream stream("ab");
    stream.wrapInStyle(0, 2, xqStyleOrderedList());
    // The numbers that follow count on from this one, hence 7, 8 and 9 below.
    FindListItemAt(xqTextPosnBase(&stream))->setExplicitNumber(7);
    xqTextPosn caret(&stream, 2);
    caret.insertParagraph();
    caret.insertText("c");
    xqTextPosnBase(&stream, 1).insertParagraph();
    EXPECT_EQ(describe(stream), "{ol {li a¶}{li b¶}{li c}}");
    EXPECT_EQ(markersOf(stream), "7. 8. 9.");
    // Deleting the mark between two items joins them into one.
    xqTextPosnBase(&stream, 1).deleteForward();
    EXPECT_EQ(describe(stream), "{ol {li ab¶}{li c}}");

    xqTextPosnBase(&stream, 2).insertParagraph();
    EXPECT_FALSE(xqTextPosnBase(&stream, 3).canInsertParagraph());
    EXPECT_FALSE(xqTextPosnBase(&stream, 1).canInsertParagraph());
    EXPECT_TRUE(stream.isAtListItemStart(xqTextPosnBase(&stream, 3)));

    // What a reader inserts behind a list stays behind it, and closes it.
    caret.setInsertsInPlace(true);
    caret.insertText(marked("d¶e"));
    EXPECT_EQ(describe(stream), "{ol {li ab¶}{li ¶}{li c¶}}d¶e");
    // Removes the mark behind "c", so that "d" and its own mark move into the last item.
    xqTextPosnBase(&stream, 5).deleteForward();
    EXPECT_EQ(describe(stream), "{ol {li ab¶}{li ¶}{li cd¶}}e");

    const xqTextStream items(stream, 0, 3);
    xqTextRange at(&stream, 4, 4);
    at.replaceWithStream(items);
    EXPECT_EQ(stream.getCharCount(), 8U);
    at.replaceWithStream(items);
    // The three copied characters form an item of their own ahead of "cd", in the same list.
    EXPECT_EQ(describe(stream), "{ol {li ab¶}{li ¶}{li ab¶}{li cd¶}}e");
}

TEST(TextLists, NumberAndIndentByLevel)
{
    xqTextStream stream(marked("a¶b¶c¶d¶e¶"));
    stream.wrapInStyle(0, textEnd, xqStyleOrderedList());
    // The range touches "c" and "d", which form an inner list with its own count; "e" then goes on
    // with 3.
    EXPECT_TRUE(xqTextRange(&stream, 4, 7).increaseIndent());
    EXPECT_EQ(markersOf(stream), "1. 2. 1. 2. 3.");
    const std::vector<xqStyleList*> lists = CollectLists(xqTextRange(&stream), false);
    ASSERT_EQ(lists.size(), 2U);
    // Outline numbering puts the number of the outer item before that of the inner one, as in
    // "2.i.".
    lists[0]->setNumberingMode(xqStyleList::NumberingMode::outline);
    lists[1]->setFormat(ListFormat::lowerRoman);
    // A start of 0 still numbers from "i".
    lists[1]->setStart(0);
    EXPECT_EQ(markersOf(stream), "1. 2. 2.i. 2.ii. 3.");
    // The third item would pass the largest 32-bit signed value, so its number stays there and
    // does not wrap.
    lists[0]->setStart(2147483647);
    EXPECT_EQ(FindListItemAt(xqTextPosnBase(&stream, 8))->getNumberText(), "2147483647");

    const xqStyleListItem& item = *FindListItemAt(xqTextPosnBase(&stream, 4));
    const xqMeasurement halfInch(MeasureUnit::inch, 36000);
    EXPECT_EQ(item.getListAttr(0, false)->getMeasure(xqTextAttr::MarginLeft), halfInch);
    EXPECT_EQ(item.getListAttr(0, false)->getMeasure(xqTextAttr::TextIndent), -halfInch);
    // With 1 as first argument the margin is two half inches, and here it lies on the right.
    EXPECT_EQ(item.getListAttr(1, true)->getMeasure(xqTextAttr::MarginRight), halfInch * 2);

    SetListKindAndFormat(stream, StyleKind::unorderedList, ListFormat::byKind);
    // The bullet follows the depth: "d" goes to the third level here, and the step below lifts "c"
    // and "d" by one level each.
    xqTextRange(&stream, 6, 6).increaseIndent();
    EXPECT_EQ(markersOf(stream), "· · o ■ ·");
    xqTextRange(&stream, 4, 7).decreaseIndent();
    EXPECT_EQ(markersOf(stream), "· · · o ·");
}

TEST(TextFields, AreCopiedAndComparedWithTheirDescription)
{
    xqTextField field;
    field.embed = "total";
    field.setText("12");
    xqTextStream stream;
    xqTextPosnBase(&stream).insertField(field);
    const xqTextStream copy(stream);
    EXPECT_TRUE(copy.isEqual(stream));
    // The field takes up one character of the stream, so the range 0 to 1 reaches all of "12"
    // inside it.
    stream.setTextAttr(0, 1, weighted());
    EXPECT_EQ(describe(stream), "[*12*]");
    // The copy has a field of its own, so this change stays in `stream`.
    xqTextPosnBase(&stream).nextField()->access = xqTextField::Access::open;
    EXPECT_FALSE(copy.isEqual(stream));
}

}
