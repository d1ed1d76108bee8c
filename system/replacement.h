#pragma once

#include "system/shelved_file.h"

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <memory>
#include <optional>
#include <string_view>

namespace os {

// A file that is written to take the place of another, or of none. It has no name until then, or a
// new one beside its target that nobody can guess, and only its owner can read it. Until it is
// committed the target is as it was; one that isn't committed is removed, also when a signal ends
// the process, or by the next one that works in that folder.
class Replacement {
public:
    // The file behind a link is replaced, not the link. Null, with errno set, when no file can be
    // made there, or the target is write-protected or no regular file (EISDIR, ENOTSUP).
    static std::unique_ptr<Replacement> begin(const std::filesystem::path& target);
    ~Replacement();
    Replacement(const Replacement&) = delete;

    const std::filesystem::path& target() const { return target_; }
    // The path of the new file, which is empty at first. It may be written in any way, or be the
    // target of another replacement, but not be renamed. For this process alone, and while the file
    // isn't set aside.
    const std::filesystem::path& path() const { return path_; }

    // The file that will be replaced by the one at this path; empty when that is no new file.
    static std::filesystem::path targetOf(const std::filesystem::path& path);

    // False, with errno set, when these fail.
    bool append(std::string_view bytes);
    // Gives the file the permissions of its target, or those of any new file, and renames it when
    // it is safe on the disk: at every moment, the old file or the new one is there whole. A target
    // that others have changed meanwhile stays (ESTALE): a disk may take longer than those on other
    // machines respect a lock.
    // With `isPassing` nobody waits for the disk: a crash may leave it empty.
    bool commit(bool isPassing = false);
    // What others have put there by now may be replaced, too.
    void acceptTarget();

    // Until it is resumed or committed it is none of the files that a process may have open at
    // once: any number can wait. `resume` fails, with errno set, when there are too many of those.
    void setAside();
    bool resume();

    // Another one once somebody has put another file there; without a size where there is none.
    struct Version {
        std::uintmax_t size = 0;
        std::time_t seconds = 0;
        long nanoseconds = 0; // only of this machine's disks: shares keep no more for sure
        bool operator==(const Version&) const = default;
    };
    static Version versionOf(const std::filesystem::path& file);

private:
    Replacement(std::filesystem::path target, std::filesystem::path path,
        std::filesystem::path name, int descriptor);
    static std::unique_ptr<Replacement> create(
        const std::filesystem::path& target, const std::filesystem::path& folder);
    static std::optional<std::filesystem::path> folderOfLive(const std::filesystem::path& path);
    bool hasName() const { return path_ == name_; } // also before it is committed

    const std::filesystem::path target_;
    std::filesystem::path path_;
    const std::filesystem::path name_; // the one that it has at the latest when it is committed
    int descriptor_; // -1 while it is set aside
    std::optional<ShelvedFile> shelved_;
    struct Leftover* leftover_; // null while there is no name
    Version accepted_; // of the target
};

// Has new files be for their owner alone from now on, if this one is and is not the process's own:
// a copy or an extract must not tell more people. Who saves what is private here on a share has the
// people there read it.
void keepAsPrivateAs(const std::filesystem::path& file);

// Has a folder of the process's own go, with all in it, when a signal ends the process.
void countAsLeftover(const std::filesystem::path& folder);

// Removes those folders and the new files that are not committed, for a process that ends at once.
// From any thread.
void removeLeftovers();

}
