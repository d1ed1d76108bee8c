/*
 * Turns a table's counts and symbols into two ways to decode. Codes of up to 9 bits fill
 * shortCodes_, where decode finds them with one lookup. Longer ones leave a length of 0 there, and
 * decodeLong then tries each length from 10 on. So read must come before any decoding.
 */
#include "forms/engine/graphics/images/jpeg_huffman.h"

#include "forms/engine/graphics/images/image_error_ids.h"

#include <algorithm>
#include <numeric>

std::int32_t xqGfxJpegHuffmanDecoder::read(JpegBytes& file)
{
    Counts counts;
    std::ranges::copy(file.readBytes(counts.size()), counts.begin());
    const std::int32_t total = std::accumulate(counts.begin(), counts.end(), 0);
    if (total > std::ssize(symbols_))
        ThrowEngineError(ImageError::damagedHuffmanTable);
    std::ranges::copy(file.readBytes(static_cast<std::size_t>(total)), symbols_.begin());
    build(counts);
    isDefined_ = true;
    return maxLength + total;
}

// Codes of one length follow each other; the first of a length is twice the one that would have
// come next.
void xqGfxJpegHuffmanDecoder::build(const Counts& counts)
{
    shortCodes_ = {};
    std::int32_t code = 0;
    std::int32_t symbol = 0;
    for (int length = 1; length <= maxLength; ++length, code *= 2) {
        const std::int32_t count = counts[length - 1];
        // If length 3 starts with code 2 and symbol index 1, the offset is -1 and code 3 finds
        // index 2.
        symbolOffsets_[length - 1] = symbol - code;
        // An end of 0 for an unused length makes decodeLong pass over it, as no code is below 0.
        codeEnds_[length - 1] = count != 0 ? code + count : 0;
        for (std::int32_t i = 0; i < count; ++i, ++code, ++symbol) {
            // A damaged table can have more codes than fit.
            if (length > shortLength || code >> length != 0)
                continue;
            const int freeBits = shortLength - length;
            // The 3-bit code 010 leaves 6 bits free and fills entries 128 to 191.
            std::fill_n(shortCodes_.begin() + (code << freeBits), 1 << freeBits,
                ShortCode{static_cast<std::uint8_t>(length), symbols_[symbol]});
        }
    }
}

std::uint8_t xqGfxJpegHuffmanDecoder::decodeLong(JpegBitReader& bits) const
{
    for (int length = shortLength + 1; length <= maxLength; ++length) {
        const auto code = static_cast<std::int32_t>(bits.peek(length));
        if (code < codeEnds_[length - 1]) {
            bits.take(length);
            return symbols_[code + symbolOffsets_[length - 1]];
        }
    }
    bits.take(maxLength);
    ThrowEngineError(ImageError::huffmanCodeTooLong);
}
