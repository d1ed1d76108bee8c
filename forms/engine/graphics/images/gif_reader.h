#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

class xqGfxImageData;
class xqStreamFile;

// Reads the first image of a GIF file, at its own size whatever the file's screen is. The other
// images of an animation are never looked at.
class xqGfxGifReader {
public:
    // From the stream's position on, where the signature must stand. Raises ImageError::damagedGIF
    // for damaged data and for a file that ends too early, invalidPartSize for an image without
    // pixels, and EngineError::internal when there is no image or it is too large.
    void read(xqGfxImageData& data, xqStreamFile& stream);

private:
    struct ColourTable {
        std::array<std::uint8_t, 3 * 256> bytes; // red, green and blue of each colour
        std::size_t size = 0; // of the bytes; 0 for no table
    };

    void parse();
    void readExtension();
    void readImage();
    void setPalette();
    void decodeImageData();
    void putPixel(std::uint32_t index);
    bool isComplete() const;

    std::uint8_t readByte();
    void readBytes(std::span<std::uint8_t> bytes);
    ColourTable readColourTable(std::uint8_t packedFields);
    bool readSubBlock();
    std::optional<std::uint32_t> readCode(std::uint32_t width);

    xqGfxImageData* data_ = nullptr;
    xqStreamFile* stream_ = nullptr;
    ColourTable colours_;
    std::int32_t transparentIndex_ = -1;

    std::int32_t column_ = 0;
    std::int32_t row_ = 0;
    std::size_t pass_ = 0;

    std::array<std::uint8_t, 255> subBlock_;
    std::size_t subBlockSize_ = 0;
    std::size_t subBlockPosition_ = 0;
    std::uint32_t bits_ = 0;
    std::uint32_t bitCount_ = 0;
};
