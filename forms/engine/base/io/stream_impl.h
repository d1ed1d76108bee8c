#pragma once

#include "forms/engine/base/io/stream_pos.h"
#include "forms/engine/base/xq_string.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

// What an open stream stands on: the source of the bytes, and on top of it whatever changes them on
// their way.
class xqStreamFileTransformer {
public:
    virtual ~xqStreamFileTransformer() = default;

    // The number of bytes read; 0 at the end.
    virtual std::size_t read(char* buffer, std::size_t size) = 0;
    virtual void write(std::string_view bytes) = 0;
    // These pass through; positions count from where the transformer was attached.
    virtual bool isAtEnd();
    virtual void setSize(const xqStreamPos& size);
    virtual void flush();
    virtual std::int64_t tell();
    virtual void seek(const xqStreamPos& position);

    // Raises EngineError::internal for null.
    void attach(xqStreamFileTransformer* wrapped);
    xqStreamFileTransformer* getWrapped() const { return wrapped_; }

private:
    xqStreamFileTransformer* wrapped_ = nullptr;
    std::int64_t attachedAt_ = 0;
};

// Where the bytes come from and go to: a file or memory.
class xqStreamFileImpl : public xqStreamFileTransformer {
public:
    enum class Kind { file, memory, fixedMemory };

    virtual Kind getKind() const { return Kind::file; }
    virtual void close() { } // for good; the destructor does it without telling errors
    virtual std::string_view content() const { return {}; } // of memory
    const xqString& getName() const { return name_; } // of the file; empty for memory

protected:
    void setName(const xqString& name) { name_ = name; }

private:
    xqString name_;
};

// Bytes read through it are Base64 text, with a line feed after every 76 characters.
std::unique_ptr<xqStreamFileTransformer> makeBase64StreamTransformer();
