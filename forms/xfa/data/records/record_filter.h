#pragma once

#include "forms/engine/base/xq_string.h"

#include <vector>

// Which records are taken: "2-4,7,10-"; an empty text takes all. A piece that begins with "-"
// raises XFAError::malformedOptions.
class XFARecordRangeFilter {
public:
    XFARecordRangeFilter() = default; // takes all
    explicit XFARecordRangeFilter(const xqString& ranges);
    // The ordinal counts all records from 0, those that were refused too.
    bool accept(std::uint64_t ordinal) const;

private:
    struct Range {
        std::uint64_t first;
        std::uint64_t last;
    };
    std::vector<Range> ranges_;
};
