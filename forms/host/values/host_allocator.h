#pragma once

#include <cstddef>

// Memory of the host. When there is none these throw SimpleException outOfMemory.

void* PeluMallocOrThrow(std::size_t size);
void PeluFree(void* memory);

// Lets containers keep their elements there.
template <class Element> struct HostAllocator {
    using value_type = Element;

    HostAllocator() = default;
    template <class Other> HostAllocator(const HostAllocator<Other>&) { }

    Element* allocate(std::size_t count)
    {
        return static_cast<Element*>(PeluMallocOrThrow(count * sizeof(Element)));
    }
    void deallocate(Element* elements, std::size_t) { PeluFree(elements); }
    friend bool operator==(const HostAllocator&, const HostAllocator&) { return true; }
};
