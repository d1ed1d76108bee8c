/*
 * Wraps a byte stream in another one that delivers the same bytes as hexadecimal or Base64 text. A
 * read pulls pieces of the source through the chosen filter until enough text is waiting, hands
 * out what was asked for and keeps the rest for the next read. When the source ends, the filter is
 * called once more with empty input, which lets Base64 write its last group. The state belongs to
 * the new stream, whose destroy callback deletes it.
 */
#include "forms/util/encoding_stream.h"

#include "forms/util/host_callback.h"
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
        constexpr char alphabet[]
            = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
        carry_.append(input);
        // Padding may stand only at the very end, so one or two spare bytes wait for the next
        // piece: 4096 bytes make 1365 groups and leave 1.
        const std::size_t keep = input.empty() ? 0 : carry_.size() % 3;
        const std::size_t end = carry_.size() - keep;
        std::string output;
        for (std::size_t i = 0; i < end; i += 3) {
            const std::size_t count = std::min<std::size_t>(3, end - i);
            std::uint32_t group = 0;
            // Bytes that are missing from the last group count as zero bits.
            for (std::size_t j = 0; j < 3; ++j)
                group = group << 8 | (j < count ? static_cast<unsigned char>(carry_[i + j]) : 0);
            // One byte more takes one character more: a lone "M" (0x4D) becomes "TQ==", two
            // characters and two signs of padding.
            for (std::size_t j = 0; j < 4; ++j)
                output += j <= count ? alphabet[group >> (18 - 6 * j) & 0x3F] : '=';
        }
        carry_.erase(0, end);
        return output;
    }

private:
    std::string carry_; // what does not fill a group yet
};

class CHexEncoder final : public CFilter {
public:
    std::string filter(std::string_view input) override
    {
        constexpr char digits[] = "0123456789ABCDEF";
        std::string output;
        // Without the cast a byte from 0x80 up could be negative where char is signed, and so
        // would be the index.
        for (const char c : input)
            output.append({digits[static_cast<unsigned char>(c) >> 4], digits[c & 0xF]});
        return output;
    }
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
        // Fewer bytes than asked for are returned only at the end. The flag keeps later reads from
        // calling the source and the filter again, as text may still be waiting then.
        while (undelivered.size() < size && !atEnd) {
            char piece[4096];
            const std::uint32_t count = PeluSupport.readStream(piece, 1, sizeof piece, source);
            atEnd = count == 0;
            undelivered += encoder->filter({piece, count});
        }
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
