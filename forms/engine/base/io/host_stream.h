#pragma once

#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/io/stream_impl.h"

// A file of the host. Its errors become engine errors with the file's name and the host's own
// words.
class xqASStreamFileImpl final : public xqStreamFileImpl {
public:
    xqASStreamFileImpl(const xqFileId& file, const xqStreamOpenMode& mode);
    ~xqASStreamFileImpl() override;

    std::size_t read(char* buffer, std::size_t size) override;
    // Either all bytes are written, or the position stays for another try.
    void write(std::string_view bytes) override;
    bool isAtEnd() override;
    void setSize(const xqStreamPos& size) override;
    void flush() override;
    std::int64_t tell() override { return position_; }
    void seek(const xqStreamPos& position) override;
    void close() override;

private:
    template <class Calls> void callHost(std::uint16_t messageId, Calls&& calls);
    std::int64_t offsetOf(const xqStreamPos& position) const;
    [[noreturn]] void raiseHostError(std::uint16_t messageId, std::int32_t hostError) const;

    HostFile file_ = nullptr;
    std::int64_t position_ = 0;
    bool hasChanges_ = false;
};
