/*
 * Reads PDF stream data through a fixed buffer, either into one string with a limit or piece by
 * piece into a callback. OpenData closes the stream on the way out, and a stream that couldn't be
 * opened reads as empty.
 */
#include "forms/host/values/stream_data.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

namespace {

struct OpenData {
    explicit OpenData(CosObj object)
        : stream{Cos.openStreamData(object, CosData::decoded)}
    {
    }
    // A copy would close the same stream twice.
    OpenData(const OpenData&) = delete;
    ~OpenData()
    {
        if (stream)
            PeluSupport.closeStream(stream);
    }

    const ByteStream stream;
};

}

std::string ReadStreamData(CosObj stream, std::size_t limit)
{
    const OpenData data{stream};
    return ReadWholeStream(data.stream, limit);
}

void ReadStreamInPieces(CosObj stream, const std::function<void(std::string_view)>& take)
{
    const OpenData data{stream};
    char piece[16384];
    // The piece lies in the local buffer and is overwritten by the next read, so the callback must
    // copy what it keeps.
    while (const auto count
        = data.stream ? PeluSupport.readStream(piece, 1, sizeof piece, data.stream) : 0)
        take({piece, count});
}

std::string ReadWholeStream(ByteStream stream, std::size_t limit)
{
    std::string data;
    char piece[16384];
    while (const auto count = stream ? PeluSupport.readStream(piece, 1, sizeof piece, stream) : 0) {
        // Compared with the room left, which can't wrap since the data never exceeds the limit.
        if (count > limit - data.size())
            raiseHostError(errOutOfMemory);
        data.append(piece, count);
    }
    return data;
}
