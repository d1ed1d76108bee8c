#pragma once

#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/io/stream_impl.h"
#include "forms/engine/base/unicode.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class xqCharConverter;
class xqLocalCopy;

// The engine's stream of bytes and text, over a file, an address or memory. It buffers what it reads
// and writes. Errors of the file raise xqExFull with its name.
class xqStreamFile {
public:
    xqStreamFile();
    xqStreamFile(const xqFileId& file, const xqStreamOpenMode& mode);
    // Closes the stream; errors are lost then, so close what was written. An address that was being
    // written keeps its old content while an exception passes.
    virtual ~xqStreamFile();
    xqStreamFile(const xqStreamFile&) = delete;
    xqStreamFile& operator=(const xqStreamFile&) = delete;

    // Addresses are fetched first, and sent when the stream is closed.
    void open(const xqFileId& file, const xqStreamOpenMode& mode = {});
    void close();
    bool isOpen() const { return !layers_.empty(); }

    // Less than asked for only at the end, which isEndReached tells from then on.
    std::size_t readBytes(void* buffer, std::size_t size);
    bool readByte(std::uint8_t& byte);
    bool isEndReached() const { return isEndReached_; }
    void writeBytes(std::string_view bytes);
    void copyFrom(xqStreamFile& other);

    // The character set of text, UTF-8 at first. Null writes and reads text as it is.
    void setCharConverter(const xqCharConverter* converter);
    // Any line end will do; it isn't part of the line.
    xqString readLine();
    // Appends the rest, with line feeds between the lines and none at the end.
    void readAllText(xqString& text);
    void writeText(std::string_view text, bool endsLine = false);

    std::int64_t tell();
    void seek(const xqStreamPos& position);
    void seek(std::int64_t offset) { seek({offset}); }
    void flush();
    void setSize(const xqStreamPos& size);

    // On top of what there is.
    void pushTransformer(std::unique_ptr<xqStreamFileTransformer> transformer);
    void popTransformer();

    xqString getFileName() const;
    xqStreamFileImpl::Kind getImplKind() const;

protected:
    xqStreamFile(std::unique_ptr<xqStreamFileImpl> source, const xqStreamOpenMode& mode);
    xqStreamFileImpl& source() const;

private:
    xqStreamFileTransformer& top() const { return *layers_.back(); }
    void syncReadPosition();
    void flushWriteBuffer();
    void startReading();
    void startWriting();
    [[noreturn]] void raiseError(std::uint16_t messageId, bool withName) const;

    std::vector<std::unique_ptr<xqStreamFileTransformer>> layers_; // the source first
    xqStreamOpenMode mode_;
    std::unique_ptr<xqLocalCopy> localCopy_;
    // Either holds what was read ahead or what waits to be written.
    std::string buffer_;
    std::size_t position_ = 0; // in what was read ahead
    std::int64_t bufferStart_ = 0;
    bool isReading_ = true;
    bool isEndReached_ = false;
    std::unique_ptr<xqCharConverter> ownConverter_;
    const xqCharConverter* converter_;
    UTF16Order utf16Order_ = UTF16Order::unknown;
    bool isUTF16_ = false;
    bool hasWritten_ = false;
};
