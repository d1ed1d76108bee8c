/*
 * Collects the decoded data of a stream piece by piece. A stream that does not open gives an empty
 * string.
 */
#include "forms/host/stream_data.h"

#include "forms/host/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

std::string ReadStreamData(CosObj stream, std::size_t limit)
{
    // Closes the stream on every way out, also when the limit raises an error.
    struct Open {
        ByteStream stream;
        ~Open()
        {
            if (stream)
                PeluSupport.closeStream(stream);
        }
    };
    const Open open{Cos.openStreamData(stream, CosData::decoded)};
    std::string data;
    if (!open.stream)
        return data;

    char piece[16384];
    while (const auto count = PeluSupport.readStream(piece, 1, sizeof piece, open.stream)) {
        // The data never grows beyond the limit, so this subtraction cannot wrap around, as a sum
        // of the sizes could.
        if (count > limit - data.size())
            raiseHostError(errOutOfMemory);
        data.append(piece, count);
    }
    return data;
}
