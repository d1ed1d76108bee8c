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
    // In whole groups of three bytes, until the last one.
    void encodeMore(std::size_t size)
    {
        std::string bytes(size / 4 * 3 + 3, '\0');
        std::size_t count = 0;
        while (count < bytes.size()) {
            const std::size_t part = getWrapped()->read(bytes.data() + count, bytes.size() - count);
            if (part == 0)
                break;
            count += part;
        }
        isEnded_ = count < bytes.size() || getWrapped()->isAtEnd();
        encoder_.encode({bytes.data(), count}, isEnded_, encoded_);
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
