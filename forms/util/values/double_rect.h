#pragma once

#include "pellumo/api/types.h"

// A rectangle in page space that keeps more precision than fixed numbers do.
struct DoubleRect {
    double bottom = 0;
    double left = 0;
    double right = 0;
    double top = 0;

    static DoubleRect fromFixedRect(const FixedRect& rect);
    FixedRect toFixedRect() const;

    float getBottom() const { return static_cast<float>(bottom); }
    float getLeft() const { return static_cast<float>(left); }
    float getRight() const { return static_cast<float>(right); }
    float getTop() const { return static_cast<float>(top); }

    bool equals(const DoubleRect& other) const { return *this == other; }
    friend bool operator==(const DoubleRect&, const DoubleRect&) = default;
};
