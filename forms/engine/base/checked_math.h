/*
 * Adds, subtracts and multiplies sizes, and throws when the true result doesn't fit std::size_t.
 * The builtins return true on overflow; subtraction compares first, as unsigned values would wrap
 * around.
 */
#pragma once

#include "forms/engine/base/exceptions.h"

#include <cstddef>

// Sizes that don't overflow; xqExMemory instead.

inline std::size_t CheckedAdd(std::size_t a, std::size_t b)
{
    std::size_t sum;
    if (__builtin_add_overflow(a, b, &sum))
        throw xqExMemory();
    return sum;
}
inline std::size_t CheckedSubtract(std::size_t a, std::size_t b)
{
    if (b > a)
        throw xqExMemory();
    return a - b;
}
inline std::size_t CheckedMultiply(std::size_t a, std::size_t b)
{
    std::size_t product;
    if (__builtin_mul_overflow(a, b, &product))
        throw xqExMemory();
    return product;
}
