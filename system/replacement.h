#pragma once

#include <filesystem>
#include <memory>
#include <string_view>

namespace os {

// A file that is written to take the place of another, or of none. It stands beside its target
// under a new name that nobody can guess, and only its owner can read it. Until it is committed the
// target is as it was; one that isn't committed is removed, also when a signal ends the process.
class Replacement {
public:
    // The file behind a link is replaced, not the link. Null, with errno set, when no file can be
    // made there, or the target is no regular file (EISDIR, ENOTSUP).
    static std::unique_ptr<Replacement> begin(const std::filesystem::path& target);
    ~Replacement();
    Replacement(const Replacement&) = delete;

    const std::filesystem::path& target() const { return target_; }
    // Of the new file, which is empty at first. It may be written in any way, or be replaced
    // itself.
    const std::filesystem::path& path() const { return path_; }

    // False, with errno set, when these fail.
    bool append(std::string_view bytes);
    // Gives the file the permissions of its target, or those of any new file, and renames it when
    // it is safe on the disk: at every moment, the old file or the new one is there whole.
    bool commit();

private:
    Replacement(std::filesystem::path target, std::filesystem::path path);

    const std::filesystem::path target_;
    const std::filesystem::path path_;
    int descriptor_ = -1;
    struct Leftover* leftover_;
};

// Has a folder of the process's own go, with all in it, when a signal ends the process.
void countAsLeftover(const std::filesystem::path& folder);

// Removes those folders and the new files that are not committed, for a process that ends at once.
// From any thread.
void removeLeftovers();

}
