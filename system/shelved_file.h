#pragma once

#include <sys/types.h>

namespace os {

// An open file that is set aside, with its locks, and also where it has no name. It ends with the
// process like any other, but isn't one of those that the process may have open at once: that is
// 1,024 on many systems. Where that can't be had, it goes on to be one of them.
class ShelvedFile {
public:
    explicit ShelvedFile(int descriptor); // which is its own from now on
    ~ShelvedFile(); // closes it
    ShelvedFile(const ShelvedFile&) = delete;
    ShelvedFile& operator=(const ShelvedFile&) = delete;

    // A descriptor for the caller, who closes it; there is nothing on the shelf then. -1, with
    // errno set, when too many files are open, and the file stays.
    int take();

private:
    class Shelf* shelf_ = nullptr; // none where the process has it open itself
    int number_; // there; -1 once it is taken
};

}
