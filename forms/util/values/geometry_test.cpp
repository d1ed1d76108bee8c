/*
 * Pins down edge cases of the small value types: rectangles that only touch, numbers beyond the
 * fixed range, rounding between colour depths, and a byte buffer that is full. Colours are checked
 * through conversion, comparison, reading from arrays and writing as operators. Expected values
 * are exact, so a change in rounding shows up here.
 */
#include "forms/util/values/byte_buffer.h"
#include "forms/util/values/color_spec.h"
#include "forms/util/values/double_rect.h"
#include "forms/util/values/geometry.h"

#include "pellumo/api/cos.h"
#include "pellumo/testing/host_test.h"

namespace {

using GeometryTest = pellumo::HostTest;

ColorSpec cmyk(Fixed c, Fixed m, Fixed y, Fixed k)
{
    return {ColorSpec::cmyk, {c, m, y, k}};
}

// Takes the colour by value, so the constants of a test stay as they are.
ColorSpec in(ColorSpec::Space space, ColorSpec color)
{
    color.convertToSpace(space);
    return color;
}

}

TEST_F(GeometryTest, RectanglesThatTouchHaveNothingInCommon)
{
    DeviceRect common;
    EXPECT_FALSE(IntersectIntRects({0, 0, 10, 10}, {10, 0, 20, 10}, &common));
    // The empty intersection is still set: its left and right both lie on the shared edge at 10.
    EXPECT_EQ(common, (DeviceRect{10, 0, 10, 10}));
    EXPECT_TRUE(IntersectIntRects({0, 0, 10, 10}, {5, -5, 20, 5}, &common));
    EXPECT_EQ(common, (DeviceRect{5, 0, 10, 5}));
    // 40000 is beyond what a fixed number holds, so both sides end at the limits, and the larger y
    // becomes the top.
    EXPECT_EQ(IntRectToFixedRect({-40000, 1, 40000, 2}),
        (FixedRect{INT32_MIN, 2 << 16, INT32_MAX, 1 << 16}));
}

TEST_F(GeometryTest, ColoursKeepTheirLookInOtherSpaces)
{
    constexpr Fixed half = 0x8000;
    const ColorSpec red{ColorSpec::rgb, {fixedOne}}, black = cmyk(0, 0, 0, fixedOne);
    EXPECT_EQ(in(ColorSpec::cmyk, red), cmyk(0, fixedOne, fixedOne, 0));
    EXPECT_EQ(in(ColorSpec::rgb, in(ColorSpec::cmyk, red)), red);
    EXPECT_EQ(in(ColorSpec::gray, black), (ColorSpec{ColorSpec::gray, {0}}));
    EXPECT_EQ(in(ColorSpec::gray, cmyk(0, 0, 0, 0)), (ColorSpec{ColorSpec::gray, {fixedOne}}));
    // Half of 255 is 127.5, which is expected to round up to 128. With 16 bits, half of 65535 is
    // 32767.5, and the expected 0x7FFF is rounded down.
    EXPECT_EQ((ColorSpec{ColorSpec::gray, {half}}.getRGB8()), (ColorSpec::RGB8{128, 128, 128}));

    EXPECT_EQ(ColorToRGB16(cmyk(fixedOne, 0, 0, 0)), (RGB16{0, 65535, 65535})) << "cyan";
    EXPECT_EQ(ColorToRGB16({ColorSpec::gray, {half}}), (RGB16{0x7FFF, 0x7FFF, 0x7FFF}));
    EXPECT_EQ(ColorToRGB16({ColorSpec::transparent}), std::nullopt);
    // The way back rounds up, 0x7FFF * 65536 / 65535 being about 32767.5, so that half survives
    // the round trip.
    EXPECT_EQ(RGB16ToColor({0x7FFF, 0, 65535}), (ColorSpec{ColorSpec::rgb, {half, 0, fixedOne}}));

    // Colours that differ by a single unit of 1/65536 are not equal, but the components of no
    // colour are ignored.
    EXPECT_NE(cmyk(0, 0, half, 1), cmyk(0, 0, half, 2));
    EXPECT_EQ((ColorSpec{ColorSpec::transparent, {1}}), (ColorSpec{ColorSpec::transparent, {2}}));
}

TEST_F(GeometryTest, ColoursAreReadFromArraysAndWrittenAsOperators)
{
    const CosDoc document = Cos.newDocument();
    const CosObj array = Cos.newArray(document, false, 3);
    ColorSpec color;
    // The array grows by one item in each round, so the spaces listed belong to lengths 1 to 5.
    // Lengths 2 and 5 fit no space and read as no colour, still with success.
    for (const auto space : {ColorSpec::gray, ColorSpec::transparent, ColorSpec::rgb,
             ColorSpec::cmyk, ColorSpec::transparent}) {
        Cos.putArrayItem(array, Cos.getArrayLength(array), Cos.newInteger(document, false, 1));
        EXPECT_TRUE(color.setFromCosArray(array));
        EXPECT_EQ(color.space, space);
    }
    EXPECT_FALSE(color.setFromCosArray(Cos.getNullObject()));
    Cos.closeDocument(document);

    EXPECT_EQ(cmyk(0, 0, 0, 0).toPDFOperator(false), "0 0 0 0 k") << "white";
    // Equal red, green and blue are written as gray. CMYK white above keeps its four numbers.
    EXPECT_EQ((ColorSpec{ColorSpec::rgb, {0x8000, 0x8000, 0x8000}}.toPDFOperator(true)), "0.5 G");
    EXPECT_EQ((ColorSpec{ColorSpec::rgb, {fixedOne}}.toPDFOperator(true)), "1 0 0 RG");
    EXPECT_EQ(ColorSpec{ColorSpec::transparent}.toPDFOperator(true), "");
}

TEST_F(GeometryTest, DoubleRectsHoldEveryFixedNumber)
{
    // 0x12345679 needs 29 bits, more than the 24 of a float, so a detour through `float` would
    // lose its last digits.
    const FixedRect rect{0x12345679, 4, -3, 2};
    EXPECT_EQ(DoubleRect::fromFixedRect(rect).toFixedRect(), rect);
}

TEST(ByteBuffer, EndsAt65535Bytes)
{
    ByteBuffer buffer;
    EXPECT_TRUE(buffer.appendString("abc"));
    // The call fails but still fills the buffer: 3 bytes are there, so 65532 of the 70000 fit.
    EXPECT_FALSE(buffer.appendString(std::string(70000, 'x')));
    EXPECT_EQ(buffer.bytes().size(), 65535u);
    EXPECT_FALSE(buffer.appendString("y"));
}
