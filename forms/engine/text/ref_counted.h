#pragma once

#include "forms/engine/base/objects.h"

#include <cstddef>

// A text object that lives as long as an xqRef points at it. It starts without any, so one that
// stands on the stack must never get into one.
class xqTextRefCounted {
public:
    xqTextRefCounted() = default;
    xqTextRefCounted(const xqTextRefCounted&) { } // a copy has its own users
    xqTextRefCounted& operator=(const xqTextRefCounted&) { return *this; }
    virtual ~xqTextRefCounted() = default;

    void addRef() const noexcept { ++references_; }
    void removeRef() const noexcept
    {
        if (--references_ == 0)
            delete this;
    }

private:
    mutable std::size_t references_ = 0;
};
