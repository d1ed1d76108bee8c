#pragma once

#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/io/stream_impl.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class xqCharConverter;
class xqLocalCopy;

// The engine's stream of bytes and text, over a file, an address or memory. It buffers what it
// reads and writes. Errors of the file raise xqExFull with its name.
class xqStreamFile {
public:
    xqStreamFile();
    xqStreamFile(const xqFileId& file, const xqStreamOpenMode& mode);
    // Close what was written: the destructor tells of no errors and sends nothing to an address,
    // which so never gets half a document.
    virtual ~xqStreamFile();
    xqStreamFile(const xqStreamFile&) = delete;
    xqStreamFile& operator=(const xqStreamFile&) = delete;

    // Addresses are fetched first, and what was written is sent to them by close.
    void open(const xqFileId& file, const xqStreamOpenMode& mode = {});
    // When the last bytes can't be written, the stream stays open with them.
    void close();
    bool isOpen() const { return !layers_.empty(); }

    // Less than asked for only at the end, which isEndReached tells from then on.
    std::size_t readBytes(void* buffer, std::size_t size);
    bool readByte(std::uint8_t& byte)
    {
        if (position_ >= end_)
            return readBytes(&byte, 1) == 1;
        byte = static_cast<std::uint8_t>(buffer_[position_++]);
        return true;
    }
    std::string readRest();
    bool isEndReached() const { return isEndReached_; }
    void writeBytes(std::string_view bytes);
    void copyFrom(xqStreamFile& other);

    // The character set of text, UTF-8 at first. Null writes text as it is, and reads Latin-1. A
    // byte-order mark at the start of the stream decides for Latin-1 and for UTF-16 without a
    // stated order.
    void setCharConverter(const xqCharConverter* converter);
    const xqCharConverter* getCharConverter() const { return converter_; }
    // Any line end will do, and so will a 0; it isn't part of the line.
    xqString readLine();
    // Appends the rest, with line feeds between the lines and none at the end.
    void readAllText(xqString& text);
    void writeText(std::string_view text, bool endsLine = false);

    std::int64_t tell();
    void seek(const xqStreamPos& position);
    void seek(std::int64_t offset) { seek(xqStreamPos{offset}); }
    void flush();
    void setSize(const xqStreamPos& size);

    // On top of what there is.
    void pushTransformer(std::unique_ptr<xqStreamFileTransformer> transformer);
    void popTransformer(); // nothing when there is none

    xqString getFileName() const; // for an address, that of its temporary copy
    bool isOfAddress() const;
    xqStreamFileImpl::Kind getImplKind() const { return source().getKind(); }

protected:
    xqStreamFile(std::unique_ptr<xqStreamFileImpl> source, const xqStreamOpenMode& mode);
    xqStreamFileImpl& source() const;

private:
    xqStreamFileTransformer& top() const;
    void finish(bool uploads);
    void abandon() noexcept;
    void settle();
    bool readAhead();
    std::string_view peekBytes();
    std::size_t readFromTop(char* buffer, std::size_t size);
    void checkUTF16Access(const xqCharConverter* converter, const xqStreamOpenMode& mode) const;
    void detectCharacterSet();
    xqString readUTF16Line();
    [[noreturn]] void raiseError(std::uint16_t messageId) const;

    std::vector<std::unique_ptr<xqStreamFileTransformer>> layers_; // the source first
    xqStreamOpenMode mode_;
    std::unique_ptr<xqLocalCopy> localCopy_;
    // Either holds what was read ahead, up to end_, or what waits to be written; end_ is then 0.
    std::unique_ptr<char[]> buffer_;
    std::size_t position_ = 0;
    std::size_t end_ = 0;
    std::int64_t bufferStart_ = 0; // where in the stream that was read
    bool isEndReached_ = false;
    const xqCharConverter* converter_;
    std::unique_ptr<xqCharConverter> ownConverter_;
};
