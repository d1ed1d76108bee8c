/*
 * Turns a JPEG photo by the orientation in its Exif data, working on the compressed file.
 * `findOrientation` walks the segments up to the Exif one and gives the value and the place of its
 * byte; `turnUpright` sets that byte to 1 in a copy and has libturbojpeg, opened at run time,
 * transform the copy. A file that isn't JPEG, a library that can't be loaded and a failed
 * transform end in an empty string.
 */
#include "pellumo/graphics/photos.h"

#include <cstdint>
#include <dlfcn.h>
#include <optional>
#include <turbojpeg.h>

namespace pellumo::graphics {
namespace {

constexpr std::size_t mostBytes = std::size_t{256} << 20;

// Numbers of a file, in its own order of bytes.
class Numbers {
public:
    Numbers(std::string_view bytes, bool isBigEndian)
        : bytes_{bytes}
        , isBigEndian_{isBigEndian}
    {
    }
    // Past the end there are zeros.
    std::uint32_t read(std::size_t at, std::size_t size) const
    {
        std::uint32_t number = 0;
        // `at` is tested first so that the subtraction can't wrap, and a number cut off by the end
        // reads as 0 as a whole. With the lower byte first, 12 01 reads as 0x0112.
        for (std::size_t i = 0; i < size && at < bytes_.size() && size <= bytes_.size() - at; ++i)
            number = number << 8
                | static_cast<std::uint8_t>(bytes_[at + (isBigEndian_ ? i : size - 1 - i)]);
        return number;
    }

private:
    std::string_view bytes_;
    bool isBigEndian_;
};

// How the camera was held stands in the Exif data, as a number from 1, upright, to 8.
struct Orientation {
    std::size_t place; // of its lower byte in the file
    std::uint32_t value;
};

std::optional<Orientation> findOrientation(std::string_view photo)
{
    constexpr std::uint32_t startOfImage = 0xFFD8, exifSegment = 0xFFE1, startOfScan = 0xFFDA;
    constexpr std::string_view signature{"Exif\0\0", 6};
    const Numbers markers{photo, true};
    if (markers.read(0, 2) != startOfImage)
        return std::nullopt;
    // A segment's length counts its own two bytes but not the marker, hence the 2 added. Zeros
    // past the end stop the walk, and a length of 0 still moves it on.
    for (std::size_t at = 2; markers.read(at, 2) > 0xFF00 && markers.read(at, 2) != startOfScan;
         at += 2 + markers.read(at + 2, 2)) {
        const std::size_t start = at + 4 + signature.size();
        if (markers.read(at, 2) != exifSegment || start > photo.size()
            || !photo.substr(at + 4).starts_with(signature))
            continue;
        // Places within Exif count from its mark of byte order, not from the start of the file.
        const std::string_view exif = photo.substr(start, markers.read(at + 2, 2));
        const bool isBigEndian = exif.starts_with("MM");
        const Numbers numbers{exif, isBigEndian};
        const std::size_t directory = numbers.read(4, 4);
        const std::uint32_t entries = numbers.read(directory, 2);
        for (std::uint32_t i = 0; i < entries; ++i) {
            constexpr std::uint32_t orientation = 0x112, shortNumber = 3;
            const std::size_t entry = directory + 2 + 12 * std::size_t{i};
            if (numbers.read(entry, 2) != orientation || numbers.read(entry + 2, 2) != shortNumber)
                continue;
            // 00 06 in big-endian order has its lower byte second, so 1 is added; 06 00 in the
            // other order has it first.
            return Orientation{start + entry + 8 + isBigEndian, numbers.read(entry + 8, 2)};
        }
        return std::nullopt;
    }
    return std::nullopt;
}

// Loaded with the first photo that needs it.
struct TurningLibrary {
    decltype(&::tjInitTransform) start = nullptr;
    decltype(&::tjTransform) transform = nullptr;
    decltype(&::tjFree) free = nullptr;
    decltype(&::tjDestroy) end = nullptr;

    TurningLibrary()
    {
        void* const library = dlopen("libturbojpeg.so.0", RTLD_NOW | RTLD_LOCAL);
        const auto find = [&](auto& function, const char* name) {
            function = library ? reinterpret_cast<std::remove_reference_t<decltype(function)>>(
                           dlsym(library, name))
                               : nullptr;
        };
        find(start, "tjInitTransform");
        find(transform, "tjTransform");
        find(free, "tjFree");
        find(end, "tjDestroy");
    }
    explicit operator bool() const { return start && transform && free && end; }
};

}

std::string turnUpright(std::string_view photo)
{
    constexpr int ways[] = {TJXOP_NONE, TJXOP_HFLIP, TJXOP_ROT180, TJXOP_VFLIP, TJXOP_TRANSPOSE,
        TJXOP_ROT90, TJXOP_TRANSVERSE, TJXOP_ROT270};
    const auto orientation = findOrientation(photo);
    // A value of 2 or more also proves that its bytes lie inside the photo, as past the end it
    // would read as 0. Only then may the place be written to.
    if (!orientation || orientation->value < 2 || orientation->value > std::size(ways)
        || photo.size() > mostBytes)
        return {};
    static const TurningLibrary library;
    void* const turner = library ? library.start() : nullptr;
    if (!turner)
        return {};

    // Else whoever minds it would turn the photo again.
    std::string source{photo};
    source[orientation->place] = 1;
    tjtransform way{};
    // A value of 6 picks ways[5], a turn by 90 degrees.
    way.op = ways[orientation->value - 1];
    way.options = TJXOPT_TRIM;
    unsigned char* turned = nullptr;
    unsigned long size = 0;
    std::string result;
    if (library.transform(turner, reinterpret_cast<const unsigned char*>(source.data()),
            source.size(), 1, &turned, &size, &way, 0)
        == 0)
        result.assign(reinterpret_cast<const char*>(turned), size);
    // The library made this buffer itself, as it was given a null one, so its own function has to
    // free it.
    library.free(turned);
    library.end(turner);
    return result;
}

}
