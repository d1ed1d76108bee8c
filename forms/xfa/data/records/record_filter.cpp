/*
 * Turns a text of ranges into pairs of first and last ordinal, both included, and takes an ordinal
 * that lies in one of them. The pairs are neither sorted nor merged, so that pieces may overlap
 * and come in any order.
 */
#include "forms/xfa/data/records/record_filter.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <algorithm>
#include <cstdlib>

XFARecordRangeFilter::XFARecordRangeFilter(const xqString& ranges)
{
    // A negative end is beyond all records.
    const auto numberAt = [](const char* text) {
        return static_cast<std::uint64_t>(std::strtoll(text, nullptr, 10));
    };
    for (std::size_t position = 0; const auto piece = ranges.nextToken(","_xq, position);) {
        // Here "2-4" gives 2 to 4, "7" gives 7 to 7, and "10-" has no upper end.
        const auto dash = piece->findChar('-');
        if (dash == 0)
            ThrowXFAError(XFAError::malformedOptions, {"range"});
        const std::uint64_t first
            = numberAt(piece->substring(0, dash.value_or(xqString::toEnd)).c_str());
        if (!dash)
            ranges_.push_back({first, first});
        else if (*dash + 1 == piece->length())
            ranges_.push_back({first, UINT64_MAX});
        else
            ranges_.push_back({first, numberAt(piece->c_str() + *dash + 1)});
    }
}

bool XFARecordRangeFilter::accept(std::uint64_t ordinal) const
{
    return ranges_.empty() || std::ranges::any_of(ranges_, [&](const Range& range) {
        return range.first <= ordinal && ordinal <= range.last;
    });
}
