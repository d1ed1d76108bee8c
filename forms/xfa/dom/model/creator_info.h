#pragma once

#include "forms/engine/base/xq_string.h"

// Which tool wrote a form. It goes with every step of loading.
class XFACreatorInfo {
public:
    XFACreatorInfo() = default;
    XFACreatorInfo(const xqString& creatorId, const xqString& creatorVersion);

    std::int32_t getCreatorCode() const { return code_; } // 0 for a tool that is not known
    std::int64_t getBuild() const { return build_; } // the version's third number

private:
    std::int32_t code_ = 0;
    std::int64_t build_ = 0;
};
