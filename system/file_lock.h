#pragma once

#include <filesystem>

namespace os {

// Held by one process at a time, for as long as the object lives. It waits for its turn. The file
// stands beside what it guards, which may be replaced meanwhile, and stays there.
class FileLock {
public:
    explicit FileLock(const std::filesystem::path& file);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    explicit operator bool() const { return descriptor_ >= 0; } // false, with errno set

private:
    int descriptor_;
};

}
