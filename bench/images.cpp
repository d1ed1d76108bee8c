/*
 * Times the decoding of one generated picture, stored as PNG in memory and as TIFF in a temporary
 * file, first through xqGfxImage and then through libpng and libtiff directly. The engine gets
 * both formats as a string of bytes through the same loop, decodeWithEngine. The direct versions
 * allocate their pixels within the timed loop and fill them row by row. The TIFF benchmarks run
 * once without compression and once with LZW.
 */
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"

#include <benchmark/benchmark.h>
#include <png.h>
#include <tiffio.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <unistd.h>

// Decoding of an RGB image of 1000 by 1000 pixels by the engine and by the bare libraries from
// memory and from a mapped file. Both should take the same time.

namespace {

constexpr std::uint32_t size = 1000;
constexpr std::size_t bytesPerRow = 3 * size;

std::string makePixels()
{
    // Red and green rise slowly, from 0 to 249, while blue keeps only the low byte of the product:
    // x = 300 and y = 2 give 600, which is stored as 88. So the picture has both smooth and busy
    // parts for the compression.
    std::string pixels;
    for (std::uint32_t y = 0; y < size; ++y)
        for (std::uint32_t x = 0; x < size; ++x)
            pixels
                += {static_cast<char>(x / 4), static_cast<char>(y / 4), static_cast<char>(x * y)};
    return pixels;
}

const std::string& pngFile()
{
    // Encoded once, on the first call; later calls return the same bytes.
    static const std::string file = [] {
        png_image image{
            .version = PNG_IMAGE_VERSION, .width = size, .height = size, .format = PNG_FORMAT_RGB};
        const std::string pixels = makePixels();
        // Room for twice the raw pixels, 6,000,000 bytes. The length goes in as the size of this
        // buffer and comes back as the bytes written, to which the string is then cut.
        std::string bytes(2 * pixels.size(), '\0');
        png_alloc_size_t length = bytes.size();
        png_image_write_to_memory(&image, bytes.data(), &length, 0, pixels.data(), 0, nullptr);
        bytes.resize(length);
        return bytes;
    }();
    return file;
}

// Owns a TIFF file on disk, which exists from construction to destruction. The process id keeps
// processes apart, but two objects in one process would share the name, so only one may live at a
// time.
struct TiffFile {
    explicit TiffFile(std::uint16_t compression)
        : name(std::filesystem::temp_directory_path()
            / ("engine_images_" + std::to_string(getpid()) + ".tif"))
    {
        std::string pixels = makePixels();
        TIFF* tiff = TIFFOpen(name.c_str(), "w");
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, size);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, size);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
        // 1000 rows make 62 strips of 16 rows and a last one of 8.
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 16);
        for (std::uint32_t row = 0; row < size; ++row)
            TIFFWriteScanline(tiff, pixels.data() + row * bytesPerRow, row, 0);
        // Closing writes what is still buffered and the directory, without which the file can't be
        // read.
        TIFFClose(tiff);
    }
    ~TiffFile() { std::filesystem::remove(name); }

    std::string name;
};

void decodeWithEngine(benchmark::State& state, const std::string& file)
{
    for (auto _ : state) {
        // The stream and the image data are new each time, so that no iteration continues from the
        // one before.
        xqFixedMemoryStreamFile stream(file);
        xqGfxImageData data;
        xqGfxImage(stream, data).decode(false);
        benchmark::DoNotOptimize(data.pixels.data());
    }
}

void pngOfEngine(benchmark::State& state)
{
    decodeWithEngine(state, pngFile());
}

void pngOfLibrary(benchmark::State& state)
{
    for (auto _ : state) {
        // libpng keeps the address of this pointer, and the callback moves it on by the bytes it
        // has copied. It starts at the first byte again in each iteration.
        const char* position = pngFile().data();
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_read_fn(png, &position, [](png_structp png, png_bytep bytes, std::size_t count) {
            auto& position = *static_cast<const char**>(png_get_io_ptr(png));
            std::memcpy(bytes, position, count);
            position += count;
        });
        png_read_info(png, info);
        std::vector<std::uint8_t> pixels(size * bytesPerRow);
        std::vector<png_bytep> rows;
        for (std::size_t row = 0; row < size; ++row)
            rows.push_back(pixels.data() + row * bytesPerRow);
        png_read_image(png, rows.data());
        png_read_end(png, info);
        png_destroy_read_struct(&png, &info, nullptr);
        benchmark::DoNotOptimize(pixels.data());
    }
}

void tiffOfEngine(benchmark::State& state)
{
    const TiffFile tiff(static_cast<std::uint16_t>(state.range(0)));
    std::ifstream stream(tiff.name, std::ios::binary);
    // The file is read into memory before the timed loop, so the engine's time contains no reading
    // from disk.
    decodeWithEngine(state, {std::istreambuf_iterator<char>(stream), {}});
}

void tiffOfLibrary(benchmark::State& state)
{
    const TiffFile file(static_cast<std::uint16_t>(state.range(0)));
    for (auto _ : state) {
        // Opening the file and reading its directory count in the time. The rows are read in
        // ascending order, which suits LZW, as a strip can only be decoded from its start.
        TIFF* tiff = TIFFOpen(file.name.c_str(), "r");
        std::vector<std::uint8_t> pixels(size * bytesPerRow);
        for (std::uint32_t row = 0; row < size; ++row)
            TIFFReadScanline(tiff, pixels.data() + row * bytesPerRow, row, 0);
        TIFFClose(tiff);
        benchmark::DoNotOptimize(pixels.data());
    }
}

BENCHMARK(pngOfEngine);
BENCHMARK(pngOfLibrary);
BENCHMARK(tiffOfEngine)->Arg(COMPRESSION_NONE)->Arg(COMPRESSION_LZW);
BENCHMARK(tiffOfLibrary)->Arg(COMPRESSION_NONE)->Arg(COMPRESSION_LZW);

}
