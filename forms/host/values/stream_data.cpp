#include "forms/host/values/stream_data.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

std::string ReadStreamData(CosObj stream, std::size_t limit)
{
    struct Open {
        ByteStream stream;
        ~Open()
        {
            if (stream)
                PeluSupport.closeStream(stream);
        }
    };
    const Open open{Cos.openStreamData(stream, CosData::decoded)};
    return ReadWholeStream(open.stream, limit);
}

std::string ReadWholeStream(ByteStream stream, std::size_t limit)
{
    std::string data;
    char piece[16384];
    while (const auto count = stream ? PeluSupport.readStream(piece, 1, sizeof piece, stream) : 0) {
        if (count > limit - data.size())
            raiseHostError(errOutOfMemory);
        data.append(piece, count);
    }
    return data;
}
