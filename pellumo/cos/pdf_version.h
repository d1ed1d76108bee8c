/*
 * Holds a version that compares by major, then minor; starts as 1.7.
 */
#pragma once

#include <compare>

namespace pellumo::cos {

struct PdfVersion {
    int major = 1;
    int minor = 7;
    friend auto operator<=>(const PdfVersion&, const PdfVersion&) = default;
};

}
