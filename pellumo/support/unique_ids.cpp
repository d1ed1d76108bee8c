/*
 * Makes random 16-byte ids and writes them as lowercase hex without dashes.
 */
#include "pellumo/api/ascii.h"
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
    // Leaves six random bits and sets the top two to 10: 0xFF becomes 0xBF.
    id->bytes[8] = (id->bytes[8] & 0x3F) | 0x80;
}

char* uniqueIdToString(const UniqueId* id)
{
    return copyForCaller(toLowerHex({reinterpret_cast<const char*>(id->bytes), sizeof id->bytes}));
}

}
