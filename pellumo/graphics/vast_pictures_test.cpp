/*
 * Checks thinOut with pictures of 20000 by 20000 pixels, given raw, compressed, as a stencil and
 * with filters that it doesn't decode. Most have data for a row or two only, as the rest is filled
 * up.
 */
#include "pellumo/graphics/vast_pictures.h"

#include "pellumo/api/packed_data.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/testing.h"

namespace pellumo::graphics {
namespace {

using VastPictures = cos::CosTest;

TEST_F(VastPictures, KeepEverySoManyPixels)
{
    const auto thin = [&](const std::string& entries, const std::string& data) {
        const std::string text = "<</Subtype/Image/Width 20000/Height 20000" + entries + ">>";
        const auto thinned = thinOut(parse(text), data);
        return thinned ? std::to_string(thinned->width) + " " + thinned->rows.substr(0, 6) : "none";
    };
    std::string colors;
    for (int x = 0; x < 20000; ++x)
        colors.append({static_cast<char>('a' + x % 26), '-', '.'});
    // The 2 before each row is the PNG filter that adds the row above, so the second row is the
    // first plus one in every byte.
    const std::string predicted = '\2' + colors + '\2' + std::string(colors.size(), '\1');
    constexpr const char* rgb = "/BitsPerComponent 8/ColorSpace/DeviceRGB";

    // The step is 6, so the letters come from pixels 0 and 6.
    EXPECT_EQ(thin(rgb, colors), "3334 a-.g-.");
    EXPECT_EQ(thin(std::string{rgb} + "/Filter/FlateDecode/DecodeParms<</Predictor 15/Colors 3>>",
                  cos::deflateBytes(predicted)),
        "3334 a-.g-.");
    // Every third bit of 01001000 01001000 and so on.
    EXPECT_EQ(thin("/ImageMask true", std::string(2500, 'H')), "6667 \x18\x18\x18\x18\x18\x18");
    // 400000000 pixels are below 2^30, so this one is left to the painting library.
    EXPECT_EQ(thin(std::string{rgb} + "/Filter/DCTDecode", colors), "none");
    for (const char* entries : {"/Width 60000/Height 60000/Filter/JBIG2Decode",
             "/Width 20000/Height 20000/Filter[/FlateDecode/JPXDecode]"}) {
        const CosObj tooVast = parse("<</Subtype/Image" + std::string{entries} + ">>");
        EXPECT_EQ(catchError([&] { thinOut(tooVast, "x"); }), errDecodesTooLarge) << entries;
    }
}

}
}
