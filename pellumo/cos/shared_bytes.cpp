/*
 * Gathers bytes in memory, moves them to an unnamed file once they pass 16 MiB, and hands them out
 * as shared read-only ranges over a string or a mapping of that file. Between calls a collector
 * keeps its bytes in either `text_` or `file_`, and a failed write brings them back into `text_`
 * for good. What `take` returns outlives the collector. Long outputs are strung together from such
 * ranges and loose text, in order, without copying the large ones.
 */
#include "pellumo/cos/shared_bytes.h"

#include "pellumo/cos/safe_file.h"
#include "pellumo/support/temporary_files.h"

#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <new>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace pellumo::cos {
namespace {

constexpr std::size_t mostInMemory = 16 << 20;

// Where /tmp is memory itself, nothing would be won by a file there.
int makeNamelessFile()
{
    const char* const chosen = std::getenv("TMPDIR");
    // An empty TMPDIR counts as unset. Where no unnamed file can be made, the next folder is
    // tried.
    for (const char* folder : {chosen && *chosen ? chosen : "/var/tmp", "/tmp"})
        if (const int file = ::open(folder, O_TMPFILE | O_RDWR | O_CLOEXEC | O_EXCL, 0600);
            file >= 0)
            return file;
    return -1;
}

}

SharedBytes::SharedBytes(std::string bytes)
{
    if (bytes.empty())
        return;
    const auto owner = std::make_shared<const std::string>(std::move(bytes));
    // The view must be of the shared string, since the characters of a short string move with it.
    view_ = *owner;
    owner_ = owner;
}

std::optional<SharedBytes> SharedBytes::ofFile(const std::string& path)
{
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    BytesCollector bytes;
    if (!error && size > mostInMemory && support::isTemporaryFile(path)) { // nobody else writes it
        // The file itself is mapped, without a copy. The collector closes it on return, which
        // leaves the mapping intact.
        bytes.file_ = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
        bytes.fileSize_ = size;
        return bytes.file_ < 0 ? std::nullopt : std::optional{bytes.take()};
    }
    if (!error)
        bytes.expect(size);
    const bool isRead = readInPieces(path, [&](std::string_view piece) {
        bytes.append(piece);
        return true;
    });
    return isRead ? std::optional{bytes.take()} : std::nullopt;
}

void SharedBytes::leaveMemory() const
{
    // Only a mapped file can fill its pages again; on the heap the bytes would be lost.
    if (!isInFile_)
        return;
    const auto page = static_cast<std::uintptr_t>(::sysconf(_SC_PAGESIZE));
    // madvise wants the start of a page, and a part may begin anywhere: with pages of 4096 bytes,
    // 0x5010 becomes 0x5000. That is still inside the mapping, which begins on a page.
    const auto start = reinterpret_cast<std::uintptr_t>(view_.data()) & ~(page - 1);
    const auto end = reinterpret_cast<std::uintptr_t>(view_.data()) + view_.size();
    ::madvise(reinterpret_cast<void*>(start), end - start, MADV_DONTNEED);
}

BytesCollector::~BytesCollector()
{
    if (file_ >= 0)
        ::close(file_);
}

void BytesCollector::expect(std::size_t size)
{
    if (size > mostInMemory)
        hasNoFile_ = (file_ = makeNamelessFile()) < 0;
    if (file_ < 0)
        text_.reserve(size);
}

void BytesCollector::append(std::string_view piece)
{
    // With 10 MiB held, a piece of 7 MiB passes the limit: the 10 are written first, then the
    // piece behind them. `hasNoFile_` keeps a failed attempt from being repeated for every piece.
    if (text_.size() + piece.size() > mostInMemory && file_ < 0 && !hasNoFile_) {
        hasNoFile_ = (file_ = makeNamelessFile()) < 0;
        if (file_ >= 0 && write(text_))
            text_ = {};
    }
    if (file_ < 0 || !write(piece))
        text_ += piece;
}

// False when the disk is full: then all of it is in memory again.
bool BytesCollector::write(std::string_view piece)
{
    const std::size_t start = fileSize_;
    while (!piece.empty()) {
        const ssize_t count = ::write(file_, piece.data(), piece.size());
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0) {
            // Forgets what was written of this piece, as the caller still has all of it in `text_`
            // or adds it there afterwards.
            fileSize_ = start;
            returnToMemory();
            return false;
        }
        piece.remove_prefix(static_cast<std::size_t>(count));
        fileSize_ += static_cast<std::size_t>(count);
    }
    return true;
}

void BytesCollector::returnToMemory()
{
    std::string bytes(fileSize_, '\0');
    for (std::size_t done = 0; done < bytes.size();) {
        const ssize_t count
            = ::pread(file_, bytes.data() + done, bytes.size() - done, static_cast<off_t>(done));
        if (count == 0 || (count < 0 && errno != EINTR))
            throw std::bad_alloc{};
        done += count < 0 ? 0 : static_cast<std::size_t>(count);
    }
    // If it was `text_` itself that couldn't be written, `fileSize_` is 0 and nothing is added.
    text_.insert(0, bytes);
    ::close(file_);
    file_ = -1;
    hasNoFile_ = true;
}

SharedBytes BytesCollector::take()
{
    // A length of 0 can't be mapped, and `text_` is empty then too.
    if (file_ < 0 || fileSize_ == 0)
        return {std::move(text_)};
    const std::size_t size = fileSize_;
    void* const start = ::mmap(nullptr, size, PROT_READ, MAP_SHARED, file_, 0);
    if (start == MAP_FAILED)
        throw std::bad_alloc{};
    const auto unmap = [size](const void* mapped) { ::munmap(const_cast<void*>(mapped), size); };
    return {
        std::shared_ptr<const void>{start, unmap}, {static_cast<const char*>(start), size}, true};
}

void FilePieces::append(const SharedBytes& piece)
{
    constexpr std::size_t worthSharing = 64 << 10;
    if (piece.size() < worthSharing) {
        text_ += piece.view();
        return;
    }
    // The loose text stands before this piece, so it has to become a piece first.
    endText();
    size_ += piece.size();
    pieces_.push_back(piece);
}

void FilePieces::append(FilePieces other)
{
    for (const SharedBytes& piece : other.pieces_)
        append(piece);
    append(SharedBytes{std::move(other.text_)});
}

void FilePieces::endText()
{
    size_ += text_.size();
    if (!text_.empty())
        pieces_.emplace_back(std::exchange(text_, {}));
}

std::vector<std::string_view> FilePieces::views() const
{
    std::vector<std::string_view> views(pieces_.begin(), pieces_.end());
    views.push_back(text_);
    return views;
}

void FilePieces::leaveMemory() const
{
    for (const SharedBytes& piece : pieces_)
        piece.leaveMemory();
}

std::string FilePieces::joined() const
{
    std::string bytes;
    bytes.reserve(size());
    for (const std::string_view piece : views())
        bytes += piece;
    return bytes;
}

}
