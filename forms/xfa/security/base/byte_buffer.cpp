/*
 * Decodes Base64 text into an empty buffer, turning the decoder's xqExFull and an empty result
 * alike into false.
 */
#include "forms/xfa/security/base/byte_buffer.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"

bool DecodeBase64ToBuffer(std::string_view text, ByteBuffer& buffer)
{
    if (!buffer.isEmpty())
        return false;
    try {
        buffer = ByteBuffer(DecodeBase64(text));
    } catch (const xqExFull&) {
        return false;
    }
    return !buffer.isEmpty();
}
