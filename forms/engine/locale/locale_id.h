#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>

// A locale by its number; 0 for one that isn't known.
struct xqLocaleId {
    xqLocaleId() = default;
    explicit xqLocaleId(const xqString& name);

    std::int32_t value = 0;
};

bool IsRightToLeftLocale(xqLocaleId locale);
