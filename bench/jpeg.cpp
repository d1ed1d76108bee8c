// Decoding a photo of 12 megapixels: the engine's decoder, and libjpeg without its SIMD code. What
// counts is the ratio.

#if __has_include(<jpeglib.h>)

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include <jpeglib.h>
#include <malloc.h>

namespace {

constexpr JDIMENSION width = 4000, height = 3000;

// Soft shapes with the noise of a camera.
std::vector<JSAMPLE> makeRow(JDIMENSION y, std::minstd_rand& random)
{
    // The light lies between 120 - 60 - 25 = 35 and 120 + 60 + 25 + 16 = 221, and the colour
    // factors between 0.6 and 1. So the samples stay within a byte and need no clamping.
    std::vector<JSAMPLE> row;
    for (JDIMENSION x = 0; x < width; ++x) {
        const double light = 120 + 60 * std::sin(x / 90.) * std::cos(y / 70.)
            + 25 * std::sin((x + 2. * y) / 9.) + static_cast<double>(random() % 17);
        for (const double colour : {1., 0.8 + 0.2 * std::sin(y / 400.), 0.9})
            row.push_back(static_cast<JSAMPLE>(light * colour));
    }
    return row;
}

std::string makePhoto(bool isProgressive)
{
    setenv("JSIMD_FORCENONE", "1", 1); // read when the library is first used
    // Memory fresh from the system can take longer than the decoding.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    // Freed memory at the top of the heap stays with the process up to this limit of 1 GiB, far
    // above the 36,000,000 bytes of pixels in one decoded photo.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    jpeg_compress_struct encoder;
    jpeg_error_mgr errors;
    // The error manager has to be in place before the encoder is created, since creation already
    // reports its errors through it.
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    // Given a null pointer, libjpeg allocates the buffer itself and replaces it as it grows.
    // Address and size are final only after jpeg_finish_compress, and the caller has to free the
    // buffer.
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&encoder, &bytes, &size);
    encoder.image_width = width;
    encoder.image_height = height;
    encoder.input_components = 3;
    encoder.in_color_space = JCS_RGB;
    // The defaults depend on the colour space set above, and they would overwrite the quality and
    // the progressive scans if they came after them.
    jpeg_set_defaults(&encoder);
    jpeg_set_quality(&encoder, 85, TRUE);
    if (isProgressive)
        jpeg_simple_progression(&encoder);
    jpeg_start_compress(&encoder, TRUE);
    // One generator with the default seed serves all rows, so the noise differs from row to row,
    // yet the baseline and the progressive photo show the same picture.
    std::minstd_rand random;
    for (JDIMENSION y = 0; y < height; ++y) {
        std::vector<JSAMPLE> row = makeRow(y, random);
        JSAMPROW start = row.data();
        jpeg_write_scanlines(&encoder, &start, 1);
    }
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    const std::string photo(reinterpret_cast<char*>(bytes), size);
    std::free(bytes);
    return photo;
}

const std::string& photo(bool isProgressive)
{
    // The first call makes both photos, whichever is asked for. The benchmarks call this before
    // their timed loops, so encoding isn't measured and the settings for libjpeg and malloc are
    // already made.
    static const std::string baseline = makePhoto(false), progressive = makePhoto(true);
    return isProgressive ? progressive : baseline;
}

void decode(benchmark::State& state, bool isProgressive)
{
    const std::string& file = photo(isProgressive);
    for (auto _ : state) {
        xqFixedMemoryStreamFile stream(file);
        xqGfxImageData image;
        std::make_unique<xqGfxJpegDecoder>()->decode(stream, image);
        benchmark::DoNotOptimize(image.pixels.data());
    }
}
BENCHMARK_CAPTURE(decode, baseline, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(decode, progressive, true)->Unit(benchmark::kMillisecond);

void decodeWithLibjpeg(benchmark::State& state, bool isProgressive)
{
    const std::string& file = photo(isProgressive);
    for (auto _ : state) {
        jpeg_decompress_struct decoder;
        jpeg_error_mgr errors;
        decoder.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&decoder);
        jpeg_mem_src(&decoder, reinterpret_cast<const unsigned char*>(file.data()), file.size());
        jpeg_read_header(&decoder, TRUE);
        jpeg_start_decompress(&decoder);
        std::vector<JSAMPLE> pixels(std::size_t{3} * width * height);
        // jpeg_read_scanlines moves output_scanline on, and the row's address follows from it: row
        // 2 starts at sample 3 * 4000 * 2 = 24,000. All rows must be read before
        // jpeg_finish_decompress, which otherwise reports an error.
        while (decoder.output_scanline < height) {
            JSAMPROW row = &pixels[std::size_t{3} * width * decoder.output_scanline];
            jpeg_read_scanlines(&decoder, &row, 1);
        }
        jpeg_finish_decompress(&decoder);
        jpeg_destroy_decompress(&decoder);
        benchmark::DoNotOptimize(pixels.data());
    }
}
BENCHMARK_CAPTURE(decodeWithLibjpeg, baseline, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(decodeWithLibjpeg, progressive, true)->Unit(benchmark::kMillisecond);

}

#endif
