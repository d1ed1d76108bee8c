#include "forms/host/files/folder_walker.h"

#include "pellumo/api/pelu_support.h"

#include <utility>

namespace CAS {

struct FolderWalker::Level {
    FileSystem fileSystem;
    FileInfo info;
    ::Path item = nullptr;
    FolderItems items; // behind what the first item fills

    Level(FileSystem fileSystem, ::Path folder)
        : fileSystem(fileSystem)
        , items(PeluSupport.firstFolderItem(fileSystem, folder, &info, &item))
    {
    }
    Level(Level&& other) noexcept
        : fileSystem(other.fileSystem)
        , info(other.info)
        , item(std::exchange(other.item, nullptr))
        , items(std::exchange(other.items, nullptr))
    {
    }
    ~Level()
    {
        releaseItem();
        if (items)
            PeluSupport.endFolderItems(items);
    }

    bool advance()
    {
        releaseItem();
        info = {};
        return PeluSupport.nextFolderItem(items, &info, &item);
    }

private:
    void releaseItem()
    {
        if (::Path path = std::exchange(item, nullptr))
            PeluSupport.releasePath(fileSystem, path);
    }
};

FolderWalker::FolderWalker() = default;

FolderWalker::~FolderWalker()
{
    reset();
}

bool FolderWalker::start(FileSystem fileSystem, ::Path folder)
{
    reset();
    fileSystem_ = fileSystem ? fileSystem : PeluSupport.getDefaultFileSystem();
    return folder && enter(folder);
}

bool FolderWalker::enter(::Path folder)
{
    constexpr int mostFolders = 1000;
    constexpr std::size_t mostLevels = 100;
    constexpr std::chrono::seconds longest{30};
    using Clock = std::chrono::steady_clock;
    isCutShort_ |= ++folders_ > mostFolders || levels_.size() >= mostLevels || time_ > longest;
    if (isCutShort_)
        return false;
    const Clock::time_point start = Clock::now();
    Level level{fileSystem_, folder};
    time_ += Clock::now() - start;
    if (!level.items)
        return false;
    levels_.push_back(std::move(level));
    return true;
}

bool FolderWalker::next()
{
    constexpr std::uint16_t isFolder = 1;
    if (!levels_.empty() && levels_.back().info.kind == isFolder && enter(levels_.back().item))
        return true;
    while (!levels_.empty()) {
        if (!isCutShort_ && levels_.back().advance())
            return true;
        levels_.pop_back();
    }
    return false;
}

::Path FolderWalker::currentItem() const
{
    return levels_.empty() ? nullptr : levels_.back().item;
}

const FileInfo& FolderWalker::currentInfo() const
{
    return levels_.back().info;
}

void FolderWalker::reset()
{
    while (!levels_.empty())
        levels_.pop_back();
    folders_ = 0;
    time_ = {};
    isCutShort_ = false;
}

}
