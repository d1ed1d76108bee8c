/*
 * Opens ICU converters on demand, keeps the last used ones for each thread and converts text from
 * one to another through UTF-16. A converter holds state while it works, so threads don't share a
 * cache. The cache owns the converters, and callers borrow them until they are pushed out.
 */
#include "forms/engine/base/converter_cache.h"

#include <algorithm>
#include <iterator>
#include <unicode/ucnv.h>
#include <utility>

xqVklCache& GetVklCache()
{
    // Never destroyed: text is converted until the process ends.
    thread_local xqVklCache& cache = *new xqVklCache;
    return cache;
}

void xqVklCache::Close::operator()(UConverter* converter) const
{
    ucnv_close(converter);
}

UConverter* xqVklCache::getConverter(const char* icuName, CodePage codePage)
{
    constexpr std::size_t capacity = 8;
    // Only the code page is the key; the ICU name matters just when a converter is opened.
    const auto found = std::ranges::find(entries_, codePage, &Entry::codePage);
    if (found != entries_.end()) {
        // Moves the entry to the front and keeps the order of the others: A B C D becomes C A B D.
        std::rotate(entries_.begin(), found, found + 1);
        return entries_.front().converter.get();
    }

    UErrorCode error = U_ZERO_ERROR;
    std::unique_ptr<UConverter, Close> converter(ucnv_open(icuName, &error));
    if (U_FAILURE(error))
        return nullptr;
    // Encodings of two and four bytes keep their own substitute: they can show everything.
    ucnv_setSubstChars(converter.get(), "?", 1, &error);
    if (entries_.size() == capacity)
        entries_.pop_back();
    entries_.insert(entries_.begin(), {codePage, std::move(converter)});
    return entries_.front().converter.get();
}

std::string xqVklCache::convert(UConverter& target, UConverter& source, std::string_view bytes)
{
    std::string converted;
    char block[4096];
    UChar pivot[1024];
    // Both pointers live across the rounds: UTF-16 that was read but didn't fit the block waits
    // between them.
    UChar* pivotSource = pivot;
    UChar* pivotTarget = pivot;
    const char* next = bytes.data();
    UErrorCode error = U_ZERO_ERROR;
    // An overflow only means that the block is full. Its content is appended and the next round
    // goes on from there; only the first round resets the converters.
    for (bool isFirst = true; isFirst || error == U_BUFFER_OVERFLOW_ERROR; isFirst = false) {
        error = U_ZERO_ERROR;
        char* end = block;
        ucnv_convertEx(&target, &source, &end, std::end(block), &next, bytes.data() + bytes.size(),
            pivot, &pivotSource, &pivotTarget, std::end(pivot), isFirst, true, &error);
        converted.append(block, end);
    }
    return U_FAILURE(error) ? std::string() : converted;
}
