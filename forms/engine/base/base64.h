#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>
#include <string>
#include <string_view>

// With wrapping, a line feed stands after every 76 characters.
xqString EncodeBase64(std::string_view bytes, bool wraps = false);
std::size_t GetBase64EncodedLength(std::size_t byteCount, bool wraps);

// Skips white space and ends at "=". Raises EngineError::invalidBase64 for other characters, and
// for a last character with more bits than its byte needs.
std::string DecodeBase64(std::string_view text);

// Encodes a stream in chunks of any size.
class Base64Encoder {
public:
    explicit Base64Encoder(bool wraps = true)
        : wraps_(wraps)
    {
    }

    void encode(std::string_view bytes, std::string& output);
    void finish(std::string& output); // once, after the last chunk

private:
    void writeGroup(std::string_view bytes, std::string& output);

    bool wraps_;
    std::string rest_; // what isn't a whole group of three bytes yet
    std::size_t written_ = 0; // places the line feeds
};

// Decodes what it can of a chunk. Returns how many characters at its end belong to the next chunk;
// none once "=" ended the text. DecodeBase64 reads those that no chunk follows.
struct Base64Chunk {
    std::size_t unconsumed;
    bool isEnded;
};
Base64Chunk DecodeBase64Chunk(std::string_view text, std::string& output);
