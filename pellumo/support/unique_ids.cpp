#include "pellumo/core/errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/random.h"
#include "pellumo/support/support.h"

#include <string>

namespace pellumo::support {

void generateUniqueId(UniqueId* id)
{
    if (!generateRandomBytes(id->bytes, sizeof id->bytes))
        raiseError(errGeneral, "the system gives no random numbers");
    // Version 4 of RFC 9562.
    id->bytes[6] = (id->bytes[6] & 0x0F) | 0x40;
    id->bytes[8] = (id->bytes[8] & 0x3F) | 0x80;
}

char* uniqueIdToString(const UniqueId* id)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const std::uint8_t byte : id->bytes)
        text.append({digits[byte >> 4], digits[byte & 0xF]});
    return copyForCaller(text);
}

}
