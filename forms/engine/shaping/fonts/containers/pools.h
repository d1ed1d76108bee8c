#pragma once

#include "forms/engine/shaping/fonts/locks.h"

#include <forward_list>
#include <string>
#include <vector>

namespace shaping {

// Hands out raw elements of one size, and keeps their memory until its own end.
class WRAllocPool {
public:
    // Without a lock provider, that of the library.
    WRAllocPool(
        std::size_t elementSize, std::size_t elementsPerBlock, IWRLockProvider* locks = nullptr);
    ~WRAllocPool();

    void* allocate(); // the one freed last, if any; throws std::bad_alloc
    void free(void* element);

private:
    WRLock lock_;
    std::size_t elementSize_;
    std::size_t elementsPerBlock_;
    std::vector<void*> blocks_;
    std::size_t remaining_ = 0; // in the last block
    void* freed_ = nullptr; // each begins with a pointer to the next
};

// Texts that stay where they are until it is cleared.
class WRStringHeap {
public:
    static constexpr std::size_t maxLength = 4095;

    // A unique heap stores no text twice.
    explicit WRStringHeap(bool isUnique = false)
        : isUnique_(isUnique)
    {
    }

    void clear() { strings_.clear(); }
    const char* addString(std::string_view text); // null for one that is too long
    const char* findString(std::string_view text) const; // null without

private:
    bool isUnique_;
    std::forward_list<std::string> strings_;
};

}
