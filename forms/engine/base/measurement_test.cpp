/*
 * Pins down how lengths are read, written, converted and compared, and how the rectangles, points
 * and angles that use them behave. Where rounding matters the expected values are raw steps: an
 * inch is 72000 steps in the family of inches and points and 635000 in the metric one. Comparing
 * two lengths converts the right one first, so equality says nothing about the unit; tests that
 * care about it ask getUnit or getValue as well.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/geometry.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

constexpr auto inch = MeasureUnit::inch;
constexpr auto point = MeasureUnit::point;
constexpr auto millimetre = MeasureUnit::millimetre;
constexpr std::int64_t largest = std::numeric_limits<std::int64_t>::max();

// Rounds to whole steps, so 0.25 becomes exactly 18000 and comparisons don't depend on
// floating-point noise.
xqMeasurement inches(double value)
{
    return xqMeasurement::of(value, inch);
}

// Gives the first message id of the xqExFull that the action raises, or 0 when it returns
// normally. An exception of another type passes through to the test framework.
template <class Action> std::uint16_t errorCodeOf(Action action)
{
    try {
        action();
    } catch (const xqExFull& error) {
        return error.getFirstMessageId();
    }
    return 0;
}

}

TEST(Measurement, ReadsWhatPeopleWrite)
{
    // Steps follow from the family: 10 mm is 10 * 25000, and 2 picas are 24 points or 24000. A
    // reciprocal divides an inch, so "6/in" is 72000 / 6 = 12000, while "6/inch" is held in
    // millionths and 1000000 / 6 is cut to 166666. An unknown unit still leaves the number as
    // inches, but the result is false.
    const struct {
        const char* text;
        MeasureUnit unit;
        std::int64_t steps;
        bool isUnderstood = true;
    } cases[] = {
        {"1.5in", inch, 108000},
        {" + .5 IN ", inch, 36000},
        {"10 mm", millimetre, 250000},
        {"-12pt", point, -12000},
        {"2 picas", MeasureUnit::pica, 24000},
        {"3 millipoints", MeasureUnit::millipoint, 3},
        {"12 points", point, 12000},
        {"about 2.5 centimeters", MeasureUnit::centimetre, 625000},
        {"7", inch, 504000},
        {"0.123456789in", inch, 8889},
        {"6/in", inch, 12000},
        {"6/inch", MeasureUnit::microInch, 166666},
        {"0/inch", MeasureUnit::microInch, 0, false},
        {"5 furlongs", inch, 360000, false},
        {"", inch, 0},
        {"99999999999999999999in", inch, largest},
        {"9000000000000000000in", inch, largest}, // the digits fit, the steps don't
        {"-9000000000000000000 inches", inch, largest, false},
    };
    for (const auto& [text, unit, steps, isUnderstood] : cases) {
        xqMeasurement length;
        EXPECT_EQ(length.parse(text), isUnderstood) << text;
        EXPECT_EQ(length.getUnit(), unit) << text;
        EXPECT_EQ(length.getValue(), steps) << text;
    }
    EXPECT_EQ(xqMeasurement("3", point).getValue(), 3000);
    EXPECT_EQ(xqMeasurement("4", inch, true), inches(0.25));
}

TEST(Measurement, StrictParserTellsPercentagesAndUnknownUnits)
{
    // Folds the flag and the record into one optional, so refused text equals nullopt. With the
    // unit none the value stays the number as read: "2em" gives 2, whereas "2 Pt" gives 2000
    // steps.
    const auto parse = [](const char* text, bool allowsPercent = true, bool allowsNegative = true) {
        MeasurementParseRecord record;
        const bool isRead = ParseMeasurementText(
            record, text, MeasureUnit::none, allowsNegative, false, allowsPercent);
        return isRead ? std::optional(std::pair(record.unit, record.value)) : std::nullopt;
    };
    EXPECT_EQ(parse("12%"), std::pair(MeasureUnit::none, std::int64_t{12}));
    EXPECT_EQ(parse("-12 %"), std::pair(MeasureUnit::none, std::int64_t{-12}));
    EXPECT_EQ(parse("2em"), std::pair(MeasureUnit::none, std::int64_t{2}));
    EXPECT_EQ(parse("2 Pt"), std::pair(point, std::int64_t{2000}));
    EXPECT_EQ(parse("12%", false), std::nullopt);
    EXPECT_EQ(parse("-1in", true, false), std::nullopt);
    for (const char* malformed : {"", " ", "-", ".", ". 5", "1.5in2", "1 2", "1//in", "--1", "in"})
        EXPECT_EQ(parse(malformed), std::nullopt) << malformed;
}

TEST(Measurement, WritesShortestText)
{
    // Trailing zeros are dropped after rounding: 71999 / 72000 is 0.99999, which two decimals turn
    // into 1.00 and then "1in". A reciprocal divides the other way, 72000 / 12000 = 6, and a zero
    // length is written as 0 instead of being divided by.
    const struct {
        xqMeasurement length;
        const char* text;
        std::int32_t decimals = 8;
        bool isReciprocal = false;
    } cases[] = {
        {{inch, 108000}, "1.5in"},
        {{inch, -36000}, "-0.5in"},
        {{inch, 1}, "0.000014in"},
        {{inch, 1}, "0in", 2},
        {{inch, 71999}, "1in", 2},
        {{point, 12000}, "12pt"},
        {{millimetre, 0}, "0mm"},
        {{millimetre, 635000}, "25.4mm"},
        {{MeasureUnit::centimetre, 635000}, "2.54cm"},
        {{MeasureUnit::pica, 18000}, "1.5pc"},
        {{MeasureUnit::millipoint, 7}, "7mp"},
        {{MeasureUnit::none, 42}, "42"},
        {{inch, 12000}, "6/in", 8, true},
        {{inch, 0}, "0/in", 8, true},
    };
    for (const auto& [length, text, decimals, isReciprocal] : cases)
        EXPECT_EQ(length.format(decimals, isReciprocal), text);
    EXPECT_EQ(
        errorCodeOf([] { xqMeasurement(MeasureUnit(7), 1).toString(); }), EngineError::unknownUnit);

    // Text that is already well formed keeps its spelling, even the trailing zero. A missing unit
    // makes it be written anew, and a negative length becomes "0" where negatives aren't allowed.
    EXPECT_EQ(NormalizeMeasurementText("1.50 in", true), "1.50 in");
    EXPECT_EQ(NormalizeMeasurementText("1.50", true), "1.5in");
    EXPECT_EQ(NormalizeMeasurementText("-1in", false), "0");
    EXPECT_EQ(NormalizeMeasurementText("1-in", true), "-1in");
    EXPECT_EQ(NormalizeMeasurementText("about 3pt", true), "3pt");
}

TEST(Measurement, ResultsKeepTheLeftUnit)
{
    // 25000 steps of 1/25000 mm, so one millimetre.
    const xqMeasurement quarter(millimetre, 25000);
    EXPECT_EQ(inches(1), xqMeasurement(point, 72000));
    EXPECT_EQ(inches(1), xqMeasurement(millimetre, 635000));
    EXPECT_EQ(xqMeasurement(millimetre, 635000), inches(1));
    // A millimetre is 72000 / 25.4 = 2834.6 inch steps, rounded to 2835 before it is added. With
    // the millimetre on the left, the inch converts to exactly 635000.
    EXPECT_EQ((inches(1) + quarter).getValue(), 72000 + 2835);
    EXPECT_EQ((quarter - inches(1)).getUnit(), millimetre);
    EXPECT_EQ((quarter - inches(1)).getValue(), 25000 - 635000);
    EXPECT_EQ(ConvertMeasurementValue(MeasureUnit::microInch, inch, -1), -14);
    // 5 * -0.5 is -2.5, and half a step goes away from zero.
    EXPECT_EQ(ScaleMeasurement({inch, 5}, -0.5).getValue(), -3);
    EXPECT_EQ(ScaleMeasurementByRatio({inch, 100}, 30, 40).getValue(), 75);
    EXPECT_EQ(ScaleMeasurementByRatio({inch, 10}, 1, 3).getValue(), 3);
    // Results that don't fit in 64 bits stop at the largest value instead of wrapping. Going from
    // inches to metric steps multiplies by 635000 / 72000, so the largest value can't fit.
    EXPECT_EQ((xqMeasurement(millimetre, largest) + inches(1)).getValue(), largest);
    EXPECT_EQ(xqMeasurement(inch, largest).getValueIn(millimetre), largest);
    EXPECT_EQ(
        errorCodeOf([&] { quarter.getValueIn(MeasureUnit::none); }), EngineError::unknownUnit);

    // Flooring goes down, not towards zero: -0.4 becomes -1, while the nearest line is 0. A value
    // on the grid stays there.
    for (const auto& [value, floored, rounded] : std::initializer_list<std::array<double, 3>>{
             {0.6, 0, 1}, {0.4, 0, 0}, {-0.6, -1, -1}, {2, 2, 2}, {-0.4, -1, 0}}) {
        xqMeasurement down = inches(value);
        down.floorToMultiple(inches(1));
        EXPECT_EQ(down, inches(floored)) << value;
        xqMeasurement nearest = inches(value);
        nearest.roundToMultiple(inches(1));
        EXPECT_EQ(nearest, inches(rounded)) << value;
    }
}

TEST(Measurement, UnitsAreKnownByTheirNames)
{
    EXPECT_EQ(GetUnitCodeFromName("points", inch), point);
    EXPECT_EQ(GetUnitCodeFromName("MM", inch), millimetre);
    // An empty name means inches whatever the default is; the default is for names that aren't
    // known.
    EXPECT_EQ(GetUnitCodeFromName("", MeasureUnit::none), inch);
    EXPECT_EQ(GetUnitCodeFromName("ells", point), point);
}

TEST(Geometry, EdgesAreSorted)
{
    xqMeasureRect rect(inches(2), inches(1), inches(1), inches(3));
    EXPECT_EQ(rect.getTopLeft(), (xqMeasurePoint{inches(1), inches(1)}));
    EXPECT_EQ(rect.getBottomRight(), (xqMeasurePoint{inches(2), inches(3)}));
    // With true the bottom edge stays at 3 and the top moves to 3 - 0.5.
    rect.setHeight(inches(0.5), true);
    EXPECT_EQ(rect.y0(), inches(2.5));
    // The left edge stays at 1 and the other lands at 1 - 3 = -2, so the two change places to keep
    // x0 the smaller.
    rect.setWidth(inches(-3));
    EXPECT_EQ(rect.x0(), inches(-2));
    EXPECT_EQ(rect.x1(), inches(1));
    rect.setTopLeft({inches(5), inches(0)});
    EXPECT_EQ(rect, xqMeasureRect(inches(1), inches(0), inches(5), inches(3)));
}

TEST(Geometry, BoxesMeetAndJoin)
{
    const auto box = [](double x0, double y0, double x1, double y1) {
        return xqMeasureRect(inches(x0), inches(y0), inches(x1), inches(y1));
    };
    const xqMeasureRect a = box(0, 0, 2, 2);
    const xqMeasureRect touching = box(2, 0, 3, 2);
    // Boxes that share just an edge count both as intersecting and as apart, so neither test is
    // the negation of the other. Their intersection is a box without width.
    EXPECT_TRUE(a.intersects(touching));
    EXPECT_TRUE(a.isApart(touching));
    EXPECT_EQ(IntersectRects(a, touching), box(2, 0, 2, 2));
    EXPECT_EQ(IntersectRects(a, box(1, 1, 3, 3)), box(1, 1, 2, 2));
    EXPECT_EQ(IntersectRects(a, box(3, 1, 4, 3)), xqMeasureRect());
    EXPECT_EQ(UnionRects(a, box(3, 1, 4, 3)), box(0, 0, 4, 3));
    EXPECT_TRUE(a.containsRect(box(1, 0, 2, 1)));
    EXPECT_FALSE(a.containsRect(box(1, 0, 3, 1)));
    EXPECT_TRUE(box(1, 0, 1, 5).isEmpty());
    EXPECT_EQ(OffsetRectBack(OffsetRect(a, {inches(1), inches(2)}), {inches(1), inches(1)}),
        box(0, 1, 2, 3));
}

TEST(Geometry, QuarterTurnsAreExact)
{
    const xqMeasurePoint origin;
    const xqMeasurePoint right{xqMeasurement(point, 72000), inches(0)};
    // A turn of 90 degrees takes (1, 0) to (0, -1). Angles are whole degrees, so 90.4 turns like
    // 90, and 45 gives 72000 * 0.70711 = 50912 after rounding.
    for (const auto& [degrees, x, y] :
        std::initializer_list<std::array<double, 3>>{{90, 0, -72000}, {90.4, 0, -72000},
            {180, -72000, 0}, {270, 0, 72000}, {45, 50912, -50912}, {360, 72000, 0}}) {
        const xqMeasurePoint turned = RotatePoint(right, origin, xqAngle(degrees));
        EXPECT_EQ(turned.x.getValue(), x) << degrees;
        EXPECT_EQ(turned.y.getValue(), y) << degrees;
        EXPECT_EQ(turned.x.getUnit(), inch);
    }
    // 0.4 rounds to no turn, and the point keeps its own unit; the full turn above still gives
    // inches.
    EXPECT_EQ(RotatePoint(right, origin, xqAngle(0.4)).x.getUnit(), point);
    // Seen from the centre the point is at (0, -1), which turns to (-1, 0); adding the centre
    // gives (0, 1).
    EXPECT_EQ(RotatePoint(right, {inches(1), inches(1)}, xqAngle(90)),
        (xqMeasurePoint{inches(0), inches(1)}));

    xqMeasureRect rect(inches(0), inches(0), inches(2), inches(1));
    rect.rotate(origin, xqAngle(90));
    EXPECT_EQ(rect, xqMeasureRect(inches(0), inches(-2), inches(1), inches(0)));
}

TEST(Geometry, AnglesStayWithinATurn)
{
    // A sum of exactly 360 stays 360 and isn't folded to 0; beyond that a turn is taken off, and
    // below 0 one is added.
    EXPECT_EQ((xqAngle(200) + xqAngle(160)).getDegrees(), 360);
    EXPECT_EQ((xqAngle(200) + xqAngle(170)).getDegrees(), 10);
    EXPECT_EQ((xqAngle(10) - xqAngle(20)).getDegrees(), 350);
    EXPECT_EQ(xqAngle(89.5).getDegrees(), 90);
    EXPECT_EQ(xqAngle(89.499).getDegrees(), 89);
    EXPECT_EQ(xqAngle(360.0005), xqAngle(360));
    // The range is checked before rounding, as -0.001 would otherwise pass for 0. The upper bound
    // has a small tolerance that lets 360.0005 through but not 360.001.
    for (const double outside : {-0.001, 360.001, 361.0, std::nan("")})
        EXPECT_EQ(errorCodeOf([&] { xqAngle angle(outside); }), EngineError::invalidAngle)
            << outside;
}
