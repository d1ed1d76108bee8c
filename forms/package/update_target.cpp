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
        file_->truncate(start_);
    }
    ~InPlaceTarget() override
    {
        ignoringErrors([&] { rollBack(); });
    }

    std::shared_ptr<IPkgFSFile> commit() override
    {
        file_->flush();
        isDone_ = true;
        return file_;
    }

    void rollBack() override
    {
        if (isDone_ || !file_->isSeekable())
            return;
        if (!tail_.empty() || sizeOf(*file_) != length_) {
            file_->truncate(start_);
            file_->seek(static_cast<std::int64_t>(start_));
            writeBytes(*file_, tail_);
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
    explicit ReplacingTarget(std::shared_ptr<IPkgFSFileName> replaced)
        : UpdateTarget(replaced->fileSystem().createTempFile())
        , replaced_(std::move(replaced))
        , tempFile_(file_->fileName())
    {
    }
    ~ReplacingTarget() override
    {
        file_.reset();
        tempFile_->fileSystem().deleteFile(*tempFile_);
    }

    std::shared_ptr<IPkgFSFile> commit() override
    {
        IPkgFileSystem& fileSystem = replaced_->fileSystem();
        file_->flush();
        fileSystem.replaceFile(*tempFile_, *replaced_);
        return fileSystem.openFile(replaced_, openRead | openWrite);
    }

private:
    std::shared_ptr<IPkgFSFileName> replaced_;
    std::shared_ptr<IPkgFSFileName> tempFile_;
};

}

UpdateTarget::UpdateTarget(std::shared_ptr<IPkgFSFile> file)
    : file_(std::move(file))
{
}

std::shared_ptr<IPkgFSFile> UpdateTarget::commit()
{
    file_->flush();
    return file_;
}

std::unique_ptr<UpdateTarget> updateInPlace(
    std::shared_ptr<IPkgFSFile> file, std::optional<std::uint64_t> cutAt)
{
    return std::make_unique<InPlaceTarget>(std::move(file), cutAt);
}

std::unique_ptr<UpdateTarget> updateInto(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode, const IPkgFSFile& own)
{
    IPkgFileSystem& fileSystem = name->fileSystem();
    if (fileSystem.isSameFile(*name, *own.fileName()))
        return std::make_unique<ReplacingTarget>(name);
    return std::make_unique<UpdateTarget>(fileSystem.openFile(name, mode));
}

}
