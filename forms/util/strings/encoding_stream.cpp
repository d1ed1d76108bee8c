/*
 * Puts an encoder behind the read and destroy procedures of a host stream. A read pulls pieces of
 * the source through the encoder until enough text is waiting or the source ends; what the
 * caller's buffer can't take stays in `undelivered` for the next read. The EncodingStream is the
 * data of the host stream, and the destroy procedure deletes it.
 */
#include "forms/util/strings/encoding_stream.h"

#include "forms/engine/base/base64.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>

namespace {

class CFilter {
public:
    virtual ~CFilter() = default;
    // The text of as many bytes as can be written by now; of all that are left when there is no
    // input.
    virtual std::string filter(std::string_view input) = 0;
};

class CBase64Encoder final : public CFilter {
public:
    std::string filter(std::string_view input) override
    {
        std::string output;
        encoder_.encode(input, output);
        // Base64 works on groups of three bytes, so one or two may be waiting until the end.
        if (input.empty())
            encoder_.finish(output);
        return output;
    }

private:
    Base64Encoder encoder_{false};
};

class CHexEncoder final : public CFilter {
public:
    // Each byte gives its two digits by itself, so nothing waits for the end.
    std::string filter(std::string_view input) override { return toHex(input); }
};

struct EncodingStream {
    ByteStream source;
    bool ownsSource;
    std::unique_ptr<CFilter> encoder;
    std::string undelivered;
    bool atEnd = false;

    ~EncodingStream()
    {
        if (ownsSource)
            PeluSupport.closeStream(source);
    }

    std::uint32_t read(char* buffer, std::uint32_t size)
    {
        while (undelivered.size() < size && !atEnd) {
            char piece[4096];
            const std::uint32_t count = PeluSupport.readStream(piece, 1, sizeof piece, source);
            // The empty piece still goes through the filter, which lets the encoder finish.
            // `atEnd` then ends the loop for good, so this happens once.
            atEnd = count == 0;
            undelivered += encoder->filter({piece, count});
        }
        // Fewer than `size` bytes come only when the source has ended.
        const std::size_t count = undelivered.copy(buffer, size);
        undelivered.erase(0, count);
        return static_cast<std::uint32_t>(count);
    }
};

std::uint32_t EncodingStreamRead(void* buffer, std::uint32_t size, void* stream)
{
    return static_cast<EncodingStream*>(stream)->read(static_cast<char*>(buffer), size);
}

void EncodingStreamDestroy(void* stream)
{
    delete static_cast<EncodingStream*>(stream);
}

}

ByteStream NewEncodingStream(ByteStream source, StreamEncoding encoding, bool ownsSource)
{
    std::unique_ptr<CFilter> encoder;
    if (encoding == StreamEncoding::hexadecimal)
        encoder = std::make_unique<CHexEncoder>();
    else
        encoder = std::make_unique<CBase64Encoder>();
    const StreamProcs procs{.read = hostCallback<EncodingStreamRead>(),
        .destroy = hostCallback<EncodingStreamDestroy>()};
    return PeluSupport.newProcsStream(
        &procs, new EncodingStream{source, ownsSource, std::move(encoder)});
}
