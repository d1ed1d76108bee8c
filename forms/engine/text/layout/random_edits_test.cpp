/*
 * Makes series of random edits to a text with a live display and checks that its layout equals
 * that of a fresh text with the same content. The function run draws the steps, edit changes the
 * text, and describe turns lines, frames and carets into strings to compare. All draws come from
 * one generator, so adding, removing or reordering a call to below changes everything a seed does
 * afterwards.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/text/layout/testing.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/styles/text_field.h"

#include <random>
#include <ranges>

namespace {

// An edited text is laid out like a fresh one. TEXT_EDIT_SEEDS="100 50" asks for other series.
class RandomEdits : public LayoutTest {
protected:
    // With "100 50" the seeds are 100 to 149. With "100" alone the count stays the test's own,
    // because reading at the end of the stream leaves the variable as it was.
    static auto seeds(unsigned count)
    {
        unsigned first = 0;
        if (const char* asked = std::getenv("TEXT_EDIT_SEEDS"))
            std::istringstream(asked) >> first >> count;
        return std::views::iota(first, first + count);
    }

    // The limit is a divisor and must not be 0. Callers that draw a place in the text pass the
    // character count plus one, which also admits the end.
    std::size_t below(std::size_t limit) { return random() % limit; }

    xqString someText(std::size_t pieceCount)
    {
        // Repeated entries are drawn more often: five of the first nineteen are spaces. The last
        // nine are kept for runs with all scripts, so a piece added to that tail needs the 9 below
        // raised with it.
        static const char* const pieces[] = {" ", " ", " ", " ", " ", "a", "in ", "word ",
            "Silbentrennung", "well-", "1.5", ", ", "(", "\t", "\n", "\u2029", "\u2029", "\u00A0",
            "§", "e\u0301", "Łódź ", "שלום ", "日本", "и слово ", "мир) ", "مرحبا بكم ",
            "переосвидетельствование", "ναυπηγοεπισκευαστική"};
        xqString text;
        while (pieceCount-- > 0)
            text.append(pieces[below(std::size(pieces) - (usesAllScripts ? 0 : 9))]);
        return text;
    }

    xqTextAttr someAttr()
    {
        xqTextAttr change;
        switch (below(12)) {
        case 0:
            change.setSize(points(7 + below(9)));
            break;
        case 1:
            change.setWeight(below(2) ? 400 : 700);
            break;
        case 2:
            change.setTypeface(below(2) ? "Liberation Serif" : "DejaVu Sans");
            break;
        case 3:
            change.setHorizontalAlign(static_cast<Align>(1 + below(6)));
            break;
        case 4:
            change.setMeasure(xqTextAttr::MarginLeft, points(below(30)));
            break;
        case 5:
            // The double 20.0 makes the result signed, from -20 to 19 points; an unsigned
            // subtraction would wrap around for draws below 20.
            change.setMeasure(xqTextAttr::TextIndent, points(below(40) - 20.0));
            break;
        case 6:
            change.setMeasure(xqTextAttr::SpaceAfter, points(below(9)));
            break;
        case 7:
            change.setMeasure(xqTextAttr::LetterSpacing, points(below(2)));
            break;
        case 8:
            change.setEnum(xqTextAttr::HyphenationLevel, below(2) * 2);
            break;
        case 9:
            change.setEnum(below(2) ? xqTextAttr::Widows : xqTextAttr::Orphans, below(4));
            break;
        case 10:
            change.setEnum(xqTextAttr::PageBreakAfter, 1 + below(3));
            break;
        default:
            change.setVerticalAlign(static_cast<xqTextAttr::VerticalAlign>(1 + below(3)));
        }
        return change;
    }

    // Answers what it did.
    std::string edit(xqTextSparseStream& text)
    {
        // One edit in eight is put at the very end, which an even draw over a long text would
        // seldom hit. Three ranges in four then ask for 0 to 3 characters, the others for up to
        // 59.
        const std::size_t start = below(8) ? below(text.getCharCount() + 1) : text.getCharCount();
        xqTextRange range(&text, start, start + below(below(4) ? 4 : 60));
        xqTextPosn position = range.getStart();
        const std::size_t choice = below(20);
        const std::string what = std::to_string(choice) + " at " + std::to_string(start) + "+"
            + std::to_string(range.getLength()) + "; ";
        if (choice < 5) {
            position.insertChar(U"ax -"[below(4)]);
        } else if (choice < 8) {
            position.insertText(someText(1 + below(8)));
        } else if (choice < 11) {
            range.deleteText();
        } else if (choice < 14) {
            range.setTextAttr(someAttr());
        } else if (choice == 14) {
            xqTextStream copy;
            xqTextRange(&text, below(text.getCharCount() + 1), start).copyToStream(copy);
            // The copy can hold nearly the whole text; the limit keeps repeated pasting from
            // doubling it again and again.
            if (copy.getCharCount() < 100)
                range.replaceWithStream(copy);
        } else if (choice == 15) {
            position.insertParagraph();
        } else if (choice == 16) {
            xqStyleAnchor link;
            link.setHref("there");
            range.wrapInStyle(link);
        } else if (choice == 17) {
            below(2) ? range.wrapInStyle(xqStyleOrderedList())
                     : range.wrapInStyle(xqStyleUnorderedList());
        } else if (choice == 18) {
            below(2) ? range.increaseIndent() : range.decreaseIndent();
        } else if (xqTextField* field = below(2) ? xqTextPosnBase(&text).nextField() : nullptr) {
            // Choice 19 comes here if its first draw asks for a field and the text has one.
            // Otherwise a second draw inserts a field or a box, so that later edits have something
            // to find.
            field->appendText(someText(3));
        } else if (below(2)) {
            position.insertField(xqTextField());
        } else {
            position.insertEmbed(BoxEmbed(below(20), below(20)));
        }
        return what;
    }

    static std::string describe(const xqTextFrame& frame, std::size_t index)
    {
        const xqTextDispLine& line = frame.getLine(index);
        std::ostringstream out;
        out << "line " << index << " from " << frame.getLineStart(index).value_or(textEnd) << " '"
            << UCS4ToUTF8(line.getContent().characters) << "' number " << line.layoutValue
            << " keep " << int(line.flags.keepState) << " top " << line.getTop().getValue()
            << " left " << line.getLeft().getValue() << ':';
        for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph)
            out << ' ' << line.getGlyph(glyph).id << '@' << line.getGlyphOriginX(glyph);
        return out.str();
    }

    // Gives a string for each line of a frame, then one for the frame, and the carets last. As run
    // reports the first difference, a wrong line is named before the carets it displaces.
    static std::vector<std::string> describe(xqTextSparseStream& text)
    {
        std::vector<std::string> facts;
        const auto put = [](std::ostream& out, const xqMeasureRect& rect) {
            for (const xqMeasurement& edge : {rect.x0(), rect.y0(), rect.x1(), rect.y1()})
                out << ' ' << edge.getValue();
        };
        std::optional<std::size_t> start;
        for (std::size_t i = 0; i < text.getFrameCount(); ++i) {
            const xqTextFrame& frame = *text.getFrame(i);
            for (std::size_t j = 0; j < frame.getLineCount(); ++j) {
                facts.push_back(describe(frame, j));
                // Line starts may not go backwards, within a frame or from one to the next. The
                // empty optional is less than any index, so the first line passes.
                EXPECT_LE(std::exchange(start, frame.getLineStart(j)), frame.getLineStart(j))
                    << facts.back();
            }
            std::ostringstream out;
            put(out << "frame", frame.getRect());
            put(out, frame.getContentRect(true));
            facts.push_back(out.str());
        }
        for (std::size_t index = 0; index <= text.getCharCount(); ++index) {
            xqMeasureRect caret;
            EXPECT_TRUE(xqTextPosnBase(&text, index).getCaretRect(caret)) << index;
            std::ostringstream out;
            put(out << "caret " << index, caret);
            facts.push_back(out.str());
        }
        return facts;
    }

    // Clicks on the left edge of a random caret, at half its height. Only places are compared, not
    // indexes: the click may find another position if its caret has the same top and is within 2
    // units sideways.
    void expectClickFindsCaret(xqTextSparseStream& text)
    {
        const std::size_t index = below(text.getCharCount() + 1);
        xqTextPosnBase position(&text, index);
        const auto place = text.getDisplay()->locateLine(position);
        ASSERT_TRUE(place) << index;
        SCOPED_TRACE(describe(*text.getFrame(place->frame), place->line));
        xqMeasureRect caret;
        position.getCaretRect(caret);
        ASSERT_TRUE(position.setFromPoint({caret.x0(), (caret.y0() + caret.y1()) / 2})) << index;
        xqMeasureRect found;
        ASSERT_TRUE(position.getCaretRect(found)) << index;
        EXPECT_NEAR(found.x0().getValue(), caret.x0().getValue(), 2)
            << index << " " << position.getIndex();
        EXPECT_EQ(found.y0().getValue(), caret.y0().getValue())
            << index << " " << position.getIndex();
    }

    // `reshape` is one more kind of edit.
    template <class Make, class Reshape> void run(unsigned seed, Make make, Reshape reshape)
    {
        random.seed(seed);
        // Seed 5, for example, draws from all scripts (5 % 3 is 2), takes version 207 (5 % 7 picks
        // the sixth entry) and, being odd, hyphenation level 2. Seed 7 keeps to the first nineteen
        // pieces, with version 306 and level 2.
        usesAllScripts = seed % 3 == 2;
        legacy.setForVersion(std::array{306, 306, 306, 306, 301, 207, 201}[seed % 7]);
        attr.setLocale("de_DE");
        attr.setEnum(xqTextAttr::HyphenationLevel, seed % 2 * 2);
        const auto failures = [] {
            return testing::UnitTest::GetInstance()
                ->current_test_info()
                ->result()
                ->total_part_count();
        };
        // The count is taken here, before the text is made, so that a failure under an earlier
        // seed doesn't end this run, while one of its own ends it before the next step.
        const auto hasNewFailure = [&, before = failures()] { return failures() > before; };
        const auto text = make();
        write(*text, someText(120)).createDisplay();
        for (int step = 0; step < 40 && !hasNewFailure(); ++step) {
            const std::string before(text->getPlainText());
            std::string done;
            // One step in four makes one to four changes under a single suspension; the others
            // make one change with the display active. About one change in 25 is the test's own
            // reshape.
            const bool isSuspended = below(4) == 0;
            if (isSuspended)
                text->suspendDisplay(true);
            for (std::size_t count = isSuspended ? 1 + below(4) : 1; count > 0; --count)
                done += below(25) ? edit(*text) : reshape(*text);
            if (isSuspended)
                text->suspendDisplay(false);
            // The seed named here includes what the test adds to it: seed 2005 comes from OnPages,
            // and TEXT_EDIT_SEEDS="5 1" runs it again.
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step) + ": "
                + done + before);

            // What would be typed at the end gives an empty last line its height, and isn't copied.
            const bool isTypingAtEnd = !AttrsEqual(xqTextPosnBase(text.get(), textEnd).getAttrAt(),
                xqTextPosnBase(text.get(), textEnd).getAttrAt(TextLookup::following));
            if (isTypingAtEnd || text->isEmpty()) {
                text->appendText("end");
                continue;
            }
            const std::vector<std::string> edited = describe(*text);
            expectClickFindsCaret(*text);
            // Services and legacy settings are in place before the text, and the display comes
            // last, so the copy is laid out from its complete content under the same conditions.
            const auto fresh = make();
            fresh->setServices(text->getServices());
            fresh->setLegacy(legacy);
            fresh->assign(*text);
            fresh->createDisplay();
            const std::vector<std::string> expected = describe(*fresh);
            // If one list is the beginning of the other, mismatch stops at the end of the shorter,
            // and an empty string stands for the missing entry. Equal lists give two empty
            // strings.
            const auto [is, should] = std::ranges::mismatch(edited, expected);
            EXPECT_EQ(is == edited.end() ? "" : *is, should == expected.end() ? "" : *should);
        }
    }

    std::mt19937 random;
    bool usesAllScripts = false;
};

TEST_F(RandomEdits, InABlock)
{
    for (const unsigned seed : seeds(12)) {
        // Both lambdas hold this by reference: the reshape stores the new width here, and the next
        // fresh text is made with it. With copies, texts of different widths would be compared.
        xqMeasurement width = points(130);
        const auto make = [&] {
            auto text = std::make_unique<xqTextBlock>();
            text->setWidth(width);
            text->setHeight(points(500));
            return text;
        };
        run(seed, make, [&](xqTextBlock& text) {
            text.setWidth(width = points(60 + below(200)));
            return "width; ";
        });
    }
}

// Such text isn't measured before it has its lines.
TEST_F(RandomEdits, InLinesThatAreNeverWrapped)
{
    usesAllScripts = true;
    for (const unsigned seed : seeds(6)) {
        random.seed(3000 + seed);
        attr.setEnum(xqTextAttr::ParagraphDirection, seed % 3);
        attr.setHorizontalAlign(seed % 2 ? Align::left : Align::right);
        xqTextBlock text;
        // The twin below has the same great width but isn't set to no-wrap, so with short texts
        // both should come out with the same lines.
        text.setWidth(points(20'000));
        write(text, "и ").setNoWrap(true);
        text.createDisplay();
        for (int step = 0; step < 20; ++step) {
            const std::size_t start = below(text.getCharCount() + 1);
            xqTextRange(&text, start, start + below(9)).deleteText();
            xqTextPosn(&text, below(text.getCharCount() + 1))
                .insertText(someText(1 + below(9)).replaceAll("\t", " "));
            xqTextBlock wrapped;
            wrapped.setWidth(points(20'000));
            wrapped.setServices(text.getServices());
            wrapped.assign(text);
            wrapped.createDisplay();
            const std::vector<std::string> is = describe(text), should = describe(wrapped);
            ASSERT_EQ(is, should) << seed << ' ' << step;
        }
    }
}

TEST_F(RandomEdits, InARegionWithoutASmallestSize)
{
    for (const unsigned seed : seeds(3)) {
        // Shared by reference like the width in InABlock, so that fresh texts get the smallest
        // width last set.
        xqMeasurement minimum = points(-1);
        const auto make = [&] {
            auto text = std::make_unique<xqTextRegion>();
            text->setWidth(points(150));
            text->setHeight(points(-1));
            text->setMinWidth(minimum);
            text->setMinHeight(points(-1));
            return text;
        };
        run(1000 + seed, make, [&](xqTextRegion& text) {
            text.setMinWidth(minimum = points(below(2) ? -1 : 150));
            return "smallest width; ";
        });
    }
}

TEST_F(RandomEdits, OnPages)
{
    for (const unsigned seed : seeds(6)) {
        const auto make = [&] {
            // Of every four seeds, the first two pass equal widths, the others 130 and 90.
            return std::make_unique<PagedStream>(
                std::vector<double>{130, seed % 4 < 2 ? 130.0 : 90}, 80);
        };
        run(2000 + seed, make, [&](PagedStream& text) { return edit(text); });
    }
}

}
