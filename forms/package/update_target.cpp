/*
 * Lets an update write into a file in a way that can be undone until the commit. InPlaceTarget
 * works on the given file and keeps the bytes it cuts off in memory; ReplacingTarget writes a
 * separate file, which takes the place of the old one with the commit. In both, isDone_ makes a
 * rollBack after a commit or another rollBack do nothing, and the destructors rely on that.
 */
#include "forms/package/update_target.h"

#include "forms/package/zip/record_io.h"

#include <string>
#include <utility>

namespace pkg::zip {
namespace {

template <class Action> void ignoringErrors(Action action)
{
    try {
        action();
    } catch (...) {
    }
}

class InPlaceTarget final : public UpdateTarget {
public:
    InPlaceTarget(std::shared_ptr<IPkgFSFile> file, std::optional<std::uint64_t> cutAt)
        : UpdateTarget(std::move(file))
    {
        if (!file_->isSeekable())
            return;
        length_ = sizeOf(*file_);
        start_ = cutAt.value_or(length_);
        if (start_ == length_)
            return;
        tail_ = readAt(*reopenForReading(*file_), start_,
            static_cast<std::uint32_t>(length_ - start_), PackageError::shortHeader);
        // The cut comes last: if reading the tail throws, the file is still whole.
        file_->truncate(start_);
    }
    ~InPlaceTarget() override
    {
        ignoringErrors([&] { rollBack(); });
    }

    void commit() override
    {
        file_->flush();
        isDone_ = true;
    }

    void rollBack() override
    {
        if (isDone_ || !file_->isSeekable())
            return;
        // With 1000 bytes cut at 700, the tail has 300 bytes; they go back to 700 and the file is
        // cut to 1000, however far the update wrote. The tail counts by itself because the update
        // may have written just 300 bytes, too.
        if (!tail_.empty() || sizeOf(*file_) != length_) {
            // Where there is no room left on the disk, there is for what replaces something.
            file_->seek(static_cast<std::int64_t>(start_));
            writeBytes(*file_, tail_);
            file_->truncate(length_);
            file_->flush();
        }
        isDone_ = true;
    }

private:
    std::uint64_t length_ = 0;
    std::uint64_t start_ = 0;
    std::string tail_; // what stood behind the start
    bool isDone_ = false;
};

class ReplacingTarget final : public UpdateTarget {
public:
    ReplacingTarget(const std::shared_ptr<IPkgFSFileName>& replaced, std::uint32_t mode)
        : UpdateTarget(replaced->fileSystem().createReplacement(replaced, mode))
        , replaced_(replaced)
    {
    }
    ~ReplacingTarget() override
    {
        ignoringErrors([&] { rollBack(); });
    }

    void commit() override
    {
        file_->flush();
        file_->replaceFile(replaced_);
        isDone_ = true;
    }

    void rollBack() override
    {
        // The flag is set before the deletion, so the destructor doesn't try again when that
        // throws.
        if (!std::exchange(isDone_, true))
            replaced_->fileSystem().deleteFile(*file_->fileName());
    }

private:
    std::shared_ptr<IPkgFSFileName> replaced_;
    bool isDone_ = false;
};

}

UpdateTarget::UpdateTarget(std::shared_ptr<IPkgFSFile> file)
    : file_(std::move(file))
{
}

std::unique_ptr<UpdateTarget> updateInPlace(
    std::shared_ptr<IPkgFSFile> file, std::optional<std::uint64_t> cutAt)
{
    return std::make_unique<InPlaceTarget>(std::move(file), cutAt);
}

std::unique_ptr<UpdateTarget> updateInto(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    return std::make_unique<ReplacingTarget>(name, mode);
}

}
