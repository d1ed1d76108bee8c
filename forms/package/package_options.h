#pragma once

#include <cstdint>

namespace pkg {

// What a client of packages wants done otherwise. Without options, all are 0.
class IPkgOptions {
public:
    virtual ~IPkgOptions() = default;
    virtual std::uint32_t getOption(std::uint32_t key) const = 0;
};

enum PackageOption : std::uint32_t {
    kPkgOptDataDescriptors = 0,
    kPkgOptCRC = 1,
    kPkgOptMimetype = 100, // a sum of MimeTypeRules
};

// Otherwise only files that can't be rewritten have descriptors behind the data of their entries.
enum DataDescriptorRule : std::uint32_t {
    alwaysDataDescriptors = 2,
    neverDataDescriptors = 3, // sizes then have to be announced with setSize
};

constexpr std::uint32_t noDirectoryCRC = 5;

enum MimeTypeRules : std::uint32_t {
    keepMimeTypeRules
    = 1, // in what is written; what breaks them when a package is opened is mended
    requireMimeType = 2, // in packages that are opened
};

inline std::uint32_t getOption(const IPkgOptions* options, PackageOption key)
{
    return options ? options->getOption(key) : 0;
}

}
