/*
 * Makes a smaller picture out of a vast one by keeping every so many pixels of every so many rows.
 * The size decides first whether there is anything to do, then a step is chosen that brings the
 * result below a limit in bytes. The decoder hands over row after row, and only the thinned ones
 * are gathered. Where it can't decode the picture, the size alone decides between an error and
 * leaving the picture as it is.
 */
#include "pellumo/graphics/vast_pictures.h"

#include "pellumo/api/packed_data.h"
#include "pellumo/content/graphics_state.h"
#include "pellumo/cos/filters.h"
#include "pellumo/model/reading.h"
#include "system/work_limit.h"

#include <algorithm>

namespace pellumo::graphics {
namespace {

using model::entryOf;

// The painting library keeps four bytes for each of its pixels, and of others less in many cases.
bool isJPX(CosObj picture)
{
    // Filters are undone in their order, so the last of an array is the one that yields the
    // picture, as in [/FlateDecode/JPXDecode].
    const CosObj filter = entryOf(picture, internAtom("Filter"));
    return model::nameOf(model::isKind(filter, CosKind::array)
                   ? model::itemOf(filter, model::lengthOf(filter) - 1)
                   : filter)
        == internAtom("JPXDecode");
}

// Components times bits, so RGB with 8 bits gives 24. A stencil has one bit whatever else its
// dictionary says. The clamp keeps a bad BitsPerComponent from making a pixel of no bits or a huge
// one.
std::size_t bitsOfPixel(CosObj picture)
{
    const CosObj stencil = entryOf(picture, internAtom("ImageMask"));
    if (model::isKind(stencil, CosKind::boolean) && cos::getBoolean(stencil))
        return 1;
    content::ColorSpace space;
    space.object = entryOf(picture, internAtom("ColorSpace"));
    space.family
        = model::nameOf(model::isKind(space.object, CosKind::array) ? model::itemOf(space.object, 0)
                                                                    : space.object);
    const std::int32_t bits = model::integerOr(entryOf(picture, internAtom("BitsPerComponent")), 8);
    return space.componentCount() * static_cast<std::size_t>(std::clamp(bits, 1, 16));
}

// Every `step`th pixel of the row.
void appendPixels(std::string& rows, std::string_view row, std::size_t width, std::size_t step,
    std::size_t pixelBits)
{
    if (pixelBits % 8 == 0) {
        for (std::size_t x = 0; x < width; x += step)
            rows += row.substr(x * pixelBits / 8, pixelBits / 8);
        return;
    }
    // Pixels that don't fill whole bytes are packed bit by bit, the highest bit first. The count
    // starts at 0 for each row, so each row begins with a new byte.
    std::size_t written = 0;
    for (std::size_t x = 0; x < width; x += step)
        for (std::size_t from = x * pixelBits; from < (x + 1) * pixelBits; ++from, ++written) {
            if (written % 8 == 0)
                rows += '\0';
            const int bit = row[from / 8] >> (7 - from % 8) & 1;
            rows.back() = static_cast<char>(rows.back() | bit << (7 - written % 8));
        }
}

}

std::optional<ThinnedPicture> thinOut(CosObj picture, const std::string& storedBytes)
{
    constexpr std::size_t mostPixels = std::size_t{1} << 28, mostBytes = std::size_t{1} << 25;
    const auto sizeOf = [&](const char* key) {
        // A missing or negative size counts as 0, which leaves the picture alone below.
        return static_cast<std::size_t>(
            std::max(model::integerOr(entryOf(picture, internAtom(key)), 0), 0));
    };
    const std::size_t width = sizeOf("Width"), height = sizeOf("Height");
    if (width * height <= mostPixels
        || model::nameOf(entryOf(picture, internAtom("Subtype"))) != internAtom("Image"))
        return std::nullopt;

    const std::size_t pixelBits = bitsOfPixel(picture);
    // One bit is a lot more while it is painted.
    const std::size_t halfBytes = std::max<std::size_t>(pixelBits / 4, 1);
    std::size_t step = 2;
    // For 20000 by 20000 RGB pixels there are 6 half bytes each. Step 5 gives 4000 * 4000 * 3 =
    // 48000000 bytes, above the limit of 33554432, and step 6 gives 3333 * 3333 * 3 = 33326667,
    // which fits.
    while (width / step * (height / step) * halfBytes / 2 > mostBytes)
        ++step;
    // Rounded up because pixel 0 is kept: 20000 with step 6 keeps 0, 6 and so on to 19998, which
    // are 3334.
    const std::size_t thinWidth = (width + step - 1) / step,
                      thinHeight = (height + step - 1) / step;
    std::string rows;
    std::size_t y = 0;
    if (!cos::decodeRows(
            picture, storedBytes, (width * pixelBits + 7) / 8, [&](std::string_view row) {
                // Rows beyond the height are dropped, so that the result can't outgrow its size.
                if (y < height && y++ % step == 0)
                    appendPixels(rows, row, width, step, pixelBits);
            })) {
        // The painting library would unpack them for long, and then have no room for the pixels.
        constexpr std::size_t mostPainted = std::size_t{1} << 30;
        // At four bytes a pixel, a quarter of the allowed growth is what can be held.
        const auto mostOfJPX = static_cast<std::size_t>(os::allowedGrowth()) / 4;
        if (width * height > (isJPX(picture) ? std::min(mostPainted, mostOfJPX) : mostPainted))
            raiseError(errDecodesTooLarge);
        return std::nullopt;
    }
    // Data that ends early leaves rows out; zero bytes stand in for them, so the length fits the
    // size.
    rows.resize((thinWidth * pixelBits + 7) / 8 * thinHeight);
    return ThinnedPicture{static_cast<std::int32_t>(thinWidth),
        static_cast<std::int32_t>(thinHeight), std::move(rows)};
}

}
