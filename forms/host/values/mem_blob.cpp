/*
 * Implements a byte buffer whose copies and ranges share one vector, each seeing it through its
 * own offset and size. Writers first make sure that nobody else holds the vector: mutableData
 * copies a shared one, and resize does so when it has to grow. Changes are built aside and then
 * moved in, so a failed allocation leaves the blob as it was.
 */
#include "forms/host/values/mem_blob.h"

#include "forms/host/tables/chained_exception.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace ASUtil {
namespace {

constexpr std::uint32_t fromHexTextLine = 195;

CMemBlob decodeHexText(const IConstMem& source)
{
    const std::uint8_t* text = source.data();
    const std::uint32_t length = source.size();
    CMemBlob blob;
    if (length == 0)
        return blob;
    // Room for every character being a digit, with the odd one at the end: 7 digits need 7 / 2 + 1
    // = 4 bytes.
    blob.resize(length / 2 + 1);
    std::uint8_t* out = blob.mutableData();
    std::uint32_t digits = 0;
    for (std::uint32_t i = 0; i < length; ++i) {
        const int digit = hexDigitValue(text[i]);
        if (digit < 0)
            continue;
        // Even digits set the high half and clear the low one, odd digits fill it in: "4a" gives
        // 0x40, then 0x4A.
        if (digits % 2 == 0)
            out[digits / 2] = static_cast<std::uint8_t>(digit << 4);
        else
            out[digits / 2] |= static_cast<std::uint8_t>(digit);
        ++digits;
    }
    // Cuts off what skipped characters left unused; 5 digits make 3 bytes.
    blob.resize((digits + 1) / 2);
    return blob;
}

}

CMemBlob CMemBlob::fromHexText(const IConstMem& source)
{
    try {
        return decodeHexText(source);
    } catch (const SimpleException& exception) {
        if (exception.code() == emptySource)
            return {};
        ThrowChainedException(invalidHexText, " ", fromHexTextLine, exception.rootCause());
    } catch (const ChainedException& exception) {
        ThrowChainedException(invalidHexText, " ", fromHexTextLine, &exception);
    } catch (...) {
        throw SimpleException{invalidHexText, " ", fromHexTextLine};
    }
}

std::uint8_t* CMemBlob::mutableData()
{
    // Copies just the visible part. The new blob is complete before the shared bytes are let go,
    // so reading from data() is fine.
    if (bytes_.use_count() > 1)
        *this = CMemBlob{data(), size_};
    return bytes_ ? bytes_->data() + offset_ : nullptr;
}

void CMemBlob::assign(
    const void* bytes, std::uint32_t length, std::uint32_t start, std::uint32_t count)
{
    // Clipping start first keeps the subtraction below from wrapping: 3 bytes read from 5 on give
    // first 3 and n 0, an empty blob.
    const std::uint32_t first = std::min(bytes ? length : 0, start);
    const std::uint32_t n = std::min((bytes ? length : 0) - first, count);
    CMemBlob blob;
    if (n > 0) {
        const auto* from = static_cast<const std::uint8_t*>(bytes) + first;
        blob.bytes_ = std::make_shared<Bytes>(from, from + n);
        blob.size_ = n;
    }
    *this = std::move(blob);
}

void CMemBlob::assignRange(const CMemBlob& other, std::uint32_t start, std::uint32_t count)
{
    const std::uint32_t first = std::min(other.size_, start);
    const std::uint32_t n = std::min(other.size_ - first, count);
    CMemBlob blob;
    if (n > 0) {
        blob.bytes_ = other.bytes_;
        blob.offset_ = other.offset_ + first;
        blob.size_ = n;
    }
    *this = std::move(blob);
}

void CMemBlob::append(const void* bytes, std::uint32_t length)
{
    const std::uint32_t before = size_;
    // Throws when the condition is false. Comparing with the room left avoids before + length,
    // which could wrap.
    ThrowSimpleExceptionIf(length <= all - before, outOfMemory, " ", 86);
    resize(before + length);
    if (length > 0)
        std::copy_n(static_cast<const std::uint8_t*>(bytes), length, mutableData() + before);
}

void CMemBlob::resize(std::uint32_t newSize)
{
    if (newSize == 0)
        return clear();
    if (newSize > size_) {
        // The vector is resized from its beginning, so it must belong to this blob alone and start
        // at offset 0. A blob without bytes has a use count of 0 and gets its vector here as well.
        if (bytes_.use_count() != 1 || offset_ > 0) {
            auto own = std::make_shared<Bytes>();
            own->reserve(newSize);
            own->assign(data(), data() + size_);
            bytes_ = std::move(own);
            offset_ = 0;
        }
        bytes_->resize(newSize);
    }
    // Shrinking changes the size alone; the bytes stay and may still be shared.
    size_ = newSize;
}

}
