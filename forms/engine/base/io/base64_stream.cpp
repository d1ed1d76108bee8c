/*
 * Turns the bytes of the wrapped stream into Base64 text while they are read. Each read encodes
 * what the caller's buffer needs and keeps surplus characters for the next one; writes are
 * dropped.
 */
#include "forms/engine/base/base64.h"
#include "forms/engine/base/io/stream_impl.h"

#include <algorithm>

namespace {

class xqBase64StreamTransformer final : public xqStreamFileTransformer {
public:
    std::size_t read(char* buffer, std::size_t size) override
    {
        while (encoded_.size() < size && !isEnded_)
            encodeMore(size - encoded_.size());
        const std::size_t count = encoded_.copy(buffer, size);
        encoded_.erase(0, count);
        return count;
    }
    void write(std::string_view) override { }
    bool isAtEnd() override { return isEnded_ && encoded_.empty(); }

private:
    void encodeMore(std::size_t size)
    {
        // Three bytes give four characters, and the added 3 covers the rest: 10 characters wanted
        // ask for 9 bytes, which give 12.
        std::string bytes(size / 4 * 3 + 3, '\0');
        const std::size_t count = getWrapped()->read(bytes.data(), bytes.size());
        encoder_.encode({bytes.data(), count}, encoded_);
        isEnded_ = count == 0 || getWrapped()->isAtEnd();
        if (isEnded_)
            encoder_.finish(encoded_);
    }

    Base64Encoder encoder_;
    std::string encoded_; // and not yet read
    bool isEnded_ = false;
};

}

std::unique_ptr<xqStreamFileTransformer> makeBase64StreamTransformer()
{
    return std::make_unique<xqBase64StreamTransformer>();
}
