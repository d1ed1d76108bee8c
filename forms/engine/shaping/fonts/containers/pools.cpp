/*
 * Serves raw elements of one size from blocks, taking first from a list threaded through the freed
 * elements themselves, and keeps texts in list nodes whose addresses stay fixed.
 */
#include "forms/engine/shaping/fonts/containers/pools.h"

#include "forms/engine/shaping/fonts/library.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace shaping {

// The size is rounded up to whole pointers so that a freed element can hold the link to the next:
// with 8-byte pointers, 12 becomes 16.
WRAllocPool::WRAllocPool(
    std::size_t elementSize, std::size_t elementsPerBlock, IWRLockProvider* locks)
    : lock_(locks ? locks : WRGetLockProvider(), nullptr)
    , elementSize_((elementSize + sizeof(void*) - 1) / sizeof(void*) * sizeof(void*))
    , elementsPerBlock_(elementsPerBlock)
{
}

WRAllocPool::~WRAllocPool()
{
    const std::lock_guard guard(lock_);
    std::ranges::for_each(blocks_, WRFree);
}

void* WRAllocPool::allocate()
{
    const std::lock_guard guard(lock_);
    if (freed_)
        return std::exchange(freed_, *static_cast<void**>(freed_));
    if (remaining_ == 0) {
        // Reserving first means that push_back can't throw and lose the new block.
        blocks_.reserve(blocks_.size() + 1);
        void* block = WRAlloc(elementSize_ * elementsPerBlock_);
        if (!block)
            throw std::bad_alloc();
        blocks_.push_back(block);
        remaining_ = elementsPerBlock_;
    }
    return static_cast<char*>(blocks_.back()) + (elementsPerBlock_ - remaining_--) * elementSize_;
}

void WRAllocPool::free(void* element)
{
    const std::lock_guard guard(lock_);
    // The old head of the list is written over the element's own first bytes.
    new (element) void*(std::exchange(freed_, element));
}

const char* WRStringHeap::addString(std::string_view text)
{
    if (const char* known = isUnique_ ? findString(text) : nullptr)
        return known;
    return text.size() <= maxLength ? strings_.emplace_front(text).c_str() : nullptr;
}

const char* WRStringHeap::findString(std::string_view text) const
{
    const auto found = std::ranges::find(strings_, text);
    return found == strings_.end() ? nullptr : found->c_str();
}

}
