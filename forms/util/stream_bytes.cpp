/*
 * Reads a stream in pieces until a read gives nothing, and joins them.
 */
#include "forms/util/stream_bytes.h"

#include "forms/host/host_calls.h"
#include "forms/host/stream_data.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

std::string ReadWholeStream(ByteStream stream)
{
    std::string bytes;
    char piece[16384];
    while (const auto count = stream ? PeluSupport.readStream(piece, 1, sizeof piece, stream) : 0) {
        // Subtracted rather than added, so no sum can overflow; the size stays within the limit.
        if (count > maxStreamData - bytes.size())
            raiseHostError(errOutOfMemory);
        bytes.append(piece, count);
    }
    return bytes;
}
