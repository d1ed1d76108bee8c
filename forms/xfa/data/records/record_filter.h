#pragma once

#include "forms/engine/base/xq_string.h"

#include <vector>

class XFADataGroupImpl;

class XFADataWindowFilter {
public:
    virtual ~XFADataWindowFilter() = default;
    // The ordinal counts all records from 0, those that were refused too.
    virtual bool accept(XFADataGroupImpl& record, std::uint64_t ordinal) = 0;
};

// "2-4,7,10-"; an empty text takes all. A piece that begins with "-" raises
// XFAError::malformedOptions.
class XFARecordRangeFilter final : public XFADataWindowFilter {
public:
    explicit XFARecordRangeFilter(const xqString& ranges);
    bool accept(XFADataGroupImpl& record, std::uint64_t ordinal) override;

private:
    struct Range {
        std::uint64_t first;
        std::uint64_t last;
    };
    std::vector<Range> ranges_;
};
