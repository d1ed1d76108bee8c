/*
 * Fills the support part of the core tool table and adapts internal functions to the signatures
 * that its callers expect. The conversions take raw bytes with a length, go by way of the decoded
 * text, and hand their result to deliver, which copies what fits and sets the status. The other
 * entries are bound directly or through small lambdas.
 */
#include "pellumo/core/errors.h"
#include "pellumo/core/tables.h"
#include "pellumo/support/named_mutex.h"
#include "pellumo/support/random.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace pellumo {
namespace {

// A null pointer or a length of zero or less counts as empty text.
std::string_view view(const char* bytes, std::int32_t length)
{
    return bytes && length > 0 ? std::string_view{bytes, static_cast<std::size_t>(length)}
                               : std::string_view{};
}

// Without a buffer it only tells the length needed. With one, 5 bytes into a size of 3 copy 3,
// return 3 and report conversionBufferTooSmall. Loss takes precedence, so a lossy result that is
// also cut reports conversionLossy. No terminating null is added, and the cut may fall inside a
// character.
std::int32_t deliver(
    const std::string& result, bool lossy, char* buffer, std::int32_t size, std::int32_t* status)
{
    const auto length = static_cast<std::int32_t>(result.size());
    const std::int32_t part = buffer ? std::min(length, std::max(size, 0)) : length;
    if (buffer)
        std::copy_n(result.data(), part, buffer);
    if (status)
        *status = lossy ? conversionLossy : part < length ? conversionBufferTooSmall : conversionOk;
    return part;
}

std::int32_t convertFromUnicode(std::int32_t encoding, const char* text, std::int32_t length,
    char* buffer, std::int32_t size, std::int32_t* status)
{
    const EncodedText result = encodeText(decodeUnicode(view(text, length), 0), encoding);
    return deliver(result.bytes, result.lossy, buffer, size, status);
}

std::int32_t convertToUnicode(std::int32_t encoding, const char* bytes, std::int32_t length,
    char* buffer, std::int32_t size, std::int32_t* status)
{
    return deliver(
        encodeUnicode(decodeText(view(bytes, length), encoding), 0), false, buffer, size, status);
}

std::int32_t guessUnicodeEncoding(const char* text, std::int32_t length)
{
    return suitableEncoding(decodeUnicode(view(text, length), 0), platformEncoding);
}

// Offsets go in and out in bytes but are searched in units: a start of 6 is unit 3, and a find at
// unit 5 returns 10. An odd start is rounded down; a negative one finds nothing.
std::int32_t findUnicode(HostText text, HostText wanted, std::int32_t start)
{
    constexpr std::int32_t unitSize = 2;
    const std::size_t found = start < 0
        ? std::u16string_view::npos
        : unitsOf(text).find(unitsOf(wanted), static_cast<std::size_t>(start / unitSize));
    return found == std::u16string_view::npos ? -1 : static_cast<std::int32_t>(found) * unitSize;
}

}

void addSupportEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.createMutex, createMutex);
    table.set(CoreTool.destroyMutex, destroyMutex);
    table.set(CoreTool.tryLockMutex, tryLockMutex);
    table.set(CoreTool.unlockMutex, unlockMutex);
    table.set(CoreTool.convertFromUnicode, convertFromUnicode);
    table.set(CoreTool.convertToUnicode, convertToUnicode);
    table.set(CoreTool.guessUnicodeEncoding, guessUnicodeEncoding);
    table.set(CoreTool.findUnicode, findUnicode);
    table.set(CoreTool.scriptToHostEncoding, encodingOfScript);
    table.set(CoreTool.newTextFromValue,
        [](const char16_t* value) { return text::newTextFromString(value, 1); });
    // The last argument of the entry has no use here and is dropped.
    table.set(CoreTool.getCabPath,
        [](HostCab cabinet, const char* key, FileSystem* fileSystem, Path* path, std::int16_t) {
            return text::getCabPath(cabinet, key, fileSystem, path);
        });
    table.set(CoreTool.generateRandomBytes, generateRandomBytes);
}

}
