#pragma once

#include "pellumo/api/types.h"

#include <chrono>
#include <vector>

struct FileInfo;

namespace CAS {

// Walks over everything in a folder and its sub-folders; what a folder holds follows the folder. A
// server can list folders in folders without end, so the walk ends once there are too many.
//
//     FolderWalker walker;
//     for (bool more = walker.start(fileSystem, folder); more; more = walker.next())
//         use(walker.currentItem());
class FolderWalker {
public:
    FolderWalker();
    ~FolderWalker();
    FolderWalker(const FolderWalker&) = delete;
    FolderWalker& operator=(const FolderWalker&) = delete;

    // True when there is a first item. Without a file system the host's default one is meant.
    bool start(FileSystem fileSystem, ::Path folder);
    bool next();
    ::Path currentItem() const; // lent until the next step
    const FileInfo& currentInfo() const; // while there is an item
    bool isCutShort() const { return isCutShort_; }
    void reset();

private:
    struct Level; // of the folder itself first, then of the sub-folders down to the current item
    bool enter(::Path folder);

    std::vector<Level> levels_;
    FileSystem fileSystem_ = nullptr;
    int folders_ = 0;
    std::chrono::steady_clock::duration time_{}; // that it took to list them
    bool isCutShort_ = false;
};

}
