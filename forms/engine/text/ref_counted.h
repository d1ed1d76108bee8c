#pragma once

#include "forms/engine/base/objects.h"

#include <cstddef>

// What an xqRef can point at among the text objects; it is no xqObj, as streams are one already.
// It starts without references, and may live on the stack if nobody takes one.
class xqTextRefCounted {
public:
    xqTextRefCounted() = default;
    xqTextRefCounted(const xqTextRefCounted&) { } // a copy has its own users
    xqTextRefCounted& operator=(const xqTextRefCounted&) { return *this; }
    virtual ~xqTextRefCounted() = default;

    void addRef() const noexcept { ++references_; }
    void release() const noexcept;
    void removeRef() const noexcept { release(); }
    std::size_t getReferenceCount() const noexcept { return references_; }

private:
    mutable std::size_t references_ = 0;
};

template <std::derived_from<xqTextRefCounted> Object, class... Arguments>
xqRef<Object> makeRef(Arguments&&... arguments)
{
    return new Object(std::forward<Arguments>(arguments)...);
}
