/*
 * Exercises the pixel buffer that the decoders fill: its size checks, its formats, its palette and
 * the splitting of alpha from colour. Most tests allocate first and set the format second, because
 * allocating resets the format that was set before. Failures are read through errorOf, which
 * yields the id of the raised message and 0 when nothing is raised, and contents through pixelsOf,
 * which shows the buffer as a string.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/testing.h"

namespace {

using Model = xqGfxImageData::ColourModel;

}

TEST(ImageData, SizesAreChecked)
{
    xqGfxImageData image;
    // Checking the product alone would not do: -2 times -2 is a positive 4, and 65536 times 65536
    // is 2^32, which becomes 0 in 32 bits. 0x10000 times 0x7FFF still fits into a signed 32-bit
    // number and is refused too, as are 1000001 rows of a single byte.
    for (const auto& [bytesPerRow, rows] : {std::pair{0, 5}, {5, 0}, {-2, -2}, {65536, 65536},
             {0x7FFFFFFF, 1}, {0x10000, 0x7FFF}, {1, 1000001}}) {
        EXPECT_EQ(errorOf([&] { image.setSize(bytesPerRow, rows); }), EngineError::internal);
        EXPECT_EQ(errorOf([&] { image.allocate(bytesPerRow, rows, 0); }), EngineError::internal);
    }
    // The refused sizes left no buffer behind, so the complaint is about missing pixels and not
    // about the row number.
    EXPECT_EQ(errorOf([&] { image.rowPointer(0); }), ImageError::noPixels);
    EXPECT_EQ(errorOf([&] { image.separateAlpha(); }), ImageError::nothingToConvert);

    image.allocate(3, 2, 7);
    EXPECT_EQ(pixelsOf(image), "\7\7\7\7\7\7");
    std::array<std::uint8_t, 7> bytes{1, 2, 3, 4, 5, 6, 7};
    // Seven bytes are more than the whole image of 3 times 2 has, which is an error of its own.
    // Two bytes at offset 5 would fit by their count but end at 7, beyond the 6 bytes.
    EXPECT_EQ(errorOf([&] { image.setPixelBytes(bytes, 0); }), ImageError::wrongByteCount);
    EXPECT_EQ(errorOf([&] { image.setPixelBytes(std::span(bytes).first(2), 5); }),
        ImageError::outsideImage);
    EXPECT_EQ(errorOf([&] { image.getPixelBytes(std::span(bytes).first(1), 4); }),
        ImageError::outsideImage);
    EXPECT_EQ(errorOf([&] { image.getPixelBytes(std::span(bytes).first(6), 1); }),
        ImageError::outsideImage);
    EXPECT_EQ(errorOf([&] { image.rowPointer(2); }), ImageError::noSuchRow);
    // Offset 4 plus 2 bytes ends exactly at the sixth byte and is accepted. The four sevens before
    // them show that the refused writes changed nothing.
    image.setPixelBytes(std::span(bytes).first(2), 4);
    EXPECT_EQ(pixelsOf(image), "\7\7\7\7\1\2");
}

TEST(ImageData, StartsAnewWhenItIsAllocated)
{
    xqGfxImageData image;
    image.formatName = "PNG"_xq;
    image.raw = "file";
    image.allocate(2, 1, 0);
    image.setFormat(Model::indexed, 2, 1, 8);
    image.addPaletteColour(1, 2, 3, 256);
    image.setTransparentIndex(0);
    image.zeroIsBlack = false;
    image.setResolution(300, 150);

    // Setting the size alone fills the new pixels with 0xFF and keeps the palette, whereas
    // allocating starts with a fresh format.
    image.setSize(2, 1);
    EXPECT_EQ(pixelsOf(image), "\xFF\xFF");
    EXPECT_TRUE(image.hasPalette());

    EXPECT_EQ(xqGfxImageData(image).getYResolution(), 150);

    image.allocate(2, 1, 0);
    EXPECT_EQ(image.colourModel, Model::none);
    EXPECT_FALSE(image.hasPalette() || image.hasTransparency);
    EXPECT_EQ(image.transparentIndex, -1);
    EXPECT_TRUE(image.zeroIsBlack);
    EXPECT_EQ(image.getXResolution(), 0);
    // What describes the file rather than the pixels outlives the allocation, so a decoder may set
    // it beforehand.
    EXPECT_EQ(image.formatName, "PNG");
    EXPECT_EQ(image.raw, "file");
}

TEST(ImageData, ModelsHaveTheirOwnLayouts)
{
    xqGfxImageData image;
    struct Case {
        Model model;
        std::int32_t components, bits;
        // 0 where the format is accepted. Only then is bitsPerPixel compared, so the failing cases
        // leave it out.
        std::uint16_t error;
        std::int32_t bitsPerPixel = 0;
    };
    for (const auto& [model, components, bits, error, bitsPerPixel] : {
             // The bits of a pixel are components times bits, as in 4 times 8 for the 32 of
             // rgbWithAlpha. Each model takes its own combinations only: 16 bits are too many for
             // gray, and 2 components don't suit it either.
             Case{Model::none, 1, 1, ImageError::wrongBitsForColours},
             {Model::bilevel, 1, 1, 0, 1},
             {Model::gray, 1, 8, 0, 8},
             {Model::gray, 1, 16, ImageError::wrongBitsForColours},
             {Model::gray, 2, 8, ImageError::wrongBitsForColours},
             {Model::rgb, 3, 8, 0, 24},
             {Model::indexed, 1, 4, 0, 4},
             {Model::indexed, 1, 16, ImageError::wrongBitsForColours},
             {Model::grayWithAlpha, 2, 8, 0, 16},
             {Model::rgbWithAlpha, 4, 8, 0, 32},
             {Model::eps, 1, 1, 0, 1},
             {Model::eps, 0, 1, ImageError::invalidPixelBits},
         }) {
        EXPECT_EQ(errorOf([&] { image.setFormat(model, 5, components, bits); }), error);
        EXPECT_TRUE(error != 0 || image.bitsPerPixel == bitsPerPixel);
    }
    EXPECT_EQ(errorOf([&] { image.setFormat(Model::gray, 0, 1, 8); }), ImageError::invalidWidth);
}

TEST(ImageData, PalettesHave256Colours)
{
    xqGfxImageData image;
    // Each call returns the index of the new colour. The components are held between 0 and the
    // scale of 256, so 300 is stored as 256 and -1 as 0.
    for (int i = 0; i < 256; ++i)
        EXPECT_EQ(image.addPaletteColour(i, 300, -1, 256), i);
    EXPECT_EQ(errorOf([&] { image.addPaletteColour(0, 0, 0, 256); }), ImageError::paletteFull);
    const xqGfxColour last = image.getPaletteColour(255);
    EXPECT_EQ(
        std::tuple(last.red, last.green, last.blue, last.scale), std::tuple(255, 256, 0, 256));
    // An index beyond the palette yields a colour with green 0 instead of an error; the last real
    // entry has 256 there.
    EXPECT_EQ(image.getPaletteColour(256).green, 0);

    image.allocate(1, 2, 0);
    image.setFormat(Model::indexed, 2, 1, 4);
    // Two rows of two 4-bit pixels with the indices 1, 2 and 7, 0. The highest is 7, so completing
    // the palette has to bring it to 8 colours, not to the 16 that 4 bits could address.
    image.pixels = {0x12, 0x70};
    // Without a first colour there is nothing to complete, and the image stays without a palette.
    image.completePalette();
    EXPECT_FALSE(image.hasPalette());
    image.addPaletteColour(9, 9, 9, 256);
    image.completePalette();
    EXPECT_EQ(image.getPaletteSize(), 8);
}

TEST(ImageData, AlphaComesOutOfThePixels)
{
    xqGfxImageData image;
    image.allocate(8, 1, 0);
    image.setFormat(Model::rgbWithAlpha, 2, 4, 8);
    image.setPixelBytes(std::array<std::uint8_t, 8>{1, 2, 3, 4, 5, 6, 7, 8}, 0);
    // Every fourth byte moves to the alpha plane and the rest closes up, so the row shrinks from 8
    // bytes to 6. The model changes with it, which is why the second call finds no alpha and
    // returns false.
    EXPECT_TRUE(image.separateAlpha());
    EXPECT_EQ(pixelsOf(image), "\1\2\3\5\6\7");
    EXPECT_EQ(image.alpha, (std::vector<std::uint8_t>{4, 8}));
    EXPECT_EQ(image.bytesPerRow, 6);
    EXPECT_EQ(image.colourModel, Model::rgb);
    EXPECT_FALSE(image.separateAlpha());

    image.allocate(4, 1, 0);
    // Three pixels of 2 bytes need 6 bytes in a row of 4. setFormat accepts this, so separateAlpha
    // has to compare the sizes itself before it reads.
    image.setFormat(Model::grayWithAlpha, 3, 2, 8); // more than there is
    EXPECT_EQ(errorOf([&] { image.separateAlpha(); }), EngineError::internal);
}
