#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/graphics/colour.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// A decoded image. Decoders fill it in this order: allocate, setFormat, the palette and the other
// attributes, the pixels. Users read the fields.
class xqGfxImageData {
public:
    enum class ColourModel {
        none,
        bilevel,
        gray,
        rgb,
        indexed,
        grayWithAlpha,
        rgbWithAlpha,
        eps // the pixels are the text of the file, rows and width its size in points
    };
    enum class SourceKind { user, referencedFile, inlineData, imageService };

    // No image may have more: a few bytes of a file can ask for any size.
    static constexpr std::int64_t maxPixelBytes = std::int64_t{512} << 20;
    static constexpr std::int32_t maxRows = 1'000'000;
    static constexpr std::size_t maxPaletteSize = 256;

    xqGfxImageData() = default;
    // A copy has no sixth source text.
    xqGfxImageData(const xqGfxImageData& other);
    xqGfxImageData(xqGfxImageData&&) = default;
    xqGfxImageData& operator=(xqGfxImageData&&) = default;

    // From top to bottom, each row bytesPerRow long. Pixels of less than a byte start at its
    // highest bit.
    std::vector<std::uint8_t> pixels;
    std::int32_t rows = 0;
    std::int32_t width = 0;
    std::int32_t bytesPerRow = 0;
    std::int32_t bitsPerPixel = 0;
    std::int32_t bitsPerComponent = 0;
    ColourModel colourModel = ColourModel::none;
    bool zeroIsBlack = true; // of bilevel and gray images

    std::vector<xqGfxColour> palette;
    std::vector<std::uint8_t> alpha; // one byte a pixel, or none

    bool hasTransparency = false;
    xqGfxColour transparentColour; // it isn't painted
    std::int32_t transparentIndex = -1; // -1 for none
    bool hasBackground = false;
    xqGfxColour backgroundColour;
    std::int32_t backgroundIndex = -1;

    // Pixels per inch; 0 for unknown. Those of an axis come first.
    double resolution = 0;
    double xResolution = 0;
    double yResolution = 0;
    double gamma = 1;

    // "PNG", "TIFF", "JPEG", "JPEG/JFIF", "JPEG/ZORVIK", "EXIF", "GIF", "BMP" or "EPS"
    xqString formatName;
    std::string raw; // the file itself, of JPEG images
    SourceKind sourceKind = SourceKind::user;
    std::array<xqString, 7> sourceInfo; // where the image came from

    // All attributes but the format's name and the raw file are as at first afterwards. These three
    // raise EngineError::internal for a size that isn't positive or too large.
    void allocate(std::int32_t bytesPerRow, std::int32_t rows, std::uint8_t fill);
    // Pixels of the same size are filled with 0xFF.
    void reset(std::int32_t bytesPerRow, std::int32_t rows);
    // As reset, but the other attributes stay.
    void setSize(std::int32_t bytesPerRow, std::int32_t rows);
    void setSizeAndFill(std::int32_t bytesPerRow, std::int32_t rows, std::uint8_t fill);

    static bool isValidFormat(
        ColourModel model, std::int32_t components, std::int32_t bitsPerComponent);
    // Raises ImageError::wrongBitsForColours for a layout that the model doesn't have, invalidWidth
    // for a width below 1.
    void setFormat(ColourModel model, std::int32_t width, std::int32_t components,
        std::int32_t bitsPerComponent);
    // Each raises an error of its own for what can't be.
    void setRows(std::int32_t count);
    void setWidth(std::int32_t pixels);
    void setBytesPerRow(std::int32_t count);
    void setBitsPerPixel(std::int32_t bits);

    // The bytes must lie inside the pixels.
    void setPixelBytes(std::span<const std::uint8_t> bytes, std::int64_t offset);
    void getPixelBytes(std::span<std::uint8_t> bytes, std::int64_t offset) const;
    std::uint8_t* rowPointer(std::int32_t row);

    // Returns the index; a 257th colour raises ImageError::paletteFull.
    std::int32_t addPaletteColour(
        std::int64_t red, std::int64_t green, std::int64_t blue, std::int64_t scale);
    std::int32_t getPaletteSize() const { return static_cast<std::int32_t>(palette.size()); }
    bool hasPalette() const { return !palette.empty(); }
    xqGfxColour getPaletteColour(std::int32_t index) const; // black past the end
    // Red, green and blue of so many colours, as pixels have them.
    std::vector<std::uint8_t> getPaletteBytes(std::int32_t count) const;
    // What isn't painted, a value for each component; empty when everything is.
    std::vector<std::uint8_t> getTransparentSample() const;
    // Adds black for pixels that name a colour past the end, as those of damaged files do.
    void completePalette();
    void setTransparentColour(const xqGfxColour& colour);
    void setTransparentIndex(std::int32_t index);
    void setBackgroundColour(const xqGfxColour& colour);
    void setBackgroundIndex(std::int32_t index);

    void setGamma(double value) { gamma = value > 0 ? value : 1; }
    double getXResolution() const { return xResolution != 0 ? xResolution : resolution; }
    double getYResolution() const { return yResolution != 0 ? yResolution : resolution; }
    void setResolution(double x, double y);

    // Inverts the pixels; false when it was so already.
    bool convertZeroIsBlack(bool wanted);
    // Takes the alpha channel out of the pixels; false when there is none.
    bool separateAlpha();

private:
    xqGfxImageData& operator=(const xqGfxImageData&) = default;
    void clearAttributes();
};
