#include "forms/util/stream_bytes.h"

#include "forms/host/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

std::string ReadWholeStream(ByteStream stream)
{
    std::string bytes;
    std::size_t used = 0;
    while (stream) {
        bytes.resize(std::max<std::size_t>(4096, used * 2));
        const auto room = static_cast<std::uint32_t>(bytes.size() - used);
        const std::uint32_t count = PeluSupport.readStream(&bytes[used], 1, room, stream);
        if (count == 0)
            break;
        used += count;
        if (used > maxStreamBytes)
            raiseHostError(errOutOfMemory);
    }
    bytes.resize(used);
    return bytes;
}

std::string ReadStreamData(CosObj stream)
{
    struct OpenStream {
        ByteStream data;
        ~OpenStream()
        {
            if (data)
                PeluSupport.closeStream(data);
        }
    } open{Cos.openStreamData(stream, CosData::decoded)};
    return ReadWholeStream(open.data);
}
