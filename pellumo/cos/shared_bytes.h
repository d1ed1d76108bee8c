#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pellumo::cos {

// What a file or a stream holds. Copies share it, so that nobody asks what one costs. Large ones,
// such as a film that is attached, don't stand in memory but in a file of their own that has no
// name and ends with the process.
class SharedBytes {
public:
    SharedBytes() = default;
    SharedBytes(std::string bytes);

    // Null, with errno set, when it can't be read. What others do to the file later changes
    // nothing.
    static std::optional<SharedBytes> ofFile(const std::string& path);

    std::string_view view() const { return view_; }
    operator std::string_view() const { return view_; }
    std::size_t size() const { return view_.size(); }
    bool empty() const { return view_.empty(); }

    // The part that `inside` is a view of.
    SharedBytes part(std::string_view inside) const { return {owner_, inside, isInFile_}; }

    // For who has looked at all of them: what has come into memory by that goes, until it is needed
    // again.
    void leaveMemory() const;

private:
    friend class BytesCollector;
    SharedBytes(std::shared_ptr<const void> owner, std::string_view view, bool isInFile)
        : owner_{std::move(owner)}
        , view_{view}
        , isInFile_{isInFile}
    {
    }

    std::shared_ptr<const void> owner_;
    std::string_view view_;
    bool isInFile_ = false;
};

// Makes them of pieces.
class BytesCollector {
public:
    BytesCollector() = default;
    ~BytesCollector();
    BytesCollector(const BytesCollector&) = delete;
    BytesCollector& operator=(const BytesCollector&) = delete;

    void expect(std::size_t size); // before the first one
    void append(std::string_view piece);
    SharedBytes take();

private:
    friend class SharedBytes;
    bool write(std::string_view piece);
    void returnToMemory();

    std::string text_;
    int file_ = -1;
    std::size_t fileSize_ = 0;
    bool hasNoFile_ = false;
};

// A file in the order of its pieces.
class FilePieces {
public:
    std::string& text() { return text_; } // its end, to be written on
    void append(const SharedBytes& piece);
    void append(FilePieces other);

    std::size_t size() const { return size_ + text_.size(); }
    bool empty() const { return size() == 0; }
    std::vector<std::string_view> views() const;
    std::string joined() const;
    void leaveMemory() const;

private:
    void endText();

    std::vector<SharedBytes> pieces_;
    std::size_t size_ = 0; // of those
    std::string text_; // behind them
};

}
