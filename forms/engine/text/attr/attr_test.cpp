/*
 * Checks the parsing and writing of measures, shifts and tab lists, and then the set operations on
 * text attributes. The first tests need no services, while those on TextAttrTest take a pool and a
 * font service from the fixture. One table of setters drives every attribute through the same
 * comparisons, merges and resets, and later tests look at fonts, shared graphics and relative
 * values. Several expected numbers depend on the metrics and names of fonts that the service must
 * find.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/fonts/testing.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/model/stream.h"

#include <functional>

namespace {

using Kind = xqTextMeasure::Kind;

xqMeasurement points(double value)
{
    return xqMeasurement::of(value, MeasureUnit::point);
}

TEST(TextMeasure, ReadsLengthsAndRatios)
{
    // A bare number takes its unit from the allowed kind: 1.5 is 1.5em where only em is allowed
    // and 1.5% for percent. With every kind allowed it is ambiguous and so invalid. Lengths such
    // as 12pt are read even where em is asked for.
    constexpr Kind any = xqTextMeasure::anyKind;
    for (const auto& [text, allowed, expected] : {std::tuple{"12pt", Kind::em, "12pt"},
             {"1.5EM ", any, "1.5em"}, {"-0.25em", any, "-0.25em"}, {"50%", any, "50%"},
             {"1.5", Kind::em, "1.5em"}, {"1.5", Kind::percent, "1.5%"}, {"1.5", any, "invalid"},
             {"2ems", any, "invalid"}, {"", any, "invalid"}}) {
        const xqTextMeasure measure(text, allowed);
        EXPECT_EQ(
            measure.kind == Kind::invalid ? "invalid" : FormatTextMeasure(measure, 3), expected)
            << text;
    }
    double ratio = 0;
    EXPECT_TRUE(ParsePercent("150% ", ratio, false));
    EXPECT_FALSE(ParsePercent("-1", ratio, false));
    // The refused "-1" must leave the ratio at the 1.5 of the call before, or this wouldn't give
    // 150%.
    EXPECT_EQ(FormatPercent(ratio), "150%");
}

TEST(TextValue, ReadsWritesAndResolvesShifts)
{
    // The last column is for a size of 10pt and counts downwards, so the signs turn round: 10% up
    // is -1.0, and a written -2pt is 2.0.
    for (const auto& [text, written, shift] :
        {std::tuple{" SUPER ", "super", -3.1}, {"sub", "sub", 1.5}, {"10%", "10.00%", -1.0},
            {"-2pt", "-2pt", 2.0}, {"baseline", "baseline", 0.0}}) {
        xqTextValue value;
        value.parseBaselineShift(text);
        EXPECT_EQ(value.formatBaselineShift(), written);
        EXPECT_EQ(value.resolveBaselineShift({}, points(10)), points(shift)) << text;
        EXPECT_EQ(value.isDownward(), shift > 0);
    }
    xqTextValue twice;
    twice.parseBaselineShift("super");
    twice.level = 2;
    xqMeasurement size = points(10);
    // Each level works on the size of the one before. The first raises by 3.1 and shrinks 10 to
    // 6.6; the second raises by 0.31 * 6.6 = 2.046, which makes 5.146, and shrinks 6.6 to 4.356.
    EXPECT_EQ(twice.resolveBaselineShift({}, points(10), &size), points(-5.146));
    EXPECT_EQ(size, points(4.356));
    EXPECT_EQ(xqTextValue(points(0)), xqTextValue());
}

TEST(TabList, ReadsAndWritesSpecifications)
{
    // Stops come out sorted by position, and of two at the same place the later wins, as 144pt is
    // 2in. An alignment holds for one stop, and the next falls back to "after". Unknown words, a
    // stop at 0 and an unclosed quote are passed over, while stray or misplaced brackets refuse
    // the whole list.
    for (const auto& [specification, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {"CENTER 2in left 1in", "left 1in center 2in"},
            {"center 2in left 144pt", "left 144pt"},
            {"interval 0.25in nonsense right 0in 3cm", "interval after 0.25in after 3cm"},
            {"decimal leader(rule(dashed 2) page 3pt) 1.5in",
                "decimal leader (rule (dashed 2pt) page 3pt) 1.5in"},
            {"leader(rule(wavy -1pt)) 1in", "after leader (rule (solid 1pt) none) 1in"},
            {R"(leader(useContent("a\\ ('\"")) 1in left 2in)",
                R"(after leader (use-content ('a\\ (\'"') none) 1in left 2in)"},
            {"leader(use-content) 1in", "after leader (use-content (' ') none) 1in"},
            {"left (2in) 1in 'open", "left 1in"},
            {"(left) 1in", "refused"},
            {"left 1in)", "refused"},
            {"leader(dots)(page) 1in", "refused"},
        }) {
        xqTextTabList list, again;
        const bool isRead = list.parse(xqString(specification), true, false);
        EXPECT_EQ(isRead ? list.toString(true) : "refused", expected) << specification;
        // What is written must read back to the same text, also for the list that a refused text
        // leaves behind.
        EXPECT_TRUE(again.parse(list.toString(true), true, false));
        EXPECT_EQ(again.toString(true), list.toString(true));
    }

    xqTextTabList list;
    EXPECT_TRUE(list.parse("decimal leader(rule(dashed 2) page 3pt) 1.5in", false, true));
    // With false as the second argument the stop is kept but its leader isn't.
    EXPECT_EQ(list.getStops()[0].getLeader(), nullptr);
    EXPECT_TRUE(list.hasDefaultStops());
    xqString deep;
    // A reader that called itself for each open bracket could run out of stack at this depth.
    for (int level = 0; level < 100000; ++level)
        deep.append("a(");
    EXPECT_TRUE(list.parse(deep, true, false));
}

TEST(TabList, FindsTheNextStop)
{
    xqTextTabList list;
    xqTextTab stop(points(50), TabAlignment::right);
    list.addStop(stop);
    // The list holds its own copy, so a leader given to the stop afterwards doesn't reach it.
    stop.setLeaderKind(xqTextTab::Leader::Kind::dots);
    EXPECT_FALSE(list.hasLeaders(true));
    // Default stops lie 36pt apart but begin only after the last stop that was set. From -5 the
    // next is therefore 50 and not 36, and from 50 it is 72.
    for (const auto& [from, to] : {std::pair{-5, 50}, {50, 72}, {72, 108}})
        EXPECT_EQ(list.nextStop(points(from)).getPosition(), points(to));
    EXPECT_EQ(list.stopAt(3), xqTextTab(points(108), TabAlignment::after));
    list.clearDefaultStop(true);
    // Without default stops nothing follows 50, and the answer is an empty tab. The distance of 36
    // can still be asked for.
    EXPECT_EQ(list.nextStop(points(50)), xqTextTab());
    EXPECT_EQ(list.getDefaultStop().getPosition(), points(36));
}

// A new pool is made for each test, while the font service is the one of the base class.
class TextAttrTest : public FontServiceTest {
protected:
    xqGfxAttrPool pool;
    const xqTextServicePair services{&pool, &service};
};

// Each attribute by itself, through every operation on sets.
TEST_F(TextAttrTest, EveryAttributeIsComparedMergedAndDropped)
{
    using Set = std::function<void(xqTextAttr&, unsigned)>;
    using A = xqTextAttr;
    // Each entry sets one attribute to a value made from n, and tells whether it belongs to
    // paragraphs. The values for 1 and 3 must differ, or the comparisons below prove nothing.
    std::vector<std::pair<Set, bool>> setters = {
        {[](A& a, unsigned n) { a.setTypeface(n == 1 ? "One" : "Other"); }, false},
        {[](A& a, unsigned n) { a.setSize(points(n)); }, false},
        {[](A& a, unsigned n) { a.setWeight(n); }, false},
        {[](A& a, unsigned n) { a.setItalic(n == 1); }, false},
        {[](A& a, unsigned n) { a.setHorizontalScale(n); }, false},
        {[](A& a, unsigned n) { a.setVerticalScale(n); }, false},
        {[](A& a, unsigned n) {
             a.setColour({n, 0, 0, 9});
         },
            false},
        {[](A& a, unsigned n) {
             a.setBackgroundColour({n, 0, 0, 9});
         },
            false},
        {[](A& a, unsigned n) { a.setUnderline(n); }, false},
        {[](A& a, unsigned n) { a.setOverline(n); }, false},
        {[](A& a, unsigned n) { a.setLineThrough(n); }, false},
        {[](A& a, unsigned n) { a.setStyle(static_cast<std::int32_t>(n)); }, false},
        {[](A& a, unsigned n) { a.setShadeValue(n); }, false},
        {[](A& a, unsigned n) { a.setShadeScale(n); }, false},
        {[](A& a, unsigned n) { a.setLocale(n == 1 ? "de" : "fr"); }, false},
        {[](A& a, unsigned n) { a.setBaselineShift(points(n)); }, false},
        {[](A& a, unsigned n) { a.setVerticalAlign(A::VerticalAlign{n}); }, true},
        {[](A& a, unsigned n) { a.setHorizontalAlign(A::HorizontalAlign{n}); }, true},
        {[](A& a, unsigned n) {
             xqTextTabList tabs;
             tabs.addStop(xqTextTab(points(n)));
             a.setTabs(tabs);
         },
            true},
    };
    // Relies on the ids following each other without gaps. The id is captured by value, since the
    // setter runs after the loop has ended.
    for (int id = A::LineHeight; id <= A::ExtraSpacing; ++id)
        setters.emplace_back(
            [=](A& a, unsigned n) { a.setMeasure(A::MeasureId(id), points(n)); }, id < 7);
    for (int id = A::RadixChar; id <= A::Widows; ++id) {
        // These positions repeat the enum ranges of Sets::paragraph(), so a new id in the middle
        // shifts both.
        setters.emplace_back([=](A& a, unsigned n) { a.setEnum(A::EnumId(id), n); },
            id == 0 || id == 4 || id == 5 || id >= 8);
    }
    for (int id = A::BackgroundFlag; id <= A::HyphenExcludeAllCaps; ++id)
        setters.emplace_back([=](A& a, unsigned n) { a.setFlag(A::FlagId(id), n == 1); }, id >= 4);

    int index = 0;
    for (const auto& [set, isOfParagraph] : setters) {
        SCOPED_TRACE(index++);
        A one, other, changes;
        set(one, 1);
        set(other, 3);
        EXPECT_TRUE(one.notEquals(other) && one.differsFrom(other) && !one.lacksAnyOf(other));
        EXPECT_TRUE(A().lacksAnyOf(one) && !A(true).lacksAnyOf(one));
        EXPECT_EQ(one.hasParagraphAttrs(), isOfParagraph);
        // Runs an operation on a fresh copy, so that no check sees the result of the one before.
        const auto after = [&](auto operation) {
            A result = one;
            operation(result);
            return result;
        };
        EXPECT_EQ(after([&](A& a) { a.applyChanges(other, &changes); }), other);
        // The only attribute differs, so the recorded changes are the whole of the other set.
        EXPECT_EQ(changes, other);
        EXPECT_EQ(after([&](A& a) { a.inheritFrom(other); }), one);
        // Only equal values are subtracted: taking 3 from 1 leaves 1, and taking 1 from 1 leaves
        // nothing.
        EXPECT_EQ(after([&](A& a) { a.subtract(other); }), one);
        EXPECT_EQ(after([&](A& a) { a.subtract(one); }), A());
        EXPECT_EQ(after([&](A& a) { a.intersectWith(other); }), A());
        EXPECT_EQ(after([&](A& a) { a.reset(true); }).isEmpty(), !isOfParagraph);
        EXPECT_EQ(after([&](A& a) { a.reset(false); }).isEmpty(), isOfParagraph);
        EXPECT_EQ(A(one, services), one);
    }
}

TEST_F(TextAttrTest, FindsItsFontAndSharesItsGraphics)
{
    xqTextAttr attr(xqTextAttr(true), services);
    ASSERT_TRUE(attr.getFontInstance());
    EXPECT_TRUE(attr.isComplete());
    xqTextAttr copy = attr;
    // The same address means that the graphics are shared. The copy gets its own only when it is
    // written to.
    EXPECT_EQ(&copy.getGfxTextAttr(), &attr.getGfxTextAttr());
    copy.setUnderline(TextLineCode::single);
    EXPECT_NE(&copy.getGfxTextAttr(), &attr.getGfxTextAttr());
    // Taking the services away doesn't take the font that was already found.
    EXPECT_EQ(xqTextAttr(attr, {}).getFontInstance(), attr.getFontInstance());

    service.setFlag(xqFontService::interactive, true);
    attr.setTypeface("Unheard Of");
    attr.setWeight(750);
    // The name that was asked for is kept while another font stands in, and is cleared once a
    // typeface is found.
    EXPECT_EQ(attr.getSubstitutedTypeface(), "Unheard Of");
    EXPECT_TRUE(attr.getFontInstance().isBold());
    attr.setTypeface("DejaVu Serif");
    EXPECT_EQ(attr.getSubstitutedTypeface(), "");
    EXPECT_EQ(errorOf([&] { attr.setEncoding("unheard of"); }), FontError::unknownEncoding);
    // The failed encoding leaves the attribute without a font, and not with the earlier one.
    EXPECT_FALSE(attr.getFontInstance());

    // A text that gets its services late finds its fonts then.
    xqTextStream stream("abc");
    stream.setTextAttr(0, 3, xqTextAttr(true));
    stream.setServices(services);
    EXPECT_TRUE(xqTextPosnBase(&stream).getAttrAt()->getFontInstance());
}

TEST_F(TextAttrTest, TakesOnlyWhatDiffersOrIsLacking)
{
    const xqTextAttr whole(xqTextAttr(true), services);
    // The changes start out full, to show that applyChanges() empties them first.
    xqTextAttr target = whole, source, changes = whole;
    source.setSize(whole.getSize());
    source.setWeight(750);
    source.setEncoding("unheard of"); // which travels only with a whole font
    target.applyChanges(source, &changes);
    ASSERT_TRUE(target.getFontInstance());
    EXPECT_TRUE(target.getFontInstance().isBold());
    // The source has no graphics, so nothing was written to them and they are still shared.
    EXPECT_EQ(&target.getGfxTextAttr(), &whole.getGfxTextAttr());
    xqTextAttr expected;
    expected.setWeight(750);
    EXPECT_EQ(changes, expected);

    xqTextAttr named, empty;
    named.setTypeface("DejaVu Serif");
    named.inheritFrom(whole);
    EXPECT_EQ(named.getTypeface(), "DejaVu Serif");
    EXPECT_EQ(named.getSize(), whole.getSize());
    // A typeface of its own keeps it from taking the whole font. It gets the other parts and the
    // service, and looks for a font of its own.
    EXPECT_TRUE(named.getFontInstance() && named.getFontInstance() != whole.getFontInstance());
    empty.inheritFrom(whole);
    EXPECT_EQ(empty, whole);
}

TEST_F(TextAttrTest, ResolvesWhatIsRelative)
{
    xqTextAttr attr(xqTextAttr(true), services);
    attr.setFontParts("Liberation Mono", points(10), 0, 0);
    // Nothing is relative yet, and so there is no copy.
    EXPECT_FALSE(attr.makeResolvedCopy(nullptr));
    xqTextValue shift;
    shift.parseBaselineShift("sub");
    attr.setBaselineShift(shift);
    attr.setMeasure(xqTextAttr::MarginLeft, {Kind::em, 2});
    attr.setMeasure(xqTextAttr::WordSpacing, {Kind::percent, 0.5});
    attr.setMeasure(xqTextAttr::LineHeight, points(-1));
    // A negative line height isn't taken.
    EXPECT_FALSE(attr.hasMeasure(xqTextAttr::LineHeight));

    const xqRef resolved = attr.makeResolvedCopy(nullptr);
    // The subscript shrinks the font to 0.66 * 10 = 6.6, while the shift of 1.5 is worked out from
    // the full 10. An em is then 6.6, so the margin of 2em is 13.2.
    EXPECT_EQ(resolved->getFontInstance().getSize(), points(6.6));
    EXPECT_EQ(resolved->getBaselineShift(), points(1.5));
    EXPECT_EQ(resolved->getMeasure(xqTextAttr::MarginLeft), points(13.2));
    // Half the width of a space: 0.6 of 6.6 is 3.96 in this fixed-width font, and half of that is
    // 1.98.
    EXPECT_NEAR(resolved->getMeasure(xqTextAttr::WordSpacing).length.toUnits(MeasureUnit::point),
        1.98, 0.01);
    EXPECT_EQ(*resolved->getResolvedFrom(), attr);
    const xqTextLegacy old = xqTextLegacy::forVersion(207);
    EXPECT_TRUE(attr.makeResolvedCopy(&old)->getMeasure(xqTextAttr::WordSpacing).isZero());
    attr.setLocale("de_DE");
    EXPECT_EQ(attr.getDecimalChar(), U',');
}

}
