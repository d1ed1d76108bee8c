#pragma once

#include "forms/host/files/path.h"

#include <memory>
#include <string>

namespace os {
class Replacement;
}

namespace CAS {

// An os::Replacement for those who write through the host.
class Replacement {
public:
    explicit Replacement(const Path& target); // raises errFile, or what `guard` does
    ~Replacement();

    const Path& path() const { return path_; }
    void commit(); // raises GetWriteError()

    // As the person knows the file: a new file goes by the name of the one that it will replace.
    static Text nameOf(const Path& path);

    // Raises an error where a PDF has to stay; null until somebody knows of such.
    static inline void (*guard)(const Path& target) = nullptr;

private:
    std::unique_ptr<os::Replacement> file_;
    Path path_;
};

// Its bytes need be no text. Empty for what is on no disk.
std::string GetPlaceOnDisk(const Path& path);

// The host tells how much of a file it has written, and the system why it wasn't more.
std::int32_t GetWriteError();

}
