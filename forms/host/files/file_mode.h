#pragma once

#include "pellumo/api/pelu_support.h"

// Sets mode bits of a file while it lives. With 4 or 12, reading what has not arrived yet fails
// instead of waiting.
class FileModeGuard {
public:
    FileModeGuard(HostFile file, std::uint32_t bits) // a null file has no mode
        : file_(file)
        , bits_(bits)
        , before_(file ? PeluSupport.setFileMode(file, bits, bits) : 0)
    {
    }
    ~FileModeGuard()
    {
        if (file_)
            PeluSupport.setFileMode(file_, before_, bits_);
    }
    FileModeGuard(const FileModeGuard&) = delete;
    FileModeGuard& operator=(const FileModeGuard&) = delete;

private:
    HostFile file_;
    std::uint32_t bits_;
    std::uint32_t before_;
};
