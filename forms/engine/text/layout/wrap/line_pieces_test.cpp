/*
 * Checks that cutting a long unwrapped line into pieces changes neither its look nor the way of
 * the caret. run edits one text at random and, after each edit, lays out a fresh copy with cutting
 * turned off, so that a display kept up through edits is held against one built anew. lookOf
 * reduces both to glyphs and lengths for expectSame; then expectSameCarets sends carets, clicks
 * and selections through both. The tests set the fixture's fields, attr and legacy before they
 * call run, which leaves its largest piece count in mostPieces.
 */
#include "forms/engine/text/layout/testing.h"

#include <functional>
#include <random>

namespace {

// A long line in pieces looks like the same line in one piece, whatever was typed into it.
class LinePieces : public LayoutTest {
protected:
    // The limit must be above zero, as it divides. A remainder of mt19937 is the same with any
    // standard library, which the standard distributions don't promise, so a seed replays the same
    // draws.
    std::size_t below(std::size_t limit) { return random() % limit; }

    xqString someWords(const std::vector<const char*>& words, std::size_t count)
    {
        xqString text;
        while (count-- > 0)
            text.append(words[below(words.size())]);
        return text;
    }

    // Both sides of a comparison are made here and differ in inPieces alone, so isRegion and cells
    // must stay as they are while run is at work.
    std::unique_ptr<xqTextDispStr> makeLine(bool inPieces) const
    {
        std::unique_ptr<xqTextDispStr> text;
        if (isRegion) {
            auto region = std::make_unique<xqTextRegion>();
            region->setMinWidth(points(200));
            region->setWidth(points(-1));
            text = std::move(region);
        } else {
            auto block = std::make_unique<xqTextBlock>();
            block->setWidth(points(200));
            text = std::move(block);
        }
        text->setNoWrap(true);
        text->setLineCharCount(cells);
        text->setCutsLongLine(inPieces);
        text->displayOptionWord = 1; // of text that is edited
        return text;
    }

    static std::size_t pieceCount(const xqTextDispStr& text)
    {
        const xqTextFrame& frame = *text.getFrame(0);
        // A frame that isn't in pieces counts as 1 however many lines it has, so hard breaks don't
        // pass for cuts.
        return frame.isInPieces() ? frame.getLineCount() : 1;
    }

    // An index in a failure message can be traced back by the order in which lookOf collects:
    // lengths 0 to 11 are the edges of three rectangles, 12 is the line count, and each caret adds
    // four. Length 17 is 13 + 4 * 1, so it is x0 of the caret at index 1.
    struct Look {
        struct Glyph {
            TpxGlyphID id;
            float x, y;
        };
        std::vector<Glyph> glyphs; // from left to right
        std::vector<double> lengths;
    };

    static Look lookOf(xqTextDispStr& text)
    {
        const xqTextFrame& frame = *text.getFrame(0);
        Look look;
        const auto put = [&](const xqMeasureRect& rect) {
            for (const xqMeasurement& edge : {rect.x0(), rect.y0(), rect.x1(), rect.y1()})
                look.lengths.push_back(edge.toUnits(MeasureUnit::point));
        };
        for (std::size_t i = 0; i < frame.getLineCount(); ++i) {
            const xqTextDispLine& line = frame.getLine(i);
            std::vector<Look::Glyph> glyphs;
            for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph)
                glyphs.push_back({line.getGlyph(glyph).id,
                    line.getGlyphOriginX(glyph) + line.getLeftInPoints(),
                    line.getGlyphOffsetY(glyph) + MeasurementToPoints(line.getBaseline(false))});
            // In a right-to-left line each piece stands to the left of the one before, so its
            // glyphs go in front: pieces 1, 2, 3 come out as 3, 2, 1. Lines that aren't pieces are
            // appended as they come.
            const bool goesLeft = frame.isInPieces() && line.flags.isRightToLeft;
            look.glyphs.insert(
                goesLeft ? look.glyphs.begin() : look.glyphs.end(), glyphs.begin(), glyphs.end());
        }
        const xqTextDisplay& display = *text.getDisplay();
        put(frame.getRect());
        put(display.getTextRect(false));
        put(display.getTextRect(true));
        look.lengths.push_back(static_cast<double>(display.getLineCount()));
        // The index runs up to the count itself, for the caret behind the last character; even an
        // empty text gives one caret.
        for (std::size_t index = 0; index <= text.getCharCount(); ++index) {
            xqMeasureRect caret;
            EXPECT_TRUE(xqTextPosnBase(&text, index).getCaretRect(caret)) << index;
            put(caret);
        }
        return look;
    }

    // The advances of simple text and of shaped text are rounded apart.
    static double roundingAt(double x) { return 0.05 + std::abs(x) * 1e-4; }

    // The sizes are asserted first, since the loops index both sides by the size of one. A failed
    // ASSERT leaves only this function, so run has to ask HasFatalFailure before it goes on. At x
    // = 1000 the tolerance is 0.05 + 0.1 = 0.15.
    static void expectSame(const Look& is, const Look& should)
    {
        ASSERT_EQ(is.glyphs.size(), should.glyphs.size());
        for (std::size_t i = 0; i < is.glyphs.size(); ++i) {
            ASSERT_EQ(is.glyphs[i].id, should.glyphs[i].id) << "glyph " << i;
            ASSERT_NEAR(is.glyphs[i].x, should.glyphs[i].x, roundingAt(should.glyphs[i].x))
                << "glyph " << i;
            ASSERT_NEAR(is.glyphs[i].y, should.glyphs[i].y, 0.01) << "glyph " << i;
        }
        ASSERT_EQ(is.lengths.size(), should.lengths.size());
        for (std::size_t i = 0; i < is.lengths.size(); ++i)
            ASSERT_NEAR(is.lengths[i], should.lengths[i], roundingAt(should.lengths[i]))
                << "length " << i;
    }

    // The caret goes the same way through both, and clicks put it in the same places.
    void expectSameCarets(xqTextDispStr& text, xqTextDispStr& whole)
    {
        for (const bool forward : {true, false}) {
            const std::size_t start = below(text.getCharCount() + 1);
            xqTextPosnBase a(&text, start), b(&whole, start);
            for (std::size_t step = 0; step < 25; ++step) {
                char32_t passedA = 0, passedB = 0;
                const auto stepped = [&](xqTextPosnBase& at, char32_t& passed) {
                    return forward ? at.nextCluster(0, true, &passed)
                                   : at.prevCluster(0, true, &passed);
                };
                ASSERT_EQ(stepped(a, passedA), stepped(b, passedB)) << forward << step;
                ASSERT_EQ(a.getIndex(), b.getIndex()) << forward << step;
                ASSERT_EQ(passedA, passedB) << forward << step;
            }
        }
        for (int click = 0; click < 30; ++click) {
            const xqMeasureRect box = whole.getDisplay()->getTextRect(true);
            // The extra 20 points are 10 on each side, so that clicks also fall beside the text.
            // For text 200 points wide, width is 220, and draws of 0, 500 and 999 land at -10, 100
            // and about 209.8 points from its left edge.
            const double width = box.getWidth().toUnits(MeasureUnit::point) + 20;
            const xqMeasurePoint point{
                box.x0() + points(static_cast<double>(below(1000)) * width / 1000 - 10),
                box.y0() + box.getHeight() / 2};
            xqTextPosnBase a(&text), b(&whole);
            ASSERT_EQ(a.setFromPoint(point), b.setFromPoint(point));
            xqMeasureRect caretA, caretB;
            // Both carets are measured in the whole line, to have one scale. About halfway between
            // two caret places rounding may pick either, so a different index passes when its
            // caret is as close to the click, within one point.
            ASSERT_TRUE(xqTextPosnBase(&whole, a.getIndex()).getCaretRect(caretA));
            ASSERT_TRUE(xqTextPosnBase(&whole, b.getIndex()).getCaretRect(caretB));
            const auto distanceOf = [&](const xqMeasureRect& caret) {
                return std::abs((caret.x0() - point.x).toUnits(MeasureUnit::point));
            };
            if (a.getIndex() != b.getIndex()) {
                ASSERT_NEAR(distanceOf(caretA), distanceOf(caretB), 1)
                    << a.getIndex() << ' ' << b.getIndex();
            }
        }
        // One pair of carets makes all these moves, so each move starts where the last one ended.
        for (const bool visual : {false, true}) {
            const std::size_t index = below(text.getCharCount() + 1);
            xqTextPosnBase a(&text, index), b(&whole, index);
            ASSERT_EQ(a.moveToLineEnd(visual), b.moveToLineEnd(visual));
            ASSERT_EQ(a.getIndex(), b.getIndex());
            ASSERT_EQ(a.moveToLineStart(visual), b.moveToLineStart(visual));
            ASSERT_EQ(a.getIndex(), b.getIndex());
            ASSERT_EQ(a.moveLineDown(), b.moveLineDown());
        }
        const std::size_t from = below(text.getCharCount()), to = from + below(300);
        std::vector<xqMeasureRect> rects, expected;
        text.getDisplay()->getSelectionRects(xqTextRange(&text, from, to), rects);
        whole.getDisplay()->getSelectionRects(xqTextRange(&whole, from, to), expected);
        // Text of both directions may be selected as several rectangles, which aren't compared.
        // Where the whole line has one, the pieces must yield one as well, not one each.
        if (expected.size() == 1) {
            ASSERT_EQ(rects.size(), 1u);
            for (const auto edge : {&xqMeasureRect::x0, &xqMeasureRect::x1}) {
                const double is = (rects[0].*edge)().toUnits(MeasureUnit::point);
                const double should = (expected[0].*edge)().toUnits(MeasureUnit::point);
                EXPECT_NEAR(is, should, roundingAt(should));
            }
        }
    }

    // createDisplay is called on the edited text just once, before the first edit; from then on
    // its display is read as the edits leave it. A piece that was wrongly kept therefore shows up
    // against the new copy. One more call of below anywhere changes all later draws of a seed.
    void run(unsigned seed, const std::vector<const char*>& words, std::size_t steps = 5)
    {
        random.seed(seed);
        const std::unique_ptr<xqTextDispStr> made = makeLine(true);
        xqTextDispStr& text = *made;
        write(text, someWords(words, 60)).createDisplay();
        mostPieces = pieceCount(text);
        for (std::size_t step = 0; step < steps && !HasFatalFailure(); ++step) {
            const std::size_t start
                = below(4) ? below(text.getCharCount() + 1) : text.getCharCount();
            std::string done = std::to_string(start);
            // Draws 0 to 2 type one to three words, 3 and 4 delete, 5 and 6 insert up to 59 words,
            // and 7 restyles. When restyles is false, a 7 edits nothing and the text is compared
            // as it stands.
            if (const std::size_t choice = below(8); choice < 3) {
                xqTextPosn(&text, start).insertText(someWords(words, 1 + below(3)));
            } else if (choice < 5) {
                // Two deletions in three take 1 to 3 characters, the others up to 200, which is
                // more than longestPiece. The range may run past the end of the text.
                xqTextRange(&text, start, start + 1 + below(below(3) ? 3 : 200)).deleteText();
                done += " deleted";
            } else if (choice < 7) {
                xqTextPosn(&text, start).insertText(someWords(words, below(60)));
            } else if (restyles) {
                xqTextAttr change;
                switch (below(3)) {
                case 0:
                    change.setWeight(below(2) ? 400 : 700);
                    break;
                case 1:
                    change.setColour({below(2) ? 200 : 0, 0, 0, 1});
                    break;
                default:
                    change.setSize(points(10 + below(2)));
                }
                xqTextRange(&text, start, start + below(below(2) ? 40 : 9999)).setTextAttr(change);
                done += " restyled";
            }
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step) + ": "
                + done + ", " + linesOf(text));
            const std::unique_ptr<xqTextDispStr> other = makeLine(false);
            xqTextDispStr& whole = *other;
            whole.setServices(text.getServices());
            whole.setLegacy(legacy);
            whole.assign(text);
            whole.createDisplay();
            mostPieces = std::max(mostPieces, pieceCount(text));
            expectSame(lookOf(text), lookOf(whole));
            // Carets are tried only when the looks agree. An empty text is left out because
            // expectSameCarets draws below its character count, which must not be zero.
            if (!HasFatalFailure() && text.getCharCount() > 0)
                expectSameCarets(text, whole);
        }
    }

    std::mt19937 random;
    std::size_t cells = 0;
    bool isRegion = false; // which grows with its text
    bool restyles = false;
    // The maximum over the first layout and all steps of the latest run, not over the whole test.
    std::size_t mostPieces = 0;
};

TEST_F(LinePieces, LookLikeOneLine)
{
    const unsigned rounds
        = std::getenv("TEXT_EDIT_ROUNDS") ? std::atoi(std::getenv("TEXT_EDIT_ROUNDS")) : 1;
    // Positions in this list matter: the conditions below take 2 for the right-to-left language
    // and 3 for the mixed one. The last list has no spaces, and is still expected to be cut.
    const std::vector<std::vector<const char*>> languages{
        {"word ", "in ", "a ", "(see ", "below) ", "1.5 ", "Łódź ", "e\u0301te\u0301 ", "§ ", "  "},
        {"слово ", "и ", "(змей ", "верёвке) ", "12 ", "word "},
        {"كلمة ", "على ", "خيط ", "12 ", "(لا ", "نعم) ", "بِسْمِ "},
        {"word ", "מילה ", "خيط ", "12 ", "in ", "a ", "(see ", "below) ", "קו) "},
        {"कमल ", "क्षत्रिय ", "हिन्दी ", "१२ "},
        {"日本語の", "文字、", "漢字", "カタカナ", "한국어"},
        {"unbroken", "Text", "12"},
    };
    // One round makes 14 seeds. Seeds 0 and 7 both use language 0, but differ in legacy and, as 7
    // is odd, in restyles; so each language runs both with and without restyling.
    for (unsigned seed = 0; seed < 2 * rounds * languages.size(); ++seed) {
        const std::size_t language = seed % languages.size();
        legacy.setAll(
            seed / languages.size() % 2 ? 0 : -1); // fields of documents, and of XFA forms
        for (const auto direction : {xqTextAttr::leftToRight, xqTextAttr::rightToLeft}) {
            // True for language 2 in a left-to-right paragraph and for the others in a
            // right-to-left one. Only languages 0 and 3 run both ways; when 0 goes against the
            // paragraph, and whenever 3 runs, the looks must agree but no cut is demanded.
            const bool goesAgainstIt = (language == 2) != (direction == xqTextAttr::rightToLeft);
            const bool isMixed = language == 3;
            if (goesAgainstIt && language > 0 && !isMixed)
                continue;
            attr.setEnum(xqTextAttr::ParagraphDirection, direction);
            attr.setHorizontalAlign(std::array{Align::left, Align::center, Align::right}[seed % 3]);
            restyles = seed % 2;
            isRegion = seed / 2 % 2;
            run(seed, languages[language]);
            if (HasFailure())
                return;
            if (!goesAgainstIt && !isMixed) {
                EXPECT_GT(mostPieces, 1u) << seed;
            }
        }
    }
}

// Some of these are cut, and others are left whole.
TEST_F(LinePieces, AreOnlyMadeWhereNobodySeesThem)
{
    const std::vector<const char*> plain{"word ", "in ", "a ", "(see ", "below) ", "1.5 "};
    struct Case {
        const char* name;
        std::function<void()> prepare;
        std::vector<const char*> words;
        bool isCut;
    };
    const std::vector<Case> cases{
        {"password",
            [&] {
                attr.setFlag(xqTextAttr::MaskChars, true);
                attr.setEnum(xqTextAttr::MaskChar, U'*');
            },
            {"word", "слово", " ", "e\u0301"}, true},
        {"bullets", [&] { attr.setEnum(xqTextAttr::MaskChar, U'•'); }, {"word", "מילה", " "}, true},
        {"justified", [&] { attr.setHorizontalAlign(Align::justify); }, plain, false},
        {"justified to the end", [&] { attr.setHorizontalAlign(Align::justifyAll); }, plain, false},
        {"spaced", [&] { attr.setMeasure(xqTextAttr::LetterSpacing, points(1)); }, plain, false},
        {"underlined", [&] { attr.setUnderline(TextLineCode::single); }, plain, false},
        {"indented",
            [&] {
                attr.setMeasure(xqTextAttr::MarginLeft, points(9));
                attr.setMeasure(xqTextAttr::TextIndent, points(5));
            },
            plain, true},
        {"with tabs", [] {}, {"word ", "in\t", "a ", "see "}, false},
        {"with breaks", [] {}, {"word ", "in\n", "a ", "see\u2029"}, false},
        {"in cells", [&] { cells = 20; }, plain, false},
    };
    // The cases change attr and cells, which outlive them, so both are put back before each
    // prepare; else the mask of the first case would carry over into the next.
    const xqTextAttr before = attr;
    for (const Case& c : cases) {
        for (unsigned seed = 0; seed < 2; ++seed) {
            SCOPED_TRACE(c.name);
            legacy.setAll(seed ? -1 : 1);
            attr = before;
            cells = 0;
            c.prepare();
            run(seed, c.words, 6);
            if (HasFailure())
                return;
            // Seed 0 has other legacy bits and only compares looks. As mostPieces is a maximum, a
            // false isCut demands that the line was in one piece after every step of the run.
            if (seed == 1) {
                EXPECT_EQ(mostPieces > 1, c.isCut);
            }
        }
    }
}

}
